#include "plugins/objects/scatterObject.h"

#include "catalogues/pluginIds.h"
#include "core/files/textFile.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/registrations.h"
#include "res/description/ScatterObject.h"

#include <algorithm>
#include <numbers>
#include <span>

using namespace scatterParam;

// ---- What the samples depend on

namespace {

// What the surface shows: the mesh that it is, or that its generators and deformers have made.
PolygonObject* findMesh(BaseObject* surface) {
    BaseObject* shown = surface;
    while (shown) {
        if (BaseObject* deformed = shown->GetDeformCache())
            shown = deformed;
        else if (BaseObject* made = shown->GetCache())
            shown = made;
        else
            break;
    }
    return shown && shown->IsInstanceOf(objectType::polygon) ? static_cast<PolygonObject*>(shown) : nullptr;
}

constexpr Int32 kMostEffectors = 100; // that have a strength

// One for each entry of the list, whose strength has the same place; null: it does nothing.
std::vector<BaseObject*> collectEffectors(const BaseObject& object) {
    std::vector<BaseObject*> found;
    const GeData* list = object.GetDataInstance()->GetDataPointer(effectors);
    const auto* entries = list ? list->GetCustomData<InExcludeData>() : nullptr;
    for (Int32 i = 0; entries && i < entries->GetObjectCount(); ++i) {
        BaseList2D* effector = entries->ObjectFromIndex(object.GetDocument(), i);
        const Bool counts = effector && effector->IsInstanceOf(objectType::Obaseeffector) && entries->GetFlags(i) &&
                            getPrmBool(effector, objectParam::enabled, true);
        found.push_back(counts ? static_cast<BaseObject*>(effector) : nullptr);
    }
    return found;
}

BaseObject* getSurface(const BaseObject& object) {
    return static_cast<BaseObject*>(getPrmLinkOfType(&object, surface, baseType::object));
}

} // namespace

std::vector<BaseObject*> ScatterObject::collectClones(const BaseObject& object) {
    std::vector<BaseObject*> found;
    for (BaseObject* child = object.GetDown(); child; child = child->GetNext())
        if (getPrmBool(child, objectParam::enabled, true)) found.push_back(child);
    return found;
}

std::vector<Matrix> ScatterObject::getPlaces() const {
    std::vector<Matrix> places;
    for (const Clone& clone : clones) places.insert(places.end(), clone.matrices.begin(), clone.matrices.end());
    return places;
}

ScatterObject::Inputs ScatterObject::readInputs(const BaseObject& object, const BaseObject* ground,
                                                const PolygonObject* mesh) const {
    Inputs inputs;
    const auto add = [&](const BaseList2D* node, Int64 changes) {
        inputs.nodes.push_back(node);
        inputs.counts.push_back(changes);
    };
    add(&object, object.GetDirty(dirty::dirtyData));
    for (const Int32 link : {densityShader, offsetShader, scaleShader, rotationShader})
        if (const BaseShader* shader = getShader(&object, link)) add(shader, countChanges(shader));
    for (const BaseObject* clone : collectClones(object)) add(clone, countChanges(clone));
    for (const BaseObject* effector : collectEffectors(object)) add(effector, countChanges(effector));
    if (ground) {
        add(ground, ground->GetDirty(dirty::dirtyAll));
        for (const BaseTag* tag = ground->GetFirstTag(); tag; tag = tag->GetNext())
            add(tag, tag->GetDirty(dirty::dirtyAll)); // weights, and the place of a texture
        inputs.place = ground->GetMg();
    }
    if (mesh) add(mesh, mesh->GetDirty(dirty::dirtyAll));
    const BaseDocument* document = object.GetDocument();
    if (document && getPrmInt(&object, type, 0) == scatterParam::particles)
        inputs.frame = document->GetTime().GetFrame(document->GetFps());
    return inputs;
}

// ---- Samples

