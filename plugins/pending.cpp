// Classes that are not built yet: the host has them by name, without parameters or behaviour.
#include "core/pluginPrefs.h"
#include "core/registrations.h"
#include "plugins/objects/scatterObject.h"
#include "plugins/objects/volumeObject.h"

#include <memory>

template <class Data>
static NodeData* make() { return new Data; }

static Bool addShader(Int32 id, const String& name, const String& description, Int32 info = 0) {
    return RegisterShaderPlugin(id, name, info, make<ShaderData>, description, 0);
}
static Bool addMaterial(Int32 id, const String& name, const char* description, Int32 info) {
    if (info && pluginPrefs->glPreviewAlpha) info |= pluginFlag::viewportAlpha;
    return RegisterMaterialPlugin(id, name, info, make<MaterialData>, description, 0);
}
template <class Data = ObjectData>
static Bool addObject(Int32 id, const char* name, const char* description, const char* icon) {
    return RegisterObjectPlugin(id, name, pluginFlag::generator, make<Data>, description, AutoFree(LoadIcon(icon)).get(), 0);
}

// clang-format off
Bool VolumeObject::generateVoxels(BaseObject*) { return false; }
Bool VolumeObject::hasFileName(const BaseObject*) { return false; }
String VolumeObject::getFrameFileName(const BaseObject*, Int32) { return {}; }
Int32 VolumeObject::getImportUnit(const BaseObject*) { return 4; }
Bool VolumeObject::createDefaultMedium(BaseList2D*, Bool) { return false; }

Bool RegisterCustomNode() { return addShader(shaderType::CustomNode, "CustomNode", "CustomNode"); }
Bool RegisterOslTexture() { return addShader(shaderType::OslTexture, GeLoadString(10048), "OslTexture"); }

Bool RegisterStandardSurface() { return addMaterial(materialType::StandardSurface, "Standard surface", "StandardSurface", 0x21); }
Bool RegisterLumoraMixMaterial() { return addMaterial(materialType::LumoraMixMaterial, GeLoadString(10035), "LumoraMixMaterial", 1); }
Bool RegisterLumoraBlendMaterial(Int32 id, const String& name, const char* description) { return addMaterial(id, name, description, 1); }
Bool RegisterLumoraPortal() { return addMaterial(materialType::LumoraPortal, GeLoadString(10034), "LumoraPortal", 0); }
Bool RegisterClippingMaterial() { return addMaterial(materialType::ClippingMaterial, GeLoadString(10125), "ClippingMaterial", 0); }
Bool RegisterShadowCatcherMaterial() { return addMaterial(materialType::ShadowCatcherMaterial, GeLoadString(10126), "ShadowCatcherMaterial", 0); }
Bool RegisterHairMaterial() { return addMaterial(materialType::HairMaterial, "Hair material", "HairMaterial", 0); }


Bool RegisterVolumeObject() { return addObject<VolumeObject>(objectType::VolumeObject, "Volume", "VolumeObject", "vdb.png"); }
Bool RegisterScatterObject() { return addObject<ScatterObject>(objectType::ScatterObject, "Lumora Scatter", "ScatterObject", "sctrObj.tif"); }
Bool RegisterIvexLoader() { return addObject(objectType::IvexLoader, "IvexLoader", "IvexLoader", "ivexload.png"); }
Bool RegisterGeodexObject() { return addObject(objectType::GeodexObject, "Geodex®", "Geodex", "geodex.png"); }
Bool RegisterGeodexOp() { return addObject(objectType::GeodexOp, "GeodexOp", "GeodexOp", "geodex.png"); }
