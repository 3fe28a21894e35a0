#include "materials/toEngine/imageTextures.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/engine/graphCache.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/variant.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "materials/toEngine/hostMaterial.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

String getSequenceFileName(const MatManager& manager, MatRecord& record, const BaseList2D* shader, const String& file) {
    if (isBitmapSequence(shader)) record.flags |= MatRecord::animatedImage;
    return getSequenceFrameFile(manager.document, shader, file);
}

Bool takeReload(const MatManager& manager, BaseShader* shader) {
    if (!getPrmBool(shader, nodes::imageTexture::reload, false)) return false;
    const DescID button(nodes::imageTexture::reloadDone);
    DescriptionCommand done{button};
    if (!manager.isPreviewManager) shader->Message(nodeMessage::MSG_DESCRIPTION_COMMAND, &done);
    return true;
}

Bool usesLayerSelection(const BaseList2D* shader) {
    const auto* selection = shader->GetDataInstance()->GetCustomData<LayerSelection>(bitmapShaderParam::layerSelection);
    return selection && (selection->kind != layerSelection::layerByName || !selection->name.IsEmpty());
}

// ---- Pixels from the host

template <class T>
void sendPixels(ApiNode& node, const std::vector<T>& pixels, Int32 width, Int32 height) {
    enum PixelFormat : Int32 { bytePixels = 0, floatPixels = 2 };
    node.set(Attribute::pixelData,
             Lumora::Elements(reinterpret_cast<const UInt8*>(pixels.data()), pixels.size() * sizeof(T)), false);
    node.set(Attribute::pixelSize, Lumora::Int2{width, height}, false);
    node.set(Attribute::pixelFormat, std::is_same_v<T, UInt8> ? bytePixels : floatPixels, false);
    node.evaluate();
}
template void sendPixels(ApiNode& node, const std::vector<UInt8>& pixels, Int32 width, Int32 height);
template void sendPixels(ApiNode& node, const std::vector<Float32>& pixels, Int32 width, Int32 height);

namespace {

template <class T>
void sendColors(ApiNode& node, const BaseBitmap& bitmap) {
    constexpr Int32 kDivisor = std::is_same_v<T, UInt8> ? 1 : 256;
    const Int32 width = bitmap.GetBw(), height = bitmap.GetBh();
    const BaseBitmap* alpha = bitmap.GetInternalChannel();
    std::vector<T> pixels;
    pixels.reserve(std::size_t(width) * std::size_t(height) * 4);
    for (Int32 y = height; y-- > 0;) {
        for (Int32 x = 0; x < width; ++x) {
            Int32 rgba[4] = {0, 0, 0, 255};
            bitmap.GetPixel(x, y, rgba[0], rgba[1], rgba[2]);
            if (alpha) bitmap.GetAlphaPixel(alpha, x, y, rgba[3]);
            for (const Int32 component : rgba) pixels.push_back(T(T(component) / kDivisor));
        }
    }
    sendPixels(node, pixels, width, height);
}

void sendBitmap(ApiNode& node, const BaseBitmap& bitmap) {
    bitmap.GetDepth() <= 32 ? sendColors<UInt8>(node, bitmap) : sendColors<Float32>(node, bitmap);
}

} // namespace

ApiNode* uploadShaderBitmap(const MatManager& manager, const MatRecord& record, BaseShader* shader, ApiNode* node) {
    BaseDocument* document = manager.document ? manager.document.get() : shader->GetDocument();
    if (!document || !node) return nullptr;
    InitRenderStruct render(document);
    render.time = manager.time;
    render.frameRate = manager.fps;
    render.documentPath = manager.documentPath;
    render.name = record.name;
    render.flags = 0x1000000;
    const BaseBitmap* bitmap = shader->InitRender(render) == renderResult::ok ? shader->GetBitmap() : nullptr;
    if (bitmap) sendBitmap(*node, *bitmap);
    shader->FreeRender();
    return bitmap ? node : nullptr;
}

