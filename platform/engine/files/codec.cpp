#include "files/codec.h"

#include <dlfcn.h>

#include <filesystem>

namespace Lumora {
namespace {

class NoCodec final : public ImageCodec {
    bool read(const char*, ImageFile&) const override { return false; }
    std::vector<ImageFile> layers(const char*) const override { return {}; }
    std::string write(const char*, const ImageFile&) const override { return "the module for image files is missing"; }
};

const ImageCodec* load() {
    static const NoCodec none;
    Dl_info self{};
    if (!dladdr(reinterpret_cast<void*>(&imageCodec), &self)) return &none;
    const auto path = std::filesystem::path(self.dli_fname).replace_filename("liblumoraimages.so");
    void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    void* entry = module ? dlsym(module, "lumoraImageCodec") : nullptr;
    return entry ? reinterpret_cast<const ImageCodec* (*)()>(entry)() : &none;
}

} // namespace

const ImageCodec& imageCodec() {
    static const ImageCodec* const codec = load();
    return *codec;
}

} // namespace Lumora
