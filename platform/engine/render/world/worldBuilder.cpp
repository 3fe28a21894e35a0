#include "files/volume.h"
#include "render/nameHash.h"
#include "render/world/fineSurface.h"
#include "render/world/nodeBuilder.h"
#include "render/world/solids.h"
#include "render/world/world.h"

#include <bit>
#include <unordered_set>
#include <utility>

namespace Lumora::Render {

namespace {

constexpr int kMaxDepth = 100;                                // of groups within groups
constexpr float kFloorSize = 2000;                            // in metres, and in tiles of its textures
constexpr Affine kFlat{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {}}; // z becomes up

// The way from one rotation to another.
struct Turn {
    Vec3 axis{0, 0, 1};
    float angle = 0;

    Turn(const Affine& from, const Affine& to) {
        const Affine r = to * from.inverse();
        const float cosine = std::clamp((r.x.x + r.y.y + r.z.z - 1) / 2, -1.F, 1.F);
        angle = std::acos(cosine);
        // Together with the turn back, only what lies along the axis is left, whatever the angle.
        const Vec3 along[] = {{2 * (r.x.x - cosine), r.x.y + r.y.x, r.x.z + r.z.x},
                              {r.x.y + r.y.x, 2 * (r.y.y - cosine), r.y.z + r.z.y},
                              {r.x.z + r.z.x, r.y.z + r.z.y, 2 * (r.z.z - cosine)}};
        const Vec3 longest = *std::ranges::max_element(along, {}, [](const Vec3& v) { return dot(v, v); });
        if (dot(longest, longest) == 0) return;
        const Vec3 sense{r.y.z - r.z.y, r.z.x - r.x.z, r.x.y - r.y.x};
        axis = normalize(dot(longest, sense) < 0 ? -longest : longest);
    }
    Vec3 apply(Vec3 v, float share) const {
        const float c = std::cos(angle * share);
        return v * c + cross(axis, v) * std::sin(angle * share) + axis * (dot(axis, v) * (1 - c));
    }
};
Affine rotationOf(const Affine& m) {
    const Frame frame(normalize(m.z), m.x);
    return {frame.x, frame.y, frame.z, {}};
}

// What turns keeps its size on the way.
Affine between(const Affine& a, const Affine& b, float t) {
    constexpr float kStraight = 0.01F; // radians
    if (a == b || a.determinant() == 0 || b.determinant() == 0) return lerp(a, b, t);
    const Affine from = rotationOf(a), to = rotationOf(b);
    const Turn turn(from, to);
    if (turn.angle < kStraight) return lerp(a, b, t);
    const Affine now{turn.apply(from.x, t), turn.apply(from.y, t), turn.apply(from.z, t), {}};
    const auto axis = [&](const Vec3& first, const Vec3& last) {
        return now.vector(lerp(from.transposed(first), to.transposed(last), t));
    };
    return {axis(a.x, b.x), axis(a.y, b.y), axis(a.z, b.z), lerp(a.offset, b.offset, t)};
}

// One matrix of a list that may hold several moments of each.
Affine matrixAt(std::span<const float> values, std::span<const float> times, std::size_t element, float time) {
    constexpr std::size_t kFloats = 12;
    if (times.size() < 2) return Affine::fromRows(&values[element * kFloats]);
    std::size_t after = 0;
    while (after < times.size() && times[after] < time) ++after;
    const std::size_t a = after == 0 ? 0 : after - 1, b = std::min(after, times.size() - 1);
    const float t = times[b] > times[a] ? saturate((time - times[a]) / (times[b] - times[a])) : 0;
    const float* first = &values[element * times.size() * kFloats];
    return between(Affine::fromRows(first + a * kFloats), Affine::fromRows(first + b * kFloats), t);
}

constexpr std::size_t kMostMoments = 64;

// How many moments show the way between the samples: the ends of the shutter, and those that lie within it.
std::size_t countMoments(std::span<const float> times, float open, float close) {
    if (times.size() < 2) return 1;
    const auto within = std::ranges::count_if(times, [&](float time) { return time > open && time < close; });
    return std::min(std::size_t(within) + 2, kMostMoments);
}

// How many it takes for something that turns, since rays see it go straight from one to the next.
std::size_t countMoments(std::span<const Affine> places) {
    constexpr float kTurn = 0.15F; // radians, which take 0.3 % of its size
    float most = 0;
    for (std::size_t i = 1; i < places.size(); ++i)
        if (!(places[i] == places[i - 1]) && places[i].determinant() != 0 && places[i - 1].determinant() != 0)
            most = std::max(most, Turn(rotationOf(places[i - 1]), rotationOf(places[i])).angle);
    const auto parts = std::size_t(std::max(1.F, std::ceil(most / kTurn)));
    return std::min((places.size() - 1) * parts + 1, kMostMoments);
}

// Groups that hold each other several times, or clones of clones, soon grow beyond all memory.
void checkCount(std::size_t placed) {
    constexpr std::size_t kMost = 20'000'000;
    if (placed > kMost)
        throw std::length_error("more than 20 million things stand in the scene. Look for clones of clones, or for "
                                "packages that show themselves.");
}

// Index of the input that a pin stands for.
int inputIndex(const NodeState& node, Pin pin) {
    const NodeState* wanted = node.input(pin);
    for (std::size_t i = 0; wanted && i < node.inputs.size(); ++i)
        if (node.inputAt(i) == wanted) return int(i);
    return 0;
}

Light::Doors doorsOf(const NodeState& spot) {
    constexpr float kFree = 0.75F; // open so far they leave the cone as it is
    Light::Doors doors;
    doors.hardness = number(spot, Pin::doorHardness);
    constexpr Pin kPins[] = {Pin::rightDoor, Pin::leftDoor, Pin::upperDoor, Pin::lowerDoor};
    for (int i = 0; i < 4; ++i) doors.open[i] = number(spot, kPins[i]) / kFree;
    return doors;
}

// The nearest transform that keeps spheres round.
Affine rounded(const Affine& m) {
    const float size = std::cbrt(std::abs(m.determinant()));
    const Frame frame(normalize(m.z), m.x);
    return {frame.x * size, frame.y * size, frame.z * size, m.offset};
}

} // namespace

std::shared_ptr<const World> WorldBuilder::build(const NodeRef& target, const Frame& newFrame,
                                                 const std::function<bool()>& giveUp) {
    if (frame.clayMode != newFrame.clayMode) lastMaterials.clear();
    followsTime |= textures && textures->followsTime;
    if (followsTime && frame.time != newFrame.time) forgetLooks();
    frame = newFrame;
    cancelled = &giveUp;
    world = std::make_shared<World>();
    textures = std::make_unique<TextureCompiler>(images, frame.time);
    materials.clear();
    fields.clear();
    looks.clear();
    lamps.clear();
    visited = 0;

    Leaves leaves;
    ObjectLayer common; // of what has none of its own
    common.lights ^= frame.invertedLights;
    hideOtherLayers(common);
    const NodeState* const geometry = target->input(Pin::mainGeometry);
    shareMemory(geometry);
    collect(geometry, common, leaves, 0);
    if (giveUp()) return nullptr;
    place(leaves);
    addEnvironment(*target);
    chooseLights();
    countTwins();
    world->commit();
    count();

    lastMaterials = std::move(materials);
    lastFields = std::move(fields);
    lastTarget = target;
    dropUnused();
    return std::exchange(world, nullptr);
}

void WorldBuilder::dropUnused() {
    std::erase_if(shapes, [](const auto& known) { return known.second.use_count() == 1; });
    images.dropUnused();
}

// Of all that textures have a part in.
void WorldBuilder::forgetLooks() {
    lastMaterials.clear();
    lastFields.clear();
    std::erase_if(shapes, [](const auto& known) { return !std::get<Refinement>(known.first).empty(); });
    environmentNode = visibleNode = nullptr;
    sky = visibleSky = {};
    followsTime = false;
}

// The largest displaced meshes may be as fine as they like, for a ground shows more relief than the pebbles on it. The
// steps are coarse, so that few edits make all of them anew.
void WorldBuilder::shareMemory(const NodeState* geometry) {
    constexpr std::size_t kFree = 32;
    std::unordered_set<const NodeState*> met;
    std::vector<std::pair<const NodeState*, float>> meshes; // with the scale of what carries them
    const auto visit = [&](const auto& self, const NodeState* node, float scale, int depth) -> void {
        if (!node || depth > kMaxDepth || !met.insert(node).second) return;
        if (node->type == NodeType::mesh) {
            if (!refinementOf(*node, 0).empty()) meshes.emplace_back(node, scale);
            return;
        }
        if (const AttributeData* data = node->attribute(Attribute::transforms))
            if (const auto matrices = array<float>(data); matrices.size() >= 12) {
                const Affine place = matrixAt(matrices, data->times, 0, frame.shutterOpen);
                scale *= std::max({length(place.x), length(place.y), length(place.z)});
            }
        for (std::size_t i = 0; i < node->inputs.size(); ++i) self(self, node->inputAt(i), scale, depth + 1);
    };
    visit(visit, geometry, 1, 0);
    halvings.clear();
    if (meshes.size() < kFree) return;

    std::map<int, std::vector<const NodeState*>, std::greater<>> bySize; // in powers of two
    for (const auto& [mesh, scale] : meshes) {
        const auto points = array<float>(*mesh, Attribute::points);
        Bounds box;
        for (std::size_t i = 0; i + 2 < points.size(); i += 3) box.add({points[i], points[i + 1], points[i + 2]});
        bySize[box.empty() ? 0 : std::ilogb(scale * length(box.high - box.low))].push_back(mesh);
    }
    std::size_t count = 0;
    for (const auto& [size, alike] : bySize) {
        count += alike.size();
        for (const NodeState* mesh : alike) halvings[mesh] = std::bit_width(count / kFree);
    }
}

void WorldBuilder::collect(const NodeState* node, const ObjectLayer& layer, Leaves& leaves, int depth) {
    if (!node || depth > kMaxDepth || (*cancelled)()) return;
    checkCount(++visited);
    if (isSolid(node->type)) return addLook(*node, layer, leaves);
    switch (node->type) {
    case NodeType::geometryGroup:
        for (std::size_t i = 0; i < node->inputs.size(); ++i) collect(node->inputAt(i), layer, leaves, depth + 1);
        break;
    case NodeType::placement:
    case NodeType::placement4:
        scatter(*node, layer, leaves, depth);
        break;
    case NodeType::objectLayerMap: {
        const NodeState* own = node->inputAt(1);
        collect(node->input(Pin::geometry), own ? layerOf(*own) : layer, leaves, depth + 1);
        break;
    }
    case NodeType::mesh:
    case NodeType::quadLight:
    case NodeType::sphereLight:
    case NodeType::floorPlane:
        addLook(*node, layer, leaves);
        break;
    case NodeType::omniLight:
    case NodeType::directionalLight:
    case NodeType::spotLight:
        addLamp(*node, layer, leaves);
        break;
    case NodeType::volume:
    case NodeType::sdfVolume:
        addVolume(*node, layer, leaves);
        break;
    default: // without a look of its own
        for (std::size_t i = 0; i < node->inputs.size(); ++i)
            if (node->inputAt(i)) {
                collect(node->inputAt(i), layer, leaves, depth + 1);
                break;
            }
    }
}

// Clones may be placed one by one: then their numbers tell that they are copies.
void WorldBuilder::findCopies(Leaves& leaves) {
    const auto first = std::ranges::find_if(leaves, &Leaf::isNumbered);
    const auto isOther = [&](const Leaf& leaf) { return leaf.isNumbered && leaf.id != first->id; };
    if (std::none_of(first, leaves.end(), isOther)) return;
    for (Leaf& leaf : leaves) leaf.isCopy |= leaf.isNumbered;
}

void WorldBuilder::scatter(const NodeState& node, const ObjectLayer& layer, Leaves& leaves, int depth) {
    Leaves inner;
    collect(node.input(Pin::geometry), layer, inner, depth + 1);
    const AttributeData* data = node.attribute(Attribute::transforms);
    const auto matrices = array<float>(data);
    const auto ids = array<std::int32_t>(node, Attribute::instanceIds);
    if (!data || inner.empty()) {
        leaves.insert(leaves.end(), inner.begin(), inner.end()); // never placed: stays where it is
        return;
    }
    const std::span<const float> times = data->times;
    const std::size_t count = matrices.size() / 12 / std::max<std::size_t>(1, times.size());
    checkCount(leaves.size() + count * inner.size());
    findCopies(inner);
    if (const std::size_t size = leaves.size() + count * inner.size(); size > leaves.capacity())
        leaves.reserve(std::max(size, 2 * leaves.capacity())); // there may be as many placements as leaves
    const std::size_t moments = countMoments(times, frame.shutterOpen, frame.shutterClose);
    std::vector<Affine> places;
    const auto findPlaces = [&](std::size_t element, std::size_t number) {
        const float step = (frame.shutterClose - frame.shutterOpen) / std::max(float(number - 1), 1.F);
        places.resize(number);
        for (std::size_t m = 0; m < number; ++m)
            places[m] = matrixAt(matrices, times, element, frame.shutterOpen + float(m) * step);
    };
    for (std::size_t i = 0; i < count; ++i) {
        findPlaces(i, moments);
        if (const std::size_t needed = countMoments(places); needed > moments) findPlaces(i, needed);
        const bool moves = std::ranges::any_of(places, [&](const Affine& place) { return !(place == places[0]); });
        for (Leaf leaf : inner) {
            if (moves || leaf.moves()) move(leaf, moves ? std::span<const Affine>(places) : std::span(places).first(1));
            leaf.open = places[0] * leaf.open;
            if (!leaf.isCopy && (i < ids.size() || count > 1)) {
                leaf.id = i < ids.size() ? ids[i] : std::int32_t(i);
                leaf.isNumbered = true;
            }
            leaf.isCopy |= count > 1;
            leaves.push_back(leaf);
        }
    }
}

// With what carries it, and on its own way.
void WorldBuilder::move(Leaf& leaf, std::span<const Affine> carrier) const {
    const Motion own = leaf.motion;
    leaf.motion = {std::uint32_t(world->places.size()), std::max(own.moments, std::uint32_t(carrier.size()))};
    for (std::uint32_t m = 0; m < leaf.motion.moments; ++m) {
        const float time = float(m) / float(leaf.motion.moments - 1);
        world->places.push_back(placeAt(carrier, time) *
                                (own.moments > 1 ? placeAt(world->placesOf(own), time) : leaf.open));
    }
}

ObjectLayer WorldBuilder::layerOf(const NodeState& node) const {
    ObjectLayer layer;
    layer.node = node.node;
    layer.id = hashName(node.name);
    layer.renderLayer = integer(node, Pin::renderLayerId);
    layer.bakingGroup = integer(node, Pin::bakingGroupId);
    layer.opacity = saturate(number(node, Pin::generalVisibility));
    layer.lights = std::uint32_t(integer(node, Pin::lightPassMask)) ^ frame.invertedLights;
    layer.color = triple(node, Pin::layerColor) / 255; // the node holds bytes
    layer.customAov = integer(node, Pin::customAov);
    layer.customAovColor = channelColor(integer(node, Pin::customAovChannel));
    layer.visibility = layer.opacity <= 0 ? 0
                                          : kToOthers | (flag(node, Pin::cameraVisibility) ? kToCamera : 0) |
                                                (flag(node, Pin::shadowVisibility) ? kToShadows : 0) |
                                                (flag(node, Pin::dirtVisibility) ? kToDirt : 0) |
                                                (flag(node, Pin::curvatureVisibility) ? kToCurvature : 0);
    hideOtherLayers(layer);
    return layer;
}

void WorldBuilder::hideOtherLayers(ObjectLayer& layer) const {
    const bool hidden = frame.activeLayer >= 0 && (layer.renderLayer != frame.activeLayer) != frame.invertLayer;
    if (hidden && frame.othersMissing)
        layer.visibility = 0;
    else if (hidden && layer.visibility & kToCamera)
        layer.visibility ^= kToCamera | kOtherLayer;
}

// Dull, and grey or in the material's own colour: that of the metal or glass, too. What is cut out stays so.
static std::shared_ptr<const Material> toClay(const std::shared_ptr<const Material>& material, bool colored) {
    auto clay = std::make_shared<Material>();
    clay->node = material->node;
    clay->id = material->id;
    clay->clipping = material->clipping;
    clay->opacity = material->opacity;
    clay->diffuse = 0.6F;
    if (colored) clay->diffuse = Texture::Function([material](const Point& p) { return material->mainColor(p); });
    for (const Material::Part& part : material->parts)
        clay->parts.push_back({toClay(part.material, colored), part.share});
    return clay;
}

std::shared_ptr<const Material> WorldBuilder::materialOf(const NodeState* node) {
    auto& material = materials[node];
    if (material) return material;
    if (const auto known = lastMaterials.find(node); node && known != lastMaterials.end())
        return material = known->second;
    material = compileMaterial(*textures, node);
    constexpr int kColored = 2;
    if (!frame.clayMode || material->anyEmission() || material->portal || material->shadowCatcher) return material;
    return material = toClay(material, frame.clayMode == kColored);
}

std::shared_ptr<const Shape> WorldBuilder::shapeOf(const NodeState& node) {
    if (isSolid(node.type) && !isPlain(node)) {
        NodeRef& mesh = fields[&node];
        if (const auto known = lastFields.find(&node); known != lastFields.end()) mesh = known->second;
        if (!mesh) mesh = solidMesh(*textures, node);
        return shapeOf(*mesh);
    }
    switch (node.type) {
    case NodeType::quadLight: {
        const Vec3 size = triple(node, Pin::size);
        return Shape::quad(-size.x, -size.y); // its texture stands upright when y points down
    }
    case NodeType::sphereLight:
    case NodeType::sdfSphere:
        return Shape::sphere(number(node, Pin::radius));
    case NodeType::floorPlane:
        return Shape::quad(kFloorSize, kFloorSize, kFloorSize);
    case NodeType::sdfBox: {
        const Vec3 half = Vec3{number(node, Pin::width), number(node, Pin::height), number(node, Pin::depth)} / 2;
        return Shape::box(-half, half);
    }
    default:
        break;
    }
    const Shutter shutter{frame.shutterOpen, frame.shutterClose, frame.time};
    Refinement refinement = refinementOf(node, frame.mostSubdivisions);
    if (const auto shared = halvings.find(&node); shared != halvings.end()) refinement.halvings = shared->second;
    std::shared_ptr<const Shape>& shape =
        shapes[{Shape::source(node), Shape::moves(node) ? shutter : Shutter{}, refinement}];
    if (!shape) {
        shape = refinement.empty() ? Shape::mesh(node, shutter) : refinedMesh(*textures, node, refinement, shutter);
        ++shapesBuilt;
    }
    return shape;
}

void WorldBuilder::addLook(const NodeState& node, const ObjectLayer& parentLayer, Leaves& leaves) {
    const NodeState* ownLayer = SharedNode(node).input(Pin::objectLayer);
    const ObjectLayer layer = ownLayer ? layerOf(*ownLayer) : parentLayer;
    const auto [known, isNew] = looks.try_emplace({&node, layer.node}, std::uint32_t(world->looks.size()));
    Leaf leaf;
    leaf.index = known->second;
    leaf.open =
        node.type == NodeType::floorPlane ? kFlat : transformOf(isPlain(node) ? node.input(Pin::transform) : nullptr);
    leaves.push_back(leaf);
    if (!isNew) return;

    Look look;
    look.node = node.node;
    look.name = node.name;
    look.objectId = hashName(node.name);
    look.layer = layer;
    if (node.type == NodeType::mesh) {
        look.firstMaterialInput = int(node.staticInputs());
        for (std::size_t i = node.staticInputs(); i < node.inputs.size(); ++i)
            look.materials.push_back(materialOf(node.inputAt(i)));
        for (const std::string& name : array<std::string>(node, Attribute::materialNames))
            look.slotNames.push_back(name);
    } else if (node.input(Pin::material)) {
        look.firstMaterialInput = inputIndex(node, Pin::material);
        look.materials.push_back(materialOf(node.input(Pin::material)));
    }
    if (look.materials.empty()) look.materials.push_back(materialOf(nullptr));
    for (const auto& material : look.materials) {
        look.opaque = look.opaque && material->opaque();
        if (material->clipping.on) look.clipping = material->clipping;
        look.even = look.even && material->even();
    }
    world->clips = world->clips || look.clipping.on;
    look.opaque = look.opaque && layer.opacity >= 1;
    look.isLamp = node.type == NodeType::quadLight || node.type == NodeType::sphereLight;
    if (look.isLamp && !(layer.visibility & kToCamera)) look.layer.visibility &= std::uint8_t(~kToShadows);
    look.shape = shapeOf(node);
    world->seeThrough = world->seeThrough || !look.opaque || look.clipping.on;
    for (const auto& material : look.materials) world->mixes = world->mixes || !material->parts.empty();
    world->looks.push_back(std::move(look));
}

void WorldBuilder::addLamp(const NodeState& node, const ObjectLayer& parentLayer, Leaves& leaves) {
    Light light;
    // Towards the light, with a z axis that points the other way.
    light.direction = normalize(triple(SharedNode(node), Pin::direction)) * Vec3{1, 1, -1};
    light.kind = node.type == NodeType::omniLight ? Light::Kind::point : Light::Kind::directional;
    if (node.type == NodeType::spotLight) {
        light.kind = Light::Kind::spot;
        // Without a turn it shines down.
        const Affine turn = transformOf(node.input(Pin::transform));
        light.direction = normalize(turn.vector({0, -1, 0}));
        light.across = normalize(turn.vector({1, 0, 0}));
        light.up = normalize(turn.vector({0, 0, -1}));
        light.radius = std::max(0.F, number(node, Pin::spotRadius));
        if (flag(node, Pin::barnDoors)) light.doors = std::make_shared<const Light::Doors>(doorsOf(node));
        const NodeState* material = node.input(Pin::spotMaterial);
        if (!material) material = node.input(Pin::material);
        const NodeState* emission = material ? material->input(Pin::emission) : nullptr;
        const NodeState* cone = emission ? SharedNode(*emission).input(Pin::distribution) : nullptr;
        const float angle = cone ? number(*cone, Pin::outerAngle) : 60;
        light.cosOuter = std::cos(angle * kPi / 360);
        light.cosInner = std::cos(angle * std::clamp(number(node, Pin::innerAngleRatio), 0.F, 0.999F) * kPi / 360);
        auto glow = std::make_shared<Emission>();
        if (const auto made = compileEmission(*textures, emission)) *glow = *made;
        glow->distribution = 1.F; // the cone stands for it
        light.emission = glow;
    } else {
        light.emission = compileEmission(*textures, &node);
    }
    const NodeState* ownLayer = node.input(Pin::objectLayer);
    const ObjectLayer layer = ownLayer ? layerOf(*ownLayer) : parentLayer;
    if (layer.opacity < 1) {
        auto faint = std::make_shared<Emission>(*light.emission);
        faint->power *= layer.opacity;
        light.emission = std::move(faint);
    }
    light.area = kPi; // power that is spread counts as that of a surface of this size
    light.group = kAmbientGroup + light.emission->lightPass;
    Leaf leaf;
    leaf.kind = Leaf::lamp;
    leaf.index = std::uint32_t(lamps.size());
    if (light.kind == Light::Kind::spot) addBeam(node, light, leaves);
    lamps.push_back(std::move(light));
    leaves.push_back(leaf);
}

// The density of a sky's air, and of the fog in a box, is that of a hundred metres. Fires are a metre or two high:
// their smoke would hardly show.
static std::shared_ptr<const Medium> thinned(const Medium& medium) {
    constexpr float kThin = 0.01F;
    auto thin = std::make_shared<Medium>(medium);
    for (Vec3* part : {&thin->absorption, &thin->scattering, &thin->emission}) *part *= kThin;
    return thin;
}

// The fog that a spot shines through.
void WorldBuilder::addBeam(const NodeState& spot, const Light& light, Leaves& leaves) {
    Volume beam;
    beam.medium = compileMedium(*textures, spot.input(Pin::medium));
    if (!beam.medium || beam.medium->clear() || light.cosOuter <= 0) return;
    constexpr float kUsualLength = 100;
    const float half = std::tan(std::acos(light.cosOuter)), end = number(spot, Pin::coneRadius),
                width = end > 0 ? end : kUsualLength * half;
    beam.node = spot.node;
    beam.isBeam = true;
    beam.resolution = {2, 2, 1};
    Leaf leaf;
    leaf.kind = Leaf::volume;
    leaf.index = std::uint32_t(world->volumes.size());
    leaf.open = {light.across * width, light.up * width, light.direction * (width / half),
                 (light.across + light.up) * -width};
    world->volumes.push_back(std::move(beam));
    leaves.push_back(leaf);
}

// Distances to a surface become what it encloses. A cell with 0 lies on the surface when the one before is no further
// than a cell from it; else it holds no distance, and goes on as the one before.
static AttributeRef enclosedBy(std::span<const float> distances, int channels, int cellsInRow) {
    const auto isFirst = [&](std::size_t i) { return i / std::size_t(channels) % std::size_t(cellsInRow) == 0; };
    const auto before = [&](std::size_t i) { return i - std::size_t(channels); };
    float cell = 0; // the greatest change from one to the next is the size of a cell
    for (std::size_t i = 0; i < distances.size(); ++i)
        if (distances[i] != 0 && !isFirst(i) && distances[before(i)] != 0)
            cell = std::max(cell, std::abs(distances[i] - distances[before(i)]));
    const auto after = [](float density) {
        constexpr float kCell = 1.01F / Volume::kFieldEdge;
        return std::abs(density - 0.5F) <= kCell ? 0.5F : std::round(density);
    };
    std::vector<float> densities(distances.size());
    for (std::size_t i = 0; i < distances.size(); ++i)
        densities[i] = distances[i] != 0 ? saturate(0.5F - distances[i] / std::max(Volume::kFieldEdge * cell, 1e-9F))
                       : isFirst(i)      ? 0
                                         : after(densities[before(i)]);
    return attributeData(std::move(densities));
}

// A medium may name the grids that it wants. Without the one for its glow it stays dark, but for a grid of heat alone.
static void useGridsOf(const Medium& medium, const NodeState& node, Volume& v) {
    const auto names = array<std::string>(node, Attribute::gridNames);
    const auto places = array<std::int32_t>(node, Attribute::gridIndices);
    constexpr int kKinds[] = {1, 0, 2}; // scattering, absorption, emission among the channels
    for (std::size_t i = 0; i < medium.grids.size(); ++i) {
        if (medium.grids[i].empty()) continue;
        const std::size_t known = std::size_t(std::find(names.begin(), names.end(), medium.grids[i]) - names.begin());
        const int place = known == names.size() ? -1 : known < places.size() ? places[known] : int(known);
        if (place >= 0)
            v.channel[std::size_t(kKinds[i])] = place;
        else if (kKinds[i] == 2 && v.channel[2] == v.channel[1])
            v.channel[2] = Volume::kNone;
    }
}

// What a distance field is made of without a medium: hardly any light gets into it.
static std::shared_ptr<const Medium> plaster() {
    constexpr float kDensity = 1e4F, kAlbedo = 0.9F;
    return std::make_shared<const Medium>(
        Medium{.absorption = Vec3{(1 - kAlbedo) * kDensity}, .scattering = Vec3{kAlbedo * kDensity}});
}

// What files, fluids and the host hold, other than a box that was filled with fog.
static bool isSmoke(const NodeState& volume) {
    return !text(volume, Attribute::fileName).empty() || volume.attribute(Attribute::velocityScale) ||
           volume.attribute(Attribute::gridOffsets);
}

// Speeds are known where smoke is. What is beside it takes the nearest one in its row, for smoke to come there.
static std::shared_ptr<const Volume::Flow> flowOf(const NodeState& node, const Volume& v, const Shutter& shutter) {
    const std::array<int, 3> channels{integer(node, Attribute::velocityXChannel),
                                      integer(node, Attribute::velocityYChannel),
                                      integer(node, Attribute::velocityZChannel)};
    const auto grid = array<float>(node, Attribute::transforms);
    if (text(node, Attribute::fileName).empty() || !integer(node, Attribute::velocityGridsOn) || grid.size() < 12 ||
        shutter.open == shutter.close || std::ranges::any_of(channels, [&](int c) { return c < 0 || c >= v.channels; }))
        return nullptr;
    const Affine cells = Affine::fromRows(grid.data());
    const Vec3 sizes{length(cells.x), length(cells.y), length(cells.z)};
    const float speed = triple(node, Attribute::velocityScale).x * lengthOfUnit(integer(node, Attribute::importUnit));
    const auto values = array<float>(v.values.get());
    std::vector<Vec3> speeds(values.size() / std::size_t(v.channels));
    for (std::size_t i = 0; i < speeds.size(); ++i)
        for (int axis = 0; axis < 3; ++axis)
            speeds[i][axis] =
                values[i * std::size_t(v.channels) + std::size_t(channels[std::size_t(axis)])] * speed / sizes[axis];
    std::size_t step = 1;
    for (int axis = 0; axis < 3; ++axis) {
        const std::size_t count = std::size_t(v.resolution[axis]);
        for (std::size_t i = 0; i < speeds.size(); ++i)
            if (i / step % count > 0 && speeds[i] == Vec3{}) speeds[i] = speeds[i - step];
        for (std::size_t i = speeds.size(); i-- > 0;)
            if (i / step % count + 1 < count && speeds[i] == Vec3{}) speeds[i] = speeds[i + step];
        step *= count;
    }
    auto flow = std::make_shared<Volume::Flow>();
    const float open = shutter.open - shutter.frame, close = shutter.close - shutter.frame;
    for (const Vec3 each : speeds) {
        flow->open.push_back(each * open);
        flow->close.push_back(each * close);
        for (int axis = 0; axis < 3; ++axis)
            flow->reach[axis] =
                std::max(flow->reach[axis], std::abs(each[axis]) * std::max(std::abs(open), std::abs(close)));
    }
    return flow;
}

void WorldBuilder::addVolume(const NodeState& node, const ObjectLayer& parentLayer, Leaves& leaves) {
    Volume v;
    v.node = node.node;
    const NodeState* medium = node.input(Pin::medium);
    v.medium = medium || node.type != NodeType::sdfVolume ? compileMedium(*textures, medium) : plaster();
    const bool isVolumeMedium = medium && medium->type == NodeType::volumeMedium;
    if (v.medium && isVolumeMedium && !isSmoke(node)) v.medium = thinned(*v.medium);
    v.resolution = triple(node, Attribute::gridResolution);
    v.values = node.attributeRef(Attribute::gridValues);
    auto values = array<float>(v.values.get());
    const float cells = v.resolution.x * v.resolution.y * v.resolution.z;
    if (!v.medium || v.medium->clear() || cells < 1 || float(values.size()) < cells) return;
    v.channels = int(float(values.size()) / cells);
    v.isField = node.type == NodeType::sdfVolume;
    if (v.isField) {
        v.values = enclosedBy(values, v.channels, int(v.resolution.x));
        values = array<float>(v.values.get());
    }
    v.channel = {integer(node, Attribute::absorptionChannel), integer(node, Attribute::scatterChannel),
                 integer(node, Attribute::emissionChannel)};
    useGridsOf(*v.medium, node, v);
    v.scale = {triple(node, Attribute::absorptionScale).x, triple(node, Attribute::scatterScale).x,
               triple(node, Attribute::emissionScale).x};
    constexpr float kFlame = 50; // fire in a file outshines its smoke
    if (isVolumeMedium && v.medium->emissionRamp && !text(node, Attribute::fileName).empty()) v.scale[2] *= kFlame;
    float most = 0;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (const int c = int(i % std::size_t(v.channels)); c == v.channel[0] || c == v.channel[1])
            most = std::max(most, (v.isField ? std::ceil(values[i]) : values[i]) *
                                      std::max(c == v.channel[0] ? v.scale[0] : 0, c == v.channel[1] ? v.scale[1] : 0));
    v.most = most;
    v.flow = flowOf(node, v, {frame.shutterOpen, frame.shutterClose, frame.time});
    // Its own layer, and that of what it stands in.
    const NodeState* ownLayer = node.input(Pin::objectLayer);
    const ObjectLayer own = ownLayer ? layerOf(*ownLayer) : ObjectLayer{};
    v.visibility = own.visibility & parentLayer.visibility;
    v.layer.lights = ownLayer ? own.lights : parentLayer.lights;
    const float share = std::min(own.opacity, parentLayer.opacity); // usually they say the same
    for (float& scale : v.scale) scale *= share;
    v.most *= share;
    Leaf leaf;
    leaf.kind = Leaf::volume;
    leaf.index = std::uint32_t(world->volumes.size());
    if (const auto grid = array<float>(node, Attribute::transforms); grid.size() >= 12)
        leaf.open = Affine::fromRows(grid.data());
    world->volumes.push_back(std::move(v));
    leaves.push_back(leaf);
}

// Light gets no further than a cell or two in dense fog. Denser fog looks the same, and takes many more steps.
static void thin(Volume& volume) {
    constexpr float kMost = 8; // in a cell
    const Medium& m = *volume.medium;
    if (m.absorptionRamp || m.scatteringRamp || m.emissionRamp) return; // they go by the density
    const Affine cell = volume.toObject.inverse();
    const float size = std::max({length(cell.x), length(cell.y), length(cell.z)});
    const float density = maximum(m.absorption + m.scattering) * volume.most * size;
    if (density <= kMost) return;
    for (float& scale : volume.scale) scale *= kMost / density;
    volume.most *= kMost / density;
}

// Of a volume or a light; none when it stands still.
std::vector<Affine> WorldBuilder::waysOf(const Leaf& leaf) const {
    if (!leaf.moves()) return {};
    const std::span<const Affine> ways = world->placesOf(leaf.motion);
    return {ways.begin(), ways.end()};
}

void WorldBuilder::carry(Light& light, const Leaf& leaf) const {
    const bool distant = light.distant(); // its direction is that of the world
    if (!distant) light.ways = waysOf(leaf);
    if (!light.ways.empty()) return;
    const Vec3 direction = light.direction;
    static_cast<LightPlace&>(light) = light.carriedBy(leaf.open);
    if (distant) light.direction = direction;
}

void WorldBuilder::place(const Leaves& leaves) {
    world->instances.reserve(std::size_t(
        std::count_if(leaves.begin(), leaves.end(), [](const Leaf& l) { return l.kind == Leaf::surface; })));
    std::vector<Volume> volumes;
    std::unordered_map<std::uint32_t, std::uint32_t> counts; // by the names of objects
    std::vector<std::uint32_t*> countOfLook;
    for (const Look& look : world->looks) countOfLook.push_back(&counts[look.objectId]);
    for (const Leaf& leaf : leaves) {
        if (leaf.kind == Leaf::surface) ++*countOfLook[leaf.index];
        if (leaf.kind == Leaf::lamp) {
            Light light = lamps[leaf.index];
            carry(light, leaf);
            light.power = light.emission->estimate(1);
            world->lights.push_back(std::move(light));
        } else if (leaf.open.determinant() == 0) {
            continue; // flat: nothing to see
        } else if (leaf.kind == Leaf::volume) {
            volumes.push_back(world->volumes[leaf.index]);
            volumes.back().toObject = leaf.open.inverse();
            volumes.back().ways = waysOf(leaf);
            thin(volumes.back());
        } else {
            Instance instance;
            instance.toWorld = world->looks[leaf.index].shape->isRound() ? rounded(leaf.open) : leaf.open;
            instance.toObject = instance.toWorld.inverse();
            instance.look = leaf.index;
            instance.id = leaf.id;
            instance.number = *countOfLook[leaf.index];
            if (leaf.moves()) {
                instance.motion = std::int32_t(world->motions.size());
                world->motions.push_back(leaf.motion);
            }
            addLight(leaf, instance);
            addPortal(instance);
            world->instances.push_back(instance);
        }
    }
    world->volumes = std::move(volumes);
    for (const Volume& volume : world->volumes) world->fires.add(volume);
}

// Whether a mesh is nothing but a parallelogram, as most lamps are, and where.
static bool isParallelogram(const Shape& shape, const Affine& toWorld, Light& light) {
    if (shape.triangleCount() != 2) return false;
    Vec3 a[3], b[3];
    shape.triangleCorners(0, a);
    shape.triangleCorners(1, b);
    light.position = toWorld.point(a[0]);
    light.across = toWorld.vector(a[1] - a[0]);
    light.up = toWorld.vector(b[2] - b[0]);
    light.direction = cross(light.across, light.up) * std::copysign(1.F, toWorld.determinant());
    const Vec3 diagonal = toWorld.vector(a[2] - a[0]), error = light.across + light.up - diagonal;
    return a[0] == b[0] && a[2] == b[1] && dot(error, error) < 1e-8F * dot(diagonal, diagonal);
}

// Surfaces that glow are lights too.
void WorldBuilder::addLight(const Leaf& leaf, Instance& instance) {
    const Look& look = world->looks[leaf.index];
    std::shared_ptr<const Emission> emission;
    std::vector<bool> glows;
    for (const auto& material : look.materials) {
        const auto own = material->anyEmission();
        glows.push_back(own != nullptr);
        if (!emission) emission = own;
    }
    if (!emission || !(look.layer.visibility & kToOthers)) return;
    const float scale = std::cbrt(std::abs(leaf.open.determinant()));
    Light light;
    light.emission = emission;
    light.look = leaf.index;
    light.instance = std::int32_t(world->instances.size());
    light.group = kAmbientGroup + emission->lightPass;
    if (look.shape->isRound()) {
        light.kind = Light::Kind::sphere;
        carry(light, leaf);
        light.radius = look.shape->bounds().high.x * scale;
        light.area = 4 * kPi * light.radius * light.radius / (emission->keepsPower ? 1 : scale * scale);
    } else {
        light.kind = Light::Kind::mesh;
        light.part = look.shape->glowingPart(glows);
        light.area = light.part->area() * (emission->keepsPower ? scale * scale : 1);
        if (look.materials.size() == 1 && look.materials[0]->parts.empty() && emission->even()) {
            light.radiance = emission->radiance({}, light.area);
            if (!leaf.moves() && isParallelogram(*look.shape, leaf.open, light))
                light.kind = Light::Kind::parallelogram;
        }
    }
    light.power = emission->estimate(light.area);
    if (light.area <= 0 || light.power <= 0) return;
    instance.light = std::int32_t(world->lights.size());
    world->lights.push_back(std::move(light));
}

void WorldBuilder::addPortal(const Instance& instance) {
    const Look& look = world->looks[instance.look];
    std::vector<bool> open;
    for (const auto& material : look.materials) open.push_back(material->portal);
    if (std::ranges::find(open, true) == open.end()) return;
    for (const std::uint32_t triangle : look.shape->glowingPart(open)->triangles) {
        Vec3 corners[3];
        look.shape->triangleCorners(triangle, corners);
        for (Vec3& corner : corners) corner = instance.toWorld.point(corner);
        world->portals.add(corners);
    }
}

void WorldBuilder::addEnvironment(const NodeState& target) {
    const auto update = [&](Pin pin, const NodeState*& known, Sky& made) {
        const NodeState* node = target.input(pin);
        if (node == known) return;
        known = node;
        made = node ? compileEnvironment(*textures, *node) : Sky{};
    };
    update(Pin::environment, environmentNode, sky);
    update(Pin::visibleEnvironment, visibleNode, visibleSky);
    world->environment = sky.environment;
    world->visibleEnvironment = visibleSky.environment;
    for (const Light& sun : sky.lights) {
        world->suns.push_back(int(world->lights.size()));
        world->lights.push_back(sun);
    }
    if (sky.environment && sky.environment->mean() > 0) {
        Light light;
        light.kind = Light::Kind::environment;
        light.power = sky.environment->mean() * kPi;
        world->environmentLight = int(world->lights.size());
        world->lights.push_back(light);
    }
    if (environmentNode) {
        const auto medium = compileMedium(*textures, environmentNode->input(Pin::medium));
        if (medium && !medium->clear()) world->air = medium;
        if (world->air && environmentNode->type != NodeType::textureEnvironment) world->air = thinned(*medium);
        world->airDepth = std::max(1e-3F, number(*environmentNode, Pin::mediumThickness));
    }
}

void WorldBuilder::chooseLights() {
    world->lightChoice.build(world->lights);
    std::vector<Light> lamps = world->lights;
    if (world->environmentLight >= 0 && world->environment->even() && world->portals.empty())
        lamps[world->environmentLight].power = 0;
    world->lampChoice.build(lamps);
}

void WorldBuilder::countTwins() {
    using Names = std::unordered_map<std::uint32_t, std::uint32_t>;
    Names objects, materials;
    std::unordered_set<const ApiNode*> seen;
    const auto meet = [&](Names& names, const ApiNode* node, std::uint32_t name) {
        if (!node || !seen.insert(node).second) return;
        if (const std::uint32_t before = names[name]++) world->twins.emplace(node, before);
    };
    const std::function<void(const Material&)> meetAll = [&](const Material& material) {
        meet(materials, material.node, material.id);
        for (const Material::Part& part : material.parts) meetAll(*part.material);
    };
    for (const Look& look : world->looks) {
        const auto [node, name] = look.namedNode();
        meet(objects, node, name);
        for (const auto& material : look.materials) meetAll(*material);
    }
}

void WorldBuilder::count() {
    GeometryStatistics& s = world->statistics;
    std::unordered_map<const Shape*, int> seen;
    for (const Look& look : world->looks)
        if (++seen[look.shape.get()] == 1) {
            s.triangles += std::int32_t(look.shape->triangleCount());
            s.hairs += std::int32_t(look.shape->hairCount());
            ++(look.shape->isRound() ? s.spheres : s.meshes);
            world->bytes += look.shape->bytes();
        }
    for (const Volume& v : world->volumes)
        if (!v.isBeam) s.voxels += std::int32_t(v.resolution.x * v.resolution.y * v.resolution.z);
    s.instances = std::int32_t(world->instances.size());
    s.lights = std::int32_t(world->lights.size());
    world->bytes += world->instances.size() * (sizeof(Instance) + 64) + world->motions.size() * sizeof(Motion) +
                    world->places.size() * sizeof(Affine);
}

} // namespace Lumora::Render
