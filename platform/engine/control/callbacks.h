// Calls from the engine to its user, and the thread that makes them.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace Lumora {

// One registered function. None of its calls begins after `set` has returned; replacing it from inside is allowed.
template <class Function>
class Callback {
public:
    void set(Function newFunction, void* newUser) {
        std::lock_guard guard(mutex);
        function = newFunction;
        user = newUser;
    }
    template <class... Arguments>
    void call(const Arguments&... arguments) {
        std::lock_guard guard(mutex);
        if (const Function f = function) f(arguments..., user);
    }

private:
    std::recursive_mutex mutex;
    Function function = nullptr;
    void* user = nullptr;
};

// Does small tasks one after the other on a thread of its own; the last ones still run when it ends.
class Worker {
public:
    Worker() : thread([this] { run(); }) {}
    ~Worker() {
        {
            std::lock_guard guard(mutex);
            ending = true;
        }
        wake.notify_one();
        thread.join();
    }
    void post(std::function<void()> task) {
        {
            std::lock_guard guard(mutex);
            tasks.push_back(std::move(task));
        }
        wake.notify_one();
    }

private:
    void run() {
        std::unique_lock guard(mutex);
        for (;;) {
            wake.wait(guard, [this] { return ending || !tasks.empty(); });
            if (tasks.empty()) return;
            const std::function<void()> task = std::move(tasks.front());
            tasks.pop_front();
            guard.unlock();
            task();
            guard.lock();
        }
    }

    std::mutex mutex;
    std::condition_variable wake;
    std::deque<std::function<void()>> tasks;
    bool ending = false;
    std::thread thread; // last: it uses the others
};

} // namespace Lumora
