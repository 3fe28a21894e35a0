// Media have two step lengths, which a lock keeps equal.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "materials/osl/osl.h"
#include "plugins/nodeHooks.h"

using namespace nodes;

namespace {

template <Int32 lockSteps, Int32 shadowStep>
void hideLockedStep(BaseList2D* node, Description* description, const DescID* singleId) {
    if (getPrmBool(node, lockSteps, false)) hideDescElement(description, singleId, shadowStep, true);
}

template <Int32 lockSteps, Int32 step, Int32 shadowStep>
void copyLockedStep(BaseList2D* node, Int32 parameter) {
    if ((parameter != step && parameter != shadowStep) || !getPrmBool(node, lockSteps, false)) return;
    setPrmFloat(node, parameter == step ? shadowStep : step, getPrmFloat(node, parameter, 1));
}

// Moves the sample positions by a script that comes with the module.
Bool addOslDisplacement(BaseList2D* node, Int32 button) {
    if (button != volumeMedium::oslButton) return false;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    BaseShader* osl = addShaderToLink(node, volumeMedium::displacement, pluginId::OslTexture);
    loadOslScript(osl, GeGetPluginPath() + "res/osl_scripts/noise/volumedisp.osl");
    EventAdd();
    return true;
}

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::ScatteringMedium,
     .describe = hideLockedStep<scatteringMedium::lockSteps, scatteringMedium::shadowStep>},
    {.type = pluginId::VolumeMedium,
     .describe = hideLockedStep<volumeMedium::lockSteps, volumeMedium::shadowStep>,
     .press = addOslDisplacement,
     .changed = copyLockedStep<volumeMedium::lockSteps, volumeMedium::step, volumeMedium::shadowStep>},
    {.type = pluginId::RandomWalkMedium,
     .describe = hideLockedStep<randomWalk::lockSteps, randomWalk::shadowStep>,
     .changed = copyLockedStep<randomWalk::lockSteps, randomWalk::step, randomWalk::shadowStep>},
};

} // namespace

constinit const std::span<const NodeHooks> mediumHooks = kHooks;
