// Materials without a surface of their own: shadow catcher, portal and clipping. The host's renderer draws their
// thumbnails.
#include "catalogues/pluginIds.h"
#include "core/registrations.h"
#include "plugins/materials/materialElements.h"
#include "plugins/nodeParameters.h"

namespace {

template <Int32 kType>
class HelperMaterial : public MaterialData {
public:
    Bool Init(BaseList2D* node) override {
        if (!node) return false;
        setDefaults(table, node);
        return GeData::GetDefault(dataType::typeMaterialPreview).GetCustomData() != nullptr;
    }

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (!data) return MaterialData::Message(node, type, data);
        switch (type) {
        case nodeMessage::previewObjectInfo:
            *static_cast<PreviewObjectInfo*>(data) = {.rendersItself = true, .needsOwnScene = true};
            return true;
        case nodeMessage::previewImage:
            renderThumbnail(*static_cast<PreviewImageMessage*>(data));
            return true;
        case nodeMessage::previewScene:
            shrinkPreviewObject(*static_cast<PreviewSceneMessage*>(data));
            return true;
        default:
            return MaterialData::Message(node, type, data);
        }
    }

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (!node || !description->LoadDescription(kType)) return false;
        addElements(table, node, description, description->GetSingleDescID());
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return true;
    }

    Int32 GetRenderInfo(BaseMaterial*) override {
        return kType == pluginId::ClippingMaterial ? materialRenderInfo::fixedFlags : 0;
    }

private:
    const nodes::Node& table = *nodes::findByHost(kType);

    static void renderThumbnail(PreviewImageMessage& request) {
        constexpr Int32 kRenderFlags = 9;
        if (!request.document || !request.bitmap || request.flags & previewFlag::editorPreview) return;
        const RenderData* active = request.document->GetActiveRenderData();
        BaseContainer settings = active ? *active->GetDataInstance() : BaseContainer();
        settings.SetFloat(renderDataParam::width, request.bitmap->GetBw());
        settings.SetFloat(renderDataParam::height, request.bitmap->GetBh());
        settings.SetInt32(renderDataParam::param5002, 1);
        request.bitmap->Clear(0, 0, 0);
        request.result =
            RenderDocument(request.document, settings, nullptr, nullptr, request.bitmap, kRenderFlags, request.thread);
    }
};

template <Int32 kType>
Bool registerHelper() {
    return registerMaterial(kType, 0, makeNode<HelperMaterial<kType>>);
}

} // namespace

Bool RegisterShadowCatcherMaterial() {
    return registerHelper<pluginId::ShadowCatcherMaterial>();
}
Bool RegisterLumoraPortal() {
    return registerHelper<pluginId::LumoraPortal>();
}
Bool RegisterClippingMaterial() {
    return registerHelper<pluginId::ClippingMaterial>();
}
