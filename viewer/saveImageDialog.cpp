#include "viewer/saveImageDialog.h"

#include "core/dialogs.h"
#include "core/files/texturePath.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/ocioLabel.h"
#include "settings/colorManagement.h"
#include "viewer/imageSaving.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderDialog.h"

#include <span>

using Lumora::ApiOutputColorSpaceInfo, Lumora::ApiRenderEngine;

namespace {

enum Gadget : Int32 {
    fileType = 10225,
    bitDepth,
    colorSpace,
    ocioLook,
    forceMapping,
    exrCompression,
    alphaType,
    saveButton,
    cancelButton,
    chooseOcioSpace,
};
constexpr Int32 kOcio = 1000; // item of the colour spaces

struct Item {
    Int32 value;
    const char* text;
};
constexpr Item kTypes[] = {{0, "Png"}, {1, "EXR"}};
constexpr Item kPngDepths[] = {{8, "8-bit"}, {16, "16-bit"}}, kExrDepths[] = {{16, "16-bit"}, {32, "32-bit"}};
constexpr Item kSpaces[] = {{0, "sRGB"}, {1, "Linear sRGB"}, {2, "ACES2065-1"}, {3, "ACEScg"}};
constexpr const char* kSpacesInTitle[] = {"sRGB", "Linear sRGB", "ACES2065_1", "ACEScg"};
constexpr Item kAlphaTypes[] = {{0, "None"}, {1, "Linearized"}, {2, "Encoded"}};
constexpr Item kCompressions[] = {
    {1, "Uncompressed"},  {2, "RLE(lossless)"}, {3, "ZIPS(lossless)"}, {4, "ZIP(lossless)(default)"},
    {5, "PIZ(lossless)"}, {6, "PXR24(lossy)"},  {7, "B44(lossy)"},     {8, "B44A(lossy)"},
    {9, "DWAA(lossy)"},   {10, "DWAB(lossy)"},
};

void fill(GeDialog& dialog, Int32 id, std::span<const Item> items, Int32 value) {
    dialog.RemoveChildren(id);
    for (const Item& item : items) dialog.AddChild(id, item.value, item.text);
    dialog.SetInt32(id, value);
}

struct Destroy {
    void operator()(ApiOutputColorSpaceInfo* space) const { space->destroy(); }
};

} // namespace

Bool SaveImageDialog::CreateLayout() {
    constexpr Int32 kSpace = 4, kLabel = 160, kField = 180;
    SetTitle("Save current render");
    GroupBegin(0, layoutFlag::fillBoth, 1, 0, "Controls");
    GroupBorderSpace(kSpace, kSpace, kSpace, kSpace);
    GroupSpace(kSpace, kSpace);
    GroupBegin(0, layoutFlag::fillWidth, 2);
    const auto add = [&](Int32 id, const char* label) {
        AddStaticText(0, layoutFlag::alignLeft, kLabel, 0, label);
        AddComboBox(id, layoutFlag::fillWidth, kField);
    };
    add(fileType, "File type");
    add(bitDepth, "Bit depth");
    add(colorSpace, "Color space");
    add(ocioLook, "OCIO look");
    add(alphaType, "Premultiplied alpha");
    AddStaticText(0, layoutFlag::alignLeft, kLabel);
    AddCheckBox(forceMapping, layoutFlag::fillWidth, 0, 0, "Force tone mapping");
    add(exrCompression, "Compression");
    GroupEnd();
    GroupBegin(0, layoutFlag::fillWidth, 2);
    AddButton(saveButton, layoutFlag::fillWidth, 0, 0, "Save");
    AddButton(cancelButton, layoutFlag::fillWidth, 0, 0, "Cancel");
    GroupEnd();
    GroupEnd();
    fill(*this, fileType, kTypes, isExr);
    fill(*this, alphaType, kAlphaTypes, premultipliedAlpha);
    fill(*this, exrCompression, kCompressions, compression);
    SetBool(forceMapping, forceToneMapping);
    refresh();
    return true;
}

String SaveImageDialog::getColorSpaceName() {
    return kind().colorSpace == kOcio ? ocioSpace : String(kSpacesInTitle[kind().colorSpace]);
}

