// The nodes that put render passes together into further images: groups, layers, images, colours and corrections.
#pragma once

#include "c4d.h"

namespace aovOutput {
enum Kind : Int32 {
    outputGroup = 2,
    composite,
    renderPass,
    image,
    color,
    compositeLayer,
    clamp,
    mapRange,
    colorCorrection,
    lightMixer,
};
}
String getOutputName(Int32 kind); // empty: nodes of this kind keep their name

// Makes an output in a link of the owner, which may be the video post. With `countsUp` the owner has one input more.
BaseShader* addAovOutputNode(BaseList2D* owner, Int32 linkId, Int32 kind, Int32 passId, Bool countsUp);
// A layer at the place, with a render pass in it. Returns the pass.
BaseShader* addCompositeAovLayer(BaseList2D* owner, Int32 place, Int32 passId, Int32 blendMode, Bool invert,
                                 Bool countsUp, Float scale);
