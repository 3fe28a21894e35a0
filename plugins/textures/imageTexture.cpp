#include "plugins/textures/imageTexture.h"

#include "catalogues/choices.h"
#include "catalogues/nodes/ids.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/lumoraLive.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/objects/document.h"

#include <algorithm>
#include <cmath>

using namespace nodes::imageTexture;

namespace {

void forgetPath(BaseContainer& values) {
    values.SetString(cachedPath, {});
    values.SetString(cachedName, {});
}

// A scene from somebody else may name any file: only pictures are opened, of other files the folder.
void openImage(const Filename& file) {
    constexpr const char* kSuffixes[] = {"avi", "bmp", "exr", "gif", "hdr", "ies", "jpeg", "jpg", "mov",
                                         "mp4", "png", "psb", "psd", "tga", "tif", "tiff", "tx",  "webp"};
    const Bool isImage = std::ranges::any_of(kSuffixes, [&](const char* suffix) { return file.CheckSuffix(suffix); });
    GeExecuteFile(isImage && GeFExist(file) ? file : file.GetDirectory());
}

void detectSequence(BaseList2D* node, const String& file) {
    Int32 first = INT32_MAX, last = INT32_MIN, digits = 0;
    getSequenceRange(file, first, last, digits);
    if (first > last) return;
    setPrmInt(node, firstFrame, first);
    setPrmInt(node, lastFrame, last);
}

// ---- Compression: what the engine can store the file's first layer in

constexpr Int32 kMenuBase = 100; // entries are the stored values from here on
constexpr Int32 kAutomatic = 0, kFloat32 = 2, kFloat16 = 3;

Int32 compressionOf(Int32 layerType) {
    switch (layerType) {
    case 9:
        return 4;
    case 10:
        return 5;
    case 13:
    case 14:
        return 9;
    case 15:
        return 10;
    default:
        return -1;
    }
}

BaseContainer makeCompressionMenu(const String& file) {
    BaseContainer menu;
    Lumora::ImageInfo info;
    info.initFromFile(file.ToUtf8().c_str());
    const Lumora::LayerInfo* layer = info.layerInfo(0);
    if (!layer) return menu;

    menu.SetString(kMenuBase + kAutomatic, "Automatic");
    const auto& types = layer->allCompressTypes();
    const auto& names = layer->allCompressInfo();
    Bool isFloat = false;
    for (std::size_t i = 0; i < types.size(); ++i) {
        const Int32 value = compressionOf(types[i]);
        if (value >= 0) menu.SetString(kMenuBase + value, i < names.size() ? names[i] : std::string());
        isFloat |= types[i] == 13 || types[i] == 14;
    }
    if (isFloat) {
        menu.SetString(kMenuBase + kFloat16, "16-bit float");
        menu.SetString(kMenuBase + kFloat32, "32-bit float");
    }
    return menu;
}

void pickCompression(BaseList2D* node, const String& fileName) {
    if (!liveController) return;
    if (!liveController->engineStarted) liveController->initLumoraLive();
    if (!liveController->engineStarted) return;
    const BaseContainer menu = makeCompressionMenu(getImageTexturePath(node->GetDocument(), node));
    const Int32 chosen = ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, menu);
    if (chosen < kMenuBase) return;
    node->GetDataInstance()->SetInt32(compression, chosen - kMenuBase);
    syncSameFileTextures(node, fileName, chosen - kMenuBase);
}

String compressionLabel(Int32 value) {
    for (const auto& entry : choices::kTextureCompressions)
        if (entry.format == value) return entry.label;
    return {};
}

void pickColorSpace(BaseList2D* node) {
    if (!liveController) return;
    String label;
    const String name = liveController->showColorSpaceMenu(label);
    if (name.IsEmpty()) return;
    BaseContainer* values = node->GetDataInstance();
    values->SetString(ocioName, name);
    values->SetString(ocioLabel, label);
    node->SetDirty(dirty::dirtyAll);
}

void addTime(Description* description, const DescID* singleId, Int32 id, const char* name) {
    const DescID element(id, dataType::typeTime);
    if (singleId && !element.IsPartOf(*singleId)) return;
    BaseContainer settings = GetCustomDataTypeDefault(dataType::typeTime);
    settings.SetString(descKey::name, name);
    description->SetParameter(element, settings, DescID(0));
}

// ---- Assets

// The name of a frame: the file's last number in its place, with its width.
String frameName(const String& file, const String& digits, Int32 position, Int32 frame) {
    String number = String::IntToString(frame);
    if (const Int32 missing = digits.GetLength() - number.GetLength(); missing > 0)
        number.Insert(0, String(missing, U'0'));
    String name = file;
    name.Replace(position, digits.GetLength(), number);
    return name;
}

