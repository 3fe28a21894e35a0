/*
 * Builds bitmap buttons and combo boxes in a dialog, and reads or sets how a group of two parts is
 * divided. A button is first added to the dialog and then found again by its id to receive its
 * pictures, scaled to the pixel ratio of the screen. Nothing is kept here between calls: the state
 * lives in the dialog's gadgets, and the icon style comes from the preferences.
 */
#include "gui/dialogGadget.h"

#include "core/log.h"
#include "core/pluginPrefs.h"
#include "gui/bitmapTools.h"

#include <algorithm>

String getToolIcon(const String& name) {
    const char* styles[] = {"", "dark", "bright"};
    // A stored style out of range is moved to the nearest one, so 7 becomes 2. The name "move"
    // then gives res/32x/bright/move.png, while style 0 uses the 32x folder itself.
    const Int32 style = std::clamp(pluginPrefs->iconStyle, 0, Int32(std::size(styles)) - 1);
    const Filename folder = GeGetPluginPath() + "res" + "32x";
    return ((style ? folder + styles[style] : folder) + (name + ".png")).GetString();
}

static BitmapButtonGui* findButton(GeDialog& dialog, Int32 id) {
    return dialog.FindCustomGui<BitmapButtonGui>(id, customGui::CUSTOMGUI_BITMAPBUTTON);
}

// An image that does not load leaves the button black.
void setBitmapButtonImage(GeDialog& dialog, Int32 id, String file, Int32 size, Bool pressed) {
    constexpr Int32 kIconSize = 32;
    BitmapButtonGui* button = findButton(dialog, id);
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc()), scaled(BaseBitmap::Alloc());
    if (!button || !image || !scaled) return;
    // A size of 24 at a pixel ratio of 2 makes 48 pixels, more than the 32 of the small icons, so
    // the larger file is taken. A path without the 32x folder stays as it is.
    const Int32 pixels = Int32(size * dialog.GetPixelRatio());
    if (pixels > kIconSize) file.ReplaceAll("/32x/", "/64x/"); // the same icons, larger
    // An empty name skips both the loading and the log entry.
    if (!file.IsEmpty() && image->Init(Filename(file)) != imageResult::IMAGERESULT_OK)
        logPrint("Failed to load:" + file);
    scaled->Init(pixels, pixels, 24);
    scaleBitmap(image.get(), scaled.get());
    button->SetImage(scaled.get(), pressed);
}

BitmapButtonGui* addDialogBitmapButton(GeDialog* dialog, Int32 id, const String& name, const String& toolTip,
                                       const String& image, const String& pressedImage, Int32 size, Int32 layoutFlags) {
    if (!dialog) return nullptr;
    const Bool toggles = !pressedImage.IsEmpty();
    BaseContainer settings;
    settings.SetBool(buttonSetting::button, true);
    settings.SetBool(buttonSetting::noBorder, false);
    settings.SetBool(buttonSetting::toggle, toggles);
    settings.SetString(buttonSetting::toolTip, toolTip);
    settings.SetInt32(descKey::iconSize, size);
    auto* button = static_cast<BitmapButtonGui*>(
        dialog->AddCustomGui(id, customGui::CUSTOMGUI_BITMAPBUTTON, name, layoutFlags, size, 0, settings));
    if (!button) return nullptr;
    // Only possible once the gadget exists, because the button is looked up in the dialog by its
    // id.
    setBitmapButtonImage(*dialog, id, image, size);
    if (toggles) setBitmapButtonImage(*dialog, id, pressedImage, size, true);
    return button;
}

void setBitmapButtonToggle(GeDialog* dialog, Int32 id, Bool state) {
    if (BitmapButtonGui* button = dialog ? findButton(*dialog, id) : nullptr) button->SetToggle(state);
}

void addComboBoxWithItems(GeDialog* dialog, Int32 id, const String& label, Int32 width, Int32 height,
                          const std::vector<String>& items) {
    if (!dialog) return;
    if (!label.IsEmpty()) dialog->AddStaticText(0, layoutFlag::fitWidth, 0, 0, label);
    dialog->AddComboBox(id, layoutFlag::fitWidth, width, height);
    // Empties the list first, so that it holds just the given items.
    dialog->RemoveChildren(id);
    for (std::size_t i = 0; i < items.size(); ++i) dialog->AddChild(id, Int32(i), items[i]);
}

namespace {
// Keys in the container of group weights: the number of parts, then one weight for each part.
enum Weights : Int32 { partCount = 2000, firstPart, secondPart };
}

Int32 getSplit(GeDialog* dialog, Int32 group) {
    BaseContainer weights;
    dialog->GroupWeightsSave(group, weights);
    const Float first = weights.GetFloat(firstPart), second = weights.GetFloat(secondPart);
    // Only the ratio counts, so the weights need not add up to 100: 150 and 50 give 25. The
    // fraction is cut off, and without weights the result is 0.
    return first + second > 0 ? Int32(second * 100 / (first + second)) : 0;
}

void setSplit(GeDialog* dialog, Int32 group, Int32 percent) {
    BaseContainer weights;
    weights.SetInt32(partCount, 2);
    // For 30 percent the parts weigh 70 and 30, which getSplit reads back as 30. The new weights
    // are followed by a new layout of the group, so that they show.
    weights.SetFloat(firstPart, 100 - percent);
    weights.SetFloat(secondPart, percent);
    dialog->GroupWeightsLoad(group, weights);
    dialog->RelayoutGroup(group);
}
