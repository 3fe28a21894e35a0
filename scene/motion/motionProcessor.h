// Transforms and points of moving objects, sampled over the shutter interval.
#pragma once

#include "c4d.h"
#include "core/kept.h"
#include "core/objects/objectSettings.h"
#include "lumora.h"
#include "plugins/objects/scatteredClones.h"

#include <functional>
#include <memory>
#include <unordered_map>

struct SampleRange {
    Float32 first = 0, last = 0; // whole frames
};

// The samples of one host object, or of one particle. Frames are told apart to 0.0001.
class MotionData {
public:
    String name, pathName;

    void addSample(const Matrix& matrix, Float64 frame, const BaseObject* mesh = nullptr); // with the points of a mesh
    // Where the user's own object stands. Elsewhere than it was sampled it was moved by hand, and its whole way with
    // it.
    void follow(const Matrix& place, Float64 frame);
    // The same for the points of a shape. Without as many as before it stands still.
    void followPoints(std::vector<Vector> points, Float64 frame);
    void followPoints(const Lumora::Float3* positions, Int32 count, Float64 frame); // as the engine has them
    // The same for copies of a scatter object, from this one on.
    void followCopies(const std::vector<ClonePlace>& places, std::size_t first, Float64 frame);
    void addHairSample(BaseObject* hair, BaseDocument* document, Float32 sceneScale, Float64 frame);
    void addCopies(std::vector<ClonePlace> places, Float64 frame); // of a scatter object

    Bool getMatrixAt(Matrix& matrix, Float64 frame) const;
    // Of a camera: its position, target and up vector.
    Bool getAxesAt(Vector& offset, Vector& first, Vector& second, Float64 frame) const;
    const std::vector<Vector>* getVertexSampleAt(Float64 frame) const; // null: none
    const std::vector<ClonePlace>* getCopiesAt(Float64 frame) const;   // null: none
    // Fills `output` vertex by vertex, each with all its samples. Times at which nothing moved leave the sampling.
    Bool getVertexCache(Lumora::ApiTimeSampling& sampling, std::vector<Lumora::Float3>& output, Float64 fps,
                        Float32 unitScale) const;

    void dropSamplesOutside(Float64 first, Float64 last);
    Bool isEmpty() const { return samples.empty(); }

private:
    struct Sample {
        Float32 frame;
        Matrix matrix;
        std::vector<Vector> vertices;
        std::vector<ClonePlace> copies;
    };
    Sample& sampleAt(Float64 frame); // a new one when there is none
    const Sample* find(Float64 frame) const;

    std::vector<Sample> samples;
};

class MotionProcessor {
public:
    Float32 samplesPerFrame = 1;
    Int32 cameraBlurMode = 0;
    Int32 keepWindow = 25; // frames around those of the picture whose samples stay

    ~MotionProcessor() { clear(); }
    void clear();
    Bool prepareDocument(BaseDocument* document); // makes the copy that is moved through time
    Bool isPrepared() const { return evalDocument != nullptr; }
    Bool calculate(Int32 alignment, Float64 frame, Float64 sceneScale); // false: without a copy, or broken off
    static SampleRange getSampleRange(const BaseDocument* document, Int32 alignment, Float64 frame);

    // Objects are known by their identity, which their copies share. Null: nothing was sampled yet.
    MotionData* find(const ObjectSettings& record) const { return find(record.guidKey, record); }
    // The same, but one without samples instead of null.
    MotionData& get(const ObjectSettings& record) { return get(record.guidKey, record); }
    MotionData& getOfParticle(const ObjectSettings& system, Int64 particle);
    void dropOld(Float64 first, Float64 last); // the picture shows these frames
    Int32 usedCount() const { return Int32(known.size()); }

private:
    void sampleDocument(Float64 frame, Float64 sceneScale);
    void sampleObject(MotionData& motion, const ObjectSettings& record, Float64 frame, Float64 sceneScale,
                      const BaseTag* cameraTag);
    void sampleParticles(const ObjectSettings& system, Float64 frame);
    MotionData* findAt(UInt64 id, const String& path) const;
    MotionData* find(UInt64 id, const ObjectSettings& record) const;
    MotionData& add(UInt64 id, const ObjectSettings& record);
    MotionData& get(UInt64 id, const ObjectSettings& record);

    BaseDocument* evalDocument = nullptr; // owned
    std::unordered_multimap<UInt64, std::unique_ptr<MotionData>> known;
    std::vector<ObjectSettings> records; // of the last walk
    std::vector<Float64> sampledFrames;
    Float32 fps = 25;
};

// By what its samples are found, for the log.
String describeKeys(const ObjectSettings& record);

extern Kept<MotionProcessor> motionProcessor;
