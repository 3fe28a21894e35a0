#include "render/film/imager.h"

#include "files/colors.h"
#include "platform/regularFile.h"
#include "render/sampling.h"
#include "render/shading/image.h"

#include <OpenColorIO/OpenColorIO.h>

#include <cmath>

namespace Lumora::Render {

namespace OCIO = OCIO_NAMESPACE;

namespace {

enum Response { notChosen = 0, linear = 400, sRgb = 401, gamma18 = 402, gamma22 = 403 };
constexpr float kTableEnd = 16; // brighter values are white

// Films differ in contrast and toe: each number of the list has its own.
float film(float v, int response) {
    const float contrast = 1.1F + 0.5F * toUnit(mixBits(std::uint32_t(response))),
                toe = 0.02F * toUnit(mixBits(std::uint32_t(response), 1));
    const float x = std::pow(std::max(0.F, v), contrast);
    return linearToSRgb(saturate((x * (1 + toe) - toe * x / (x + 0.1F)) / (x + 0.8F) * 1.6F));
}

float acesCurve(float v) {
    return saturate(v * (2.51F * v + 0.03F) / (v * (2.43F * v + 0.59F) + 0.14F));
}

// Three passes of a running mean come close to a bell.
void blur(std::vector<float>& picture, int width, int height, int radius) {
    if (radius < 1) return;
    std::vector<float> line;
    const auto run = [&](std::size_t start, std::size_t step, int count) {
        line.resize(std::size_t(count));
        for (int c = 0; c < 3; ++c)
            for (int round = 0; round < 3; ++round) {
                float* p = &picture[start + c];
                float sum = 0;
                for (int i = -radius; i < count; ++i) {
                    if (i + radius < count) sum += p[std::size_t(i + radius) * step];
                    if (i - radius - 1 >= 0) sum -= p[std::size_t(i - radius - 1) * step];
                    if (i >= 0) line[i] = std::max(0.F, sum) / float(2 * radius + 1);
                }
                for (int i = 0; i < count; ++i) p[std::size_t(i) * step] = line[i];
            }
    };
    for (int y = 0; y < height; ++y) run(std::size_t(y) * width * 4, 4, width);
    for (int x = 0; x < width; ++x) run(std::size_t(x) * 4, std::size_t(width) * 4, height);
}

// The colour library reads whatever there is, and makes room for all entries that the head of a table claims.
bool isSound(const std::string& path) {
    constexpr int kWordsOfHead = 100;
    std::ifstream file = openRegular(path, kLargestText);
    if (!file) return false;
    const double bytes = double(std::filesystem::file_size(path));
    std::string word;
    for (int i = 0; i < kWordsOfHead && file >> word; ++i) {
        const int dimensions = word == "LUT_3D_SIZE" ? 3 : word == "LUT_1D_SIZE" ? 1 : 0;
        if (double size; dimensions && file >> size && std::pow(size, dimensions) > bytes) return false;
    }
    return true;
}

std::shared_ptr<const void> loadLut(const NodeState* node) {
    const std::string path{node ? text(*node, Attribute::fileName) : std::string_view{}};
    if (path.empty() || !isSound(path)) return nullptr;
    colorFileTime(path);
    try {
        const auto transform = OCIO::FileTransform::Create();
        transform->setSrc(path.c_str());
        transform->setInterpolation(OCIO::INTERP_BEST);
        return OCIO::Config::CreateRaw()->getProcessor(transform)->getDefaultCPUProcessor();
    } catch (const std::exception&) {
        return nullptr;
    }
}

} // namespace

Imager::Imager(const NodeState* imager, const NodeState* post) {
    if (imager) {
        const NodeState& n = *imager;
        exposure = number(n, Pin::exposure);
        gamma = std::max(0.01F, number(n, Pin::gamma));
        compression = saturate(number(n, Pin::highlightCompression));
        saturation = number(n, Pin::saturation);
        toWhite = saturate(number(n, Pin::saturateToWhite));
        vignetting = saturate(number(n, Pin::vignetting));
        hotPixels = saturate(number(n, Pin::hotPixelRemoval));
        response = integer(n, Pin::cameraResponse);
        aces = flag(n, Pin::acesToneMapping);
        neutral = flag(n, Pin::naturalResponse);
        solid = flag(n, Pin::disablePartialAlpha);
        constexpr Step r = Step::response, g = Step::gamma, l = Step::lut;
        constexpr std::array<Step, 3> kOrders[] = {{r, g, l}, {g, r, l}, {l, r, g}, {l, g, r}, {r, l, g}, {g, l, r}};
        order = kOrders[std::clamp(integer(n, Pin::imagerOrder), 0, int(std::size(kOrders)) - 1)];
        if (const Vec3 v = triple(n, Pin::whitePoint); maximum(v) > 0)
            white = each(v, [](float c) { return std::max(0.01F, c); }) / maximum(v);
        lut = loadLut(n.input(Pin::customLut));
        if (lut) lutStrength = saturate(number(*n.input(Pin::customLut), Pin::strength));
    }
    if (post && flag(*post, Pin::postProcessingEnabled)) {
        bloom = std::max(0.F, number(*post, Pin::bloomPower));
        glare = std::max(0.F, number(*post, Pin::glarePower));
        glareAngle = number(*post, Pin::glareAngle) * kPi / 180;
        glareBlur = number(*post, Pin::glareBlur);
        rainbow = saturate(number(*post, Pin::spectralIntensity));
        rainbowShift = number(*post, Pin::spectralShift);
        glareRays = std::clamp(integer(*post, Pin::rayAmount), 1, 8);
        cutoff = number(*post, Pin::cutoff);
    }
    for (int i = 0; i < kTable; ++i) {
        const float t = float(i) / (kTable - 1);
        float v = toned(t * t * kTableEnd);
        for (const Step step : order) {
            if (step == Step::lut && lut) break;
            v = after(step, v);
        }
        table.push_back(lut ? v : sRgbToLinear(v));
    }
}

float Imager::toned(float v) const {
    // Compression bends what is above the middle towards white.
    if (compression > 0) v = lerp(v, v * (1 + v / 16) / (1 + v), compression);
    return saturate(aces ? acesCurve(v) : v);
}

float Imager::after(Step step, float v) const {
    if (step == Step::gamma) return gamma == 1 ? v : std::pow(v, 1 / gamma);
    if (step == Step::lut) return v;
    switch (response) {
    case linear:
        return v;
    case notChosen:
    case sRgb:
        return linearToSRgb(v);
    case gamma18:
        return std::pow(v, 1 / 1.8F);
    case gamma22:
        return std::pow(v, 1 / 2.2F);
    default:
        return film(v, response);
    }
}

void Imager::removeHotPixels(std::vector<float>& picture, int width, int height) const {
    const std::vector<float> before = picture;
    const float limit = 2 + hotPixels * 30; // 1: only what stands out by far
    for (int y = 1; y + 1 < height; ++y)
        for (int x = 1; x + 1 < width; ++x) {
            const std::size_t i = 4 * (std::size_t(y) * width + x), row = std::size_t(width) * 4;
            const auto bright = [&](std::size_t j) { return std::max({before[j], before[j + 1], before[j + 2]}); };
            const float around =
                std::max({bright(i - 4), bright(i + 4), bright(i - row), bright(i + row), bright(i - row - 4),
                          bright(i - row + 4), bright(i + row - 4), bright(i + row + 4)});
            if (const float here = bright(i); here > limit * (around + 0.05F))
                for (int c = 0; c < 3; ++c) picture[i + c] *= around / here;
        }
}

void Imager::map(std::vector<float>& picture, int width, int height, bool withCurves) const {
    if (hotPixels < 1) removeHotPixels(picture, width, height);
    const auto look = [&](float v) {
        const float t = std::sqrt(saturate(v / kTableEnd)) * (kTable - 1);
        const int i = std::min(int(t), kTable - 2);
        return lerp(table[i], table[i + 1], t - float(i));
    };
    const float gain = std::max(0.F, exposure);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            float* p = &picture[4 * (std::size_t(y) * width + x)];
            Vec3 v = Vec3{p[0], p[1], p[2]} * gain / white;
            if (vignetting > 0) {
                const float dx = float(2 * x - width) / float(width), dy = float(2 * y - height) / float(width),
                            c = 1 / (1 + dx * dx + dy * dy);
                v *= lerp(1, c * c, vignetting);
            }
            if (saturation != 1) v = lerp(Vec3{luminance(v)}, v, saturation);
            if (toWhite > 0)
                if (const float most = maximum(v); most > 1) v = lerp(v, Vec3{most}, toWhite * (1 - 1 / most));
            if (withCurves && neutral) {
                const float bright = luminance(v);
                v = saturate(bright > 0 ? v * (look(bright) / bright) : v);
            } else if (withCurves) {
                v = {look(v.x), look(v.y), look(v.z)};
            }
            if (solid && p[3] > 0) p[3] = 1;
            p[0] = v.x;
            p[1] = v.y;
            p[2] = v.z;
        }
    if (withCurves && lut) applyLut(picture, width, height);
}

