// Scaling of bitmaps: each target pixel is the weighted mean of the source pixels below it.
#include "platform/host/bitmaps/bitmapData.h"

#include <algorithm>
#include <cmath>

namespace {

using Kernel = Float32(Float32 distance);

Float32 nearest(Float32 t) {
    return t >= -0.5f && t < 0.5f;
}
Float32 linear(Float32 t) {
    return std::max(0.0f, 1 - std::abs(t));
}
Float32 cubic(Float32 t) {
    t = std::abs(t);
    if (t < 1) return (1.5f * t - 2.5f) * t * t + 1;
    return t < 2 ? ((-0.5f * t + 2.5f) * t - 4) * t + 2 : 0;
}

struct Range {
    Int32 from, count;
};

// The source pixels that make one target pixel, along one axis.
struct Weights {
    Int32 first = 0;
    std::vector<Float32> values;
};

std::vector<Weights> weigh(Range source, Range target, Kernel* kernel, Float32 radius) {
    const Float32 scale = Float32(source.count) / target.count;
    const Float32 stretch = kernel == nearest ? 1 : std::max(scale, 1.0f); // smaller pictures take in all pixels
    std::vector<Weights> all(target.count);
    for (Int32 i = 0; i < target.count; ++i) {
        const Float32 centre = (i + 0.5f) * scale - 0.5f, reach = radius * stretch;
        const Int32 first = Int32(std::ceil(centre - reach)), last = Int32(std::floor(centre + reach));
        Weights& weights = all[i];
        const Int32 low = std::clamp(first, 0, source.count - 1), high = std::clamp(last, 0, source.count - 1);
        weights.first = source.from + low;
        weights.values.assign(high - low + 1, 0);
        Float32 sum = 0;
        for (Int32 at = first; at <= last; ++at) {
            const Float32 weight = kernel((at - centre) / stretch);
            weights.values[std::clamp(at, low, high) - low] += weight; // the edge goes on outside
            sum += weight;
        }
        for (Float32& value : weights.values) value /= sum;
    }
    return all;
}

void resample(const BitmapData& source, Range sourceX, Range sourceY, BitmapData& target, Range targetX, Range targetY,
              Kernel* kernel, Float32 radius, Float32 factor) {
    const std::vector<Weights> columns = weigh(sourceX, targetX, kernel, radius);
    const std::vector<Weights> rows = weigh(sourceY, targetY, kernel, radius);
    const std::size_t components = target.components;
    std::vector<Float32> narrow(std::size_t(sourceY.count) * targetX.count * components);
    for (Int32 y = 0; y < sourceY.count; ++y) {
        for (Int32 x = 0; x < targetX.count; ++x) {
            for (std::size_t c = 0; c < components; ++c) {
                const std::size_t channel = std::min<std::size_t>(c, source.components - 1);
                Float32 sum = 0;
                for (std::size_t i = 0; i < columns[x].values.size(); ++i)
                    sum += columns[x].values[i] *
                           source.component(source.offset(columns[x].first + Int32(i), sourceY.from + y) + channel);
                narrow[(std::size_t(y) * targetX.count + x) * components + c] = sum;
            }
        }
    }
    for (Int32 y = 0; y < targetY.count; ++y) {
        for (Int32 x = 0; x < targetX.count; ++x) {
            if (!target.holds(targetX.from + x, targetY.from + y)) continue;
            for (std::size_t c = 0; c < components; ++c) {
                Float32 sum = 0;
                for (std::size_t i = 0; i < rows[y].values.size(); ++i) {
                    const std::size_t row = rows[y].first - sourceY.from + i;
                    sum += rows[y].values[i] * narrow[(row * targetX.count + x) * components + c];
                }
                target.setComponent(target.offset(targetX.from + x, targetY.from + y) + c, sum * factor);
            }
        }
    }
}

} // namespace

void BaseBitmap::ScaleIt(BaseBitmap* destination, Int32 intensity, Bool sample, Bool nonProportional) const {
    if (!destination || destination == this || !data->width || !destination->data->width) return;
    BitmapData& target = *destination->data;
    Range columns{0, target.width}, rows{0, target.height};
    if (!nonProportional) { // the largest picture of the same shape, in the middle
        const Float scale = std::min(Float(target.width) / data->width, Float(target.height) / data->height);
        columns.count = std::clamp(Int32(std::lround(data->width * scale)), 1, target.width);
        rows.count = std::clamp(Int32(std::lround(data->height * scale)), 1, target.height);
        columns.from = (target.width - columns.count) / 2;
        rows.from = (target.height - rows.count) / 2;
    }
    resample(*data, {0, data->width}, {0, data->height}, target, columns, rows, sample ? linear : nearest,
             sample ? 1.0f : 0.5f, intensity / 256.0f);
}

void BaseBitmap::ScaleBicubic(BaseBitmap* destination, Int32 sourceX1, Int32 sourceY1, Int32 sourceX2, Int32 sourceY2,
                              Int32 targetX1, Int32 targetY1, Int32 targetX2, Int32 targetY2) const {
    if (!destination || destination == this || targetX1 > targetX2 || targetY1 > targetY2) return;
    sourceX1 = std::max(sourceX1, 0), sourceY1 = std::max(sourceY1, 0);
    sourceX2 = std::min(sourceX2, data->width - 1), sourceY2 = std::min(sourceY2, data->height - 1);
    if (sourceX1 > sourceX2 || sourceY1 > sourceY2) return;
    resample(*data, {sourceX1, sourceX2 - sourceX1 + 1}, {sourceY1, sourceY2 - sourceY1 + 1}, *destination->data,
             {targetX1, targetX2 - targetX1 + 1}, {targetY1, targetY2 - targetY1 + 1}, cubic, 2, 1);
}
