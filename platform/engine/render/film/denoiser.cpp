#include "render/film/denoiser.h"

#include "render/vector.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace Lumora::Render {

namespace {

// Single pixels that outshine all around them become like the second brightest neighbour, in its colour. Where one
// sample made a pixel bright, its error is far greater than theirs.
void removeSparks(std::vector<float>& picture, const std::vector<float>& error, int width, int height) {
    constexpr float kStandsOut = 3;
    std::vector<float> bright(std::size_t(width) * height);
    for (std::size_t i = 0; i < bright.size(); ++i)
        bright[i] = std::max({picture[4 * i], picture[4 * i + 1], picture[4 * i + 2]});
    for (int y = 1; y + 1 < height; ++y)
        for (int x = 1; x + 1 < width; ++x) {
            const std::size_t i = std::size_t(y) * width + x;
            float first = -1, second = -1, errors = 0;
            std::size_t firstPlace = i, secondPlace = i;
            for (int k = 0; k < 9; ++k) {
                if (k == 4) continue;
                const std::size_t near = i + std::size_t(k / 3) * width - width + k % 3 - 1;
                if (!error.empty()) errors += error[4 * near] / 8;
                if (bright[near] > first) {
                    second = std::exchange(first, bright[near]);
                    secondPlace = std::exchange(firstPlace, near);
                } else if (bright[near] > second) {
                    second = bright[near];
                    secondPlace = near;
                }
            }
            const bool isSpark = !error.empty() && error[4 * i] > kStandsOut * errors;
            if (bright[i] > (isSpark ? second : 1.5F * second + 0.01F))
                std::copy_n(&picture[4 * secondPlace], 3, &picture[4 * i]);
        }
}

// How much the pixels around each one differ from their own neighbours, as a share of their brightness: what stands out
// in more than half of them is noise, and the rest are edges and highlights.
std::vector<float> findNoise(const std::vector<float>& picture, int width, int height, float black, Workers& workers) {
    constexpr int kReach = 2, kEdge = 2 * kReach + 1;
    std::vector<float> difference(std::size_t(width) * height), noise(difference.size());
    const auto place = [&](int x, int y) {
        return std::size_t(std::clamp(y, 0, height - 1)) * width + std::clamp(x, 0, width - 1);
    };
    const auto bright = [&](int x, int y) {
        const float* pixel = &picture[4 * place(x, y)];
        return luminance({pixel[0], pixel[1], pixel[2]});
    };
    workers.run(height, [&](int y) {
        for (int x = 0; x < width; ++x) {
            const float here = bright(x, y),
                        around = (bright(x - 1, y) + bright(x + 1, y) + bright(x, y - 1) + bright(x, y + 1)) / 4;
            difference[place(x, y)] = std::min(1.F, std::abs(here - around) / (here + around + black)); // never NaN
        }
    });
    workers.run(height, [&](int y) {
        for (int x = 0; x < width; ++x) {
            std::array<float, kEdge * kEdge> near;
            auto next = near.begin();
            for (int v = y - kReach; v <= y + kReach; ++v)
                for (int u = x - kReach; u <= x + kReach; ++u) *next++ = difference[place(u, v)];
            const auto middle = near.begin() + near.size() / 2;
            std::ranges::nth_element(near, middle);
            noise[place(x, y)] = *middle;
        }
    });
    return noise;
}

// The same as the samples tell it: what differs more is in the scene, such as waves and blades of grass.
std::vector<float> expectedNoise(const std::vector<float>& picture, const std::vector<float>& error, int width,
                                 int height, Workers& workers) {
    constexpr int kReach = 2;
    constexpr float kUsual = 0.4F; // difference between neighbours, for an error of one
    std::vector<float> noise(std::size_t(width) * height, 1.F);
    if (error.empty()) return noise;
    workers.run(height, [&](int y) {
        for (int x = 0; x < width; ++x) {
            float off = 0, bright = 1e-9F;
            for (int v = std::max(0, y - kReach); v <= std::min(height - 1, y + kReach); ++v)
                for (int u = std::max(0, x - kReach); u <= std::min(width - 1, x + kReach); ++u) {
                    const std::size_t i = std::size_t(v) * width + u;
                    off += error[4 * i];
                    bright += luminance({picture[4 * i], picture[4 * i + 1], picture[4 * i + 2]});
                }
            noise[std::size_t(y) * width + x] = kUsual * off / bright;
        }
    });
    return noise;
}

} // namespace

