// A run of the host: it starts, loads plug-ins, and ends. One for a process, on the GUI thread.
#pragma once

#include <string>
#include <vector>

#include "c4d/filename.h"

struct SessionOptions {
    Filename home; // all that the host keeps lies below; made when it is missing
    Int32 hostVersion = 2023100;
    Bool gui = true;                    // false: windows are forbidden
    std::vector<std::string> arguments; // of the command line, for the plug-ins
};

class Session {
public:
    explicit Session(const SessionOptions& options);
    ~Session(); // ends the host
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    // Loads the module of a plug-in folder and runs its start. Otherwise says what is wrong; a module that refused to
    // start stays loaded and gets the end messages.
    Bool LoadPlugin(const Filename& folder, String& error);
    void End();
    Bool HasEnded() const { return ended; }

private:
    Bool ended = false;
};

// ---- For the rest of the host

const SessionOptions& sessionOptions();
void setGuiForbidden(Bool forbidden);
const std::vector<Filename>& pluginFolders();
void askToQuit(); // once the running callback has returned, whoever runs the session ends it
Bool quitAsked();
