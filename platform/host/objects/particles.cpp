#include "c4d/particles.h"

#include "c4d/document.h"
#include "c4d/object.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/objects/clones.h"

#include <array>
#include <mutex>

// ---- Particles of a tag

template <>
ParticleTag* ArrayTag<ParticleTag, Particle>::Alloc(Int32 count) {
    auto* tag = dynamic_cast<ParticleTag*>(BaseList2D::Alloc(tagType::particles));
    if (tag) static_cast<ArrayTag*>(tag)->values_.Write().resize(std::max(count, 0));
    return tag;
}

using Row = std::array<Float, 6>; // flags, position, time, size

template <>
void ArrayTag<ParticleTag, Particle>::WriteMembers(SceneWriter& writer) const {
    std::vector<Row> rows;
    for (const Particle& one : *values_)
        rows.push_back({Float(one.flags), one.position.x, one.position.y, one.position.z, one.time, one.size});
    writer.Array("particles", rows.empty() ? nullptr : rows[0].data(), Int64(rows.size()), 6);
}

template <>
Bool ArrayTag<ParticleTag, Particle>::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword != "particles") return false;
    std::vector<Row> rows;
    reader.Array<Float>(rows);
    std::vector<Particle>& particles = values_.Write();
    particles.clear();
    for (const Row& row : rows) particles.push_back({Int32(row[0]), {row[1], row[2], row[3]}, row[4], row[5]});
    return true;
}

Float ParticleTag::GetLifeTime() const {
    return GetDataInstance()->GetFloat(particleTagParam::lifeTime, 1);
}

namespace {

const ParticleTag* particlesOf(const BaseObject* object) {
    return object ? dynamic_cast<const ParticleTag*>(object->GetTag(tagType::particles)) : nullptr;
}

} // namespace

Int32 GetParticleCount(const BaseObject* emitter) {
    const ParticleTag* tag = particlesOf(emitter);
    return tag ? tag->GetDataCount() : 0;
}

// ---- The particle system

ParticleSystem::ParticleSystem(const BaseDocument* document)
    : BaseList2D(sceneHook::particleSystem), document(document) {}

std::vector<BaseObject*> ParticleSystem::Groups() const {
    std::vector<BaseObject*> groups;
    forEachNode(const_cast<BaseDocument*>(document), [&](BaseList2D* node) {
        if (node->GetType() == objectType::particleGroup) groups.push_back(static_cast<BaseObject*>(node));
    });
    return groups;
}

const Particle* ParticleSystem::Find(Int32 index, BaseObject*& found) const {
    for (BaseObject* group : Groups()) {
        const ParticleTag* tag = particlesOf(group);
        const Int32 count = tag ? tag->GetDataCount() : 0;
        found = group;
        if (index < count) return index < 0 ? nullptr : tag->GetData() + index;
        index -= count;
    }
    return nullptr;
}

Int32 ParticleSystem::GetGroupCount() const {
    return Int32(Groups().size());
}

BaseObject* ParticleSystem::GetGroup(Int32 index) const {
    const std::vector<BaseObject*> groups = Groups();
    return index >= 0 && index < Int32(groups.size()) ? groups[index] : nullptr;
}

Int32 ParticleSystem::GetCount(const BaseObject* group) const {
    Int32 count = 0;
    for (BaseObject* one : Groups())
        if (!group || one == group) count += GetParticleCount(one);
    return count;
}

Bool ParticleSystem::IsSkipped(Int32 index) const {
    constexpr Int32 counts = particleFlag::particleVisible | particleFlag::particleAlive;
    BaseObject* group;
    const Particle* particle = Find(index, group);
    return !particle || (particle->flags & counts) != counts;
}

BaseObject* ParticleSystem::GetParticleGroup(Int32 index) const {
    BaseObject* group = nullptr;
    return Find(index, group) ? group : nullptr;
}

Matrix ParticleSystem::GetMatrix(Int32 index) const {
    BaseObject* group;
    const Particle* particle = Find(index, group);
    return particle ? MatrixMove(particle->position) * MatrixScale(Vector(particle->size)) : Matrix();
}

Float ParticleSystem::GetSize(Int32 index) const {
    BaseObject* group;
    const Particle* particle = Find(index, group);
    return particle ? particle->size : 0;
}

std::shared_ptr<ParticleSystem> CloneAccess::makeSystem(const BaseDocument* document) {
    return std::shared_ptr<ParticleSystem>(new ParticleSystem(document), [](ParticleSystem* system) { delete system; });
}

BaseList2D* findParticleSystem(const BaseDocument* document) {
    static std::mutex mutex; // documents are read from every thread
    std::lock_guard lock(mutex);
    std::shared_ptr<ParticleSystem>& system = NodeAccess::own(document).particleSystem;
    if (!system) system = CloneAccess::makeSystem(document);
    return system->GetGroupCount() ? system.get() : nullptr;
}