// Rings of growing distance, each weighted by how alike two pixels are. Surface colours are taken out before and put
// back after, so textures stay sharp.
std::vector<float> denoise(std::vector<float> picture, const std::vector<float>& albedo,
                           const std::vector<float>& normal, const std::vector<float>& error, int width, int height,
                           Workers& workers, const std::vector<float>& weight) {
    constexpr int kRounds = 4;
    constexpr float kKernel[3] = {3 / 8.F, 1 / 4.F, 1 / 16.F};
    const auto at = [](const std::vector<float>& v, std::size_t i) {
        return Vec3{v[4 * i], v[4 * i + 1], v[4 * i + 2]};
    };
    const auto color = [&](std::size_t i) { return at(albedo, i) + Vec3{0.02F}; };
    const auto put = [](std::vector<float>& v, std::size_t i, Vec3 c) {
        v[4 * i] = c.x;
        v[4 * i + 1] = c.y;
        v[4 * i + 2] = c.z;
    };
    // Falls like a bell, only quicker to compute.
    const auto alike = [](float difference) {
        return 1 / (1 + difference * (1 + difference * (0.5F + difference / 6)));
    };
    const std::size_t count = std::size_t(width) * height;
    const std::vector<float> most = expectedNoise(picture, error, width, height, workers);
    for (std::size_t i = 0; i < count; ++i) put(picture, i, at(picture, i) / color(i));
    removeSparks(picture, error, width, height);
    // What is darker than this is alike. A picture taken by night has finer shades.
    float mean = 0;
    for (std::size_t i = 0; i < count; ++i) mean += std::min(luminance(at(picture, i)), 1.F) / float(count);
    const float black = std::clamp(0.1F * mean, 1e-9F, 0.02F);
    std::vector<float> noise = findNoise(picture, width, height, black, workers);
    for (std::size_t i = 0; i < count; ++i) noise[i] = std::min(noise[i], most[i]);
    std::vector<float> next = picture;
    for (int round = 0; round < kRounds; ++round, std::swap(picture, next)) {
        const int step = 1 << round;
        workers.run(height, [&](int y) {
            for (int x = 0; x < width; ++x) {
                const std::size_t i = std::size_t(y) * width + x;
                const Vec3 here = at(picture, i), side = normal.empty() ? Vec3{} : at(normal, i), tint = color(i);
                // A pixel that few samples made brighter than its surroundings is like them.
                const float bright = luminance(here),
                            doubt =
                                round > 0 || error.empty() ? 0 : error[4 * i] / (luminance(tint) * (bright + black)),
                            tolerance = std::clamp(std::max(8 * noise[i], 4 * doubt), 0.05F, 0.6F) / float(step);
                Vec3 sum;
                float weights = 0;
                for (int dy = -2; dy <= 2; ++dy)
                    for (int dx = -2; dx <= 2; ++dx) {
                        const int u = x + dx * step, v = y + dy * step;
                        if (u < 0 || v < 0 || u >= width || v >= height) continue;
                        const std::size_t j = std::size_t(v) * width + u;
                        const Vec3 there = at(picture, j), turned = (normal.empty() ? Vec3{} : at(normal, j)) - side,
                                   tinted = color(j) - tint;
                        const float other = luminance(there),
                                    off = std::abs(other - bright) / (tolerance * (bright + other + black));
                        const float w = kKernel[std::abs(dx)] * kKernel[std::abs(dy)] *
                                        (weight.empty() ? 1 : weight[4 * j]) *
                                        alike(off * off + 20 * dot(turned, turned) + 30 * dot(tinted, tinted));
                        sum += there * w;
                        weights += w;
                    }
                put(next, i, weights > 0 ? sum / weights : here);
            }
        });
    }
    for (std::size_t i = 0; i < count; ++i) put(picture, i, at(picture, i) * color(i));
    return picture;
}

// Colours are cleaned without the share of the background, and laid under the clean alpha channel again: so no rim has
// another brightness.
std::vector<float> denoiseCutOut(std::vector<float> picture, std::vector<float> albedo,
                                 const std::vector<float>& normal, const std::vector<float>& error, int width,
                                 int height, bool showsSky, Workers& workers) {
    std::vector<float> cover(picture.size());
    for (std::size_t i = 0; i < cover.size(); ++i) cover[i] = picture[i | 3];
    if (std::ranges::all_of(cover, [](float alpha) { return alpha == 1; }))
        return denoise(std::move(picture), albedo, normal, error, width, height, workers);

    const std::vector<float> white(picture.size(), 1.F), light = picture; // that of a glow has no alpha
    const std::vector<float>& share = showsSky ? white : cover;
    for (std::size_t i = 0; i < picture.size(); ++i) {
        if (share[i] <= 0) continue;
        picture[i] /= share[i];
        albedo[i] = std::max(0.F, 1 - (1 - albedo[i]) / share[i]); // the background counts as white
    }
    picture = denoise(std::move(picture), albedo, normal, error, width, height, workers, share);
    const std::vector<float> clean = denoise(cover, white, normal, {}, width, height, workers);
    for (std::size_t i = 0; i < picture.size(); ++i) {
        const float alpha = std::clamp(clean[i & ~std::size_t(3)], 0.F, 1.F);
        if (i % 4 == 3)
            picture[i] = alpha;
        else if (!showsSky)
            picture[i] = picture[i] * alpha + (cover[i] > 0 ? 0 : light[i]);
    }
    return picture;
}

} // namespace Lumora::Render
