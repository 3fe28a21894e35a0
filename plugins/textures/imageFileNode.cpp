#include "plugins/textures/imageFileNode.h"

#include "catalogues/choices.h"
#include "catalogues/nodes/ids.h"
#include "core/files/imageSequence.h"
#include "core/files/nodeFiles.h"
#include "core/files/texturePath.h"
#include "core/liveRender.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/objects/document.h"
#include "core/ocioLabel.h"
#include "settings/colorManagement.h"

#include <algorithm>
#include <cmath>

using namespace nodes::imageTexture;

void describeColorSpace(const BaseList2D* node, Description* description, const ColorSpaceIds& ids) {
    if (!liveController) return;
    DynamicGui gui(description, description->GetSingleDescID());
    const Bool isOcio = getPrmInt(node, ids.space, -1) == ocio;
    BaseContainer spaces = choices::toContainer(choices::kColorSpaces);
    spaces.SetString(ocio, getOcioLabel(getPrmString(node, ids.ocioName)));
    gui.addGroup(ids.group, ids.parentGroup, {}, isOcio ? 2 : 1, true);
    gui.addCycle(ids.space, ids.group, "Color space", spaces, false);
    setDescHelp(
        description, ids.space,
        "How the numbers of the file count: \"sRGB\" suits photographs, \"Non-color data\" bumps and roughness. "
        "Only \"legacy gamma\" heeds the number \"Gamma\".");
    if (isOcio) gui.addButton(ids.ocioMenu, ids.group, "Select", "Chooses a colour space of the OCIO configuration.");
}

void pickColorSpace(BaseList2D* node, const ColorSpaceIds& ids) {
    if (!liveController) return;
    String label;
    const String name = liveColors->showColorSpaceMenu(label);
    if (name.IsEmpty()) return;
    changeValues(node, [&](BaseContainer& values) {
        values.SetString(ids.ocioName, name);
        values.SetString(ids.ocioLabel, label);
    });
}

static void addTime(Description* description, const DescID* singleId, Int32 id, const char* name) {
    const DescID element(id, dataType::typeTime);
    if (singleId && !element.IsPartOf(*singleId)) return;
    BaseContainer settings = GetCustomDataTypeDefault(dataType::typeTime);
    settings.SetString(descKey::name, name);
    description->SetParameter(element, settings, DescID(0));
}

void describeRange(const BaseList2D* node, Description* description) {
    const DescID* singleId = description->GetSingleDescID();
    DynamicGui(description, singleId).addInt(extraPasses, 0, "Extra passes", 0, INT32_MAX, 1);
    addTime(description, singleId, rangeStart, "Range start");
    addTime(description, singleId, rangeEnd, "Range end");
    setDescHelp(description, extraPasses, "How often the files run through once more within the range.");
    setDescHelp(description, rangeStart, "When the first file shows, with the timing \"Range\".");
    setDescHelp(description, rangeEnd, "When the last file shows, with the timing \"Range\".");
    const Bool hasRange = getPrmInt(node, timing, 0) == timingRange;
    for (const Int32 id : {extraPasses, rangeStart, rangeEnd}) hideDescElement(description, singleId, id, !hasRange);
}

void forgetPath(BaseContainer& values) {
    values.SetString(cachedPath, {});
    values.SetString(cachedName, {});
}

// A scene from somebody else may name any file: only pictures are opened, of other files the folder.
void openImage(const Filename& file) {
    constexpr const char* kSuffixes[] = {"avi", "bmp", "exr", "gif", "hdr", "ies", "jpeg", "jpg", "mov",
                                         "mp4", "png", "psb", "psd", "tga", "tif", "tiff", "tx",  "webp"};
    const Bool isImage = std::ranges::any_of(kSuffixes, [&](const char* suffix) { return file.CheckSuffix(suffix); });
    if (isImage && GeFExist(file))
        GeExecuteFile(file);
    else
        showFolder(file.GetDirectory());
}

Bool ImageFileNode::rename(BaseList2D* node, RenameAssetData& request) {
    BaseContainer& values = *node->GetDataInstance();
    if (!isSameFile(node->GetDocument(), values.GetString(fileText), request.oldName)) return false;
    values.SetString(fileText, request.newName.GetString());
    values.SetFilename(file, request.newName);
    ++request.changes;
    node->SetDirty(dirty::dirtyData);
    return true;
}

Bool ImageFileNode::Read(BaseList2D* node, HyperFile*, Int32) {
    BaseContainer& values = *node->GetDataInstance();
    chosenFile = values.GetFilename(file).GetString();
    forgetPath(values);
    values.SetBool(reload, false);
    return true;
}

Bool ImageFileNode::CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags,
                           AliasTrans* alias) {
    static_cast<ImageFileNode*>(destination)->chosenFile = chosenFile;
    return NodeShader::CopyTo(destination, source, target, flags, alias);
}

Bool ImageFileNode::Message(BaseList2D* node, Int32 type, void* data) {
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

// The file chooser shows the file that is used, also when it was dropped, replaced or came with the scene.
Bool ImageFileNode::GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) {
    const String name = node->GetDataInstance()->GetString(fileText);
    if (id.GetId() != file || name.IsEmpty()) return NodeShader::GetDParameter(node, id, value, flags);
    value = Filename(name);
    flags |= parameterFlag::DESCFLAGS_GET_PARAM_GET;
    return ShaderData::GetDParameter(node, id, value, flags);
}

Bool ImageFileNode::SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) {
    if (id.GetId() == file) {
        chosenFile = {}; // the same file may be chosen again
        const String name = value.GetFilename().GetString();
        if (!name.IsEmpty()) node->GetDataInstance()->SetString(fileText, name); // keys send no message
    }
    return NodeShader::SetDParameter(node, id, value, flags);
}

void ImageFileNode::collectFiles(BaseList2D* node, AssetData& assets) {
    collectFrames(*node, node->GetDataInstance()->GetString(fileText), file, assets);
}

Int32 ImageFileNode::InitRender(BaseShader* shader, const InitRenderStruct&) {
    const BaseContainer* values = shader->GetDataInstance();
    if (!values) return renderResult::generalError;
    invert = values->GetBool(nodes::imageTexture::invert);
    imageType = values->GetInt32(nodes::imageTexture::type);
    power = values->GetFloat(nodes::imageTexture::power);
    colorCode = getDocColorCode(shader->GetDocument());

    BaseDocument* document = shader->GetDocument();
    const String path = getSequenceFrameFile(document, shader, getImageTexturePath(document, shader));
    const Int32 frame = getMovieFrame(document, shader, path);
    if (path != bitmapPath || frame != bitmapFrame || bitmap->GetBw() == 0 || values->GetBool(reload)) {
        bitmap->Flush();
        bitmap->Init(path, frame);
        bitmapPath = path;
        bitmapFrame = frame;
    }
    return renderResult::ok;
}

void ImageFileNode::FreeRender(BaseShader*) {
    bitmap->Flush();
}

Vector ImageFileNode::Output(BaseShader*, ChannelData* data) {
    const Int32 width = bitmap->GetBw(), height = bitmap->GetBh();
    if (width <= 0 || height <= 0) return {};
    const Int32 x = findTexel(data->point.x, width), y = findTexel(data->point.y, height);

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
