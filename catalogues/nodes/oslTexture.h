// The parameters of the OSL texture beside those of every node with a script.
#pragma once

#include "c4d.h"

// clang-format off
namespace nodes::oslTexture { enum : Int32 {
    inputGroup = 3707, scriptGroup, compile, convertGlsl, compileAndReset, help = 3713, result, editCode,
    scriptCategory, script, codeGroup = 3719,
}; }
