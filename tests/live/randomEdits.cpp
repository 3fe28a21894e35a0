// Whatever is edited while the scene renders, in whatever order: the engine ends where a new send would.
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "plugins/objects/geodex.h"
#include "res/description/Geodex.h"
#include "res/description/GeodexOp.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/ScatterObject.h"
#include "res/description/VolumeObject.h"
#include "scene/engineScene.h"
#include "scene/mainGroup.h"
#include "settings/settings.h"
#include "settings/tables/tables.h"
#include "tests/live/engineDescription.h"
#include "tests/live/liveScene.h"

#include <algorithm>
#include <random>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType;

namespace {

// One of each kind of object, in which much depends on something else.
constexpr const char* kScene = R"(scene 1
1100 = @camera
1029499 = container 1029499 { 3001 = 2 3063 = 1 }
object camera "Camera" @camera { position (0 100 -600) tag "Lumora CameraTag" { 1448 = 1 1449 = 0.04 1451 = 2 } }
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
    object cube "Cube" @cube {
        1100 = (10 10 10)
        on @layer
        tag texture { 1010 = @red }
        tag 1029603 { 1285 = 2 }
        animate 1100 { at 0 30 = (10 10 10) at 30 30 = (50 10 10) }
    }
    object instance "Instance below" { 1001 = @ball }
    object null "Inner" {
        animate position { at 0 30 = (50 0 0) at 30 30 = (80 0 0) }
        tag 1029603 { 1285 = 1 }
        object sphere "Ball" @ball { 1110 = 9.0 1111 = 8 }
    }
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
object null "Tile" @tile {
    render off
    object polygon "Ground" @ground {
        points 4 { 0 0 0  0 0 9  9 0 9  9 0 0 }
        polygons 1 { 0 1 2 3 }
        animate position { at 0 30 = (0 0 0) at 30 30 = (0 30 0) }
    }
    object "Lumora Scatter" "Meadow" { 10000 = @ground 10002 = 0 object cube "Blade" { 1100 = (1 1 1) } }
    object cloner "Posts" {
        3000 = 2
        2009 = data 1009290 { 0 = { 1 = @effector 2 = 1 } }
        object cube "Post" { tag texture { 1010 = @clones } }
    }
    object emitter "Dust" { tag 5630 { particles 1 { 3 0 9 0 0 4 } } tag 1029603 { 1295 = 1 } }
}
object instance "Tile here" { 1001 = @tile position (0 0 90) }
)";

// One of each kind of look: materials, lights, skies and the camera with its tag.
constexpr const char* kLooks = R"(scene 1
1100 = @camera
1029499 = container 1029499 { 3001 = 2 3063 = 1 }
object camera "Camera" @camera { position (0 100 -600) tag "Lumora CameraTag" { 1423 = 1 1520 = 1 } }
object light "Sun" { 90002 = 3 tag "Lumora DayLightTag" {} }
object sky "Sky" { tag 1029643 {} }
object sky "Second sky" { tag 1029643 { 1162 = 1 } }
object light "Area" { 90002 = 8 position (0 300 0) tag 1029526 {} }
object light "Spot" { 90002 = 1 position (0 300 100) tag 1029526 {} }
object light "Omni" { 90002 = 0 position (0 300 200) tag 1029526 {} }
material 1029501 "Universal" @a { 2517 = @shared shader 1029505 @shared {} }
material 1029501 "Second" @b { 2517 = @shared }
material 1029622 "Mix" @c { 1271 = @a 1272 = @b }
material 1040075 "Composite" @d {}
material 1052933 "Layered" @e {}
material 1058763 "Surface" @f {}
material 1054119 "Hair" @g {}
material 1056989 "Clipping" @h {}
material 1057003 "Catcher" @i {}
material mat "Host" @j {}
object cube { tag texture { 1010 = @a } }
object cube { tag texture { 1010 = @b } }
object cube { tag texture { 1010 = @c } }
object cube { tag texture { 1010 = @d } }
object cube { tag texture { 1010 = @e } }
object cube { tag texture { 1010 = @f } }
object cube { tag texture { 1010 = @g } }
object cube { tag texture { 1010 = @h } }
object cube { tag texture { 1010 = @i } }
object cube { tag texture { 1010 = @j } }
)";

