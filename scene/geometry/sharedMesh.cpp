#include "scene/geometry/sharedMesh.h"

#include <algorithm>

static Bool haveSameTextures(const ObjectSettings& a, const ObjectSettings& b) {
    return std::ranges::equal(a.selections, b.selections, {}, &TextureSelection::tags, &TextureSelection::tags);
}

static Bool areSubdividedAlike(const ObjectSettings& a, const ObjectSettings& b) {
    return a.subdivisionLevels == b.subdivisionLevels && a.subdivisionBoundary == b.subdivisionBoundary &&
           a.subdivisionSharpness == b.subdivisionSharpness;
}

ObjectLink* findSharedMesh(ObjectLinker& scene, const ObjectLink& copy) {
    ObjectLink* owner = scene.findByObject(copy.settings->object);
    const Bool isAlike = owner && owner->geometryNode && haveSameTextures(*owner->settings, *copy.settings) &&
                         areSubdividedAlike(*owner->settings, *copy.settings);
    return isAlike ? owner : nullptr;
}
