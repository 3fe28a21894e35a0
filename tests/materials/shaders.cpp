// Shaders as engine nodes: types, values on their pins, linked inputs, and nothing sent twice.
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "tests/materials/drawn.h"

#include <algorithm>
#include <cmath>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

class ShaderTranslation : public MaterialTest {};

struct Sent {
    Int32 shader, type; // host and engine
    std::vector<std::pair<Int32, Float>> values;
    Int32 pin;
    Float expected;
};

// In the type that the parameter has; what a new node leaves out is a choice.
void setNumber(BaseList2D* node, Int32 id, Float value) {
    const Int32 type = node->GetDataInstance()->GetType(id);
    if (type == dataType::typeInt32 || type == dataType::typeNone)
        node->SetParameter(DescID(id), GeData(Int32(value)));
    else if (type == dataType::typeBool)
        node->SetParameter(DescID(id), GeData(value != 0));
    else
        node->SetParameter(DescID(id), GeData(value));
}

TEST_F(ShaderTranslation, WholeNumbersOfOldScenesCount) {
    BaseShader* glow = addShader(pluginId::TextureEmission);
    glow->SetParameter(DescID(2171), GeData(Int32(3)));
    const ApiNode* node = translate(glow);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->getPinFloat(Pin::power), 3);
}

TEST_F(ShaderTranslation, ValuesReachTheirPins) {
    const Sent cases[] = {
        {1029518, 48, {{1212, 3.9}}, 121, 3},
        {1029523, 47, {{1123, 5.9}}, 121, 5},
        {1029522, 22, {{1239, 1.5}}, 57, 1.5},
        {1033698, 87, {{1226, 2}}, 117, 2},
        {1033698, 87, {{1225, 7}}, 121, 7},
        {1058853, 162, {{2003, 3.5}}, 121, 3.5},
        {1056186, 170, {{1209, 90.7}}, 627, 90},
        {1029520, 43, {{1261, 1}}, 83, 0},
        {1029975, 63, {{1250, 0}}, 505, 1},
        {1029975, 63, {{1250, 1}}, 505, 4},
        {1029975, 63, {{1250, 2}}, 505, 3},
        {1029975, 63, {{1250, 7}}, 505, 7},
        {1029975, 63, {{1242, 250}}, 142, 2.5},
        {1053013, 137, {{2600, 2}}, 473, 0.02},
        {1053013, 137, {{2606, 8.6}}, 508, 8},
        {1057004, 271, {{1241, 0}}, 733, 3},
        {1057004, 271, {{1241, 2}}, 733, 2},
        {1059470, 306, {{1200, 2}, {1206, 0.5}}, 794, 0.5},
        {1059470, 304, {{1200, 9}, {1207, 30}}, 793, 30},
        {1029503, 50, {{1162, 4.5}}, 47, 4.5},
        {1032069, 81, {{1500, -2.7}}, 143, -2},
        {1034143, 89, {{3020, 1}}, 83, 1},
        {1056188, 175, {{1201, 2}}, 80, 2},
        {1056190, 171, {{1201, 1}}, 618, 1},
        {1029512, 51, {{1058, 0.3}}, 76, 0.3},
        {1060157, 362, {{1, 12}}, 143, 12},
        {1057007, 269, {{1200, 5}, {1207, 7.9}}, 713, 7},
        {1057007, 314, {{1200, 21}, {1334, 3.0}}, 810, 3},
        {1057005, 339, {{1200, 6}, {1234, 4}}, 613, 4},
        {1029510, 58, {{2001, 40}}, 209, 40},
        {1029509, 59, {{2028, 6}}, 496, 6},
        {1029641, 53, {{2020, 3200}}, 236, 3200},
        {1056196, 158, {{1142, 45}}, 562, 45},
        {1031901, 80, {{2049, 0}, {2052, 10}}, 6, 0.1},
        {1031901, 97, {{2049, 1}, {2054, 0.5}}, 13, 0.5},
        {1038882, 109, {{1130, 8}}, 345, 8},
        {1038882, 109, {{1138, 0}}, 135, 1},
        {1031460, 74, {{1360, 1}, {1361, 2}}, 135, 4},
    };
    for (const Sent& sent : cases) {
        SCOPED_TRACE(std::to_string(sent.shader) + " pin " + std::to_string(sent.pin));
        BaseShader* shader = addShader(sent.shader);
        ASSERT_TRUE(shader);
        for (const auto& [id, value] : sent.values) setNumber(shader, id, value);
        ApiNode* node = translate(shader);
        ASSERT_TRUE(node);
        EXPECT_EQ(Int32(node->type()), sent.type);
        EXPECT_FLOAT_EQ(node->getPinFloat(Pin(sent.pin)), Float32(sent.expected));
    }
}

