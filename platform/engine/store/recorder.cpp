#include "store/recorder.h"

#include <array>
#include <atomic>
#include <mutex>
#include <utility>

namespace Lumora {
namespace {

// In several places, as many threads write at once.
struct alignas(64) Counts {
    std::atomic<std::uint64_t> of[5];
};
std::array<Counts, 8> counts;
std::atomic<bool> recording;
std::mutex mutex;
std::vector<Testing::Write> writes;
std::vector<std::string> windows;
std::atomic<const ApiItem*> graph, selection;

} // namespace

void noteWrite(Testing::Call call, const ApiItem* item, NodeType type, std::int32_t id, std::int32_t index,
               bool changed) {
    const std::size_t place = reinterpret_cast<std::uintptr_t>(item) / sizeof(ApiNode) % counts.size();
    counts[place].of[std::size_t(call)].fetch_add(1, std::memory_order_relaxed);
    if (!recording.load(std::memory_order_relaxed)) return;
    std::lock_guard guard(mutex);
    writes.push_back({call, item, type, id, index, changed});
}

void noteWindow(const char* name) {
    std::lock_guard guard(mutex);
    windows.emplace_back(name);
}

void noteGraph(const ApiItem* shown) {
    graph = shown;
}
void noteSelection(const ApiItem* item) {
    selection = item;
}

namespace Testing {

const ApiItem* shownGraph() {
    return graph;
}
const ApiItem* selectedItem() {
    return selection;
}

WriteCounts writeCounts() {
    std::uint64_t sums[5] = {};
    for (const Counts& each : counts)
        for (std::size_t i = 0; i < std::size(sums); ++i) sums[i] += each.of[i];
    return {sums[0], sums[1], sums[2], sums[3], sums[4]};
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