// What depends on the type of the file.
void SaveImageDialog::refresh() {
    fill(*this, bitDepth, isExr ? kExrDepths : kPngDepths, kind().bitDepth);
    fill(*this, colorSpace, std::span(kSpaces).first(isExr ? std::size(kSpaces) : 1), 0);
    AddChild(colorSpace, kOcio, getOcioLabel(ocioSpace));
    SetInt32(colorSpace, kind().colorSpace);
    Enable(exrCompression, isExr);
    RemoveChildren(ocioLook);
    AddChild(ocioLook, 0, "Use view look(s)");
    AddChild(ocioLook, 1, "None");
    for (std::size_t i = 0; i < liveColors->getLooks().size(); ++i)
        AddChild(ocioLook, Int32(i) + 2, liveColors->getLooks()[i]);
    SetInt32(ocioLook, lookIndex);
    SetTitle("Save render, " + String(isExr ? "EXR" : "PNG") + numberText(kind().bitDepth) + ", " +
             getColorSpaceName());
}

// Without a choice in its menu the OCIO entry keeps what it had; without any the former space stays.
void SaveImageDialog::chooseColorSpace(Int32 item) {
    if (item == kOcio) {
        String label;
        if (const String chosen = liveColors->showColorSpaceMenu(label); !chosen.IsEmpty()) ocioSpace = chosen;
        if (ocioSpace.IsEmpty()) return;
    }
    kind().colorSpace = item;
}

void SaveImageDialog::chooseLook(Int32 item) {
    const std::vector<String>& looks = liveColors->getLooks();
    lookIndex = item;
    lookName = item >= 2 && std::size_t(item) - 2 < looks.size() ? looks[std::size_t(item) - 2] : String();
    logPrint("LOOK:" + lookName + "  lookIx:" + numberText(item) + "/" + numberText(looks.size()));
}

Bool SaveImageDialog::Command(Int32 id, const BaseContainer&) {
    if (!liveController) return true;
    Int32 value = 0;
    GetInt32(id, value);
    switch (id) {
    case fileType:
        isExr = value != 0;
        break;
    case bitDepth:
        kind().bitDepth = value;
        break;
    case colorSpace:
        chooseColorSpace(value);
        break;
    case chooseOcioSpace:
        chooseColorSpace(kOcio);
        break;
    case ocioLook:
        chooseLook(value);
        break;
    case forceMapping:
        GetBool(id, forceToneMapping);
        break;
    case exrCompression:
        compression = value;
        break;
    case alphaType:
        premultipliedAlpha = value;
        break;
    case saveButton:
        save();
        return true;
    case cancelButton:
        return Close();
    default:
        return true;
    }
    refresh();
    return true;
}

void SaveImageDialog::save() {
    constexpr Float32 kCompressionLevel = 45;
    const auto saveLater = [this] {
        for (ViewerWindow* window :
             {static_cast<ViewerWindow*>(renderDlg.get()), static_cast<ViewerWindow*>(toolbarDlg.get())})
            if (window && &window->saveDialog == this && IsOpen()) save();
    };
    if (!hasImage(saveLater)) return;
    const Int32 pass = shownPass->id, item = kind().colorSpace;
    const std::unique_ptr<ApiOutputColorSpaceInfo, Destroy> space(
        item == kOcio
            ? liveColors->createOcioColorSpace(ocioSpace, forceToneMapping, lookName)
            : ApiOutputColorSpaceInfo::createKnownColorSpace(item + Lumora::namedColorSpace::sRgb, forceToneMapping));
    if (!space) return MessageDialog("The color space " + ocioSpace + " is not part of the OCIO configuration.");
    if (file.IsEmpty() || pass != lastPass) file = Filename(String(Lumora::ApiInfo::renderPassName(pass)));
    Filename chosen = file;
    if (!FileSelect(FILESELECTTYPE::IMAGES, FILESELECT::SAVE, "Save Image", chosen, isExr ? "exr" : "png",
                    file.GetDirectory(), withoutFormat(file).GetFileString()))
        return;
    file = chosen;
    lastPass = pass;
    // 8 and 16 bits of PNG, then 16 and 32 of EXR
    const Int32 format =
        (isExr ? Lumora::saveFormat::exr16 : Lumora::saveFormat::png8) + (kind().bitDepth == (isExr ? 32 : 16) ? 1 : 0);
    reportSaved(ApiRenderEngine::saveImage(pass, file.GetString().ToUtf8().c_str(), format, space.get(),
                                           premultipliedAlpha, compression, kCompressionLevel),
                file);
}
