#include "scene/geometry/sharedMesh.h"

#include "res/description/LumoraObjectTag.h"

#include <algorithm>

static Bool haveSameTextures(const ObjectSettings& a, const ObjectSettings& b) {
    return std::ranges::equal(a.selections, b.selections, {}, &TextureSelection::tags, &TextureSelection::tags);
}

// One that moves as a whole has the mesh of one that stands still.
static GeometrySettings meshOf(GeometrySettings geometry) {
    if (geometry.motionBlurMode == objectTagParam::blurByPlace) geometry.motionBlurMode = 0;
    return geometry;
}

ObjectLink* findSharedMesh(ObjectLinker& scene, const ObjectLink& copy) {
    ObjectLink* owner = scene.findByObject(copy.settings->object);
    const Bool isAlike = owner && owner->geometryNode && haveSameTextures(*owner->settings, *copy.settings) &&
                         meshOf(*owner->settings) == meshOf(*copy.settings);
    return isAlike ? owner : nullptr;
}
