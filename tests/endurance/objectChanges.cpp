// Objects, lengths and time, changed without a meaning.
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/objects/document.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/testing.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/ScatterObject.h"
#include "res/description/VolumeObject.h"
#include "tests/endurance/neutralChanges.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

namespace {

// ---- Lengths

// Those that no table and no description names.
constexpr std::pair<Int32, Int32> kLengths[] = {
    {objectType::cube, primitiveParam::cubeSize},
    {objectType::sphere, primitiveParam::sphereRadius},
    {objectType::disc, primitiveParam::discInner},
    {objectType::disc, primitiveParam::discOuter},
    {objectType::plane, primitiveParam::planeWidth},
    {objectType::plane, primitiveParam::planeHeight},
    {objectType::cylinder, primitiveParam::cylinderRadius},
    {objectType::cylinder, primitiveParam::cylinderHeight},
    {objectType::cloner, clonerParam::step},
    {objectType::hairObject, hairParam::length},
    {objectType::hairObject, hairParam::width},
    {objectType::light, lightParam::areaX},
    {objectType::light, lightParam::areaY},
    {objectType::light, lightParam::areaZ},
    {objectType::light, lightParam::spotRadius},
    {objectType::camera, cameraParam::focusDistance},
    {objectType::camera, cameraParam::nearClip},
    {objectType::camera, cameraParam::farClip},
    {pluginId::ScatterObject, scatterParam::offset},
    {pluginId::ScatterObject, scatterParam::fileScale},
    {pluginId::LumoraCameraTag, nodes::cameraTagParam::focalDepth},
    {pluginId::LumoraCameraTag, nodes::cameraTagParam::nearClip},
    {pluginId::LumoraCameraTag, nodes::cameraTagParam::farClip},
    {pluginId::LumoraCameraTag, nodes::cameraTagParam::bakingPosition},
    {pluginId::LumoraObjectTag, objectTagParam::particleSize},
    {pluginId::LumoraObjectTag, objectTagParam::hairRootWidth},
    {pluginId::LumoraObjectTag, objectTagParam::hairTipWidth},
    {pluginId::LumoraMaterial, hairMaterialParam::rootWidth},
    {pluginId::LumoraMaterial, hairMaterialParam::tipWidth},
    {pluginId::HairMaterial, hairMaterialParam::rootWidth},
    {pluginId::HairMaterial, hairMaterialParam::tipWidth},
    {materialType::standardMaterial, standardParam::displacementHeight},
    {materialType::standardMaterial, standardParam::absorptionDistance},
    {shaderType::subsurfaceShader, subsurfaceShaderParam::scale},
};

// Joins three sources: the table above, the description's elements with a unit of length, and the
// node table's rows converted as lengths. It is a set because they overlap; an id listed twice
// would be scaled twice, by 0.0001 in place of 0.01.
std::set<Int32> lengthsOf(BaseList2D& node) {
    std::set<Int32> found;
    for (const auto& [type, id] : kLengths)
        if (node.GetType() == type) found.insert(id);
    AttributeView view({&node});
    for (const DescriptionElement& element : view.describe().GetElements())
        if (element.settings.GetInt32(descKey::unit) == unit::unitLength) found.insert(element.id.GetId());
    if (const nodes::Node* table = nodes::findForBox(node.GetType()))
        for (const nodes::Row& row : table->rows)
            if (row.conversion == nodes::Conversion::length) found.insert(row.value);
    return found;
}

// Whatever is not a vector is read as a number and comes back as a float, so callers pass only ids
// of lengths and no empty values.
GeData scaled(const GeData& value, Float factor) {
    return value.GetType() == dataType::typeVector ? GeData(value.GetVector() * factor)
                                                   : GeData(value.GetFloat() * factor);
}

// Scales the values first and then the keys of their tracks, since a key left in the old unit
// would bring the old length back during playback.
void scaleLengths(BaseList2D& node, Float factor) {
    std::set<Int32> ids = lengthsOf(node);
    for (const Int32 id : ids) {
        GeData value;
        // A parameter that cannot be read or is empty stays unset, rather than being written as a
        // zero.
        if (node.GetParameter(id, value) && !value.IsEmpty()) node.SetParameter(id, scaled(value, factor));
    }
    // Added only after the values are done: setUnit scales the position itself through the matrix,
    // but its keys are scaled here. Added earlier, the position could be scaled twice.
    ids.insert(animatedMember::position);
    if (const Animation* animation = getAnimation(&node))
        for (const AnimationTrack& track : animation->tracks)
            if (ids.contains(track.parameter))
                for (AnimationKey& key : animationTrack(&node, track.parameter).keys)
                    key.value = scaled(key.value, factor);
}

// Changes the unit and all lengths against each other, so that the real sizes stay. The tests come
// before the first edit, so a refused scene is unchanged.
Bool setUnit(BaseDocument& document, Float metres) {
    constexpr Float kCentimetre = 0.01;
    if (getDocUnitScale(&document) != kCentimetre) return false;
    // The balls that particles show as are four units wide, however long a unit is.
    if (!allOf<ParticleTag>(document, {tagType::particles}).empty()) return false;
    // In metres this is 0.01 / 1 = 0.01, and a cube of 200 becomes 2. In millimetres it is 0.01 /
    // 0.001 = 10, and the cube becomes 2000.
    const Float factor = kCentimetre / metres;
    UnitScaleData unit;
    unit.metres = metres;
    document.SetParameter(documentParam::unitScale, GeData(unit));
    // Only the offset is scaled. The axes stay as they are, because the lengths and points
    // measured along them are scaled by themselves, and doing both would count the factor twice.
    const auto scalePlace = [&](auto& placed) {
        Matrix place = placed.GetMl();
        place.off = place.off * factor;
        placed.SetMl(place);
    };
    for (BaseList2D* node : allNodes(document)) {
        scaleLengths(*node, factor);
        if (auto* object = dynamic_cast<BaseObject*>(node)) scalePlace(*object);
        // Points are stored in no parameter that scaleLengths could find, so they are scaled one
        // by one in the object's own space.
        if (auto* points = dynamic_cast<PointObject*>(node))
            for (Vector *each = points->GetPointsW(), *end = each + points->GetPointCount(); each != end; ++each)
                *each = *each * factor;
        // A texture tag has a place and a size of its own, and both have to follow the object for
        // the projection to stay put.
        if (auto* texture = dynamic_cast<TextureTag*>(node)) {
            scalePlace(*texture);
            texture->SetSize(texture->GetSize() * factor);
        }
        if (node->GetType() == pluginId::VolumeObject) {
            GeData fileUnit; // a power of ten
            node->GetParameter(volumeObjectParam::importUnit, fileUnit);
            // The exponent moves with the factor: log10 of 0.01 takes 2 off, log10 of 10 adds 1.
            // Rounding keeps a result just below a whole number from being cut to the wrong one.
            node->SetParameter(volumeObjectParam::importUnit,
                               fileUnit.GetInt32() + Int32(std::lround(std::log10(factor))));
        }
    }
    return true;
}

// ---- Places

Bool hasValue(BaseDocument& document, Int32 id, std::initializer_list<Int32> values) {
    // Looks for the id in every node, whatever its type. The test of the data type is needed
    // because a value that is not set reads as 0, which is also a value that callers look for,
    // such as `world`.
    return std::ranges::any_of(allNodes(document), [&](const BaseList2D* node) {
        return node->GetDataInstance()->GetType(id) == dataType::typeInt32 &&
               std::ranges::find(values, node->GetDataInstance()->GetInt32(id)) != values.end();
    });
}

// Textures in the space of the scene stay where they are. So do clones whose places come from a file.
Bool liesInWorld(BaseDocument& document) {
    // The second id follows the first, so projectionSpace is 1361.
    enum : Int32 { projectionKind = 1360, projectionSpace, triplanarSpace = 1138 };
    // Counts on from matcap: samplePosition is 12 and instancePosition 13.
    enum : Int32 { world = 0, matcap = 11, samplePosition, instancePosition };
    return hasValue(document, projectionSpace, {world}) || hasValue(document, triplanarSpace, {world}) ||
           hasValue(document, projectionKind, {matcap, samplePosition, instancePosition}) ||
           std::ranges::any_of(allOf(document, {pluginId::ScatterObject}), [](const BaseList2D* scatter) {
               return scatter->GetDataInstance()->GetInt32(scatterParam::type) == scatterParam::matrixFile;
           });
}

// Everything, below a parent that stands elsewhere.
Bool moveAll(BaseDocument& document, const Vector& degrees) {
    // Tested before anything is allocated or moved. The change relies on everything following its
    // parent, which does not hold for what is placed in the world.
    if (liesInWorld(document)) return false;
    BaseObject* parent = BaseObject::Alloc(objectType::null);
    // The rotation is applied first and the move after it. With no degrees the rotation is the
    // identity, which leaves the plain move.
    parent->SetMl(MatrixMove({130, -70, 210}) * HPBToMatrix(degrees * (std::numbers::pi / 180)));
    // Listed before the parent is in the document, otherwise the parent would be among the objects
    // to put below itself. InsertUnderLast keeps their order.
    const std::vector<BaseObject*> all = listFrom(document.GetFirstObject());
    document.InsertObject(parent);
    for (BaseObject* object : all) object->InsertUnderLast(parent);
    for (auto* particles : allOf<ParticleTag>(document, {tagType::particles})) // they stand in the scene
        for (Int32 i = 0; i < particles->GetDataCount(); ++i) {
            Vector& position = particles->GetDataW()[i].position;
            // The parent is at the top of the scene, so its local matrix is also its global one
            // and can be applied to positions in the scene.
            position = parent->GetMl() * position;
        }
    return true;
}

// Adds the conditions that matter only for a rotation; moveAll still refuses what lies in the
// world.
Bool turnAll(BaseDocument& document) {
    enum : Int32 { falloffMode = 1163, againstVector = 1, againstWholeVector };
    // Skies and particles do not turn with their parents, and some textures know up and down.
    if (has(document,
            {objectType::sky, objectType::emitter, pluginId::LumoraEnvironmentTag, pluginId::LumoraDayLightTag}) ||
        hasValue(document, falloffMode, {againstVector, againstWholeVector}))
        return false;
    return moveAll(document, {35, 20, 10});
}

// ---- Objects in other ways

Bool isMesh(const BaseList2D* node) {
    // Wider than meshes: groups, cloners, hair and volumes count too. Planes do not, so
    // replaceObjects leaves them alone and addObjectTags has to name them itself. Lights and
    // cameras are left out as well.
    return isAnyOf(node, {objectType::cube, objectType::sphere, objectType::disc, objectType::cylinder,
                          objectType::polygon, objectType::null, objectType::cloner, objectType::hairObject,
                          pluginId::GeodexObject, pluginId::GeodexOp, pluginId::VolumeObject, pluginId::ScatterObject});
}

// The other object stands where this one stood, and moves as it did.
void handPlace(BaseObject& object, BaseObject& other) {
    // The place has to be copied before it is reset. The object then has the identity, so that
    // below the other one, or shown by it, it stands where it did and is not moved twice.
    other.SetMl(object.GetMl());
    object.SetMl({});
    for (const Int32 member : {animatedMember::position, animatedMember::rotation, animatedMember::scale}) {
        const Animation* animation = getAnimation(&object);
        const auto isMember = [&](const AnimationTrack& track) {
            // A track without keys does not count. Without this test animationTrack, which also
            // makes tracks, would give the other object an empty one.
            return track.parameter == member && !track.keys.empty();
        };
        if (!animation || std::ranges::none_of(animation->tracks, isMember)) continue;
        // The other object is new and has no keys, so the swap gives it the movement and leaves
        // the object still.
        std::swap(animationTrack(&other, member).keys, animationTrack(&object, member).keys);
        // The tag goes along with the movement, as a clone, because the object keeps its own.
        // Looking for one first prevents a second clone when, say, both position and rotation are
        // animated.
        const BaseTag* blur = object.GetTag(pluginId::LumoraObjectTag);
        if (blur && !other.GetTag(pluginId::LumoraObjectTag)) other.InsertTag(static_cast<BaseTag*>(blur->GetClone()));
    }
}

// Puts something else in the place of each object at the top, but for those that others link to: clones on a ground,
// for one, are counted and kept apart in the ground's own space, so that one of another size has others.
Bool replaceObjects(BaseDocument& document, const std::function<BaseObject*(BaseObject&)>& replace) {
    if (has(document, {pluginId::RandomColor, pluginId::InstanceRange, pluginId::InstanceColor,
                       pluginId::JitteredColorCorrection})) // they count the instances
        return false;
    // Gathered once, before the first replacement, so links that `replace` makes itself, such as
    // that of an instance to its original, do not count.
    std::set<const BaseList2D*> linked;
    for (BaseList2D* node : allNodes(document))
        NodeAccess::forEachLink(*node, [&](const BaseLink& link) { linked.insert(link.ForceGetLink()); });
    Bool any = false;
    for (BaseObject* object : listFrom(document.GetFirstObject())) {
        if (!isMesh(object) || linked.contains(object)) continue;
        // Has to be read before `replace`, which moves the object below something else. If the one
        // before was replaced too, this is already its replacement, so the order at the top stays
        // the same.
        BaseObject* before = object->GetPred();
        BaseObject* other = replace(*object);
        document.InsertObject(other, nullptr, before);
        any = true;
    }
    return any;
}

// Each original moves into one group, and an instance takes its place. The group enters the
// document only after all replacements, and `hide` decides how it is kept out of the picture.
Bool makeInstances(BaseDocument& document, const std::function<void(BaseObject&)>& hide) {
    BaseObject* originals = BaseObject::Alloc(objectType::null);
    const Bool any = replaceObjects(document, [&](BaseObject& object) {
        BaseObject* instance = BaseObject::Alloc(objectType::instance);
        instance->SetParameter(instanceParam::reference, BaseLink(&object));
        // Must come before the instance is returned and inserted, as it takes over place and keys
        // from the original, which is left at the origin of the group.
        handPlace(object, *instance);
        object.InsertUnderLast(originals);
        return instance;
    });
    hide(*originals);
    document.InsertObject(originals);
    return any;
}

// With a count of one, the cloner shows its child once, and handPlace gives the cloner the child's
// former place.
Bool makeCloners(BaseDocument& document) {
    return replaceObjects(document, [](BaseObject& object) {
        BaseObject* cloner = BaseObject::Alloc(objectType::cloner);
        cloner->SetParameter(clonerParam::count, 1);
        handPlace(object, *cloner);
        object.InsertUnder(cloner);
        return cloner;
    });
}

// Of a tenth of the size; what is in them is ten times as large.
Bool addSmallGroups(BaseDocument& document) {
    return replaceObjects(document, [](BaseObject& object) {
        BaseObject *smaller = BaseObject::Alloc(objectType::null), *middle = BaseObject::Alloc(objectType::null),
                   *larger = BaseObject::Alloc(objectType::null);
        handPlace(object, *smaller);
        // The two scales cancel each other: a length of 200 is 2000 in the middle group and 200
        // again in the outer one. The outer group has no scale of its own, so it can take the
        // object's matrix and keys.
        middle->SetMl(MatrixScale(Vector(0.1)));
        larger->SetMl(MatrixScale(Vector(10)));
        // Only the outermost group is returned for insertion; the others and the object reach the
        // document as its children.
        middle->InsertUnder(smaller);
        larger->InsertUnder(middle);
        object.InsertUnder(larger);
        return smaller;
    });
}

// A flat plane looks the same with any number of segments, unless displacement moves its corners.
// The 7 replaces the former number, whether that was smaller or larger.
Bool refinePlanes(BaseDocument& document) {
    if (isDisplaced(document)) return false;
    const auto planes = allOf(document, {objectType::plane});
    for (BaseList2D* plane : planes)
        for (const Int32 id : {primitiveParam::planeSegmentsX, primitiveParam::planeSegmentsY})
            plane->SetParameter(id, 7);
    return !planes.empty();
}

// Primitives become the meshes that they look like.
Bool makeEditable(BaseDocument& document) {
    Bool any = false;
    // Builds the caches; without these passes GetCache below could return nothing for a primitive
    // that has not been evaluated yet.
    document.ExecutePasses(nullptr, true, true, true, 0);
    for (BaseObject* object : allOf<BaseObject>(document, {objectType::cube, objectType::sphere, objectType::disc,
                                                           objectType::cylinder, objectType::plane})) {
        const BaseObject* cache = object->GetCache();
        // Only a cache that is a single polygon object can take the primitive's place. Animated
        // primitives stay, because their tracks are not handed to the mesh.
        if (!cache || cache->GetType() != objectType::polygon || getAnimation(object)) continue;
        auto* mesh = static_cast<BaseObject*>(cache->GetClone());
        // The clone brings the cache's own matrix, so the place of the primitive has to be set.
        mesh->SetMl(object->GetMl());
        // Listed first, because inserting a tag elsewhere takes it out of the chain being walked.
        // Each goes behind the last one, which keeps the order of the texture tags and so of their
        // layers.
        for (BaseTag* tag : listFrom(object->GetFirstTag())) mesh->InsertTag(tag, mesh->GetLastTag());
        // The primitive marks the spot in the hierarchy and can be freed only after this.
        mesh->InsertAfter(object);
        BaseList2D::Free(object);
        any = true;
    }
    return any;
}

// A bent one has one normal, and its halves have two.
Bool isFlat(const PolygonObject& mesh) {
    // The cosine of the angle between the normals of the two halves, about 0.8 degrees. One
    // polygon beyond it rules out the whole mesh.
    constexpr Float kStraight = 0.9999;
    const Vector* points = mesh.GetPoints();
    return std::ranges::all_of(
        std::span(mesh.GetPolygons(), std::size_t(mesh.GetPolygonCount())), [&](const Polygon& p) {
            // The same halves as in splitPolygons, a b c and a c d; the two have to agree. In a
            // triangle the second has no area, which is why triangles pass without the comparison.
            const Vector first = Cross(points[p.b] - points[p.a], points[p.c] - points[p.a]),
                         second = Cross(points[p.c] - points[p.a], points[p.d] - points[p.a]);
            return p.IsTriangle() || Dot(first.GetNormalized(), second.GetNormalized()) > kStraight;
        });
}

// Around the pole of a projection the halves of a polygon have coordinates of their own.
Bool hasPole(const BaseObject* object) {
    // Ends the climb through the parents, whose texture tags also hold for what lies below them.
    // One spherical projection anywhere on the way up is enough, even if the object has a texture
    // of its own.
    if (!object) return false;
    for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
        if (tag->GetType() == tagType::texture &&
            tag->GetDataInstance()->GetInt32(textureTagParam::projection) == textureProjection::spherical)
            return true;
    return hasPole(object->GetUp());
}

// Polygons with four corners as two, parted as the host parts them. Clones are dealt by polygons and kept apart between
// neighbouring ones, so that they would stand elsewhere.
Bool splitPolygons(BaseDocument& document) {
    if (isDisplaced(document) || has(document, {pluginId::ScatterObject, tagType::polygonSelection})) return false;
    // Turns primitives into meshes so that they are split as well. Its result is not needed, since
    // only the meshes found next decide.
    makeEditable(document);
    std::vector<PolygonObject*> meshes = allOf<PolygonObject>(document, {objectType::polygon});
    std::erase_if(meshes, [](const PolygonObject* mesh) { return !isFlat(*mesh) || hasPole(mesh); });
    for (PolygonObject* mesh : meshes) {
        std::vector<Polygon> polygons;
        std::vector<std::pair<Int32, Bool>> parts; // of which polygon, and whether it is the second
        for (Int32 i = 0; i < mesh->GetPolygonCount(); ++i) {
            // A polygon a b c d becomes a b c and a c d, and a triangle, where c equals d, stays
            // one. A square followed by a triangle gives three polygons, with the parts (0,
            // first), (0, second) and (1, first).
            const auto [a, b, c, d] = mesh->GetPolygons()[i];
            polygons.emplace_back(a, b, c);
            parts.emplace_back(i, false);
            if (c == d) continue;
            polygons.emplace_back(a, c, d);
            parts.emplace_back(i, true);
        }
        // Works on a list, since the loop inserts new tags and frees old ones. The coordinates are
        // read before the mesh is resized, while they still match the old polygons.
        for (BaseTag* tag : listFrom(mesh->GetFirstTag())) {
            if (tag->GetType() != tagType::uvw) continue;
            auto* old = static_cast<UVWTag*>(tag);
            UVWTag* split = UVWTag::Alloc(Int32(polygons.size()));
            for (std::size_t i = 0; i < parts.size(); ++i) {
                const auto [a, b, c, d] = old->Get(parts[i].first);
                // Picks the corners in the same way as the polygons above, and repeats the last
                // one as a triangle does. A different order here would twist the texture on the
                // halves.
                split->Set(Int32(i), parts[i].second ? UVWStruct{a, c, d, d} : UVWStruct{a, b, c, c});
            }
            // The new tag goes directly after the old one, which is then freed, so it takes over
            // its position among the tags.
            mesh->InsertTag(split, tag);
            BaseList2D::Free(tag);
        }
        // The points stay; only the number of polygons grows. The array must have its new size
        // before the copy, and the polygons were collected in a vector so that none is overwritten
        // before it is read.
        mesh->ResizeObject(mesh->GetPointCount(), Int32(polygons.size()));
        std::ranges::copy(polygons, mesh->GetPolygonsW());
    }
    return !meshes.empty();
}

// One texture tag for each half of the polygons in place of one for all.
Bool selectHalves(BaseDocument& document) {
    Bool any = false;
    for (auto* mesh : allOf<PolygonObject>(document, {objectType::polygon})) {
        BaseTag* texture = mesh->GetTag(tagType::texture);
        const Int32 count = mesh->GetPolygonCount();
        // Takes only meshes with exactly one texture tag that covers everything. With fewer than
        // two polygons the first half would be empty.
        if (!texture || mesh->GetTag(tagType::texture, 1) || count < 2 ||
            !texture->GetDataInstance()->GetString(textureTagParam::selection).IsEmpty())
            continue;
        auto* second = static_cast<BaseTag*>(texture->GetClone());
        mesh->InsertTag(second, texture);
        for (BaseTag* half : {texture, second}) {
            const String name = half == texture ? "First half" : "Second half";
            // The tag and the selection are tied together by the name alone, so both must get the
            // same string.
            half->SetParameter(textureTagParam::selection, name);
            SelectionTag* selection = SelectionTag::Alloc();
            selection->SetName(name);
            // The ranges include both ends and meet without a gap or an overlap: five polygons
            // give 0 to 1 and 2 to 4. A polygon in neither half would lose its material.
            half == texture ? selection->GetSelectionW().Select(0, count / 2 - 1)
                            : selection->GetSelectionW().Select(count / 2, count - 1);
            mesh->InsertTag(selection, second);
        }
        any = true;
    }
    return any;
}

Bool reverseOrder(BaseDocument& document) {
    // Each object in turn goes to the front, so A B C becomes C B A. The list is taken beforehand,
    // because the chain changes with every insertion. Children keep their order below their
    // parents.
    for (BaseObject* object : listFrom(document.GetFirstObject())) document.InsertObject(object); // as the first
    for (BaseMaterial* material : listFrom(document.GetFirstMaterial())) document.InsertMaterial(material);
    return true;
}

Bool addObjectTags(BaseDocument& document) {
    enum : Int32 { blurOn = 1448 };
    for (const BaseList2D* tag : allOf(document, {pluginId::LumoraCameraTag}))
        if (tag->GetDataInstance()->GetBool(blurOn)) return false; // the tag lets movement blur
    // A std::function, so that the lambda can call itself by name. The loop takes the siblings and
    // the call takes the children, ending at a null pointer.
    const std::function<void(BaseObject*)> add = [&](BaseObject* object) {
        for (; object; object = object->GetNext()) {
            // Skips the whole branch and not just this object: a new tag further down would
            // override the settings that it gets from above.
            if (object->GetTag(pluginId::LumoraObjectTag)) continue; // it also holds for what lies below
            if (isMesh(object) || object->GetType() == objectType::plane) object->MakeTag(pluginId::LumoraObjectTag);
            // Also done for objects that get no tag, such as lights, as there may be meshes below
            // them.
            add(object->GetDown());
        }
    };
    add(document.GetFirstObject());
    return true;
}

// ---- Time

Bool isAnimated(BaseDocument& document) {
    // A track on any node is enough, whether or not its keys differ. The id of the last frame is
    // read from every node, and where it is not set it gives 0, which does not count.
    enum : Int32 { lastFrame = 2001 }; // of a sequence of images
    return std::ranges::any_of(allNodes(document), [](const BaseList2D* node) {
        return getAnimation(node) || node->GetDataInstance()->GetInt32(lastFrame) > 0;
    });
}

// A track for every number, with equal keys.
Bool addKeys(BaseDocument& document) {
    for (BaseList2D* node : allNodes(document)) {
        // Nodes that already move are left alone, so that no existing key is replaced.
        if (getAnimation(node)) continue;
        // A copy, so the loop by index does not depend on what making tracks does to the node.
        // Only floats and vectors get keys, at 0 and 3 seconds (frame 90 of 30 a second), both
        // with the present value, so that it stays constant in between.
        const BaseContainer values = node->GetData();
        for (Int32 i = 0; i < values.GetCount(); ++i)
            if (const Int32 type = values.GetIndexData(i)->GetType();
                type == dataType::typeFloat || type == dataType::typeVector)
                for (const Int32 frame : {0, 90})
                    animationTrack(node, values.GetIndexId(i)).SetKey(BaseTime(frame, 30), *values.GetIndexData(i));
    }
    return true;
}

} // namespace

