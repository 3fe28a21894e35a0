// The machine's devices and what they are used for.
#pragma once

#include "testing.h"

#include <mutex>

namespace Lumora {

class Devices {
public:
    struct Device : Testing::Device {
        bool renders = true, priority = false, tonemaps = true, denoises = true;
    };
    struct OutOfCore {
        bool on = false;
        std::uint64_t limit = std::uint64_t(4) << 30, headroom = std::uint64_t(300) << 20; // bytes
    };

    Devices(); // as saved, else the one device in use for everything

    std::vector<Device> list() const;
    Device at(std::int32_t index) const; // all off and without a name when there is none
    bool anyRenders() const;
    template <class Change>
    void change(const Change& edit) {
        std::lock_guard guard(mutex);
        edit(*this);
    }
    template <class T>
    T read(T Devices::*member) const {
        std::lock_guard guard(mutex);
        return this->*member;
    }
    void save() const;

    // Guarded: use `change` and `read`.
    std::vector<Device> devices;
    OutOfCore outOfCore;
    bool rayTracing = true;
    std::int32_t realTimeDevice = -1, priority = renderPriority::high;

private:
    mutable std::mutex mutex;
};

} // namespace Lumora
