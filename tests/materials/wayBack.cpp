// From the engine back to the host: each class with every parameter away from its default goes to the engine and back,
// and what the engine then gets is what it got before.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toHost/matConverter.h"
#include "tests/materials/scene.h"
#include "tests/support/module.h"

#include <map>
#include <regex>
#include <set>
#include <sstream>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using nodes::Kind, nodes::Row, table::Val;

namespace {

// Documents of the engine's own program are read for materials that hold textures; these hold none.
constexpr Int32 kOneWay[] = {pluginId::LumoraPortal, pluginId::ClippingMaterial, pluginId::ShadowCatcherMaterial};

// These have no node of their own: they stand for what they lead to.
constexpr Int32 kWithoutNode[] = {pluginId::RefShader, pluginId::NodeGraphTexture, pluginId::CustomValue};

// One line for each value and input below the node.
void describe(const ApiNode* node, const std::string& path, std::map<std::string, std::string>& lines) {
    if (!node) return;
    std::ostringstream line;
    line << Int32(node->type());
    for (const Attribute attribute : {Attribute::value, Attribute::scale, Attribute::rotation, Attribute::translation,
                                      Attribute::iesScaling, Attribute::channelFormat}) {
        const Lumora::Float3 v = node->getFloat3(attribute);
        line << " " << v.x << "," << v.y << "," << v.z;
    }
    line << " " << node->getInt(Attribute::colorSpace) << node->getString(Attribute::ocioColorSpaceName);
    for (const std::string& file : node->getStringArray(Attribute::fileName)) line << " " << file;
    lines[path] = line.str() + " " + node->getString(Attribute::fileName);
    if (path.size() > 200) return;
    for (Int32 i = 0; i < node->pinCount(); ++i) {
        const std::string pin = path + "/" + node->pinNameIx(i);
        if (const ApiNode* input = node->connectedNodeIx(i)) {
            describe(input, pin, lines);
        } else {
            const Lumora::Float3 v = node->getPinFloat3Ix(i);
            lines[pin] = std::to_string(v.x) + "," + std::to_string(v.y) + "," + std::to_string(v.z);
        }
    }
}

class WayBack : public MaterialTest {
protected:
    void changeAll(const nodes::Node& table, BaseList2D* node, Int32 kind, Bool links) {
        for (const Row& row : table.rows) {
            if (row.toggle >= 0) set(node, row.toggle, true);
            if (row.pin.form == nodes::Input::Form::none || !row.when.sent.has(kind)) continue;
            if (row.value >= 0) change(node, row);
            if (links && row.link >= 0 && row.kind != Kind::material) linkNumber(node, row.link);
        }
    }
    static void change(BaseList2D* node, const Row& row) {
        const Val missing = nodes::fallback(row);
        const BaseContainer& data = *node->GetDataInstance();
        switch (missing.type) {
        case Val::Type::boolean:
            return set(node, row.value, !data.GetBool(row.value, missing.toBool()));
        case Val::Type::integer:
            for (const auto& choice : row.choices)
                if (choice.id != data.GetInt32(row.value, missing.toInt())) return set(node, row.value, choice.id);
            return set(node, row.value, data.GetInt32(row.value, missing.toInt()) + 2);
        case Val::Type::vector:
            return set(node, row.value, Vector(0.25, 0.5, 0.75));
        case Val::Type::real:
            return set(node, row.value, data.GetFloat(row.value, missing.toFloat()) + 1.75);
        default:
            return;
        }
    }
    ApiNode* convert(BaseList2D* node) {
        const Bool isMaterial = node->IsInstanceOf(baseType::material);
        MatRecord& used =
            isMaterial ? *manager.addMaterial(static_cast<BaseMaterial*>(node)) : *records.emplace_back(new MatRecord);
        ApiNode* made = nullptr;
        for (Int32 pass = 0; pass < 2; ++pass) {
            used.resetUsed();
            if (isMaterial) {
                manager.convertMat(static_cast<BaseMaterial*>(node), used);
                made = used.apiMat;
            } else {
                auto* shader = static_cast<BaseShader*>(node);
                made = convertMaterialPart(manager, shader, used);
                if (!made) made = convertLumoraNodes(manager, nullptr, Pin::none, shader, &used);
            }
            used.purgeUnused();
        }
        return made;
    }
    void testNode(const nodes::Node& table, Int32 selector, Int32 kind, Bool links);

