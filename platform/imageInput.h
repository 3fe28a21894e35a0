// Image files as host and engine read them, through OpenImageIO. Damaged ones cost neither time nor memory.
#pragma once

#include "platform/imageHeads.h"
#include "platform/regularFile.h"

#include <OpenImageIO/imageio.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// The reader of films, whose frames are subimages.
constexpr std::string_view kFilmReader = "FFmpeg movie";

// The suffix names the reader, or else the first bytes do. The library alone would try each of its thirty readers.
inline std::unique_ptr<OIIO::ImageInput> openImage(const std::string& path, const OIIO::ImageSpec& wishes = {}) {
    [[maybe_unused]] static const bool bySuffix = OIIO::attribute("try_all_readers", 0);
    constexpr struct {
        std::string_view start;
        const char* reader;
        bool (*isSound)(ImageHead&) = nullptr;
    } kKinds[] = {{"\x89PNG", "png"},
                  {"\xff\xd8\xff", "jpeg"},
                  {"v/1\x01", "openexr", isExrSound},
                  {"#?", "hdr"},
                  {"II", "tiff"},
                  {"MM", "tiff"},
                  {"GIF", "gif", isGifSound},
                  {"8BPS", "psd", isPsdSound},
                  {"BM", "bmp"},
                  {"RIFF", "webp"},
                  {"P", "pnm"},
                  {"", "targa"}}; // has no mark of its own
    std::ifstream file = openRegular(path);
    char bytes[4] = {};
    if (!file.read(bytes, sizeof bytes)) return nullptr;
    const auto kind = std::ranges::find_if(
        kKinds, [&](const auto& k) { return std::string_view(bytes, sizeof bytes).starts_with(k.start); });
    const std::string_view reader = kind->reader;
    ImageHead head(file);
    if (kind->isSound && !kind->isSound(head)) return nullptr;

    OIIO::ImageSpec spec;
    auto input = OIIO::ImageInput::create(path);
    const std::string_view named = input ? input->format_name() : "";
    // Readers of rarer kinds end the program when a file is damaged.
    const bool isKnown =
        named == kFilmReader || std::ranges::any_of(kKinds, [&](const auto& k) { return k.reader == named; });
    if (!isKnown || !input->open(path, spec, wishes)) {
        input = named == reader ? nullptr : OIIO::ImageInput::create(reader);
        if (input && !input->open(path, spec, wishes)) input.reset();
        OIIO::geterror(); // stays with the thread until somebody takes it
    }
    // These two are read as a whole, and nothing packs better than this.
    constexpr std::uint64_t kBestRatio = 1032;
    const std::string_view used = input ? input->format_name() : "";
    if ((used == "targa" || used == "psd") &&
        input->spec().image_bytes() / kBestRatio > std::filesystem::file_size(path))
        return nullptr;
    return input;
}

// One flat picture of a size that somebody may have made.
inline bool isPicture(const OIIO::ImageSpec& spec) {
    constexpr int kLongest = kLongestSide;
    return spec.width > 0 && spec.width <= kLongest && spec.height > 0 && spec.height <= kLongest &&
           spec.nchannels > 0 && spec.depth <= 1 && !spec.deep;
}

// Band after band: memory grows with what is there, not with what a damaged head promises.
template <class T>
bool readRows(OIIO::ImageInput& in, const OIIO::ImageSpec& spec, int channels, std::vector<T>& to) {
    const auto type = sizeof(T) == 1 ? OIIO::TypeDesc::UINT8 : OIIO::TypeDesc::FLOAT;
    const bool asStored = spec.format == type && spec.channelformats.empty(); // saves a copy of 64 MB
    constexpr std::size_t kBand = std::size_t(16) << 20;
    const std::size_t row = std::size_t(spec.width) * std::size_t(channels);
    const int part = in.current_subimage();
    const int rows = std::max(1, int(kBand / (row * sizeof(T)))), tile = std::max(1, spec.tile_height);
    const int band = std::max(1, rows / tile) * tile;
    for (int y = 0; y < spec.height; y += band) {
        const int end = std::min(y + band, spec.height);
        to.resize(row * std::size_t(end));
        T* const out = to.data() + row * std::size_t(y);
        const int first = spec.y + y, last = spec.y + end;
        const bool done = spec.tile_width > 0 ? in.read_tiles(part, 0, spec.x, spec.x + spec.width, first, last, spec.z,
                                                              spec.z + 1, 0, channels, type, out)
                          : asStored          ? in.read_native_scanlines(part, 0, first, last, spec.z, 0, channels, out)
                                              : in.read_scanlines(part, 0, first, last, spec.z, 0, channels, type, out);
        if (!done) return false;
    }
    return true;
}
