// Every material and shader class that the module has: each parameter, link and switch of its table arrives at its
// place in the engine, and a second conversion changes nothing. The numbers of the tables themselves are proven by the
// cases of the other tests.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "tests/materials/scene.h"

#include <cmath>
#include <set>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using nodes::Conversion, nodes::Input, nodes::Kind, nodes::Off, nodes::Row, table::Val;

namespace {

// Rows of these are sent by hand, and proven one by one beside this test.
constexpr Int32 kByHand[] = {
    pluginId::GradientTexture,   pluginId::ToonRampTexture, pluginId::VolumeGradient, pluginId::CompositeTexture,
    pluginId::DisplacementMixer, pluginId::AOVNode,         pluginId::RenderPassAOV,
};
// These stand for what they lead to.
constexpr Int32 kWithoutNode[] = {pluginId::RefShader, pluginId::NodeGraphTexture, pluginId::CustomValue};

// Disabling these changes nothing.
constexpr Int32 kAlwaysOn[] = {pluginId::LumoraSubMaterial, pluginId::CompositeTextureLayer};

// ---- What the engine should hold

Vector toEngineValue(const Row& row, const GeData& data) {
    // A single number fills all three components, so numbers and vectors can go through the same
    // switch; testValue then looks at x alone for numbers.
    const Vector v = data.GetType() == dataType::typeVector ? data.GetVector() : Vector(data.GetFloat());
    switch (row.conversion) {
    case Conversion::truncate:
    case Conversion::twice:
        // Cut towards zero: 2.7 is expected as 2 and -2.7 as -2.
        return Vector(std::trunc(v.x));
    case Conversion::minusOne:
        return Vector(v.x - 1);
    case Conversion::length:
        // A stored 250 is expected as 2.5.
        return v * 0.01;
    case Conversion::negateZ:
        return {v.x, v.y, -v.z};
    case Conversion::mapped:
    case Conversion::onlyMapped:
        // The first entry for the host's value counts; a value without an entry is expected
        // unchanged.
        for (const nodes::Mapping& mapping : row.mapping)
            if (mapping.host == v.x) return Vector(mapping.engine);
        return v;
    default:
        return v;
    }
}

// The form of the row's pin tells where the engine holds the value: in an attribute of the node,
// on the pin itself, or in a value node that is connected to the pin.
Vector readBack(const ApiNode& node, const Row& row, Pin pin) {
    const auto toVector = [](const Lumora::Float3& v) { return Vector(v.x, v.y, v.z); };
    if (row.pin.form == Input::Form::attribute) return toVector(node.getFloat3(Attribute(row.pin.id)));
    if (row.pin.form != Input::Form::inner) return toVector(node.getPinFloat3(pin));
    const ApiNode* inner = node.connectedNode(pin);
    // NAN fails both comparisons of testValue, so a missing inner node cannot pass for a zero.
    return inner ? toVector(inner->getFloat3(Attribute::value)) : Vector(NAN);
}

// Picks a new value by the type of the row's fallback, not by that of the stored data, so that
// testValue can see an edit arrive.
GeData another(const Row& row, const GeData& present) {
    switch (nodes::fallback(row).type) {
    case Val::Type::boolean:
        return GeData(!present.GetBool());
    case Val::Type::integer:
        // The first choice that is not the present one. Without such a choice the number grows by
        // 2, so 1 becomes 3.
        for (const auto& choice : row.choices)
            if (choice.id != present.GetInt32()) return GeData(choice.id);
        return GeData(present.GetInt32() + 2);
    case Val::Type::vector:
        return GeData(Vector(0.25, 0.5, 0.75));
    default:
        // The step is larger than one so that it also shows after truncation: 0.5 becomes 2.25,
        // which is expected as 2 and no longer as 0.
        return GeData(present.GetFloat() + 1.75);
    }
}

// ----

class EveryNode : public MaterialTest {
protected:
    BaseList2D* make(const nodes::Node& table) {
        BaseList2D* node = BaseList2D::Alloc(table.host);
        // The node needs a place in the scene: materials go into the document, shaders into the
        // fixture's material. A null from Alloc is handed on for the caller to check.
        if (node && node->IsInstanceOf(baseType::material))
            document->InsertMaterial(static_cast<BaseMaterial*>(node));
        else if (node)
            material->InsertShader(static_cast<BaseShader*>(node));
        return node;
    }

