// Services that are declared but not built yet: each answers so that its callers go on.
#include "live/lumoraLive.h"
#include "render/aov.h"

// clang-format off
void AovPreset::fromContainer(const BaseContainer&) {}
BaseContainer AovPreset::toContainer() const { return {}; }
Bool lumoraLive::readAovPresets() { return false; }
Bool lumoraLive::writeAovPresets() { return false; }
AovInfo lumoraLive::findAovInfo(Lumora::NodeType) const { return {}; }
Lumora::NodeType lumoraLive::showAovMenu() { return Lumora::NodeType::anyType; }
void lumoraLive::convertOldRenderPasses(BaseVideoPost*) {}
