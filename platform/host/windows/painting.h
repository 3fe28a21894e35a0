// How the host looks: colours, and windows drawn into pictures.
#pragma once

#include <memory>
#include <string>

#include "platform/host/windows/gadget.h"

class BaseBitmap;

// Scales the source part onto the target.
void paintBitmap(cairo_t* context, const BaseBitmap& bitmap, const Rect& target, const Rect& source, Bool withAlpha,
                 Float opacity = 1);

struct SurfaceDeleter {
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, SurfaceDeleter>;

// The whole window with frame, menu bar and every gadget. Unfolded it is large enough to show what scrolling and a
// small window would hide.
Surface paintWindow(Window& window, Bool unfolded);
Bool writePng(cairo_surface_t* surface, const std::string& path);