namespace {

std::vector<ScatterSample> readClones(const BaseObject& ground, Int32 kinds) {
    std::vector<ScatterSample> samples;
    BaseTag* tag = ground.GetTag(tagType::ID_MOTAGDATA);
    GetMoDataMessage request;
    if (!tag || !tag->Message(nodeMessage::MSG_GET_MODATA, &request) || !request.data) return samples;
    const auto matrices = request.data->GetChannel<Matrix>(moChannel::moMatrix);
    for (Int32 i = 0; i < request.data->GetCount(); ++i)
        samples.push_back({ground.GetMg() * matrices[i], i % kinds, {}});
    if (request.callerOwns) MoData::Free(request.data);
    return samples;
}

// A group of particles, or what shows one.
const BaseList2D* findParticleGroup(const BaseObject* source) {
    const BaseObject* cache = source ? source->GetCache() : nullptr;
    if (cache && cache->GetType() == objectType::particleGeometry) source = cache;
    constexpr Int32 kGroup = 1001;
    return source && source->GetType() == objectType::particleGeometry ? getPrmLink(source, kGroup) : source;
}

// Particles are as large as their clones.
std::vector<ScatterSample> readParticles(const BaseObject& object, const BaseObject* source) {
    std::vector<ScatterSample> samples;
    const BaseList2D* group = findParticleGroup(source);
    const auto* system =
        static_cast<const ParticleSystem*>(object.GetDocument()->FindSceneHook(sceneHook::particleSystem));
    for (Int32 i = 0; system && group && i < system->GetCount(); ++i) {
        if (system->IsSkipped(i) || system->GetParticleGroup(i) != group) continue;
        Matrix place = system->GetMatrix(i);
        const Float size = system->GetSize(i), factor = size != 0 ? 1 / size : 0;
        for (Vector* axis : {&place.v1, &place.v2, &place.v3}) *axis *= factor;
        samples.push_back({place, 0, {}});
    }
    return samples;
}

// Each line has the twelve numbers of a matrix in a right-handed space, row by row.
std::vector<ScatterSample> readMatrixFile(const BaseObject& object, Int32 kinds) {
    constexpr std::size_t kNumbers = 12;
    std::vector<ScatterSample> samples;
    const String name = getPrmFilename(&object, file, {}).GetString();
    if (name.IsEmpty()) return samples;
    String text;
    const String path = resolveTexturePath(object.GetDocument(), name, {}, true);
    if (!readTextFile(Filename(path), text)) {
        warn(&object, "Can't read csv file: " + name);
        return samples;
    }
    const Float unit = getPrmFloat(&object, fileScale, 1);
    for (const String& line : splitString(text, "\n")) {
        const std::vector<String> values = splitString(line, ",");
        if (values.size() < kNumbers) continue;
        std::array<Float, kNumbers> m;
        for (std::size_t i = 0; i < kNumbers; ++i) m[i] = values[i].ToFloat();
        ScatterSample sample;
        sample.place.off = Vector(m[3], m[7], -m[11]) * unit;
        sample.place.v1 = {m[0], m[4], -m[8]};
        sample.place.v2 = {m[1], m[5], -m[9]};
        sample.place.v3 = {-m[2], -m[6], m[10]};
        sample.clone = Int32(samples.size() % std::size_t(kinds));
        samples.push_back(sample);
    }
    return samples;
}

} // namespace

std::vector<ScatterSample> ScatterObject::makeSamples(BaseObject& object, BaseObject* ground, PolygonObject* mesh,
                                                      Int32 kinds) {
    const Int32 kind = getPrmInt(&object, type, 0);
    if (kind == matrixFile) return readMatrixFile(object, kinds);
    if (kind == scatterParam::particles) return readParticles(object, ground);
    if (kind == vertices && ground && ground->GetType() == objectType::matrixObject) return readClones(*ground, kinds);
    if (!mesh || mesh->GetPolygonCount() == 0) return {};
    ScatterSurface place(object, *ground, *mesh, kinds);
    switch (kind) {
    case vertices:
        return place.fillVertices();
    case polygons:
        return place.fillPolygons();
    case poissonDisk:
        return place.fillPoisson();
    default:
        return {};
    }
}

