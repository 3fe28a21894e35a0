#include "store/recorder.h"

#include <atomic>
#include <mutex>
#include <utility>

namespace Lumora {
namespace {

std::atomic<std::uint64_t> counts[5];
std::atomic<bool> recording;
std::mutex mutex;
std::vector<Testing::Write> writes;
std::vector<std::string> windows;

} // namespace

void noteWrite(Testing::Call call, const ApiItem* item, NodeType type, std::int32_t id, std::int32_t index,
               bool changed) {
    counts[std::size_t(call)].fetch_add(1, std::memory_order_relaxed);
    if (!recording.load(std::memory_order_relaxed)) return;
    std::lock_guard guard(mutex);
    writes.push_back({call, item, type, id, index, changed});
}

void noteWindow(const char* name) {
    std::lock_guard guard(mutex);
    windows.emplace_back(name);
}

namespace Testing {

WriteCounts writeCounts() {
    return {counts[0], counts[1], counts[2], counts[3], counts[4]};
}

void recordWrites(bool on) {
    std::lock_guard guard(mutex);
    if (on) writes.clear();
    recording = on;
}

std::vector<Write> recordedWrites() {
    std::lock_guard guard(mutex);
    return writes;
}

std::vector<std::string> openedWindows() {
    std::lock_guard guard(mutex);
    return std::exchange(windows, {});
}

} // namespace Testing
} // namespace Lumora
