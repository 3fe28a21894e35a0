// Colour ramps take a texture for each knot, and come with ready-made inputs.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "plugins/nodeHooks.h"

using namespace nodes::gradientNode;

namespace {

void describeKnots(BaseList2D* node, Description* description, const DescID* singleId) {
    if (getPrmInt(node, inputsOn, 0) == 0) return;
    const auto* gradient = node->GetDataInstance()->GetCustomData<Gradient>(knots);
    DynamicGui gui(description, singleId);
    for (Int32 i = 0; gradient && i < gradient->GetKnotCount(); ++i)
        gui.addShaderLink(firstKnotLink + i, inputsGroup, "Value" + numberText(i + 1));
}

// The ramp runs along a saw wave: straight across the surface, or around it.
Bool addWave(BaseList2D* node, Int32 button) {
    using namespace nodes::transformNode;
    if (button != linearButton && button != sphericalButton) return false;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    removeShaderList(node);
    BaseShader* wave = addShaderToLink(node, inputLink, pluginId::SineWaveTexture);
    BaseShader* transform = addShaderToLink(wave, nodes::sineWave::transformLink, pluginId::Transform);
    if (button == sphericalButton) {
        if (transform) transform->GetDataInstance()->SetFloat(rotationY, 90);
        if (BaseShader* projection = addProjectionToLink(wave, nodes::sineWave::projectionLink)) {
            BaseContainer* values = projection->GetDataInstance();
            values->SetInt32(nodes::projectionNode::kind, nodes::projectionKind::spherical);
            values->SetFloat(nodes::projectionNode::scaleX, 1);
            values->SetFloat(nodes::projectionNode::scaleY, 1);
        }
    }
    setPrmInt(wave, nodes::sineWave::kind, nodes::sineWave::saw);
    setPrmFloat(transform, scaleX, 1);
    return true;
}

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::GradientTexture, .drawn = true, .describe = describeKnots, .press = addWave},
};

} // namespace

constinit const std::span<const NodeHooks> gradientHooks = kHooks;
