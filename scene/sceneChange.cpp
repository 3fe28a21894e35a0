#include "scene/sceneChange.h"

#include "core/parameter.h"
#include "live/updateManager.h"
#include "scene/sceneWalk.h"
#include "settings/settings.h"

#include <utility>

namespace {

Int64 changeSum(const BaseObject* object) {
    Int64 sum = Int64(object->GetDirty(dirty::dirtyAll)) + object->GetHDirty(dirty::dirtyAll);
    if (const LayerObject* layer = object->GetLayerObject()) sum += layer->GetDirty(dirty::dirtyAll);
    for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        if (tag->GetType() != tagType::texture) continue;
        if (getPrmLink(tag, textureTagParam::material)) ++sum;
        if (getPrmInt(tag, textureTagParam::projection, 0) != textureProjection::camera) continue;
        if (const BaseList2D* camera = getPrmLink(tag, textureTagParam::cameraLink))
            sum += camera->GetDirty(dirty::dirtyAll);
    }
    return sum;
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
    explicit ChangeWalk(SceneChangeState& state) : state(state), before(state.objectSums.size()) {}

    void visit(BaseObject* object, Bool changedAbove) {
        if (visited == state.objectSums.size()) state.objectSums.push_back(-1);
        const Int64 sum = changeSum(object);
        const Bool changed = std::exchange(state.objectSums[visited++], sum) != sum || changedAbove;
        if (changed) ++state.changed[kindOf(object)];
        visitBelow(object, [&](BaseObject* below, BaseObject*, Int32) { visit(below, changed); });
    }
    // True when there were more or fewer objects before.
    Bool finish() {
        state.objectSums.resize(visited);
        return visited != before;
    }

private:
    SceneChangeState& state;
    const std::size_t before;
    std::size_t visited = 0;
};

} // namespace

Int32 getSceneChangeFlags(SceneChangeState& state, BaseDocument* document) {
    if (!document) return 0;
    state.changed = {};
    ChangeWalk walk(state);
    for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext()) walk.visit(object, false);

    Int32 flags = 0;
    if (walk.finish() || state.changed[SceneChangeState::meshes] > 0) flags |= updateOfObjects;
    const Vector color = liveSettings->envClr;
    if (std::exchange(state.environmentColor, color) != color || state.changed[SceneChangeState::lights] > 0)
        flags |= updateOfLights;
    Int64 materials = 0;
    for (const BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext())
        materials += Int64(material->GetDirty(dirty::dirtyAll)) + material->GetHDirty(dirty::dirtyAll);
    if (std::exchange(state.materialSum, materials) != materials) flags |= updateOfMaterials;
    return flags;
}
