// The samples of one moving thing.
#include "core/log.h"
#include "core/numberText.h"
#include "scene/motion/motionProcessor.h"
#include "scene/particles/hairObject.h"

#include <algorithm>
#include <cmath>
#include <utility>

using Lumora::Float3;

const MotionData::Sample* MotionData::find(Float64 frame) const {
    constexpr Float32 kSameFrame = 0.0001F;
    const auto wanted = Float32(frame);
    // The samples come in order of their frames, and the last ones are asked for most.
    for (auto sample = samples.rbegin(); sample != samples.rend(); ++sample)
        if (std::abs(sample->frame - wanted) < kSameFrame) return &*sample;
    return nullptr;
}

MotionData::Sample& MotionData::sampleAt(Float64 frame) {
    if (const Sample* present = find(frame)) return const_cast<Sample&>(*present);
    return samples.emplace_back(Sample{Float32(frame), {}, {}, {}});
}

void MotionData::addSample(const Matrix& matrix, Float64 frame, const BaseObject* mesh) {
    Sample& sample = sampleAt(frame);
    sample.matrix = matrix;
    if (!mesh || !mesh->IsInstanceOf(objectType::polygon)) return;
    const auto& points = static_cast<const PolygonObject&>(*mesh);
    sample.vertices.assign(points.GetPoints(), points.GetPoints() + points.GetPointCount());
}

// The way of something that now stands elsewhere. From a thing without volume, as one scaled to 0, nothing leads back
// to its way: then it stands still.
static Matrix carry(const Matrix& place, const Matrix& former, const Matrix& sample) {
    const Bool isFlat = !std::isnormal(Dot(former.v1, Cross(former.v2, former.v3)));
    return isFlat ? place : place * former.GetInverse() * sample;
}

void MotionData::follow(const Matrix& place, Float64 frame) {
    const Sample* known = find(frame);
    if (!known) return addSample(place, frame);
    if (known->matrix == place) return;
    const Matrix former = known->matrix;
    for (Sample& sample : samples) sample.matrix = carry(place, former, sample.matrix);
    addSample(place, frame); // exactly
}

void MotionData::followCopies(const std::vector<ClonePlace>& places, std::size_t first, Float64 frame) {
    const Sample* present = find(frame);
    if (!present || present->copies.size() < first + places.size()) return;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const std::size_t copy = first + i;
        const ClonePlace former = present->copies[copy];
        if (former == places[i]) continue;
        for (Sample& sample : samples)
            if (copy < sample.copies.size()) sample.copies[copy] = carry(places[i], former, sample.copies[copy]);
    }
}

void MotionData::followPoints(std::vector<Vector> points, Float64 frame) {
    Sample& present = sampleAt(frame);
    const std::vector<Vector> former = std::exchange(present.vertices, std::move(points));
    if (former.empty() || former == present.vertices) return;
    const std::size_t count = present.vertices.size();
    for (Sample& sample : samples) {
        if (&sample == &present) continue;
        if (former.size() != count || sample.vertices.size() != count) sample.vertices.clear();
        for (std::size_t i = 0; i < sample.vertices.size(); ++i) sample.vertices[i] += present.vertices[i] - former[i];
    }
}

void MotionData::followPoints(const Float3* positions, Int32 count, Float64 frame) {
    std::vector<Vector> points;
    for (Int32 i = 0; positions && i < count; ++i) points.emplace_back(positions[i].x, positions[i].y, -positions[i].z);
    followPoints(std::move(points), frame);
}

void MotionData::addHairSample(BaseObject* hair, BaseDocument* document, Float32 sceneScale, Float64 frame) {
    ObjectSettings source;
    source.object = hair;
    HairObject strands(source);
    strands.prepare(document, sceneScale);
    followPoints(strands.positions.data(), strands.positions.size(), frame);
}

void MotionData::addCopies(std::vector<ClonePlace> places, Float64 frame) {
    sampleAt(frame).copies = std::move(places);
}

Bool MotionData::getMatrixAt(Matrix& matrix, Float64 frame) const {
    const Sample* sample = find(frame);
    if (sample) matrix = sample->matrix;
    if (!sample && logMask & LOG_MOT) logPrint("Cannot get matrix on:" + String::FloatToString(frame) + " for:" + name);
    return sample != nullptr;
}

Bool MotionData::getAxesAt(Vector& offset, Vector& first, Vector& second, Float64 frame) const {
    Matrix matrix;
    const Bool there = getMatrixAt(matrix, frame);
    offset = matrix.off, first = matrix.v1, second = matrix.v2;
    return there;
}

const std::vector<Vector>* MotionData::getVertexSampleAt(Float64 frame) const {
    const Sample* sample = find(frame);
    return sample && !sample->vertices.empty() ? &sample->vertices : nullptr;
}

const std::vector<ClonePlace>* MotionData::getCopiesAt(Float64 frame) const {
    const Sample* sample = find(frame);
    return sample && !sample->copies.empty() ? &sample->copies : nullptr;
}

Bool MotionData::getVertexCache(Lumora::ApiTimeSampling& sampling, std::vector<Float3>& output, Float64 factor,
                                Float32 unitScale) const {
    const auto verticesAt = [&](std::size_t i) { return getVertexSampleAt(Float32(sampling.times[i] * factor)); };
    std::vector<std::size_t> distinct;
    for (std::size_t i = 1; i < sampling.times.size(); ++i) {
        const std::vector<Vector>*before = verticesAt(i - 1), *after = verticesAt(i);
        if (!after)
            writeLog(LOG_MOT, false,
                     "Cannot found VERTEX CACHE on time " + String::FloatToString(sampling.times[i] * factor) +
                         " tCnt:" + numberText(sampling.times.size()) + "\n");
        if (!before || !after || *before == *after) continue;
        if (distinct.empty()) distinct.push_back(i - 1);
        if (distinct.back() != i) distinct.push_back(i);
    }
    if (distinct.size() < 2) {
        if (logMask & LOG_MOT) logPrint(name + " ANIM VERTEXS INVALID ");
        return false;
    }

    std::vector<const std::vector<Vector>*> states;
    std::vector<Float32> times;
    for (const std::size_t i : distinct) {
        states.push_back(verticesAt(i));
        times.push_back(sampling.times[i]);
    }
    const auto [least, most] = std::ranges::minmax(states, {}, [](const auto* vertices) { return vertices->size(); });
    if (least->size() != most->size()) {
        logPrint("Inequable vertex counts are not supported!!! stateCnt:" + numberText(states.size()) +
                 " cntMin:" + numberText(Int32(least->size())) + " cntMax:" + numberText(Int32(most->size())));
        return false;
    }

    const std::size_t stateCount = states.size();
    output.resize(least->size() * stateCount);
    for (std::size_t state = 0; state < stateCount; ++state)
        for (std::size_t i = 0; i < least->size(); ++i) {
            const Vector& p = (*states[state])[i];
            output[i * stateCount + state] = {Float32(p.x * unitScale), Float32(p.y * unitScale),
                                              Float32(-p.z * unitScale)};
        }
    sampling.times = std::move(times);
    sampling.count = UInt32(stateCount);
    return true;
}

void MotionData::dropSamplesOutside(Float64 first, Float64 last) {
    std::erase_if(samples, [&](const Sample& sample) { return sample.frame < first || sample.frame > last; });
}
