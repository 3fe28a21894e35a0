// The translation of host shaders into engine nodes.
#pragma once

#include "materials/matManager.h"

// The engine node that stands for the shader, made or kept through the record; the caller connects it. With an owner it
// becomes a node inside that node's pin. None for a missing shader or record, and while translations are called off.
Lumora::ApiNode* convertLumoraNodes(MatManager& manager, Lumora::ApiNode* owner, Lumora::Pin pin, BaseShader* shader,
                                    MatRecord* record);
