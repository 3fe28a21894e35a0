/*
 * Implements a document on top of three stores: the settings container for time, frame rate and
 * folder, the node lists for objects, materials, render data and layers, and DocumentData for the
 * rest. Selections are lists of links in the order of selecting, so the last link that still
 * resolves in the document is the active node. Setters edit these link lists, while getters
 * resolve them afresh on each call and skip what is currently removed. Scene hooks are made at the
 * first search for one.
 */
#include "c4d/customData.h"
#include "c4d/material.h"
#include "c4d/render.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/objects/clones.h"

#include <algorithm>

namespace {

constexpr Int32 kFps = 30;
constexpr Int32 kLastFrame = 90;

// Entries that only this unit names.
enum : Int32 { minTime = 1003, maxTime = 1004 };

// Zero-based position of the link to this node, or -1 if the node is not selected.
Int32 activePlace(const std::vector<BaseLink>& links, const BaseList2D* node) {
    const auto place = std::find(links.begin(), links.end(), BaseLink(node));
    return place == links.end() ? -1 : Int32(place - links.begin());
}

// A node already in the list is taken out before it is added, so it appears once and becomes the
// newest: adding A to A, B, C gives B, C, A. A null node with selectionNew just clears the
// selection; with the other modes it changes nothing.
void select(std::vector<BaseLink>& links, const BaseList2D* node, Int32 mode) {
    if (mode == BaseDocument::selectionNew) links.clear();
    if (!node) return;
    if (const Int32 place = activePlace(links, node); place >= 0) links.erase(links.begin() + place);
    if (mode != BaseDocument::selectionRemove) links.emplace_back(node);
}

// Removed nodes keep their place in the selection, for undo brings them back.
void collect(const std::vector<BaseLink>& links, const BaseDocument* document, AtomArray& selection) {
    selection.Flush();
    for (const BaseLink& link : links)
        if (BaseList2D* node = link.GetLink(document)) selection.Append(node);
}

// Searches from the back, so if the last selected node has been removed, the one selected before
// it counts as active. The cast is unchecked: each list may hold only nodes of the type that its
// getter asks for.
template <class T>
T* newest(const std::vector<BaseLink>& links, const BaseDocument* document) {
    for (auto link = links.rbegin(); link != links.rend(); ++link)
        if (BaseList2D* node = link->GetLink(document)) return static_cast<T*>(node);
    return nullptr;
}

} // namespace

// A new document runs from frame 0 to frame 90 at 30 frames per second, which is 3 seconds.
BaseDocument::BaseDocument(Int32 type) : NodeOf(type), own_(std::make_unique<DocumentData>()) {
    BaseContainer& data = *GetDataInstance();
    data.SetTime(documentParam::time, BaseTime(0, kFps));
    data.SetInt32(documentParam::frameRate, kFps);
    data.SetTime(minTime, BaseTime(0, kFps));
    data.SetTime(maxTime, BaseTime(kLastFrame, kFps));
    data.SetInt32(documentParam::linearWorkflow, 1);
    data.SetInt32(documentParam::colorProfile, 1);
    data.SetCustomData(documentParam::unitScale, UnitScaleData());
}

BaseDocument::~BaseDocument() {
    // The undo steps go first, while the nodes still exist. Next come the listed nodes, then the
    // removed ones in `kept`. That loop takes the first entry anew each time, because it relies on
    // destroy() taking the node out of the set; an iterator held across the call would not survive
    // that.
    own_->undo.Clear();
    for (NodeList* list = NodeAccess::firstList(this); list; list = NodeAccess::nextList(list)) list->Clear();
    while (!own_->kept.empty()) NodeAccess::destroy(*own_->kept.begin());
    for (BaseList2D* hook : own_->sceneHooks) NodeAccess::destroy(hook);
}

BaseDocument* BaseDocument::Alloc() {
    return NodeOf::Alloc(baseType::document);
}

