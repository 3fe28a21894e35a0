#include "render/shading/script.h"

#include "control/log.h"
#include "osl/compiler.h"
#include "render/world/nodeBuilder.h"
#include "render/world/world.h"

namespace Lumora::Render {

namespace {

using Osl::Type;

Osl::Matrix matrixOf(const Affine& m) {
    const auto row = [](Vec3 v, float w) { return std::array<float, 4>{v.x, v.y, v.z, w}; };
    const std::array<float, 4> rows[] = {row(m.x, 0), row(m.y, 0), row(m.z, 0), row(m.offset, 1)};
    Osl::Matrix matrix;
    for (int i = 0; i < 4; ++i) std::copy(rows[i].begin(), rows[i].end(), matrix.m[i]);
    return matrix;
}

template <class T>
Osl::Word wordOf(T value) {
    return std::bit_cast<Osl::Word>(value);
}

} // namespace

// What a script asks while it runs.
class Script::Around : public Osl::Surroundings {
public:
    Around(const Script& script, const Point& point) : script(script), point(point) {}

    bool attribute(std::string_view name, float* numbers, int count) const override {
        const auto give = [&](std::initializer_list<float> values) {
            std::copy_n(values.begin(), std::min(std::size_t(count), values.size()), numbers);
            return std::size_t(count) <= values.size();
        };
        const Vec2 film = point.film;
        if (name == "camera:resolution") return give({film.x, film.y});
        if (name == "camera:pixelaspect") return give({1});
        if (name == "pixel:pos")
            return give({std::floor(point.screen.x * film.x), std::floor((1 - point.screen.y) * film.y)});
        if (name == "object:location")
            return give({point.instancePosition.x, point.instancePosition.y, point.instancePosition.z});
        if (name == "object:index") return give({float(objectNumber() & 0xffff)}); // floats hold it exactly
        if (name == "object:random") return give({toUnit(objectNumber())});
        if (!point.shape) return false;
        const Vec3 v = point.shape->attribute(std::hash<std::string_view>{}(name), point);
        return v != Vec3{} && give({v.x, v.y, v.z});
    }

    Texel texture(std::string_view file, float u, float v, Wrap wrap) const override {
        const Image* image = script.image(file);
        if (!image || !std::isfinite(u + v)) return {{}, 0};
        constexpr Repeat kModes[] = {Repeat::clamp, Repeat::clamp, Repeat::wrap, Repeat::mirror};
        if (wrap == Wrap::black && (u < 0 || u > 1 || v < 0 || v > 1)) return {{}, 0};
        const Render::Texel texel = image->at(u, v, kModes[int(wrap)]);
        return {texel.color, texel.alpha};
    }

    bool textureSize(std::string_view file, int& width, int& height) const override {
        const Image* image = script.image(file);
        if (!image) return false;
        width = image->width();
        height = image->height();
        return true;
    }

    bool holds(std::string_view fact) const override {
        static constexpr std::pair<std::string_view, RayKind> kRays[] = {
            {"camera", RayKind::camera},         {"shadow", RayKind::shadow},         {"diffuse", RayKind::diffuse},
            {"reflection", RayKind::reflection}, {"refraction", RayKind::refraction}, {"glossy", RayKind::reflection}};
        if (fact == "backfacing") return point.backSide;
        return std::any_of(std::begin(kRays), std::end(kRays),
                           [&](const auto& ray) { return ray.first == fact && ray.second == point.ray; });
    }

    bool isConnected(int input) const override {
        return std::find(script.connected.begin(), script.connected.end(), input) != script.connected.end();
    }

    std::optional<Osl::Matrix> space(std::string_view name) const override {
        if (name == "object" || name == "shader") return matrixOf(point.toObject.inverse());
        if (name == "camera" && point.camera) return matrixOf(*point.camera);
        return {};
    }

    std::optional<Vec3> onPicture(std::string_view space) const override {
        const Vec2 at = point.screen;
        if (space == "NDC") return Vec3{at.x, at.y, 0};
        if (space == "screen") return Vec3{2 * at.x - 1, 2 * at.y - 1, 0};
        if (space == "raster") return Vec3{at.x * point.film.x, (1 - at.y) * point.film.y, 0};
        return {};
    }

private:
    // Another one for each object and clone.
    std::uint32_t objectNumber() const {
        if (!point.world) return 0;
        const Look& look = point.world->looks[point.world->instances[point.instance].look];
        return mixBits(point.world->numberOf(look.node, look.objectId), std::uint32_t(point.instanceId));
    }

