#include "plugins/objects/scatterObject.h"

#include "catalogues/pluginIds.h"
#include "core/files/nodeFiles.h"
#include "core/files/textFile.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/registrations.h"
#include "materials/toEngine/shaderBaking.h"
#include "plugins/textures/enginePicture.h"
#include "res/description/ScatterObject.h"

#include <algorithm>
#include <numbers>

using namespace scatterParam;

// ---- What the samples depend on

namespace {

// What the surface shows: the mesh that it is, that its generators and deformers have made, or of which it is a copy.
PolygonObject* findMesh(BaseObject* surface) {
    BaseObject* shown = surface;
    for (Int32 copies = 0; shown;) {
        constexpr Int32 kMostCopies = 100; // some may lead back to themselves
        if (BaseObject* deformed = shown->GetDeformCache())
            shown = deformed;
        else if (BaseObject* made = shown->GetCache())
            shown = made;
        else if (shown->GetType() == objectType::instance && copies++ < kMostCopies)
            shown = static_cast<BaseObject*>(getPrmLinkOfType(shown, instanceParam::reference, baseType::object));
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

Bool hasEffectors(const std::vector<BaseObject*>& list) {
    return std::ranges::any_of(list, [](const BaseObject* effector) { return effector != nullptr; });
}

BaseObject* getSurface(const BaseObject& object) {
    return static_cast<BaseObject*>(getPrmLinkOfType(&object, surface, baseType::object));
}

// Of a matrix object, in its space.
std::vector<Matrix> readClones(const BaseObject& ground) {
    BaseTag* tag = ground.GetTag(tagType::ID_MOTAGDATA);
    GetMoDataMessage request;
    if (!tag || !tag->Message(nodeMessage::MSG_GET_MODATA, &request) || !request.data) return {};
    const AutoFree<MoData> owned(request.callerOwns ? request.data : nullptr);
    const auto matrices = request.data->GetChannel<Matrix>(moChannel::moMatrix);
    std::vector<Matrix> clones;
    for (Int32 i = 0; i < request.data->GetCount(); ++i) clones.push_back(matrices[i]);
    return clones;
}

} // namespace

std::vector<BaseObject*> ScatterObject::collectClones(const BaseObject& object) {
    std::vector<BaseObject*> found;
    for (BaseObject* child = object.GetDown(); child; child = child->GetNext())
        if (getPrmBool(child, objectParam::enabled, true)) found.push_back(child);
    return found;
}

std::size_t ScatterObject::countClones() const {
    std::size_t count = 0;
    for (const ClonePlaces& kind : clones) count += kind.matrices.size();
    return count;
}

std::vector<ClonePlace> ScatterObject::getPlaces() const {
    std::vector<ClonePlace> places;
    for (const ClonePlaces& clone : clones) places.insert(places.end(), clone.matrices.begin(), clone.matrices.end());
    return places;
}

ScatterObject::Inputs ScatterObject::readInputs(const BaseObject& object, const BaseObject* ground,
                                                const PolygonObject* mesh) const {
    Inputs inputs;
    const BaseDocument* document = object.GetDocument();
    const Int32 frame = document ? document->GetTime().GetFrame(document->GetFps()) : 0;
    const auto add = [&](const BaseList2D* node, Int64 changes) {
        inputs.nodes.push_back(node);
        inputs.counts.push_back(changes);
    };
    add(&object, object.GetDirty(dirty::dirtyData));
    for (const Int32 link : {densityShader, offsetShader, scaleShader, rotationShader})
        if (BaseShader* shader = getShader(&object, link)) {
            add(shader, countChanges(shader));
            if (changesWithTime(shader)) inputs.frame = frame;
            inputs.hasPatterns = EnginePicture::canDraw();
        }
    for (const BaseObject* clone : collectClones(object)) add(clone, countChanges(clone));
    for (const BaseObject* effector : collectEffectors(object)) add(effector, countChanges(effector));
    for (const BaseObject* each : {ground, static_cast<const BaseObject*>(mesh)}) {
        if (!each) continue;
        add(each, each->GetDirty(dirty::dirtyAll));
        for (const BaseTag* tag = each->GetFirstTag(); tag; tag = tag->GetNext())
            add(tag, tag->GetDirty(dirty::dirtyAll)); // weights, and the place of a texture
    }
    if (ground) inputs.place = ground->GetMg();
    if (ground && ground->GetType() == objectType::matrixObject) { // effectors move its clones without a change of it
        ChangeSum sum;
        for (const Matrix& clone : readClones(*ground))
            for (const Vector& each : {clone.off, clone.v1, clone.v2, clone.v3}) sum.add(each);
        add(ground, Int64(UInt64(sum)));
    }
    if (getPrmInt(&object, type, 0) == matrixFile)
        inputs.hasFile = GeFExist(resolveTexturePath(document, getPrmFilename(&object, file, {}), {}, true));
    if (getPrmInt(&object, type, 0) == scatterParam::particles) inputs.frame = frame;
    return inputs;
}

// ---- Samples

namespace {

// A group of particles, or what shows one.
const BaseList2D* findParticleGroup(const BaseObject* source) {
    const BaseObject* cache = source ? source->GetCache() : nullptr;
    if (cache && cache->GetType() == objectType::particleGeometry) source = cache;
    constexpr Int32 kGroup = 1001;
    return source && source->GetType() == objectType::particleGeometry ? getPrmLink(source, kGroup) : source;
}

// Particles are as large as their clones.
void readParticles(const BaseObject& object, const BaseObject* source, ScatteredClones& clones) {
    const BaseList2D* group = findParticleGroup(source);
    const auto* system =
        static_cast<const ParticleSystem*>(object.GetDocument()->FindSceneHook(sceneHook::particleSystem));
    for (Int32 i = 0; system && group && i < system->GetCount(); ++i) {
        if (system->IsSkipped(i) || system->GetParticleGroup(i) != group) continue;
        Matrix place = system->GetMatrix(i);
        const Float size = system->GetSize(i), factor = size != 0 ? 1 / size : 0;
        for (Vector* axis : {&place.v1, &place.v2, &place.v3}) *axis *= factor;
        clones.add({place, 0, {}});
    }
}

// Each line has the twelve numbers of a matrix in a right-handed space, row by row.
void readMatrixFile(const BaseObject& object, Int32 kinds, ScatteredClones& clones, ScatterWork& work) {
    constexpr std::size_t kNumbers = 12;
    const String name = getPrmFilename(&object, file, {}).GetString();
    if (name.IsEmpty()) return;
    String text;
    const String path = resolveTexturePath(object.GetDocument(), name, {}, true);
    if (!readTextFile(Filename(path), text, kLargestList)) return warn(&object, "Can't read csv file: " + name);
    const Float unit = getPrmFloat(&object, fileScale, 1);
    for (Int32 begin = 0, end = 0; begin < text.GetLength(); begin = end + 1) {
        work.goOn(begin, text.GetLength());
        end = text.FindFirst("\n", begin);
        if (end < 0) end = text.GetLength();
        const std::vector<String> values = splitString(text.SubStr(begin, end - begin), ",");
        if (values.size() < kNumbers) continue;
        std::array<Float, kNumbers> m;
        for (std::size_t i = 0; i < kNumbers; ++i) m[i] = values[i].ToFloat();
        Matrix place;
        place.off = Vector(m[3], m[7], -m[11]) * unit;
        place.v1 = {m[0], m[4], -m[8]};
        place.v2 = {m[1], m[5], -m[9]};
        place.v3 = {-m[2], -m[6], m[10]};
        clones.add({place, clones.count % kinds, {}});
    }
    if (clones.count == 0) warn(&object, "No line holds the twelve numbers of a clone: " + name);
}

void fillSurface(BaseObject& object, BaseObject& ground, PolygonObject& mesh, Int32 kinds, ScatteredClones& clones,
                 ScatterWork& work) {
    ScatterSurface place(object, ground, mesh, kinds, work);
    switch (getPrmInt(&object, type, 0)) {
    case vertices:
        return place.fillVertices(clones);
    case polygons:
        return place.fillPolygons(clones);
    case poissonDisk:
        return place.fillPoisson(clones);
    default:
        return;
    }
}

void scatter(BaseObject& object, BaseObject* ground, PolygonObject* mesh, Int32 kinds, ScatteredClones& clones,
             ScatterWork& work) {
    const Int32 kind = getPrmInt(&object, type, 0);
    if (kind == matrixFile)
        readMatrixFile(object, kinds, clones, work);
    else if (kind == scatterParam::particles)
        readParticles(object, ground, clones);
    else if (kind == vertices && ground && ground->GetType() == objectType::matrixObject)
        for (const Matrix& clone : readClones(*ground)) clones.add({ground->GetMg() * clone, clones.count % kinds, {}});
    else if (mesh && mesh->GetPolygonCount() > 0)
        fillSurface(object, *ground, *mesh, kinds, clones, work);
}

} // namespace

// They may move the clones and give them colours. Without effectors nobody reads the data, which would take more memory
// than the clones.
void ScatterObject::runEffectors(BaseObject& object, const std::vector<BaseObject*>& list,
                                 const ScatteredClones& made) {
    BaseTag* tag = object.GetTag(tagType::ID_MOTAGDATA);
    GetMoDataMessage request;
    if (!tag || !tag->Message(nodeMessage::MSG_GET_MODATA, &request) || !request.data) return;
    const AutoFree<MoData> owned(request.callerOwns ? request.data : nullptr);
    MoData& data = *request.data;
    data.SetCount(0); // nothing of the last run stays
    if (!hasEffectors(list)) return;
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
    for (const auto& channel : kChannels) data.AddArray(channel.id, channel.type, channel.name, channel.flags);
    data.SetCount(made.count);
    auto matrices = data.GetChannel<Matrix>(moChannel::moMatrix);
    auto uvws = data.GetChannel<Vector>(moChannel::moUVW);
    auto flags = data.GetChannel<Int32>(moChannel::moFlags);
    for (const ClonePlaces& kind : clones)
        for (std::size_t i = 0; i < kind.matrices.size(); ++i) matrices[kind.sampleIds[i]] = kind.matrices[i];
    for (Int32 i = 0; i < made.count; ++i) {
        uvws[i] = made.uvws[std::size_t(i)];
        flags[i] = cloneFlag::cloneWritten;
    }
    const AutoFree<BaseObject> standIn(BaseObject::Alloc(objectType::null));
    for (std::size_t i = 0; i < list.size(); ++i) {
        if (!list[i]) continue;
        ExecuteEffectorMessage message{standIn.get(), &data, getPrmFloat(&object, firstStrength + Int32(i), 1)};
        list[i]->Message(nodeMessage::MSG_EXECUTE_EFFECTOR, &message);
    }
    matrices = data.GetChannel<Matrix>(moChannel::moMatrix);
    for (ClonePlaces& kind : clones)
        for (std::size_t i = 0; i < kind.matrices.size(); ++i) kind.matrices[i] = matrices[kind.sampleIds[i]];
    const auto colors = data.GetChannel<Vector>(moChannel::moColor);
    for (Int32 i = 0; i < made.count; ++i) sampleColors.push_back(colors[i]);
}

void ScatterObject::makeClones(BaseObject& object, BaseObject* ground, PolygonObject* mesh, ScatterWork& work) {
    clones = {}; // makes room
    sampleColors = {};
    const std::vector<BaseObject*> effectors = collectEffectors(object);
    const auto kinds = std::max(Int32(collectClones(object).size()), 1);
    ScatteredClones made(kinds, hasEffectors(effectors));
    scatter(object, ground, mesh, kinds, made, work);
    clones = std::move(made.places);
    runEffectors(object, effectors, made);
}

Bool ScatterObject::generateSamples(BaseObject& object, BaseThread* thread) {
    if (!getPrmBool(&object, objectParam::enabled, true)) {
        clones.clear();
        made = {};
        return false;
    }
    BaseObject* ground = getPrmInt(&object, type, 0) == matrixFile ? nullptr : getSurface(object);
    PolygonObject* mesh = findMesh(ground);
    Inputs inputs = readInputs(object, ground, mesh);
    if (inputs == made && !std::exchange(fileWanted, false)) return !clones.empty();

    const BaseList2D* group =
        getPrmInt(&object, type, 0) == scatterParam::particles ? findParticleGroup(ground) : nullptr;
    const Bool isCloud = ground && (ground->GetType() == objectType::matrixObject ||
                                    (group && group->GetType() == objectType::particleGroup));
    if (ground && !mesh && !isCloud)
        warn(&object, "Nothing can be scattered over \"" + ground->GetName() + "\": it is no mesh");
    try {
        ScatterWork work(object, thread);
        makeClones(object, ground, mesh, work);
    } catch (const ScatterWork::Stopped&) {
        made = {}; // the next evaluation begins anew
        ++generation;
        return false;
    } catch (const std::bad_alloc&) {
        clones = {};
        sampleColors = {};
        warn(&object, "There is no memory for so many clones");
    }
    made = std::move(inputs);
    ++generation;
    return !clones.empty();
}

// ---- In the scene

constexpr std::size_t kMostInstances = 1'000'000; // each takes the memory of a dozen clones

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
    if (!generateSamples(*object, help->GetThread()) || getPrmInt(object, display, 1) != makeInstances) return nullptr;
    const Matrix toObject = object->GetMg().GetInverse(); // the clones stay where they are when the object moves
    if (BaseObject* cache = object->GetCache(help); cache && generation == before) {
        cache->SetMl(toObject);
        return cache;
    }
    AutoFree<BaseObject> root(BaseObject::Alloc(objectType::null));
    if (!root) return nullptr;
    root->SetMl(toObject);
    const std::vector<BaseObject*> sources = collectClones(*object);
    std::size_t left = kMostInstances;
    for (std::size_t i = 0; i < clones.size(); ++i)
        for (const ClonePlace& place : clones[i].matrices) {
            BaseObject* instance = left > 0 ? BaseObject::Alloc(objectType::instance) : nullptr;
            if (!instance) break;
            --left;
            if (i < sources.size()) instance->GetDataInstance()->SetLink(instanceParam::reference, sources[i]);
            instance->SetMl(place);
            instance->InsertUnderLast(root.get());
        }
    if (countClones() > kMostInstances)
        warn(object, "The view shows only " + numberText(kMostInstances) + " instances");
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
    constexpr Float kMostDrawn = 200'000; // more would only slow the view down
    const auto total = Float(countClones());
    const Float share = std::min(getPrmFloat(object, displayShare, 1), total > kMostDrawn ? kMostDrawn / total : 1);
    if (shown == makeInstances) return drawResult::done;
    view->SetMatrix_Matrix(object, Matrix());
    const std::vector<BaseObject*> sources = collectClones(*object);
    for (std::size_t i = 0; i < clones.size(); ++i) {
        constexpr std::size_t kColors = 8;
        const Vector size = getDisplaySize(sources, i);
        const Vector color = getPrmVector(object, firstColor + Int32(i % kColors), {});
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

Bool ScatterObject::Message(BaseList2D* node, Int32 type, void* data) {
    constexpr Int32 kFiles[] = {file};
    if (node && getPrmInt(node, scatterParam::type, 0) == matrixFile) serveFiles(*node, kFiles, type, data);
    return SceneObject::Message(node, type, data);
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
    setDescHelp(description, type,
                "Where the clones stand: one on each point of the surface, spread over its polygons, spread with a "
                "distance between them, or as a list from a file says.");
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