class RandomEdits : public LiveScene, public testing::WithParamInterface<Int32> {
protected:
    void open(const char* scene) {
        ModuleTest::SetUp();
        openText(scene);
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
    // Does one of the edits in a step of its own, as a person does.
    template <std::size_t N>
    const char* doOne(const std::pair<const char*, std::function<void()>> (&edits)[N]) {
        const auto& [name, edit] = edits[pick(N)];
        const Bool isStep = !std::string_view(name).ends_with("do") && name != std::string_view("undo all");
        if (isStep) document->StartUndo();
        edit();
        if (isStep) document->EndUndo();
        return name;
    }

    static void follow() {
        EventAdd();
        ASSERT_TRUE(bench::waitUntil([] { return pendingUpdateFlags == 0 && isEngineFree(); }));
    }
    // `edit` answers what it did, `shown` what the engine holds.
    void compareWithNewSends(const std::function<std::string()>& edit, const std::function<std::string()>& shown) {
        const char* wanted = std::getenv("EDITS"); // for longer runs
        const Int32 steps = wanted ? std::atoi(wanted) : 40;
        std::string done;
        for (Int32 i = 0; i < steps && !HasFailure(); ++i) {
            done += edit() + ", ";
            follow();
            if (pick(3) != 0) continue;
            const std::string followed = shown();
            send(privateMessage::startRender, 0, 1);
            follow();
            EXPECT_EQ(followed, shown()) << done;
            done.clear();
        }
    }

    std::mt19937 random{UInt32(GetParam())};
};

// ---- Objects

class RandomSceneEdits : public RandomEdits {
protected:
    void SetUp() override { open(kScene); }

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
            {motionBlurMode, Int32(pick(3))},
        };
        const auto& [id, value] = values[pick(std::size(values))];
        set(tagOf(object, pluginId::LumoraObjectTag), id, value);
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
            {"scattered", [&] { set(pickObject(pluginId::ScatterObject), scatterParam::count, Int32(number)); }},
            {"where they are scattered",
             [&] { set(pickObject(pluginId::ScatterObject), scatterParam::surface, BaseLink(&any)); }},
            {"how they are scattered",
             [&] { set(pickObject(pluginId::ScatterObject), scatterParam::type, Int32(pick(3))); }},
            {"distance of the scattered",
             [&] { set(pickObject(pluginId::ScatterObject), scatterParam::leastDistance, number); }},
            {"shown in the view",
             [&] { set(pickObject(pluginId::ScatterObject), scatterParam::display, Int32(pick(5))); }},
            {"solid", [&] { set(pickObject(pluginId::GeodexObject), 4106, number * 5); }},
            {"kind of solid",
             [&] { set(pickObject(pluginId::GeodexObject), geodexParam::shape, Int32(geodexShape::box + pick(7))); }},
            {"how solids are joined",
             [&] { set(pickObject(pluginId::GeodexOp), geodexOpParam::operation, Int32(154 + pick(2))); }},
            {"size of particles",
             [&] { set(tagOf(any, pluginId::LumoraObjectTag), objectTagParam::particleSize, number); }},
            {"kind of volume",
             [&] { set(pickObject(pluginId::VolumeObject), volumeObjectParam::kind, Int32(1 + pick(3))); }},
            {"time", [&] { document->SetTime(BaseTime(number, 30)); }},
            {"undo", [&] { document->DoUndo(); }},
            {"undo all",
             [&] {
                 while (document->DoUndo()) continue;
             }},
            {"redo", [&] { document->DoRedo(); }},
        };
        const std::string name = any.GetName().ToUtf8();
        return doOne(edits) + (" (" + name + ")");
    }
};

TEST_P(RandomSceneEdits, EndWhereANewSendWould) {
    compareWithNewSends([&] { return editAtRandom(); }, [] { return EngineDescription().of(getMainGroup()); });
}

INSTANTIATE_TEST_SUITE_P(Sequences, RandomSceneEdits, testing::Values(1, 2, 9));

class RandomMotionEdits : public RandomSceneEdits {
protected:
    void SetUp() override {
        RandomSceneEdits::SetUp();
        pluginPrefs->cameraMotionBlur = pluginPrefs->objectMotionBlur = true;
    }
};

