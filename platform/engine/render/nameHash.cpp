#include "render/nameHash.h"

#include <cstring>

namespace Lumora::Render {

// 32-bit MurmurHash3, seed 0: the id that compositing programs compute from a name.
std::uint32_t hashName(std::string_view name) {
    const auto rotated = [](std::uint32_t v, int by) { return (v << by) | (v >> (32 - by)); };
    const auto scrambled = [&](std::uint32_t k) { return rotated(k * 0xcc9e2d51U, 15) * 0x1b873593U; };
    std::uint32_t h = 0;
    std::size_t i = 0;
    for (; i + 4 <= name.size(); i += 4) {
        std::uint32_t k;
        std::memcpy(&k, name.data() + i, 4);
        h = rotated(h ^ scrambled(k), 13) * 5 + 0xe6546b64U;
    }
    std::uint32_t tail = 0;
    for (std::size_t j = name.size(); j > i; --j) tail = tail << 8 | std::uint8_t(name[j - 1]);
    h ^= scrambled(tail) ^ std::uint32_t(name.size());
    h = (h ^ (h >> 16)) * 0x85ebca6bU;
    h = (h ^ (h >> 13)) * 0xc2b2ae35U;
    return h ^ (h >> 16);
}

} // namespace Lumora::Render
