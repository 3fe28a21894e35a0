// What one file remembers between two calls. The end of the module empties it, while the host still takes its data
// back.
#pragma once

#include <memory>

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
    T* operator->() { return &value; }
    T& operator*() { return value; }

private:
    void empty() override {
        std::destroy_at(&value);
        std::construct_at(&value);
    }

    T value{};
};
