#include "scene/particles/particlePlaces.h"

#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/fluids.h"
#include "core/objects/xParticles.h"
#include "materials/moGraphCache.h"
#include "plugins/objects/scatterObject.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/sceneWalk.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

// The objects that the tag lists.
void readListedObjects(const ObjectSettings& source, ParticleCopies& copies) {
    if (source.objectTag)
        for (BaseList2D* node :
             getInExcludeObjects(source.object->GetDocument(), source.objectTag, objectTagParam::particleObjects))
            if (node->IsInstanceOf(baseType::object) && getPrmBool(node, objectParam::enabled, true))
                copies.objects.push_back(static_cast<BaseObject*>(node));
    copies.places.resize(std::max<std::size_t>(copies.objects.size(), 1));
}

// Every particle shows every object.
void readEmitter(const ObjectSettings& source, ParticleCopies& copies) {
    readListedObjects(source, copies);
    const auto* tag = static_cast<const ParticleTag*>(source.object->GetTag(tagType::particles));
    if (!tag) return;
    constexpr Int32 kShown = particleFlag::particleVisible | particleFlag::particleAlive;
    ParticlePlaces& first = copies.places.front();
    for (Int32 i = 0; i < tag->GetDataCount(); ++i) {
        const Particle& particle = tag->GetData()[i];
        if ((particle.flags & kShown) != kShown) continue;
        first.sampleIds.push_back(Int32(first.sampleIds.size()));
        first.matrices.push_back(MatrixMove(particle.position));
    }
    std::fill(copies.places.begin() + 1, copies.places.end(), first);
    logPrint("StdParticle:" + source.object->GetName() + " type:" + numberText(source.object->GetType()) +
             " tot:" + numberText(tag->GetDataCount()) + " mCount:" + numberText(first.matrices.size()));
}

// Each particle shows one object: the one with the number of its group, or all in turn.
void readXParticles(const ObjectSettings& source, ParticleCopies& copies) {
    readListedObjects(source, copies);
    const Int32 count = xpGetParticleCount(source.object);
    Bool hasGroups = false;
    for (Int32 i = 0; i < count; ++i)
        if (const XpParticle* particle = xpGetParticle(source.object, i)) hasGroups |= xpGetParticleGroup(particle) > 0;
    const Bool byGroup =
        hasGroups && (!source.objectTag || getPrmBool(source.objectTag, objectTagParam::placedByGroup, false));
    for (Int32 i = 0; i < count; ++i) {
        const XpParticle* particle = xpGetParticle(source.object, i);
        if (!particle) continue;
        const Int32 place = byGroup ? xpGetParticleGroup(particle) - 1 : i % Int32(copies.places.size());
        if (place < 0 || place >= Int32(copies.places.size())) continue;
        copies.places[std::size_t(place)].sampleIds.push_back(i);
        copies.places[std::size_t(place)].matrices.push_back(
            resize(xpGetParticleMatrix(particle), xpGetParticleRadius(particle)));
    }
}

// What a cloner has made: instances of many places, and plain copies.
void readClones(BaseObject* clone, const InstanceLibrary& library, ParticleCopies& copies) {
    ParticlePlaces places;
    BaseObject* shown = clone;
    const auto add = [&](const Matrix& matrix) { places.matrices.push_back(matrix); };
    if (clone->GetType() == objectType::instance &&
        getPrmInt(clone, instanceParam::mode, 0) == instanceParam::modeMultiInstance) {
        BaseObject* reference = library.getReference(clone);
        if (reference) shown = reference;
        add(reference ? reference->GetMg() : library.getMatrix(clone, -1));
        for (Int32 i = 0; i < library.getCount(clone); ++i) add(library.getMatrix(clone, i));
    } else if (clone->GetType() == objectType::null) {
        for (BaseObject* below = clone->GetDown(); below; below = below->GetNext()) readClones(below, library, copies);
        return;
    } else {
        add(clone->GetMg());
    }
    copies.objects.push_back(shown);
    copies.places.push_back(std::move(places));
}

