/*
 * Reads the numbered texts of the plug-in's res/strings.str into one table for the process, which
 * GeLoadString searches; an unknown number gives an empty string.
 */
#include "c4d/resource.h"

#include <stdexcept>
#include <unordered_map>

#include "c4d/files.h"
#include "c4d/system.h"
#include "platform/host/nodes/descriptionFile.h"

namespace {

std::unordered_map<Int32, String>& texts() {
    static std::unordered_map<Int32, String> texts;
    return texts;
}

} // namespace

Bool GeResource::Init() {
    const Filename file = GeGetPluginPath() + Filename("res/strings.str");
    if (!GeFExist(file)) return false;
    try {
        // Earlier texts stay in the table, and a number that comes again takes the newer text.
        for (const auto& [number, text] : readTexts(file.GetString().ToUtf8()))
            texts()[String(number).ToInt32()] = text;
        return true;
    } catch (const std::runtime_error& fault) {
        GePrint(fault.what());
        return false;
    }
}

String GeLoadString(Int32 id) {
    const auto found = texts().find(id);
    return found == texts().end() ? String() : found->second;
}