// The copied links still name the source's nodes; ForEachOwnLink() gives access to them so that
// they can be led elsewhere. Undo steps, kept nodes and scene hooks are not taken over.
void BaseDocument::CopyMembers(const BaseList2D& source) {
    const DocumentData& from = *static_cast<const BaseDocument&>(source).own_;
    own_->objects = from.objects;
    own_->materials = from.materials;
    own_->tags = from.tags;
    own_->renderData = from.renderData;
    copyView(static_cast<const BaseDocument*>(&source), this);
}

// Covers every link that CopyMembers() copies here. A link added to one belongs in the other too,
// or it would keep pointing into the source document.
void BaseDocument::ForEachOwnLink(const std::function<void(BaseLink&)>& visit) {
    for (auto* links : {&own_->objects, &own_->materials, &own_->tags})
        for (BaseLink& link : *links) visit(link);
    visit(own_->renderData);
}

// ---- File and time

Filename BaseDocument::GetDocumentPath() const {
    return GetDataInstance()->GetFilename(documentParam::folder);
}

void BaseDocument::SetDocumentPath(const Filename& folder) {
    GetDataInstance()->SetFilename(documentParam::folder, folder);
}

Filename BaseDocument::GetFilePath() const {
    return GetDocumentPath() + GetDocumentName();
}

BaseTime BaseDocument::GetTime() const {
    return GetDataInstance()->GetTime(documentParam::time);
}
// Only stores the time; nothing is evaluated here.
void BaseDocument::SetTime(const BaseTime& time) {
    GetDataInstance()->SetTime(documentParam::time, time);
}
BaseTime BaseDocument::GetMinTime() const {
    return GetDataInstance()->GetTime(minTime);
}
void BaseDocument::SetMinTime(const BaseTime& time) {
    GetDataInstance()->SetTime(minTime, time);
}
BaseTime BaseDocument::GetMaxTime() const {
    return GetDataInstance()->GetTime(maxTime);
}
void BaseDocument::SetMaxTime(const BaseTime& time) {
    GetDataInstance()->SetTime(maxTime, time);
}
Int32 BaseDocument::GetFps() const {
    return GetDataInstance()->GetInt32(documentParam::frameRate, kFps);
}
// Leaves the stored times alone. An end at 3 seconds is frame 90 at 30 frames per second and frame
// 75 at 25.
void BaseDocument::SetFps(Int32 framesPerSecond) {
    GetDataInstance()->SetInt32(documentParam::frameRate, framesPerSecond);
}

// ---- Lists

BaseObject* BaseDocument::GetFirstObject() const {
    return static_cast<BaseObject*>(objects_.GetFirst());
}
BaseMaterial* BaseDocument::GetFirstMaterial() const {
    return static_cast<BaseMaterial*>(materials_.GetFirst());
}
RenderData* BaseDocument::GetFirstRenderData() const {
    return static_cast<RenderData*>(renderData_.GetFirst());
}
LayerObject* BaseDocument::GetFirstLayer() const {
    return static_cast<LayerObject*>(layers_.GetFirst());
}

// The predecessor wins over the parent, which is then ignored. With neither, the object becomes
// the first at the top level.
void BaseDocument::InsertObject(BaseObject* object, BaseObject* parent, BaseObject* predecessor) {
    if (!object) return;
    if (predecessor)
        object->InsertAfter(predecessor);
    else if (parent)
        object->InsertUnder(parent);
    else
        objects_.Insert(object, nullptr);
}

void BaseDocument::InsertMaterial(BaseMaterial* material, BaseMaterial* predecessor, Bool checkNames) {
    if (!material) return;
    materials_.Insert(material, predecessor);
    if (!checkNames) return;
    // Kept apart from the changing name, so that numbers replace each other instead of piling up.
    // If "Mat" and "Mat.1" exist, a new "Mat" is tried as "Mat.1" and ends as "Mat.2".
    const String name = material->GetName();
    const auto taken = [&](const String& wanted) {
        // The material is already in the list at this point and must not count as its own rival.
        for (BaseMaterial* each = GetFirstMaterial(); each; each = each->GetNext())
            if (each != material && each->GetName() == wanted) return true;
        return false;
    };
    for (Int32 number = 1; taken(material->GetName()); ++number)
        material->SetName(name + "." + String::IntToString(number));
}

