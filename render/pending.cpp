// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/lumoraLive.h"
#include "core/registrations.h"
#include "render/aovs/aov.h"

// clang-format off
void AovPreset::fromContainer(const BaseContainer&) {}
BaseContainer AovPreset::toContainer() const { return {}; }
Bool lumoraLive::readAovPresets() { return false; }
Bool lumoraLive::writeAovPresets() { return false; }
AovInfo lumoraLive::findAovInfo(Lumora::NodeType) const { return {}; }
Lumora::NodeType lumoraLive::showAovMenu() { return Lumora::NodeType::anyType; }
void lumoraLive::convertOldRenderPasses(BaseVideoPost*) {}

Bool RegisterRenderPassAOV() { return RegisterShaderPlugin(shaderType::RenderPassAOV, "RenderPassAOV", 0, []() -> NodeData* { return new ShaderData; }, "RenderPassAOV", 0); }
Bool RegisterAOVNode() { return RegisterShaderPlugin(shaderType::AOVNode, "AOV group", 0, []() -> NodeData* { return new ShaderData; }, "AOVNode", 0); }
void openAovManager() {}
