// The camera tag: lens, motion blur, and settings that go over those of the document.
#include "catalogues/choices.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/registrations.h"
#include "materials/materialPreview.h"
#include "materials/osl/osl.h"
#include "plugins/scriptLists.h"
#include "plugins/tags/renderTag.h"
#include "settings/lutFile.h"

#include <algorithm>

using namespace nodes::cameraTagParam;

namespace {

// The diameter of the opening and the f-stop, one made from the other.
constexpr Float kLens = 2.5, kDefaultStop = 2.8;

constexpr KeptLut kLut{lutFile, lutPresetFile};

class LumoraCameraTag : public WithScriptLists<RenderTag, scriptCategory, script> {
public:
    LumoraCameraTag()
        : WithScriptLists({&nodes::tags::camera, &nodes::tags::cameraImager, &nodes::tags::cameraPostProcessing},
                          {{help, kHelp, kLarge}, {nodeEditor, kNodeEditor, kLarge}}) {}

    Bool Init(BaseList2D* node) override {
        if (!RenderTag::Init(node)) return false;
        GeData data;
        if (node->GetParameter(tagParam::tagPriority, data))
            if (auto* priority = data.GetCustomData<PriorityData>()) {
                priority->SetPriorityValue(priorityData::cameraDependent, true);
                node->SetParameter(tagParam::tagPriority, data);
            }
        return true;
    }

    Bool Read(BaseList2D* node, HyperFile*, Int32) override {
        lutPreset = node->GetDataInstance()->GetInt32(nodes::cameraTagParam::lutPreset);
        return true;
    }

    Bool CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags,
                AliasTrans* alias) override {
        static_cast<LumoraCameraTag*>(destination)->lutPreset = lutPreset;
        return RenderTag::CopyTo(destination, source, target, flags, alias);
    }

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (!node) return false;
        BaseContainer& values = *node->GetDataInstance();
        serveScriptFiles(node, type, data);
        if (type == nodeMessage::dropFolders) {
            values.SetFilename(lutFile, Filename(values.GetFilename(lutFile).GetFileString()));
            return true;
        }
        if (!data) return false;
        followLutPreset(values);
        if (type == nodeMessage::collectAssets) collectLuts(values, kLut, *static_cast<AssetData*>(data));
        if (type == nodeMessage::renameAsset &&
            renameLut(values, kLut, node->GetDocument(), *static_cast<RenameAssetData*>(data)) &&
            values.GetFilename(lutPresetFile).IsEmpty())
            values.SetInt32(nodes::cameraTagParam::lutPreset, 0);
        if (type == nodeMessage::parameterSet) coupleAperture(values, getDescCommandId(data));
        return RenderTag::Message(node, type, data) && TagData::Message(node, type, data);
    }

    Int32 Execute(BaseTag* tag, BaseDocument*, BaseObject* object, BaseThread*, Int32, Int32) override {
        if (!object) return renderResult::ok;
        BaseContainer& values = *tag->GetDataInstance();
        const Float focal = getPrmFloat(object, cameraParam::focalLength, 1000);
        if (focal != values.GetFloat(focalLength)) values.SetFloat(focalLength, focal);
        followLutPreset(values); // keys change it without a message
        followKeysOfAperture(*tag, values);
        const Float depth = values.GetFloat(focalDepth);
        const Bool placed = object->GetTag(tagType::type1027743) || object->GetTag(tagType::type1027742);
        if (!values.GetBool(autoFocus, true) && depth != 0 && !placed &&
            depth != getPrmFloat(object, cameraParam::focusDistance, 1000))
            setPrmFloat(object, cameraParam::focusDistance, depth);
        return renderResult::ok;
    }