void collectFiles(BaseList2D* node, AssetData& assets) {
    BaseContainer& values = *node->GetDataInstance();
    const String name = values.GetString(fileText);
    if (name.IsEmpty()) return;
    if (!isBitmapSequence(node)) return assets.Add(name, node, file);

    BaseDocument* document = node->GetDocument();
    Int32 position = 0;
    const Int32 folder = name.GetLength() - Filename(name).GetFileString().GetLength();
    const String digits = getTrailingDigits(Filename(name).GetFileStringNoSuffix(), position);
    if (digits.IsEmpty() || !document) return assets.Add(name, node, file);
    position += folder;

    Filename suggested;
    if (const String path = resolveTexturePath(document, name, {}, true); !path.IsEmpty() && GeFExist(path)) {
        suggested = Filename(path).GetDirectory();
        values.SetString(cachedPath, path);
    }
    Int32 first = values.GetInt32(firstFrame), last = values.GetInt32(lastFrame);
    if (assets.currentFrameOnly) {
        first = getSequenceFrame(document->GetFps(), static_cast<BaseShader*>(node), document->GetTime());
        last = first + 1;
    }
    for (Int32 frame = first; frame <= last; ++frame) {
        const String shown = frameName(name, digits, position, frame);
        const String path = resolveTexturePath(document, shown, suggested, true);
        if (!path.IsEmpty() && GeFExist(path)) assets.Add(shown, node, file);
    }
}

Bool rename(BaseList2D* node, RenameAssetData& request) {
    BaseContainer& values = *node->GetDataInstance();
    if (request.oldName.GetString() != values.GetString(fileText)) return false;
    values.SetString(fileText, request.newName.GetString());
    values.SetFilename(file, request.newName);
    ++request.changes;
    node->SetDirty(dirty::dirtyData);
    return true;
}

} // namespace

Bool ImageTexture::Read(BaseList2D* node, HyperFile*, Int32) {
    BaseContainer& values = *node->GetDataInstance();
    chosenFile = values.GetFilename(file).GetString();
    forgetPath(values);
    values.SetBool(reload, false);
    if (!values.Has(borderV)) values.SetInt32(borderV, values.GetInt32(borderU, -1)); // both were one setting
    return true;
}

Bool ImageTexture::CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags,
                          AliasTrans* alias) {
    static_cast<ImageTexture*>(destination)->chosenFile = chosenFile;
    return NodeShader::CopyTo(destination, source, target, flags, alias);
}

Bool ImageTexture::Message(BaseList2D* node, Int32 type, void* data) {
    if (!node) return false;
    BaseContainer& values = *node->GetDataInstance();
    if (type == nodeMessage::dropFolders)
        values.SetString(fileText, Filename(values.GetString(fileText)).GetFileString());
    if (!data) return false;

    const String formerFile = values.GetString(fileText);
    const String chosen = values.GetFilename(file).GetString();
    if (chosen != chosenFile && !chosen.IsEmpty()) {
        values.SetString(fileText, chosen);
        chosenFile = chosen;
    }

    if (type == nodeMessage::MSG_DESCRIPTION_COMMAND) press(node, getDescCommandId(data), formerFile);
    if (type == nodeMessage::collectAssets) collectFiles(node, *static_cast<AssetData*>(data));
    if (type == nodeMessage::renameAsset && rename(node, *static_cast<RenameAssetData*>(data))) return true;
    return NodeShader::Message(node, type, data);
}

void ImageTexture::press(BaseList2D* node, Int32 button, const String& formerFile) {
    BaseContainer& values = *node->GetDataInstance();
    const auto path = [&] { return Filename(getImageTexturePath(node->GetDocument(), node)); };
    switch (button) {
    case reloadButton:
        values.SetBool(reload, true);
        forgetPath(values);
        node->SetDirty(dirty::dirtyAll);
        break;
    case reloadDone:
        values.SetBool(reload, false);
        break;
    case openFile:
        openImage(path());
        break;
    case openFolder:
        GeExecuteFile(path().GetDirectory());
        break;
    case nodes::imageTexture::fitTransform:
        fitTransform(node);
        break;
    case detectFrames:
        detectSequence(node, path().GetString());
        break;
    case compressionButton:
        pickCompression(node, formerFile);
        break;
    case ocioButton:
        pickColorSpace(node);
        break;
    default:
        break;
    }
}

