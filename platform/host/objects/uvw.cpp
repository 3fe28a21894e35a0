// Texture coordinates by projection.
#include "c4d/object.h"
#include "c4d/tag.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr Float kPi = std::numbers::pi;

// A camera's picture: half its width at distance 1, and the way into its space.
struct Lens {
    Matrix toCamera;
    // The value for equal focal length and film width: 0.5 * 36 / 36.
    Float halfWidth = 0.5, halfHeight = 0.5;
};

// Points in the projection's space, where the texture reaches from -1 to 1 along each axis.
struct Projector {
    Int32 mode;
    Lens lens;

    // normal matters only for the cubic mode. v grows downwards: in the flat mode the corner x =
    // 1, y = 1 gives u = 1, v = 0.
    Vector Map(const Vector& p, const Vector& normal) const {
        switch (mode) {
        case textureProjection::spherical:
            // The direction -z gives u = 0.5 and +x gives 0.75; the seam, where u jumps between 0
            // and 1, lies at +z.
            return {0.5 + std::atan2(p.x, -p.z) / (2 * kPi), Latitude(p), 0};
        case textureProjection::cylindrical:
            return {0.5 + std::atan2(p.x, -p.z) / (2 * kPi), 0.5 - 0.5 * p.y, 0};
        case textureProjection::cubic:
            return MapCubic(p, normal);
        case textureProjection::spatial:
            return {0.5 + 0.5 * (p.x - p.z), 0.5 - 0.5 * (p.y + p.z), 0.5 + 0.5 * p.z};
        case textureProjection::shrink: {
            // The upper pole lands in the middle of the texture and the lower one spreads over a
            // circle of radius 0.5. A point at half height facing -z gets 0.5, 0.75.
            const Float radius = 0.5 * Latitude(p), angle = std::atan2(p.x, -p.z);
            return {0.5 + radius * std::sin(angle), 0.5 + radius * std::cos(angle), 0};
        }
        case textureProjection::camera:
        case textureProjection::frontal: {
            const Vector q = lens.toCamera * p;
            // The lower limit avoids a division by 0 and keeps points behind the camera from being
            // mirrored by a negative depth.
            const Float depth = std::max(q.z, 1e-6);
            return {0.5 + 0.5 * q.x / (depth * lens.halfWidth), 0.5 - 0.5 * q.y / (depth * lens.halfHeight), 0};
        }
        default: // flat
            return {0.5 + 0.5 * p.x, 0.5 - 0.5 * p.y, 0};
        }
    }

    // The shrink mode uses the angle too, but only through sine and cosine, so it has no jump for
    // closeSeam to repair.
    Bool GoesAround() const { return mode == textureProjection::spherical || mode == textureProjection::cylindrical; }

private:
    static Float Latitude(const Vector& p) { // 0 above, 1 below
        const Float length = p.GetLength();
        // Rounding can push the quotient past 1, where acos gives no number. The centre has no
        // direction and counts as half way down.
        return length > 0 ? std::acos(std::clamp(p.y / length, -1.0, 1.0)) / kPi : 0.5;
    }

    static Vector MapCubic(const Vector& p, const Vector& n) {
        constexpr Float kSame = 1 - 1e-9; // what lies between two sides does not follow the rounding
        const Float x = std::abs(n.x), y = std::abs(n.y), z = std::abs(n.z);
        // Ties go to x, then to y. The sign of the normal flips one texture axis, so opposite
        // sides do not show mirrored pictures.
        if (x >= y * kSame && x >= z * kSame) return {0.5 + 0.5 * (n.x > 0 ? p.z : -p.z), 0.5 - 0.5 * p.y, 0};
        if (y >= z * kSame) return {0.5 + 0.5 * p.x, 0.5 + 0.5 * (n.y > 0 ? -p.z : p.z), 0};
        return {0.5 + 0.5 * (n.z > 0 ? -p.x : p.x), 0.5 - 0.5 * p.y, 0};
    }
};