    std::vector<std::unique_ptr<MatRecord>> records;
};

} // namespace

void WayBack::testNode(const nodes::Node& table, Int32 selector, Int32 kind, Bool links) {
    BaseList2D* node = BaseList2D::Alloc(table.host);
    const Bool isMaterial = node->IsInstanceOf(baseType::material);
    if (isMaterial)
        document->InsertMaterial(static_cast<BaseMaterial*>(node));
    else
        material->InsertShader(static_cast<BaseShader*>(node));
    if (selector >= 0) set(node, selector, kind);
    changeAll(table, node, kind, links);
    ApiNode* sent = convert(node);
    ASSERT_TRUE(sent);

    MatConverter converter;
    BaseList2D* back = isMaterial ? static_cast<BaseList2D*>(converter.createMaterialFromNode(sent))
                                  : converter.nodeToShader(addMaterial(), sent);
    ASSERT_TRUE(back);
    if (isMaterial) { // filled again
        EXPECT_EQ(converter.createMaterialFromNode(sent), back);
        converter.nodeToMaterial(static_cast<BaseMaterial*>(node), *sent);
        EXPECT_TRUE(table.variants.empty() || getPrmInt(node, selector, kind) == kind);
    }
    std::map<std::string, std::string> before, after;
    describe(sent, "", before);
    describe(convert(back), "", after);
    for (const auto& [path, line] : before) EXPECT_EQ(after[path], line) << path;
}

TEST_F(WayBack, EveryNodeComesBackAsItWent) {
    for (const nodes::Node* table : nodes::all()) {
        if (!findNodeClass(table->host) || std::ranges::count(kOneWay, table->host) ||
            std::ranges::count(kWithoutNode, table->host))
            continue;
        std::set<Int32> kinds;
        const Row* selector = nodes::findSelector(*table);
        if (selector)
            for (const auto& choice : selector->choices) kinds.insert(choice.id);
        else
            kinds = {0};
        for (const Int32 kind : kinds)
            for (const Bool links : {false, true}) {
                SCOPED_TRACE(std::string(table->className) + " " + std::to_string(kind) + (links ? " linked" : ""));
                testNode(*table, selector ? selector->value : -1, kind, links);
            }
    }
}

TEST_F(WayBack, TheLogNamesEachNode) {
    const struct {
        Int32 type, kind;
        const char* line;
    } cases[] = {{pluginId::DirtTexture, 0, "ApiNode:node DIRT \n"},
                 {pluginId::CustomTexture, 11, "ApiNode:node TEX_Z_DEPTH \n"},
                 {pluginId::GaussianSpectrum, 0, "ApiNode:node GAUSSIANSPECTRUM val=0\n"},
                 {pluginId::GradientTexture, 0, "ApiNode:node GRADIENT_TEXTURE knot:2  2\n"}};
    logMask = LOG_RENDER | LOG_MAT;
    for (const auto& each : cases) {
        BaseShader* shader = addShader(each.type);
        shader->SetName("node");
        set(shader, 1200, each.kind);
        if (each.type == pluginId::GradientTexture) shader->GetDataInstance()->SetCustomData(1131, Gradient());
        const ApiNode* sent = convert(shader);
        newLog();
        MatConverter().nodeToShader(addMaterial(), sent);
        const std::string log = newLog();
        EXPECT_NE(log.find(each.line), std::string::npos) << log;
    }
    newLog();
    BaseMaterial* made = addMaterial();
    made->SetName("Velvet");
    MatConverter().createMaterialFromNode(convert(made));
    const std::string log = newLog();
    EXPECT_TRUE(std::regex_search(log, std::regex("create C4Dmat from:  [0-9a-fx]+ mat:Velvet tip:\\w+"))) << log;
}

