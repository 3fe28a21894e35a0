// "Has it changed?": all that something was made from becomes one number, which a later look compares with its own.
#pragma once

#include "c4d.h"

#include <bit>
#include <concepts>
#include <tuple>

// How often the node changed, with what belongs to it; -1: there is none.
inline Int64 countChanges(const BaseList2D* node) {
    return node ? Int64(node->GetDirty(dirty::dirtyAll)) + node->GetHDirty(dirty::dirtyAll) : -1;
}

// The order counts. An empty sum is 1, so that 0 can stand for what was never looked at.
class ChangeSum {
public:
    void add(std::integral auto number) { mix(UInt64(number)); }
    void add(Float number) { mix(std::bit_cast<UInt64>(number)); }
    void add(const Vector& v) { add(v.x), add(v.y), add(v.z); }
    void add(const String& text) { mix(text.GetHash()); }
    void add(const void* address) { mix(UInt64(reinterpret_cast<std::uintptr_t>(address))); }
    template <class... Values>
    void add(const std::tuple<Values...>& values) {
        std::apply([&](const Values&... each) { (add(each), ...); }, values);
    }
    operator UInt64() const { return sum; }

private:
    void mix(UInt64 number) { sum = std::rotl(sum ^ number, 27) * 0x9E3779B97F4A7C15 + 1; }
    UInt64 sum = 1;
};
