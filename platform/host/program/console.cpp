/*
 * Keeps printed lines, status texts and the state of the status bar in memory, all under one
 * mutex, and hands out copies so that readers need no lock. StatusClear resets the bar but leaves
 * the record of its texts, while clearConsole empties both records and leaves the bar.
 */
#include "platform/host/program/console.h"

#include <algorithm>
#include <mutex>

namespace {

std::mutex mutex;
std::vector<String> lines, texts;
StatusBar status;

// Long runs print a lot: only the newer half of a full record is kept.
void keep(std::vector<String>& record, const String& text) {
    constexpr std::size_t kMost = 100000;
    // At 100000 entries the oldest 50000 go at once, leaving 50001 after the append. Dropping them
    // one by one would shift the whole vector on every print.
    if (record.size() == kMost) record.erase(record.begin(), record.begin() + kMost / 2);
    record.push_back(text);
}

} // namespace

void GePrint(const String& text) {
    std::lock_guard lock(mutex);
    keep(lines, text);
}

std::vector<String> consoleLines() {
    std::lock_guard lock(mutex);
    return lines;
}

void clearConsole() {
    std::lock_guard lock(mutex);
    lines.clear();
    texts.clear();
}

void StatusSetText(const String& text) {
    std::lock_guard lock(mutex);
    status.text = text;
    keep(texts, text);
}

void StatusSetBar(Int32 percent) {
    std::lock_guard lock(mutex);
    status.percent = std::clamp(percent, 0, 100);
}

void StatusClear() {
    std::lock_guard lock(mutex);
    status = {};
}

StatusBar statusBar() {
    std::lock_guard lock(mutex);
    return status;
}

std::vector<String> statusTexts() {
    std::lock_guard lock(mutex);
    return texts;
}
