#include "catalogues/nodes/boxRows.h"
#include "core/registrations.h"
#include "plugins/textures/imageTexture.h"
#include "plugins/textures/imageTiles.h"
#include "plugins/textures/instanceColor.h"
#include "plugins/textures/oslTexture.h"
#include "plugins/textures/textureProjection.h"

namespace {

template <class Shader>
NodeData* make() {
    return new Shader;
}

DataAllocator* classOf(Int32 type) {
    switch (type) {
    case shaderType::ImageTexture:
        return make<ImageTexture>;
    case shaderType::OslTexture:
        return make<OslTexture>;
    case shaderType::ImageTiles:
        return make<ImageTiles>;
    case shaderType::InstanceColor:
        return make<InstanceColor>;
    case shaderType::TextureProjection:
        return make<TextureProjection>;
    default:
        return make<NodeShader>;
    }
}

} // namespace

Bool registerNodeShader(Int32 type, DataAllocator* allocator) {
    const nodes::Node* table = nodes::findForBox(type);
    if (!table) return false;
    const String name = table->nameString ? GeLoadString(table->nameString) : String(table->name);
    return RegisterShaderPlugin(type, name, table->hidden ? pluginFlag::hidden : 0,
                                allocator ? allocator : classOf(type), table->className, 0);
}

Bool RegisterOslTexture() {
    return registerNodeShader(shaderType::OslTexture, nullptr);
}
Bool RegisterTextureProjection() {
    return registerNodeShader(shaderType::TextureProjection, nullptr);
}
Bool RegisterCustomNode() {
    return registerNodeShader(shaderType::CustomNode, nullptr);
}
Bool RegisterRefShader() {
    return registerNodeShader(shaderType::RefShader, nullptr);
}
Bool RegisterNodeGraphTexture() {
    return registerNodeShader(shaderType::NodeGraphTexture, nullptr);
}
Bool RegisterGradientTexture() {
    return registerNodeShader(shaderType::GradientTexture, nullptr);
}
Bool RegisterToonRampTexture() {
    return registerNodeShader(shaderType::ToonRampTexture, nullptr);
}
Bool RegisterVolumeGradient() {
    return registerNodeShader(shaderType::VolumeGradient, nullptr);
}
Bool RegisterCompositeTexture() {
    return registerNodeShader(shaderType::CompositeTexture, nullptr);
}
Bool RegisterDisplacementMixer() {
    return registerNodeShader(shaderType::DisplacementMixer, nullptr);
}
Bool RegisterCustomValue() {
    return registerNodeShader(shaderType::CustomValue, nullptr);
}
Bool RegisterLumoraSubMaterial(Int32 id, const String&, const char*) {
    return registerNodeShader(id, nullptr);
}
