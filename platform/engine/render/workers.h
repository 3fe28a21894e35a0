// Threads that share out the pieces of one job at a time.
#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace Lumora::Render {

class Workers {
public:
    explicit Workers(unsigned threads = std::max(1U, std::thread::hardware_concurrency()));
    ~Workers();

    // Calls `piece` for 0 to count - 1 on all threads, the caller's too; returns when all are done. An exception of one
    // piece ends the job and comes out here.
    void run(int count, const std::function<void(int)>& piece);

private:
    void work();
    void help();

    std::vector<std::thread> threads;
    std::mutex mutex;
    std::condition_variable start, done;
    std::uint64_t job = 0;
    unsigned busy = 0;
    bool quit = false;
    const std::function<void(int)>* piece = nullptr;
    int count = 0;
    std::atomic<int> next{0};
    std::exception_ptr failure;
};

// The same with threads that are only there for this one job, for those who have no workers at hand.
void inParallel(int count, const std::function<void(int)>& piece);

} // namespace Lumora::Render
