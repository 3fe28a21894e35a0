// What one file remembers between two calls. It is made with its first use, since the host serves nobody before it has
// called the module, and the end of the module empties it, while the host still takes its data back.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>

class KeptBase {
public:
    static void emptyAll() {
        for (KeptBase* each = first; each; each = each->next) each->empty();
    }

protected:
    KeptBase() : next(first) { first = this; }
    ~KeptBase() = default;

private:
    virtual void empty() = 0;

    static inline KeptBase* first = nullptr;
    KeptBase* const next;
};

template <class T>
class Kept final : KeptBase {
public:
    Kept() {}
    ~Kept() {} // the host has gone by then
    T* operator->() { return &get(); }
    T& operator*() { return get(); }

private:
    T& get() {
        if (!isMade.load(std::memory_order_acquire)) make();
        return value;
    }
    void make() {
        const std::lock_guard guard(lock);
        if (isMade) return;
        std::construct_at(&value);
        isMade = true;
    }
    void empty() override {
        if (!isMade) return;
        std::destroy_at(&value);
        isMade = false;
    }

    std::mutex lock;
    std::atomic<bool> isMade = false;
    union {
        T value;
    };
};
