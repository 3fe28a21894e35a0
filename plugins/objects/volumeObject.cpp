#include "plugins/objects/volumeObject.h"

#include "catalogues/pluginIds.h"
#include "core/files/nodeFiles.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/registrations.h"
#include "plugins/objects/sceneObject.h"
#include "plugins/objects/volumeDisplay.h"
#include "plugins/objects/volumeFile.h"
#include "plugins/objects/volumeMedia.h"
#include "res/description/VolumeObject.h"

#include <algorithm>
#include <limits>
#include <set>
#include <span>

using namespace volumeObjectParam;

namespace {

// The lists of grids: which of them fills which channel of the engine.
struct Mapping {
    Int32 code, init; // an old object may have none, which is no grid
    const char* label;
};
constexpr Mapping kMappings[] = {
    {absorptionGrid, 1, "Absorption mapping"},   {absorptionGrid + 1, 1, "Scatter mapping"},
    {absorptionGrid + 2, 5, "Emission mapping"}, {velocityGrid, 6, "Vel.x mapping"},
    {velocityGrid + 1, 7, "Vel.y mapping"},      {velocityGrid + 2, 8, "Vel.z mapping"},
};

class VolumeObject : public SceneObject {
public:
    VolumeObject() : SceneObject({{helpButton, kHelp, kLarge}, {editorButton, kNodeEditor, kLarge}}, size) {}

    VoxelCache voxels;

    Bool Init(BaseList2D* node) override {
        if (!node || !node->GetDataInstance()) return false;
        node->GetDataInstance()->SetInt32(kind, generator);
        for (const Mapping& mapping : kMappings) node->GetDataInstance()->SetInt32(mapping.code, mapping.init);
        return true;
    }

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (node && data && type == nodeMessage::collectAssets)
            for (const String& path : findVolumeFiles(*static_cast<BaseObject*>(node)))
                static_cast<AssetData*>(data)->Add(Filename(path), nullptr);
        if (node && data && type == nodeMessage::renameAsset)
            renameFile(*node, file, *static_cast<RenameAssetData*>(data));
        return SceneObject::Message(node, type, data);
    }

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (!node || !description || !description->LoadDescription(node->GetType())) return false;
        const DescID* singleId = description->GetSingleDescID();
        DynamicGui gui(description, singleId);
        pictures.describe(description);
        Int32 line = firstReportLine;
        for (const String& text : splitString(getPrmString(node, report), "\n"))
            if (!text.IsEmpty()) gui.addText(line++, reportGroup, text);
        BaseContainer kinds, grids;
        kinds.SetString(generator, "Generator");
        kinds.SetString(vdbFile, "VDB loader");
        kinds.SetString(distanceField, "SDF");
        gui.addCycle(kind, typeGroup, "Type", kinds, false);
        for (const VolumeFile::Grid& grid : shownFile.grids) grids.SetString(grid.code, grid.name);
        for (const Mapping& mapping : kMappings) gui.addCycle(mapping.code, fileGroup, mapping.label, grids, true);
        const Int32 chosen = getPrmInt(node, kind, 0); // others than these two show both groups
        hideDescElement(description, singleId, generatorGroup, chosen == vdbFile);
        hideDescElement(description, singleId, fileGroup, chosen == generator);
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return true;
    }

    // Never makes host objects. What changes with the time alone marks the object as changed.
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        const BaseDocument* document = object->GetDocument();
        const Int32 frame = document ? document->GetTime().GetFrame(document->GetFps()) : 0;
        if (showsVolumeFile(*object))
            followFile(*object, frame);
        else if (frame != lastFrame && changesWithTime(*object))
            object->SetDirty(dirty::dirtyData);
        lastFrame = frame;
        return nullptr;
    }

    // ---- In the view

    Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp* help) override {
        if (!getPrmBool(object, objectParam::enabled, true)) return drawResult::skip;
        view->SetMatrix_Matrix(object, help->GetMg());
        if (showsVolumeFile(*object))
            drawFile(*object, pass, *view, *help);
        else if (pass == objectPass::objectPass)
            drawFog(*object, *view, *help);
        else {
            if (pass == objectPass::handlePass) drawHandles(*object, *view);
            return drawResult::skip;
        }
        return drawResult::done;
    }

protected:
    // One step back for each.
    Bool press(BaseObject& object, Int32 button) override {
        if ((button < resetButton || button > fireButton) && button != sequenceButton)
            return SceneObject::press(object, button);
        const UndoStep step(object.GetDocument());
        if (button != resetButton && button != sequenceButton) recordChange(&object); // those may change nothing
        applyPreset(object, button);
        EventAdd();
        return true;
    }

