// Light from the surroundings: skies and their suns.
#pragma once

#include "render/world/lights.h"

namespace Lumora::Render {

// Light from infinitely far away, by direction.
class Environment {
public:
    using Function = std::function<Vec3(Vec3)>;
    Environment(Function radiance, bool evenly);

    Vec3 radiance(Vec3 direction) const { return even() ? color : function(direction); }
    Vec3 sample(Vec2 u, float& pdf) const;
    float pdf(Vec3 direction) const;
    float mean() const { return average; }
    bool even() const { return rowSums.empty(); } // alike in all directions

    bool toCamera = true, toReflections = true, toRefractions = true; // of a visible environment

private:
    static constexpr int kColumns = 256, kRows = 128;
    Function function;
    Vec3 color; // of even light
    float average = 0;
    std::vector<float> columnSums, rowSums; // running sums of brightness; of even light empty
};

Point infinitePoint(Vec3 direction); // on the sphere around everything, for textures

struct Sky {
    std::shared_ptr<Environment> environment;
    std::vector<Light> lights; // the sun
};
Sky compileEnvironment(TextureCompiler& textures, const NodeState& node);

} // namespace Lumora::Render
