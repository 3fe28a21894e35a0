#include "scene/geometry/meshData.h"

#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/objects/texProjection.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Float3;

namespace {

struct Preset {
    Int32 type, parameter;
    GeData value;
};

// Axis 4 lays a flat shape into the plane of the light.
std::vector<Preset> getUnitPrimitives() {
    using namespace primitiveParam;
    return {
        {objectType::cube, cubeSize, Vector(1)},
        {objectType::sphere, axis, Int32(4)},
        {objectType::sphere, sphereRadius, 0.5},
        {objectType::sphere, sphereSegments, Int32(48)},
        {objectType::disc, axis, Int32(4)},
        {objectType::disc, discInner, 0.0},
        {objectType::disc, discOuter, 0.5},
        {objectType::plane, axis, Int32(4)},
        {objectType::plane, planeWidth, 1.0},
        {objectType::plane, planeHeight, 1.0},
        {objectType::plane, planeSegmentsX, Int32(1)},
        {objectType::plane, planeSegmentsY, Int32(1)},
        {objectType::cylinder, axis, Int32(4)},
        {objectType::cylinder, cylinderRadius, 0.5},
        {objectType::cylinder, cylinderHeight, 1.0},
    };
}

} // namespace

Bool MeshData::fromPrimitive(Int32 type, Float32 scale) {
    AutoFree<BaseDocument> document(BaseDocument::Alloc());
    BaseObject* object = document ? BaseObject::Alloc(type) : nullptr;
    if (!object) return false;
    for (const Preset& preset : getUnitPrimitives())
        if (preset.type == type) object->SetParameter(preset.parameter, preset.value, parameterFlag::setPlain);
    document->InsertObject(object);

    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    document->InsertMaterial(material);
    auto* texture = static_cast<TextureTag*>(object->MakeTag(tagType::texture));
    texture->SetParameter(textureTagParam::projection, Int32(textureProjection::uvw), parameterFlag::setPlain);
    texture->SetMaterial(material);
    BaseTag* phong = object->MakeTag(tagType::phong);
    phong->SetParameter(phongParam::angle, 80.0, parameterFlag::setPlain);
    phong->SetParameter(phongParam::limitOn, true, parameterFlag::setPlain);

    document->ExecutePasses(nullptr, false, false, true, buildFlag::copyPasses);
    return fromObject(object, texture, scale);
}

Bool MeshData::fromObject(BaseObject* object, TextureTag* texture, Float32 scale) {
    BaseObject* source = object->GetCache() ? object->GetCache() : object;
    if (!source->IsInstanceOf(objectType::polygon)) return false;
    auto& mesh = *static_cast<PolygonObject*>(source);
    if (mesh.GetPolygonCount() == 0) return false;
    if (mesh.GetRad() == Vector()) {
        logStatus("ZERO SIZE !!!!!!!!");
        return false;
    }
    if (!object->GetTag(tagType::phong)) mesh.SetPhong(true, true, 0);

    const CornerRuns runs(mesh);
    TexProjection projection(texture, Matrix());
    const UVWTag* uvws = projection.getUvwTag(&mesh, Matrix());
    if (!arrays.allocate({mesh.GetPointCount(), mesh.GetPolygonCount(), runs.corners})) return false;
    arrays.addPoints(mesh, nullptr, scale);
    arrays.addUvws(mesh, runs, [&](Int32 polygon, Int32 corner) {
        const Vector uvw = uvws && polygon < uvws->GetDataCount() ? uvws->GetData()[polygon][corner] : Vector();
        return Float3{Float32(uvw.x), Float32(1 - uvw.y), Float32(uvw.z)};
    });
    std::fill_n(arrays.materialIndices.data(), mesh.GetPolygonCount(), 0);
    arrays.addPolygons(mesh, runs, nullptr, 0);
    return true;
}

void MeshData::upload(ApiNode& mesh, const Lumora::Elements& points) const {
    arrays.upload(mesh, &points);
    mesh.set(Attribute::materialNames, std::vector<std::string>{"lightmat"}, false);
    mesh.evaluate();
}

void MeshData::setMeshAttributes(ApiNode& mesh, ApiNode* material) const {
    upload(mesh, arrays.points);
    if (material) mesh.connectToIx(0, material);
}

void MeshData::setScaledMeshAttributes(const BaseList2D* light, ApiNode& mesh, ApiNode* material, Float32 scale) const {
    const Float32 x = Float32(getPrmFloat(light, lightParam::areaX, 1)) * scale;
    const Float32 y = Float32(getPrmFloat(light, lightParam::areaY, 1)) * scale;
    const Float32 z = Float32(getPrmFloat(light, lightParam::areaZ, 1)) * scale;
    std::vector<Float3> points(arrays.points.data(), arrays.points.data() + arrays.points.size());
    for (Float3& p : points) p = {p.x * x, p.y * y, p.z * z};
    upload(mesh, points);
    mesh.connectToIx(mesh.staticPinCount(), material);
}
