// The host's own classes of materials, shaders, render data, clones, particles, hair and volumes.
#include "c4d/material.h"
#include "c4d/shader.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/objects/clones.h"
#include "platform/host/objects/hair.h"
#include "platform/host/objects/volumeObject.h"
#include "platform/host/rendering/materialPictures.h"
#include "platform/host/rendering/renderBuffers.h"

// Plain functions that the table below can point to when a shader needs a maker of its own.
struct ShaderAccess {
    // The type is passed on to the node, so the function is not bound to the one row that names
    // it.
    static BaseList2D* make(Int32 type) { return new BaseShader(type); }
    // Only the layer shader's row names this one. The other shaders built on the base shader leave
    // their maker null and are made by their base type.
    static BaseList2D* makeLayered(Int32 type) { return new LayerShader(type); }
};

namespace {

// One row of the table below. The rows are filled by position, so changing the order of these
// members would shift their values. The last two default to null, which is why most rows stop
// after the name; a row with a maker but no class object has to write nullptr between them.
struct Entry {
    // The type must be unique among all registered classes, since addNodeClass refuses one that is
    // taken. The base type need not have a row here: baseType::object and baseType::tag have none.
    Int32 type, baseType;
    // Becomes a String at registration, and new nodes bear it. Several rows may share a name, as
    // the generators do, because classes are found by type.
    const char* name;
    // Makes the class object that goes with a node. Rows may share one, as the cloner, the matrix
    // object and the generators do.
    DataAllocator* allocate = nullptr;
    BaseList2D* (*make)(Int32 type) = nullptr;
};

// clang-format off
constexpr Entry entries[] = {
    {baseType::material, baseType::node, "Material", nullptr, MaterialAccess::make},
    {materialType::standardMaterial, baseType::material, "Mat"},
    {materialType::type1017730, baseType::material, "Hair Material"},
    {materialType::type1020295, baseType::material, "Material"},
    {materialType::type1022115, baseType::material, "Material"},
    {materialType::type1022116, baseType::material, "Material"},
    {materialType::type1024192, baseType::material, "Material"},

    {baseType::shader, baseType::node, "Shader", nullptr, ShaderAccess::make},
    {shaderType::colorShader, baseType::shader, "Color"},
    {shaderType::bitmapShader, baseType::shader, "Bitmap"},
    {shaderType::gradientShader, baseType::shader, "Gradient"},
    {shaderType::fresnelShader, baseType::shader, "Fresnel"},
    {shaderType::fusionShader, baseType::shader, "Fusion"},
    {shaderType::textureShader1011111, baseType::shader, "Texture"},
    {shaderType::colorizerShader, baseType::shader, "Colorizer"},
    {shaderType::noiseShader, baseType::shader, "Noise"},
    {shaderType::layerShader, baseType::shader, "Layer", nullptr, ShaderAccess::makeLayered},
    {shaderType::filterShader, baseType::shader, "Filter"},
    {shaderType::vertexMapShader, baseType::shader, "Vertex Map"},
    {shaderType::moGraphColorShader, baseType::shader, "Mg color shader"},
    {shaderType::moGraphMultiShader, baseType::shader, "Mg multi shader"},
    {shaderType::subsurfaceShader, baseType::shader, "Subsurface"},
    {shaderType::colorTimesTextureShader, baseType::shader, "Color x Texture"},

    {baseType::videoPost, baseType::node, "Video Post", nullptr, RenderAccess::makeVideoPost},
    {baseType::renderData, baseType::node, "Render Settings", nullptr, RenderAccess::makeRenderData},
    {multipassObject::Zmultipass, baseType::node, "Multi-Pass", nullptr, RenderAccess::makeMultipass},
    {baseType::take, baseType::node, "Main", nullptr, RenderAccess::makeTake},

    {objectType::emitter, baseType::object, "Emitter"},
    {objectType::particleGroup, baseType::object, "Particle Group"},
    {objectType::particleGeometry, baseType::object, "Particle Geometry"},
    {objectType::hairObject, baseType::object, "Hair", allocateHair},
    {objectType::cloner, baseType::object, "Cloner", allocateCloner},
    {objectType::matrixObject, baseType::object, "Matrix", allocateCloner},
    {objectType::type1018791, baseType::object, "MoGraph Generator", allocateCloner},
    {objectType::type1018957, baseType::object, "MoGraph Generator", allocateCloner},
    {objectType::type1019268, baseType::object, "MoGraph Generator", allocateCloner},
    {objectType::type1036557, baseType::object, "MoGraph Generator", allocateCloner},
    {objectType::Obaseeffector, baseType::object, "Effector", allocateEffector},
    {objectType::volumeObject, baseType::object, "Volume Object", allocateVolume},
    {objectType::volumeCache, baseType::object, "Volume Cache", nullptr, makeVolumeCache},

    {tagType::particles, baseType::tag, "Particles", nullptr, CloneAccess::makeParticleTag},
    {tagType::ID_MOTAGDATA, baseType::tag, "MoGraph Data", nullptr, CloneAccess::makeDataTag},
    {tagType::hairMaterial, baseType::tag, "Hair Material"},
};
// clang-format on

} // namespace

// Adds the rows from top to bottom. Since nodeClasses lists classes in the order of registration,
// moving a row also changes its place there.
void registerLookClasses() {
    for (const Entry& entry : entries) {
        // Description, info, priority and ofHost keep their defaults, so a row that needed one of
        // them would need a new member in Entry.
        NodeClass added{entry.type, entry.baseType, entry.name};
        added.allocate = entry.allocate;
        added.make = entry.make;
        addNodeClass(added);
    }
    installInstanceLibrary();
    installHairLibrary();
}
