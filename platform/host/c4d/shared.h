// A value that its copies share until one of them is written. Copies may live on different threads.
#pragma once

#include <atomic>
#include <utility>

// A null pointer stands for the empty value, so default and moved-from objects allocate nothing
// and read as one static T; otherwise copies count themselves in a heap block that the last one
// deletes.
template <class T>
class Shared {
public:
    Shared() = default;
    Shared(T value) : held_(new Held{1, std::move(value)}) {}
    Shared(const Shared& other) : held_(other.held_) {
        if (held_) held_->users.fetch_add(1, std::memory_order_relaxed);
    }
    Shared(Shared&& other) noexcept : held_(std::exchange(other.held_, nullptr)) {}
    Shared& operator=(Shared other) noexcept {
        std::swap(held_, other.held_);
        return *this;
    }
    ~Shared() {
        if (held_ && held_->users.fetch_sub(1, std::memory_order_acq_rel) == 1) delete held_;
    }

    const T& operator*() const { return held_ ? held_->value : kEmpty; }
    const T* operator->() const { return &**this; }
    // With three users, the assignment swaps in a new block holding a copy, and its parameter's
    // destructor lowers the old count to 2.
    T& Write() {
        if (!held_)
            held_ = new Held{1, {}};
        else if (held_->users.load(std::memory_order_acquire) != 1)
            *this = Shared(held_->value);
        return held_->value;
    }
    // Compares blocks, not values: equal contents in separate blocks give false.
    bool SharesWith(const Shared& other) const { return held_ == other.held_; }

private:
    struct Held {
        std::atomic<int> users;
        T value;
    };
    inline static const T kEmpty{};
    Held* held_ = nullptr;
};
