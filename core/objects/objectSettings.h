// How one host object is to be rendered: what its tags say, with what it inherits from above.
#pragma once

#include <mutex>
#include <tuple>
#include <vector>

// The texture tags that cover one polygon selection; the empty name stands for the whole object.
struct TextureSelection {
    Bool layered = false; // several materials apply
    String name;
    std::vector<BaseTag*> tags;   // the first one below; each has a material
    std::vector<Bool> tagLayered; // for each tag: it lies on top of those before it
    Bool projected = false;       // from a place, not by the mesh's own coordinates
    Matrix place;                 // of the object with the tags, in the space of globalMatrix
};

// What the engine keeps in an object layer.
struct ObjectLayerSettings {
    Bool needsObjectLayer = false; // some value differs from an object without settings
    Bool cameraVisible = true, shadowVisible = true, dirtVisible = true, curvatureVisible = true;
    Bool customLayerColor = false; // layerColor is used
    Float64 visibility = 1.0;
    Int32 renderLayer = 1, bakingGroup = 1;
    Int32 customAov = 0, customAovChannel = 0;
    Int32 lightPassMask = 1023; // ten passes, a bit each
    Vector layerColor;

    // What shows in the picture.
    auto values() const {
        return std::tuple(visibility, cameraVisible, shadowVisible, dirtVisible, curvatureVisible, renderLayer,
                          bakingGroup, customAov, customAovChannel, lightPassMask, layerColor.x, layerColor.y,
                          layerColor.z);
    }
    friend Bool operator==(const ObjectLayerSettings&, const ObjectLayerSettings&) = default;
};

// What an object tag says of the geometry below it. Copies take it from their object, from above that, or from what
// copies them.
struct GeometrySettings {
    Bool renderLines = false; // as hair
    Int32 subdivisionLevels = 0, subdivisionBoundary = 1;
    Float64 subdivisionSharpness = 0;
    Int32 motionBlurMode = 0; // objectTagParam::motionBlurMode

    auto values() const {
        return std::tuple(renderLines, subdivisionLevels, subdivisionBoundary, subdivisionSharpness, motionBlurMode);
    }
    friend Bool operator==(const GeometrySettings& a, const GeometrySettings& b) { return a.values() == b.values(); }
};

// What covers an object's polygons: its own texture tags, or inherited ones.
struct ObjectTextures {
    BaseTag* textureTag = nullptr; // of the whole object
    BaseMaterial* material = nullptr;
    Bool cameraMapped = false;
    Int32 textureDirty = 0, materialDirty = 0;
    // Each over those before it, that of the whole object first. A mesh has a material slot for each.
    std::vector<TextureSelection> selections;
};

struct ObjectSettings : ObjectLayerSettings, GeometrySettings, ObjectTextures {
    Bool visible = true; // in the render
    Int32 objectId = -1;

    // How it becomes geometry
    Bool enabled = true;    // the object's own switch
    Int32 particleMode = 0; // objectTagParam::particleMode
    Bool usedUp = false;    // shows only through an object above
    Int32 rebuildMode = 0;  // not 0: made anew at every look

    // How it moves
    Int32 group = 0;          // 0 static, 1 to 3 movable; in the analysis of an animation: not 0 means changing
    Bool hasFixedPath = true; // its samples are found by pathName, not by guidKey
    Int32 seenCount = 0;      // frames of an animation in which the object was met

    UInt64 dataDirty = 0, matrixDirty = 0, structureDirty = 0; // only compared
    UInt64 guidKey = 0;                                        // object and the generator whose cache holds it

    BaseObject* object = nullptr;
    BaseObject* cacheParent = nullptr; // the generator above an object of a cache
    const Int32* idOffsetSource = nullptr;
    BaseTag* objectTag = nullptr;
    BaseTag* vertexMapTag = nullptr; // vertex map or vertex colours

    Matrix globalMatrix;
    String pathName; // child indices from the top, each followed by "."
};

// Records that are found by their path name, from several threads.
struct ObjectSettingsList {
    Bool disabled = false; // callers do not search
    Int32 hint = 0;        // where the last search ended
    std::recursive_mutex lock;
    std::vector<ObjectSettings> records;
};

// Reads the object's tags over what the record has inherited. The caller has set object and globalMatrix.
void readObjectTagSettings(BaseObject* object, ObjectSettings& record);
String joinObjectNames(const std::vector<ObjectSettings>& list); // each followed by ", "
ObjectSettings* findObjectSettingsByName(ObjectSettingsList& list, const String& name);
