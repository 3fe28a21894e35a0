// Image files. The library for them brings some two hundred others, so it hangs on a module of its own that is loaded
// with the first file.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace Lumora {

struct ImageFile {
    enum Depth { bytes, shorts, halves, floats };

    int width = 0, height = 0;
    Depth depth = bytes;               // in the file
    std::vector<std::string> channels; // interleaved, top row first
    std::vector<bool> exact;           // channels that stay floats in a file of halves; empty: none
    // Reading fills the first for 8-bit files and the second for others; writing takes the second.
    std::vector<std::uint8_t> small;
    std::vector<float> large;
    // A deep image has as many samples in each pixel.
    std::vector<std::uint32_t> samples;
    std::string compression;                                  // of EXR files, with its level: "dwaa:45"
    std::vector<std::pair<std::string, std::string>> entries; // texts that go with the picture
};

class ImageCodec {
public:
    virtual bool read(const char* path, ImageFile& image) const = 0;               // at most four channels
    virtual std::vector<ImageFile> layers(const char* path) const = 0;             // without pixels
    virtual std::string write(const char* path, const ImageFile& image) const = 0; // what went wrong, if anything

protected:
    ~ImageCodec() = default;
};

const ImageCodec& imageCodec(); // one that fails when the module is missing

} // namespace Lumora
