#include "plugins/objects/voxelGrid.h"

#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/objects/xParticles.h"
#include "materials/toEngine/shaderBaking.h"
#include "plugins/textures/enginePicture.h"
#include "res/description/VolumeObject.h"

#include <algorithm>
#include <cmath>

using namespace volumeObjectParam;

namespace {

// A sphere of fog that fades towards its edge.
struct Puff {
    Vector centre; // in the object's space
    Float radius, softness;
};

void addParticles(const BaseObject& source, const Matrix& toObject, std::vector<Puff>& puffs) {
    constexpr Float kRadius = 10, kSoftness = 0.2;
    if (source.GetType() == objectType::xParticles) {
        for (Int32 i = 0; i < xpGetParticleCount(&source); ++i)
            if (const XpParticle* particle = xpGetParticle(&source, i))
                puffs.push_back(
                    {toObject * xpGetParticlePosition(particle), xpGetParticleRadius(particle) / 2, kSoftness});
        return;
    }
    constexpr Int32 kShown = particleFlag::particleVisible | particleFlag::particleAlive;
    const auto* particles = static_cast<const ParticleTag*>(source.GetTag(tagType::particles));
    for (Int32 i = 0; particles && i < particles->GetDataCount(); ++i)
        if ((particles->GetData()[i].flags & kShown) == kShown)
            puffs.push_back({toObject * particles->GetData()[i].position, kRadius, kSoftness});
}

Bool isParticleSource(const BaseObject& object) {
    return object.GetType() == objectType::emitter || object.GetType() == objectType::xParticles;
}

BaseShader* getDensityShader(const BaseObject& object) {
    return static_cast<BaseShader*>(getPrmLinkOfType(&object, densityShader, baseType::shader));
}

// False: nothing below the object can be a source.
Bool collectPuffs(const BaseObject& object, std::vector<Puff>& puffs) {
    Bool any = false;
    for (const BaseObject* child = object.GetDown(); child; child = child->GetNext()) {
        if (!getPrmBool(child, objectParam::enabled, true)) continue;
        any = true;
        if (child->GetType() == objectType::sphere)
            puffs.push_back({child->GetMl().off, getPrmFloat(child, primitiveParam::sphereRadius, 10), 0.5});
        else if (isParticleSource(*child))
            addParticles(*child, object.GetMg().GetInverse(), puffs);
    }
    return any;
}

void addPuff(const Puff& puff, VoxelGrid& grid) {
    if (!(puff.radius > 0)) return;
    const Float centre[] = {puff.centre.x, puff.centre.y, puff.centre.z};
    Int32 low[3], high[3];
    const auto middleOf = [&](Int32 axis, Int32 cell) {
        return (cell + 0.5 - grid.counts[std::size_t(axis)] / 2.0) * grid.size;
    };
    for (Int32 axis = 0; axis < 3; ++axis) {
        const Float count = grid.counts[std::size_t(axis)], at = centre[axis] / grid.size + count / 2;
        low[axis] = Int32(std::clamp(at - puff.radius / grid.size, 0.0, count));
        high[axis] = Int32(std::clamp(at + puff.radius / grid.size + 1, 0.0, count));
    }
    for (Int32 z = low[2]; z < high[2]; ++z)
        for (Int32 y = low[1]; y < high[1]; ++y)
            for (Int32 x = low[0]; x < high[0]; ++x) {
                const Vector away = puff.centre - Vector(middleOf(0, x), middleOf(1, y), middleOf(2, z));
                const Float inside = 1 - Dot(away, away) / (puff.radius * puff.radius);
                const Float t = std::clamp(inside / puff.softness, 0.0, 1.0);
                const std::size_t cell =
                    std::size_t(x) +
                    std::size_t(grid.counts[0]) * (std::size_t(y) + std::size_t(grid.counts[1]) * std::size_t(z));
                grid.densities[cell] += Float32(t * t * (3 - 2 * t));
            }
}

// The share of a cell near a side that fades over `width` cells.
Float fade(Int32 cell, Int32 count, Float width) {
    Float share = 1;
    if (cell <= width) share *= cell / width;
    if (cell >= count - width) share *= 1 - (cell - (count - width)) / width;
    return share;
}

} // namespace

