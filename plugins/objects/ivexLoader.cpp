// Shows a scene package where the object stands. The host's view gets boxes or points for it, and no geometry.
#include "res/description/IvexLoader.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/packages.h"
#include "core/engine/transform.h"
#include "core/files/nodeFiles.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/objects/document.h"
#include "core/registrations.h"
#include "core/updates.h"
#include "plugins/objects/sceneObject.h"

#include <algorithm>
#include <unordered_map>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using namespace ivexParam;

namespace {

struct Extent {
    Vector lowest, highest; // the origin lies between them

    void add(const Vector& p) {
        lowest = {std::min(lowest.x, p.x), std::min(lowest.y, p.y), std::min(lowest.z, p.z)};
        highest = {std::max(highest.x, p.x), std::max(highest.y, p.y), std::max(highest.z, p.z)};
    }
    void add(const Extent& inner, const Matrix& place) {
        for (Int32 corner = 0; corner < 8; ++corner)
            add(place * Vector(corner & 1 ? inner.highest.x : inner.lowest.x,
                               corner & 2 ? inner.highest.y : inner.lowest.y,
                               corner & 4 ? inner.highest.z : inner.lowest.z));
    }
};

// A mesh of the package.
struct Proxy : Extent {
    std::vector<Matrix> places;  // in the object's space
    std::vector<Float32> points; // three numbers each
};

// What hangs on a node. A small file may hold more places than any memory.
struct Content : Extent {
    Int64 places = 0; // of all meshes; counted up to one more than are drawn
};
constexpr Int64 kMostPlaces = 20000;

class IvexLoader : public SceneObject {
public:
    IvexLoader() : SceneObject({{helpButton, kHelp, kLarge}}, size) {}

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (!node) return false;
        BaseContainer& values = *node->GetDataInstance();
        const Filename package = values.GetFilename(file);
        if (type == nodeMessage::dropFolders) {
            values.SetFilename(file, Filename(package.GetFileString()));
            return true;
        }
        if (type == nodeMessage::collectAssets && data && !package.IsEmpty())
            static_cast<AssetData*>(data)->Add(makeAbsolutePath(node->GetDocument(), package), nullptr);
        if (type == nodeMessage::renameAsset && data) renameFile(*node, file, *static_cast<RenameAssetData*>(data));
        return SceneObject::Message(node, type, data);
    }

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (!node || !description || !description->LoadDescription(node->GetType())) return false;
        pictures.describe(description);
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return true;
    }

    // Never makes host objects; the proxies follow file and time.
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        const Filename wanted = getPrmFilename(object, file, {});
        const BaseDocument* document = object->GetDocument();
        const Float32 time = document ? Float32(document->GetTime().Get()) : 0;
        const Float formerUnits = std::exchange(unitsPerMetre, 1 / getDocUnitScale(document));
        if (wanted == shownFile && time == shownTime && unitsPerMetre == formerUnits &&
            object->GetDirty(dirty::dirtyData) == shownDirty)
            return nullptr;
        proxies.clear();
        proxyOf.clear();
        contents.clear();
        if (!wanted.IsEmpty() && !engineStarted) initLumoraLive();
        if (!engineStarted) return nullptr;      // tried again the next time
        const std::lock_guard lock(packageLock); // until the proxies are made
        Lumora::ApiRootNodeGraph* package = loadIvexGraph(object, wanted);
        const Bool hasMoved = std::exchange(shownTime, time) != time;
        shownFile = wanted;
        shownDirty = object->GetDirty(dirty::dirtyData);
        if (!package) return nullptr;
        Float32 start = 0, end = 0;
        package->animationTimeSpan(start, end);
        if (start < end && hasMoved) object->SetDirty(dirty::dirtyData); // the engine's copy follows
        shownDirty = object->GetDirty(dirty::dirtyData);
        const ApiNode* output = getPackageOutput(*package);
        if (const ApiNode* shown = output ? output->connectedNode(Pin::input) : nullptr) show(*shown);
        return nullptr;
    }

    Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp* help) override {
        if (!getPrmBool(object, objectParam::enabled, true)) return drawResult::skip;
        view->SetMatrix_Matrix(object, help->GetMg());
        if (pass == objectPass::handlePass) drawHandles(*object, *view);
        if (pass != objectPass::objectPass) return drawResult::done;
        const Int32 mode = getPrmInt(object, objectParam::colorMode, 0);
        const Vector pen =
            mode == 1 || mode == 2 ? getPrmVector(object, objectParam::color, Vector(1)) : Vector(0.3, 0.7, 1);
        const Bool asBoxes = getPrmBool(object, showBoxes, true);
        view->SetPen(pen);
        for (const Proxy& proxy : proxies)
            for (const Matrix& place : proxy.places) {
                view->SetMatrix_Matrix(object, asBoxes ? help->GetMg() : help->GetMg() * place);
                asBoxes ? drawBox(proxy, place, pen, *view)
                        : drawPoints(proxy, getPrmInt(object, pointShare, 0), *view);
            }
        return drawResult::done;
    }

protected:
    Bool press(BaseObject& object, Int32 button) override {
        if (button == standaloneButton)
            editInStandalone(resolveTexturePath(object.GetDocument(), getPrmFilename(&object, file, {}), {}, true));
        if (button == reloadButton) SpecialEventAdd(privateMessage::reloadPackage, UInt64(&object));
        return SceneObject::press(object, button);
    }

