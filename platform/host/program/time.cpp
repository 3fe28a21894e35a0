/*
 * Gives a millisecond clock that can be held still and moved by hand, a sleep that goes along with
 * it, and calendar dates. Without a hold the clock is real time plus an offset; the first
 * ClockHold freezes it, and the last one to go turns the frozen value into a new offset. One mutex
 * guards this state. Calendar dates come from the system and ignore holds.
 */
#include <algorithm>
#include <chrono>
#include <ctime>
#include <mutex>
#include <optional>
#include <thread>

#include "c4d/system.h"
#include "c4d/thread.h"
#include "platform/host/program/clock.h"

namespace {

Float64 realMilliseconds() {
    static const auto start = std::chrono::steady_clock::now();
    return std::chrono::duration<Float64, std::milli>(std::chrono::steady_clock::now() - start).count();
}

std::mutex clockMutex;
Float64 clockOffset = 0;              // to real time
std::optional<Float64> clockStandsAt; // while it is held
Int32 holds = 0;

std::tm toTm(const DateTime& time) {
    std::tm result{};
    result.tm_year = time.year - 1900;
    result.tm_mon = time.month - 1;
    result.tm_mday = time.day;
    result.tm_hour = time.hour;
    result.tm_min = time.minute;
    result.tm_sec = time.second;
    result.tm_isdst = -1;
    return result;
}

} // namespace

Float64 GeGetMilliSeconds() {
    std::lock_guard lock(clockMutex);
    return clockStandsAt ? *clockStandsAt : realMilliseconds() + clockOffset;
}

void advanceClock(Float64 milliseconds) {
    std::lock_guard lock(clockMutex);
    (clockStandsAt ? *clockStandsAt : clockOffset) += std::max(milliseconds, 0.0);
}

ClockHold::ClockHold() {
    // Read before locking: GeGetMilliSeconds takes the same mutex, which a thread cannot lock
    // twice.
    const Float64 now = GeGetMilliSeconds();
    std::lock_guard lock(clockMutex);
    if (++holds == 1) clockStandsAt = now;
}

ClockHold::~ClockHold() {
    std::lock_guard lock(clockMutex);
    if (--holds > 0) return;
    // Lets the clock run on without a jump: held at 500 while real time reached 800, the offset
    // becomes -300 and the next reading is 500.
    clockOffset = *clockStandsAt - realMilliseconds();
    clockStandsAt.reset();
}

void GeSleep(Int32 milliseconds) {
    if (milliseconds <= 0) return;
    std::chrono::duration<Float64, std::milli> pause(milliseconds);
    const auto clockIsHeld = [] {
        std::lock_guard lock(clockMutex);
        return clockStandsAt.has_value();
    };
    if (IsMainThread() && clockIsHeld()) {
        // A sleep of 100 moves the held clock by 100 but takes only about 10 real milliseconds.
        advanceClock(milliseconds);
        pause /= 10; // other threads, which may be waited for, need some of it
    }
    std::this_thread::sleep_for(pause);
}

DateTime DateTime::Now() {
    return FromSeconds(std::time(nullptr));
}

DateTime DateTime::FromSeconds(Int64 sinceEpoch) {
    const std::time_t seconds = sinceEpoch;
    std::tm local{};
    localtime_r(&seconds, &local);
    return {local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec};
}

Int32 DateTime::GetDayNumber() const {
    // Counts days from 1 January 1970, which is day 0.
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(UInt32(month)),
                                           std::chrono::day(UInt32(day))};
    return Int32(std::chrono::sys_days(date).time_since_epoch().count());
}

String DateTime::GetTimeText() const {
    char text[40];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", hour, minute, second);
    return text;
}

String DateTime::Format(const char* pattern) const {
    const std::tm time = toTm(*this);
    char text[200];
    // strftime returns 0 when the text does not fit, which gives an empty string.
    return String(std::string_view(text, std::strftime(text, sizeof text, pattern, &time)));
}
