/*
 * Runs commands by number and records the calls. CallCommand notes every call, then, on the main
 * thread only, passes it to the plug-in registered for that number or else to runHostCommand,
 * which creates objects and works on the active document. Changes to the document are grouped into
 * undo steps and followed by EventAdd. The mutex guards just the recorded calls and the hotkeys
 * and is released before a command runs, so a command may itself call CallCommand.
 */
#include "platform/host/program/commands.h"

#include <mutex>
#include <set>

#include "c4d/document.h"
#include "c4d/material.h"
#include "c4d/messages.h"
#include "c4d/object.h"
#include "c4d/tag.h"
#include "c4d/thread.h"
#include "platform/host/documents/clipboard.h"
#include "platform/host/documents/undo.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/program/session.h"
#include "platform/host/rendering/pictureViewer.h"

namespace {

std::mutex mutex;
std::vector<CommandCall> calls;
std::set<Int32> hotkeys;

// A new camera shows what the view shows.
void takeOverView(const BaseDocument& document, BaseObject& camera) {
    const BaseDraw* view = document.GetRenderBaseDraw();
    if (!view) return;
    // The scene camera counts when the view looks through one; otherwise the editor camera
    // supplies the settings and the position.
    BaseObject* current = view->GetSceneCamera(&document);
    if (!current) current = view->GetEditorCamera();
    *camera.GetDataInstance() = *current->GetDataInstance();
    camera.SetMg(current->GetMg());
}

// From the object menu: the new object becomes the active one.
void createObject(BaseDocument* document, Int32 type) {
    BaseObject* object = BaseObject::Alloc(type);
    if (!object) return;
    document->StartUndo();
    // A new object is inserted before its undo entry is added. For deletions the order is
    // reversed, as the undo must still find the node in its place.
    document->InsertObject(object);
    document->AddUndo(undo::UNDOTYPE_NEW, object);
    if (type == objectType::camera) takeOverView(*document, *object);
    object->Message(nodeMessage::menuPrepare, document);
    document->SetActiveObject(object);
    document->EndUndo();
    EventAdd();
}

void deleteSelected(BaseDocument* document) {
    AtomArray selection;
    document->GetActiveObjects(selection);
    deleteNodes(document, selection);
}

// Of equal materials the first stays, and what showed the others shows it. Materials with shaders of their own never
// count as equal.
void removeDuplicateMaterials(BaseDocument* document) {
    document->StartUndo();
    // Each kept material is compared only with those after it, so the earliest of a group
    // survives. With A, B, A, A the first pass removes both later As, and the second finds nothing
    // equal to B.
    for (BaseMaterial* kept = document->GetFirstMaterial(); kept; kept = kept->GetNext()) {
        for (BaseMaterial *next, *other = kept->GetNext(); other; other = next) {
            // Read before other may be removed, since Remove takes it out of the list and the loop
            // could not go on from it.
            next = other->GetNext();
            if (other->GetType() != kept->GetType() || other->GetFirstShader() || kept->GetFirstShader() ||
                !(*other->GetDataInstance() == *kept->GetDataInstance()))
                continue;
            // Texture tags are moved to the kept material before the duplicate goes, so their
            // links never point to a removed one. Each tag's undo entry is added before its link
            // changes, to hold the old link.
            forEachNode(document, [&](BaseList2D* node) {
                GeData link;
                if (!node->IsInstanceOf(tagType::texture) || !node->GetParameter(textureTagParam::material, link) ||
                    link.GetLink(document) != other)
                    return;
                document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, node);
                node->SetParameter(textureTagParam::material, GeData(BaseLink(kept)));
            });
            document->AddUndo(undo::UNDOTYPE_DELETE, other);
            other->Remove();
        }
    }
    document->EndUndo();
    EventAdd();
}

void runHostCommand(Int32 id) {
    // Handled before the document is fetched, so quitting works even when no document is open.
    if (id == hostCommand::quit) return askToQuit();
    BaseDocument* document = GetActiveDocument();
    if (!document) return;
    // The number of an object class serves as the command that creates such an object. This comes
    // before the switch, which knows only the host's other commands.
    const NodeClass* nodeClass = findNodeClass(id);
    if (nodeClass && nodeClass->baseType == baseType::object) return createObject(document, id);
    switch (id) {
    case hostCommand::renderToPictureViewer:
        startPictureViewerRender(document);
        break;
    case hostCommand::deleteObjects:
        deleteSelected(document);
        break;
    case hostCommand::removeDuplicateMaterials:
        removeDuplicateMaterials(document);
        break;
    }
}

} // namespace

void CallCommand(Int32 id, Int32 subId) {
    {
        std::lock_guard lock(mutex);
        calls.push_back({id, subId});
    }
    // Calls from other threads have been recorded by now but are not carried out.
    if (!IsMainThread()) return; // only the console is opened from elsewhere
    CommandPlugin* plugin = findCommand(id);
    if (!plugin) return runHostCommand(id);
    HostCall call;
    // A plug-in that does not report itself enabled is skipped without a message.
    if (plugin->data->GetState() & pluginFlag::commandEnabled) plugin->data->Execute(GetActiveDocument(), nullptr);
}

std::vector<CommandCall> calledCommands() {
    std::lock_guard lock(mutex);
    return calls;
}

Int32 GetHotkeyState(Int32 id) {
    std::lock_guard lock(mutex);
    return hotkeys.count(id) ? 2 : 0;
}

void setHotkey(Int32 id, Bool down) {
    std::lock_guard lock(mutex);
    if (down)
        hotkeys.insert(id);
    else
        hotkeys.erase(id);
}
