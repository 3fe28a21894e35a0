// A scene ready to be rendered: instances of shapes with their looks. It never changes; the next one shares its parts.
#pragma once

#include "render/world/environment.h"
#include "render/world/fineSurface.h"
#include "render/world/fires.h"
#include "render/world/portals.h"

#include <map>

namespace Lumora::Render {

// Who sees an object.
enum Visibility : std::uint8_t {
    kToCamera = 1,
    kToShadows = 2,
    kToOthers = 4,
    kOtherLayer = 8, // the camera would see it, were its render layer the active one
    kToDirt = 16,
    kToCurvature = 32,
    kToAll = kToCamera | kToShadows | kToOthers | kToDirt | kToCurvature,
};

// What an object layer says.
struct ObjectLayer {
    std::uint8_t visibility = kToAll;
    float opacity = 1;
    Vec3 color;
    int renderLayer = 1, bakingGroup = 1;
    std::uint32_t lights = ~0U; // a bit for each light group that shines on it
    std::uint32_t id = 0;       // by name
    const ApiNode* node = nullptr;
    int customAov = -1; // 0 to 19
    Vec3 customAovColor{1};

    bool takes(int lightGroup) const { return lights >> lightGroup & 1; }
};

// All that instances of one mesh share besides their shape.
struct Look {
    const ApiNode* node = nullptr;
    std::string name;
    std::uint32_t objectId = 0; // by name
    int firstMaterialInput = 0;
    std::vector<std::shared_ptr<const Material>> materials; // by slot, at least one
    std::vector<std::string> slotNames;
    ObjectLayer layer;
    bool opaque = true, isLamp = false;
    Clipping clipping;
    bool even = true; // no material needs texture coordinates
    std::shared_ptr<const Shape> shape;

    // What its mattes go by: the layer, or the object itself below one without a name.
    std::pair<const ApiNode*, std::uint32_t> namedNode() const {
        return layer.id != 0 ? std::pair(layer.node, layer.id) : std::pair(node, objectId);
    }
};

struct alignas(64) Instance {
    // Rays read only this much of those that they pass: one line of the cache.
    Affine toObject; // of what stands still
    RTCScene scene = nullptr;
    std::int32_t motion = -1;
    std::uint8_t visibility = kToAll;

    Affine toWorld;
    std::uint32_t look = 0;
    std::int32_t id = 0;     // given by the scatter node
    std::int32_t light = -1; // index of the light that it is
    // Among those of its object's name: what comes or goes elsewhere in the scene does not change it.
    std::uint32_t number = 0;
};
// Where something is while the shutter is open: at moments of even distances, the first and the last at its ends.
struct Motion {
    std::uint32_t first = 0, moments = 1; // in `World::places`
};
// `time` goes from 0 to 1.
inline Affine placeAt(std::span<const Affine> places, float time) {
    if (places.size() == 1) return places[0];
    const float at = time * float(places.size() - 1);
    const std::size_t i = std::min(std::size_t(at), places.size() - 2);
    return lerp(places[i], places[i + 1], at - float(i));
}

struct Volume {
    Affine toObject;          // the grid's cells are unit cubes from 0 to the resolution
    std::vector<Affine> ways; // to the world while the shutter is open, when it moves
    bool isBeam = false;      // only a cone within: from the middle of one side to all of the other
    std::uint8_t visibility = kToAll;
    ObjectLayer layer; // says which lights shine on it
    Vec3 resolution{1};
    std::shared_ptr<const Medium> medium;
    AttributeRef values;
    int channels = 0;                    // 0: the medium fills the box evenly
    static constexpr int kNone = -2;     // -1 too, but for emission, which then goes by the scattering
    std::array<int, 3> channel{0, 0, 0}; // of absorption, scattering, emission
    std::array<float, 3> scale{1, 1, 1};
    float most = 1;       // greatest scaled density
    bool isField = false; // the values fall from 1 to 0 over `kFieldEdge` cells, the densities over one
    static constexpr float kFieldEdge = 4;
    const ApiNode* node = nullptr;
    // Smoke that flows while the shutter is open: its way from where the grid has it, in cells, at either end.
    struct Flow {
        std::vector<Vec3> open, close;
        Vec3 reach; // the longest
    };
    std::shared_ptr<const Flow> flow;