private:
    static void applyPreset(BaseObject& object, Int32 button) {
        switch (button) {
        case resetButton:
            replaceShader(&object, densityShader, nullptr);
            changeValues(&object, [](BaseContainer& values) {
                values.SetVector(size, Vector(200, 100, 100));
                values.SetFloat(voxelSize, 5);
                values.SetFloat(refinement, 1);
            });
            break;
        case noiseButton:
        case randomNoiseButton:
            makeNoiseFog(object, button == randomNoiseButton);
            break;
        case cloudsButton:
            makeClouds(object);
            break;
        case sequenceButton:
            detectVolumeSequence(object);
            break;
        default:
            createDefaultMedium(object, button == fireButton);
        }
    }

    void drawFog(BaseObject& object, BaseDraw& view, BaseDrawHelp& help) {
        view.DrawBox(MatrixScale(getPrmVector(&object, size, Vector(1)) * 0.5), 1, {0.3, 1, 0.7}, true);
        const Int32 style = getPrmInt(&object, voxelDisplay, 0);
        if (style != VolumeDisplay::none) display.draw(voxels.get(object), style, view, help);
    }

    void drawFile(const BaseObject& object, Int32 pass, BaseDraw& view, BaseDrawHelp& help) {
        if (pass != objectPass::objectPass && pass != objectPass::handlePass) return;
        const Bool isChosen = pass == objectPass::handlePass;
        view.SetPen(isChosen ? Vector(1, 0.9, 0.2) : Vector(0.2, 0.9, 0.2));
        const Float unit = getUnitLength(getPrmInt(&object, importUnit, 1));
        for (std::size_t corner = 0; corner < shownFile.corners.size(); ++corner)
            for (const std::size_t axis : {1, 2, 4})
                if (!(corner & axis))
                    view.DrawLine(shownFile.corners[corner] * unit, shownFile.corners[corner | axis] * unit);
        if (isChosen || !getPrmBool(&object, showPreview, false) || getPrmFloat(&object, previewDensity, 1) == 0)
            return;
        const Preview wanted{shownPath, getPrmInt(&object, previewGrid, 0) != 0, getPrmInt(&object, previewStep, 2),
                             unit};
        if (wanted != previewed) preview = previewVolumeFile(wanted.path, wanted.grid, std::max(wanted.step, 1), unit);
        previewed = wanted;
        display.draw(preview, VolumeDisplay::squares, view, help);
    }

    // The files of a sequence have the same grids, and so has one that is missing or damaged.
    void inspect(const BaseObject& object) {
        inspectedPath = shownPath;
        VolumeFile found = inspectVolumeFile(shownPath);
        if (found.grids.empty()) {
            found.grids = shownFile.grids;
            tellUnreadable(object);
        }
        shownFile = std::move(found);
    }

    // Once.
    void tellUnreadable(const BaseObject& object) {
        const String path = getPrmFilename(&object, file, {}).GetString(),
                     &name = shownPath.IsEmpty() ? path : shownPath;
        if (path.IsEmpty() || !warned.insert(name.ToUtf8()).second) return;
        warn(&object, (GeFExist(Filename(shownPath)) ? "FILE holds no volume:" : "FILE is not found:") + name);
    }

    const VolumeFile::Grid* gridOf(const Mapping& mapping, const BaseContainer& values) const {
        const Int32 code = values.GetInt32(mapping.code);
        const auto found = std::ranges::find(shownFile.grids, code, &VolumeFile::Grid::code);
        return found == shownFile.grids.end() ? nullptr : &*found;
    }

    // Where nothing has one of the usual names, as in most distance fields, the first grid shows.
    void chooseGrids(BaseContainer& values) const {
        const std::span<const Mapping> shown(kMappings, 3);
        const auto isThere = [&](const Mapping& mapping) { return gridOf(mapping, values) != nullptr; };
        if (shownFile.grids.empty() || std::ranges::any_of(shown, isThere)) return;
        for (const Mapping& mapping : shown.first(2)) values.SetInt32(mapping.code, shownFile.grids.front().code);
    }

    void followFile(BaseObject& object, Int32 frame) {
        const String path = getPrmFilename(&object, file, {}).GetString(), present = getVolumeFile(object, frame);
        BaseContainer& values = *object.GetDataInstance();
        Bool changed = present != shownPath;
        shownPath = present;
        if (path != knownPath || values.GetString(report).IsEmpty()) {
            shownFile.grids.clear();
            inspect(object);
            values.SetString(report, shownFile.report);
            chooseGrids(values);
            knownPath = GeFExist(Filename(shownPath)) ? path : String(); // it may come yet
        } else if (shownPath != inspectedPath) {
            inspect(object);
        }
        for (Int32 i = 0; i < Int32(std::size(kMappings)); ++i) {
            const VolumeFile::Grid* chosen = gridOf(kMappings[i], values);
            const String name = chosen ? chosen->name : String();
            changed |= values.GetString(gridName + i) != name;
            values.SetString(gridName + i, name);
        }
        if (changed) object.SetDirty(dirty::dirtyData);
    }

    Int32 lastFrame = std::numeric_limits<Int32>::min();
    String knownPath;                // in the parameter
    std::set<std::string> warned;    // of these files
    String shownPath, inspectedPath; // of the present frame
    VolumeFile shownFile;

    struct Preview {
        String path;
        Int32 grid = 0, step = 0;
        Float unit = 0;
        friend Bool operator==(const Preview&, const Preview&) = default;
    };
    Preview previewed;
    std::shared_ptr<const VoxelGrid> preview;
    VolumeDisplay display;
};

} // namespace

std::shared_ptr<const VoxelGrid> getVoxels(BaseObject& volumeObject) {
    return volumeObject.GetNodeData<VolumeObject>()->voxels.get(volumeObject);
}

Bool RegisterVolumeObject() {
    return RegisterObjectPlugin(
        pluginId::VolumeObject, "Volume", pluginFlag::generator, []() -> NodeData* { return new VolumeObject; },
        "VolumeObject", AutoFree(LoadIcon("vdb.png")).get(), 0);
}
