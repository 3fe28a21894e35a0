// The host's own documents, layers, objects and tags, and what new ones start with.
#include "c4d/nodeData.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/objects/expressions.h"
#include "platform/host/objects/primitives.h"

#include <span>

namespace {

struct Start { // a parameter of a new node
    Int32 id;
    // Held as a Float for every kind: fill converts it to Int32 for whole and spreads it over the
    // components for vector, so a cube size of 200 becomes 200, 200, 200.
    Float value;
    // An entry that names no kind is real, so an integer parameter must say whole, or fill would
    // store it with SetFloat.
    enum Kind { whole, real, vector } kind = real;
};

// clang-format off
constexpr Start kCameraStart[] = {
    {cameraParam::focalLength, 36},       {cameraParam::zoom, 1},        {cameraParam::projection, 0, Start::whole},
    {cameraParam::filmWidth, 36},         {cameraParam::focusDistance, 1000}, {cameraParam::filmOffsetX, 0},
    {cameraParam::filmOffsetY, 0},
};
// Entries of 0 have an effect too: fill writes them, so the id is present in the container.
constexpr Start kLightStart[] = {
    {lightParam::color, 1, Start::vector},      {lightParam::brightness, 1},
    {lightParam::type, 0, Start::whole},        {lightParam::shadow, 0, Start::whole},
    {lightParam::innerAngle, 30},               {lightParam::outerAngle, 30},
    {lightParam::areaX, 200},                   {lightParam::areaY, 200},
    {lightParam::areaZ, 200},                   {lightParam::areaShape, 1, Start::whole},
    {lightParam::diffuse, 1, Start::whole},     {lightParam::specular, 1, Start::whole},
    {lightParam::areaVisible, 1, Start::whole},
};
constexpr Start kTextureStart[] = {
    {textureTagParam::offsetX, 0},      {textureTagParam::offsetY, 0}, {textureTagParam::projection, 0, Start::whole},
    {textureTagParam::seamless, 1, Start::whole}, {textureTagParam::tilesX, 1},  {textureTagParam::tilesY, 1},
    {textureTagParam::cameraScaleX, 1}, {textureTagParam::cameraScaleY, 1},
};
// The angle is in radians: 80 * pi / 180 = 1.3962634, so 80 degrees.
constexpr Start kPhongStart[] = {{phongParam::limitOn, 1, Start::whole}, {phongParam::angle, 1.3962634015954636}};
constexpr Start kDisplayStart[] = {{displayParam::visibility, 1}};
// The sizes of cube, sphere, disc, plane and cylinder repeat the fallbacks their builders in
// primitives.cpp use. Keep both in step, or an object whose container lacks the entry gets another
// shape than a new one.
constexpr Start kCubeStart[] = {{primitiveParam::cubeSize, 200, Start::vector}};
constexpr Start kSphereStart[] = {{primitiveParam::sphereRadius, 10}, {primitiveParam::sphereSegments, 24, Start::whole}};
constexpr Start kDiscStart[] = {{primitiveParam::discInner, 0}, {primitiveParam::discOuter, 100}};
constexpr Start kPlaneStart[] = {
    {primitiveParam::planeWidth, 400},
    {primitiveParam::planeHeight, 400},
    {primitiveParam::planeSegmentsX, 1, Start::whole},
    {primitiveParam::planeSegmentsY, 1, Start::whole},
};
constexpr Start kCylinderStart[] = {{primitiveParam::cylinderRadius, 50}, {primitiveParam::cylinderHeight, 200}};
// The 8 equals kDefaultSteps in spline.cpp, which is used when this entry is missing.
constexpr Start kSplineStart[] = {
    {splineParam::interpolation, 0, Start::whole},
    {splineParam::closed, 0, Start::whole},
    {splineParam::points, 8, Start::whole},
};

// clang-format on

struct HostType {
    Int32 type;
    const char* name;
    // A view, not a copy. The arrays behind it have static storage, so it stays valid while the
    // program runs. An empty one means that fill has nothing to write.
    std::span<const Start> start;
};

// clang-format off
const HostType kObjects[] = {
    {objectType::polygon, "Polygon", {}}, {objectType::spline, "Spline", kSplineStart}, {objectType::line, "Line", {}},
    {objectType::light, "Light", kLightStart}, {objectType::camera, "Camera", kCameraStart}, {objectType::floor, "Floor", {}},
    {objectType::sky, "Sky", {}}, {objectType::foreground, "Foreground", {}}, {objectType::background, "Background", {}},
    {objectType::instance, "Instance", {}}, {objectType::null, "Null", {}}, {objectType::cube, "Cube", kCubeStart},
    {objectType::sphere, "Sphere", kSphereStart}, {objectType::cone, "Cone", {}}, {objectType::disc, "Disc", kDiscStart},
    {objectType::plane, "Plane", kPlaneStart}, {objectType::cylinder, "Cylinder", kCylinderStart},
    // Only stored: generators of the host and objects of other vendors' plug-ins.
    {objectType::type1023467, "Generator 1023467", {}}, {objectType::type1027654, "Generator 1027654", {}},
    {objectType::type1027664, "Generator 1027664", {}}, {objectType::type1028083, "Generator 1028083", {}},
    {objectType::type1028114, "Object 1028114", {}}, {objectType::type1028886, "Object 1028886", {}},
    {objectType::type1032271, "Object 1032271", {}}, {objectType::type1035500, "Generator 1035500", {}},
    {objectType::type1039866, "Object 1039866", {}}, {objectType::type1041085, "Object 1041085", {}},
    {objectType::type1055135, "Generator 1055135", {}}, {objectType::type1055907, "Object 1055907", {}},
    {objectType::turbulenceFd, "TurbulenceFD Container", {}}, {objectType::xParticles, "X-Particles System", {}},
    {objectType::type1027501, "X-Particles Object", {}}, {objectType::xpGrid, "X-Particles Grid", {}},
    {objectType::ornatrix, "Ornatrix Hair", {}}, {objectType::fumeFx, "FumeFX Container", {}},
};
// Texture, UVW, polygon selection, vertex map and vertex color tags have a case in makeHostNode;
// the others become a plain BaseTag there. A row for a tag with its own C++ class needs such a
// case as well.
const HostType kTags[] = {
    {tagType::phong, "Phong", kPhongStart}, {tagType::display, "Display", kDisplayStart}, {tagType::texture, "Texture", kTextureStart},
    {tagType::uvw, "UVW", {}}, {tagType::polygonSelection, "Polygon Selection", {}}, {tagType::target, "Target", {}},
    {tagType::sun, "Sun", {}}, {tagType::vertexMap, "Vertex Map", {}}, {tagType::vertexColor, "Vertex Color", {}},
    {tagType::type1027742, "Tag 1027742", {}}, {tagType::type1027743, "Tag 1027743", {}}, {tagType::type1028270, "Tag 1028270", {}},
    {tagType::xpHairKeys, "X-Particles Hair Keys", {}}, {tagType::type1036433, "Tag 1036433", {}}, {tagType::type1036475, "Tag 1036475", {}},
};
// clang-format on

void add(const HostType& type, Int32 base, DataAllocator* allocate = nullptr) {
    // The start values are not passed on with the class; writeHostDefaults finds them by type
    // number. makeHostNode is shared by the types added here and picks the C++ class by the same
    // number.
    NodeClass added;
    added.type = type.type;
    added.baseType = base;
    added.name = type.name;
    added.allocate = allocate;
    added.make = NodeAccess::makeHostNode;
    addNodeClass(added);
}

// Overwrites what is stored under these ids, so values that are to last must be set afterwards.
void fill(BaseContainer& data, std::span<const Start> start) {
    for (const Start& each : start) {
        if (each.kind == Start::whole)
            data.SetInt32(each.id, Int32(each.value));
        else if (each.kind == Start::real)
            data.SetFloat(each.id, each.value);
        else
            data.SetVector(each.id, Vector(each.value));
    }
}

} // namespace