// They may move the samples and give them colours.
void ScatterObject::runEffectors(BaseObject& object, std::vector<ScatterSample>& samples) {
    sampleColors.clear();
    const std::vector<BaseObject*> list = collectEffectors(object);
    BaseTag* tag = object.GetTag(tagType::ID_MOTAGDATA);
    GetMoDataMessage request;
    if (!tag || !tag->Message(nodeMessage::MSG_GET_MODATA, &request) || !request.data) return;
    MoData& data = *request.data;
    const auto count = Int32(samples.size());
    const Bool hasEffectors = std::ranges::any_of(list, [](const BaseObject* effector) { return effector != nullptr; });
    constexpr struct {
        Int32 id, type;
        const char* name;
        Int32 flags = 0;
    } kChannels[] = {{moChannel::moMatrix, dataType::typeMatrix, "Matrix"},
                     {moChannel::moColor, dataType::typeVector, "Color"},
                     {moChannel::moSize, dataType::typeVector, "Size"},
                     {moChannel::moUVW, dataType::typeVector, "UVW"},
                     {moChannel::moFlags, dataType::typeInt32, "Flags", 1},
                     {moChannel::moWeight, dataType::typeFloat, "Weight"},
                     {moChannel::moClone, dataType::typeFloat, "Clone"},
                     {moChannel::moTime, dataType::typeFloat, "Time"},
                     {moChannel::moLastMatrix, dataType::typeMatrix, "Last matrix"},
                     {moChannel::moStartMatrix, dataType::typeMatrix, "Start matrix"},
                     {moChannel::moAltIndex, dataType::typeInt32, "Alt index"},
                     {moChannel::moFalloffWeight, dataType::typeFloat, "Falloff weight"}};
    constexpr Int32 kWritten = 5; // the others are for effectors, and a million clones need much memory for them
    for (const auto& channel : std::span(kChannels).first(hasEffectors ? std::size(kChannels) : kWritten))
        data.AddArray(channel.id, channel.type, channel.name, channel.flags);
    data.SetCount(count);
    auto matrices = data.GetChannel<Matrix>(moChannel::moMatrix);
    auto colors = data.GetChannel<Vector>(moChannel::moColor), uvws = data.GetChannel<Vector>(moChannel::moUVW);
    auto flags = data.GetChannel<Int32>(moChannel::moFlags);
    for (Int32 i = 0; i < count; ++i) {
        const ScatterSample& sample = samples[std::size_t(i)];
        matrices[i] = sample.place;
        uvws[i] = sample.uvw;
        colors[i] = {};
        flags[i] = cloneFlag::cloneWritten;
    }
    const AutoFree<BaseObject> standIn(BaseObject::Alloc(objectType::null));
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (!list[i]) continue;
        ExecuteEffectorMessage message{standIn.get(), &data, getPrmFloat(&object, firstStrength + Int32(i), 1)};
        list[i]->Message(nodeMessage::MSG_EXECUTE_EFFECTOR, &message);
    }
    if (hasEffectors) {
        matrices = data.GetChannel<Matrix>(moChannel::moMatrix);
        colors = data.GetChannel<Vector>(moChannel::moColor);
        for (Int32 i = 0; i < count; ++i) {
            samples[std::size_t(i)].place = matrices[i];
            sampleColors.push_back(colors[i]);
        }
    }
    if (request.callerOwns) MoData::Free(request.data);
}

void ScatterObject::makeClones(BaseObject& object, BaseObject* ground, PolygonObject* mesh) {
    const auto kinds = std::max<std::size_t>(collectClones(object).size(), 1);
    std::vector<ScatterSample> samples = makeSamples(object, ground, mesh, Int32(kinds));
    runEffectors(object, samples);
    clones.assign(kinds, {});
    std::vector<std::size_t> counts(kinds);
    for (const ScatterSample& sample : samples) ++counts[std::size_t(sample.clone)];
    for (std::size_t i = 0; i < kinds; ++i) {
        clones[i].matrices.reserve(counts[i]);
        clones[i].sampleIds.reserve(counts[i]);
    }
    for (std::size_t i = 0; i < samples.size(); ++i) {
        Clone& clone = clones[std::size_t(samples[i].clone)];
        clone.matrices.push_back(samples[i].place);
        clone.sampleIds.push_back(Int32(i));
    }
}