// Gives the linked transform the picture's proportions.
void ImageTexture::fitTransform(BaseList2D* node) {
    using namespace nodes::transformNode;
    BaseList2D* transform = getPrmLinkOfType(node, transformLink, shaderType::Transform);
    if (!transform) transform = addTransformToLink(node, transformLink, true);
    if (transform && bitmap) {
        bitmap->Flush();
        bitmap->Init(getImageTexturePath(node->GetDocument(), node));
        const Int32 width = bitmap->GetBw(), height = bitmap->GetBh();
        const Bool locked = getPrmBool(transform, scaleLock, false);
        if (locked) setPrmInt(transform, scaleLock, 0);
        if (width > 0 && height > 0) setPrmFloat(transform, scaleY, getPrmFloat(transform, scaleY, 1) * height / width);
        if (locked) setPrmInt(transform, scaleLock, 1);
        bitmap->Flush();
    }
    EventAdd();
}

Bool ImageTexture::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    const Bool result = NodeShader::GetDDescription(node, description, flags);
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED)) return false;

    const DescID* singleId = description->GetSingleDescID();
    DynamicGui gui(description, singleId);
    const BaseContainer& values = *node->GetDataInstance();

    // One list serves all image nodes: its last entry names the colour space of the node described last.
    const Bool isOcio = values.GetInt32(colorSpace, -1) == ocio;
    if (liveController) {
        liveController->colorSpaceChoices.SetString(ocio, "OCIO:<" + values.GetString(ocioName) + ">");
        gui.addGroup(colorSpaceGroup, imageGroup, {}, isOcio ? 2 : 1, true);
        gui.addCycle(colorSpace, colorSpaceGroup, "Color space", liveController->colorSpaceChoices, false);
        if (isOcio) gui.addButton(ocioButton, colorSpaceGroup, "Select");
    }
    gui.addButton(compressionButton, imageGroup, compressionLabel(values.GetInt32(compression)));

    const Bool hasRange = values.GetInt32(timing) == timingRange;
    gui.addInt(extraPasses, 0, "Extra passes", 0, INT32_MAX, 1);
    addTime(description, singleId, rangeStart, "Range start");
    addTime(description, singleId, rangeEnd, "Range end");
    for (Int32 id : {extraPasses, rangeStart, rangeEnd}) hideDescElement(description, singleId, id, !hasRange);
    return result;
}

Int32 ImageTexture::InitRender(BaseShader* shader, const InitRenderStruct&) {
    const BaseContainer* values = shader->GetDataInstance();
    if (!values) return renderResult::generalError;
    invert = values->GetBool(nodes::imageTexture::invert);
    imageType = values->GetInt32(nodes::imageTexture::type);
    power = values->GetFloat(nodes::imageTexture::power);
    colorCode = getDocColorCode(shader->GetDocument());

    const String path = getImageTexturePath(shader->GetDocument(), shader);
    if (path != bitmapPath || bitmap->GetBw() == 0 || values->GetBool(reload)) {
        bitmap->Flush();
        bitmap->Init(path);
        bitmapPath = path;
    }
    return renderResult::ok;
}

void ImageTexture::FreeRender(BaseShader*) {
    bitmap->Flush();
}

Vector ImageTexture::Output(BaseShader*, ChannelData* data) {
    const Int32 width = bitmap->GetBw(), height = bitmap->GetBh();
    if (width <= 0 || height <= 0) return {};
    const auto texel = [](Float coordinate, Int32 size) {
        const Float place = (coordinate - std::floor(coordinate)) * size;
        return place >= 0 && place < size ? Int32(place) : 0; // also for what is no number
    };
    const Int32 x = texel(data->point.x, width), y = texel(data->point.y, height);

    Int32 red = 0, green = 0, blue = 0, alpha = 255;
    bitmap->GetPixel(x, y, red, green, blue);
    if (const BaseBitmap* channel = bitmap->GetFirstAlpha()) bitmap->GetAlphaPixel(channel, x, y, alpha);
    const auto component = [&](Int32 value) { return std::min(value / 256.0, 1.0) * power; };
    Vector color(component(red), component(green), component(blue));
    alpha = Int32(std::min(alpha * power, 255.0));
    if (invert) {
        color = Vector(1) - color;
        alpha = 255 - alpha;
    }
    if (imageType == 1)
        color = Vector((color.x + color.y + color.z) / 3);
    else if (imageType == 2)
        color = Vector(alpha / 256.0);
    else if (imageType != 0)
        color = {};
    return TransformColor(color, colorCode);
}
