// Stored images of the live viewer, for comparing.
#pragma once

#include "core/kept.h"
#include "viewer/images/renderBuffer.h"

#include <memory>

class ImageManager {
public:
    RenderBuffer* add(const RenderBuffer::Request& request); // the engine's present image; null: there is none
    Int32 count() const { return Int32(buffers.size()); }
    RenderBuffer* get(Int32 index) const; // null: no such image
    void remove(Int32 index);

private:
    static constexpr std::size_t kMost = 16; // the oldest one makes room
    std::vector<std::unique_ptr<RenderBuffer>> buffers;
    Int32 nextNumber = 1;
};

extern Kept<ImageManager> imageManager;

// As the live viewer shows images: their form, and a stored one with all that it lays under and over them. A pass that
// was not stored is the beauty.
RenderBuffer::Request getViewerForm();
Bool showStoredImage(const RenderBuffer& buffer, Int32 passId, BaseBitmap* target);
