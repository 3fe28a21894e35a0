#include "render/rendering.h"

#include "render/colorMath.h"
#include "render/film/denoiser.h"
#include "render/film/outputs.h"
#include "render/world/nodeBuilder.h"

#include <bit>
#include <chrono>
#include <limits>
#include <stdexcept>

namespace Lumora::Render {

namespace {

constexpr int kDefaultInfoSamples = 64;
constexpr int kMaxEdge = 65536;
constexpr std::int64_t kMaxPixels = std::int64_t(1) << 28;

// The pixels of a block in the order in which they get their first sample: its corner, a coarser grid, the rest.
struct Offset {
    int x, y;
};
constexpr Offset kBlock[] = {{0, 0}, {2, 2}, {2, 0}, {0, 2}, {1, 1}, {3, 3}, {3, 1}, {1, 3},
                             {1, 0}, {3, 2}, {3, 0}, {1, 2}, {0, 1}, {2, 3}, {2, 1}, {0, 3}};
constexpr Offset kSmallBlock[] = {{0, 0}, {1, 1}, {1, 0}, {0, 1}};

void shutterOf(const NodeState* settings, const Rendering::Options& options, WorldBuilder::Frame& frame) {
    enum { backward = 1, centred, forward };
    frame.time = options.time;
    const float length =
        settings ? std::max(0.F, number(*settings, Pin::shutterTime)) / std::max(1e-3F, options.framesPerSecond) : 0;
    const int alignment = settings ? integer(*settings, Pin::shutterAlignment) : backward;
    frame.shutterOpen = options.time - (alignment == forward ? 0 : alignment == centred ? length / 2 : length);
    frame.shutterClose = frame.shutterOpen + length;
}

} // namespace

Rendering::Rendering(std::shared_ptr<const World> newWorld, const Kernel& kernel, Camera newCamera, int width,
                     int height, std::vector<Pass> passes)
    : world(std::move(newWorld)), kernel(kernel), film(width, height, std::move(passes)), camera(std::move(newCamera)),
      guide(*world), integrator(*world, guide, camera, this->kernel, film.passes()), area{0, 0, width, height},
      firstArea(area) {}

std::shared_ptr<Rendering> Rendering::begin(WorldBuilder& builder, const NodeRef& target, const Options& options,
                                            const Rendering* previous, const Cancelled& cancelled) {
    WorldBuilder::Frame frame;
    frame.clayMode = options.clayMode;
    shutterOf(target->input(Pin::animationSettings), options, frame);
    if (const NodeState* layer = target->input(Pin::renderLayer); layer && flag(*layer, Pin::enabled)) {
        frame.activeLayer = integer(*layer, Pin::renderLayerId);
        frame.invertLayer = flag(*layer, Pin::invert);
        enum { hidden, missing }; // the other layers
        frame.othersMissing = integer(*layer, Pin::mode) == missing;
    }
    if (const NodeState* kernel = target->input(Pin::kernel)) {
        const SharedNode any = *kernel;
        frame.invertedLights = std::uint32_t(integer(any, Pin::lightPassMask));
        frame.mostSubdivisions = integer(any, Pin::maxSubdivisionLevel);
    }
    const auto world = builder.build(target, frame, cancelled);
    if (!world) return nullptr;

    int size[] = {640, 480}, start[] = {0, 0}, extent[] = {kMaxEdge, kMaxEdge};
    if (const NodeState* settings = target->input(Pin::filmSettings)) {
        const auto pair = [&](Pin pin, int* values) {
            const Vec3 v = triple(*settings, pin);
            for (int i = 0; i < 2; ++i) values[i] = std::clamp(int(v[i]), 0, kMaxEdge);
        };
        pair(Pin::resolution, size);
        pair(Pin::filmRegionStart, start);
        pair(Pin::filmRegionSize, extent);
    }
    if (size[0] == 0 || size[1] == 0) size[0] = size[1] = 0;
    if (std::int64_t(size[0]) * size[1] > kMaxPixels) throw std::length_error("the film is too large");

    TextureCompiler textures(builder.images, frame.time);
    Camera camera(target->input(Pin::camera), textures, size[0], size[1], frame.shutterOpen, frame.shutterClose);
    camera.focusOn(*world);
    camera.bake(*world);
    Kernel kernel(target->input(Pin::kernel));
    if (!kernel.staticNoise) kernel.noise = std::bit_cast<std::uint32_t>(options.time);
    if (const NodeState* options = target->input(Pin::renderPasses); options && !kernel.infoChannel) {
        kernel.infoSampling = integer(*options, Pin::samplingMode);
        kernel.infoOpacity = number(*options, Pin::opacityThreshold);
    }
    const NodeState* node = target->input(Pin::kernel);
    if (const NodeState* ambient = node ? SharedNode(*node).input(Pin::aoTexture) : nullptr;
        ambient && kernel.reach < kFar)
        kernel.ambient =
            compileEnvironment(
                textures,
                *NodeRef(NodeBuilder(NodeType::textureEnvironment).set(Pin::texture, NodeRef(target, ambient))))
                .environment;
    std::vector<Pass> passes = requestedPasses(target, textures);
    if (kernel.deepImage) passes.push_back(deepPass(*target->input(Pin::kernel)));
    std::shared_ptr<Rendering> r(new Rendering(world, kernel, std::move(camera), size[0], size[1], std::move(passes)));

    r->maxSamples = std::uint32_t(kernel.maxSamples);
    for (const Pass& pass : r->film.passes())
        if (pass.isInfo()) {
            const NodeState* node = target->input(Pin::renderPasses);
            const int most = node ? integer(*node, Pin::infoPassMaxSamples) : kDefaultInfoSamples;
            r->maxInfoSamples = std::uint32_t(most > 0 ? most : kDefaultInfoSamples);
        }
    r->area = {std::min(start[0], size[0]), std::min(start[1], size[1]), std::min(start[0] + extent[0], size[0]),
               std::min(start[1] + extent[1], size[1])};
    r->firstArea = r->area;
    r->film.limit(r->area);
    if (options.region.on) {
        const Region& region = options.region;
        r->area = {std::max(r->area.x0, region.x0), std::max(r->area.y0, region.y0), std::min(r->area.x1, region.x1),
                   std::min(r->area.y1, region.y1)};
        // One that is not through its first sample has gaps, unless it had kept what is outside itself.
        if (previous && (previous->samples > 0 || previous->firstArea == r->area) &&
            r->film.keepOutside(r->area, previous->film))
            r->firstArea = r->area;
    }
    r->blockSize = options.subSampling >= 4 ? 4 : options.subSampling >= 2 ? 2 : 1;
    r->setLook(target);
    return r;
}

void Rendering::setLook(const NodeRef& target) {
    auto made = std::make_shared<const Imager>(target->input(Pin::imager), target->input(Pin::postProcessing));
    const NodeRef group(target, target->input(Pin::aovOutputGroup));
    const std::lock_guard lock(mutex);
    imager = std::move(made);
    if (!outputs || (group && needSamePasses(*outputs, *group))) outputs = group; // others wait for their own image
    if (const NodeState* node = target->input(Pin::imager))
        denoiser = {flag(*node, Pin::denoiseOnCompletion), std::max(1, integer(*node, Pin::maxDenoiserInterval)),
                    std::uint32_t(std::max(1, integer(*node, Pin::minDenoiserSamples))),
                    saturate(number(*node, Pin::denoiserBlend))};
}

// Several samples of one tile after the other take less time than one of all tiles, but viewers want news each moment.
std::uint32_t Rendering::samplesAtOnce(std::uint32_t left) const {
    constexpr double kMoment = 0.1; // seconds
    constexpr std::uint32_t kMost = 4;
    if (pace <= 0 || guide.learns()) return 1;
    return std::clamp(std::uint32_t(std::min(kMoment / pace, double(kMost))), 1U, std::max(1U, left));
}

bool Rendering::step(Workers& workers, const Cancelled& cancelled) {
    using Clock = std::chrono::steady_clock;
    // No sample is taken twice: after a limit was raised, those who lag behind come first.
    constexpr std::uint32_t kDone = std::numeric_limits<std::uint32_t>::max();
    const std::uint32_t most = maxSamples, next = samples < most ? samples.load() : kDone,
                        nextInfo = infoSamples < maxInfoSamples ? infoSamples.load() : kDone,
                        index = std::min(next, nextInfo);
    if (index == kDone) return true; // the limit was lowered meanwhile
    const bool beauty = next == index, info = nextInfo == index && (!beauty || kernel.sharesSamples());
    const std::uint32_t count = beauty && !info ? samplesAtOnce(std::min(most, nextInfo) - next) : 1;
    const bool young = blockSize > 1 && index == 0 && blockStep < blockSize * blockSize;
    const Offset offset = !young ? Offset{0, 0} : blockSize == 4 ? kBlock[blockStep] : kSmallBlock[blockStep];
    std::atomic<bool> stopped{false};
    const auto mustStop = [&] { // asked for each pixel: a slow script makes one take long
        if (!stopped && cancelled()) stopped = true;
        return stopped.load();
    };
    // A part of the pixels is enough to learn from.
    constexpr std::size_t kTeachers = 1 << 14;
    const auto one = std::uint32_t(std::size_t(film.width()) * film.height() / kTeachers + 1); // in so many
    std::vector<LightGuide::Notes> notes(guide.learns() ? film.tileCount() : 0);
    const auto sampleTile = [&](int t, std::uint32_t index) {
        thread_local std::vector<float> values;
        thread_local std::vector<std::uint8_t> taken;
        const Film::Area tile = film.tile(t), area = index == 0 ? firstArea : this->area;
        const std::size_t floats = film.passes().size() * 4,
                          pixels = std::size_t(tile.x1 - tile.x0) * (tile.y1 - tile.y0);
        values.resize(floats * pixels);
        taken.assign(pixels, 0);
        std::size_t i = 0;
        for (int y = tile.y0; y < tile.y1; ++y)
            for (int x = tile.x0; x < tile.x1; ++x, ++i) {
                if (x < area.x0 || x >= area.x1 || y < area.y0 || y >= area.y1) continue;
                if (young && (x % blockSize != offset.x || y % blockSize != offset.y)) continue;
                if (mustStop()) return;
                const bool teaches =
                    !notes.empty() && mixBits(mixBits(std::uint32_t(x), std::uint32_t(y)), index) % one == 0;
                integrator.sample(x, y, index, beauty, info, &values[i * floats], teaches ? &notes[t] : nullptr);
                taken[i] = 1;
            }
        film.add(t, values, taken, beauty, info);
    };
    const auto start = Clock::now();
    workers.run(film.tileCount(), [&](int t) {
        for (std::uint32_t i = 0; i < count && !stopped; ++i) sampleTile(t, index + i);
    });
    if (stopped) return false;
    pace = young ? 0 : std::chrono::duration<double>(Clock::now() - start).count() / count;
    if (!notes.empty()) guide.learn(notes);
    if (young && ++blockStep < blockSize * blockSize) return true;
    if (beauty) samples += count;
    if (info) ++infoSamples;
    return true;
}

void Rendering::refine(Workers& workers, double seconds) {
    if (!finished()) {
        const std::lock_guard lock(mutex);
        if (denoiser.onlyAtTheEnd || samples < denoiser.minSamples || samples == 0) return;
        if (!denoised.empty() && seconds - lastDenoised < denoiser.interval) return;
    }
    denoisePasses(workers);
    lastDenoised = seconds;
    if (finished()) completed = samples;
}

void Rendering::denoisePasses(Workers& workers) {
    const auto guide = [&](int pass) {
        const int index = film.indexOf(pass);
        return index < 0 ? std::vector<float>{} : film.read(index);
    };
    std::vector<float> albedo, normal, error;
    for (const Pass& pass : film.passes()) {
        if (pass.kind != Pass::Kind::denoised) continue;
        const int source = film.indexOf(pass.source);
        if (source < 0) continue;
        if (albedo.empty()) {
            albedo = guide(kSurfaceColor);
            normal = guide(kSurfaceNormal);
            error = guide(renderPass::noise);
        }
        std::vector<float> picture = denoiseCutOut(pixels(source), albedo, normal, error, film.width(), film.height(),
                                                   kernel.keepEnvironment, workers);
        auto clean = std::make_shared<const std::vector<float>>(std::move(picture));
        const std::lock_guard lock(mutex);
        std::erase_if(denoised, [&](const auto& known) { return known.first == pass.id; });
        denoised.emplace_back(pass.id, std::move(clean));
    }
    denoisedSamples = samples.load();
}

// Of a pass in the film, as rendered.
std::vector<float> Rendering::pixels(int index) const {
    const Pass& pass = film.passes()[index];
    switch (pass.kind) {
    case Pass::Kind::matte:
        return film.readMatte(index);
    case Pass::Kind::denoised: {
        std::vector<float> noisy = pixelsOf(pass.source);
        const std::lock_guard lock(mutex);
        for (const auto& [id, clean] : denoised)
            if (id == pass.id)
                for (std::size_t i = 0; i < noisy.size(); ++i)
                    noisy[i] = lerp((*clean)[i], noisy[i], denoiser.original);
        return noisy;
    }
    case Pass::Kind::output:
        return composeOutput(
            *outputNode(pass), film.width(), film.height(), [this](int id) { return pixelsOf(id); },
            [this](int id) { return shines(id); });
    case Pass::Kind::effects: {
        std::vector<float> light = pixels(0);
        const std::vector<float> sky = pixelsOf(kSky); // black when the pass shall not have it
        for (std::size_t i = 0; i < light.size(); ++i) light[i] += i % 4 == 3 ? 0 : sky[i];
        std::vector<float> glow = currentImager()->glow(light, film.width(), film.height());
        return glow.empty() ? std::vector<float>(std::size_t(film.width()) * film.height() * 4) : glow;
    }
    default:
        std::vector<float> read = film.read(index);
        const bool isLight = pass.kind == Pass::Kind::beauty && !kernel.infoChannel;
        if (const BakingMap* map = camera.bakingMap(); map && isLight) map->cleanEdges(read);
        return read;
    }
}

std::vector<float> Rendering::pixelsOf(int pass) const {
    const int index = film.indexOf(pass);
    return index < 0 ? std::vector<float>(std::size_t(film.width()) * film.height() * 4) : pixels(index);
}

std::shared_ptr<const Imager> Rendering::currentImager() const {
    const std::lock_guard lock(mutex);
    return imager;
}

// Facts have a value for the sky, too, and pictures may show it.
bool Rendering::shines(int pass) const {
    const int index = film.indexOf(pass);
    if (index < 0) return false;
    const Pass::Kind kind = film.passes()[index].kind;
    const bool isPicture = kind == Pass::Kind::beauty || kind == Pass::Kind::light || kind == Pass::Kind::denoised;
    return kind == Pass::Kind::effects || (isPicture && !(kernel.alphaChannel && kernel.keepEnvironment));
}

NodeRef Rendering::outputNode(const Pass& pass) const {
    if (pass.kind != Pass::Kind::output) return nullptr;
    const std::lock_guard lock(mutex);
    return NodeRef(outputs, outputs->inputAt(outputs->staticInputs() + std::size_t(pass.id - renderPass::aovOutput0)));
}

std::shared_ptr<Picture> Rendering::picture(int pass, Encoding encoding) const {
    const int index = film.indexOf(pass);
    if (index < 0 || film.passes()[index].hidden || empty()) return nullptr;
    auto picture = std::make_shared<Picture>(Picture{film.width(), film.height(), pass, pixels(index)});
    const std::shared_ptr<const Imager> mapping = currentImager();
    const Pass& shown = film.passes()[index];
    const Pass::Kind kind = shown.kind;
    const NodeRef output = outputNode(shown);
    const auto asks = [&](Pin pin) { return !output || flag(SharedNode(*output), pin); }; // outputs say so themselves
    std::vector<int> parts;
    if (output) collectPasses(*output, parts);
    const bool glowsAlready = std::ranges::count(parts, int(renderPass::postProcessing)) > 0;
    const bool finished = kind == Pass::Kind::beauty || pass == renderPass::denoisedBeauty ||
                          (kind == Pass::Kind::output && asks(Pin::postProcessing) && !glowsAlready);
    if (finished && !kernel.infoChannel)
        if (const auto glow = mapping->glow(picture->pixels, picture->width, picture->height); !glow.empty())
            for (std::size_t i = 0; i < glow.size(); ++i) picture->pixels[i] += glow[i];
    if (kind == Pass::Kind::effects) { // shows where the picture does, also by itself
        const std::vector<float> beauty = pixels(0);
        for (std::size_t i = 3; i < beauty.size(); i += 4) picture->pixels[i] = beauty[i];
    }
    const bool isLight = shown.isLight() && !kernel.infoChannel && asks(Pin::imager);
    if (encoding != Encoding::linear && isLight)
        mapping->map(picture->pixels, picture->width, picture->height, encoding == Encoding::mapped);
    if (const float range = shown.shownRange(), zero = shown.shownZero(); encoding == Encoding::mapped && range != 1)
        for (std::size_t i = 0; i < picture->pixels.size(); ++i)
            if (i % 4 != 3) picture->pixels[i] = picture->pixels[i] / range + zero;
    return picture;
}

std::shared_ptr<const DeepPicture> Rendering::deepPicture() const {
    if (!kernel.deepImage || !done() || empty()) return nullptr;
    const std::lock_guard lock(mutex);
    if (deep) return deep;
    auto made = std::make_shared<DeepPicture>(film.readDeep());
    if (kernel.deepRenderPasses)
        for (const Pass& pass : film.passes())
            if (!pass.hidden && pass.id != renderPass::beauty) made->passes.push_back(pass.id);
    return deep = std::move(made);
}

std::vector<ApiRenderEngine::PickIntersection> Rendering::pick(int x, int y, std::size_t room,
                                                               bool filterDuplicates) const {
    std::vector<ApiRenderEngine::PickIntersection> hits;
    if (x < 0 || y < 0 || x >= film.width() || y >= film.height()) return hits;
    Camera::Shot shot = camera.shoot({float(x) + 0.5F, float(y) + 0.5F}, {0.5F, 0.5F}, 0);
    const auto triple = [](Vec3 v) { return Float3{v.x, v.y, v.z}; };
    if (!shot.valid) return hits;
    for (const auto& [distance, volume] : Media(*world, nullptr, shot.ray, kFar, kToCamera).seen()) {
        ApiRenderEngine::PickIntersection& found = hits.emplace_back();
        found.node = const_cast<ApiNode*>(volume->node);
        found.distance = distance;
        found.position = triple(shot.ray.origin + shot.ray.direction * distance);
        found.geometricNormal = found.shadingNormal = triple(-shot.ray.direction);
        found.kind = hitKind::volume;
    }
    const std::size_t most = hits.size() + room;
    for (RTCRayHit hit; hits.size() < most && world->intersect(shot.ray, kToCamera, hit);
         shot.ray.near = behind(hit.ray.tfar)) {
        const Interaction i = world->interaction(shot.ray, hit, RayKind::camera, 0.5F);
        ApiRenderEngine::PickIntersection found;
        found.node = const_cast<ApiNode*>(i.look->node);
        found.materialPinIx = i.look->firstMaterialInput + std::clamp(i.slot, 0, int(i.look->materials.size()) - 1);
        const auto same = [&](const auto& other) {
            return other.node == found.node && other.materialPinIx == found.materialPinIx;
        };
        if (filterDuplicates && std::any_of(hits.begin(), hits.end(), same)) continue;
        found.distance = i.point.distance;
        found.position = triple(i.point.position);
        found.geometricNormal = triple(i.facing());
        found.shadingNormal = triple(i.point.backSide ? -i.point.normal : i.point.normal);
        found.kind = i.hair ? hitKind::hair : hitKind::geometry;
        hits.push_back(found);
    }
    std::ranges::stable_sort(hits, {}, &ApiRenderEngine::PickIntersection::distance);
    hits.resize(std::min(hits.size(), room));
    return hits;
}

} // namespace Lumora::Render
