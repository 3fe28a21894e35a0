#include "plugins/materials/previewedMaterial.h"

#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/elapsedTimer.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "materials/materialPreview.h"
#include "materials/previewThread.h"
#include "plugins/materials/materialElements.h"
#include "plugins/nodeParameters.h"

#include <algorithm>
#include <vector>

namespace {

constexpr Int32 kMaxEdgePower = 14;

SharedFlag editPending = false; // of any material

enum PreviewType : Int32 { opaqueTexture = 1, thumbnail = 2, textureWithAlpha = 3 };

String sizeOf(const BaseBitmap& bitmap) {
    return " size:" + numberText(bitmap.GetBw()) + "*" + numberText(bitmap.GetBh());
}

// Fills the bitmap with what a former render left.
void showStoredTexture(BaseMaterial* material, BaseBitmap* bitmap) {
    if (!loadStoredPreview(material, bitmap)) fillPreviewGrey(bitmap);
}

} // namespace

Bool mixUsesMaterial(BaseMaterial* mix, const BaseMaterial* material) {
    return mix != material && std::ranges::count(getMaterialParts(mix), material);
}

void touchMixMaterialsUsing(BaseMaterial* material, Bool thumbnail, Bool viewportTexture) {
    BaseDocument* document = GetActiveDocument();
    BaseMaterial* source = material ? getSourceMaterial(material) : nullptr;
    if (!document || !source) return;
    for (BaseMaterial* mix = document->GetFirstMaterial(); mix; mix = mix->GetNext()) {
        if (!mixUsesMaterial(mix, source)) continue;
        mix->Message(nodeMessage::MSG_UPDATE, nullptr);
        mix->Update(thumbnail, viewportTexture);
    }
}

// ---- Life and parameters

PreviewedMaterial::PreviewedMaterial(Int32 type, const Ids& ids) : table(*nodes::findForBox(type)), ids(ids) {}

Bool PreviewedMaterial::Init(BaseList2D* node) {
    if (!node || !node->GetDataInstance()) return false;
    if (logMask & LOG_MAT) traceNew(node);
    BaseContainer& values = *node->GetDataInstance();
    setDefaults(table, node);
    values.SetPointer(nodeEntry::engineNodeStamp, nullptr);
    values.SetPointer(nodeEntry::sourceMaterial, nullptr);
    const GeData preview = GeData::GetDefault(dataType::typeMaterialPreview);
    if (!preview.GetCustomData()) return false; // the host cannot make one
    values.SetData(ids.preview, preview);
    return true;
}

void PreviewedMaterial::traceNew(const BaseList2D* node) const {
    const BaseDocument* document = node->GetDocument();
    constexpr Int32 kId = 2600; // of older versions
    const String address = node->GetType() == pluginId::LumoraMaterial ? String::PointerToString(node) : String();
    logMsg(LOG_MAT, "LumoraMat Init:" + address + "  " + node->GetName() + "  ID:" +
                        numberText(getPrmInt(node, kId, 0)) + " time:" + String::FloatToString(GeGetMilliSeconds()) +
                        " doc:" + (document ? document->GetName() : String()));
}

Bool PreviewedMaterial::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!node || !description->LoadDescription(node->GetType())) return false;
    const DescID* singleId = description->GetSingleDescID();
    addElements(table, node, description, singleId);
    const DescID preview(ids.preview, dataType::typeMaterialPreview);
    if (!singleId || preview.IsPartOf(*singleId))
        description->SetParameter(preview, GetCustomDataTypeDefault(dataType::typeMaterialPreview),
                                  DescID(ids.previewGroup));
    describe(node, description, singleId);
    flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
    return true;
}

Bool PreviewedMaterial::Read(BaseList2D* node, HyperFile* file, Int32 level) {
    node->GetDataInstance()->SetPointer(nodeEntry::sourceMaterial, nullptr);
    reloaded = true;
    return MaterialData::Read(node, file, level);
}

Bool PreviewedMaterial::CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags,
                               AliasTrans* alias) {
    auto* copy = static_cast<PreviewedMaterial*>(destination);
    copy->changes = changes;
    copy->lastDrawn = lastDrawn;
    copy->reloaded = reloaded;
    return MaterialData::CopyTo(destination, source, target, flags, alias);
}

Bool PreviewedMaterial::GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) {
    if (id.GetId() == ids.preview)
        return GetDParameterPreview(node->GetDataInstance(), &value, flags, ids.preview, changes, node);
    isHelpButton(table, id) ? getButtonValue(node, id, value, flags) : getMissingValue(table, node, id, value, flags);
    return MaterialData::GetDParameter(node, id, value, flags);
}

Bool PreviewedMaterial::SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) {
    ++changes;
    if (id.GetId() == ids.preview) return SetDParameterPreview(node->GetDataInstance(), &value, flags, ids.preview);
    if (isHelpButton(table, id)) flags |= parameterFlag::DESCFLAGS_SET_PARAM_SET;
    return MaterialData::SetDParameter(node, id, value, flags);
}

