#include "core/sharedWork.h"

#include <atomic>
#include <exception>

void shareWork(Int32 first, Int32 last, const std::function<void(Int32)>& work) {
    std::atomic_flag failed;
    std::exception_ptr failure; // of the first
    ParallelFor(first, last, [&](Int32 i) {
        if (failed.test()) return;
        try {
            work(i);
        } catch (...) {
            if (!failed.test_and_set()) failure = std::current_exception();
        }
    });
    if (failure) std::rethrow_exception(failure);
}
