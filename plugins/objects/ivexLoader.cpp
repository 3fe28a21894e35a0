// Shows a scene package where the object stands. The host's view gets boxes or points for it, and no geometry.
#include "res/description/IvexLoader.h"
#include "catalogues/pluginIds.h"
#include "core/engine/transform.h"
#include "core/files/texturePath.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/registrations.h"
#include "plugins/objects/sceneObject.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using namespace ivexParam;

namespace {

// A mesh of the package.
struct Proxy {
    std::vector<Matrix> places;  // in the object's space
    std::vector<Float32> points; // three numbers each
    Vector lowest, highest;      // the origin lies between them
};

Float unitsPerMetre() {
    return sceneScale != 0 ? 1 / sceneScale : 0;
}

// Meshes have their z axis turned in their own space too.
Matrix toHost(const EngineMatrix& place) {
    Matrix matrix;
    fromEngineMatrix(matrix, place);
    matrix.off *= unitsPerMetre();
    matrix.v3 = -matrix.v3;
    return matrix;
}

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
        if (wanted == shownFile && time == shownTime && object->GetDirty(dirty::dirtyData) == shownDirty)
            return nullptr;
        proxies.clear();
        if (!wanted.IsEmpty() && !liveController->engineStarted) liveController->initLumoraLive();
        if (!liveController->engineStarted) return nullptr; // tried again the next time
        Lumora::ApiRootNodeGraph* package = liveController->loadIvexGraph(object, wanted);
        shownFile = wanted;
        shownTime = time;
        shownDirty = object->GetDirty(dirty::dirtyData);
        if (!package) return nullptr;
        Float32 start = 0, end = 0;
        package->animationTimeSpan(start, end);
        if (start < end && package->time() != time) {
            package->updateTime(time);
            object->SetDirty(dirty::dirtyData); // the engine's copy follows
        }
        shownDirty = object->GetDirty(dirty::dirtyData);
        if (const ApiNode* output = findOutput(*package)) collect(output, {Matrix()});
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
        if (button == standaloneButton) liveController->editInStandalone(getPrmFilename(&object, file, {}).GetString());
        if (button == reloadButton) SpecialEventAdd(privateMessage::reloadPackage, UInt64(&object));
        return SceneObject::press(object, button);
    }

private:
    static const ApiNode* findOutput(Lumora::ApiRootNodeGraph& package) {
        const ApiNode* target = package.findFirstNode(NodeType::renderTarget);
        if (const ApiNode* rendered = target ? target->connectedNode(Pin::mainGeometry) : nullptr) return rendered;
        const ApiNode* output = package.findFirstOutputNode(Lumora::PinType::geometry);
        return output ? output->connectedNode(Pin::input) : nullptr;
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
        Proxy& proxy = proxies.emplace_back();
        proxy.places = places;
        for (const Lumora::Float3& point : mesh.getFloat3Array(Attribute::points)) {
            const Vector p = Vector(point.x, point.y, -point.z) * unitsPerMetre();
            proxy.points.insert(proxy.points.end(), {Float32(p.x), Float32(p.y), Float32(p.z)});
            Vector &low = proxy.lowest, &high = proxy.highest;
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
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

    std::vector<Proxy> proxies;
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
