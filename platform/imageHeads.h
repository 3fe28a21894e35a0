// Heads of image files: the library believes what they claim, sets gigabytes aside or gives up the whole program, and
// only then looks for the values. So what a damaged head claims is found here first.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <string>
#include <string_view>

constexpr std::uint32_t kLongestSide = 1 << 16; // of a picture that somebody may have made

class ImageHead {
public:
    explicit ImageHead(std::ifstream& file)
        : file(file), size(std::uint64_t(std::streamoff(file.seekg(0, std::ios::end).tellg()))) {}

    explicit operator bool() const { return bool(file); }
    void seek(int place) { file.seekg(place); }
    std::uint64_t place() const { return std::uint64_t(std::streamoff(file.tellg())); }
    bool skip(std::uint64_t length) { // what is said to lie here
        if (!file || length > size - place()) return false;
        file.seekg(std::streamoff(length), std::ios::cur);
        return true;
    }
    std::uint32_t lowFirst(int bytes) {
        std::uint32_t value = 0;
        for (int i = 0; i < bytes; ++i) value |= std::uint32_t(file.get() & 0xff) << 8 * i;
        return value;
    }
    std::uint64_t highFirst(int bytes) {
        std::uint64_t value = 0;
        for (int i = 0; i < bytes; ++i) value = value << 8 | std::uint64_t(file.get() & 0xff);
        return value;
    }
    std::string text() {
        std::string text;
        std::getline(file, text, '\0');
        return text;
    }
    // A few bytes fill a large picture of one colour. Up to a size that costs little, nobody asks for them.
    bool canFill(std::uint64_t width, std::uint64_t height) const {
        constexpr std::uint64_t kCheap = 1 << 26, kBestRatio = 2730; // of GIF files; others pack less
        return width * height <= kCheap || width * height / kBestRatio <= size;
    }

private:
    std::ifstream& file;
    std::uint64_t size;
};

inline bool isExrSound(ImageHead& head) {
    constexpr std::uint32_t kManyParts = 0x1000, kPixelTypes = 3;
    constexpr struct {
        std::string_view type;
        std::uint32_t size; // the library goes by it, whatever the file says
    } kFixed[] = {{"box2i", 16}, {"compression", 1}, {"float", 4}, {"int", 4}, {"lineOrder", 1}, {"v2f", 8}};
    head.seek(4);
    const int ends = head.lowFirst(4) & kManyParts ? 2 : 1; // a part ends with an empty name, many parts with another
    for (int left = ends; left > 0;) {
        const std::string name = head.text();
        if (!head) return false;
        left = name.empty() ? left - 1 : ends;
        if (name.empty()) continue;
        const std::string type = head.text();
        const std::uint32_t size = head.lowFirst(4);
        if (std::ranges::any_of(kFixed, [&](const auto& f) { return f.type == type && f.size != size; })) return false;
        const std::uint64_t next = head.place() + size;
        if (type == "chlist") {
            for (; !head.text().empty(); head.skip(12))
                if (head.lowFirst(4) >= kPixelTypes) return false;
        } else if (name == "dataWindow") {
            const std::uint32_t x = head.lowFirst(4), y = head.lowFirst(4);
            if (head.lowFirst(4) - x >= kLongestSide || head.lowFirst(4) - y >= kLongestSide) return false;
        } else {
            head.skip(size);
        }
        if (head.place() != next) return false;
    }
    return true;
}

inline bool isGifSound(ImageHead& head) {
    head.seek(6);
    const std::uint32_t width = head.lowFirst(2);
    return head.canFill(width, head.lowFirst(2));
}

inline bool isPsdSound(ImageHead& head) {
    head.seek(4);
    const int length = head.highFirst(2) == 2 ? 8 : 4; // large documents count further
    head.seek(26);
    if (!head.skip(head.highFirst(4)) || !head.skip(head.highFirst(4))) return false; // colours, resources
    if (head.highFirst(length) == 0 || head.highFirst(length) == 0) return true;      // no layers
    for (int layers = std::abs(std::int16_t(head.highFirst(2))); layers > 0; --layers) {
        constexpr std::uint32_t kLongestLayer = 300'000;
        const auto side = [&] { return std::uint32_t(head.highFirst(4)); };
        const std::uint32_t top = side(), left = side(), height = side() - top, width = side() - left;
        if (height > kLongestLayer || width > kLongestLayer || !head.canFill(width, height)) return false;
        constexpr int kBlending = 12;
        if (!head.skip(head.highFirst(2) * std::uint64_t(2 + length) + kBlending) || !head.skip(head.highFirst(4)))
            return false;
    }
    return true;
}
