// Host shaders on inputs of lights and environments.
#pragma once

#include "materials/matManager.h"

// The shader's nodes stand in a graph of their own below `owner`, whose output goes into the pin. Without a shader, or
// when none of its nodes can be made, both go. True: the pin holds a shader now.
Bool connectShader(MatManager& manager, MatRecord& record, Lumora::ApiNodeGraph* owner, Lumora::ApiNode& node,
                   Lumora::Pin pin, Lumora::NodeType outputType, BaseShader* shader, const char* name = "");
