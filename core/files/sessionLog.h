// Looks at what the run before left behind, and packs it for a bug report.
#pragma once

#include "c4d.h"

#include <atomic>

// Hosts that run side by side have a log each, whose first line names its process. The one of this process, or else one
// that nobody writes to, that of a crash first.
Filename findSessionLog();
void beginSessionLog(); // the first line

// Before the log file is emptied. `crashed`: the last run did not come to its end, and no other host runs.
void checkLastSessionLog(std::atomic<Bool>& crashed);

// Preferences, log and the archives of crashed runs in one zip file.
Bool createBugReport(const Filename& zipFile);

String textBetween(const String& text, char32_t open, char32_t close); // empty when either is missing
DateTime parseLogTime(const String& text); // "2023-01-05 10:11:12"; without a blank the first day of 2000
