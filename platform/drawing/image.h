// Inside of an image: a Cairo surface over pixels of its own or of the caller.
#pragma once

#include "blend2d/blend2d.h"

#include <cairo.h>

struct BLImage::Impl {
    Impl(cairo_surface_t* surface, BLFormat format, bool foreign)
        : surface(surface), format(format), foreign(foreign) {}
    ~Impl() { cairo_surface_destroy(surface); }
    Impl(const Impl&) = delete;
    Impl& operator=(const Impl&) = delete;

    cairo_surface_t* surface;
    BLFormat format;
    bool foreign; // the pixels belong to the caller, who wants to see what is drawn
};
