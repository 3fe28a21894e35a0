// A document, node or shader that is kept from one message to the next: used like a pointer, null once it has gone.
#pragma once

#include "c4d.h"

#include <mutex>

template <class T>
class LinkTo {
public:
    LinkTo() = default;
    LinkTo(T* target) : link(target) {}
    T* get() const { return static_cast<T*>(link.ForceGetLink()); }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }

    // Links to the same target stay equal when it has gone, and differ from all others.
    friend Bool operator==(const LinkTo&, const LinkTo&) = default;
    friend Bool operator==(const LinkTo& a, T* b) { return a.get() == b; }

private:
    BaseLink link;
};

// One that threads share.
template <class T>
class SharedLinkTo {
public:
    SharedLinkTo& operator=(T* target) {
        const std::lock_guard guard(mutex);
        link = target;
        return *this;
    }
    T* get() const {
        const std::lock_guard guard(mutex);
        return link.get();
    }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }

private:
    mutable std::mutex mutex;
    LinkTo<T> link;
};