protected:
    Bool isShown(const BaseList2D* node, const nodes::Row& row) const override {
        if (row.value == focalDepth) return !getPrmBool(node, autoFocus, false);
        if (row.value == lutFile) return lutPreset == 0;
        if (row.link == apertureTexture)
            return getPrmInt(node, nodes::cameraTagParam::apertureShape, 0) == nodes::apertureShape::custom;
        if (row.group == stereoGroup) return row.value == stereoOutput || getPrmInt(node, stereoOutput, 0) != 0;
        return true;
    }

    Bool describe(BaseList2D* node, Description* description, const DescID* singleId) override {
        const Int32 kind = getPrmInt(node, cameraType, 0);
        if ((kind == nodes::cameraKind::osl || kind == nodes::cameraKind::oslBaking) &&
            !describeScript(node, description, singleId))
            return false;

        BaseContainer responses;
        for (const auto& [id, name] : choices::kCameraResponses)
            responses.SetString(choices::kResponseOffset + id, name);
        DynamicGui(description, singleId).addCycle(response, imagerGroup, "Response", responses, true);

        BaseContainer presets;
        presets.SetString(0, "none");
        for (std::size_t i = 0; i < customLuts->files.size(); ++i)
            presets.SetString(Int32(i) + 1, customLuts->files[i]);
        DynamicGui(description, singleId)
            .addCycle(nodes::cameraTagParam::lutPreset, lutGroup, "LUT presets", presets, true);
        return true;
    }

    Bool press(BaseList2D* node, Int32 button) override {
        switch (button) {
        case editCode:
            editOslCode(node);
            break;
        case compile:
        case compileAndReset:
            requestCompile(node, button == compileAndReset);
            break;
        case reloadLuts:
            LoadCustomLuts();
            node->SetDirty(dirty::dirtyData);
            break;
        default:
            return RenderTag::press(node, button);
        }
        return true;
    }

private:
    Int32 lutPreset = 0; // as last seen

    // ---- LUTs and lens

    void followLutPreset(BaseContainer& values) {
        const Int32 chosen = values.GetInt32(nodes::cameraTagParam::lutPreset);
        if (chosen == std::exchange(lutPreset, chosen)) return;
        const auto& luts = customLuts->files;
        if (chosen == 0) values.SetFilename(lutPresetFile, {});
        if (chosen >= 1 && chosen <= std::ssize(luts)) values.SetFilename(lutPresetFile, Filename(luts[chosen - 1]));
    }

    // The one that has keys leads.
    static void followKeysOfAperture(const BaseTag& tag, BaseContainer& values) {
        const Animation* animation = getAnimation(&tag);
        if (!animation) return;
        for (const Int32 id : {aperture, apertureRatio})
            if (std::ranges::find(animation->tracks, id, &AnimationTrack::parameter) != animation->tracks.end())
                return coupleAperture(values, id);
    }

    // An opening of 0 is a pinhole, which has no f-stop.
    static void coupleAperture(BaseContainer& values, Int32 changed) {
        if (changed != aperture && changed != apertureRatio) return;
        const Float value = values.GetFloat(changed, kDefaultStop);
        if (value > 0) values.SetFloat(changed == aperture ? apertureRatio : aperture, kLens / value);
    }

    // ---- The camera as a script

    static void requestCompile(BaseList2D* node, Bool reset) {
        node->GetDataInstance()->SetBool(oslSlot::compileRequest, true);
        node->GetDataInstance()->SetBool(oslSlot::reset, reset);
        node->SetDirty(dirty::dirtyAll);
    }

    // False: the engine is not ready, and the inputs have to wait.
    Bool describeScript(BaseList2D* node, Description* description, const DescID* singleId) {
        scripts.describe(node, scriptGroup, description, singleId);
        const Bool isNew = getPrmInt(node, oslSlot::compileRequest, 0) == oslRequest::compile;
        if (isNew && !isEngineReady()) return false;
        learnOslInputs(node);
        showInOslEditor(node);
        addScriptInputs(node, oslInputGroup, description, singleId);
        return true;
    }
};

} // namespace

Bool RegisterLumoraCameraTag() {
    return registerTag<LumoraCameraTag>(pluginId::LumoraCameraTag, 10002, 137, "lumoracameraexp", "lmrCameraTag.png");
}