    Affine objectSpace(float time) const { return ways.empty() ? toObject : placeAt(ways, time).inverse(); }
    float value(int kind, Vec3 at) const;
    bool follow(Vec3& at, float time) const; // back to where the grid has what is there; false: nothing is
    float glow(Vec3 at) const { return std::max(0.F, value(channel[2] == -1 ? 1 : 2, at)); }
};

struct Ray {
    Vec3 origin, direction;
    float near = 0, far = kFar;
    float time = 0; // 0 shutter opens, 1 it closes
};

// Where a ray goes on that has met a surface at this distance.
inline float behind(float distance) {
    return distance * (1 + 1e-5F) + 1e-5F;
}

// A point on a surface with everything that shades it.
struct Interaction {
    Point point;
    const Look* look = nullptr;
    const Material* material = nullptr; // the part that holds here
    int slot = 0;
    std::uint32_t instance = 0;
    bool hair = false;
    Vec3 toEye() const { return -point.direction; }
    Vec3 shading() const { return point.backSide ? -point.normal : point.normal; }
    Vec3 facing() const { return point.backSide ? -point.geometricNormal : point.geometricNormal; }
};

class World {
public:
    ~World();
    World() = default;
    World(const World&) = delete;
    World& operator=(const World&) = delete;

    bool intersect(const Ray& ray, std::uint8_t visibility, RTCRayHit& hit) const;
    // Textures are evaluated: `random` picks the part of a mixed material. Texture coordinates and tangents are there
    // when a material needs them, or when they are asked for. `view` has what the camera knows of the place.
    Interaction interaction(const Ray& ray, const RTCRayHit& hit, RayKind kind, float random, bool mapped = false,
                            const Point& view = {}) const;
    // The walls of closed bodies around a place that are filled with a medium, as a path meets them that comes in: the
    // outermost first.
    std::vector<Interaction> filledBodiesAround(const Vec3& place, float time) const;
    // How much light passes between two points. Without `alphaShadows` what is partly there blocks all.
    // `leaves` takes the distance at which the ray comes out of a body that it began in.
    Vec3 transmittance(Ray ray, Sampler& sampler, bool alphaShadows = true, float* leaves = nullptr) const;
    // Shortens a stretch of a ray to its first part that no clipping body holds; false when there is none.
    bool findUncut(const Ray& ray, std::uint8_t visibility, float& from, float& to) const;
    Affine toWorld(const Instance& instance, float time) const;
    // Of a node, from the hash of its name: others with the same name have other numbers, in the order of the scene.
    std::uint32_t numberOf(const ApiNode* node, std::uint32_t name) const;

    std::vector<Instance> instances;
    std::vector<Motion> motions;
    std::vector<Affine> places; // of what moves, to the world
    std::vector<Look> looks;
    std::vector<Volume> volumes;
    Fires fires;
    Portals portals;
    std::vector<Light> lights;
    std::vector<int> suns;     // lights that rays can hit at infinity
    int environmentLight = -1; // the same for the environment
    LightChoice lightChoice;   // among all of them
    LightChoice lampChoice;    // without even surroundings, which bounces find as well
    std::shared_ptr<const Environment> environment, visibleEnvironment;
    std::shared_ptr<const Medium> air; // around everything
    float airDepth = 1;                // how far it reaches in front of the environment
    bool clips = false;                // something is cut away
    bool seeThrough = false;           // something lets a part of the light pass
    bool mixes = false;                // a material has parts, which are chosen at random
    Bounds bounds;
    GeometryStatistics statistics;
    std::size_t bytes = 0;
    std::unordered_map<const ApiNode*, std::uint32_t> twins; // how many nodes of the same name come before

    void commit(); // after the instances are in place
    std::span<const Affine> placesOf(const Motion& m) const { return {&places[m.first], m.moments}; }

private:
    bool isCutAway(const Ray& ray, std::uint8_t visibility, float distance) const;
    void chooseBorder(const Ray& ray, std::uint8_t visibility, RTCRayHit& border) const;
    bool findCut(const Ray& ray, std::uint8_t visibility, const RTCRayHit& border, bool beganCutAway,
                 RTCRayHit& hit) const;
    Vec3 rounded(const Ray& ray, const Interaction& i) const;

