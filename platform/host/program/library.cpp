/*
 * Maps library numbers to tables of functions that callers fetch with CheckLib, which gives null
 * for unknown numbers. InstallLibrary refuses a number already taken, whereas addHostLibrary
 * replaces its entry.
 */
#include "c4d/library.h"

#include <cstring>
#include <map>

#include "platform/host/nodes/registry.h"

namespace {

std::map<Int32, void*>& tables() {
    // Created on first use, so libraries can be added while other static objects are still being
    // set up.
    static std::map<Int32, void*> tables;
    return tables;
}

} // namespace

void* CheckLib(Int32 id) {
    const auto found = tables().find(id);
    return found == tables().end() ? nullptr : found->second;
}

void addHostLibrary(Int32 id, void* table) {
    tables()[id] = table;
}

Bool InstallLibrary(Int32 id, void* table, Int32 version, Int32 size) {
    // The table must have room for the two Int32 written to its start, so a size below 8 is
    // refused. The registration is noted last, once the other checks have passed.
    if (!table || size < Int32(2 * sizeof(Int32)) || tables().count(id) || !noteRegistration("library", id, String()))
        return false;
    const Int32 head[2] = {version, size};
    std::memcpy(table, head, sizeof head);
    tables()[id] = table;
    return true;
}

void FillCustomGuiLibrary(void*) {} // custom GUIs are called through their classes; the record stays as it is