TEST_F(ShaderTranslation, ColorsAndVectorsKeepTheirMeaning) {
    BaseShader* color = addShader(pluginId::RgbSpectrum);
    set(color, 1200, Vector(0.2, 0.4, 0.6));
    EXPECT_EQ(translate(color)->getFloat3(Attribute::value), (Lumora::Float3{0.2F, 0.4F, 0.6F}));

    BaseShader* falloff = addShader(pluginId::LumoraFalloffMap);
    set(falloff, 1164, Vector(0, 0, 1));
    EXPECT_EQ(translate(falloff)->getPinFloat3(Pin(327)), (Lumora::Float3{0, 0, -1}));

    // These are picked as seen on the screen.
    manager.linearWorkflow = 0;
    BaseShader* key = addShader(pluginId::ColorKey);
    set(key, 1501, Vector(0.5));
    const Lumora::Float3 linear = translate(key)->connectedNode(Pin(827))->getFloat3(Attribute::value);
    EXPECT_NEAR(linear.x, 0.2140F, 1e-3F);
}

struct Linked {
    Int32 shader, link, pin;
    Bool passes = false; // a disabled node hands on this input
    Int32 kind = -1;     // value of parameter 1200
};

TEST_F(ShaderTranslation, LinkedShadersWinAndDisabledNodesStepAside) {
    const Linked cases[] = {
        {1029518, 1210, 138},           {1029523, 1120, 138, true}, {1029522, 1224, 123},
        {1033698, 1220, 138},           {1029520, 1250, 122, true}, {1056186, 1200, 240, true},
        {1058853, 2001, 138},           {1029975, 1245, 502},       {1057004, 1244, 502},
        {1029507, 1090, 254},           {1029505, 1131, 238, true}, {1029505, 1130, 6},
        {1029516, 1140, 238, true},     {1038877, 1141, 239},       {1038878, 1140, 238, true},
        {1038879, 1130, 238, true},     {1029511, 1040, 82, true},  {1029514, 1110, 240, true},
        {1029515, 1060, 6, true},       {1056188, 1200, 240, true}, {1056189, 1230, 238, true},
        {1056190, 1200, 240, true},     {1056191, 1220, 240, true}, {1056193, 2000, 240},
        {1056192, 2000, 1, true},       {1029512, 1050, 240, true}, {1059806, 1500, 82, true},
        {1060156, 1040, 240, true},     {1060157, 0, 240, true},    {1059770, 1500, 82, true},
        {1039678, 1264, 240},           {1038882, 1131, 339, true}, {1057005, 1206, 238, true, 6},
        {1057007, 1211, 240, false, 5}, {1029510, 2000, 1},         {1029509, 2021, 211},
        {1029642, 2170, 237},           {1031901, 2050, 240},       {1029508, 1101, 138},
    };
    for (const Linked& linked : cases) {
        SCOPED_TRACE(std::to_string(linked.shader) + " link " + std::to_string(linked.link));
        BaseShader* shader = addShader(linked.shader);
        ASSERT_TRUE(shader);
        if (linked.kind >= 0) set(shader, 1200, linked.kind);
        if (linked.shader == pluginId::CompositeTexture) set(shader, 1900, 1);
        BaseShader* number = linkNumber(shader, linked.link);
        ApiNode* node = translate(shader);
        ASSERT_TRUE(node);
        ApiNode* input = linked.shader == pluginId::CompositeTexture ? node->connectedNodeIx(1)
                                                                     : node->connectedNode(Pin(linked.pin));
        ASSERT_TRUE(input);
        EXPECT_EQ(input->type(), NodeType::floatTexture);
        EXPECT_EQ(input->getFloat(Attribute::value), 0.25F);

        set(shader, 991, true);
        ApiNode* passed = translate(shader);
        EXPECT_EQ(passed != nullptr, linked.passes);
        EXPECT_TRUE(!passed || passed == nodeOf(record, number));
    }
}

