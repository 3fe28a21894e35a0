// The engine's hair material. The host draws no texture of it in its views.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "core/registrations.h"
#include "core/updates.h"
#include "materials/materialPreview.h"
#include "plugins/materials/materialElements.h"
#include "plugins/materials/previewedMaterial.h"

namespace {

class HairMaterial : public PreviewedMaterial {
public:
    HairMaterial()
        : PreviewedMaterial(pluginId::HairMaterial, {.preview = nodes::hairMaterial::preview,
                                                     .editorButton = nodes::hairMaterial::editorButton,
                                                     .thumbnailColors = colorCode::colorUnchanged}) {}

    Bool Init(BaseList2D* node) override {
        if (!PreviewedMaterial::Init(node)) return false;
        node->GetDataInstance()->RemoveData(ids.preview); // made when somebody looks
        return true;
    }

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        const Bool done = PreviewedMaterial::Message(node, type, data);
        if (data && type == nodeMessage::previewObjectInfo) static_cast<PreviewObjectInfo*>(data)->needsOwnScene = true;
        if (data && type == nodeMessage::previewScene) shrinkPreviewObject(*static_cast<PreviewSceneMessage*>(data));
        return done;
    }

protected:
    void traceNew(const BaseList2D*) const override {}

    // An edit reaches the live render with the first message.
    std::optional<Bool> noteEdit(BaseMaterial*, Int32 type) override {
        if (!liveController || type != nodeMessage::MSG_UPDATE) return std::nullopt;
        ++changes;
        RequestUpdate(updateOfMaterials);
        return true;
    }

    // The first picture comes at once.
    Bool mayRenderLater(const BaseMaterial& source, const BaseBitmap&) const override {
        return getPrmBool(&source, nodeEntry::previewThreaded, false);
    }
    void followThumbnail(BaseMaterial* material, const BaseBitmap& bitmap) override {
        PreviewedMaterial::followThumbnail(material, bitmap);
        if (BaseMaterial* source = getSourceMaterial(material))
            source->GetDataInstance()->SetBool(nodeEntry::previewThreaded, true);
    }
};

} // namespace

Bool RegisterHairMaterial() {
    return registerMaterial(pluginId::HairMaterial, 0, makeNode<HairMaterial>);
}
