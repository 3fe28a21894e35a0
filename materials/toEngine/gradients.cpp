// Colour ramps. Their engine nodes have two inputs for each knot behind the fixed ones: its position and its colour.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/nodes/parameter.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <functional>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

namespace param = nodes::gradientNode;

struct Knot {
    Float position;
    Vector color;
};

// By position; of several at one place the one that was added last comes first.
std::vector<Knot> sortKnots(const Gradient& gradient) {
    std::vector<Knot> knots;
    for (Int32 i = gradient.GetKnotCount(); i-- > 0;) {
        const GradientKnot knot = gradient.GetKnot(i);
        knots.push_back({knot.position, TransformColor(knot.color, colorCode::srgbToLinear)});
    }
    std::ranges::stable_sort(knots, {}, &Knot::position);
    return knots;
}

// `takes`: the knot's colour input has another source.
void sendKnots(ApiNode& node, const std::vector<Knot>& knots, NodeType valueType,
               const std::function<Bool(Int32 knot, Int32 index)>& takes = {}) {
    if (setAttribute(node, Attribute::knotCount, Int32(knots.size()))) node.evaluate();
    Int32 index = node.staticPinCount();
    for (std::size_t i = 0; i < knots.size(); ++i, index += 2) {
        setInnerValue(node, index, NodeType::floatValue, knots[i].position);
        if (!takes || !takes(Int32(i), index + 1)) setInnerValue(node, index + 1, valueType, knots[i].color);
    }
}

const Gradient* getGradient(const BaseList2D* node) {
    return node->GetDataInstance()->GetCustomData<Gradient>(param::knots);
}

ApiNode* translateGradient(const ShaderCall& call) {
    auto& [manager, record, shader, owner, pin] = call;
    ApiNode* node = call.isDisabled() ? nullptr : manager.getOrCreateNode(record, shader, 0, NodeType::gradientTexture);
    if (!node) return nullptr;
    const Bool ownInputs = getPrmInt(shader, param::inputsOn, 0) != 0;
    const auto getInput = [&](Int32 link) { return ownInputs ? call.takeTexture(link) : nullptr; };
    Vector start = getPrmVector(shader, param::startColor, Vector());
    Vector end = getPrmVector(shader, param::endColor, Vector());
    if (const Gradient* gradient = getGradient(shader)) {
        const std::vector<Knot> knots = sortKnots(*gradient);
        connectNode(*node, Pin::input, call.takeTexture(param::inputLink));
        sendKnots(*node, knots, NodeType::rgbSpectrum, [&](Int32 knot, Int32 index) -> Bool {
            ApiNode* input = getInput(param::firstKnotLink + knot);
            if (input) connectNode(*node, index, input);
            return input != nullptr;
        });
        if (!knots.empty()) start = knots.front().color, end = knots.back().color;
    }
    setPin(*node, Pin::rampInterpolation, getPrmInt(shader, param::interpolation, 0) + 1);
    for (const auto& [place, link, color] :
         {std::tuple(Pin::minimum, param::startLink, start), std::tuple(Pin::maximum, param::endLink, end)}) {
        if (ApiNode* input = getInput(link))
            connectNode(*node, place, input);
        else
            setInnerValue(*node, place, NodeType::rgbSpectrum, color);
    }
    return node;
}

ApiNode* translateToonRamp(const ShaderCall& call) {
    ApiNode* node = call.isDisabled()
                        ? nullptr
                        : call.manager.getOrCreateNode(call.record, call.shader, 0, NodeType::toonRampTexture);
    if (!node) return nullptr;
    setPin(*node, Pin::rampInterpolation, getPrmInt(call.shader, param::interpolation, 0) + 1);
    if (const Gradient* gradient = getGradient(call.shader)) setGradientKnots(*node, gradient, NodeType::floatValue);
    return node;
}

ApiNode* translateVolumeGradient(const ShaderCall& call) {
    ApiNode* node = call.isDisabled()
                        ? nullptr
                        : call.manager.getOrCreateNode(call.record, call.shader, 0, NodeType::volumeGradient);
    if (!node) return nullptr;
    std::vector<Knot> knots;
    if (const Gradient* gradient = getGradient(call.shader)) knots = sortKnots(*gradient);
    if (!knots.empty()) sendKnots(*node, knots, NodeType::floatValue);
    setInnerValue(*node, Pin::minimum, NodeType::floatValue, knots.empty() ? Vector() : knots.front().color);
    setInnerValue(*node, Pin::maximum, NodeType::floatValue, knots.empty() ? Vector() : knots.back().color);
    setInnerValue(*node, Pin::maxValue, NodeType::floatValue, getPrmFloat(call.shader, param::volumeMaximum, 0));
    setPin(*node, Pin::rampInterpolation, getPrmInt(call.shader, param::volumeInterpolation, 0) + 1);
    return node;
}

constexpr ShaderCase kCases[] = {
    {pluginId::GradientTexture, translateGradient},
    {pluginId::ToonRampTexture, translateToonRamp},
    {pluginId::VolumeGradient, translateVolumeGradient},
};

} // namespace

constinit const std::span<const ShaderCase> gradientCases = kCases;

void setGradientKnots(ApiNode& node, const Gradient* gradient, NodeType valueType) {
    std::vector<Knot> knots;
    if (gradient) {
        knots = sortKnots(*gradient);
        sendKnots(node, knots, valueType);
    }
    MatManager::setColorPin(&node, Pin::minimum, knots.empty() ? Vector() : knots.front().color);
    MatManager::setColorPin(&node, Pin::maximum, knots.empty() ? Vector() : knots.back().color);
}
