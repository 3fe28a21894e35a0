// The buffers of a running render.
#pragma once

#include "c4d/render.h"

#include <memory>
#include <vector>

struct RenderBuffers {
    struct Entry {
        Int32 type, id;
        String name;
        Bool visible;
        std::unique_ptr<VPBuffer, void (*)(VPBuffer*)> buffer;
    };
    Int32 width, height;
    std::vector<Entry> entries;
};

struct RenderAccess {
    RenderAccess(Int32 width, Int32 height);

    VPBuffer* rgba() const { return render.GetBuffer(renderBuffer::rgba, 0); }
    // The picture with its visible passes as layers, in the order in which they were asked for.
    AutoFree<MultipassBitmap> copy() const;

    static Int32 add(RenderBuffers& buffers, Int32 type, const String& name, Bool visible); // its id, -1: no memory

    // The host's nodes of this area.
    static BaseList2D* makeVideoPost(Int32 type) { return new BaseVideoPost(type); }
    static BaseList2D* makeMultipass(Int32 type) { return new MultipassObject(type); }
    static BaseList2D* makeRenderData(Int32 type) {
        auto* data = new RenderData(type);
        data->GetDataInstance()->SetFloat(renderDataParam::width, 800);
        data->GetDataInstance()->SetFloat(renderDataParam::height, 600);
        return data;
    }
    static BaseList2D* makeTake(Int32 type) { return new BaseTake(type); }
    static std::shared_ptr<BaseTakeData> makeTakeData();

    Render render;
};