Bool ScatterObject::generateSamples(BaseObject& object) {
    if (!getPrmBool(&object, objectParam::enabled, true)) {
        clones.clear();
        made = {};
        return false;
    }
    BaseObject* ground = getPrmInt(&object, type, 0) == matrixFile ? nullptr : getSurface(object);
    PolygonObject* mesh = findMesh(ground);
    Inputs inputs = readInputs(object, ground, mesh);
    if (inputs == made && !std::exchange(fileWanted, false)) return !clones.empty();

    if (ground && !mesh) warn(&object, "Nothing can be scattered over \"" + ground->GetName() + "\": it is no mesh");
    try {
        makeClones(object, ground, mesh);
    } catch (const std::bad_alloc&) {
        clones = {};
        warn(&object, "There is no memory for so many clones");
    }
    made = std::move(inputs);
    ++generation;
    return !clones.empty();
}

// ---- In the scene

ScatterObject::ScatterObject() : SceneObject({{helpButton, kHelp, kLarge}, {editorButton, kNodeEditor, kLarge}}, 0) {}

Bool ScatterObject::Init(BaseList2D* node) {
    auto* object = static_cast<BaseObject*>(node);
    if (!object || !object->GetDataInstance()) return false;
    if (!object->GetTag(tagType::ID_MOTAGDATA)) object->MakeTag(tagType::ID_MOTAGDATA);
    for (Int32 i = 0; i < kMostEffectors; ++i) object->GetDataInstance()->SetFloat(firstStrength + i, 1);
    return true;
}

Bool ScatterObject::AddToExecution(BaseObject* object, PriorityList* list) {
    constexpr Int32 kGenerators = 5000;
    list->Add(object, kGenerators);
    return true;
}

// Other objects move and change without this one knowing: the samples are asked each time.
BaseObject* ScatterObject::GetVirtualObjects(BaseObject* object, HierarchyHelp* help) {
    const UInt64 before = generation;
    if (!generateSamples(*object) || getPrmInt(object, display, 1) != makeInstances) return nullptr;
    const Matrix toObject = object->GetMg().GetInverse(); // the clones stay where they are when the object moves
    if (BaseObject* cache = object->GetCache(help); cache && generation == before) {
        cache->SetMl(toObject);
        return cache;
    }
    AutoFree<BaseObject> root(BaseObject::Alloc(objectType::null));
    if (!root) return nullptr;
    root->SetMl(toObject);
    const std::vector<BaseObject*> sources = collectClones(*object);
    for (std::size_t i = 0; i < clones.size(); ++i)
        for (const Matrix& place : clones[i].matrices) {
            BaseObject* instance = BaseObject::Alloc(objectType::instance);
            if (!instance) continue;
            if (i < sources.size()) instance->GetDataInstance()->SetLink(instanceParam::reference, sources[i]);
            instance->SetMl(place);
            instance->InsertUnderLast(root.get());
        }
    root->Message(nodeMessage::MSG_UPDATE);
    return root.release();
}

// ---- In the view

static Vector getDisplaySize(const std::vector<BaseObject*>& sources, std::size_t clone) {
    if (clone >= sources.size()) return {0, 20, 0};
    Vector size = sources[clone]->GetRad();
    for (const BaseObject* child = sources[clone]->GetDown(); child; child = child->GetNext()) {
        const Vector inner = child->GetRad();
        size = {std::max(size.x, inner.x), std::max(size.y, inner.y), std::max(size.z, inner.z)};
    }
    return size;
}

