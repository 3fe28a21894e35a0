#include "materials/toHost/matConverter.h"

#include "catalogues/nodes/boxRows.h"
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "materials/matManager.h"

#include <algorithm>

MatConverter::MatConverter() : document(GetActiveDocument()) {
    if (document) unitScale = getDocUnitScale(document);
    linearWorkflow = getDocLinearWorkflow(document);
}

BaseMaterial* MatConverter::insertMaterial(BaseMaterial* material, const BaseMaterial& source) {
    if (!material) return nullptr;
    material->SetName(source.GetName());
    document->InsertMaterial(material);
    document->AddUndo(undo::UNDOTYPE_NEW, material);
    return material;
}

// The module's own stay as they are, but for mixes. What is unknown becomes a plain one.
BaseMaterial* MatConverter::convertMaterial(BaseMaterial& material) {
    const Int32 type = material.GetType();
    if (type == pluginId::LumoraMixMaterial) return mixToComposite(material);
    const Bool isOwn = type != materialType::standardMaterial && nodes::findForBox(type);
    if (isOwn) return nullptr;
    if (type == materialType::type1017730) {
        warn(&material, "It is for hair, and stays as it is: create a Lumora Hair Material in its place.");
        return nullptr;
    }
    BaseMaterial* made = standardToMain(material);
    if (made) convertKeys(material, *made);
    return made;
}

// ---- Keys

// Where only some tracks jump from key to key, the frame before a jump gets a key too.
static std::vector<BaseTime> collectKeyTimes(const Animation& animation, Bool allStep, Int32 framesPerSecond) {
    std::vector<BaseTime> times;
    for (const AnimationTrack& track : animation.tracks)
        for (const AnimationKey& key : track.keys) {
            times.push_back(key.time);
            if (track.steps && !allStep && &key != &track.keys.front())
                times.push_back(key.time - BaseTime(1, framesPerSecond));
        }
    std::ranges::sort(times, std::less());
    times.erase(std::ranges::unique(times).begin(), times.end());
    return times;
}

// The material with all its shaders.
static std::vector<BaseList2D*> collectParts(BaseMaterial& material) {
    std::vector<BaseList2D*> parts{&material};
    collectShaderTree(parts, &material, true);
    return parts;
}

static void addKeys(const std::vector<const BaseContainer*>& looks, const std::vector<BaseTime>& times, Bool step,
                    BaseList2D* node) {
    constexpr Int32 kMoving[] = {dataType::typeFloat, dataType::typeVector, dataType::typeInt32, dataType::typeBool};
    for (Int32 i = 0; i < looks[0]->GetCount(); ++i) {
        const Int32 id = looks[0]->GetIndexId(i);
        const auto valueAt = [&](const BaseContainer* look) { return look->GetData(id); };
        const GeData first = valueAt(looks[0]);
        if (std::ranges::find(kMoving, first.GetType()) == std::end(kMoving)) continue;
        if (std::ranges::all_of(looks, [&](const BaseContainer* look) { return valueAt(look) == first; })) continue;
        AnimationTrack& track = animationTrack(node, id);
        track.steps = step;
        for (std::size_t t = 0; t < times.size(); ++t) track.SetKey(times[t], valueAt(looks[t]));
    }
}

// The material is converted once more as it is at each of its keys; what differs then gets keys too.
void MatConverter::convertKeys(const BaseMaterial& source, BaseMaterial& target) {
    const Animation* animation = getAnimation(&source);
    if (!animation) return;
    const Bool allStep = std::ranges::all_of(animation->tracks, &AnimationTrack::steps);
    const std::vector<BaseTime> times = collectKeyTimes(*animation, allStep, document->GetFps());
    const std::vector<BaseList2D*> parts = collectParts(target);
    const AutoFree<BaseDocument> aside(BaseDocument::Alloc());
    MatConverter converter(*this);
    converter.document = aside.get();
    std::vector<std::vector<const BaseContainer*>> looks(parts.size());
    for (const BaseTime& time : times) {
        auto* then = static_cast<BaseMaterial*>(source.GetClone());
        aside->InsertMaterial(then);
        for (const AnimationTrack& track : animation->tracks) then->SetParameter(track.parameter, track.GetValue(time));
        BaseMaterial* made = converter.standardToMain(*then);
        const std::vector<BaseList2D*> shown = made ? collectParts(*made) : std::vector<BaseList2D*>();
        if (shown.size() != parts.size())
            return warn(&source,
                        "The keys of the material cannot be converted: it is made of other shaders in between.");
        for (std::size_t i = 0; i < parts.size(); ++i) looks[i].push_back(shown[i]->GetDataInstance());
    }
    for (std::size_t i = 0; i < parts.size() && !times.empty(); ++i) addKeys(looks[i], times, allStep, parts[i]);
}

// The tags of all objects follow.
static void replaceInTags(BaseObject* first, const std::vector<BaseMaterial*>& before,
                          const std::vector<BaseMaterial*>& after) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
            if (!tag->IsInstanceOf(tagType::texture)) continue;
            auto* texture = static_cast<TextureTag*>(tag);
            const BaseMaterial* material = texture->GetMaterial();
            if (!material) continue;
            const auto found = std::ranges::find(before, material);
            const Int32 index = found == before.end() ? -1 : Int32(found - before.begin());
            logStatus("oldmat tag:" + material->GetName() + "  replace tag: " + numberText(index));
            if (index < 0) continue;
            recordChange(tag);
            texture->SetMaterial(after[std::size_t(index)]);
        }
        replaceInTags(object->GetDown(), before, after);
    }
}

void MatConverter::convertSelectedMaterials() {
    if (!document) return;
    AtomArray selection;
    document->GetActiveMaterials(selection);
    if (selection.GetCount() == 0) {
        MessageDialog("Select the materials that are to be converted.");
        return;
    }
    const UndoStep step(document);
    std::vector<BaseMaterial*> before, after;
    for (Int32 i = selection.GetCount(); i-- > 0;) {
        auto* material = static_cast<BaseMaterial*>(selection.GetIndex(i));
        logPrint("Convert material:" + material->GetName());
        BaseMaterial* made = convertMaterial(*material);
        if (!made) continue;
        if (LayerObject* layer = material->GetLayerObject()) made->SetLayerObject(layer);
        matMngr->addRecentMaterial(made);
        before.push_back(material);
        after.push_back(made);
        logStatus("Converted oldmat:" + material->GetName() + " ->>  newmat:" + made->GetName());
    }
    if (before.empty()) return;
    replaceInTags(document->GetFirstObject(), before, after);
    for (BaseMaterial* material : after) {
        material->Message(nodeMessage::changed);
        material->Update(true, true);
    }
    EventAdd();
}

Bool convertMaterials() {
    materialConvertBusy = true;
    logStatus("Material convert started...");
    MatConverter().convertSelectedMaterials();
    materialConvertBusy = false;
    return true;
}
