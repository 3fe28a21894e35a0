// Reading and writing of image files.
#include "platform/host/bitmaps/psdfile.h"
#include "platform/host/images/formats.h"
#include "platform/host/program/resources.h"

#include "c4d/system.h"

#include <dlfcn.h>

namespace {

// The formats bring hundreds of libraries, which would cost every start of the host half a second.
const ImageFormats* formats() {
    static const ImageFormats* const loaded = [] {
        void* library = dlopen((libraryFolder() + "/libhostimages.so").c_str(), RTLD_NOW | RTLD_LOCAL);
        if (!library) GePrint(String("No image formats: ") + dlerror());
        return library ? static_cast<const ImageFormats*>(dlsym(library, "imageFormats")) : nullptr;
    }();
    return loaded;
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

Int32 readImageFile(BaseBitmap& target, const std::string& path) {
    target.Flush();
    if (!formats()) return imageResult::failed;
    const Int32 result = guarded([&] { return formats()->read(target, path); });
    if (result != imageResult::IMAGERESULT_OK) target.Flush();
    return result;
}

Int32 writeImageFile(std::span<const NamedImage> images, const std::string& path, Int32 format,
                     const BaseContainer* settings, Int32 flags) {
    if (images.empty() || images[0].image->GetBw() == 0) return imageResult::failed;
    return guarded([&]() -> Int32 {
        if (format == fileFormat::FILTER_PSD || format == fileFormat::FILTER_PSB)
            return writePsdFile(images, path, format == fileFormat::FILTER_PSB, flags);
        return formats() ? formats()->write(images, path, format, settings, flags) : Int32(imageResult::failed);
    });
}