Int32 ScatterObject::Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp*) {
    if (pass != objectPass::objectPass || !getPrmBool(object, objectParam::enabled, true)) return drawResult::skip;
    const Int32 shown = getPrmInt(object, display, 1);
    const Float share = getPrmFloat(object, displayShare, 1);
    if (shown == makeInstances) return drawResult::done;
    view->SetMatrix_Matrix(object, Matrix());
    const std::vector<BaseObject*> sources = collectClones(*object);
    for (std::size_t i = 0; i < clones.size(); ++i) {
        constexpr std::size_t kColors = 8;
        const Vector size = getDisplaySize(sources, i);
        const Vector color = getPrmVector(object, firstColor + Int32(i % kColors), Vector(0.5));
        std::vector<Float32> points;
        Float part = 0;
        for (std::size_t k = 0; k < clones[i].matrices.size(); ++k) {
            part += share;
            if (part < 1) continue;
            part = share >= 1 ? 0 : part - 1;
            const Matrix& place = clones[i].matrices[k];
            const auto id = std::size_t(clones[i].sampleIds[k]);
            const Vector pen = id < sampleColors.size() ? sampleColors[id] : color;
            view->SetPen(pen);
            if (shown == showLines)
                view->DrawLine(place.off, place.off + place.v2 * size.y);
            else if (shown == showCircles)
                view->DrawCircle(place * MatrixRotX(std::numbers::pi / 2) * MatrixScale({size.x, size.z, size.y}));
            else if (shown == showBoxes)
                view->DrawBox(place * MatrixMove({0, size.y, 0}) * MatrixScale(size), 1, pen, true);
            else
                points.insert(points.end(), {Float32(place.off.x), Float32(place.off.y), Float32(place.off.z)});
        }
        view->SetPen(color);
        if (!points.empty()) view->DrawPointArray(Int32(points.size() / 3), points.data());
    }
    return drawResult::done;
}

// ---- In the attribute view

Bool ScatterObject::press(BaseObject& object, Int32 button) {
    if (button != reloadButton) return SceneObject::press(object, button);
    fileWanted = true;
    object.SetDirty(dirty::dirtyData);
    EventAdd();
    return true;
}

Bool ScatterObject::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!node || !description || !description->LoadDescription(node->GetType())) return false;
    const auto& object = *static_cast<const BaseObject*>(node);
    const DescID* singleId = description->GetSingleDescID();
    DynamicGui gui(description, singleId);
    pictures.describe(description);

    const Int32 kind = getPrmInt(node, type, 0);
    const BaseObject* ground = getSurface(object);
    const Bool isFile = kind == matrixFile,
               isFixed = !isFile && ground && ground->GetType() == objectType::matrixObject;
    const auto hide = [&](Int32 id, Bool hidden) { hideDescElement(description, singleId, id, hidden); };
    hide(surface, isFile);
    hide(fileGroup, !isFile);
    for (const Int32 group : {pointGroup, surfaceGroup, shapeGroup, shaderGroup}) hide(group, isFile || isFixed);
    hide(count, kind == vertices);
    for (const Int32 id : {randomSource, leastDistance}) hide(id, kind != polygons);
    for (const Int32 id : {poissonRadius, poissonCount}) hide(id, kind != poissonDisk);

    BaseContainer types;
    constexpr const char* kTypes[] = {"Vertex", "Surface", "Poisson(WIP)", "Use Csv File"};
    for (Int32 i = 0; i < Int32(std::size(kTypes)); ++i) types.SetString(i, kTypes[i]);
    gui.addCycle(type, typeGroup, "Type", types, true);
    const GeData* list = node->GetDataInstance()->GetDataPointer(effectors);
    const auto* entries = list ? list->GetCustomData<InExcludeData>() : nullptr;
    for (Int32 i = 0; entries && i < entries->GetObjectCount(); ++i)
        if (const BaseList2D* effector = entries->ObjectFromIndex(node->GetDocument(), i))
            gui.addReal(firstStrength + i, strengthGroup, effector->GetName(), 0, 1, 0.001);
    flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
    return SceneObject::GetDDescription(node, description, flags);
}

Bool RegisterScatterObject() {
    return RegisterObjectPlugin(
        pluginId::ScatterObject, "Lumora Scatter", pluginFlag::generator,
        []() -> NodeData* { return new ScatterObject; }, "ScatterObject", AutoFree(LoadIcon("sctrObj.tif")).get(), 0);
}