TEST_F(ShaderTranslation, EmptyInputsOfMediaAreTheEngines) {
    const std::pair<Int32, Int32> cases[] = {
        {pluginId::AbsorptionMedium, 2000}, {pluginId::ScatteringMedium, 2020}, {pluginId::VolumeMedium, 2320}};
    for (const auto& [type, link] : cases) {
        SCOPED_TRACE(type);
        BaseShader* medium = addShader(type);
        ApiNode* node = translate(medium);
        ASSERT_TRUE(node);
        const ApiNode* own = node->createInternal(Pin::absorption, NodeType::floatTexture);
        EXPECT_EQ(countChanges([&] { translate(medium); }), 0U);
        EXPECT_EQ(node->connectedNode(Pin::absorption), own);

        BaseShader* number = linkNumber(medium, link);
        translate(medium);
        EXPECT_EQ(node->connectedNode(Pin::absorption), nodeOf(record, number));
        medium->GetDataInstance()->SetLink(link, nullptr);
        translate(medium);
        EXPECT_FALSE(node->connectedNode(Pin::absorption));
    }
}

// Such tags stand for the vertex map of the same name; of several with one name only the last does.
TEST_F(ShaderTranslation, TagsStandForAVertexMap) {
    BaseObject* object = BaseObject::Alloc(objectType::type1032271);
    document->InsertObject(object);
    BaseShader* shader = addShader(shaderType::vertexMapShader);
    BaseTag* tag = nullptr;
    for (const Int32 type : {tagType::vertexMap, tagType::type1036475, tagType::type1036475}) {
        tag = object->MakeTag(type, tag);
        ASSERT_TRUE(tag);
        tag->SetName("Weight");
        set(shader, vertexMapShaderParam::tagLink, tag);
        const ApiNode* node = translate(shader);
        ASSERT_TRUE(node);
        EXPECT_EQ(node->getPinString(Pin::attributeName), "Weight");
    }
    set(shader, vertexMapShaderParam::tagLink, tag->GetPred());
    EXPECT_FALSE(translate(shader));
}

TEST_F(ShaderTranslation, TransformsFollowTheirNumbersAndTheirReference) {
    BaseShader* transform = addShader(pluginId::Transform);
    set(transform, 1276, 2.0);
    set(transform, 1277, 4.0);
    transform->GetDataInstance()->SetFloat(1269, 8);
    transform->GetDataInstance()->SetBool(1275, true);
    EXPECT_EQ(translate(transform)->getFloat3(Attribute::scale), (Lumora::Float3{8, 4, 2}));
    transform->GetDataInstance()->SetFloat(1276, 0); // left by a scale of 0
    EXPECT_EQ(translate(transform)->getFloat3(Attribute::scale).y, 8);

    auto* cube = BaseObject::Alloc(objectType::null);
    document->InsertObject(cube);
    cube->SetRelPos({100, 0, 50});
    cube->SetRelScale({2, 2, 2});
    BaseShader* projection = addShader(pluginId::TextureProjection);
    set(projection, 1360, 0);
    set(projection, 1373, 3.0);
    set(projection, 1387, cube);
    const ApiNode* place = translate(projection)->connectedNode(Pin::transform);
    ASSERT_TRUE(place);
    EXPECT_EQ(place->getFloat3(Attribute::translation), (Lumora::Float3{1, 0, -0.5F}));
    EXPECT_EQ(place->getFloat3(Attribute::scale), (Lumora::Float3{2, 3, 2}));
    EXPECT_TRUE(record.flags & MatRecord::tracksObjects);
    set(projection, 1360, 3); // a thrown picture has the scale that was set, also when that is 1
    EXPECT_EQ(translate(projection)->connectedNode(Pin::transform)->getFloat3(Attribute::scale),
              (Lumora::Float3{1, 3, 1}));
    set(projection, 1360, 0);

    auto* group = BaseObject::Alloc(objectType::null); // what turns the group turns the texture
    document->InsertObject(group);
    group->SetRelRot({0.5, 0, 0});
    cube->Remove();
    cube->InsertUnder(group);
    const auto readRotation = [&] {
        return translate(projection)->connectedNode(Pin::transform)->getFloat3(Attribute::rotation);
    };
    EXPECT_NEAR(readRotation().y, 28.65, 0.01);

    group->SetRelRot({0.5, -1, 0.9});
    const Lumora::Float3 turned = readRotation();
    auto* tag = static_cast<TextureTag*>(cube->MakeTag(tagType::texture)); // that lies as the cube does
    tag->SetMl(cube->GetMg());
    set(projection, 1387, static_cast<BaseList2D*>(tag));
    EXPECT_EQ(readRotation(), turned);
}

