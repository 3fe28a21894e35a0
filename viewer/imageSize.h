// The size of the live image. Whoever changes it says so here, and the engine learns of it.
#pragma once

#include "c4d.h"
#include "core/kept.h"
#include "lumora.h"

#include <atomic>
#include <optional>

class ImageSize {
public:
    Int32 getWidth() const { return getShown().x; }
    Int32 getHeight() const { return getShown().y; }
    Lumora::Int2 getImageSize() const;                       // of what the engine renders
    Lumora::Int2 getFirstSize(BaseDocument* document) const; // of a viewer that opens: as the last one was

    // A script or the host's view asks for a size. It holds until the user has the viewer, or its lock, decide again.
    void setResolution(Int32 width, Int32 height);
    void setViewerSize(Int32 width, Int32 height); // in pixels
    // The viewer opens or lays itself out: whatever sizes it reports until the events of that are served, none is a
    // wish of the user.
    void beginLayout();
    void endLayout() { --layouts; }
    void forgetViewer() { viewer = {}; }
    void letViewerDecide() { chosen.reset(); }
    Float64 getScale() const { return scale; }
    void setScale(Float64 share); // of the render settings' size, while it is locked
    Bool fillsView() const { return size == viewer; }

    void followSize(); // brings into the engine what has changed
    // Final frames and exports have a size of their own as long as they have the engine.
    void setFinalSize(Int32 width, Int32 height) { ofOthers = {width, height}; }
    void setResFromRndSettings(BaseDocument* document);

private:
    Lumora::Int2 getShown() const;
    Lumora::Int2 getWanted(BaseDocument* document) const;
    void apply(Lumora::Int2 wanted);

    Lumora::Int2 size{400, 300}, viewer{};
    std::optional<Lumora::Int2> chosen;
    std::atomic<Lumora::Int2> ofOthers{};
    Float64 scale = 1;
    Int32 layouts = 0; // begun
};
extern Kept<ImageSize> imageSize;