// A polygon across the seam keeps its corners together, and a pole takes its place between the others. A corner on the
// seam may lie on either side of it: the polygon is where its others are.
void closeSeam(Vector (&uvs)[4], const Vector (&points)[4]) {
    constexpr Float kNear = 1e-9;
    // On the axis the angle means nothing, so poles are left out of the comparison and later get
    // the average of the other corners.
    const auto isPole = [&](Int32 i) { return std::hypot(points[i].x, points[i].z) < kNear; };
    Float highest = -1, lowest = 2, sum = 0;
    Int32 count = 0;
    for (Int32 i = 0; i < 4; ++i)
        if (!isPole(i)) highest = std::max(highest, uvs[i].x);
    for (Int32 i = 0; i < 4; ++i) {
        if (isPole(i)) continue;
        // With corners at 0.95 and 0.02, the second becomes 1.02, so the polygon spans 0.07
        // instead of nearly the whole texture.
        if (highest - uvs[i].x > 0.5) uvs[i].x += 1;
        lowest = std::min(lowest, uvs[i].x);
        sum += uvs[i].x;
        ++count;
    }
    if (count == 0) return;
    // Corners at 1 and 0.05 became 1 and 1.05 above; since none lies below 1, they move back
    // together to 0 and 0.05.
    const Float back = lowest > 1 - kNear ? 1 : 0;
    for (Int32 i = 0; i < 4; ++i) uvs[i].x = (isPole(i) ? sum / count : uvs[i].x) - back;
}

Lens lensOf(const BaseObject* camera, const Matrix& toWorld) {
    const BaseContainer& data = *camera->GetDataInstance();
    const Float focal = data.GetFloat(cameraParam::focalLength, 36), film = data.GetFloat(cameraParam::filmWidth, 36);
    Lens lens;
    // Read from right to left: projection space to world, then world to camera.
    lens.toCamera = camera->GetMg().GetInverse() * toWorld;
    // The film's half width scaled to distance 1: film 36 and focal length 50 give 0.36. Height
    // starts equal to width; GenerateUVW then scales them separately.
    lens.halfWidth = lens.halfHeight = focal > 0 ? 0.5 * film / focal : 0.5;
    return lens;
}

} // namespace

// Computes four coordinates for each polygon in a new tag that passes to the caller. Returns
// nullptr without polygons, for the uvw mode, which has nothing to project, and when no tag can be
// allocated. Without a texture tag the projection is spherical.
UVWTag* GenerateUVW(const PolygonObject* object, const Matrix& objectMatrix, const TextureTag* texture,
                    const Matrix& projection, BaseDraw*) {
    if (!object || object->GetPolygonCount() == 0) return nullptr;
    Projector projector{textureProjection::spherical, {}};
    Matrix toWorld = projection;
    if (texture) {
        const BaseContainer& data = *texture->GetDataInstance();
        projector.mode = data.GetInt32(textureTagParam::projection);
        if (projector.mode == textureProjection::uvw) return nullptr;
        // The size applies first, then the tag's matrix, then projection; another order would also
        // scale or turn the offset.
        toWorld = projection * texture->GetMl() * MatrixScale(texture->GetSize());
        const BaseList2D* camera = data.GetLink(textureTagParam::camera, texture->GetDocument(), baseType::object);
        if (projector.mode == textureProjection::camera && camera) {
            projector.lens = lensOf(static_cast<const BaseObject*>(camera), toWorld);
            projector.lens.halfWidth *= data.GetFloat(textureTagParam::cameraScaleX, 1);
            projector.lens.halfHeight *= data.GetFloat(textureTagParam::cameraScaleY, 1);
        } else if (projector.mode == textureProjection::camera || projector.mode == textureProjection::frontal)
            projector.mode = textureProjection::flat; // nobody looks
    }
    // Takes object points to the world and from there into texture space. With a size of 100 and
    // otherwise identity matrices, x = 50 becomes 0.5, which the flat mode maps to u = 0.75.
    const Matrix toTexture = toWorld.GetInverse() * objectMatrix;

    const Int32 count = object->GetPolygonCount(), pointCount = object->GetPointCount();
    UVWTag* tag = UVWTag::Alloc(count);
    if (!tag) return nullptr;
    // Works on a copy, so the object stays unchanged and a point shared by several polygons is
    // transformed once.
    std::vector<Vector> placed(object->GetPoints(), object->GetPoints() + pointCount);
    for (Vector& point : placed) point = toTexture * point;
    auto& uvws = NodeAccess::values(tag);
    for (Int32 i = 0; i < count; ++i) {
        const Polygon& polygon = object->GetPolygons()[i];
        Vector points[4], uvs[4];
        for (Int32 corner = 0; corner < 4; ++corner) {
            const Int32 point = polygon[corner];
            if (point >= 0 && point < pointCount) points[corner] = placed[point];
        }
        // Not normalised, since MapCubic only compares its components with each other. The points
        // are already in texture space, so the side is chosen there too.
        const Vector normal =
            Cross(points[2] - points[0], points[3] - points[1]) + Cross(points[1] - points[0], points[2] - points[0]);
        for (Int32 corner = 0; corner < 4; ++corner) uvs[corner] = projector.Map(points[corner], normal);
        if (projector.GoesAround()) closeSeam(uvs, points);
        uvws[i] = {uvs[0], uvs[1], uvs[2], uvs[3]};
    }
    return tag;
}
