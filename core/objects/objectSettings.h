// How one host object is to be rendered: what its tags say, with what it inherits from above.
#pragma once

#include "core/engineLock.h"

#include <vector>

// The texture tags that apply to one polygon selection; the empty name stands for the whole object.
struct TextureSelection {
    Bool layered = false; // several materials apply
    Int32 tagIndex = 0;   // of the texture tag last applied, from 1
    String name;
    BaseTag* lastTag = nullptr;
    std::vector<BaseTag*> tags;
    std::vector<Bool> tagLayered; // for each tag: it lies on top of those before it
};

struct ObjectSettings {
    // Where the object counts
    Bool visible = true; // in the render
    Bool cameraVisible = true, shadowVisible = true, dirtVisible = true, curvatureVisible = true;
    Float64 visibility = 1.0;

    // Its object layer in the engine
    Bool needsObjectLayer = false; // some value differs from an object without settings
    Bool customLayerColor = false; // layerColor is used
    Int32 renderLayer = 1, bakingGroup = 1;
    Int32 objectId = -1;
    Int32 customAov = 0, customAovChannel = 0;
    Int32 lightPassMask = 1023; // ten passes, a bit each
    Vector layerColor;

    // How it becomes geometry
    Bool enabled = true;      // the object's own switch
    Bool renderLines = false; // as hair
    Int32 particleMode = 0;   // objectTagParam::particleMode
    Int32 rebuildMode = 0;    // not 0: made anew at every look
    Int32 subdivisionLevels = 0, subdivisionBoundary = 1;
    Float64 subdivisionSharpness = 0;

    // How it moves
    Int32 group = 0;          // 0 static, 1 to 3 movable; in the analysis of an animation: not 0 means changing
    Int32 motionBlurMode = 0; // objectTagParam::motionBlurMode
    Bool hasFixedPath = true; // its samples are found by pathName, not by guidKey
    Bool hairChanged = false;
    Int32 seenCount = 0; // frames of an animation in which the object was met

    // Its texture tags
    Bool partialTexture = false; // a texture tag covers a selection only, or has no material
    Bool cameraMapped = false;
    Int32 mainTextureIndex = 0;   // of the main texture tag, from 1
    Int32 displacementIndex = -1; // of the last texture tag taken as a displacement layer

    Int32 dataDirty = 0, matrixDirty = 0, structureDirty = 0, textureDirty = 0, materialDirty = 0;
    UInt64 guidKey = 0; // object and the generator whose cache holds it

    BaseObject* object = nullptr;
    BaseObject* cacheParent = nullptr; // the generator above an object of a cache
    const Int32* idOffsetSource = nullptr;
    BaseTag* textureTag = nullptr; // the main one
    BaseTag* objectTag = nullptr;
    BaseTag* vertexMapTag = nullptr; // vertex map or vertex colours
    BaseMaterial* material = nullptr;

    Matrix globalMatrix;
    Matrix textureMatrix; // of the object whose texture tags apply
    String pathName;      // child indices from the top, each followed by "."
    String objectName;    // in the analysis of an animation
    std::vector<TextureSelection> selections;
};

// Records that are found by their path name, from several threads.
struct ObjectSettingsList {
    Bool disabled = false; // callers do not search
    Int32 hint = 0;        // where the last search ended
    ReentrantSpinLock lock;
    std::vector<ObjectSettings> records;
};

// Reads the object's tags over what the record has inherited. The caller has set object and globalMatrix.
void readObjectTagSettings(BaseDocument* document, BaseObject* object, ObjectSettings& record);
ObjectSettings* findObjectSettingsByName(ObjectSettingsList& list, const String& name);