// ---- Messages

void PreviewedMaterial::openHelp(BaseList2D*) {
    ::openHelp(table);
}

Bool PreviewedMaterial::Message(BaseList2D* node, Int32 type, void* data) {
    if (!node) return false;
    if (const auto answer = answerMessage(node, type, data)) return *answer;
    if (type != nodeMessage::MSG_DESCRIPTION_COMMAND || !data) return MaterialData::Message(node, type, data);
    const Int32 button = getDescCommandId(data);
    const Press answer = press(node, button);
    return (answer == Press::unknown ? pressButton(table, node, button) : answer) != Press::cancelled;
}

std::optional<Bool> PreviewedMaterial::answerMessage(BaseList2D* node, Int32 type, void* data) {
    auto* material = static_cast<BaseMaterial*>(node);
    if (const auto answer = noteEdit(material, type)) return answer;
    switch (type) {
    case nodeMessage::previewPossible:
        if (liveController && !isEngineBusy() && isMaterialInDocument(GetActiveDocument(), baseMaterial))
            SpecialEventAdd(privateMessage::materialAdded, UInt64(baseMaterial));
        return false;
    case nodeMessage::previewParameter:
        if (data) static_cast<PreviewParameterMessage*>(data)->id = ids.preview;
        return true;
    case nodeMessage::previewObjectInfo:
        if (data) *static_cast<PreviewObjectInfo*>(data) = {.rendersItself = true};
        return data != nullptr;
    case nodeMessage::previewImage:
        return data && renderThumbnail(material, *static_cast<PreviewImageMessage*>(data));
    case nodeMessage::MSG_DESCRIPTION_GETBITMAP:
        setDescriptionBitmap(table.helpButton, "helpWCmd.png", type, data);
        return std::nullopt;
    case nodeMessage::MSG_DESCRIPTION_COMMAND:
        if (!data) return std::nullopt;
        if (const Int32 button = getDescCommandId(data); button == table.helpButton) {
            openHelp(node);
            return true;
        } else if (button == ids.editorButton) {
            showInNodeEditor(node);
            return true;
        }
        return std::nullopt;
    default:
        return std::nullopt;
    }
}

std::optional<Bool> PreviewedMaterial::noteEdit(BaseMaterial* material, Int32 type) {
    if (!liveController) return std::nullopt;
    if (type == nodeMessage::MSG_UPDATE) {
        editPending = true;
        return true;
    }
    const Bool ends =
        type == nodeMessage::changed || type == nodeMessage::parameterSet || type == nodeMessage::pollChange;
    if (!ends || !editPending) return std::nullopt;
    editPending = false;
    ++changes;
    if (RequestUpdate(updateOfMaterials)) SpecialEventAdd(privateMessage::newImage, 1);
    baseMaterial = material;
    return true;
}

// ---- Thumbnails

Bool PreviewedMaterial::renderThumbnail(BaseMaterial* material, PreviewImageMessage& request) {
    if (!request.bitmap || !pluginPrefs->materialPreviews || !isEngineReady() || isEngineBusy()) return false;
    BaseMaterial* target = isMaterialInDocument(GetActiveDocument(), baseMaterial) ? baseMaterial : material;
    BaseMaterial* source = getSourceMaterial(target);
    if (source) target = source;
    BaseDocument* document = target->GetDocument();
    if (!document) return false;
    const Bool threaded = source && mayRenderLater(*target, *request.bitmap);

    if (logMask & LOG_MAT)
        logPrint("Preview mat:[" + material->GetName() + "] pMat:" + String::PointerToString(target) +
                 sizeOf(*request.bitmap) + " threaded:" + numberText(threaded));
    if (pluginPrefs->fasterViewportTextures)
        fitImage(material->GetDataInstance()->GetInt32(materialEntry::previewSize));
    const Bool done = createApiMatForPreview(*prevMatMngr, document, target, request.bitmap,
                                             {.previewType = thumbnail,
                                              .samples = pluginPrefs->previewSamples,
                                              .colorConversion = ids.thumbnailColors,
                                              .threaded = threaded});
    if (done) {
        request.result = 0;
        followThumbnail(target, *request.bitmap);
    }
    if (BaseBitmap* alpha = request.bitmap->GetInternalChannel()) request.bitmap->RemoveChannel(alpha);
    return done;
}

Bool PreviewedMaterial::mayRenderLater(const BaseMaterial& source, const BaseBitmap&) const {
    return !matMngr->isRecentMaterial(&source);
}

void PreviewedMaterial::followThumbnail(BaseMaterial* material, const BaseBitmap& bitmap) {
    if (bitmap.GetBw() != kThumbnailWidth) return;
    RequestUpdate(updateOfMaterials);
    touchMixMaterialsUsing(material, true, true);
}

