#include "plugins/objects/volumeObject.h"

#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/messages.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderTree.h"
#include "core/registrations.h"
#include "lumora.h"
#include "plugins/objects/sceneObject.h"
#include "res/description/VolumeObject.h"

#include <algorithm>
#include <limits>

using namespace volumeObjectParam;

// ---- Files

namespace {

// The path with another number in place of its last one.
String renumber(const BaseObject& object, const String& path, Int32 number) {
    Int32 position = 0;
    const String run = getTrailingDigits(path, position);
    if (position == 0) return path;
    String text = String::IntToString(number);
    constexpr Int32 kMostDigits = 8;
    for (Int32 i = Int32(text.GetLength()); i < std::min(getPrmInt(&object, digits, 0), kMostDigits); ++i) text = "0" + text;
    return path.SubStr(0, position) + text + path.SubStr(position + Int32(run.GetLength()));
}

String findFile(const BaseObject& object, const String& path) {
    return GeFExist(Filename(path)) ? path : resolveTexturePath(object.GetDocument(), Filename(path), {}, true);
}

} // namespace

String getVolumeFile(const BaseObject& object, Int32 frame) {
    const String path = getPrmFilename(&object, file, {}).GetString();
    const Int32 first = getPrmInt(&object, firstFile, 0), last = getPrmInt(&object, lastFile, 0);
    if (path.IsEmpty() || first == last) return path.IsEmpty() ? path : findFile(object, path);
    const Int32 count = std::abs(last - first) + 1, step = last > first ? 1 : -1;
    const Int32 place = frame - getPrmInt(&object, frameOffset, 0);
    const Int32 shown = getPrmBool(&object, loops, false) ? (place % count + count) % count : std::clamp(place, 0, count - 1);
    return findFile(object, renumber(object, path, first + step * shown));
}

// ---- The medium

void createDefaultMedium(BaseList2D& object, Bool withEmission) {
    enum { absorption = 2320, scattering = 2324, emission = 2327, emissionRamp = 2328 }; // of the medium
    enum { emissionPower = 2171, ramp = 1131, rampInterpolation = 1139 };
    BaseShader* fog = addShaderToLink(&object, medium, shaderType::VolumeMedium);
    if (!fog) return;
    addRgbSpectrumToLink(fog, absorption, Vector(0.2));
    addRgbSpectrumToLink(fog, scattering, Vector(0.5));
    for (Int32 i = 0; i < 3; ++i) setPrmFloat(&object, absorptionScale + i, 1);
    if (!withEmission) return;
    if (BaseShader* fire = addShaderToLink(fog, emission, shaderType::TextureEmission)) setPrmInt(fire, emissionPower, 1);
    BaseShader* colors = addShaderToLink(fog, emissionRamp, shaderType::VolumeGradient);
    if (!colors) return;
    Gradient gradient;
    gradient.FlushKnots();
    gradient.InsertKnot({.color = Vector(1, 0, 0), .position = 0});
    gradient.InsertKnot({.color = Vector(1, 1, 0), .position = 1});
    colors->GetDataInstance()->SetCustomData(ramp, gradient);
    setPrmInt(colors, rampInterpolation, 35);
}

// ---- The object

namespace {

// The cycles of grids: which of them fills which channel of the engine.
struct Mapping {
    Int32 code, missing;
    const char* label;
};
constexpr Mapping kMappings[] = {
    {absorptionGrid, 1, "Absorption mapping"},   {absorptionGrid + 1, 1, "Scatter mapping"},
    {absorptionGrid + 2, 5, "Emission mapping"}, {velocityGrid, 6, "Vel.x mapping"},
    {velocityGrid + 1, 7, "Vel.y mapping"},      {velocityGrid + 2, 8, "Vel.z mapping"},
};

// Known names have codes of their own, so that a choice holds for another file too.
Int32 codeOf(const String& name, Int32 index) {
    constexpr const char* kNames[] = {"density", "fuel", "heat", "burn", "temperature", "vel.x", "vel.y", "vel.z"};
    constexpr Int32 kOthers = 10;
    const auto found = std::ranges::find(kNames, name.ToLower().ToUtf8());
    return found == std::end(kNames) ? kOthers + index : Int32(found - std::begin(kNames)) + 1;
}

class VolumeObject : public SceneObject {
public:
    VolumeObject() : SceneObject({{helpButton, kHelp, kLarge}, {editorButton, kNodeEditor, kLarge}}, size) {}

