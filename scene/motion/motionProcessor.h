// Transforms and points of moving objects, sampled over the shutter interval.
#pragma once

#include "c4d.h"
#include "core/objects/objectSettings.h"
#include "lumora.h"

#include <functional>
#include <memory>
#include <unordered_map>

struct SampleRange {
    Float32 first = 0, last = 0; // whole frames
};

// The samples of one host object, or of one particle. Frames are told apart to 0.0001.
class MotionData {
public:
    UInt64 id = 0; // the record's guidKey, or the particle's id
    Int64 generation = 0;
    Int32 objectType = 0;
    Bool isParticle = false;
    String name, pathName;
    Float64 fps = 0, birthFrame = 0, lifeFrames = 0;
    BaseLink link;
    BaseObject* object = nullptr;

    void addSample(const Matrix& matrix, Bool withVertices, Float64 frame);
    // Where the user's own object stands. Elsewhere than it was sampled it was moved by hand, and its whole way with
    // it.
    void follow(const Matrix& place, Float64 frame);
    void addVertexSample(const Lumora::Float3* positions, Int32 count, Float64 frame); // as the engine has them
    void addHairSample(BaseDocument* document, Float32 sceneScale, Float64 frame);
    void addCopies(std::vector<Matrix> places, Float64 frame); // of a scatter object

    Bool getMatrixAt(Matrix& matrix, Float64 frame) const;
    // Of a camera: its position, target and up vector.
    Bool getAxesAt(Vector& offset, Vector& first, Vector& second, Float64 frame) const;
    const std::vector<Vector>* getVertexSampleAt(Float64 frame) const; // null: none
    const std::vector<Matrix>* getCopiesAt(Float64 frame) const;       // null: none
    // Fills `output` vertex by vertex, each with all its samples. Times at which nothing moved leave the sampling.
    Bool getVertexCache(Lumora::ApiTimeSampling& sampling, std::vector<Lumora::Float3>& output, Float64 fps,
                        Float32 unitScale) const;

    void dropSamplesBefore(Float64 frame); // farther away than the keep window
    void dropSamplesAfter(Float64 frame);

private:
    struct Sample {
        Float32 frame;
        Matrix matrix;
        std::vector<Vector> vertices;
        std::vector<Matrix> copies;
    };
    Sample& sampleAt(Float64 frame); // a new one when there is none
    const Sample* find(Float64 frame) const;

    std::vector<Sample> samples;
};

class MotionProcessor {
public:
    Float32 samplesPerFrame = 1;
    Int32 cameraBlurMode = 0;
    Int64 generation = 0; // number of the present look at the scene

    ~MotionProcessor() { clear(); }
    static void setKeepWindow(Float64 frames);
    void clear();
    // Makes the copy of the document that is moved through time.
    Bool prepareDocument(BaseDocument* active, BaseDocument* sampled);
    Bool calculate(Int32 alignment, Float64 frame, Float64 length, Float64 timeShift, Float64 sceneScale);
    static SampleRange getSampleRange(const BaseDocument* document, Int32 alignment, Float64 frame);

    Int32 usedCount() const { return Int32(pool.size()); }
    // Null: nothing was sampled yet.
    MotionData* findMotionData(const ObjectSettings& record) const;          // by its place in the tree
    MotionData* findMotionDataByGUIDs(const ObjectSettings& record) const;   // by identity
    MotionData* findMotionDataForRecord(const ObjectSettings& record) const; // by what stays the same
    MotionData* findMotionDataOfUser(const ObjectSettings& record) const;    // when the tree may have changed since
    MotionData* findMotionDataforXP(UInt64 particleId, const String& pathName) const;
    void touch(MotionData& motion) const { motion.generation = generation; } // particles end that nobody touches
    MotionData* addMotionData(const ObjectSettings& record);
    MotionData* addParticleMotionData(const ObjectSettings& record);
    void purgeDeleted();
    void purgeStaleParticles();

private:
    void sampleDocument(Float64 frame, Float64 sceneScale, Bool last);
    void sampleObject(MotionData& motion, const ObjectSettings& record, Float64 frame, Float64 sceneScale,
                      const BaseTag* cameraTag);
    void sampleParticles(const ObjectSettings& system, Float64 frame);
    MotionData& addRecord(const ObjectSettings& record);
    void purge(const std::function<Bool(const MotionData&)>& isGone);

    BaseDocument* evalDocument = nullptr; // owned
    BaseDocument* activeDocument = nullptr;
    std::vector<std::unique_ptr<MotionData>> pool;
    std::unordered_multimap<UInt64, MotionData*> byId;
    std::unordered_map<std::string, MotionData*> byPath;
    std::vector<ObjectSettings> records; // of the last walk
    std::vector<Float64> sampledFrames;
    Float32 fps = 25;
};
