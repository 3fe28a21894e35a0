// What a module exports, and how it registers its plug-ins.
#pragma once

#include "c4d/nodeData.h"
#include "c4d/string.h"

class CustomGuiData;
class EditorWindow;
class GeDialog;

// ---- The module's entry, called on the GUI thread

extern "C" {
Bool PluginStart(); // false: the start failed; what is registered stays
Bool PluginMessage(Int32 id, void* data);
void PluginEnd();
}

// Data of the commandLine message. The module sets the arguments that it took to null.
struct CommandLineArguments {
    Int32 count = 0;
    char** arguments = nullptr;
    String line;
};

// ---- Plug-ins without a node

// A saved window: the module makes it and calls GeDialog::RestoreLayout with the same record.
struct LayoutRecord {
    Int32 subId = 0;
    Int32 x = -1, y = -1, width = 0, height = 0;
};

class CommandData {
public:
    virtual ~CommandData() = default;
    virtual Bool Execute(BaseDocument* document, GeDialog* parent);
    virtual Int32 GetState(); // commandEnabled, with other bits or without
    virtual Bool RestoreLayout(LayoutRecord* record);
};

class MessageData {
public:
    virtual ~MessageData() = default;
    virtual Int32 GetTimer(); // milliseconds between two timer ticks, 0 for none
    virtual Bool CoreMessage(Int32 id, const BaseContainer& message);
};

class SceneHookData : public NodeData {
public:
    virtual Bool Draw(BaseList2D* node, BaseDocument* document, BaseDraw* view, BaseDrawHelp* help, BaseThread* thread,
                      Int32 passes);
    // Input over a view; false leaves it to the host.
    virtual Bool MouseInput(BaseList2D* node, BaseDocument* document, BaseDraw* view, EditorWindow* window,
                            const BaseContainer& input);
    virtual Bool KeyboardInput(BaseList2D* node, BaseDocument* document, BaseDraw* view, EditorWindow* window,
                               const BaseContainer& input);
    virtual Bool GetCursorInfo(BaseList2D* node, BaseDocument* document, BaseDraw* view, Float x, Float y,
                               BaseContainer& answer);
};

// ---- Registration
// False when the id is taken in its kind. Objects of commands, message plug-ins and custom GUIs belong to the host once
// they are registered, and stay with the module when they are refused. Icons are copied.

using DataAllocator = NodeData*(); // null: no node is made

Bool RegisterCommand(Int32 id, const String& name, Int32 info, BaseBitmap* icon, const String& help, CommandData* data);
Bool RegisterMessagePlugin(Int32 id, const String& name, Int32 info, MessageData* data);
Bool RegisterSceneHook(Int32 id, const String& name, Int32 info, DataAllocator* allocator, Int32 priority,
                       Int32 diskLevel);
Bool RegisterObjectPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator, const String& description,
                          BaseBitmap* icon, Int32 diskLevel);
Bool RegisterTagPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator, const String& description,
                       BaseBitmap* icon, Int32 diskLevel);
Bool RegisterMaterialPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator,
                            const String& description, Int32 diskLevel);
Bool RegisterShaderPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator, const String& description,
                          Int32 diskLevel);
Bool RegisterVideoPostPlugin(Int32 id, const String& name, Int32 info, DataAllocator* allocator,
                             const String& description, Int32 diskLevel, Int32 priority);
Bool RegisterCustomGui(const String& name, Int32 info, CustomGuiData* data);

enum class ICONFLAG { NONE, COPY };
// Keeps a copy of the bitmap; the same id again replaces it. Menus and lists draw icons by id.
Bool RegisterIcon(Int32 id, BaseBitmap* bitmap, Int32 x = 0, Int32 y = 0, Int32 width = -1, Int32 height = -1,
                  ICONFLAG flags = ICONFLAG::COPY);
