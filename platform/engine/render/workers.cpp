#include "render/workers.h"

#include <exception>
#include <utility>

namespace Lumora::Render {

Workers::Workers(unsigned count) {
    for (unsigned i = 1; i < count; ++i) threads.emplace_back([this] { work(); });
}

Workers::~Workers() {
    {
        const std::lock_guard lock(mutex);
        quit = true;
    }
    start.notify_all();
    for (std::thread& thread : threads) thread.join();
}

void Workers::run(int pieces, const std::function<void(int)>& call) {
    {
        const std::lock_guard lock(mutex);
        piece = &call;
        count = pieces;
        next = 0;
        failure = nullptr;
        busy = unsigned(threads.size());
        ++job;
    }
    start.notify_all();
    help();
    std::unique_lock lock(mutex);
    done.wait(lock, [this] { return busy == 0; });
    if (failure) std::rethrow_exception(std::exchange(failure, nullptr));
}

void Workers::help() {
    try {
        for (int i = next++; i < count; i = next++) (*piece)(i);
    } catch (...) {
        const std::lock_guard lock(mutex);
        failure = std::current_exception();
        next = count;
    }
}

void Workers::work() {
    std::uint64_t seen = 0;
    for (;;) {
        {
            std::unique_lock lock(mutex);
            start.wait(lock, [&] { return quit || job != seen; });
            if (quit) return;
            seen = job;
        }
        help();
        const std::lock_guard lock(mutex);
        if (--busy == 0) done.notify_one();
    }
}

void inParallel(int count, const std::function<void(int)>& piece) {
    std::atomic<int> next = 0;
    const auto run = [&] {
        for (int i; (i = next++) < count;) piece(i);
    };
    std::vector<std::jthread> threads;
    for (int i = 1; i < std::min(count, std::max(2, int(std::thread::hardware_concurrency() / 2))); ++i)
        threads.emplace_back(run);
    run();
}

} // namespace Lumora::Render