ApiNode* uploadPaintLayer(const MatManager& manager, ApiNode* node) {
    constexpr Int32 kBitmapLayer = 501;
    const PaintTexture* paint = manager.paintTexture;
    if (!node || !paint || !paint->layer || paint->layerKind != kBitmapLayer) return node;
    const Int32 width = paint->layer->GetBw(), height = paint->layer->GetBh();
    std::vector<UInt8> pixels(std::size_t(width) * std::size_t(height) * 4);
    for (Int32 y = 0; y < height; ++y) {
        UInt8* row = pixels.data() + std::size_t(height - 1 - y) * std::size_t(width) * 4;
        paint->layer->GetPixelCnt(0, y, width, row, 4, colorMode::ARGB8);
        for (UInt8* pixel = row; pixel < row + width * 4; pixel += 4) std::rotate(pixel, pixel + 1, pixel + 4);
    }
    sendPixels(*node, pixels, width, height);
    return node;
}

// A file wins over pixels that came from the host before.
static Bool setFileName(ApiNode& node, const String& path) {
    const Bool hadPixels = setAttribute(node, Attribute::pixelSize, Lumora::Int2{0, 0}, false);
    if (hadPixels) node.set(Attribute::pixelData, Lumora::Elements(std::vector<UInt8>()), false);
    const Bool isNew = setAttribute(node, Attribute::fileName, path, false);
    return isNew || hadPixels;
}

// ---- The host's own bitmap shader

Float getImageGamma(const BaseShader& bitmap, Int32 linearWorkflow) {
    constexpr Int32 kLinear = 1, kOnlyLinear = 2;
    const Bool isLinear = getPrmInt(&bitmap, bitmapShaderParam::colorProfile, 0) == kLinear;
    return isLinear || linearWorkflow == kOnlyLinear ? 1 : pluginPrefs->bitmapGamma;
}

static ApiNode* translateBitmapShader(const ShaderCall& call) {
    using namespace bitmapShaderParam;
    auto& [manager, record, shader, owner, pin] = call;
    if (call.isDisabled()) return nullptr;
    const Filename chosen = getPrmFilename(shader, file, {});
    const String path =
        getSequenceFileName(manager, record, shader, resolveTexturePath(manager.document, chosen, {}, true));
    const Bool isMovie = isBitmapSequence(shader) && isMovieFile(path);
    const Bool isThere = !path.IsEmpty() && GeFExist(path);
    if (const String wanted = path.IsEmpty() ? chosen.GetString() : path; !isThere && !wanted.IsEmpty())
        record.tellOnce("FILE is not found:" + wanted);
    const Bool isOpenInPaint = manager.paintTexture && manager.paintTexture->file == chosen;
    const Bool isPainted = isOpenInPaint && record.material && record.material == manager.updateChannelMaterial;
    const Bool fromHost = isMovie || !isThere || usesLayerSelection(shader) || isOpenInPaint;

    const Bool asAlpha = record.running.alphaImages && !fromHost;
    const NodeType type = asAlpha ? NodeType::alphaImageTexture : NodeType::imageTexture;
    ApiNode* node = manager.getOrCreateNode(record, shader, Int32(type), type); // a material may need both
    if (!node) return nullptr;
    if (isPainted && !record.running.alphaImages) {
        uploadPaintLayer(manager, node);
    } else if (fromHost) {
        if (!uploadShaderBitmap(manager, record, shader, node) && setFileName(*node, kMissingFile)) node->evaluate();
    } else {
        if (setFileName(*node, path)) node->evaluate();
        cacheNodeGraph(node, chosen, false);
    }

    setPin(*node, Pin::power, pluginPrefs->texturePower);
    setPin(*node, Pin::gamma,
           record.running.imageGamma != 0 ? record.running.imageGamma : getImageGamma(*shader, manager.linearWorkflow));
    return node;
}

// ---- Image textures