void readCloner(const ObjectSettings& source, ParticleCopies& copies) {
    const auto* library = static_cast<const InstanceLibrary*>(CheckLib(hostLibrary::instanceLibrary));
    if (!library) return;
    if (BaseObject* cache = source.object->GetCache())
        readClones(cache, *library, copies);
    else if (source.object->GetType() == objectType::type1055907) // its instances are its children
        for (BaseObject* below = source.object->GetDown(); below; below = below->GetNext())
            if (isShown(readBelow(source, below, nullptr, 0, false))) readClones(below, *library, copies);
    if (logMask)
        logMsg(LOG_RENDER, "   makeOClonerMatrixes:" + source.object->GetName() +
                               " sctCnt=" + numberText(copies.objects.size()) +
                               "  instCnt=" + numberText(copies.places.size()) + "  pIx=0");
    // Cloners take their children in turn, so the clones of one are that many numbers apart.
    const auto step = Int32(copies.places.size());
    for (Int32 i = 0; i < step; ++i) {
        ParticlePlaces& places = copies.places[std::size_t(i)];
        for (Int32 k = 0; k < Int32(places.matrices.size()); ++k) places.sampleIds.push_back(i + k * step);
    }
}

// ---- Objects of other plug-ins that hand out matrices

// As a block of values in the answer; the block may have any length.
template <class T>
std::span<const T> readBlock(const BaseContainer& answer, Int32 id) {
    Int64 length = 0;
    const void* block = answer.GetMemory(id, length);
    return {static_cast<const T*>(block), block ? std::size_t(length) / sizeof(T) : 0};
}

// Each child has places of its own. They come in one row with the number of the child for each, or in a row a child.
void readAnswer(const ObjectSettings& source, ParticleCopies& copies) {
    struct Row {
        const Matrix* matrices;
        Int64 count;
    };
    for (BaseObject* child = source.object->GetDown(); child; child = child->GetNext()) copies.objects.push_back(child);
    copies.places.resize(std::max<std::size_t>(copies.objects.size(), 1));
    BaseContainer store;
    const BaseContainer* answer = requestData(source.object, store);
    if (!answer) return;
    const std::span<const Int32> numbers = readBlock<Int32>(*answer, dataAnswer::answerIds);
    const auto add = [&](std::size_t child, const Matrix& matrix, Int32 id) {
        copies.places[child].matrices.push_back(matrix);
        copies.places[child].sampleIds.push_back(id);
    };
    if (answer->GetBool(dataAnswer::answerFlag) && answer->GetBool(dataAnswer::answerFlat)) {
        const std::span<const Matrix> matrices = readBlock<Matrix>(*answer, dataAnswer::answerMatrices);
        for (std::size_t i = 0; i < std::min(matrices.size(), numbers.size()); ++i)
            if (numbers[i] >= 0 && std::size_t(numbers[i]) < copies.places.size())
                add(std::size_t(numbers[i]), matrices[i], Int32(i));
        return;
    }
    const std::span<const Row> rows = readBlock<Row>(*answer, dataAnswer::answerMatrices);
    for (std::size_t child = 0; child < std::min(rows.size(), copies.places.size()); ++child)
        for (Int64 i = 0; rows[child].matrices && i < rows[child].count; ++i)
            add(child, rows[child].matrices[i], std::size_t(i) < numbers.size() ? numbers[std::size_t(i)] : Int32(i));
}

// ---- Voxels, each a copy of its own: all objects in turn

class VoxelPlaces {
public:
    VoxelPlaces(const ObjectSettings& source, ParticleCopies& copies)
        : copies(copies), container(source.object->GetMg()) {
        readListedObjects(source, copies);
        container.off = {};
        for (Vector* axis : {&container.v1, &container.v2, &container.v3})
            if (const Float length = axis->GetLength(); length > 0) *axis = *axis * (1 / length);
    }
    void add(const Vector& at, Float size) {
        ParticlePlaces& places = copies.places[std::size_t(count) % copies.places.size()];
        places.sampleIds.push_back(count++);
        places.matrices.push_back(MatrixMove(at) * container * MatrixScale(Vector(size)));
    }

private:
    ParticleCopies& copies;
    Matrix container; // how it is turned
    Int32 count = 0;
};

void readVoxels(const ObjectSettings& source, ParticleCopies& copies) {
    VoxelPlaces places(source, copies);
    const BaseObject* cache = source.object->GetCache();
    const VolumeInterface* voxels = cache ? GetVolume(cache) : nullptr;
    if (!voxels) return;
    const Float divisor = getPrmInt(source.object, vendorParam::mode1039859, 0) == 0
                              ? getPrmFloat(source.object, vendorParam::visibility1039859, 1)
                              : 1;
    const Matrix toWorld = source.object->GetMg() * voxels->GetGridTransform();
    voxels->ForEachVoxel([&](const VoxelIndex& at, Float32 value) {
        if (divisor > 0) places.add(toWorld * Vector(at.x, at.y, at.z), value / divisor);
    });
}

