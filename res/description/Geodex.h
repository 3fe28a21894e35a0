// Parameters of the Geodex object: a solid shape, or the script of one.
#pragma once

namespace geodexParam {
enum : int {
    operation = 1179, // below an operator: how it is joined, in place of the operator's way
    smoothing = 1180,
    bounds = 1910, // of a script's shape
    shape = 1914,  // the engine's node type

    width = 4100,
    height = 4101,
    depth = 4102,
    roundBase = 4103,
    roundness = 4104,
    fill = 4105,
    radius = 4106,
    radius1 = 4107,
    radius2 = 4108,
    sides = 4109,

    scriptGroup = 4112,
    shapeGroup = 4113,
    inputGroup = 4114,
    listGroup = 4115,
    compile = 4116,
    compileAndReset = 4117,
    category = 4122,
    script = 4123,
    convertGlsl = 4124,
    editCode = 4125,
    joinGroup = 4128,
    helpButton = 4129,
    editorButton = 4130,
    messageGroup = 4132,
    firstMessageLine = 4200,
};
}