// Files of the engine's own program write only what was changed.
TEST_F(WayBack, MaterialsThatSayNothingLookLikeTheEnginesOwn) {
    constexpr NodeType kTypes[] = {NodeType::diffuseMaterial,   NodeType::glossyMaterial, NodeType::specularMaterial,
                                   NodeType::metallicMaterial,  NodeType::toonMaterial,   NodeType::hairMaterial,
                                   NodeType::universalMaterial, NodeType::standardSurface};
    const auto shown = [](const ApiNode& node, Int32 pin) {
        const ApiNode* inner = node.connectedNodeIx(pin);
        if (inner && inner->type() == NodeType::floatTexture) return Vector(inner->getFloat(Attribute::value));
        const Lumora::Float3 v = inner ? inner->getFloat3(Attribute::value) : node.getPinFloat3Ix(pin);
        return Vector(v.x, v.y, v.z);
    };
    for (const NodeType type : kTypes) {
        SCOPED_TRACE(Int32(type));
        ApiNode* node = ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), true);
        const ApiNode* sent = convert(MatConverter().createMaterialFromNode(node));
        ASSERT_TRUE(sent && sent->type() == type);
        for (Int32 i = 0; i < node->pinCount(); ++i) EXPECT_EQ(shown(*sent, i), shown(*node, i)) << node->pinNameIx(i);
    }
}

TEST_F(WayBack, ScriptsComeBackWithTheirParameters) {
    enum : Int32 { code = 1901, texture = 2000, boolean = 3100, integer = 3200, number = 3300, vector = 3400 };
    BaseShader* script = BaseShader::Alloc(pluginId::OslTexture);
    material->InsertShader(script);
    set(script, code, String(R"(shader s(
        int on = 1 [[ string widget = "checkBox" ]], int count = 4, float size = 0.5, float other = 2,
        vector at = vector(1, 2, 3), color left = 0.25, color right = 0.5, output color c = 0)
    { c = on * count * size * other * at * left * right; })"));
    convert(script); // makes the parameters
    set(script, boolean, false);
    set(script, integer, 7);
    set(script, number, 0.0);
    set(script, vector, Vector(4, 5, 6));
    linkNumber(script, texture);
    const ApiNode* sent = convert(script);

    MatConverter converter;
    BaseShader* back = converter.nodeToShader(addMaterial(), sent);
    ASSERT_TRUE(back);
    EXPECT_FALSE(getPrmBool(back, boolean, true));
    EXPECT_EQ(getPrmInt(back, integer, 0), 7);
    EXPECT_EQ(getPrmFloat(back, number, 1), 0);
    EXPECT_EQ(getPrmFloat(back, number + 1, 0), 2);
    EXPECT_EQ(getPrmVector(back, vector, {}), Vector(4, 5, 6));
    EXPECT_TRUE(getPrmLink(back, texture));
    EXPECT_FALSE(getPrmLink(back, texture + 1)); // the script's own colour
    std::map<std::string, std::string> before, after;
    describe(sent, "", before);
    describe(convert(back), "", after);
    EXPECT_EQ(before, after);
}

