#include "core/log.h"

#include "core/lumoraLive.h"
#include "core/numberText.h"

std::atomic<Int32> logMask = LOG_RENDER;
std::atomic<Bool> statusBusy = false;

static ReentrantSpinLock logLock;

static Bool passesMask(Int32 category) {
    return category == LOG_ALWAYS || (category & logMask);
}

void writeLog(Int32 category, Bool withTime, const String& text) {
    if (!passesMask(category) || !liveController) return;
    const SpinLockGuard guard(logLock);
    BaseFile* file = liveController->logFile.get();
    if (!file || liveController->logPath.IsEmpty()) return; // the start told that there is none

    String entry = text;
    if (withTime) entry = DateTime::Now().Format("[%F %T]") + "[" + numberText(category) + "] " + text;
    constexpr Int32 kLongest = 2000;
    char bytes[kLongest + 1];
    const Int32 length = entry.GetCString(bytes, sizeof bytes);

    if (!file->Open(liveController->logPath, FILEOPEN::APPEND)) {
        GePrint("Log write error:" + liveController->logPath.GetString());
        return;
    }
    file->WriteBytes(bytes, length);
    file->Close();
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
    if (liveController && liveController->engineStarted) Lumora::ApiLogManager::log(text.ToUtf8().c_str());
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

void engineLogCallback(Int32 type, const char* text) {
    constexpr Int32 kWarning = 1; // else a note
    if (!text) return;
    if (type != kWarning) return logMsg(LOG_RENDER, String("LMR:") + text);
    const String warning = String(text) + " (warning)"; // the engine's own log has it
    GePrint(warning);
    writeLog(LOG_ALWAYS, true, warning + "\n");
}
