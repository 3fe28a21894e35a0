#include "core/log.h"

#include "core/files/sessionLog.h"
#include "core/flags.h"
#include "core/numberText.h"

#include <mutex>

std::atomic<Int32> logMask = LOG_RENDER;
std::atomic<Bool> statusBusy = false;

static std::recursive_mutex logLock;

// The last lines are written when the module has given up all else that it keeps.
static Filename& logPath() {
    static Filename path;
    return path;
}

static Bool passesMask(Int32 category) {
    return category == LOG_ALWAYS || (category & logMask);
}

void openLogFile() {
    const Filename path = findSessionLog();
    if (BaseFile().Open(path, FILEOPEN::WRITE)) {
        logPath() = path;
        beginSessionLog();
    } else {
        GePrint("Couldn't created the log file:" + path.GetString());
    }
}

Filename getLogPath() {
    return logPath();
}

void writeLog(Int32 category, Bool withTime, const String& text) {
    if (!passesMask(category)) return;
    const std::lock_guard guard(logLock);
    const Filename& path = logPath();
    if (path.IsEmpty()) return; // the start told that there is none

    String entry = text;
    if (withTime) entry = DateTime::Now().Format("[%F %T]") + "[" + numberText(category) + "] " + text;
    constexpr Int32 kLongest = 2000;
    char bytes[kLongest + 1];
    const Int32 length = entry.GetCString(bytes, sizeof bytes);

    BaseFile file;
    if (!file.Open(path, FILEOPEN::APPEND)) {
        GePrint("Log write error:" + path.GetString());
        return;
    }
    file.WriteBytes(bytes, length);
}

static void showStatus(const String& text) {
    StatusSetText("Lumora:" + text);
}

void logMsg(Int32 category, const String& text) {
    if (logMask) writeLog(category, true, text + "\n");
    if (!passesMask(category)) return;
    GePrint(text);
    showStatus(text);
}

void logStatus(const String& text) {
    statusBusy = true;
    if (logMask & LOG_STATUS) logMsg(LOG_STATUS, text);
    writeLog(LOG_RENDER, true, text + "\n");
    showStatus(text);
    statusBusy = false;
}

static void print(const String& text, Bool toFile) {
    GePrint(text);
    if (engineStarted) Lumora::ApiLogManager::log(text.ToUtf8().c_str());
    if (toFile) writeLog(LOG_ALWAYS, true, text + "\n");
}

void logPrint(const String& text) {
    print(text, logMask != 0);
}

// What went wrong stands in the file whatever else is written there.
void warn(const BaseList2D* source, const String& text) {
    print(text + (source ? " (warning, \"" + source->GetName() + "\")" : " (warning)"), true);
}

void reportFailure(const String& text) {
    print(text + " (failed)", true);
}

void engineLogCallback(Int32, const char* text) {
    if (text) logMsg(LOG_RENDER, String("LMR:") + text);
}
