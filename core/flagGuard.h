// Holds a flag for a scope. When somebody else holds it, the guard is false and leaves it alone.
#pragma once

#include <atomic>

class FlagGuard {
public:
    explicit FlagGuard(std::atomic<bool>& flag) : flag(flag), held(!flag.exchange(true)) {}
    ~FlagGuard() {
        if (held) flag = false;
    }
    FlagGuard(const FlagGuard&) = delete;
    FlagGuard& operator=(const FlagGuard&) = delete;
    explicit operator bool() const { return held; }

private:
    std::atomic<bool>& flag;
    const bool held;
};
