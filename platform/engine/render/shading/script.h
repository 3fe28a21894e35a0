// Compiled OSL at work: a node's script with what hangs on its inputs, run for each point.
#pragma once

#include "osl/machine.h"
#include "render/shading/texture.h"

#include <unordered_map>

namespace Lumora::Render {

class Script {
public:
    // Null when the node's text never compiled.
    static std::shared_ptr<const Script> make(TextureCompiler& textures, const NodeState& node);

    // The first output of the best fitting type; false when the script went on for too long.
    bool color(const Point& point, Vec3& result) const;
    bool coordinates(const Point& point, Vec3& result) const;
    bool distance(const Point& point, float& result) const; // to the surface of a shape

    struct Shot {
        Vec3 position, direction;
        float far = kFar;
    };
    // `film`: the camera's place, way and upper side as position, direction and normal, and a place on the film.
    bool shoot(const Point& film, Shot& result) const;

private:
    Script(TextureCompiler& textures, const NodeState& node);
    class Around;

    using Word = Osl::Word;
    using Parameter = Osl::Parameter;
    const Parameter* outputOf(std::initializer_list<Osl::Type::Base> types) const;
    void prepare(Osl::Run& run, const Point& point) const;
    template <class Read>
    bool run(const Point& point, Read read) const;
    bool triple(const Parameter* output, const Point& point, Vec3& result) const;
    const Image* image(std::string_view file) const;

    std::shared_ptr<const OslScript> script; // keeps the program
    const Osl::Program& program;
    std::vector<std::pair<int, Word>> values; // by address
    std::vector<std::string> texts;
    std::vector<int> connected; // addresses of the inputs with a node that is not their own
    std::vector<std::pair<const Parameter*, Texture>> textures;
    std::vector<std::pair<const Parameter*, Projection>> projections;
    const Parameter *colorOutput, *pointOutput;

    const float time; // of the frame, in seconds
    ImageCache& cache;
    mutable std::mutex mutex;
    mutable std::unordered_map<std::string, std::shared_ptr<const Image>> images; // as the script names them
    const std::uint64_t id;
};

// For cameras: a script with images of its own.
std::shared_ptr<const Script> lensScript(const NodeState& node, float time);
// How far a point is from the shape that a script describes.
std::function<float(Vec3)> scriptDistance(TextureCompiler& textures, const NodeState& node);
Texture scriptTexture(TextureCompiler& textures, const NodeState& node);
Projection scriptProjection(TextureCompiler& textures, const NodeState& node);

} // namespace Lumora::Render
