#include "core/files/imageHeader.h"

#include <string_view>

Bool mayHaveAlpha(const Filename& name) {
    constexpr std::string_view kJpeg = "\xFF\xD8\xFF", kPng = "\x89PNG\r\n\x1A\n";
    constexpr std::size_t kEnough = 65536; // what stands before the pixels, but for huge colour profiles
    BaseFile file;
    if (!GeFExist(name) || !file.Open(name, FILEOPEN_READ)) return true;
    std::string bytes(kEnough, '\0');
    bytes.resize(std::size_t(std::max<Int64>(file.ReadBytes(bytes.data(), Int64(kEnough)), 0)));
    if (bytes.starts_with(kJpeg)) return false;
    if (!bytes.starts_with(kPng)) return true;

    // Each part has its length, its name, its content and a checksum.
    constexpr std::size_t kNameAt = 4, kContentAt = 8, kAround = 12, kColorTypeAt = 9;
    constexpr int kAlphaBit = 4;
    for (std::size_t at = kPng.size(); at + kContentAt + kColorTypeAt < bytes.size();) {
        const std::string_view part = std::string_view(bytes).substr(at);
        const std::string_view title = part.substr(kNameAt, 4);
        if (title == "tRNS" || (title == "IHDR" && part[kContentAt + kColorTypeAt] & kAlphaBit)) return true;
        if (title == "IDAT") return false;
        std::size_t length = 0;
        for (std::size_t i = 0; i < kNameAt; ++i) length = length << 8 | UInt8(part[i]);
        at += kAround + length;
    }
    return true;
}
