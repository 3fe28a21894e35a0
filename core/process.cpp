/*
 * Gives the number of the current process and tells whether a given number belongs to a running
 * one.
 */
#include "core/process.h"

#ifdef _WIN32
#include <windows.h>

Int64 getProcessId() {
    return GetCurrentProcessId();
}

Bool isProcessAlive(Int64 id) {
    const HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, DWORD(id));
    DWORD state = 0;
    const bool isAlive = process && GetExitCodeProcess(process, &state) && state == STILL_ACTIVE;
    if (process) CloseHandle(process);
    return isAlive;
}
#else
#include <csignal>
#include <unistd.h>

Int64 getProcessId() {
    return getpid();
}

Bool isProcessAlive(Int64 id) {
    // Signal 0 only tests; ids of 0 or below would address process groups.
    return id > 0 && kill(pid_t(id), 0) == 0;
}
#endif
