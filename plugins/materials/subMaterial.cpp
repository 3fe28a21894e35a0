#include "plugins/materials/subMaterial.h"

#include "catalogues/nodes/ids.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "materials/materialPreview.h"

using nodes::subMaterial::preview;

Bool SubMaterial::Init(BaseList2D* node) {
    if (node && logMask & LOG_MAT) GePrint("--------------- INIT SubMaterial ------------ " + node->GetName());
    const GeData start = GeData::GetDefault(dataType::typeMaterialPreview);
    if (!NodeShader::Init(node) || !start.GetCustomData()) return false; // the host cannot make one
    node->GetDataInstance()->SetData(preview, start);
    return true;
}

Bool SubMaterial::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    NodeShader::GetDDescription(node, description, flags);
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED)) return false;
    const DescID* singleId = description->GetSingleDescID();
    const DescID id(preview, dataType::typeMaterialPreview);
    if (!singleId || id.IsPartOf(*singleId))
        description->SetParameter(id, GetCustomDataTypeDefault(dataType::typeMaterialPreview), DescID(0));
    return true;
}

Bool SubMaterial::GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) {
    return id.GetId() == preview ? GetDParameterPreview(node->GetDataInstance(), &value, flags, preview,
                                                        node->GetDirty(dirty::dirtyData), node)
                                 : NodeShader::GetDParameter(node, id, value, flags);
}

Bool SubMaterial::SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) {
    return id.GetId() == preview ? SetDParameterPreview(node->GetDataInstance(), &value, flags, preview)
                                 : NodeShader::SetDParameter(node, id, value, flags);
}

// Without pictures by the engine the field stays as it is.
static Bool draw(BaseShader& material, PreviewImageMessage& request) {
    if (!liveController || !request.bitmap) return false;
    if (!pluginPrefs->materialPreviews || !isEngineReady()) return true;
    if (isEngineBusy()) return false;
    const Bool done = previewSubMaterial(*prevMatMngr, &material, request.bitmap, pluginPrefs->previewSamples);
    if (done) request.result = 0;
    if (BaseBitmap* alpha = request.bitmap->GetInternalChannel()) request.bitmap->RemoveChannel(alpha);
    return done;
}

Bool SubMaterial::Message(BaseList2D* node, Int32 type, void* data) {
    switch (node && data ? type : 0) {
    case nodeMessage::previewParameter:
        static_cast<PreviewParameterMessage*>(data)->id = preview;
        return true;
    case nodeMessage::previewObjectInfo:
        *static_cast<PreviewObjectInfo*>(data) = {.rendersItself = true};
        return true;
    case nodeMessage::previewImage:
        return draw(*static_cast<BaseShader*>(node), *static_cast<PreviewImageMessage*>(data));
    default:
        return NodeShader::Message(node, type, data);
    }
}