    const Script& script;
    const Point& point;
};

std::shared_ptr<const Script> Script::make(TextureCompiler& textures, const NodeState& node) {
    if (!node.script) return nullptr;
    return std::shared_ptr<const Script>(new Script(textures, node));
}

Script::Script(TextureCompiler& compiler, const NodeState& node)
    : script(node.script), program(*script->program),
      colorOutput(outputOf({Type::color, Type::vector, Type::point, Type::normal, Type::real, Type::integer})),
      pointOutput(outputOf({Type::point, Type::vector, Type::color, Type::normal, Type::real})), time(compiler.time),
      cache(compiler.images), id([] {
          static std::atomic<std::uint64_t> scripts = 0;
          return ++scripts;
      }()) {
    compiler.followsTime |= program.followsTime;
    const std::size_t first = node.staticInputs();
    for (std::size_t i = 0; i < program.inputs.size(); ++i) {
        const Parameter& parameter = program.inputs[i];
        const PinDescription& pin = script->pins[i];
        const NodeState* input = node.inputAt(first + i);
        if (input && input->type != pin.defaultNode) connected.push_back(parameter.at);
        const Vec3 fallback{pin.defaults[0], pin.defaults[1], pin.defaults[2]};
        if (parameter.given) {
            values.emplace_back(parameter.given, Word(input != nullptr));
            if (!input) continue;
        }
        switch (parameter.type.base) {
        case Type::integer:
            values.emplace_back(parameter.at, wordOf(input ? integer(*input, Attribute::value) : int(fallback.x)));
            break;
        case Type::text: {
            const auto* texts =
                pin.defaultValue ? std::get_if<std::vector<std::string>>(&pin.defaultValue->values) : nullptr;
            const std::string none = texts && !texts->empty() ? texts->front() : std::string();
            values.emplace_back(parameter.at, Word(program.texts.size() + this->texts.size()));
            this->texts.emplace_back(input ? std::string(text(*input, Attribute::value)) : none);
            break;
        }
        case Type::structure:
            values.emplace_back(parameter.at, wordOf(kFar)); // a shape that is nowhere
            break;
        case Type::point:
        case Type::vector:
            if (pin.kind == Kind::projection)
                projections.emplace_back(&parameter, compiler.projection(*input));
            else
                textures.emplace_back(&parameter, input ? compiler.compile(*input) : fallback);
            break;
        default:
            textures.emplace_back(&parameter, input ? compiler.compile(*input) : fallback);
        }
    }
    std::erase_if(textures, [&](const auto& entry) {
        const auto& [parameter, texture] = entry;
        if (!texture.constant()) return false;
        const Vec3 v = texture({});
        for (int i = 0; i < parameter->type.words(); ++i) values.emplace_back(parameter->at + i, wordOf(v[i]));
        return true;
    });
}

const Osl::Parameter* Script::outputOf(std::initializer_list<Type::Base> types) const {
    for (const Type::Base type : types)
        if (const Parameter* found = program.output(type)) return found;
    return nullptr;
}

// A pixel further along one of the tangents.
static Point neighbour(const Point& p, int way) {
    constexpr float kPixel = 0.001F; // as seen from a distance of 1
    const Vec3 along = way ? p.tangentV : p.tangentU;
    const float step = kPixel * (p.distance > 0 ? p.distance : 1) / std::max(length(along), 1e-6F);
    Point moved = p;
    moved.position += along * step;
    moved.object = p.toObject.point(moved.position);
    moved.uvw[way] += step;
    return moved;
}

void Script::prepare(Osl::Run& run, const Point& p) const {
    Osl::Globals globals;
    globals.P = globals.Ps = p.position;
    globals.I = p.direction;
    globals.N = p.normal;
    globals.Ng = p.geometricNormal;
    globals.dPdu = p.tangentU;
    globals.dPdv = p.tangentV;
    globals.u = p.uvw.x;
    globals.v = p.uvw.y;
    globals.time = time;
    run.put(Osl::kSurroundings, globals);
    for (const auto& [at, value] : values) run.put(at, value);
    for (const auto& [parameter, texture] : textures) {
        const Vec3 v = texture(p);
        parameter->type.isTriple() ? run.put(parameter->at, v) : run.put(parameter->at, v.x);
    }
    for (const auto& [parameter, projection] : projections) run.put(parameter->at, projection(p));
}

template <class Read>
bool Script::run(const Point& p, Read read) const {
    std::vector<Osl::Run::Asked> noted[2];
    for (int i = 0; program.compares && i < 2; ++i) {
        const Point beside = neighbour(p, i);
        const Around around(*this, beside);
        Osl::Run run(program, &around, &texts);
        run.noted = &noted[i];
        prepare(run, beside);
        run.run(program.body);
    }
    const Around around(*this, p);
    Osl::Run run(program, &around, &texts);
    run.neighbours[0] = noted[0];
    run.neighbours[1] = noted[1];
    prepare(run, p);
    if (!run.run(program.body)) {
        if (!program.overruns++) // told once: a picture has millions of points
            logLine("The shader '" + program.name +
                    "' does not end at some points and gives nothing there: see the loop in line " +
                    std::to_string(run.stoppedAt));
        return false;
    }
    read(run);
    return true;
}

bool Script::triple(const Parameter* output, const Point& point, Vec3& result) const {
    return output && run(point, [&](const Osl::Run& run) {
               const Vec3 v = program.displaces ? Vec3{dot(run.get<Osl::Globals>(Osl::kSurroundings).P - point.position,
                                                           normalize(point.normal))}
                              : output->type.isTriple()         ? run.get<Vec3>(output->at)
                              : output->type.base == Type::real ? Vec3{run.get<float>(output->at)}
                                                                : Vec3{float(run.get<int>(output->at))};
               result = finite(v) ? v : Vec3{};
           });
}

bool Script::color(const Point& point, Vec3& result) const {
    return triple(colorOutput, point, result);
}
bool Script::coordinates(const Point& point, Vec3& result) const {
    return triple(pointOutput, point, result);
}

bool Script::distance(const Point& point, float& result) const {
    const auto shape = std::find_if(program.outputs.begin(), program.outputs.end(), [](const Parameter& p) {
        return p.type.base == Type::real || p.type.base == Type::structure; // that of shapes begins with the distance
    });
    return shape != program.outputs.end() &&
           run(point, [&](const Osl::Run& run) { result = run.get<float>(shape->at); });
}

bool Script::shoot(const Point& film, Shot& result) const {
    const Parameter *position = program.output(Type::point), *direction = program.output(Type::vector),
                    *far = program.output(Type::real);
    return position && direction && run(film, [&](const Osl::Run& run) {
               result.position = run.get<Vec3>(position->at);
               result.direction = run.get<Vec3>(direction->at);
               const float end = far ? run.get<float>(far->at) : 0;
               result.far = end > 0 ? std::min(end, kFar) : kFar; // 1 / 0, for no end, is 0 in this language
           });
}

// Each thread remembers what it looked up last: the table has one lock for all.
const Image* Script::image(std::string_view file) const {
    struct Known {
        std::uint64_t script = 0;
        std::string file;
        const Image* image = nullptr;
    };
    thread_local std::array<Known, 8> known;
    thread_local std::size_t next = 0;
    for (const Known& k : known)
        if (k.script == id && k.file == file) return k.image;
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = images.try_emplace(std::string(file));
    if (isNew && !file.empty()) {
        entry->second = cache.get(
            *NodeRef(
                NodeBuilder(NodeType::imageTexture).set(Attribute::fileName, attributeData(std::vector{entry->first}))),
            Image::Curve::automatic, 1);
        if (!std::filesystem::exists(entry->first))
            logWarning("The image of the shader '" + program.name + "' is not found and stays black: " + entry->first);
    }
    known[next++ % known.size()] = {id, entry->first, entry->second.get()};
    return entry->second.get();
}

std::shared_ptr<const Script> lensScript(const NodeState& node, float time) {
    struct Lens {
        ImageCache images;
        std::shared_ptr<const Script> script;
    };
    const auto lens = std::make_shared<Lens>();
    TextureCompiler textures(lens->images, time);
    lens->script = Script::make(textures, node);
    return {lens, lens->script.get()};
}

std::function<float(Vec3)> scriptDistance(TextureCompiler& textures, const NodeState& node) {
    const Vec3 size = triple(node, Pin::size);
    return [script = Script::make(textures, node), radius = std::min({size.x, size.y, size.z}) / 2](Vec3 p) {
        Point point;
        point.position = point.object = p;
        float distance = length(p) - radius; // without a script it is a ball
        if (script) script->distance(point, distance);
        return distance;
    };
}

Texture scriptTexture(TextureCompiler& textures, const NodeState& node) {
    if (const auto script = Script::make(textures, node))
        return Texture::Function([script](const Point& point) {
            Vec3 color;
            script->color(point, color);
            return color;
        });
    for (std::size_t i = 0; i < node.inputs.size(); ++i)
        if (node.inputAt(i)) return textures.onInput(node, i);
    return Vec3{};
}

Projection scriptProjection(TextureCompiler& textures, const NodeState& node) {
    const auto script = Script::make(textures, node);
    return [script](const Point& point) {
        Vec3 uvw = point.uvw;
        if (script) script->coordinates(point, uvw);
        return uvw;
    };
}

} // namespace Lumora::Render