void Imager::applyLut(std::vector<float>& picture, int width, int height) const {
    const std::vector<float> before = picture;
    OCIO::PackedImageDesc pixels(picture.data(), width, height, 4);
    static_cast<const OCIO::CPUProcessor*>(lut.get())->apply(pixels);
    const auto rest = std::find(order.begin(), order.end(), Step::lut) + 1;
    for (std::size_t i = 0; i < picture.size(); ++i) {
        float v = saturate(lerp(before[i], picture[i], lutStrength));
        for (auto step = rest; step != order.end(); ++step) v = after(*step, v);
        picture[i] = i % 4 == 3 ? before[i] : sRgbToLinear(v);
    }
}

std::vector<float> Imager::glow(const std::vector<float>& picture, int width, int height) const {
    if (!glows()) return {};
    std::vector<float> bright = picture;
    const float limit = std::hypot(1.F, cutoff); // never below white
    for (std::size_t i = 0; i < bright.size(); i += 4) {
        const float most = std::max({bright[i], bright[i + 1], bright[i + 2]}),
                    kept = most > 0 ? std::min(1.F, std::max(0.F, most - limit) / most) : 0;
        for (int c = 0; c < 3; ++c) bright[i + c] = std::min(bright[i + c], 100.F) * kept;
        bright[i + 3] = 0;
    }
    std::vector<float> sum(bright.size());
    for (const int part : {100, 25}) {
        std::vector<float> halo = bright;
        blur(halo, width, height, std::max(1, width / part));
        for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += halo[i] * bloom * 0.1F;
    }
    if (glare > 0) addRays(bright, width, height, sum);
    return sum;
}

