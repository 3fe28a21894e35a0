#include "catalogues/nodes/boxRows.h"
#include "catalogues/pluginIds.h"
#include "core/registrations.h"
#include "plugins/materials/subMaterial.h"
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
    case pluginId::ImageTexture:
        return make<ImageTexture>;
    case pluginId::OslTexture:
        return make<OslTexture>;
    case pluginId::ImageTiles:
        return make<ImageTiles>;
    case pluginId::InstanceColor:
        return make<InstanceColor>;
    case pluginId::TextureProjection:
        return make<TextureProjection>;
    case pluginId::LumoraSubMaterial:
        return make<SubMaterial>;
    default:
        return make<NodeShader>;
    }
}

} // namespace

Bool registerNodeShader(Int32 type) {
    const nodes::Node* table = nodes::findForBox(type);
    if (!table) return false;
    const String name = table->nameString ? GeLoadString(table->nameString) : String(table->name);
    return RegisterShaderPlugin(type, name, table->hidden ? pluginFlag::hidden : 0, classOf(type), table->className, 0);
}