TEST_F(WayBack, WhatIsSwitchedOffKeepsItsTexturesAndValues) {
    enum : Int32 {
        kind = 2509,
        glossy = 2511,
        specular = 2523,
        bump = 2539,
        emission = 2557,
        specularOn = 2564,
        bumpOn = 2569,
        emissionOn = 2575,
        layerOn = 2629,
        layer,
    };
    set(material, kind, glossy);
    for (const Int32 part : {specularOn, emissionOn, bumpOn, layerOn}) set(material, part, false);
    set(material, specular, 0.75);
    set(material, layer, addShader(pluginId::MaterialLayer));
    set(material, emission, addShader(pluginId::TextureEmission));
    set(material, bump, addShader(pluginId::MarbleTexture));
    MatConverter().nodeToMaterial(material, *convert(material));
    EXPECT_EQ(getPrmFloat(material, specular, 0), 0.75);
    for (const Int32 link : {emission, bump, layer}) EXPECT_TRUE(getPrmLink(material, link)) << link;
}

TEST_F(WayBack, AKnotGivesUpTheTextureThatTheEngineHasTakenOut) {
    enum : Int32 { knots = 1131, firstKnot = 1141, secondKnot, inputsOn = 1138 };
    BaseShader* gradient = addShader(pluginId::GradientTexture);
    gradient->GetDataInstance()->SetCustomData(knots, Gradient());
    set(gradient, inputsOn, 1);
    for (const Int32 link : {firstKnot, secondKnot}) set(gradient, link, addShader(pluginId::MarbleTexture));
    ApiNode* sent = convert(gradient);
    BaseMaterial* owner = addMaterial();
    const BaseShader* back = MatConverter().nodeToShader(owner, sent);
    ASSERT_TRUE(getPrmLink(back, firstKnot) && getPrmLink(back, secondKnot));
    setInnerValue(*sent, sent->staticPinCount() + 3, NodeType::rgbSpectrum, Vector(1, 0, 0));
    ASSERT_EQ(MatConverter().nodeToShader(owner, sent), back);
    EXPECT_TRUE(getPrmLink(back, firstKnot));
    EXPECT_FALSE(getPrmLink(back, secondKnot));
}

TEST_F(WayBack, AGradientWithoutKnotsStaysOneFromBlackToWhite) {
    enum : Int32 { startColor = 1134, endColor = 1136 };
    const ApiNode* plain = ApiNode::create(NodeType::gradientTexture, Lumora::ApiProjectManager::rootNodeGraph(), true);
    const BaseShader* back = MatConverter().nodeToShader(material, plain);
    EXPECT_EQ(getPrmVector(back, startColor, Vector(1)), Vector());
    EXPECT_EQ(getPrmVector(back, endColor, Vector()), Vector(1));
}

TEST_F(WayBack, AProjectionGivesUpTheTransformThatTheEngineHasTakenOut) {
    enum : Int32 { kind = 1360, transform = 1365, scale = 1372 };
    BaseShader* projection = addShader(pluginId::TextureProjection);
    set(projection, kind, 1); // which can be placed
    set(projection, transform, addShader(pluginId::Transform));
    ApiNode* sent = convert(projection);
    BaseMaterial* owner = addMaterial();
    const BaseShader* back = MatConverter().nodeToShader(owner, sent);
    ASSERT_TRUE(getPrmLink(back, transform));
    getInnerNode(*sent, Pin::transform, NodeType::transformValue)->set(Attribute::scale, Lumora::Float3{4, 1, 1}, true);
    ASSERT_EQ(MatConverter().nodeToShader(owner, sent), back);
    EXPECT_FALSE(getPrmLink(back, transform));
    EXPECT_EQ(getPrmFloat(back, scale, 0), 4);
}

