// Whatever is edited while the scene renders, in whatever order: the engine ends where a new send would.
#include "core/nodes/parameter.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/ScatterObject.h"
#include "res/description/VolumeObject.h"
#include "scene/mainGroup.h"
#include "scene/sendThread.h"
#include "tests/live/liveScene.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <random>
#include <sstream>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType;

namespace {

// One of each kind of object, in which much depends on something else.
constexpr const char* kScene = R"(scene 1
1100 = @camera
1029499 = container 1029499 { 3001 = 2 3063 = 1 }
object camera "Camera" @camera { position (0 100 -600) }
object light "Sun" { 90002 = 3 tag "Lumora DayLightTag" {} }
object light "Lamp" { 90002 = 8 position (0 300 0) }
material "Lumora material" "Red" @red { 2515 = (1 0 0) }
material "Lumora material" "Green" @green { 2515 = (0 1 0) }
material "Lumora material" "Clones" @clones { 2517 = @colors shader 1018767 @colors {} }
layer "Layer" @layer {}
object polygon "Quads" @quads {
    points 6 { 0 0 0  0 100 0  100 100 0  100 0 0  200 100 0  200 0 0 }
    polygons 2 { 0 1 2 3  3 2 4 5 }
    tag texture { 1010 = @red }
    tag texture { 1010 = @green 1006 = "second" }
    tag "Polygon Selection" "second" { ranges 1 { 1 1 } }
}
object null "Group" @group {
    object cube "Cube" @cube { 1100 = (10 10 10) on @layer tag texture { 1010 = @red } }
    object instance "Instance below" { 1001 = @ball }
    object null "Inner" { position (50 0 0) object sphere "Ball" @ball { 1110 = 9.0 1111 = 8 } }
}
object instance "Instance" { 1001 = @group position (0 200 0) tag texture { 1010 = @green } }
object 1018560 "Effector" @effector { 1014 = 1 2001 = (0 1 1) }
object cloner "Cloner" {
    3000 = 3
    2009 = data 1009290 { 0 = { 1 = @effector 2 = 1 } }
    object cube "Clone" { tag texture { 1010 = @clones } }
}
object "Lumora Scatter" "Scatter" {
    10000 = @quads 10002 = 1 10004 = 5
    object instance "Scattered" { 1001 = @cube }
    object cube "Box" { 1100 = (3 3 3) }
}
object 1017305 "Hair" { 1100 = 9 tag 1017729 { 1000 = @green } }
object spline "Line" { points 3 { 0 0 0  0 50 0  50 50 0 } tag 1029603 { 1303 = 1 } }
object 1059119 "Solid" {
    1179 = 155
    object 1050417 "Outside" { 1914 = 300 4106 = 40.0 tag texture { 1010 = @red } }
    object 1050417 "Inside" { 1914 = 296 4100 = 30.0 4101 = 100.0 4102 = 30.0 }
}
object 1035792 "Fog" { 10031 = 1 10000 = (50 50 50) 10001 = 25.0 }
object emitter "Emitter" {
    tag 5630 { particles 2 { 3 0 0 0 0 4  3 20 0 0 0 4 } }
    tag 1029603 { 1295 = 1 }
}
)";

// What the engine shows of a scene, as text. The order within groups is no matter.
class Description {
public:
    const std::string& of(const ApiNode* node) {
        static const std::string nothing = "-";
        if (!node) return nothing;
        const auto [entry, isNew] = known.try_emplace(node);
        if (isNew) entry->second = write(*node);
        return entry->second;
    }

private:
    std::string write(const ApiNode& node) {
        std::vector<std::string> inputs;
        for (Int32 i = 0; i < node.pinCount(); ++i) inputs.push_back(of(node.connectedNodeIx(i)));
        if (node.type() == NodeType::geometryGroup) {
            std::erase(inputs, "-");
            std::ranges::sort(inputs);
            if (inputs.empty()) return "-";
        }
        std::ostringstream text;
        text.precision(4);
        text << '\n' << Int32(node.type()) << node.getString(Attribute::fileName);
        const auto list = [&](const auto& numbers) {
            for (const auto number : numbers) text << ' ' << number + 0;
            text << ';';
        };
        for (const Attribute id : {Attribute::materialIndices, Attribute::instanceIds, Attribute::strandPointCounts})
            list(node.getIntArray(id));
        for (const Attribute id : {Attribute::hairWidths, Attribute::gridValues, Attribute::cloneUvs})
            list(node.getFloatArray(id));
        for (const Attribute id :
             {Attribute::points, Attribute::hairPoints, Attribute::value, Attribute::gridResolution})
            for (const Lumora::Float3& v : node.getFloat3Array(id)) list(std::array{v.x, v.y, v.z});
        for (const Lumora::Matrix& place : node.getMatrixArray(Attribute::transforms))
            for (int i = 0; i < 12; ++i) text << ' ' << std::round(place[i] * 1000) + 0.0;
        list(std::array{node.getInt2(Attribute::pixelSize).x, node.getInt(Attribute::meshInt161)});
        for (const std::string& input : inputs) text << '(' << input << ')';
        return text.str();
    }
    std::map<const ApiNode*, std::string> known;
};

