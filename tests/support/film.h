// Small films that are not compressed, of 25 frames a second. The suffix chooses the kind: avi or mov.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <string_view>

// Builds tiny films byte by byte and writes them to disk, with no encoder involved. The raw frames
// are laid out in the byte order that the container wants, then wrapped in nested blocks that
// carry their length. Blocks are built from the inside out, because a length is known only once
// its content is complete. AVI numbers go lowest byte first, MOV numbers highest first.
inline std::string number(std::uint32_t value, bool lowestFirst) {
    std::string bytes;
    for (int i = 0; i < 4; ++i) bytes += char(value >> 8 * (lowestFirst ? i : 3 - i));
    return bytes;
}

struct Film {
    // A row is 8 * 3 = 24 bytes, a multiple of four, so the rows of an AVI need no padding.
    static constexpr std::uint32_t kSide = 8, kFrame = kSide * kSide * 3;

    std::string pixels; // of all frames
    std::uint32_t frames;

    // Each frame is of one colour: 'r', 'g' or 'b'.
    Film(std::string_view colors, std::string_view order) : frames(std::uint32_t(colors.size())) {
        // With the order "bgr", 'r' matches only where i % 3 is 2, so each pixel becomes 00 00 ff.
        for (const char color : colors)
            for (std::uint32_t i = 0; i < kFrame; ++i) pixels += order[i % 3] == color ? '\xff' : '\0';
    }
};

inline std::string makeAvi(std::string_view colors) {
    const Film film(colors, "bgr");
    constexpr std::uint32_t kSide = Film::kSide, kFrame = Film::kFrame;
    const auto chunk = [](const char* name, const std::string& content) {
        // The length leaves out the zero byte that evens up odd content.
        return name + number(std::uint32_t(content.size()), true) + content + std::string(content.size() % 2, '\0');
    };
    const auto numbers = [](auto... values) { return (number(std::uint32_t(values), true) + ...); };
    // Where two 16-bit fields share a number, the first sits in the low half: 24 << 16 | 1 is one
    // plane, then 24 bits.
    const std::string stream =
        chunk("strh", "vidsDIB " + numbers(0, 0, 0, 1, 25, 0, film.frames, kFrame, 0, 0, 0, kSide << 16 | kSide)) +
        chunk("strf", numbers(40, kSide, kSide, 24 << 16 | 1, 0, kFrame, 0, 0, 0, 0));
    const std::string head =
        "hdrl" + chunk("avih", numbers(40000, 0, 0, 16, film.frames, 0, 1, kFrame, kSide, kSide, 0, 0, 0, 0)) +
        chunk("LIST", "strl" + stream);
    std::string frames = "movi";
    for (std::uint32_t i = 0; i < film.frames; ++i) frames += chunk("00db", film.pixels.substr(i * kFrame, kFrame));
    return chunk("RIFF", "AVI " + chunk("LIST", head) + chunk("LIST", frames));
}

// Its parts say how long they are before they say what they are.
inline std::string makeMov(std::string_view colors) {
    const Film film(colors, "rgb");
    constexpr std::uint32_t kSide = Film::kSide, kFrame = Film::kFrame, kOne = 0x10000;
    const std::uint32_t count = film.frames;
    const auto part = [](const std::string& name, const std::string& content) {
        // The length counts itself and the name, so the 12 bytes of content in ftyp give 20.
        return number(std::uint32_t(content.size() + name.size() + 4), false) + name + content;
    };
    const auto numbers = [](auto... values) { return (number(std::uint32_t(values), false) + ...); };
    const std::string kind = part("ftyp", "qt  " + numbers(0) + "qt  ");
    // Highest byte first, 0x10000 starts with 00 01, which is a 16-bit one.
    const std::string raw =
        part("raw ", numbers(0, 1, 0, 0, 0, 0, kSide << 16 | kSide, 72 * kOne, 72 * kOne, 0) +
                         number(kOne, false).substr(0, 2) + std::string(32, '\0') + number(24 << 16 | 0xffff, false));
    // All frames form one chunk at offset 20 + 8 = 28, past ftyp and the header of mdat, so mdat
    // must directly follow ftyp.
    const std::string table = part("stsd", numbers(0, 1) + raw) + part("stts", numbers(0, 1, count, 1)) +
                              part("stsc", numbers(0, 1, 1, count, 1)) + part("stsz", numbers(0, kFrame, count)) +
                              part("stco", numbers(0, 1, std::uint32_t(kind.size() + 8)));
    const std::string media = part("mdhd", numbers(0, 0, 0, 25, count, 0)) +
                              part("hdlr", numbers(0) + "mhlrvide" + numbers(0, 0, 0, 0)) +
                              part("minf", part("vmhd", numbers(1, 0, 0)) + part("stbl", table));
    const std::string head = numbers(0, 0, 0, 25, count, kOne, 0x1000000, 0, 0, kOne, 0, 0, 0, kOne, 0, 0, 0,
                                     0x40000000, 0, 0, 0, 0, 0, 0, 2);
    const std::string track =
        numbers(1, 0, 0, 1, 0, count, 0, 0, 0, 0, kOne, 0, 0, 0, kOne, 0, 0, 0, 0x40000000, kSide * kOne, kSide * kOne);
    return kind + part("mdat", film.pixels) +
           part("moov", part("mvhd", head) + part("trak", part("tkhd", track) + part("mdia", media)));
}

inline void writeFilm(const std::string& path, std::string_view colors) {
    std::ofstream(path, std::ios::binary) << (path.ends_with(".avi") ? makeAvi(colors) : makeMov(colors));
}
