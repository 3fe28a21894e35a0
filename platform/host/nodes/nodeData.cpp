// The base versions of what a plug-in class can override.
#include "c4d/nodeData.h"

#include "c4d/description.h"
#include "c4d/ids.h"
#include "c4d/node.h"
#include "c4d/plugins.h"

Bool NodeData::Init(BaseList2D*) {
    return true;
}
void NodeData::Free(BaseList2D*) {}
Bool NodeData::Read(BaseList2D*, HyperFile*, Int32) {
    return true;
}
Bool NodeData::Write(BaseList2D*, HyperFile*) {
    return true;
}
Bool NodeData::CopyTo(NodeData*, BaseList2D*, BaseList2D*, Int32, AliasTrans*) {
    return true;
}
Bool NodeData::Message(BaseList2D*, Int32, void*) {
    return true;
}

Bool NodeData::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED) && description->LoadDescription(node->GetType()))
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
    return false;
}

// Whoever asked for a parameter reads or writes the container itself when the class has not handled it. Here it happens
// as well, so that a class can go on with the value after it has called the base.
Bool NodeData::GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) {
    if (flags & parameterFlag::DESCFLAGS_GET_PARAM_GET) return true;
    if (const GeData* stored = node->GetDataInstance()->GetDataPointer(id.GetId())) value = *stored;
    return true;
}

Bool NodeData::SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) {
    if (!(flags & parameterFlag::DESCFLAGS_SET_PARAM_SET)) node->GetDataInstance()->SetParameter(id, value);
    return true;
}

Bool NodeData::GetDEnabling(BaseList2D*, const DescID&, const GeData&, Int32, const BaseContainer*) {
    return true;
}

Bool ObjectData::AddToExecution(BaseObject*, PriorityList*) {
    return false;
}
Int32 ObjectData::Execute(BaseObject*, BaseDocument*, BaseThread*, Int32, Int32) {
    return 0;
}
BaseObject* ObjectData::GetVirtualObjects(BaseObject*, HierarchyHelp*) {
    return nullptr;
}
Int32 ObjectData::Draw(BaseObject*, Int32, BaseDraw*, BaseDrawHelp*) {
    return drawResult::skip;
}
Int32 ObjectData::GetHandleCount(BaseObject*) {
    return 0;
}
void ObjectData::GetHandle(BaseObject*, Int32, HandleInfo&) {}
void ObjectData::SetHandle(BaseObject*, Int32, const Vector&, const HandleInfo&) {}
SplineObject* ObjectData::GetContour(BaseObject*, BaseDocument*, Float, BaseThread*) {
    return nullptr;
}

Int32 TagData::Execute(BaseTag*, BaseDocument*, BaseObject*, BaseThread*, Int32, Int32) {
    return 0;
}

Bool SceneHookData::Draw(BaseList2D*, BaseDocument*, BaseDraw*, BaseDrawHelp*, BaseThread*, Int32) {
    return true;
}
Bool SceneHookData::MouseInput(BaseList2D*, BaseDocument*, BaseDraw*, EditorWindow*, const BaseContainer&) {
    return false;
}
Bool SceneHookData::KeyboardInput(BaseList2D*, BaseDocument*, BaseDraw*, EditorWindow*, const BaseContainer&) {
    return false;
}
Bool SceneHookData::GetCursorInfo(BaseList2D*, BaseDocument*, BaseDraw*, Float, Float, BaseContainer&) {
    return false;
}

Bool CommandData::Execute(BaseDocument*, GeDialog*) {
    return true;
}
Int32 CommandData::GetState() {
    return pluginFlag::commandEnabled;
}
Bool CommandData::RestoreLayout(LayoutRecord*) {
    return true;
}

Int32 MessageData::GetTimer() {
    return 0;
}
Bool MessageData::CoreMessage(Int32, const BaseContainer&) {
    return true;
}
