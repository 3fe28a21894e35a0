#include "image.h"

#include <cstring>

namespace {

cairo_format_t cairoFormat(BLFormat format) {
    switch (format) {
    case BL_FORMAT_PRGB32:
        return CAIRO_FORMAT_ARGB32;
    case BL_FORMAT_XRGB32:
        return CAIRO_FORMAT_RGB24;
    case BL_FORMAT_A8:
        return CAIRO_FORMAT_A8;
    default:
        return CAIRO_FORMAT_INVALID;
    }
}

bool failed(cairo_surface_t* surface) {
    if (cairo_surface_status(surface) == CAIRO_STATUS_SUCCESS) return false;
    cairo_surface_destroy(surface);
    return true;
}

} // namespace

BLResult BLImage::create(int w, int h, BLFormat format) {
    if (w < 1 || h < 1 || cairoFormat(format) == CAIRO_FORMAT_INVALID) return BL_ERROR_INVALID_VALUE;
    cairo_surface_t* surface = cairo_image_surface_create(cairoFormat(format), w, h);
    if (failed(surface)) return BL_ERROR_OUT_OF_MEMORY;
    impl = std::make_shared<Impl>(surface, format, false);
    return BL_SUCCESS;
}

BLResult BLImage::create_from_data(int w, int h, BLFormat format, void* pixels, std::intptr_t stride) {
    if (w < 1 || h < 1 || !pixels || cairoFormat(format) == CAIRO_FORMAT_INVALID) return BL_ERROR_INVALID_VALUE;
    cairo_surface_t* surface = cairo_image_surface_create_for_data(static_cast<unsigned char*>(pixels),
                                                                   cairoFormat(format), w, h, int(stride));
    if (failed(surface)) return BL_ERROR_INVALID_VALUE;
    impl = std::make_shared<Impl>(surface, format, true);
    return BL_SUCCESS;
}

BLResult BLImage::read_from_file(const char* fileName) {
    cairo_surface_t* surface = cairo_image_surface_create_from_png(fileName);
    const cairo_status_t status = cairo_surface_status(surface);
    if (failed(surface)) return status == CAIRO_STATUS_FILE_NOT_FOUND ? BL_ERROR_NO_ENTRY : BL_ERROR_INVALID_DATA;
    const bool opaque = cairo_image_surface_get_format(surface) == CAIRO_FORMAT_RGB24;
    impl = std::make_shared<Impl>(surface, opaque ? BL_FORMAT_XRGB32 : BL_FORMAT_PRGB32, false);
    return BL_SUCCESS;
}

BLResult BLImage::write_to_file(const char* fileName) const {
    if (!impl) return BL_ERROR_NOT_INITIALIZED;
    const bool written = cairo_surface_write_to_png(impl->surface, fileName) == CAIRO_STATUS_SUCCESS;
    return written ? BL_SUCCESS : BL_ERROR_NO_ENTRY;
}

BLResult BLImage::get_data(BLImageData* out) const {
    *out = {};
    if (!impl) return BL_ERROR_NOT_INITIALIZED;
    cairo_surface_flush(impl->surface);
    *out = {cairo_image_surface_get_data(impl->surface), cairo_image_surface_get_stride(impl->surface), size(),
            impl->format, 0};
    return BL_SUCCESS;
}

BLResult BLImage::make_mutable(BLImageData* out) {
    if (impl && impl.use_count() > 1 && !impl->foreign) {
        BLImageData shared;
        get_data(&shared);
        BLImage copy(shared.size.w, shared.size.h, impl->format);
        if (copy.is_empty()) return BL_ERROR_OUT_OF_MEMORY;
        BLImageData own;
        copy.get_data(&own);
        std::memcpy(own.pixel_data, shared.pixel_data, std::size_t(shared.stride) * std::size_t(shared.size.h));
        cairo_surface_mark_dirty(copy.impl->surface);
        impl = copy.impl;
    }
    if (impl) cairo_surface_mark_dirty(impl->surface); // else a new image counts as empty, whatever is written
    return get_data(out);
}

BLResult BLImage::reset() {
    impl.reset();
    return BL_SUCCESS;
}

int BLImage::width() const {
    return impl ? cairo_image_surface_get_width(impl->surface) : 0;
}
int BLImage::height() const {
    return impl ? cairo_image_surface_get_height(impl->surface) : 0;
}
BLFormat BLImage::format() const {
    return impl ? impl->format : BL_FORMAT_NONE;
}

BLResult BLFormatInfo::query(BLFormat format) {
    if (format != BL_FORMAT_PRGB32 && format != BL_FORMAT_XRGB32) return BL_ERROR_INVALID_VALUE;
    const bool alpha = format == BL_FORMAT_PRGB32;
    *this = {};
    depth = 32;
    flags = BL_FORMAT_FLAG_RGB | BL_FORMAT_FLAG_BYTE_ALIGNED;
    if (alpha) flags |= BL_FORMAT_FLAG_ALPHA | BL_FORMAT_FLAG_PREMULTIPLIED;
    r_size = g_size = b_size = 8;
    a_size = alpha ? 8 : 0;
    r_shift = 16;
    g_shift = 8;
    a_shift = alpha ? 24 : 0;
    return BL_SUCCESS;
}

BLResult BLPixelConverter::create(const BLFormatInfo& target, const BLFormatInfo& source) {
    const auto fits = [](const BLFormatInfo& info) {
        return info.depth == 32 && info.r_size == 8 && info.g_size == 8 && info.b_size == 8 && info.a_size % 8 == 0;
    };
    if (!fits(target) || !fits(source)) return BL_ERROR_INVALID_VALUE;
    to = target;
    from = source;
    return BL_SUCCESS;
}

BLResult BLPixelConverter::convert_rect(void* target, std::intptr_t targetStride, const void* source,
                                        std::intptr_t sourceStride, std::uint32_t w, std::uint32_t h) const {
    if (!to.depth) return BL_ERROR_NOT_INITIALIZED;
    const bool multiply = (to.flags & ~from.flags & BL_FORMAT_FLAG_PREMULTIPLIED) && from.a_size;
    const bool divide = (from.flags & ~to.flags & BL_FORMAT_FLAG_PREMULTIPLIED) && from.a_size;
    for (std::uint32_t y = 0; y < h; ++y) {
        const char* in = static_cast<const char*>(source) + std::intptr_t(y) * sourceStride;
        char* out = static_cast<char*>(target) + std::intptr_t(y) * targetStride;
        for (std::uint32_t x = 0; x < w; ++x, in += 4, out += 4) {
            std::uint32_t pixel;
            std::memcpy(&pixel, in, 4);
            const std::uint32_t alpha = from.a_size ? pixel >> from.a_shift & 0xFF : 0xFF;
            const auto component = [&](int shift) -> std::uint32_t {
                const std::uint32_t value = pixel >> shift & 0xFF;
                if (multiply) return (value * alpha + 127) / 255;
                if (divide) return alpha ? std::min(255u, (value * 255 + alpha / 2) / alpha) : 0;
                return value;
            };
            std::uint32_t result = component(from.r_shift) << to.r_shift | component(from.g_shift) << to.g_shift |
                                   component(from.b_shift) << to.b_shift;
            if (to.a_size) result |= alpha << to.a_shift;
            std::memcpy(out, &result, 4);
        }
    }
    return BL_SUCCESS;
}
