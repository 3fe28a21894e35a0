#include "render/aovs/aovList.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "render/aovs/aov.h"
#include "res/description/VPrenderer.h"

#include <algorithm>
#include <vector>

using namespace videoPostParam;

namespace {

// Moves links without touching their shaders.
void writeLinks(BaseVideoPost* videoPost, const std::vector<BaseList2D*>& aovs) {
    const Int32 before = getAovCount(videoPost);
    for (Int32 i = 0; i < std::max(before, Int32(aovs.size())); ++i)
        videoPost->GetDataInstance()->SetLink(firstAov + i, i < Int32(aovs.size()) ? aovs[std::size_t(i)] : nullptr);
    setPrmInt(videoPost, aovCount, Int32(aovs.size()));
}

std::vector<BaseList2D*> readLinks(const BaseVideoPost* videoPost) {
    std::vector<BaseList2D*> aovs;
    for (Int32 i = 0; i < getAovCount(videoPost); ++i) aovs.push_back(getAov(videoPost, i));
    return aovs;
}

Int32 makePlace(BaseVideoPost* videoPost, Int32 index) {
    std::vector<BaseList2D*> aovs = readLinks(videoPost);
    if (index < 0) {
        const auto free = std::ranges::find(aovs, nullptr);
        if (free != aovs.end()) return Int32(free - aovs.begin());
        index = Int32(aovs.size());
    }
    aovs.insert(aovs.begin() + std::min(index, Int32(aovs.size())), nullptr);
    writeLinks(videoPost, aovs);
    return index;
}

constexpr Int32 kBoxPosition = 700; // in the layout of the node editor's box

Vector getBoxPlace(const BaseList2D* node) {
    return node->GetDataInstance()->GetContainer(nodeEntry::boxLayout).GetVector(kBoxPosition);
}
void setBoxPlace(BaseList2D* node, const Vector& place) {
    BaseContainer* layout = node->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout);
    if (!layout || layout->GetVector(kBoxPosition) == place) return;
    recordChange(node);
    layout->SetVector(kBoxPosition, place);
}

} // namespace

Int32 getAovCount(const BaseVideoPost* videoPost) {
    return getPrmInt(videoPost, aovCount, 0);
}

BaseList2D* getAov(const BaseVideoPost* videoPost, Int32 place) {
    return getPrmLinkOfType(videoPost, firstAov + place, pluginId::RenderPassAOV);
}

BaseShader* addRenderAov(BaseVideoPost* videoPost, Lumora::NodeType type, Int32 index) {
    recordChange(videoPost);
    BaseShader* aov = addShaderToLink(videoPost, firstAov + makePlace(videoPost, index), pluginId::RenderPassAOV);
    if (!aov) return nullptr;
    aov->SetName(findAovInfo(type).name);
    setPrmInt(aov, nodes::renderAovParam::type, Int32(type));
    return aov;
}

void insertRenderAov(BaseVideoPost* videoPost, BaseShader* aov, Int32 index) {
    recordChange(videoPost);
    connectShader(videoPost, firstAov + makePlace(videoPost, index), aov);
}

void moveRenderAovs(BaseVideoPost* videoPost, const std::vector<BaseList2D*>& moved, const BaseList2D* target) {
    std::vector<BaseList2D*> aovs = readLinks(videoPost);
    const auto isMoved = [&](const BaseList2D* aov) { return std::ranges::find(moved, aov) != moved.end(); };
    const auto first = std::ranges::find_if(aovs, isMoved), to = std::ranges::find(aovs, target);
    if (first == aovs.end() || to == aovs.end() || isMoved(target)) return;
    recordChange(videoPost);
    std::vector<Vector> places;
    for (const BaseList2D* each : aovs) places.push_back(each ? getBoxPlace(each) : Vector());
    const Bool goDown = first < to; // behind the target, else before it
    std::erase_if(aovs, isMoved);
    aovs.insert(std::ranges::find(aovs, target) + goDown, moved.begin(), moved.end());
    writeLinks(videoPost, aovs);
    for (std::size_t i = 0; i < aovs.size(); ++i)
        if (aovs[i]) setBoxPlace(aovs[i], places[i]);
}

// One that has only the name of its type is called after its light or kind of matte, too.
BaseShader* addRenderAovFromInfo(BaseVideoPost* videoPost, const AovInfo& info) {
    BaseShader* aov = addRenderAov(videoPost, info.aovType);
    if (!aov) return nullptr;
    if (info.name != aov->GetName())
        aov->SetName(info.name);
    else if (const String name = getIndexName(info.aovType, info.subValue); info.subValue != 0 && !name.IsEmpty())
        aov->SetName(name);
    BaseContainer values;
    values.SetBool(nodes::renderAovParam::showOptions, info.showOptions);
    info.writeOptions(values);
    for (Int32 i = 0; i < values.GetCount(); ++i) aov->SetParameter(values.GetIndexId(i), *values.GetIndexData(i));
    return aov;
}

void removeRenderAov(BaseVideoPost* videoPost, const BaseList2D* aov) {
    recordChange(videoPost);
    std::vector<BaseList2D*> aovs = readLinks(videoPost);
    const auto found = std::ranges::find(aovs, aov);
    if (found != aovs.end()) replaceShader(videoPost, firstAov + Int32(found - aovs.begin()), nullptr);
    std::erase_if(aovs, [&](const BaseList2D* each) { return !each || each == aov; });
    writeLinks(videoPost, aovs);
}

void clearRenderAovs(BaseVideoPost* videoPost) {
    recordChange(videoPost);
    for (Int32 i = getAovCount(videoPost) - 1; i >= 0; --i) replaceShader(videoPost, firstAov + i, nullptr);
    setPrmInt(videoPost, aovCount, 0);
}

void noteAovChange(BaseVideoPost* videoPost) {
    videoPost->SetDirty(dirty::dirtyAll);
    videoPost->Message(nodeMessage::changed);
    EventAdd();
}
