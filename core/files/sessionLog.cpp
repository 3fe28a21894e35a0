#include "core/files/sessionLog.h"

#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/process.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sstream>

namespace {

constexpr const char* kProcessMark = "Process:"; // in the first line

Filename getLogPath(Int32 number) {
    return GeGetC4DPath(hostFolder::startupWriteFolder) +
           Filename("c4dlumoralog" + (number > 1 ? numberText(number) : String()) + ".txt");
}

// 0: unknown, or there is no such log.
Int64 readProcess(const Filename& log) {
    char start[100] = {};
    BaseFile file;
    if (!file.Open(log, FILEOPEN::READ)) return 0;
    file.ReadBytes(start, sizeof start - 1);
    const std::string line = std::string(start).substr(0, std::string(start).find('\n'));
    const std::size_t mark = line.find(kProcessMark);
    return mark == line.npos ? 0 : std::atoll(line.c_str() + mark + std::strlen(kProcessMark));
}

Bool isOfAnotherHost(const Filename& log) {
    const Int64 process = readProcess(log);
    return process != getProcessId() && isProcessAlive(process);
}

constexpr Int32 kMostHosts = 32;

Bool isAnotherHostRunning() {
    for (Int32 number = 1; number <= kMostHosts; ++number)
        if (isOfAnotherHost(getLogPath(number))) return true;
    return false;
}

// Everything lies in the host's writable start-up folder.
struct Places {
    Filename base = GeGetC4DPath(hostFolder::startupWriteFolder);
    Filename log = findSessionLog();
    Filename preferences = base + "prefs" + "lmr.dat";
    Filename reports = base + "_bugreports"; // files of the running session
    Filename archives = reports + "lumora";  // packed sessions and old logs
};

Int64 stamp(const DateTime& time) {
    return Int64(time.GetDayNumber()) * 86400 + time.hour * 3600 + time.minute * 60 + time.second;
}

struct Session {
    Bool hasLog = false, clean = false;
    DateTime start = parseLogTime({}), end = start;
};

Session readSession(const Filename& log) {
    Session session;
    BaseFile file;
    if (!file.Open(log, FILEOPEN::READ)) return session;
    session.hasLog = true;
    std::string bytes(std::size_t(file.GetLength()), '\0');
    bytes.resize(std::size_t(file.ReadBytes(bytes.data(), Int64(bytes.size()))));
    file.Close();

    const auto timeOf = [](const std::string& line) { return parseLogTime(textBetween(line, '[', ']')); };
    std::istringstream lines(bytes);
    std::string line, last;
    for (Bool first = true; std::getline(lines, line); first = false) {
        if (first) session.start = timeOf(line);
        session.clean |= line.find("All closed") != std::string::npos;
        last = line;
    }
    session.end = timeOf(last);
    return session;
}

// Keeps the folder small. The names sort by time, so the first ones are the oldest.
void pruneArchives(const Filename& folder) {
    constexpr Int32 kArchives = 20, kLogs = 512;
    DateTime cutoff = parseLogTime({});
    const std::vector<Filename> archives = listFolderMatching(folder.GetString(), "bugreport", false);
    const Int32 surplus = Int32(archives.size()) - kArchives;
    for (Int32 i = 0; i < surplus; ++i) {
        GetFileTime(folder + archives[i], cutoff);
        if (GeFDelete(folder + archives[i])) GePrint("delete file:" + archives[i].GetString());
    }

    const std::vector<Filename> logs = listFolderMatching(folder.GetString(), "c4dlumoralog", false);
    const Int32 surplusLogs = Int32(logs.size()) - kLogs;
    if (surplus <= 0 && surplusLogs <= 0) return;
    DateTime time = parseLogTime({});
    for (Int32 i = 0; i < Int32(logs.size()); ++i) {
        GetFileTime(folder + logs[i], time);
        if (i >= surplusLogs && stamp(time) > stamp(cutoff)) continue;
        if (GeFDelete(folder + logs[i])) GePrint("Delete file:" + logs[i].GetString());
    }
}

// What the session left in the report folder: texts, archives, and small scenes when the disk has room.
std::vector<Filename> sessionFiles(const Places& places, const Session& session) {
    constexpr Int64 kRoom = 5'000'000'000, kLargestScene = 1'000'000;
    const Bool room = GetFreeSpace("c:") > kRoom;
    std::vector<Filename> files;
    for (const Filename& name : listFolder(places.reports.GetString(), false)) {
        const Filename path = places.reports + name;
        const String suffix = name.GetSuffix();
        if (suffix == "c4d") {
            if (!room) continue;
            BaseFile scene;
            if (!scene.Open(path, FILEOPEN::READ)) break;
            if (scene.GetLength() >= kLargestScene) continue;
        } else if (suffix != "txt" && suffix != "zip")
            continue;
        DateTime time;
        if (GetFileTime(path, time) && stamp(time) >= stamp(session.start) && stamp(time) <= stamp(session.end))
            files.push_back(path);
    }
    DateTime time;
    if (GetFileTime(places.log, time)) files.push_back(places.log);
    return files;
}

void packSession(const Filename& folder, const std::vector<Filename>& files) {
    if (files.empty()) return;
    const DateTime now = DateTime::Now();
    char name[64];
    std::snprintf(name, sizeof name, "bugreport_%d%02d%02d_%02d%02d%02d.zip", now.year, now.month, now.day, now.hour,
                  now.minute, now.second);
    const Filename archive = folder + name;
    GePrint("Creating zip file:" + archive.GetString());
    ZipFile zip;
    zip.Open(archive);
    for (const Filename& file : files) {
        GePrint("Adding file:" + file.GetString());
        zip.AddFile(file, file.GetFileString());
    }
    zip.Close();
}

} // namespace