    Bool Init(BaseList2D* node) override {
        if (!node || !node->GetDataInstance()) return false;
        node->GetDataInstance()->SetInt32(kind, generator);
        for (const Mapping& mapping : kMappings) node->GetDataInstance()->SetInt32(mapping.code, mapping.missing);
        return true;
    }

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (node && data && type == nodeMessage::collectAssets) collectAssets(*static_cast<BaseObject*>(node), *static_cast<AssetData*>(data));
        return SceneObject::Message(node, type, data);
    }

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (!node || !description || !description->LoadDescription(node->GetType())) return false;
        const DescID* singleId = description->GetSingleDescID();
        DynamicGui gui(description, singleId);
        pictures.describe(description);
        BaseContainer kinds, grids;
        kinds.SetString(generator, "Generator");
        kinds.SetString(vdbFile, "VDB loader");
        kinds.SetString(distanceField, "SDF");
        gui.addCycle(kind, typeGroup, "Type", kinds, false);
        for (std::size_t i = 0; i < names.size(); ++i) grids.SetString(codeOf(names[i], Int32(i)), names[i]);
        for (const Mapping& mapping : kMappings) gui.addCycle(mapping.code, fileGroup, mapping.label, grids, true);
        const Int32 shown = getPrmInt(node, kind, generator);
        hideDescElement(description, singleId, generatorGroup, shown == vdbFile);
        hideDescElement(description, singleId, fileGroup, shown == generator);
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return true;
    }

    // Never makes host objects. What changes with the time alone marks the object as changed.
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        const BaseDocument* document = object->GetDocument();
        const Int32 frame = document ? document->GetTime().GetFrame(document->GetFps()) : 0;
        if (getPrmInt(object, kind, generator) != generator)
            followFile(*object, frame);
        else if (frame != lastFrame && movesByItself(*object))
            object->SetDirty(dirty::dirtyData);
        lastFrame = frame;
        return nullptr;
    }

    Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp* help) override {
        if (!getPrmBool(object, objectParam::enabled, true)) return drawResult::skip;
        if (pass == objectPass::handlePass) drawHandles(*object, *view);
        if (pass != objectPass::objectPass || getPrmInt(object, kind, generator) == vdbFile) return drawResult::done;
        const Vector pen(0.3, 0.7, 1);
        view->SetPen(pen);
        view->SetMatrix_Matrix(object, help->GetMg());
        view->DrawBox(MatrixScale(getPrmVector(object, size, Vector(1)) * 0.5), 1, pen, true);
        return drawResult::done;
    }

protected:
    Bool press(BaseObject& object, Int32 button) override {
        switch (button) {
        case resetButton:
            object.SetParameter(densityShader, BaseLink());
            object.SetParameter(size, Vector(200, 100, 100));
            object.SetParameter(voxelSize, 5.0);
            object.SetParameter(refinement, 1.0);
            break;
        case mediumButton:
        case fireButton:
            createDefaultMedium(object, button == fireButton);
            break;
        case sequenceButton:
            findSequence(object);
            break;
        case helpButton:
            SpecialEventAdd(privateMessage::helpById, UInt64(objectType::VolumeObject));
            break;
        case editorButton:
            SpecialEventAdd(privateMessage::showGraph, UInt64(reinterpret_cast<std::uintptr_t>(&object)));
            break;
        default:
            break;
        }
        EventAdd();
        return true;
    }