// Only types with a C++ class of their own have a case. The rest are told apart by their
// registered base type, so such a type must be registered before a node of it is made.
BaseList2D* NodeAccess::makeHostNode(Int32 type) {
    switch (type) {
    case baseType::document:
        return new BaseDocument(type);
    case baseType::layer:
        return new LayerObject(type);
    case objectType::polygon:
        return new PolygonObject(type);
    case objectType::spline:
        return new SplineObject(type);
    case objectType::line:
        return new LineObject(type);
    case tagType::texture:
        return new TextureTag(type);
    case tagType::uvw:
        return new UVWTag(type);
    case tagType::vertexColor:
        return new VertexColorTag(type);
    case tagType::vertexMap:
        return new VertexMapTag(type);
    case tagType::polygonSelection:
        return new SelectionTag(type);
    default:
        // The cast gives the two branches a common type; BaseTag* and BaseObject* have none for
        // the conditional operator.
        return findNodeClass(type)->baseType == baseType::tag ? static_cast<BaseList2D*>(new BaseTag(type))
                                                              : new BaseObject(type);
    }
}

void writeHostDefaults(BaseList2D* node) {
    // Built on the first call and kept. The map holds spans into the tables above, so no entries
    // are copied. Objects and tags share it, so a type number must not occur in both tables: the
    // later row would win.
    static const auto starts = [] {
        std::unordered_map<Int32, std::span<const Start>> starts;
        for (const HostType& type : kObjects) starts[type.type] = type.start;
        for (const HostType& type : kTags) starts[type.type] = type.start;
        return starts;
    }();
    // A type found in neither table, such as a document or a layer, keeps its container as it is.
    if (const auto found = starts.find(node->GetType()); found != starts.end())
        fill(*node->GetDataInstance(), found->second);
}

void registerSceneClasses() {
    add({baseType::document, "Document", {}}, baseType::node);
    add({baseType::layer, "Layer", {}}, baseType::node);
    // Plug-in classes take their C++ class from these two.
    for (const Int32 base : {Int32(baseType::object), Int32(baseType::tag)}) {
        NodeClass added;
        added.type = base;
        added.baseType = baseType::node;
        added.name = base == baseType::object ? "Object" : "Tag";
        // makeHostNode would not do here: it asks whether the registered base type is tag, but for
        // both of these it is node, so the base tag would come out as a BaseObject.
        added.make = base == baseType::object ? NodeAccess::makeObject : NodeAccess::makeTag;
        addNodeClass(added);
    }
    // isPrimitive gives PrimitiveData only to types with a builder, which Build relies on. The
    // other objects are registered without an allocator.
    for (const HostType& type : kObjects)
        add(type, baseType::object, isPrimitive(type.type) ? makePrimitiveData : nullptr);
    for (const HostType& type : kTags) add(type, baseType::tag, findExpression(type.type));
}
