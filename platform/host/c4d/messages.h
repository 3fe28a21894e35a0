// Messages and events: to modules, to nodes, to message plug-ins and windows.
#pragma once

#include "c4d/filename.h"
#include "c4d/types.h"

class BaseBitmap;
class BaseContainer;
class BaseDocument;
class BaseList2D;
class DescID;

// ---- Core messages

// Posts a core message, from any thread; the GUI thread delivers it later, in the order of posting.
void SpecialEventAdd(Int32 id, UInt64 value1 = 0, UInt64 value2 = 0);
// The same message to the same receivers, handled before the call returns. GUI thread only.
void SendCoreMessage(Int32 id, UInt64 value1 = 0, UInt64 value2 = 0);
// The values of a core message: index 1 or 2.
UInt64 GetCoreValue(const BaseContainer& message, Int32 index);
template <class T>
T* GetCorePointer(const BaseContainer& message, Int32 index) {
    return reinterpret_cast<T*>(std::uintptr_t(GetCoreValue(message, index)));
}

// The document changed: evaluation, change message and redraw follow in a later turn of the GUI thread.
void EventAdd(Int32 flags = 0);
// Redraws the views before it returns.
void GeSyncMessage(Int32 flags);

// PluginMessage of all modules, on the caller's thread. True when one of them answered true.
Bool BroadcastPluginMessage(Int32 id, void* data);

// ---- Messages to nodes

// To every node of the document and to its scene hooks.
void MultiMessage(BaseDocument* document, Int32 type, void* data);
// After a node was marked dirty: what EventAdd does, for its owner.
void UpdateOwner(BaseList2D* node);

// ---- Records that come with node messages

struct DescriptionCommand { // MSG_DESCRIPTION_COMMAND
    const DescID& id;       // the full id of the pressed element
};

struct DescriptionBitmap { // MSG_DESCRIPTION_GETBITMAP
    const DescID& id;
    BaseBitmap* bitmap = nullptr; // set by the class, then the host's
};

struct RenameAssetData { // renameAsset
    Filename oldName, newName;
    Bool noUndo = false;
    Int32 changes = 0; // raised by the receiver for each name that it changed
};

struct DocumentInfoData { // MSG_DOCUMENTINFO
    Int32 type = 0;
    BaseDocument* document = nullptr;
    BaseList2D* element = nullptr;
    class AtomArray* elements = nullptr; // copied elements
};

struct DataRequest { // dataRequest
    Int32 key = 0;
    void* value = nullptr; // for key 0 a container, which the receiver fills or sets to null
};