// The document itself is left out. The list is complete before a caller sees it, so nodes may be
// added or moved during a loop over it; a node that is freed stays in it as a dangling pointer.
std::vector<BaseList2D*> allNodes(BaseDocument& document) {
    std::vector<BaseList2D*> found;
    forEachNode(&document, [&](BaseList2D* node) {
        if (node != &document) found.push_back(node);
    });
    return found;
}

// True for a displacement node anywhere, or a material with its displacement channel switched on.
// Whether an object uses that material is not asked, so the answer errs towards displaced.
Bool isDisplaced(BaseDocument& document) {
    if (has(document, {pluginId::LumoraDisplacement, pluginId::DisplacementMixer})) return true;
    return std::ranges::any_of(listFrom(document.GetFirstMaterial()), [](const BaseMaterial* material) {
        return material->GetChannelState(materialChannel::displacement);
    });
}

std::vector<NeutralChange> objectChanges() {
    // Fits functions that need only the document to the signature of NeutralChange. The function
    // pointer is captured by value, so it stays valid after this function returns. Changes with
    // further arguments have lambdas of their own.
    const auto plain = [](Bool (*change)(BaseDocument&)) {
        return [=](OpenScene& scene) { return change(*scene.document); };
    };
    return {
        {"in metres", [](OpenScene& scene) { return setUnit(*scene.document, 1); }},
        {"in millimetres", [](OpenScene& scene) { return setUnit(*scene.document, 0.001); }},
        {"moved", [](OpenScene& scene) { return moveAll(*scene.document, {}); }},
        {"turned", plain(turnAll)},
        {"instances of hidden objects",
         [](OpenScene& scene) {
             // Only the rendering of the group is switched off; the instances still refer to the
             // objects in it.
             return makeInstances(*scene.document,
                                  [](BaseObject& group) { group.SetRenderMode(BaseObject::renderOff); });
         }},
        {"instances of distant objects",
         [](OpenScene& scene) {
             // The originals are still rendered here, but 300000 units away from where they stood.
             return makeInstances(*scene.document, [](BaseObject& group) { group.SetRelPos({0, 0, -300000}); });
         }},
        {"cloners of one", plain(makeCloners)},
        {"small groups", plain(addSmallGroups)},
        {"finer planes", plain(refinePlanes)},
        {"made editable", plain(makeEditable)},
        {"triangles", plain(splitPolygons)},
        {"selections", plain(selectHalves)},
        {"other order", plain(reverseOrder)},
        {"object tags", plain(addObjectTags)},
        {"keys", plain(addKeys)},
        {"later",
         [](OpenScene& scene) {
             // Frame 17 at the document's own rate. Another time shows the same picture only if
             // nothing moves, so isAnimated decides the result.
             scene.document->SetTime(BaseTime(17, scene.document->GetFps()));
             return !isAnimated(*scene.document);
         }},
        {"other frame rate",
         [](OpenScene& scene) {
             scene.document->SetFps(24);
             return !isAnimated(*scene.document);
         }},
    };
}