    ApiNode* convertOnce(BaseList2D* node) {
        // Clears the marks of the last pass, so that purgeUnused in convert can tell what this
        // pass has used.
        used->resetUsed();
        if (node->IsInstanceOf(baseType::material)) {
            manager.convertMat(static_cast<BaseMaterial*>(node), *used);
            return used->apiMat;
        }
        auto* shader = static_cast<BaseShader*>(node);
        ApiNode* part = convertMaterialPart(manager, shader, *used);
        // The general way is taken only when the shader was not converted as a part of a material.
        return part ? part : convertLumoraNodes(manager, nullptr, Pin::none, shader, used);
    }
    // Again when a pin may have held what was destroyed, as the check pass does.
    ApiNode* convert(BaseList2D* node) {
        ApiNode* made = convertOnce(node);
        // When something was purged, the node of the second pass is returned, as the first one may
        // be out of date.
        return used->purgeUnused() ? convertOnce(node) : made;
    }

    void testRows(const nodes::Node& table, BaseList2D* node, Int32 kind);
    void testValue(BaseList2D* node, const Row& row, Pin pin);
    void testLink(BaseList2D* node, const Row& row, Pin pin);
    void testDisabled(const nodes::Node& table, BaseList2D* node);

    // The record that conversions write to and that nodeOf searches. The test points it at the
    // material's own record when the node is a material, so it must be set before convert is
    // called.
    MatRecord* used = &record;
    // Rows that found their pin in at least one kind. It fills up over the kinds of a table, and
    // the end of the test looks for the rows that are missing from it.
    std::set<const Row*> sent;
};

void EveryNode::testValue(BaseList2D* node, const Row& row, Pin pin) {
    const Val missing = nodes::fallback(row);
    // Texts and files have no number that readBack could compare.
    if (missing.type == Val::Type::text || missing.type == Val::Type::file) return;
    const GeData* stored = node->GetDataInstance()->GetDataPointer(row.value);
    // A parameter that nobody has set may have no stored data; the table's fallback is then what
    // the engine should show.
    const GeData start = stored ? *stored : toData(missing);
    const auto expect = [&](const GeData& value) {
        const Vector got = readBack(*convert(node), row, pin), expected = toEngineValue(row, value);
        if (missing.type == Val::Type::vector)
            EXPECT_LT((got - expected).GetLength(), 1e-5);
        else
            EXPECT_FLOAT_EQ(Float32(got.x), Float32(expected.x));
    };
    expect(start);
    // First a different value, then the start again. This proves the edit in both directions and
    // leaves the node as the next row expects it.
    for (const GeData& value : {another(row, start), start}) {
        node->SetParameter(DescID(row.value), value);
        expect(value);
    }
}

void EveryNode::testLink(BaseList2D* node, const Row& row, Pin pin) {
    BaseShader* number = linkNumber(node, row.link);
    const ApiNode* input = convert(node)->connectedNode(pin);
    ASSERT_TRUE(input);
    // The input is either the node that the record keeps for the number, or one that does not
    // belong to the graph.
    EXPECT_TRUE(input == nodeOf(*used, number) || !input->graphOwned());
    EXPECT_EQ(input->type(), NodeType::floatTexture);
    EXPECT_EQ(input->getFloat(Attribute::value), 0.25F);

    if (row.off != Off::ignored) {
        set(node, row.toggle, false);
        input = convert(node)->connectedNode(pin);
        // With the switch off, three settings still leave a number at the pin: 1 for one, 0 for
        // zero and black. With the others the pin must be empty.
        const Bool hasNumber = row.off == Off::zero || row.off == Off::one || row.off == Off::black;
        ASSERT_EQ(input != nullptr, hasNumber);
        EXPECT_TRUE(!input || input->getFloat(Attribute::value) == (row.off == Off::one ? 1 : 0));
        set(node, row.toggle, true);
    }
    set(node, row.link, static_cast<BaseShader*>(nullptr));
    // Freed only after the link was cleared, or the node would still refer to a shader that is
    // gone.
    BaseShader::Free(number);
}

void EveryNode::testRows(const nodes::Node& table, BaseList2D* node, Int32 kind) {
    const ApiNode* made = convert(node);
    ASSERT_TRUE(made);
    EXPECT_TRUE(table.variants.empty() || made->type() == variantOf(table, kind).type);
    for (const Row& row : table.rows) {
        // Rows without a pin, rows that this kind does not send and special rows have nothing to
        // compare here.
        if (row.pin.form == Input::Form::none || !row.when.sent.has(kind) || row.kind == Kind::special) continue;
        Pin pin = Pin(row.pin.id);
        if (row.pin.form != Input::Form::attribute) {
            // A type without the row's first pin may have the other one. If both are missing, or
            // the pin that the row needs is, the row is left for another kind and not noted in
            // sent.
            if (!made->hasPin(pin) && row.otherwise != Pin{}) pin = row.otherwise;
            if (!made->hasPin(pin) || (row.needs != Pin{} && !made->hasPin(row.needs))) continue;
        }
        sent.insert(&row);
        SCOPED_TRACE("parameter " + std::to_string(row.value) + ", link " + std::to_string(row.link));
        switch (row.kind) {
        case Kind::floatPair:
        case Kind::colorPair:
            testValue(node, row, pin);
            // Pairs have a value and a link, so they also go through the test of the pure links.
            [[fallthrough]];
        case Kind::linearPair:
        case Kind::channel:
        case Kind::link:
        case Kind::transform:
        case Kind::projection:
            testLink(node, row, pin);
            break;
        case Kind::value:
        case Kind::choice:
            testValue(node, row, pin);
            break;
        default:
            break;
        }
        // The tests above convert the node many times and may have replaced it, so it is fetched
        // anew before the next row asks for its pins.
        made = convert(node);
    }
}

void EveryNode::testDisabled(const nodes::Node& table, BaseList2D* node) {
    const ApiNode* enabled = convert(node);
    set(node, nodeEntry::nodeDisabled, true);
    const Bool isAlwaysOn = std::ranges::count(kAlwaysOn, table.host);
    // Compares the nodes themselves: a class that is always on must keep the same node, the others
    // must give none.
    EXPECT_EQ(convert(node), isAlwaysOn ? enabled : nullptr);
    // A disabled node with such a link may give nothing or the very node of the linked shader, but
    // no node of its own.
    if (table.passLink >= 0) {
        BaseShader* number = linkNumber(node, table.passLink);
        const ApiNode* passed = convert(node);
        EXPECT_TRUE(!passed || passed == nodeOf(*used, number));
    }
    set(node, nodeEntry::nodeDisabled, false);
}

// Takes each table whose class is registered, makes one node of it and runs through its kinds.
// Each kind is tested row by row and then converted twice to show that the second time is free of
// changes.
TEST_F(EveryNode, SendsEachParameterToItsPlaceAndNothingTwice) {
    for (const nodes::Node* table : nodes::all()) {
        if (!findNodeClass(table->host) || std::ranges::count(kWithoutNode, table->host)) continue;
        SCOPED_TRACE(std::string(table->className));
        BaseList2D* node = make(*table);
        ASSERT_TRUE(node);
        const Bool isMaterial = node->IsInstanceOf(baseType::material),
                   isByHand = std::ranges::count(kByHand, table->host);
        Int32 selector = -1;
        std::set<Int32> kinds;
        for (const Row& row : table->rows) {
            // Switches go on first, because testLink expects a linked number to arrive.
            if (row.toggle >= 0) set(node, row.toggle, true);
            // These nodes skip testRows, but with filled links the check for a second conversion
            // has something to work on.
            if (isByHand && row.kind == Kind::link) linkNumber(node, row.link);
            if (row.kind != Kind::selector) continue;
            selector = row.value;
            // The choices of the selector are the kinds to test; a table without a selector is
            // tested once, as kind 0.
            for (const auto& choice : row.choices) kinds.insert(choice.id);
        }
        if (table->host == pluginId::TriplanarTexture) set(node, nodes::triplanar::singleTexture, false);
        if (selector < 0) kinds = {0};
        for (const Int32 kind : kinds) {
            SCOPED_TRACE("kind " + std::to_string(kind));
            if (selector >= 0) set(node, selector, kind);
            used = isMaterial ? manager.addMaterial(static_cast<BaseMaterial*>(node)) : &record;
            if (!isByHand) testRows(*table, node, kind);
            if (!isMaterial) testDisabled(*table, node);

            // Brings the node back up to date after testDisabled. The update then settles these
            // changes, so that the level read next belongs to a scene at rest.
            convert(node);
            Lumora::ApiChangeManager::update();
            const std::uint64_t level = Lumora::ApiRenderEngine::getCurrentChangeLevel();
            EXPECT_EQ(countChanges([&] { convert(node); }), 0U);
            Lumora::ApiChangeManager::update();
            // The second proof beside countChanges: the engine itself must not have noticed a
            // change either.
            EXPECT_EQ(Lumora::ApiRenderEngine::getCurrentChangeLevel(), level);
        }
        // Can be asked only after the last kind, since a row may have its pin in just one of them.
        for (const Row& row : table->rows)
            EXPECT_TRUE(isByHand || row.pin.form == Input::Form::none || row.kind == Kind::special ||
                        sent.contains(&row))
                << "parameter " << row.value << ", link " << row.link << ": no kind of the node has its pin";
    }
}

} // namespace