private:
    // Meshes have their z axis turned in their own space too.
    Matrix toHost(const EngineMatrix& place) const {
        Matrix matrix;
        fromEngineMatrix(matrix, place);
        matrix.off *= unitsPerMetre;
        matrix.v3 = -matrix.v3;
        return matrix;
    }
    Vector toHost(const Lumora::Float3& point) const { return Vector(point.x, point.y, -point.z) * unitsPerMetre; }

    // Each mesh where it stands, or one box around the whole.
    void show(const ApiNode& output) {
        const Content& whole = measure(&output);
        if (whole.places <= kMostPlaces) return collect(&output, {Matrix()});
        Proxy& proxy = proxies.emplace_back();
        static_cast<Extent&>(proxy) = whole;
        proxy.places = {Matrix()};
    }

    const Content& measure(const ApiNode* node) {
        const auto [found, isNew] = contents.try_emplace(node);
        if (!node || !isNew) return found->second;
        Content content;
        const auto add = [&](const ApiNode* part, const Matrix& place) {
            const Content& inner = measure(part);
            content.places = std::min(content.places + inner.places, kMostPlaces + 1);
            content.add(inner, place);
        };
        switch (node->type()) {
        case NodeType::geometryGroup:
            for (Int32 i = 0; i < node->getInt(Attribute::inputCount); ++i) add(node->connectedNodeIx(i), Matrix());
            break;
        case NodeType::placement:
            for (const EngineMatrix& each : node->getMatrixArray(Attribute::transforms))
                add(node->connectedNode(Pin::geometry), toHost(each));
            break;
        case NodeType::objectLayerMap:
            add(node->connectedNode(Pin::geometry), Matrix());
            break;
        case NodeType::mesh:
            content.places = 1;
            for (const Lumora::Float3& point : node->getFloat3Array(Attribute::points)) content.add(toHost(point));
            break;
        default:
            break;
        }
        return contents[node] = content;
    }

    // Placements below each other multiply.
    void collect(const ApiNode* node, const std::vector<Matrix>& places) {
        if (!node) return;
        switch (node->type()) {
        case NodeType::geometryGroup:
            for (Int32 i = 0; i < node->getInt(Attribute::inputCount); ++i) collect(node->connectedNodeIx(i), places);
            break;
        case NodeType::placement: {
            std::vector<Matrix> inner;
            for (const EngineMatrix& each : node->getMatrixArray(Attribute::transforms))
                for (const Matrix& place : places) inner.push_back(place * toHost(each));
            collect(node->connectedNode(Pin::geometry), inner);
            break;
        }
        case NodeType::objectLayerMap:
            collect(node->connectedNode(Pin::geometry), places);
            break;
        case NodeType::mesh:
            addMesh(*node, places);
            break;
        default:
            break;
        }
    }

    void addMesh(const ApiNode& mesh, const std::vector<Matrix>& places) {
        const auto [found, isNew] = proxyOf.try_emplace(&mesh, proxies.size());
        if (isNew) {
            Proxy& proxy = proxies.emplace_back();
            static_cast<Extent&>(proxy) = measure(&mesh);
            for (const Lumora::Float3& point : mesh.getFloat3Array(Attribute::points)) {
                const Vector p = toHost(point);
                proxy.points.insert(proxy.points.end(), {Float32(p.x), Float32(p.y), Float32(p.z)});
            }
        }
        std::vector<Matrix>& all = proxies[found->second].places;
        all.insert(all.end(), places.begin(), places.end());
    }

    static void drawBox(const Proxy& proxy, const Matrix& place, const Vector& pen, BaseDraw& view) {
        const Vector half = (proxy.highest - proxy.lowest) * 0.5;
        view.DrawBox(place * MatrixMove((proxy.lowest + proxy.highest) * 0.5) * MatrixScale(half), 1, pen, true);
    }

    static void drawPoints(const Proxy& proxy, Int32 percent, BaseDraw& view) {
        const std::size_t step = std::size_t(100 / std::clamp(percent, 1, 100)) * 3;
        std::vector<Float32> drawn;
        for (std::size_t i = 0; i < proxy.points.size(); i += step)
            drawn.insert(drawn.end(), &proxy.points[i], &proxy.points[i] + 3);
        view.SetPointSize(1);
        if (!drawn.empty()) view.DrawPointArray(Int32(drawn.size() / 3), drawn.data());
    }

    Float unitsPerMetre = 100; // of the object's document
    std::vector<Proxy> proxies;
    std::unordered_map<const ApiNode*, std::size_t> proxyOf; // of a mesh
    std::unordered_map<const ApiNode*, Content> contents;
    // What they were made from. A reload marks the object as changed.
    Filename shownFile;
    Float32 shownTime = 0;
    Int32 shownDirty = -1;
};

} // namespace

Bool RegisterIvexLoader() {
    return RegisterObjectPlugin(
        pluginId::IvexLoader, "IvexLoader", pluginFlag::generator, []() -> NodeData* { return new IvexLoader; },
        "IvexLoader", AutoFree(LoadIcon("ivexload.png")).get(), 0);
}
