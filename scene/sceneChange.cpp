#include "scene/sceneChange.h"

#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/objects/document.h"
#include "core/updates.h"
#include "scene/sceneWalk.h"
#include "settings/settings.h"

#include <utility>

namespace {

void readTextures(const BaseObject* object, SceneChangeState::Object& known) {
    ChangeSum textures;
    known.isMapped = usesOwnShaders(object);
    if (known.isMapped) textures.add(sumShaderChanges(object));
    for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        if (tag->GetType() == tagType::hairMaterial)
            if (const BaseList2D* hair = getPrmLink(tag, hairMaterialParam::material))
                textures.add(hair->GetDirty(dirty::dirtyData));
        if (tag->GetType() != tagType::texture) continue;
        if (getPrmInt(tag, textureTagParam::projection, 0) != textureProjection::camera) continue;
        known.isMapped = true;
        if (const BaseList2D* camera = getPrmLink(tag, textureTagParam::cameraLink))
            textures.add(camera->GetDirty(dirty::dirtyAll));
    }
    known.textures = textures;
}

SceneChangeState::Kind kindOf(const BaseObject* object) {
    switch (object->GetType()) {
    case objectType::light:
    case objectType::sky:
    case objectType::foreground:
    case objectType::background:
        return SceneChangeState::lights;
    case objectType::camera:
    case objectType::null:
        return SceneChangeState::others;
    default:
        return SceneChangeState::meshes;
    }
}

class ChangeWalk {
public:
    ChangeWalk(SceneChangeState& state, Bool materialsChanged)
        : state(state), materialsChanged(materialsChanged), before(state.objects.size()) {}

    void visit(BaseObject* object, Bool changedAbove) {
        const std::size_t place = visited++;
        if (place == state.objects.size()) state.objects.emplace_back();
        const Bool changed = update(object, state.objects[place]) || changedAbove;
        if (changed) ++state.changed[kindOf(object)];
        if (state.objects[place].isLeaf) return;
        visitBelow(object, [&](BaseObject* below, BaseObject*, Int32) { visit(below, changed); });
        state.objects[place].isLeaf = visited == place + 1;
    }
    // True when there were more or fewer objects before.
    Bool finish() {
        state.objects.resize(visited);
        return visited != before;
    }

private:
    // Tags are only looked at when their object counts them as changed, or when they may lead to something else.
    Bool update(const BaseObject* object, SceneChangeState::Object& known) const {
        const UInt64 counts = sumObjectChanges(object), textures = known.textures;
        const Bool changed = std::exchange(known.counts, counts) != counts;
        if (changed) known.isLeaf = false;
        if (changed || known.isMapped || materialsChanged) readTextures(object, known);
        return changed || known.textures != textures;
    }

    SceneChangeState& state;
    const Bool materialsChanged;
    const std::size_t before;
    std::size_t visited = 0;
};

} // namespace

Int32 getSceneChangeFlags(SceneChangeState& state, BaseDocument* document) {
    if (!document) return 0;
    state.changed = {};
    ChangeSum materials;
    for (const BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext())
        materials.add(countChanges(material));
    materials.add(getDocLinearWorkflow(document)); // their colours depend on it
    const Bool materialsChanged = std::exchange(state.materialSum, UInt64(materials)) != materials;
    ChangeWalk walk(state, materialsChanged);
    for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext()) walk.visit(object, false);

    Int32 flags = materialsChanged ? updateOfMaterials : 0;
    if (walk.finish()) flags |= updateOfObjects | updateOfLights; // it may have been either
    if (state.changed[SceneChangeState::meshes] > 0) flags |= updateOfObjects;
    const SceneOptions options = getSceneOptions();
    if (std::exchange(state.options, options) != options) flags |= updateOfObjects | updateOfLights;
    const Vector color = liveSettings->envClr;
    if (std::exchange(state.environmentColor, color) != color || state.changed[SceneChangeState::lights] > 0)
        flags |= updateOfLights;
    return flags;
}
