// The render video post: has the engine make the frames that the host renders into the picture viewer. The host calls
// AllocateBuffers, then Execute for the sequence, for each frame and for the stages within it. Each render has a copy
// of the document, and so a video post of its own.
#pragma once

#include "lumora.h"
#include "plugins/pictureButtons.h"

#include <memory>
#include <vector>

class Settings;
class PackageExport;
class RenderBuffer;

class LumoraVpRenderer : public WithPictureButtons<VideoPostData> {
public:
    LumoraVpRenderer(); // buttons.cpp
    ~LumoraVpRenderer() override;

    Bool Init(BaseList2D* node) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override; // description.cpp
    Bool Message(BaseList2D* node, Int32 type, void* data) override;                         // buttons.cpp

    void AllocateBuffers(BaseVideoPost* videoPost, Render* render, BaseDocument* document) override;
    Int32 GetRenderInfo(BaseVideoPost* videoPost) override;
    Int32 Execute(BaseVideoPost* videoPost, VideoPostStruct* call) override;
    Bool HostQuery(BaseVideoPost*) override { return true; }

private:
    // A layer of the picture viewer.
    struct PassBuffer {
        Int32 bufferId, passId;
        Int32 layerMask = 0; // render layer that a mask shows
    };
    struct DestroySpace {
        void operator()(Lumora::ApiOutputColorSpaceInfo* space) const { space->destroy(); }
    };

    // ---- Preparation: passBuffers.cpp
    void chooseColorSpace(const BaseContainer& options);
    void addPassBuffer(Render& render, Int32 passId, const String& name, Int32 layerMask = 0);
    void addAovBuffers(Render& render, BaseDocument* document);
    void addOutputBuffers(Render& render, const BaseVideoPost* videoPost);

    // ---- The stages of a render: frameLoop.cpp
    Int32 runStage(BaseVideoPost* videoPost, VideoPostStruct& call);
    Int32 beginSequence(const BaseContainer& options, VideoPostStruct& call);
    void beginPackage(const BaseContainer& options, const VideoPostStruct& call);
    Int32 renderFrame(const BaseContainer& options, VideoPostStruct& call);
    Int32 finishFrame(const BaseContainer& options, VideoPostStruct& call);
    void endSequence(const BaseContainer& options, const VideoPostStruct& call);

    void readSettings(const BaseContainer& options, VideoPostStruct& call);
    Bool renderSamples(const BaseContainer& options, VideoPostStruct& call); // false: the time was over
    void endSamples() const;
    Bool needsDenoiser(const BaseContainer& options) const;
    Bool isDenoised(Int32 passId) const;
    void waitForDenoiser(const VideoPostStruct& call) const;
    Bool saveWholeImages(const BaseContainer& options, VideoPostStruct& call) const; // false: one is missing

    // ---- The picture: imageCopy.cpp
    void copyImage(const BaseContainer& options, Int32 passId, Bool stamp) const;

    // ---- Passes: passFiles.cpp
    Bool processPasses(const BaseContainer& options, VideoPostStruct& call); // false: a file could not be written
    // All that the engine is asked for of the finished picture, which the masks then replace. False: some is missing.
    Bool takePicture(const struct PassFiles& files, VideoPostStruct& call, RenderBuffer& passes) const;
    void showPasses(const RenderBuffer& passes, VideoPostStruct& call) const;
    Bool renderMasks(const BaseContainer& options, VideoPostStruct& call, RenderBuffer& passes); // false: none
    Bool saveByEngine(const struct PassFiles& files, const VideoPostStruct& call) const;

    Lumora::OutputColorSpace getColorSpace() const;

    std::vector<PassBuffer> passBuffers;
    Int32 colorSpace = Lumora::namedColorSpace::sRgb;
    std::unique_ptr<Lumora::ApiOutputColorSpaceInfo, DestroySpace> outputSpace; // null: the named one
    VPBuffer* rgbaBuffer = nullptr;
    std::unique_ptr<Settings> settings;     // while a sequence renders
    std::unique_ptr<PackageExport> package; // null: none is asked for
    Bool exportOnly = false;                // the package, no pictures
    Int32 frameNumber = 0;
    Int32 incompleteFrames = 0;                     // of the sequence: some of their files could not be written
    Bool frameRendered = false, timeIsOver = false; // of the present frame
};

// The user, the host or a failure wants the render to end.
Bool isOver(const VideoPostStruct& call);
// In the picture viewer and in the log.
void showStatus(const VideoPostStruct& call, const String& text);
// Where a frame's time went: to motion, to the engine's scene and its update, to rendering, and in all.
void logFrameTimes(Float64 renderTime, Float64 totalTime);
