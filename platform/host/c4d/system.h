// The host program and the machine: time, console, status bar, versions, programs, commands.
#pragma once

#include "c4d/string.h"

class BaseBitmap;
class BaseContainer;
class Filename;

// ---- Time

Float64 GeGetMilliSeconds(); // never runs back, fractions kept
void GeSleep(Int32 milliseconds);

struct DateTime {
    Int32 year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;

    static DateTime Now(); // local time, as all of them
    static DateTime FromSeconds(Int64 sinceEpoch);
    Int32 GetDayNumber() const;               // days, counted without gaps
    String GetTimeText() const;               // "hours:minutes:seconds"; the hours may pass 24
    String Format(const char* pattern) const; // with the signs of strftime, as in "[%F %T]"
};

// ---- Console and status bar, from any thread

void GePrint(const String& text);
void StatusSetText(const String& text);
void StatusSetBar(Int32 percent);
void StatusClear();

// ---- Host and machine

Int32 GetHostVersion(); // 2023000 or above; 26000 and 25000 for the older hosts
Int32 GetVersionType();
BaseContainer GetMachineInfo(); // entries of machineInfo; a missing one is unknown
Int64 GetPhysicalMemory();      // bytes
Int32 GetOperatingSystem();
void GetScreenSize(Int32& left, Int32& top, Int32& right, Int32& bottom);
Bool IsGuiForbidden();
Bool IsRunning(Int32 kind); // a runningCheck

// ---- Programs outside the host

Bool GeExecuteFile(const Filename& path); // a file with its standard program, a folder in a window
Bool GeExecuteProgram(const Filename& program, const Filename& file);
void OpenWebAddress(const String& address);

// ---- Commands of the host and of plug-ins

void CallCommand(Int32 id, Int32 subId = 0); // returns when the command is done
Int32 GetHotkeyState(Int32 id);              // 2 while it is held down, else 0
