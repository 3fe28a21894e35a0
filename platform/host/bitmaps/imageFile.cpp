// Reading and writing of image files.
#include "platform/host/bitmaps/psdFile.h"
#include "platform/host/images/formats.h"
#include "platform/host/program/resources.h"
#include "platform/regularFile.h"

#include <png.h>

#include <algorithm>
#include <filesystem>
#include <memory>

namespace {

const ImageFormats* formats() {
    static const auto* const loaded = static_cast<const ImageFormats*>(loadLibrary("hostimages", "imageFormats"));
    return loaded;
}

// PNG files with 8 bits a colour, which most icons are, need no further library. False: another kind of file.
Bool readPlainPng(BaseBitmap& target, const std::string& path) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    const std::unique_ptr<png_image, void (*)(png_image*)> end(&png, png_image_free);
    if (!png_image_begin_read_from_file(&png, path.c_str()) || png.format & PNG_FORMAT_FLAG_LINEAR) return false;
    const Bool hasAlpha = png.format & PNG_FORMAT_FLAG_ALPHA;
    png.format = PNG_FORMAT_RGBA;
    const std::size_t size = PNG_IMAGE_SIZE(png);
    // Not filled: a damaged head may promise more than the machine has.
    const auto pixels = std::make_unique_for_overwrite<UInt8[]>(size);
    if (!png_image_finish_read(&png, nullptr, pixels.get(), 0, nullptr)) return false;
    if (target.Init(png.width, png.height, hasAlpha ? 32 : 24) != imageResult::IMAGERESULT_OK) return false;
    BaseBitmap* alpha = hasAlpha ? target.AddChannel(true, true) : nullptr;
    for (std::size_t i = 0; i < size / 4; ++i) {
        std::copy_n(&pixels[i * 4], 3, &BitmapAccess::data(target).bytes[i * 3]);
        if (alpha) BitmapAccess::data(*alpha).bytes[i] = pixels[i * 4 + 3];
    }
    return true;
}

// Whether such a file is asked for.
Bool isPlainPng(const BaseBitmap& image, Int32 format, Int32 flags) {
    return format == fileFormat::FILTER_PNG &&
           !(flags & (saveFlag::SAVEBIT_16BITCHANNELS | saveFlag::SAVEBIT_32BITCHANNELS)) &&
           image.GetColorProfile() != ColorProfile::GetDefaultLinearRGB();
}

Int32 writePlainPng(const BaseBitmap& image, const std::string& path, Int32 flags) {
    const BitmapData& data = BitmapAccess::data(image);
    const BaseBitmap* alpha = flags & saveFlag::SAVEBIT_ALPHA ? image.GetFirstAlpha() : nullptr;
    const std::size_t count = std::size_t(data.width) * data.height, channels = alpha ? 4 : 3,
                      step = data.components == 3; // else grey
    std::vector<UInt8> pixels(count * channels);
    for (std::size_t i = 0; i < count; ++i) {
        for (std::size_t c = 0; c < 3; ++c)
            pixels[i * channels + c] = toByte(data.component(i * data.components + c * step));
        if (alpha) pixels[i * 4 + 3] = toByte(BitmapAccess::data(*alpha).component(i));
    }
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(data.width);
    png.height = png_uint_32(data.height);
    png.format = alpha ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
    return png_image_write_to_file(&png, path.c_str(), 0, pixels.data(), 0, nullptr)
               ? Int32(imageResult::IMAGERESULT_OK)
               : Int32(imageResult::failed);
}

// Damaged files may claim a size beyond all bounds.
template <class Work>
Int32 guarded(Work work) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return imageResult::outOfMemory;
    } catch (const std::exception&) {
        return imageResult::failed;
    }
}

} // namespace

Int32 readImageFile(BaseBitmap& target, const std::string& path, Int32 frame, Bool& isFilm) {
    target.Flush();
    if (!openRegular(path)) return imageResult::failed;
    const Int32 result = guarded([&]() -> Int32 {
        if (readPlainPng(target, path)) return imageResult::IMAGERESULT_OK;
        return formats() ? formats()->read(target, path, frame, isFilm) : Int32(imageResult::failed);
    });
    if (result != imageResult::IMAGERESULT_OK) target.Flush();
    return result;
}

Int32 writeImageFile(std::span<const NamedImage> images, const std::string& path, Int32 format,
                     const BaseContainer* settings, Int32 flags) {
    if (images.empty() || images[0].image->GetBw() == 0) return imageResult::failed;
    // A file has its name once it is whole.
    const std::string part = path + ".part";
    const Int32 result = guarded([&]() -> Int32 {
        if (format == fileFormat::FILTER_PSD || format == fileFormat::FILTER_PSB)
            return writePsdFile(images, part, format == fileFormat::FILTER_PSB, flags);
        if (isPlainPng(*images[0].image, format, flags)) return writePlainPng(*images[0].image, part, flags);
        return formats() ? formats()->write(images, part, format, settings, flags) : Int32(imageResult::failed);
    });
    std::error_code error;
    if (result == imageResult::IMAGERESULT_OK) std::filesystem::rename(part, path, error);
    if (result == imageResult::IMAGERESULT_OK && !error) return result;
    std::filesystem::remove(part, error);
    return result == imageResult::IMAGERESULT_OK ? Int32(imageResult::failed) : result;
}