private:
    static void findSequence(BaseObject& object) {
        Int32 first = std::numeric_limits<Int32>::max(), last = std::numeric_limits<Int32>::min(), width = 0;
        getSequenceRange(Filename(findFile(object, getPrmFilename(&object, file, {}).GetString())), first, last, width);
        if (first > last) return;
        setPrmInt(&object, digits, width);
        setPrmInt(&object, firstFile, first);
        setPrmInt(&object, lastFile, last);
    }

    static void collectAssets(const BaseObject& object, AssetData& assets) {
        const Filename path = getPrmFilename(&object, file, {});
        const Int32 first = getPrmInt(&object, firstFile, 0), last = getPrmInt(&object, lastFile, 0);
        if (path.IsEmpty()) return;
        if (first == last) return assets.Add(makeAbsolutePath(object.GetDocument(), path), nullptr);
        for (Int32 number = std::min(first, last); number <= std::max(first, last); ++number)
            if (const String found = findFile(object, renumber(object, path.GetString(), number)); GeFExist(Filename(found)))
                assets.Add(Filename(found), nullptr);
    }

    static Bool movesByItself(BaseObject& object) {
        for (const BaseObject* child = object.GetDown(); child; child = child->GetNext())
            if (child->GetType() == objectType::emitter || child->GetType() == objectType::xParticles) return true;
        constexpr Int32 kNoiseSpeed = 1005;
        std::vector<BaseList2D*> shaders;
        collectShaderTree(shaders, &object, true);
        return std::ranges::any_of(shaders, [](const BaseList2D* shader) {
            return shader->GetType() == shaderType::noiseShader && getPrmFloat(shader, kNoiseSpeed, 0) != 0;
        });
    }

    // The files of a sequence have the same grids: only another name is looked into.
    void followFile(BaseObject& object, Int32 frame) {
        const String path = getPrmFilename(&object, file, {}).GetString(), present = getVolumeFile(object, frame);
        BaseContainer& values = *object.GetDataInstance();
        Bool changed = present != shownFile;
        if (changed && path != knownPath) {
            values.SetString(report, readGrids(present));
            knownPath = path;
        }
        shownFile = present;
        for (Int32 i = 0; i < Int32(std::size(kMappings)); ++i) {
            const Int32 code = values.GetInt32(kMappings[i].code, kMappings[i].missing);
            String chosen;
            for (std::size_t k = names.size(); k-- > 0;)
                if (codeOf(names[k], Int32(k)) == code) chosen = names[k];
            changed |= values.GetString(gridName + i) != chosen;
            values.SetString(gridName + i, chosen);
        }
        if (changed) object.SetDirty(dirty::dirtyData);
    }

    String readGrids(const String& path) {
        names.clear();
        String text = "VDB:" + path + "\n";
        if (!GeFExist(Filename(path))) return text + "Not found!";
        const Lumora::VdbInfo info(path.ToUtf8().c_str());
        text += "Number of grids loaded: " + String::IntToString(Int32(info.gridCount())) + "\n";
        for (std::uint32_t i = 0; i < info.gridCount(); ++i) {
            const Lumora::VdbGridInfo& grid = info.grid(i);
            const Lumora::Int3 cells = grid.resolution();
            names.emplace_back(grid.name());
            text += "Grid:" + String::IntToString(Int32(i)) + "  Name:" + grid.name() + "  Resolution:" +
                    String::IntToString(cells.x) + "*" + String::IntToString(cells.y) + "*" +
                    String::IntToString(cells.z) + "  Type:" + grid.type() + "\n";
        }
        return text;
    }

    Int32 lastFrame = std::numeric_limits<Int32>::min();
    String knownPath, shownFile;
    std::vector<String> names; // of the file's grids
};

} // namespace

Bool RegisterVolumeObject() {
    return RegisterObjectPlugin(
        objectType::VolumeObject, "Volume", pluginFlag::generator, []() -> NodeData* { return new VolumeObject; },
        "VolumeObject", AutoFree(LoadIcon("vdb.png")).get(), 0);
}
