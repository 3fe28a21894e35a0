// The render passes that can be asked for.
#pragma once

#include "core/nodes/linkTo.h"
#include "materials/matRecord.h"

enum AovCategory : Int32 {
    aovDenoised = 2,
    aovInfo = 3,
    aovLight = 5,
    aovRenderLayer = 8,
    aovCryptomatte = 9,
    aovBeautySurfaces = 10,
    aovBeautyVolumes = 11,
    aovAuxiliary = 12,
    aovCustom = 13,
};

struct RenderPassEntry {
    Int32 containerId = 0; // of its switch in scenes from before there were AOVs; 0: it had none
    Int32 category = 0;
    Int32 subIndex = 0;
    Lumora::NodeType aovNodeType = Lumora::NodeType::anyType; // none when the pass has no node
    Lumora::Pin legacyPin = Lumora::Pin::none;                // its switch on the engine's render-passes node
    Int32 renderPassId = 0;
    String name, aovName; // the second one is that of all AOVs of this type
    Bool enabled = false; // the user's choice
    Bool forced = false;  // an AOV output of the scene needs it
    LinkTo<BaseShader> shader;
    MatRecord converter; // for the shader
};

std::vector<RenderPassEntry> makeRenderPassTable(); // in the order in which passes are shown and sent