VoxelGrid makeVoxels(BaseObject& object, Float fineness) {
    VoxelGrid grid;
    const Vector box = getPrmVector(&object, size, Vector(1));
    grid.size = getPrmFloat(&object, voxelSize, 5) / std::max(fineness, 0.01);
    if (!(grid.size > 0) || !(box.x > 0) || !(box.y > 0) || !(box.z > 0)) return grid;
    constexpr Float kMost = 1 << 27; // cells; a larger box has coarser ones
    const Float wanted = box.x / grid.size * (box.y / grid.size) * (box.z / grid.size);
    if (wanted > kMost) grid.size *= std::cbrt(wanted / kMost);
    const auto cells = [&](Float edge) {
        return Int32(std::min(std::max(std::floor(edge / grid.size + 1e-6), 1.0), kMost));
    };
    grid.counts = {cells(box.x), cells(box.y), cells(box.z)};
    const auto [cx, cy, cz] = grid.counts;
    grid.place = MatrixScale(Vector(grid.size)) * MatrixMove(Vector(cx, cy, cz) * -0.5);
    const std::size_t count = std::size_t(cx) * std::size_t(cy) * std::size_t(cz);
    logStatus("Generating voxels for object:" + object.GetName() + "  cnt=" + numberText(count));

    std::vector<Puff> puffs;
    grid.densities.assign(count, collectPuffs(object, puffs) ? 0.0F : 1.0F);
    for (const Puff& puff : puffs) addPuff(puff, grid);

    BaseDocument* document = object.GetDocument();
    const Float time = document ? document->GetTime().Get() : 0;
    ShaderSampler sampler;
    BaseShader* shader = getDensityShader(object);
    const Bool shades = shader && sampler.initPoints(shader, document, time) == ShaderSampler::ready;
    if (shader && !shades) logPrint("**** ERROR ****");

    const Int32 space = getPrmInt(&object, shaderSpace, 0);
    const Float width = getPrmFloat(&object, falloff, 0) * 0.5 * std::min({cx, cy, cz});
    const Float contrast = getPrmFloat(&object, volumeObjectParam::gamma, 1);
    const auto shadePoint = [&](Int32 x, Int32 y, Int32 z) {
        if (space == 0)
            return Vector(x + 0.5 - cx / 2.0, y + 0.5 - cy / 2.0, z + 0.5 - cz / 2.0) *
                   (grid.size * getDocUnitScale(object.GetDocument()));
        const Vector share(Float(x) / std::max(cx - 1, 1), Float(y) / std::max(cy - 1, 1),
                           Float(z) / std::max(cz - 1, 1));
        return space == 1 ? share : share * 2.0 - Vector(1);
    };
    ParallelFor(0, cz - 1, [&](Int32 z) {
        Float32* density = grid.densities.data() + std::size_t(z) * std::size_t(cx) * std::size_t(cy);
        for (Int32 y = 0; y < cy; ++y)
            for (Int32 x = 0; x < cx; ++x, ++density) {
                Float value = shades ? sampler.sample(shadePoint(x, y, z), time).x : 1;
                if (width > 0) value *= fade(x, cx, width) * fade(y, cy, width) * fade(z, cz, width);
                if (contrast > 0 && contrast != 1) value = std::pow(std::max(value, 0.0), 1 / contrast);
                *density *= Float32(value);
            }
    });
    return grid;
}

// ---- What it depends on

Bool changesWithTime(BaseObject& object) {
    for (const BaseObject* child = object.GetDown(); child; child = child->GetNext())
        if (isParticleSource(*child)) return true;
    BaseShader* shader = getDensityShader(object);
    return shader && changesWithTime(shader);
}

// Not the medium, which changes the look of the same cells.
VoxelCache::Inputs VoxelCache::readInputs(BaseObject& object) {
    Inputs inputs;
    inputs.changes.push_back(object.GetDirty(dirty::dirtyData));
    if (const BaseShader* shader = getDensityShader(object)) {
        inputs.changes.push_back(shader->GetHDirty(dirty::dirtyAll));
        inputs.changes.push_back(EnginePicture::canDraw());
    }
    for (const BaseObject* child = object.GetDown(); child; child = child->GetNext()) {
        inputs.changes.push_back(child->GetHDirty(dirty::dirtyAll));
        if (isParticleSource(*child)) inputs.place = object.GetMg();
    }
    const BaseDocument* document = object.GetDocument();
    if (document && changesWithTime(object)) inputs.frame = document->GetTime().GetFrame(document->GetFps());
    return inputs;
}

std::shared_ptr<const VoxelGrid> VoxelCache::get(BaseObject& object) {
    const std::scoped_lock lock(guard);
    Inputs inputs = readInputs(object);
    if (!voxels || inputs != made) {
        voxels = std::make_shared<const VoxelGrid>(makeVoxels(object, 1));
        made = std::move(inputs);
    }
    return voxels;
}