// Their knots have a place and a colour; what else the host knows of them means nothing here.
TEST_F(ShaderTranslation, GradientsAreSortedByPosition) {
    for (const Int32 type : {pluginId::GradientTexture, pluginId::ToonRampTexture, pluginId::VolumeGradient}) {
        SCOPED_TRACE(type);
        BaseShader* shader = addShader(type);
        Gradient gradient;
        gradient.FlushKnots();
        for (const Float position : {0.8, 0.2, 0.5}) {
            GradientKnot knot;
            knot.position = position;
            knot.color = Vector(position);
            knot.brightness = 0.5;
            knot.bias = 0.2;
            gradient.InsertKnot(knot);
        }
        shader->SetParameter(DescID(1131), GeData(gradient));
        ApiNode* node = translate(shader);
        ASSERT_TRUE(node);
        const Int32 first = node->staticPinCount();
        ASSERT_EQ(node->pinCount(), first + 6);
        EXPECT_EQ(node->getPinFloatIx(first), 0.2F);
        EXPECT_EQ(node->getPinFloatIx(first + 2), 0.5F);
        EXPECT_EQ(node->getPinFloatIx(first + 4), 0.8F);
        EXPECT_NEAR(node->getPinFloat3Ix(first + 1).x, 0.0331, 1e-3);
        EXPECT_NEAR(node->getPinFloat3Ix(first + 5).x, 0.6038, 1e-3);
    }
}

TEST_F(ShaderTranslation, LayersLieInTheirOrder) {
    BaseShader* composite = addShader(pluginId::CompositeTexture);
    set(composite, 1900, 3);
    BaseShader* layers[3];
    for (Int32 i = 0; i < 3; ++i) layers[i] = linkNumber(composite, 2000 + i, i);
    ApiNode* node = translate(composite);
    for (Int32 i = 0; i < 3; ++i) EXPECT_EQ(node->connectedNodeIx(3 - i), nodeOf(record, layers[i]));
    set(composite, 1900, 2);
    translate(composite);
    EXPECT_EQ(node->connectedNodeIx(1), nodeOf(record, layers[1]));
}

class Patterns : public DrawnMaterials {};

// As they come, before anybody sets anything: in the engine, and in what the host computes with them.
TEST_F(Patterns, AreToBeSeen) {
    const auto contrast = [](auto&& brightness) {
        Float least = 1, most = 0;
        for (UInt32 i = 0; i < kEdge * kEdge; ++i) {
            const Float here = brightness(i % kEdge, i / kEdge);
            least = std::min(least, here), most = std::max(most, here);
        }
        return most - least;
    };
    engineStarted = true;
    for (const Int32 type :
         {pluginId::RidgedFractal, pluginId::MarbleTexture, pluginId::TurbulenceTexture, pluginId::NoiseTexture,
          pluginId::SineWaveTexture, pluginId::ChecksMixTexture, pluginId::C4DNoiseTexture}) {
        BaseShader* shader = addShader(type);
        const Picture picture = draw(translate(shader));
        EXPECT_GT(contrast([&](UInt32 x, UInt32 y) { return picture.at(x, y).x; }), 0.1) << type;
        ASSERT_EQ(shader->InitRender(InitRenderStruct(document)), 0);
        ChannelData data;
        const auto sample = [&](UInt32 x, UInt32 y) {
            data.point = Vector(x, y, 0) / Float(kEdge);
            return shader->Sample(data).x;
        };
        EXPECT_GT(contrast(sample), 0.1) << type;
        shader->FreeRender();
    }
    engineStarted = false;
}

// Whatever an input for textures takes, of every kind that it has.
TEST_F(Patterns, AreDrawnByTheEngine) {
    for (const nodes::Node* table : nodes::all()) {
        BaseShader* shader = table->category & kTextureCategories ? addShader(table->host) : nullptr;
        if (!shader) continue;
        const nodes::Row* selector = nodes::findSelector(*table);
        std::vector<Int32> kinds;
        if (selector)
            for (const nodes::Choice& choice : selector->choices) kinds.push_back(choice.id);
        if (kinds.empty()) kinds = {0};
        for (const Int32 kind : kinds) {
            SCOPED_TRACE(std::string(table->className) + " " + std::to_string(kind));
            if (selector) set(shader, selector->value, kind);
            if (ApiNode* node = translate(shader)) draw(node);
        }
    }
}

} // namespace