static void setColorSpace(ApiNode& image, const BaseShader* shader) {
    using namespace nodes::imageTexture;
    ApiNode* node = image.connectedNode(Pin::colorSpace);
    if (!node) return;
    const Int32 space = getPrmInt(shader, colorSpace, 2);
    const String name = getPrmString(shader, ocioName);
    if (space != ocio || !name.IsEmpty()) setAttribute(*node, Attribute::colorSpace, space);
    if (space == ocio && !name.IsEmpty()) setAttribute(*node, Attribute::ocioColorSpaceName, name);
}

Bool setImageFile(ApiNode& node, const String& path, const String& wanted) {
    if (!path.IsEmpty() && GeFExist(path)) return setFileName(node, path);
    const String present(node.getString(Attribute::fileName));
    if (!wanted.IsEmpty() && present.EndsWith(path.IsEmpty() ? wanted : path) && !GeFExist(present))
        return false; // gone since: the engine still has the picture
    if (!setAttribute(node, Attribute::fileName, std::string(kMissingFile), false)) return false;
    if (!wanted.IsEmpty()) warn(nullptr, "FILE is not found:" + (path.IsEmpty() ? wanted : path));
    node.clearAllAttr(true);
    return true;
}

static Bool uploadMovieFrame(const MatManager& manager, const BaseShader* shader, const String& path, ApiNode& node) {
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    if (picture->Init(path, getMovieFrame(manager.document, shader, path)) != imageResult::IMAGERESULT_OK) return false;
    sendBitmap(node, *picture);
    return true;
}

static ApiNode* translateImageTexture(const ShaderCall& call) {
    using namespace nodes::imageTexture;
    auto& [manager, record, shader, owner, pin] = call;
    if (call.isDisabled()) return nullptr;
    const Float64 start = GeGetMilliSeconds();

    const String path = getSequenceFileName(manager, record, shader, getImageTexturePath(manager.document, shader));
    const Bool isMovie = isBitmapSequence(shader) && isMovieFile(path);

    const nodes::Node& table = *nodes::findByHost(shader->GetType());
    const Int32 kind = getVariant(table, shader).value;
    ApiNode* node = call.makeNode(table, kind);
    if (!node) return nullptr;

    const Int32 format = getPrmInt(shader, compression, 0) - 1;
    if (Lumora::ApiItem* copy = path.IsEmpty() ? nullptr : findCachedNodeGraph(path, isMovie);
        copy && copy->getInt(Attribute::channelFormat) != format)
        copy->destroy();

    const Bool isUploaded = isMovie && uploadMovieFrame(manager, shader, path, *node);
    Bool evaluate = !isUploaded && setImageFile(*node, path, getPrmString(shader, fileText));
    if (!manager.isPreviewManager && setAttribute(*node, Attribute::channelFormat, format)) evaluate = false;
    setColorSpace(*node, shader);
    if (takeReload(manager, shader)) {
        node->set(Attribute::reload, true, true);
        evaluate = true;
    }

    // The rest is plain.
    const auto isDone = [](const NodeTranslation&, const nodes::Row& row) -> Bool {
        return row.pin == nodes::Input(Attribute::channelFormat);
    };
    NodeTranslation{manager, record, table, *shader, *node, kind, isDone}.writeRows();

    if (evaluate) node->evaluate();
    if (!path.IsEmpty() && node->getString(Attribute::fileName) != kMissingFile) cacheNodeGraph(node, path, isMovie);
    if (logMask != 0)
        logMsg(LOG_MAT, "ImageTexture:" + path + "  chnFormat=" + numberText(format) + " eval=" +
                            numberText(Int32(evaluate)) + " TM=" + String::FloatToString(GeGetMilliSeconds() - start));
    return node;
}

static constexpr ShaderCase kCases[] = {
    {pluginId::ImageTexture, translateImageTexture},
    {shaderType::bitmapShader, translateBitmapShader},
};
constinit const std::span<const ShaderCase> imageCases = kCases;