// The host keeps the edge of viewport textures as a power of two; small numbers stand for its default.
void PreviewedMaterial::fitImage(Int32 sizeEntry) {
    imageEdge = sizeEntry < 6 ? 256 : 1 << std::min(sizeEntry, kMaxEdgePower);
    if (image->GetBw() == imageEdge) return;
    image->Init(imageEdge, imageEdge, 24);
    fillPreviewGrey(image.get());
}

// ---- Viewport textures

Bool PreviewedMaterial::InitGLImage(BaseMaterial* material, BaseDocument*, BaseThread*, BaseBitmap* bitmap, Int32,
                                    Bool) {
    if (needsEngineForTexture() && !isEngineReady()) return true;
    if (!material || !material->GetDataInstance()) return false;
    const BaseContainer& values = *material->GetDataInstance();
    const Bool plain = values.GetBool(nodes::universalMaterial::plainTexture);
    if (void* stamp = values.GetPointer(nodeEntry::sourceMaterial)) baseMaterial = static_cast<BaseMaterial*>(stamp);
    if (!isMaterialInDocument(GetActiveDocument(), baseMaterial)) return false;

    const Int32 dirtyCount = material->GetDirty(dirty::dirtyAll);
    if (std::exchange(reloaded, false) && pluginPrefs->fasterViewportTextures) {
        if (loadStoredPreview(baseMaterial, bitmap)) {
            lastDrawn = dirtyCount;
            return true;
        }
    } else if (dirtyCount == lastDrawn) {
        image->ScaleIt(bitmap);
        return true;
    }

    if (logMask & LOG_MAT)
        logPrint("Opengl preview:[" + material->GetName() + "]" + sizeOf(*bitmap) + " " +
                 String::PointerToString(material) + " baseMat:" + String::PointerToString(baseMaterial));
    else
        logStatus("Opengl preview:" + material->GetName() + " " + sizeOf(*bitmap));
    Texture texture = Texture::fresh;
    if (plain || pluginPrefs->glPreviewMode == 0) {
        fillPreviewGrey(bitmap);
        keepImage(bitmap);
    } else {
        texture = renderViewportTexture(material, bitmap);
    }
    if (texture == Texture::fresh && pluginPrefs->glPreviewAlpha) lastDrawn = dirtyCount;
    return texture != Texture::none;
}

PreviewedMaterial::Texture PreviewedMaterial::renderViewportTexture(BaseMaterial* material, BaseBitmap* bitmap) {
    BaseMaterial* target = baseMaterial ? baseMaterial : material;
    if (previewHoldUntil > GeGetMilliSeconds() || isEngineBusy()) {
        matPreviewThread->askAgain(target);
        return Texture::none;
    }
    const Int32 type = pluginPrefs->glPreviewAlpha ? textureWithAlpha : opaqueTexture;
    const Bool threaded = pluginPrefs->fasterViewportTextures;
    ElapsedTimer timer;
    timer.restart();

    if (threaded)
        if (const auto request = matPreviewThread->findRequest(target, getPreviewDirtySum(*target), true);
            request && request->done) {
            ++request->notifyCount;
            if (!request->bitmap) return Texture::none;
            request->bitmap->ScaleIt(bitmap);
            keepImage(bitmap);
            return Texture::fresh;
        }
    if (createApiMatForPreview(*prevMatMngr, GetActiveDocument(), target, bitmap,
                               {.previewType = type,
                                .samples = pluginPrefs->glSamples,
                                .colorConversion = 2,
                                .threaded = threaded,
                                .viewport = true})) {
        logStatus("Opengl preview:" + material->GetName() + " " + sizeOf(*bitmap) +
                  "  tm:" + elapsedMsText(timer, true));
        keepImage(bitmap);
        return Texture::fresh;
    }
    showStoredTexture(target, bitmap);
    return Texture::old; // asked for again
}

void PreviewedMaterial::keepImage(const BaseBitmap* bitmap) {
    imageEdge = bitmap->GetBw();
    image->Init(imageEdge, imageEdge, 24);
    bitmap->ScaleIt(image.get());
    if (!isMaterialInDocument(GetActiveDocument(), baseMaterial)) return;

    BaseContainer& values = *baseMaterial->GetDataInstance();
    if (!pluginPrefs->fasterViewportTextures) return values.SetMemory(nodeEntry::storedPreview, nullptr, 0);
    std::vector<UInt8> pixels;
    pixels.reserve(std::size_t(imageEdge) * imageEdge * 4);
    for (Int32 y = 0; y < imageEdge; ++y)
        for (Int32 x = 0; x < imageEdge; ++x) {
            Int32 red = 0, green = 0, blue = 0;
            image->GetPixel(x, y, red, green, blue);
            pixels.insert(pixels.end(), {UInt8(red), UInt8(green), UInt8(blue), 255});
        }
    const Bytes packed = Compress(pixels.data(), std::ssize(pixels));
    void* block = AllocMem(std::ssize(packed));
    if (!block) return;
    std::ranges::copy(packed, static_cast<UInt8*>(block));
    values.SetMemory(nodeEntry::storedPreview, block, std::ssize(packed));
}
