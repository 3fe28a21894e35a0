// Nodes, pins and attributes.

#include "startedEngine.h"

#include <limits>

namespace Lumora {
namespace {

// Tests single nodes: which pins a type has, how values are stored and converted, how connections
// own or share other nodes, and how animation is read. The central rule is that a value on a pin
// lives in a node of its own, made on demand and destroyed with the connection. Making a node
// normally fills its pins with such internal nodes, and passing false leaves them empty. A second
// theme is tolerance: wrong pins, wrong types and destroyed nodes give neutral answers.
class Nodes : public StartedEngine {};

// Built from the same definition list by redefining NODE, so a type added there is tested without
// a change here.
constexpr NodeType kAllTypes[] = {
#define NODE(number, name, ...) NodeType::name,
#include "lumora/nodeTypes.def"
#undef NODE
};

TEST_F(Nodes, EveryTypeIsMadeWithItsPins) {
    for (const NodeType type : kAllTypes) {
        // anyType is the wildcard for searches and can't be made, which is checked after the loop.
        if (type == NodeType::anyType) continue;
        ApiNode* node = make(type);
        ASSERT_TRUE(node) << int(type);
        EXPECT_EQ(node->type(), type);
        EXPECT_NE(*ApiInfo::getNodeTypeName(type), '\0');
        // Dynamic pins follow the static ones, and the total has to match both parts for types
        // with and without dynamic pins.
        EXPECT_EQ(node->pinCount(), node->staticPinCount() + node->dynPinCount());
        for (std::int32_t i = 0; i < node->pinCount(); i++) {
            const PinInfo info = node->pinInfoIx(i);
            EXPECT_TRUE(info.valid && !node->pinNameIx(i).empty()) << int(type) << ' ' << i;
            // Ranges are checked for numeric pins. A minimum equal to the maximum, or a step of 0,
            // would leave a slider with nowhere to go.
            if (info.type == PinType::real || info.type == PinType::integer) {
                EXPECT_LT(info.minimum, info.maximum) << node->pinNameIx(i);
                EXPECT_LT(info.sliderMinimum, info.sliderMaximum) << node->pinNameIx(i);
                EXPECT_GT(info.step, 0) << node->pinNameIx(i);
            }
        }
        // Destroyed in each round, so the graph does not fill up with one node of each type.
        node->destroy();
    }
    EXPECT_FALSE(make(NodeType::anyType));
    // A number that belongs to no type gives null, just like the wildcard.
    EXPECT_FALSE(make(NodeType(12345)));
}

TEST_F(Nodes, StaticPinsStandWhereTheyAreExpected) {
    // Dynamic pins are addressed by an index that starts after the static ones, so a changed count
    // here would shift those indexes for callers that use numbers.
    const struct {
        NodeType type;
        std::int32_t count;
    } counts[] = {{NodeType::mesh, 0},
                  {NodeType::objectLayerMap, 2},
                  {NodeType::compositeMaterial, 3},
                  {NodeType::layeredMaterial, 3},
                  {NodeType::layerGroup, 0},
                  {NodeType::displacementMixer, 0},
                  {NodeType::compositeAovOutput, 2},
                  {NodeType::aovOutputGroup, 0},
                  {NodeType::compositeTexture, 1},
                  {NodeType::colorAovOutput, 1},
                  {NodeType::lightMixer, 32}};
    for (const auto& [type, count] : counts) EXPECT_EQ(make(type)->staticPinCount(), count) << int(type);

    ApiNode* mixer = make(NodeType::lightMixer);
    // The 32 pins are 2 single ones and 10 groups of 3. Group 9 is the last: 2 + 27 = 29 is its
    // switch, 30 has three components and 31 has one.
    EXPECT_EQ(mixer->pinTypeIx(2 + 3 * 9), PinType::boolean);
    EXPECT_EQ(mixer->pinInfoIx(3 + 3 * 9).components, 3);
    EXPECT_EQ(mixer->pinInfoIx(4 + 3 * 9).components, 1);
}

TEST_F(Nodes, PinInfoTellsRangesAndChoices) {
    ApiNode* noise = make(NodeType::noiseTexture);
    const PinInfo type = noise->pinInfo(Pin::noiseType);
    EXPECT_EQ(type.type, PinType::choice);
    ASSERT_EQ(type.choices.size(), 4U);
    EXPECT_EQ(type.choices[2].value, 2);
    EXPECT_EQ(type.choices[2].label, "circular");
    // The choices depend on the node type and not on the pin alone: the same noiseType pin has
    // other labels and another number of entries here.
    EXPECT_EQ(make(NodeType::randomMap)->pinInfo(Pin::noiseType).choices[3].label, "hash");
    EXPECT_EQ(make(NodeType::hostNoiseTexture)->pinInfo(Pin::noiseType).choices.size(), 32U);
    EXPECT_EQ(make(NodeType::imageAdjustment)->pinInfo(Pin::blueMapping).choices.size(), 10U);

    const PinInfo octaves = noise->pinInfo(Pin::octaves);
    EXPECT_EQ(octaves.type, PinType::integer);
    EXPECT_EQ(octaves.minimum, 1);
    EXPECT_EQ(octaves.maximum, 16);
    // Asking for a pin the node does not have gives an info marked as invalid.
    EXPECT_FALSE(noise->pinInfo(Pin::kernel).valid);
    // findPin turns the name into an index, and nodePinInfo needs just the type and that index,
    // without a node.
    EXPECT_EQ(ApiInfo::nodePinInfo(NodeType::transform3d, make(NodeType::transform3d)->findPin("scale")).components, 3);
}

TEST_F(Nodes, AValueOnAPinIsTheValueOfItsNode) {
    // One row for each kind of value, with the type of node expected to hold it. The kind of the
    // pin decides, not the C++ type: a float becomes a floatTexture on roughness but a floatValue
    // on the index of refraction.
    const struct {
        NodeType type;
        Pin pin;
        Value value;
        NodeType holder;
    } cases[] = {
        {NodeType::glossyMaterial, Pin::roughness, 0.3F, NodeType::floatTexture},
        {NodeType::glossyMaterial, Pin::diffuse, Float3{0.1F, 0.2F, 0.3F}, NodeType::rgbSpectrum},
        {NodeType::glossyMaterial, Pin::indexOfRefraction, 1.4F, NodeType::floatValue},
        {NodeType::metallicMaterial, Pin::indexOfRefraction, Float2{1.4F, 2}, NodeType::floatValue},
        {NodeType::thinLensCamera, Pin::position, Float3{1, 2, 3}, NodeType::floatValue},
        {NodeType::pathTracingKernel, Pin::maxSamples, 77, NodeType::intValue},
        {NodeType::chaosTexture, Pin::resolution, Int2{40, 50}, NodeType::intValue},
        {NodeType::glossyMaterial, Pin::smooth, true, NodeType::boolValue},
        {NodeType::glossyMaterial, Pin::brdfModel, 2, NodeType::enumValue},
        {NodeType::colorAttribute, Pin::attributeName, "paint", NodeType::stringValue},
    };
    for (const auto& [type, pin, value, holder] : cases) {
        // Made without configuration, so the pin starts empty and the node found later must come
        // from the write.
        ApiNode* node = make(type, false);
        EXPECT_FALSE(node->connectedNode(pin));
        node->setPinValue(pin, value);
        ApiNode* inner = node->connectedNode(pin);
        ASSERT_TRUE(inner) << int(pin);
        EXPECT_EQ(inner->type(), holder) << int(pin);
        // The new node belongs to the pin and to no graph, so it won't be listed among the graph's
        // items.
        EXPECT_FALSE(inner->graphOwned());
        EXPECT_FALSE(inner->graphOwner());
        // Both getters are tried on each kind of value, even where they do not fit, such as three
        // floats from a text. Pin and node have to agree there too.
        EXPECT_EQ(inner->getFloat3(Attribute::value), node->getPinFloat3(pin)) << int(pin);
        EXPECT_EQ(inner->getString(Attribute::value), node->getPinString(pin));

        // The same value again leaves the node alone; a write to the node shows on the pin.
        node->setPinValue(pin, value);
        EXPECT_EQ(node->connectedNode(pin), inner);
        // Writes the whole number 0 into whatever kind the node holds, the text included, and the
        // pin must read 0.
        inner->set(Attribute::value, 0, true);
        EXPECT_EQ(node->getPinFloat(pin), 0);
    }
}

TEST_F(Nodes, ValuesComeBackBitByBit) {
    ApiNode* value = make(NodeType::floatValue);
    // Covers a fraction binary can't hold exactly, negative zero, nearly the largest float, the
    // smallest denormal and infinity. The bits are compared because -0.0 == 0.0 would hide a lost
    // sign.
    for (const float v : {0.1F, -0.0F, 3.4e38F, 1e-45F, std::numeric_limits<float>::infinity()}) {
        value->set(Attribute::value, v, true);
        EXPECT_EQ(std::bit_cast<std::uint32_t>(value->getFloat(Attribute::value)), std::bit_cast<std::uint32_t>(v));
    }
    ApiNode* whole = make(NodeType::intValue);
    // 16777217 is 2 to the power of 24 plus 1, the first whole number a float can't hold. Stored
    // by way of a float it would come back as 16777216.
    for (const std::int32_t v : {0, -1, 16777217, INT32_MIN, INT32_MAX}) {
        whole->set(Attribute::value, v, true);
        EXPECT_EQ(whole->getInt(Attribute::value), v);
    }
    ApiNode* text = make(NodeType::stringValue);
    // A letter beyond ASCII, quotes and a line break have to survive unchanged.
    text->set(Attribute::value, "Ä \"x\"\n", true);
    EXPECT_EQ(text->getString(Attribute::value), "Ä \"x\"\n");
    // A text read as a number gives 0.
    EXPECT_EQ(text->getFloat(Attribute::value), 0);
}

TEST_F(Nodes, NumbersAreTakenInEveryKind) {
    ApiNode* volume = make(NodeType::volume);
    // A whole number goes into a float attribute, and below a float into a switch. The attribute
    // keeps its own kind and converts what is written.
    volume->set(Attribute::velocityScale, 2, false);
    EXPECT_EQ(volume->getFloat(Attribute::velocityScale), 2);
    volume->set(Attribute::velocityGridsOn, 1.0F, false);
    EXPECT_TRUE(volume->getBool(Attribute::velocityGridsOn));
    ApiNode* transform = make(NodeType::transformValue);
    transform->set(Attribute::scale, Float2{2, 3}, true);
    EXPECT_EQ(transform->getFloat2(Attribute::scale), (Float2{2, 3}));
    ApiNode* flag = make(NodeType::boolValue);
    // In plain C++, NaN converts to true. Here it has to be stored as 0.
    flag->set(Attribute::value, std::numeric_limits<float>::quiet_NaN(), true);
    EXPECT_EQ(flag->getInt(Attribute::value), 0);
}

TEST_F(Nodes, WhatIsMissingIsHarmless) {
    ApiNode* node = make(NodeType::mixTexture);
    // No pin at all, a real pin of another node type, and numbers below and above the valid range.
    for (const Pin pin : {Pin::none, Pin::kernel, Pin(-5), Pin(99999)}) {
        node->setPinValue(pin, 1.0F);
        // Connecting a node to itself through a pin it lacks must not leave anything behind.
        node->connectTo(pin, node);
        EXPECT_FALSE(node->createInternal(pin, NodeType::floatValue));
        EXPECT_FALSE(node->hasPin(pin) || node->connectedNode(pin) || node->getPinBool(pin));
        EXPECT_EQ(node->pinType(pin), PinType::none);
        EXPECT_EQ(node->getPinString(pin), "");
    }
    // One below the first, the first past the three pins of this node, and a number far too large.
    for (const std::int32_t index : {-1, 3, 1 << 30}) {
        node->setPinValueIx(index, 1.0F);
        node->connectToIx(index, nullptr);
        EXPECT_FALSE(node->connectedNodeIx(index) || node->createInternalIx(index, NodeType::floatValue));
        EXPECT_EQ(node->getPinFloatIx(index), 0);
        EXPECT_EQ(node->pinNameIx(index), "");
    }
    node->setPinValue("nobody", 1.0F);
    // This attribute does not exist on the node, so the write has no effect and the read gives 0.
    node->set(Attribute::points, 5, true);
    node->set(Attribute(-3), "x", true);
    EXPECT_EQ(node->getInt(Attribute::points), 0);
    // The pin is valid but the type is not. The failed call must leave the pin empty.
    EXPECT_FALSE(node->createInternal(Pin::texture1, NodeType(777)));
    EXPECT_FALSE(node->connectedNode(Pin::texture1));

    node->destroy();
    // Calls on a destroyed node are ignored, a second destroy included, and questions get empty
    // answers.
    node->setPinValue(Pin::amount, 1.0F);
    node->setName("late");
    node->destroy();
    EXPECT_EQ(node->name(), "");
    // Copying a destroyed node or null gives null.
    EXPECT_FALSE(node->toNode() || node->isGraph() || root->copyItemTree(node) || root->copyItemTree(nullptr));
}

// Builds a chain of owners, mix over own over deeper, and lets an unrelated node borrow the
// deepest one. When the chain goes, the borrower's pin must be emptied too.
TEST_F(Nodes, InternalNodesGoWithTheirPin) {
    ApiNode* mix = make(NodeType::mixTexture);
    ApiNode* own = mix->createInternal(Pin::texture1, NodeType::multiplyTexture);
    ApiNode* deeper = own->createInternal(Pin::texture1, NodeType::floatTexture);
    ApiNode* other = make(NodeType::addTexture);
    other->connectTo(Pin::texture2, deeper);
    mix->connectTo(Pin::texture1, own);
    EXPECT_EQ(mix->connectedNode(Pin::texture1), own); // already there
    mix->connectTo(Pin::texture1, deeper);             // would go with the node it replaces
    EXPECT_EQ(mix->connectedNode(Pin::texture1), own);

    mix->connectTo(Pin::texture1, nullptr);
    // One disconnect takes the whole chain along, because each internal node lives only as long as
    // its pin holds it.
    EXPECT_FALSE(own->toNode() || deeper->toNode());
    EXPECT_FALSE(other->connectedNode(Pin::texture2));

    ApiNode* kept = mix->createInternal(Pin::texture2, NodeType::rgbSpectrum);
    // Hands the node from the pin to the graph, so it outlives the mix that made it.
    kept->expandOutOfPin();
    EXPECT_EQ(kept->graphOwner(), root);
    mix->destroy();
    EXPECT_EQ(kept->type(), NodeType::rgbSpectrum);
}

TEST_F(Nodes, DestroyedNodesLeaveAllPinsAndTheirAddress) {
    ApiNode* texture = make(NodeType::checksMixTexture);
    std::vector<ApiNode*> users;
    // Ten pins share one texture. One is released beforehand, so the list of users has a gap when
    // the texture goes.
    for (int i = 0; i < 5; i++) {
        users.push_back(make(NodeType::mixTexture));
        users.back()->connectTo(Pin::texture1, texture);
        users.back()->connectTo(Pin::texture2, texture);
    }
    users[2]->connectTo(Pin::texture1, nullptr);
    texture->destroy();
    for (const ApiNode* user : users)
        EXPECT_FALSE(user->connectedNode(Pin::texture1) || user->connectedNode(Pin::texture2));
    // A new node must not get the address of a destroyed one, because callers may still hold the
    // old pointer and would then reach the wrong node. Many rounds of making and destroying give
    // the allocator ample chance to hand it out again.
    for (int i = 0; i < 10000; i++) {
        ApiNode* next = make(NodeType::floatTexture);
        EXPECT_NE(next, texture);
        next->destroy();
    }
}

TEST_F(Nodes, LinkNodesPassOnWhatHangsOnThem) {
    ApiNode* texture = make(NodeType::noiseTexture);
    ApiNode* output = make(NodeType::textureOutput);
    ApiNode* material = make(NodeType::diffuseMaterial);
    output->connectTo(Pin::input, texture);
    material->connectTo(Pin::diffuse, output);
    EXPECT_EQ(material->connectedNode(Pin::diffuse), output);
    // With true, the search passes through the output node to what is connected behind it. Without
    // it, the link node itself is returned.
    EXPECT_EQ(material->connectedNode(Pin::diffuse, true), texture);

    ApiNode* depth = make(NodeType::floatInput);
    ApiNode* camera = make(NodeType::thinLensCamera);
    camera->connectTo(Pin::focalDepth, depth);
    depth->setPinValue(Pin::input, 4.0F);
    EXPECT_EQ(camera->getPinFloat(Pin::focalDepth), 4);
    // Written through the camera, the value lands on the input pin of the link node. Replacing the
    // link with a new internal node would cut the connection, which the last check rules out.
    camera->setPinValue(Pin::focalDepth, 5.0F);
    EXPECT_EQ(depth->getPinFloat(Pin::input), 5);
    EXPECT_EQ(camera->connectedNode(Pin::focalDepth), depth);
}

TEST_F(Nodes, CountsMakeAndTakeInputs) {
    // The column each tells how many pins one step of the count brings: a gradient knot has two,
    // an input of a geometry group one.
    const struct {
        NodeType type;
        Attribute count;
        std::int32_t each;
    } cases[] = {{NodeType::gradientTexture, Attribute::knotCount, 2},
                 {NodeType::geometryGroup, Attribute::inputCount, 1},
                 {NodeType::compositeMaterial, Attribute::materialSlotCount, 2},
                 {NodeType::displacementMixer, Attribute::mixedLayerCount, 2},
                 {NodeType::compositeTexture, Attribute::layerInputCount, 1},
                 {NodeType::aovOutputGroup, Attribute::dynamicInputCount, 1}};
    for (const auto& [type, count, each] : cases) {
        ApiNode* node = make(type);
        node->set(count, 3, false); // acts at once
        ASSERT_EQ(node->dynPinCount(), 3 * each) << int(type);
        const std::int32_t first = node->staticPinCount();
        ApiNode* input = make(NodeType::placement);
        node->connectToIx(first, input);
        // Occupies the first and the last dynamic pin, one that survives the shrinking and one
        // that does not.
        node->connectToIx(first + 3 * each - 1, input);
        // With two pins for each step, 6 shrink to 4: the pins at offsets 4 and 5 go, and offset 0
        // keeps its node.
        node->set(count, 2, true);
        EXPECT_EQ(node->dynPinCount(), 2 * each);
        EXPECT_EQ(node->connectedNodeIx(first), input);
        // This index is past the end now, so the call must do nothing.
        node->connectToIx(first + 3 * each - 1, nullptr);
        node->set(count, 3, true);
        // The pin is back but must be empty; the old connection may not return with it.
        EXPECT_FALSE(node->connectedNodeIx(first + 3 * each - 1));
        // A negative count is taken as 0.
        node->set(count, -4, true);
        EXPECT_EQ(node->dynPinCount(), 0);
    }
    ApiNode* mesh = make(NodeType::mesh);
    mesh->set(Attribute::materialNames, std::vector<std::string>{"default", "steel"}, false);
    // Unlike the counts above, material names make pins at evaluation, so a caller can set the
    // names and other data first and pay for it once.
    EXPECT_EQ(mesh->dynPinCount(), 0);
    mesh->evaluate();
    ASSERT_EQ(mesh->dynPinCount(), 2);
    // The pins carry the names of the materials, so they can be found by name as well as by index.
    EXPECT_EQ(mesh->pinNameIx(1), "steel");
    EXPECT_EQ(mesh->findPin("steel"), 1);
}

// Callers go straight on to the nodes behind these pins, for example to set a resolution, so a
// configured node must have them without being asked.
TEST_F(Nodes, ConfiguredNodesBringWhatTheModuleWritesInto) {
    ApiNode* target = make(NodeType::renderTarget);
    EXPECT_EQ(target->connectedNode(Pin::camera)->type(), NodeType::thinLensCamera);
    EXPECT_TRUE(target->connectedNode(Pin::filmSettings)->hasPin(Pin::resolution));
    EXPECT_EQ(target->connectedNode(Pin::postProcessing)->type(), NodeType::postProcessing);
    // The search returns the camera that belongs to the target's pin, although the graph does not
    // own it.
    EXPECT_EQ(root->findFirstNode(NodeType::thinLensCamera), target->connectedNode(Pin::camera));

    const struct {
        NodeType type;
        std::vector<Pin> pins;
    } cases[] = {
        {NodeType::panoramicCamera, {Pin::position, Pin::target, Pin::upVector, Pin::autoFocus, Pin::focalDepth}},
        {NodeType::cameraImager, {Pin::ocioView, Pin::ocioLook}},
        {NodeType::imageTexture, {Pin::colorSpace}},
        {NodeType::imageTiles, {Pin::colorSpace}},
        {NodeType::randomWalkMedium, {Pin::stepLength, Pin::scale}},
        {NodeType::uvCoordinate, {Pin::projection}},
        {NodeType::omniLight, {Pin::objectLayer}},
        {NodeType::objectLayer, {Pin::layerColor}},
        {NodeType::spotLight, {Pin::spotMaterial, Pin::medium, Pin::transform, Pin::objectLayer}},
    };
    for (const auto& [type, pins] : cases) {
        const ApiNode* node = make(type);
        for (const Pin pin : pins) EXPECT_TRUE(node->connectedNode(pin)) << int(type) << ' ' << int(pin);
    }
    const ApiNode* spot = make(NodeType::spotLight);
    // Filling reaches through several levels: light, material, emission and distribution.
    EXPECT_TRUE(spot->connectedNode(Pin::spotMaterial)->connectedNode(Pin::emission)->connectedNode(Pin::distribution));
    EXPECT_TRUE(spot->connectedNode(Pin::medium)->connectedNode(Pin::phase));

    ApiNode* bare = make(NodeType::daylightEnvironment, false);
    EXPECT_FALSE(bare->connectedNode(Pin::power));
    // An empty pin reads as its default, and configureEmptyPins must then make a node with that
    // same value, 1. Otherwise filling the pins would change the picture.
    EXPECT_EQ(bare->getPinFloat(Pin::power), 1); // as if it were there
    bare->configureEmptyPins();
    EXPECT_EQ(bare->connectedNode(Pin::power)->getFloat(Attribute::value), 1);
}

TEST_F(Nodes, ClearingAttributesKeepsTheFileName) {
    ApiNode* image = make(NodeType::imageTexture);
    image->set(Attribute::pixelData, std::vector<std::uint8_t>{1, 2, 3, 4}, false);
    image->set(Attribute::pixelSize, Int2{1, 1}, false);
    image->set(Attribute::fileName, "unavailable.file", false);
    // Puts the attributes back to their defaults, except for the file name.
    image->clearAllAttr(true);
    EXPECT_EQ(image->getString(Attribute::fileName), "unavailable.file");
    EXPECT_EQ(image->getInt2(Attribute::pixelSize), Int2());
}

TEST_F(Nodes, AnimatedValuesAreReadAtTheGraphsTime) {
    ApiNode* value = make(NodeType::floatValue);
    // The gaps differ, 1 and then 2, so blending by sample number instead of by time would be
    // noticed.
    const float times[] = {1, 2, 4};
    const std::vector<Float3> samples = {{0, 0, 0}, {10, 20, 30}, {10, 0, 0}};
    ApiChangeManager::update();
    const std::uint64_t level = ApiRenderEngine::getCurrentChangeLevel();
    value->setAnim(Attribute::value, samples, {times, 3, 0, ApiTimeSampling::endTimeAuto(), animationType::standard});
    ApiChangeManager::update();
    // Setting an animation counts as a change by itself, before the time is moved.
    EXPECT_GT(ApiRenderEngine::getCurrentChangeLevel(), level);
    float start = 0, end = 0;
    root->animationTimeSpan(start, end);
    EXPECT_EQ(start, 1);
    EXPECT_EQ(end, 4);
    // At 1.5, halfway between 1 and 2, the value is (5, 10, 15). At 3, halfway between 2 and 4, it
    // is (10, 10, 15). Before the first and after the last sample the nearest one holds.
    const struct {
        float time;
        Float3 value;
    } cases[] = {{0, {0, 0, 0}}, {1.5F, {5, 10, 15}}, {3, {10, 10, 15}}, {9, {10, 0, 0}}};
    for (const auto& [time, expected] : cases) {
        root->updateTime(time);
        EXPECT_EQ(value->time(), time);
        EXPECT_EQ(value->getFloat3(Attribute::value), expected) << time;
    }
    // A plain value replaces the animation, so the span of the graph shrinks to nothing.
    value->set(Attribute::value, 7.0F, true);
    root->animationTimeSpan(start, end);
    EXPECT_EQ(start, end);
    EXPECT_EQ(value->getFloat(Attribute::value), 7);

    // Element after element, each with its samples.
    ApiNode* placement = make(NodeType::placement);
    // Four matrices are two elements with two samples each, and entry 3 holds the running number,
    // so a wrong order shows at once.
    std::vector<Matrix> matrices(4);
    for (int i = 0; i < 4; i++) matrices[std::size_t(i)][3] = float(i);
    // Without a list of times the samples are spaced evenly, here 1 apart from 0 on.
    placement->setAnim(Attribute::transforms, matrices, {nullptr, 2, 1, ApiTimeSampling::endTimeAuto(), 3});
    root->updateTime(0.5F);
    const std::vector<Matrix> read = placement->getMatrixArray(Attribute::transforms);
    ASSERT_EQ(read.size(), 2U);
    // At 0.5 the first element blends 0 and 1 to 0.5, the second 2 and 3 to 2.5. Were the matrices
    // sorted by time first, the first element would blend 0 and 2 and give 1.
    EXPECT_EQ(read[0][3], 0.5F);
    EXPECT_EQ(read[1][3], 2.5F);
}

} // namespace
} // namespace Lumora
