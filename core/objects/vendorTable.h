// The function tables of other vendors' plug-ins, which need not be installed, nor be as new as the module expects.
#pragma once

#include "c4d.h"

class VendorTable {
public:
    explicit VendorTable(Int32 library) : library(library) {}
    Bool isInstalled() const { return CheckLib(library) != nullptr; }

    // What the entry at this byte answers; the fallback without one.
    template <class Result, class... Arguments>
    Result call(Int32 offset, Result fallback, Arguments... arguments) const {
        const auto* entry = find(offset);
        return entry && *entry ? reinterpret_cast<Result (*)(Arguments...)>(*entry)(arguments...) : fallback;
    }
    // The same for entries that write their answers to where some arguments point.
    template <class... Arguments>
    void run(Int32 offset, Arguments... arguments) const {
        const auto* entry = find(offset);
        if (entry && *entry) reinterpret_cast<void (*)(Arguments...)> (*entry)(arguments...);
    }
    template <class Result, class... Arguments>
    Result read(Int32 offset, Arguments... arguments) const {
        Result result{};
        run(offset, &result, arguments...);
        return result;
    }

private:
    using Entry = void (*)();
    const Entry* find(Int32 offset) const {
        struct Head {
            Int32 version, size;
        };
        const auto* table = static_cast<const std::byte*>(CheckLib(library));
        if (!table || reinterpret_cast<const Head*>(table)->size < offset + Int32(sizeof(Entry))) return nullptr;
        return reinterpret_cast<const Entry*>(table + offset);
    }
    const Int32 library;
};