TEST_F(WayBack, MaterialsBringTheirPartsBack) {
    enum : Int32 { count = 1200, firstPart = 1300, firstMask = 1342 };
    enum : Int32 { layerKind = 1191, kind = 1400, bump = 1414, color = 1437, layerOn = 1489, layer = 1504 };
    for (const Int32 type : {pluginId::LumoraBlendMaterial, pluginId::LumoraLayeredMaterial}) {
        SCOPED_TRACE(type);
        const Bool isLayered = type == pluginId::LumoraLayeredMaterial;
        BaseMaterial* made = addMaterial(type);
        set(made, count, 3);
        for (Int32 i = 0; i < 3; ++i) {
            BaseShader* part =
                addShader(isLayered && i > 0 ? pluginId::MaterialLayer : pluginId::LumoraSubMaterial, made);
            set(made, firstPart + i, part);
            set(part, isLayered && i > 0 ? layerKind : kind, 4 * i);
            set(part, color, Vector(0.25 * i, 0.5, 0.75));
            linkNumber(part, bump, 0.125);
            if (isLayered) continue;
            BaseShader* varnish = addShader(pluginId::MaterialLayer, made);
            set(varnish, layerKind, 16);
            set(part, layer, varnish);
            set(part, layerOn, true);
        }
        if (!isLayered) {
            set(made, firstMask + 1, 0.25);
            linkNumber(made, firstMask + 2, 0.5);
        }
        const ApiNode* sent = convert(made);
        BaseMaterial* back = MatConverter().createMaterialFromNode(const_cast<ApiNode*>(sent));
        ASSERT_TRUE(back && back != made && back->GetType() == type);
        std::map<std::string, std::string> before, after;
        describe(sent, "", before);
        describe(convert(back), "", after);
        EXPECT_GT(before.size(), 40U);
        for (const auto& [path, line] : before) EXPECT_EQ(after[path], line) << path;

        getPrmLink(back, firstPart)->SetName("Varnish");
        MatConverter().nodeToMaterial(back, *sent);
        EXPECT_EQ(getPrmLink(back, firstPart)->GetName(), "Varnish");
    }
}

// What has no engine node was sent as pixels.
TEST_F(WayBack, BakedTexturesComeBackAsFiles) {
    BaseShader* noise = BaseShader::Alloc(shaderType::noiseShader);
    material->InsertShader(noise);
    set(noise, nodeEntry::bakeMode, 128);
    const ApiNode* sent = convert(noise);
    ASSERT_TRUE(sent);
    BaseShader* back = MatConverter().nodeToShader(addMaterial(), sent);
    ASSERT_TRUE(back && back->GetType() == pluginId::ImageTexture);
    const Filename file(back->GetDataInstance()->GetString(1100));
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    ASSERT_EQ(picture->Init(file), imageResult::IMAGERESULT_OK) << file.GetString().ToUtf8();
    EXPECT_EQ(picture->GetBw(), 128);
}

TEST_F(WayBack, ImagesComeBackWithTheirFiles) {
    enum : Int32 { file = 1100, imageSpace = 1118, columns = 1114, rows, tileSpace = 1123 };
    const std::string folder = home.path;
    for (const char* name : {"wood.png", "tile_03_07.png"}) {
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        image->Init(2, 2, 24);
        image->Save(Filename(folder + "/" + name), fileFormat::FILTER_PNG, nullptr, 0);
    }
    const struct {
        Int32 type;
        const char* name;
        Int32 colorSpace;
    } cases[] = {{pluginId::ImageTexture, "wood.png", imageSpace},
                 {pluginId::ImageTexture, "gone.png", imageSpace},
                 {pluginId::ImageTiles, "tile_03_07.png", tileSpace}};
    for (const auto& [type, name, colorSpace] : cases) {
        SCOPED_TRACE(name);
        BaseShader* image = BaseShader::Alloc(type);
        material->InsertShader(image);
        const String path(folder + "/" + name);
        set(image, file, path);
        set(image, colorSpace, 1);
        if (type == pluginId::ImageTiles) set(image, columns, 2), set(image, rows, 3);
        const ApiNode* sent = convert(image);
        ASSERT_TRUE(sent);
        MatConverter converter;
        BaseShader* back = converter.nodeToShader(addMaterial(), sent);
        ASSERT_TRUE(back);
        std::map<std::string, std::string> before, after;
        describe(sent, "", before);
        describe(convert(back), "", after);
        EXPECT_EQ(before, after);
    }
}