void BaseDocument::InsertRenderData(RenderData* renderData, RenderData* predecessor) {
    renderData_.Insert(renderData, predecessor);
}

// Layers go to the end, unlike objects inserted without a predecessor, which go to the front.
void BaseDocument::InsertLayer(LayerObject* layer) {
    layers_.Append(layer);
}

// Depth first: an object is compared before its children, and its children before its next
// sibling. If names repeat, the first in that order is returned. The lambda receives itself as
// `self` because it cannot call itself by name.
BaseObject* BaseDocument::SearchObject(const String& name) const {
    const auto search = [&](const auto& self, BaseObject* first) -> BaseObject* {
        for (BaseObject* each = first; each; each = each->GetNext()) {
            if (each->GetName() == name) return each;
            if (BaseObject* below = self(self, each->GetDown())) return below;
        }
        return nullptr;
    };
    return search(search, GetFirstObject());
}

// Visits what lies below before the root itself, so the root comes last. A null root visits
// nothing.
void forEachNode(BaseList2D* root, const std::function<void(BaseList2D*)>& visit) {
    if (!root) return;
    forEachBelow(root, [&](BaseList2D* each) { forEachNode(each, visit); });
    visit(root);
}

// ---- Selection

BaseObject* BaseDocument::GetActiveObject() const {
    return newest<BaseObject>(own_->objects, this);
}
BaseMaterial* BaseDocument::GetActiveMaterial() const {
    return newest<BaseMaterial>(own_->materials, this);
}
BaseTag* BaseDocument::GetActiveTag() const {
    return newest<BaseTag>(own_->tags, this);
}
void BaseDocument::SetActiveObject(BaseObject* object, Int32 mode) {
    select(own_->objects, object, mode);
}
void BaseDocument::SetActiveMaterial(BaseMaterial* material, Int32 mode) {
    select(own_->materials, material, mode);
}
void BaseDocument::SetActiveTag(BaseTag* tag, Int32 mode) {
    select(own_->tags, tag, mode);
}
void BaseDocument::GetActiveObjects(AtomArray& selection, Int32) const {
    collect(own_->objects, this, selection);
}
void BaseDocument::GetActiveMaterials(AtomArray& selection) const {
    collect(own_->materials, this, selection);
}
void BaseDocument::GetActiveTags(AtomArray& selection) const {
    collect(own_->tags, this, selection);
}

// ---- Render data, scene hooks

RenderData* BaseDocument::GetActiveRenderData() const {
    // The link may be unset or its target removed; then the first render data stands in, which is
    // null if the list is empty.
    BaseList2D* active = own_->renderData.GetLink(this);
    return active ? static_cast<RenderData*>(active) : GetFirstRenderData();
}

void BaseDocument::SetActiveRenderData(RenderData* renderData) {
    own_->renderData.SetLink(renderData);
}

BaseList2D* BaseDocument::FindSceneHook(Int32 id) const {
    // Answered ahead of the hooks, so asking for the particle system does not create them.
    if (id == sceneHook::particleSystem) return findParticleSystem(this);
    if (!own_->hooksMade) {
        // Set before the hooks are made: a search that arrives during their creation finds an
        // empty list and returns null instead of creating them a second time.
        own_->hooksMade = true;
        own_->sceneHooks = createSceneHooks();
    }
    for (BaseList2D* hook : own_->sceneHooks)
        if (hook->GetType() == id) return hook;
    return nullptr;
}

Int32 BaseDocument::GetSplinePlane() const {
    return GetDataInstance()->GetInt32(primitiveParam::splinePlane);
}

// Hands out the set itself, not a copy, so changes by the caller decide what the destructor
// destroys.
std::unordered_set<BaseList2D*>& documentKeeps(const BaseDocument* document) {
    return NodeAccess::own(document).kept;
}
