// The functions and operators of the language, each a step of the machine made from a plain C++ function.
#pragma once

#include "osl/machine.h"

#include <map>

namespace Lumora::Osl {

struct BuiltIn {
    Step step = nullptr;
    Type::Base result = Type::nothing; // of a triple: `color` stands for the type of the arguments
    bool ofItsOwn = false;             // the triple is what `result` says
    struct Argument {
        Type::Base base; // `color`: any triple
        bool written;
    };
    std::vector<Argument> arguments;
};

// By name; operators by their sign, "-" with one argument too.
const std::multimap<std::string_view, BuiltIn>& builtIns();

// ---- noise

enum class NoiseKind : std::int32_t { perlin, unsignedPerlin, simplex, unsignedSimplex, cell, hash, gabor, none, half };
// Coordinates of noise: (x), (x, y), (p) and (p, t).
enum class NoiseForm { x, xy, p, pt };
// What a call may add by name; all but the periods belong to waves ("gabor").
struct NoiseOptions {
    float period[4] = {}; // 0 for none
    float anisotropic = 0;
    Vec3 direction{1, 0, 0};
    float bandwidth = 1, impulses = 16;
};
// from[0] and [1]: the coordinates, from[2]: the options, from[3]: the kind.
Step noiseStep(NoiseForm form, bool triple);
std::optional<NoiseKind> noiseKind(std::string_view name);

// ---- curves

// from[0]: the place from 0 to 1, from[1]: knots, from[2]: the basis, from[3]: how many knots count.
Step splineStep(bool triple);
Step splineInverseStep();

} // namespace Lumora::Osl
