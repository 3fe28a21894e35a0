// Stored images of the live viewer, for comparing.
#pragma once

#include "c4d.h"

#include <memory>
#include <vector>

struct RenderBuffer {
    String name, description;
    AutoFree<BaseBitmap> image{BaseBitmap::Alloc()}; // as the viewer showed it
};

class ImageManager {
public:
    RenderBuffer* add(); // the engine's present image; null: there is none
    Int32 count() const { return Int32(buffers.size()); }
    RenderBuffer* get(Int32 index) const; // null: no such image
    void remove(Int32 index);

private:
    static constexpr std::size_t kMost = 16; // the oldest one makes room
    std::vector<std::unique_ptr<RenderBuffer>> buffers;
    Int32 nextNumber = 1;
};

extern std::unique_ptr<ImageManager> imageManager;