TEST_P(RandomMotionEdits, EndWhereANewSendWould) {
    compareWithNewSends([&] { return editAtRandom(); }, [] { return EngineDescription().of(getMainGroup()); });
}

INSTANTIATE_TEST_SUITE_P(Sequences, RandomMotionEdits, testing::Values(1, 2));

// ---- Looks

class RandomLookEdits : public RandomEdits {
protected:
    void SetUp() override {
        open(kLooks);
        send(privateMessage::startRender, 0, 1); // in the size of the viewer, as the others
        follow();
    }

    // Materials, shaders and tags: all that a table describes.
    std::vector<BaseList2D*> collectNodes() {
        std::vector<BaseList2D*> found;
        const auto addShaders = [&](const auto& self, BaseShader* shader) -> void {
            for (; shader; shader = shader->GetNext()) {
                found.push_back(shader);
                self(self, shader->GetDown());
                self(self, shader->GetFirstShader());
            }
        };
        for (BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext()) {
            found.push_back(each);
            addShaders(addShaders, each->GetFirstShader());
        }
        for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext())
            for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
                if (tag->GetType() == tagType::texture) continue;
                found.push_back(tag);
                addShaders(addShaders, tag->GetFirstShader());
            }
        return found;
    }

    std::vector<const nodes::Node*> tablesOf(const BaseList2D& node) const {
        namespace tags = nodes::tags;
        switch (node.GetType()) {
        case pluginId::LumoraCameraTag:
            return {&tags::camera, &tags::cameraImager, &tags::cameraPostProcessing};
        case pluginId::LumoraLightTag:
            return {&tags::light, &tags::pointLight, &tags::spotLight};
        case pluginId::LumoraDayLightTag:
            return {&tags::daylight};
        case pluginId::LumoraEnvironmentTag:
            return {&tags::environment};
        default:
            return {nodes::findByHost(node.GetType())};
        }
    }

    GeData anyValue(const nodes::Row& row) {
        const Float number = Float(pick(11)) / 10;
        switch (nodes::fallback(row).type) {
        case table::Val::Type::boolean:
            return GeData(Bool(pick(2)));
        case table::Val::Type::integer:
            return GeData(row.choices.empty() ? Int32(pick(4)) : row.choices[pick(row.choices.size())].id);
        case table::Val::Type::vector:
            return GeData(Vector(number, 0.5, 1));
        default:
            return GeData(number);
        }
    }

    BaseShader* newShader(nodes::Accepts accepts, nodes::Kind kind) {
        constexpr UInt32 kTextures =
            NODECAT_TEXTURE | NODECAT_GENERATOR | NODECAT_MAPPING | NODECAT_UTILITY | NODECAT_OSL;
        using enum nodes::Accepts;
        std::vector<Int32> types;
        switch (accepts) {
        case emission:
            types = {pluginId::TextureEmission, pluginId::BlackBodyEmission};
            break;
        case medium:
            types = {pluginId::AbsorptionMedium, pluginId::ScatteringMedium, pluginId::RandomWalkMedium};
            break;
        case displacement:
            types = {pluginId::LumoraDisplacement};
            break;
        case materialLayer:
            types = {pluginId::MaterialLayer};
            break;
        default:
            types = {shaderType::colorShader,        shaderType::bitmapShader,
                     shaderType::gradientShader,     shaderType::noiseShader,
                     shaderType::fusionShader,       shaderType::colorizerShader,
                     shaderType::filterShader,       shaderType::colorTimesTextureShader,
                     shaderType::fresnelShader,      shaderType::moGraphMultiShader,
                     shaderType::moGraphColorShader, shaderType::textureShader1011111};
            for (const nodes::Node* table : nodes::all())
                if (table->category != 0 && (table->category & ~kTextures) == 0) types.push_back(table->host);
        }
        if (kind == nodes::Kind::transform) types = {pluginId::Transform};
        if (kind == nodes::Kind::projection) types = {pluginId::TextureProjection};
        return BaseShader::Alloc(pickFrom(types));
    }

    std::string editParameter() {
        std::vector<BaseList2D*> all = collectNodes();
        if (all.empty()) return "nothing";
        BaseList2D* node = pickFrom(all);
        std::vector<const nodes::Node*> tables = tablesOf(*node);
        const nodes::Node* table = pickFrom(tables);
        const std::string name = node->GetName().ToUtf8() + " " + std::to_string(node->GetType());
        if (!table || table->rows.empty()) return name + " untouched";
        const nodes::Row& row = table->rows[pick(table->rows.size())];
        document->AddUndo(undo::UNDOTYPE_CHANGE, node);
        if (row.kind == nodes::Kind::material) {
            node->SetParameter(row.link, BaseLink(pickMaterial()));
            return name + " material " + std::to_string(row.link);
        }
        if (row.link >= 0 && row.kind != nodes::Kind::ramp && pick(2)) {
            if (pick(4) == 0) {
                node->SetParameter(row.link, BaseLink());
                return name + " unlink " + std::to_string(row.link);
            }
            BaseShader* shader = newShader(row.accepts, row.kind);
            if (!shader) return "no shader";
            node->InsertShader(shader);
            document->AddUndo(undo::UNDOTYPE_NEW, shader);
            node->SetParameter(row.link, BaseLink(shader));
            return name + " link " + std::to_string(row.link) + " to " + std::to_string(shader->GetType());
        }
        if (row.value < 0 || row.kind == nodes::Kind::ramp || row.kind == nodes::Kind::button)
            return name + " untouched";
        const table::Val::Type type = nodes::fallback(row).type;
        if (type == table::Val::Type::text || type == table::Val::Type::file) return name + " untouched";
        const GeData value = anyValue(row);
        node->SetParameter(row.value, value);
        return name + " " + std::to_string(row.value) + " = " + std::to_string(value.GetFloat());
    }

    std::string editSetting() {
        const auto sections = setting::sections();
        const setting::Section& section = sections[pick(sections.size())];
        const auto& row = section.rows[pick(section.rows.size())];
        if (!section.byName || row.key.empty() || row.pin == Lumora::Pin::none) return "";
        const Float64 value =
            row.look.choices.empty() ? Float64(pick(2)) : row.look.choices[pick(row.look.choices.size())].id;
        const String name(std::string(section.name).c_str()), key(std::string(row.key).c_str());
        liveSettings->setByName(name, key, true, value);
        return std::string(section.name) + "." + std::string(row.key) + " = " + std::to_string(value);
    }

    std::string editAtRandom() {
        std::string text;
        const std::pair<const char*, std::function<void()>> edits[] = {
            {"parameter", [&] { text = editParameter(); }},
            {"parameter", [&] { text = editParameter(); }},
            {"parameter", [&] { text = editParameter(); }},
            {"parameter", [&] { text = editParameter(); }},
            {"setting", [&] { text = editSetting(); }},
            {"kernel", [&] { liveSettings->setByName("Krn", {}, true, Float64(pick(5))); }},
            {"delete a material",
             [&] {
                 if (pick(3) == 0) remove(pickMaterial());
             }},
            {"delete a tag",
             [&] {
                 if (BaseObject* object = pickObject(); object && pick(3) == 0) remove(object->GetFirstTag());
             }},
            {"light", [&] { set(pickObject(objectType::light), 90002, Int32(pick(9))); }},
            {"light", [&] { set(pickObject(objectType::light), 90001, Float(pick(9))); }},
            {"camera", [&] { set(pickObject(objectType::camera), 500, Float(20 + pick(9))); }},
            {"move",
             [&] {
                 BaseObject* object = pickObject();
                 if (!object) return;
                 document->AddUndo(undo::UNDOTYPE_CHANGE, object);
                 object->SetRelRot({Float(pick(6)), 0, 0});
             }},
            {"time", [&] { document->SetTime(BaseTime(Float(pick(9)), 30)); }},
            {"undo", [&] { document->DoUndo(); }},
            {"undo", [&] { document->DoUndo(); }},
            {"undo all",
             [&] {
                 while (document->DoUndo()) continue;
             }},
            {"redo", [&] { document->DoRedo(); }},
        };
        const std::string name = doOne(edits);
        return name + " " + text;
    }
};

TEST_P(RandomLookEdits, EndWhereANewSendWould) {
    compareWithNewSends([&] { return editAtRandom(); },
                        [] { return EngineDescription().of(engineContent->renderTarget); });
}

INSTANTIATE_TEST_SUITE_P(Sequences, RandomLookEdits, testing::Values(17, 36));

} // namespace