Filename findSessionLog() {
    Int32 free = 1;
    Bool isUnfinished = false;
    for (Int32 number = kMostHosts; number >= 1; --number) {
        const Filename log = getLogPath(number);
        if (readProcess(log) == getProcessId()) return log;
        if (isOfAnotherHost(log)) continue;
        const Session session = readSession(log);
        const Bool crashed = session.hasLog && !session.clean;
        if (crashed || !isUnfinished) free = number;
        isUnfinished |= crashed;
    }
    return getLogPath(free);
}

void beginSessionLog() {
    writeLog(LOG_ALWAYS, true, kProcessMark + numberText(getProcessId()) + "\n");
}

void checkLastSessionLog(std::atomic<Bool>& crashed) {
    crashed = false;
    const Places places;
    const Session session = readSession(places.log);
    if (!session.hasLog || session.clean) return;
    crashed = !isAnotherHostRunning(); // which still uses what would be cleared away
    GeFCreateDirRec(places.archives);
    pruneArchives(places.archives);
    packSession(places.archives, sessionFiles(places, session));
}

Bool createBugReport(const Filename& zipFile) {
    const Places places;
    ZipFile zip;
    zip.Open(zipFile);
    for (const Filename& name : listFolder(places.reports.GetString(), false))
        if (name.GetSuffix() == "zip" && places.reports + name != zipFile)
            zip.AddFile(places.reports + name, name.GetString());
    if (!GeFExist(places.preferences)) logPrint("datFn:" + places.preferences.GetString());
    if (!GeFExist(places.log)) logPrint("logFn:" + places.log.GetString());
    zip.AddFile(places.preferences, "lmr.dat");
    zip.AddFile(places.log, "c4dlumoralog.txt");
    for (const Filename& name : listFolder(places.archives.GetString(), false))
        zip.AddFile(places.archives + name, "lumora/" + name.GetString());
    return zip.Close();
}

String textBetween(const String& text, char32_t open, char32_t close) {
    const std::u32string_view characters = text.Characters();
    const std::size_t start = characters.find(open);
    if (start == characters.npos) return {};
    const std::size_t end = characters.find(close, start + 1);
    if (end == characters.npos) return {};
    return String(std::u32string(characters.substr(start + 1, end - start - 1)));
}

DateTime parseLogTime(const String& text) {
    DateTime time{.year = 2000, .month = 1, .day = 1};
    const std::string bytes = text.ToUtf8();
    const std::size_t blank = bytes.find(' ');
    if (blank == 0 || blank == bytes.npos) return time;
    std::sscanf(bytes.c_str(), "%d-%d-%d", &time.year, &time.month, &time.day);
    std::sscanf(bytes.c_str() + blank, "%d:%d:%d", &time.hour, &time.minute, &time.second);
    return time;
}