// The cells of a fluid that hold something, as large as it is dense there.
void readFluidCells(const ObjectSettings& source, ParticleCopies& copies) {
    VoxelPlaces places(source, copies);
    const Int32 shown = getPrmInt(source.object, vendorParam::fluidChannel, 0);
    const char* name = shown == vendorParam::channelTemperature ? "temperature"
                       : shown == vendorParam::channelDensity   ? "density"
                                                                : nullptr;
    const TfdChannelRef channel = name ? tfdGetChannel(source.object, name) : nullptr;
    const Float edge = getPrmFloat(source.objectTag, objectTagParam::particleSize, 2);
    if (!channel || !(edge > 0)) return;
    const TfdGrid grid = tfdGetGridTransform(source.object);
    const Vector low(grid.low.x, grid.low.y, std::min(grid.low.z, grid.high.z));
    const Vector high(grid.high.x, grid.high.y, std::max(grid.low.z, grid.high.z));
    const Vector cells = (high - low) * (1 / edge);
    constexpr Float kMost = 1 << 26;
    if (!(cells.x >= 1 && cells.y >= 1 && cells.z >= 1 && cells.x * cells.y * cells.z <= kMost)) return;
    for (Int32 x = 0; x < Int32(cells.x); ++x)
        for (Int32 y = 0; y < Int32(cells.y); ++y)
            for (Int32 z = 0; z < Int32(cells.z); ++z) {
                const Vector middle = low + Vector(x + 0.5, y + 0.5, z + 0.5) * edge;
                if (const Float value = tfdSampleScalar(channel, grid.transform * middle, 1); value != 0)
                    places.add(source.object->GetMg() * middle, value * edge * sceneScale);
            }
}

const ScatterObject* getScatter(const BaseObject& object) {
    return object.GetType() == pluginId::ScatterObject ? object.GetNodeData<ScatterObject>() : nullptr;
}

void readScatter(const ObjectSettings& source, ParticleCopies& copies) {
    copies.objects = ScatterObject::collectClones(*source.object);
    copies.generation = getScatter(*source.object)->generation;
}

struct Reader {
    Int32 type;
    void (*read)(const ObjectSettings& source, ParticleCopies& copies);
};
constexpr Reader kReaders[] = {
    {objectType::emitter, readEmitter},     {objectType::xParticles, readXParticles},
    {objectType::cloner, readCloner},       {objectType::type1023467, readCloner},
    {objectType::type1035500, readCloner},  {objectType::type1055135, readCloner},
    {objectType::type1055907, readCloner},  {objectType::type1041085, readAnswer},
    {objectType::volumeObject, readVoxels}, {objectType::turbulenceFd, readFluidCells},
    {pluginId::ScatterObject, readScatter},
};

} // namespace

void readParticles(const ObjectSettings& source, ParticleCopies& copies) {
    const auto* reader = std::ranges::find(kReaders, source.object->GetType(), &Reader::type);
    if (reader != std::end(kReaders)) reader->read(source, copies);
}

const std::vector<ParticlePlaces>& placesOf(const BaseObject& source, const ParticleCopies& copies) {
    const ScatterObject* scatter = getScatter(source);
    return scatter ? scatter->clones : copies.places;
}

Bool numberScattered(ObjectSettings& source) {
    const ScatterObject* scatter = getScatter(*source.object);
    return scatter && moGraphCache->addScattered(source, scatter->countClones()) != nullptr;
}

UInt64 sumParticleChanges(const BaseObject& source) {
    ChangeSum sum;
    sum.add(sumObjectChanges(&source));
    const BaseDocument* document = source.GetDocument();
    if (const ScatterObject* scatter = getScatter(source))
        sum.add(scatter->generation);
    else
        sum.add(document ? document->GetTime().Get() : 0);
    return sum;
}

Matrix resize(Matrix particle, Float radius) {
    for (Vector* axis : {&particle.v1, &particle.v2, &particle.v3}) *axis = *axis * radius;
    return particle;
}
