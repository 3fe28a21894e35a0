#include "scene/geometry/sharedMesh.h"

#include <algorithm>

static Bool haveSameTextures(const ObjectSettings& a, const ObjectSettings& b) {
    return std::ranges::equal(a.selections, b.selections, {}, &TextureSelection::tags, &TextureSelection::tags);
}

ObjectLink* findSharedMesh(ObjectLinker& scene, const ObjectLink& copy) {
    ObjectLink* owner = scene.findByObject(copy.settings->object);
    return owner && owner->geometryNode && haveSameTextures(*owner->settings, *copy.settings) ? owner : nullptr;
}
