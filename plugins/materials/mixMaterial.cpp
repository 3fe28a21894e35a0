// The engine's mix of two materials.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "core/registrations.h"
#include "core/updates.h"
#include "plugins/materials/blendedMaterial.h"
#include "plugins/materials/materialElements.h"

namespace {

namespace param = nodes::mixMaterial;

class LumoraMixMaterial : public BlendedMaterial {
public:
    LumoraMixMaterial()
        : BlendedMaterial(pluginId::LumoraMixMaterial, {param::preview, param::editorButton},
                          {param::amountLink, param::amount, param::first, param::second}) {}

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (node && type == nodeMessage::markMaterials)
            for (const Int32 link : {param::first, param::second})
                if (BaseList2D* part = getPrmLinkOfType(node, link, baseType::material)) part->SetBit(bitField::used);
        return BlendedMaterial::Message(node, type, data);
    }

protected:
    void traceNew(const BaseList2D* node) const override {
        GePrint("---------------INIT MIX MATERIAL------------ " + String::PointerToString(node));
    }

    std::optional<Bool> noteEdit(BaseMaterial* material, Int32 type) override {
        if (!liveController || type != nodeMessage::MSG_UPDATE) return std::nullopt;
        RequestUpdate(updateOfMaterials, true);
        touchMixesOf(material);
        return std::nullopt;
    }

    void followThumbnail(BaseMaterial*, const BaseBitmap&) override {} // other mixes follow its edits

private:
    // Those that link to it themselves.
    static void touchMixesOf(BaseMaterial* material) {
        const BaseDocument* document = material->GetDocument();
        for (BaseMaterial* mix = document ? document->GetFirstMaterial() : nullptr; mix; mix = mix->GetNext()) {
            if (mix == material || mix->GetType() != pluginId::LumoraMixMaterial ||
                (getPrmLink(mix, param::first) != material && getPrmLink(mix, param::second) != material))
                continue;
            mix->SetDirty(dirty::dirtyAll);
            mix->Update(true, true);
        }
    }
};

} // namespace

Bool RegisterLumoraMixMaterial() {
    AddUserPreviewScene(GeGetPluginPath() + "res" + "scene" + "Stairs.c4d", pluginId::LumoraMixMaterial, nullptr);
    return registerMaterial(pluginId::LumoraMixMaterial, viewportTextureFlags(), makeNode<LumoraMixMaterial>);
}
