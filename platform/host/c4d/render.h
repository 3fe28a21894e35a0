// Render data with its video posts and pass entries, rendering into the picture viewer, and takes.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/node.h"
#include "c4d/nodeData.h"
#include "c4d/sampling.h"

class BaseVideoPost : public NodeOf<BaseVideoPost> {
private:
    friend struct RenderAccess;
    explicit BaseVideoPost(Int32 type) : NodeOf(type) {}
};

class MultipassObject : public NodeOf<MultipassObject> {
public:
    static MultipassObject* Alloc();

private:
    friend struct RenderAccess;
    explicit MultipassObject(Int32 type) : NodeOf(type) {}
};

class RenderData : public NodeOf<RenderData> {
public:
    static RenderData* Alloc();

    // Without a predecessor a node becomes the first.
    BaseVideoPost* GetFirstVideoPost() const;
    void InsertVideoPost(BaseVideoPost* videoPost, BaseVideoPost* predecessor = nullptr);
    MultipassObject* GetFirstMultipass() const;
    void InsertMultipass(MultipassObject* entry, MultipassObject* predecessor = nullptr);

private:
    friend struct RenderAccess;
    explicit RenderData(Int32 type) : NodeOf(type) {}

    NodeList videoPosts{this, listVideoPosts}, multipass{this, listMultipass};
};

// A buffer of the running render, 8-bit or float; a bitmap as well.
class VPBuffer : public BaseBitmap {
public:
    Int32 GetInfo(Int32 what) const; // `bufferInfo`
    // `data` holds all channels of each pixel, as bytes (8) or floats (32).
    Bool SetLine(Int32 x, Int32 y, Int32 count, const void* data, Int32 bits, Bool dithering);

private:
    friend struct RenderAccess;
    VPBuffer() = default;
    ~VPBuffer() override = default;
    Int32 channels = 4;
};

class Render {
public:
    VPBuffer* GetBuffer(Int32 type, Int32 id) const; // `renderBuffer`
    // A further layer of this name in the picture viewer; its id.
    Int32 AllocateBufferFX(Int32 type, const String& name, Int32 bitDepth, Bool visible);

private:
    friend struct RenderAccess;
    Render();
    ~Render();
    std::unique_ptr<struct RenderBuffers> buffers;
};

// One call of a video post. The address stays valid from the inner opening to the end of the frame.
struct VideoPostStruct {
    Int32 type = 0; // `videoPostCall`
    Bool open = false;
    BaseDocument* document = nullptr;
    Render* render = nullptr;
    BaseThread* thread = nullptr;
    VolumeData* volumeData = nullptr;
    Float numerator = 0.0, denominator = 1.0; // time
    Int32 frameRate = 25;
    Int32 renderFlags = 0;           // `renderFlag`
    Int32 seqIndex = 0, seqFlag = 0; // 2 or more: each frame brings a document copy of its own
};

class VideoPostData : public NodeData {
public:
    virtual void AllocateBuffers(BaseVideoPost* videoPost, Render* render, BaseDocument* document);
    virtual Int32 GetRenderInfo(BaseVideoPost* videoPost);                  // flags of `videoPostRenderInfo`
    virtual Int32 Execute(BaseVideoPost* videoPost, VideoPostStruct* call); // `renderResult`
    virtual Bool HostQuery(BaseVideoPost* videoPost);                       // never asked by this host
};

// Renders one frame into the bitmap with the host's own renderer. 0: done.
Int32 RenderDocument(BaseDocument* document, const BaseContainer& settings, void* hooks, void* hookData,
                     BaseBitmap* bitmap, Int32 flags, BaseThread* thread);

class BaseTake : public NodeOf<BaseTake> {
public:
    Bool IsMain() const;

private:
    friend struct RenderAccess;
    explicit BaseTake(Int32 type) : NodeOf(type) {}
};

// Takes of a document. There is one, the main take, and it is current.
class BaseTakeData {
public:
    BaseTake* GetMainTake() const { return mainTake.get(); }
    BaseTake* GetCurrentTake() const { return mainTake.get(); }
    void RecordChange(BaseTake* take, BaseList2D* node, BaseList2D* undoCopy);

private:
    friend struct RenderAccess;
    AutoFree<BaseTake> mainTake;
};

// What the tokens in an output path stand for.
struct PathTokens {
    BaseDocument* document = nullptr;
    RenderData* renderData = nullptr;
    const BaseContainer* settings = nullptr;
    BaseTake* take = nullptr;
    Int32 frame = 1;
    String layerName;
};
Filename ReplacePathTokens(const Filename& path, const PathTokens& tokens);
