// A plug-in that registers one of each kind and writes down every call of the host.
#pragma once

#include <string>
#include <vector>

#include "c4d.h"

namespace sample {

enum : Int32 {
    commandId = 2000001,
    messageId,
    hookId,
    objectId,
    tagId,
    materialId,
    shaderId,
    videoPostId,
    guiId,
    libraryId,
    refusedId,
};
constexpr Int32 windowSubId = 77;                           // of the window that its command restores
enum : Int32 { value = 1000, button = 1001 };               // parameters of every class
enum : Int32 { sampleGroup = 100, knob = 101, area = 102 }; // gadgets of the custom GUI
constexpr Int32 place = 103;                                // of a node, in the window

// Since the last call; each entry is "kind.Operation", with what matters about it behind.
std::vector<std::string> takeCalls();
// Calls whose text begins so.
std::vector<std::string> takeCalls(const std::string& start);

struct Library { // the table of libraryId
    Int32 version = 0, size = 0;
    Int32 (*twice)(Int32) = nullptr;
};

// What the next start of the plug-in does.
extern Bool refuseStart;
extern std::vector<std::string> commandLine;

} // namespace sample
