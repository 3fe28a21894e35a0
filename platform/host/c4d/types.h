// Plain numbers, host memory, and the guard that frees what the host made.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

using Bool = bool;
using Char = char;
using UInt8 = std::uint8_t;
using Int32 = std::int32_t;
using UInt32 = std::uint32_t;
using Int64 = std::int64_t;
using UInt64 = std::uint64_t;
using Float32 = float;
using Float64 = double;
using Float = Float64;

// One allocator for host, module and other plug-ins: each frees what another made. Null when memory is short.
void* AllocMem(Int64 bytes);
void* AllocMemClear(Int64 bytes);
void FreeMem(void* block);

// Frees a node, bitmap or other host thing at the end of its scope, through T::Free.
template <class T>
class AutoFree {
public:
    AutoFree() = default;
    explicit AutoFree(T* owned) : owned_(owned) {}
    AutoFree(AutoFree&& other) noexcept : owned_(other.release()) {}
    AutoFree& operator=(AutoFree&& other) noexcept {
        if (this != &other) reset(other.release());
        return *this;
    }
    ~AutoFree() { reset(); }

    T* get() const { return owned_; }
    T* operator->() const { return owned_; }
    T& operator*() const { return *owned_; }
    explicit operator bool() const { return owned_ != nullptr; }

    T* release() { return std::exchange(owned_, nullptr); }
    void reset(T* next = nullptr) {
        T* old = std::exchange(owned_, next);
        if (old) T::Free(old);
    }

private:
    T* owned_ = nullptr;
};