// Each bright pixel is drawn out along lines through it.
void Imager::addRays(const std::vector<float>& bright, int width, int height, std::vector<float>& sum) const {
    const int reach = std::max(2, width / 12);
    std::vector<Vec3> weights; // by the distance
    for (int d = 0; d <= reach; ++d) {
        const float way = float(d) / float(reach), fade = 1 - way;
        const Vec3 hue =
            each(Vec3{0, 1, 2}, [&](float c) { return 1 + std::cos(2 * kPi * (way * 2 - rainbowShift / 6 - c / 3)); });
        weights.push_back(lerp(Vec3{1}, hue, rainbow) * (glare * fade * fade / float(reach)));
    }
    std::vector<float> rays(bright.size());
    for (int ray = 0; ray < glareRays; ++ray) {
        const float a = glareAngle + kPi * float(ray) / float(glareRays), dx = std::cos(a), dy = std::sin(a);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const float* from = &bright[4 * (std::size_t(y) * width + x)];
                if (from[0] + from[1] + from[2] <= 0) continue;
                for (int d = -reach; d <= reach; ++d) {
                    const int u = x + int(std::lround(dx * float(d))), v = y + int(std::lround(dy * float(d)));
                    if (u < 0 || v < 0 || u >= width || v >= height) continue;
                    const Vec3& w = weights[std::size_t(std::abs(d))];
                    for (int c = 0; c < 3; ++c) rays[4 * (std::size_t(v) * width + u) + c] += from[c] * w[c];
                }
            }
    }
    blur(rays, width, height, int(std::lround(glareBlur * float(width) / 4)));
    for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += rays[i];
}

} // namespace Lumora::Render