    RTCScene scene = nullptr, clipping = nullptr; // the latter of what cuts away
};

// Builds worlds and keeps what the next one can use again.
class WorldBuilder {
public:
    struct Frame {
        float shutterOpen = 0, shutterClose = 0; // seconds
        float time = 0;                          // of the frame itself
        int mostSubdivisions = 10;               // of meshes
        int activeLayer = -1;                    // others are hidden from the camera; -1: all are seen
        bool invertLayer = false;
        bool othersMissing = false;       // of the other layers nothing is left, not even their shadows
        int clayMode = 0;                 // 1 grey, 2 with the diffuse colours
        std::uint32_t invertedLights = 0; // groups that light only what leaves them out
        bool operator==(const Frame&) const = default;
    };
    // Null when the caller gave up meanwhile.
    std::shared_ptr<const World> build(const NodeRef& target, const Frame& frame,
                                       const std::function<bool()>& cancelled);
    void dropUnused(); // shapes and images that are in no world. An edit leaves them to the next: it may be taken back

    ImageCache images;
    std::size_t shapesBuilt = 0; // since the start, for tests

private:
    // Something placed in the scene: an instance, a lamp or a volume.
    struct Leaf {
        enum Kind : std::uint8_t { surface, lamp, volume } kind = surface;
        bool isCopy = false;     // one of several: whatever carries them all, their numbers stay
        bool isNumbered = false; // its id was given to it
        std::uint32_t index = 0; // of the look, lamp or volume
        std::int32_t id = 0;
        Affine open;   // when the shutter opens
        Motion motion; // without further moments it stands still
        bool moves() const { return motion.moments > 1; }
    };
    using Leaves = std::vector<Leaf>;
    using MaterialMap = std::unordered_map<const NodeState*, std::shared_ptr<const Material>>;

    void forgetLooks();
    void shareMemory(const NodeState* geometry);
    void collect(const NodeState* node, const ObjectLayer& layer, Leaves& leaves, int depth);
    static void findCopies(Leaves& leaves);
    void scatter(const NodeState& node, const ObjectLayer& layer, Leaves& leaves, int depth);
    void move(Leaf& leaf, std::span<const Affine> carrier) const;
    void addLook(const NodeState& node, const ObjectLayer& layer, Leaves& leaves);
    void addLamp(const NodeState& node, const ObjectLayer& layer, Leaves& leaves);
    void addVolume(const NodeState& node, const ObjectLayer& layer, Leaves& leaves);
    void addBeam(const NodeState& spot, const Light& light, Leaves& leaves);
    std::shared_ptr<const Shape> shapeOf(const NodeState& node);
    std::shared_ptr<const Material> materialOf(const NodeState* node);
    ObjectLayer layerOf(const NodeState& node) const;
    void hideOtherLayers(ObjectLayer& layer) const;
    std::vector<Affine> waysOf(const Leaf& leaf) const;
    void carry(Light& light, const Leaf& leaf) const;
    void place(const Leaves& leaves);
    void addLight(const Leaf& leaf, Instance& instance);
    void addPortal(const Instance& instance);
    void addEnvironment(const NodeState& target);
    void chooseLights();
    void countTwins();
    void count();

    std::map<std::tuple<std::vector<AttributeRef>, Shutter, Refinement>, std::shared_ptr<const Shape>> shapes;
    std::map<std::pair<const NodeState*, const ApiNode*>, std::uint32_t> looks; // of mesh and layer, in this build
    MaterialMap materials, lastMaterials;
    std::unordered_map<const NodeState*, NodeRef> fields, lastFields; // meshes of distance functions
    NodeRef lastTarget;                                               // keeps the keys of what is left from it alive
    const NodeState *environmentNode = nullptr, *visibleNode = nullptr;
    Sky sky, visibleSky;
    std::size_t visited = 0;                            // nodes, in this build
    std::unordered_map<const NodeState*, int> halvings; // of displaced meshes; see Refinement
    std::unique_ptr<TextureCompiler> textures;
    bool followsTime = false; // a texture that is kept looks different at another time
    std::shared_ptr<World> world;
    std::vector<Light> lamps;
    Frame frame;
    const std::function<bool()>* cancelled = nullptr;
};

} // namespace Lumora::Render
