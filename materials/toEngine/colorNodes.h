// Engine nodes for the colours of host materials, whose channels mix a colour with a texture. Each is kept by the
// record under the parameter id that it stands for.
#pragma once

#include "materials/matManager.h"

Lumora::ApiNode* getRgbNode(MatManager& manager, MatRecord& record, Int32 slot, const Vector& color);

// The texture over the colour; a strength of 1 leaves the texture as it is.
Lumora::ApiNode* mixColorTexture(MatManager& manager, MatRecord& record, Int32 slot, Lumora::ApiNode* texture,
                                 Float strength, const Vector& color);

// Where a channel of the host's standard material keeps its parts.
struct StdChannel {
    Int32 link, color, strength;
    Float brightness; // its value
    Int32 mode;
};
// None: the channel mixes in a way that the engine has not.
Lumora::ApiNode* convertStdChannel(MatManager& manager, const BaseMaterial* material, MatRecord& record,
                                   const StdChannel& channel);
