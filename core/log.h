// Messages to the log file, the host's console and status bar, and the engine's log. Any thread may write.
#pragma once

#include "c4d.h"

#include <atomic>

enum LogCategory : Int32 {
    LOG_ALWAYS = 0, // passes every mask
    LOG_RENDER = 1,
    LOG_ENV = 2,
    LOG_MAT = 4,
    LOG_GEO = 8,
    LOG_LGHT = 0x10,
    LOG_NODES = 0x20,
    LOG_PART = 0x40,
    LOG_MOT = 0x80,
    LOG_STATUS = 0x200, // status messages a second time
};

extern std::atomic<Int32> logMask;   // categories that are written; with 0 only what went wrong
extern std::atomic<Bool> statusBusy; // a status message is being shown

void openLogFile();    // emptied for this run; without it nothing is logged to a file
Filename getLogPath(); // empty: no file

// One entry of the log file. Without time it continues the line before it; lines end where a text ends with "\n".
void writeLog(Int32 category, Bool withTime, const String& text);

// A line of its category: to the file, and when the mask has the category to console and status bar.
void logMsg(Int32 category, const String& text);
void logStatus(const String& text); // what the user should see now: status bar and file
void logPrint(const String& text);  // console, engine log and file
// What the user should mend; `source`, which may be null, is where. Marked as a warning on the console.
void warn(const BaseList2D* source, const String& text);
// What the user asked for and does not get. A host without windows ends with an error.
void reportFailure(const String& text);

// Receives the engine's own messages.
void engineLogCallback(Int32 type, const char* text);