class RandomSceneEdits : public LiveScene, public testing::WithParamInterface<Int32> {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        const std::string path = home.path + "/scene.c4d";
        std::ofstream(path) << kScene;
        String error;
        ASSERT_TRUE(LoadFile(Filename(path), &error)) << error.ToUtf8();
        document = GetActiveDocument();
        startLive();
    }

    std::size_t pick(std::size_t count) { return random() % count; }
    template <class T>
    T& pickFrom(std::vector<T>& list) {
        return list[pick(list.size())];
    }
    BaseObject* pickObject(Int32 type = 0) {
        std::vector<BaseObject*> found;
        const auto visit = [&](const auto& self, BaseObject* object) -> void {
            for (; object; object = object->GetNext()) {
                if (type == 0 || object->GetType() == type) found.push_back(object);
                self(self, object->GetDown());
            }
        };
        visit(visit, document->GetFirstObject());
        return found.empty() ? nullptr : pickFrom(found);
    }
    BaseMaterial* pickMaterial() {
        std::vector<BaseMaterial*> found;
        for (BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext()) found.push_back(each);
        return found.empty() ? nullptr : pickFrom(found);
    }

    // ---- What a person does, each with its undo step

    void set(BaseList2D* node, Int32 id, const GeData& value) const {
        if (!node) return;
        document->AddUndo(undo::UNDOTYPE_CHANGE, node);
        node->SetParameter(id, value);
    }
    void remove(BaseList2D* node) const {
        if (!node) return;
        document->AddUndo(undo::UNDOTYPE_DELETE, node);
        node->Remove();
    }
    BaseTag* tagOf(BaseObject& object, Int32 type) const {
        if (BaseTag* present = object.GetTag(type)) return present;
        BaseTag* made = object.MakeTag(type);
        document->AddUndo(undo::UNDOTYPE_NEW, made);
        return made;
    }
    void bend(BaseObject* object) {
        auto* points = static_cast<PointObject*>(object);
        if (!points || points->GetPointCount() == 0) return;
        document->AddUndo(undo::UNDOTYPE_CHANGE, points);
        points->GetPointsW()[pick(std::size_t(points->GetPointCount()))].y += 10;
        points->Message(nodeMessage::MSG_UPDATE);
    }
    void moveInTree(BaseObject& object) {
        BaseObject* target = pickObject();
        for (const BaseObject* above = target; above; above = above->GetUp())
            if (above == &object) return;
        document->AddUndo(undo::move, &object);
        pick(2) ? object.InsertUnder(target) : object.InsertAfter(target);
    }
    void duplicate(BaseObject& object) const {
        auto* copy = static_cast<BaseObject*>(object.GetClone());
        copy->InsertAfter(&object);
        document->AddUndo(undo::UNDOTYPE_NEW, copy);
    }
    void setObjectTag(BaseObject& object) {
        using namespace objectTagParam;
        const std::pair<Int32, GeData> values[] = {
            {visibility, 0.5},
            {cameraVisible, Int32(0)},
            {group, Int32(pick(3))},
            {renderLayer, Int32(3)},
            {subdivisionLevels, Int32(1)},
            {particleMode, Int32(pick(3))},
            {renderLines, Int32(pick(2))},
        };
        const auto& [id, value] = values[pick(std::size(values))];
        set(tagOf(object, tagType::LumoraObjectTag), id, value);
    }

    std::string editAtRandom() {
        if (!pickObject()) return document->DoUndo() ? "undo the last deletion" : "";
        const Float number = Float(1 + pick(20));
        BaseObject& any = *pickObject();
        const std::pair<const char*, std::function<void()>> edits[] = {
            {"move",
             [&] {
                 document->AddUndo(undo::UNDOTYPE_CHANGE, &any), any.SetRelPos({number, 0, 5});
             }},
            {"mirror",
             [&] {
                 document->AddUndo(undo::UNDOTYPE_CHANGE, &any), any.SetRelScale({1, -1, number});
             }},
            {"rename", [&] { document->AddUndo(undo::UNDOTYPE_CHANGE, &any), any.SetName("other"); }},
            {"hide or show",
             [&] { document->AddUndo(undo::UNDOTYPE_CHANGE, &any), any.SetRenderMode(Int32(pick(3))); }},
            {"switch", [&] { set(&any, objectParam::enabled, Bool(pick(2))); }},
            {"delete", [&] { remove(&any); }},
            {"move in the tree", [&] { moveInTree(any); }},
            {"duplicate", [&] { duplicate(any); }},
            {"layer of the object", [&] { any.SetLayerObject(pick(2) ? document->GetFirstLayer() : nullptr); }},
            {"layer", [&] { document->GetFirstLayer()->SetLayerData({.render = pick(2) == 0}); }},
            {"object tag", [&] { setObjectTag(any); }},
            {"material of the object",
             [&] { set(tagOf(any, tagType::texture), textureTagParam::material, BaseLink(pickMaterial())); }},
            {"delete a tag", [&] { remove(any.GetFirstTag()); }},
            {"colour", [&] { set(pickMaterial(), 2515, Vector(number / 20, 0, 1)); }},
            {"delete a material", [&] { remove(pickMaterial()); }},
            {"size of a cube", [&] { set(pickObject(objectType::cube), primitiveParam::cubeSize, Vector(number)); }},
            {"point", [&] { bend(pickObject(objectType::polygon)); }},
            {"point of a line", [&] { bend(pickObject(objectType::spline)); }},
            {"instance of another object",
             [&] { set(pickObject(objectType::instance), instanceParam::reference, BaseLink(&any)); }},
            {"clones", [&] { set(pickObject(objectType::cloner), clonerParam::count, Int32(number)); }},
            {"effector", [&] { set(pickObject(objectType::Obaseeffector), effectorParam::color, Vector(number)); }},
            {"scattered", [&] { set(pickObject(objectType::ScatterObject), scatterParam::count, Int32(number)); }},
            {"shown in the view",
             [&] { set(pickObject(objectType::ScatterObject), scatterParam::display, Int32(pick(5))); }},
            {"solid", [&] { set(pickObject(objectType::GeodexObject), 4106, number * 5); }},
            {"kind of volume",
             [&] { set(pickObject(objectType::VolumeObject), volumeObjectParam::kind, Int32(1 + pick(3))); }},
            {"time", [&] { document->SetTime(BaseTime(number, 30)); }},
            {"undo", [&] { document->DoUndo(); }},
            {"undo all",
             [&] {
                 while (document->DoUndo()) continue;
             }},
            {"redo", [&] { document->DoRedo(); }},
        };
        const auto& [name, edit] = edits[pick(std::size(edits))];
        const std::string text = std::string(name) + " (" + any.GetName().ToUtf8() + ")";
        const Bool isStep = !std::string_view(name).ends_with("do") && name != std::string_view("undo all");
        if (isStep) document->StartUndo();
        edit();
        if (isStep) document->EndUndo();
        return text;
    }

    static std::string shownScene() { return Description().of(getMainGroup()); }
    static void follow() {
        EventAdd();
        ASSERT_TRUE(bench::waitUntil([] { return pendingUpdateFlags == 0 && sendThread->isIdle(); }));
    }

    std::mt19937 random{UInt32(GetParam())};
};

TEST_P(RandomSceneEdits, EndWhereANewSendWould) {
    const char* wanted = std::getenv("EDITS"); // for longer runs
    const Int32 steps = wanted ? std::atoi(wanted) : 40;
    std::string done;
    for (Int32 i = 0; i < steps && !HasFailure(); ++i) {
        done += editAtRandom() + ", ";
        follow();
        if (pick(3) != 0) continue;
        const std::string followed = shownScene();
        send(privateMessage::startRender, 0, 1);
        follow();
        EXPECT_EQ(followed, shownScene()) << done;
        done.clear();
    }
}

INSTANTIATE_TEST_SUITE_P(Sequences, RandomSceneEdits, testing::Values(1, 2, 9));

} // namespace
