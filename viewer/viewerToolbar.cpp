// The toolbar of both viewer windows: made from tables, and kept in step with the live render.
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/ocioLabel.h"
#include "core/pluginPrefs.h"
#include "gui/dialogGadget.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageManager.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/picking.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"
#include "viewer/toolbarButtons.h"
#include "viewer/viewerCommand.h"
#include "viewer/viewerLists.h"
#include "viewer/viewerState.h"

#include <algorithm>
#include <functional>
#include <span>

namespace {

constexpr Int32 kIconSize = 32, kCheckSize = 24, kButtonFlags = 27, kColumns = 48, kGap = 2;

constexpr Int32 kOcioDisplay = Int32(std::size(kColorDisplays)) - 1;

Bool hasToolbar(const ViewerWindow& window) {
    return &window == static_cast<ViewerWindow*>(toolbarDlg.get()) ? viewerState.toolbarDlgIconsOn
                                                                   : pluginPrefs->viewerEngineIcons;
}
Bool isShown(Int32 maskBit) {
    return pluginPrefs->toolbarButtons & 1 << maskBit;
}

// ---- Icons

String iconPath(const char* name) {
    return name ? getToolIcon(name) : String();
}
BitmapButtonGui* findButton(ViewerWindow& window, Int32 command) {
    return window.FindCustomGui<BitmapButtonGui>(command, customGui::CUSTOMGUI_BITMAPBUTTON);
}

void addButton(ViewerWindow& window, const ToolButtonDef& button, Int32 size) {
    addDialogBitmapButton(&window, button.command, button.label, button.toolTip, iconPath(button.offIcon),
                          iconPath(button.onIcon), size, kButtonFlags);
}

// ---- Drop-downs

void fillDisplays(ViewerWindow& window) {
    window.displayArea.entries.clear();
    for (Int32 i = 0; i < kOcioDisplay; ++i) window.displayArea.entries[i] = kColorDisplays[i].label;
    // The view alone, without its display.
    const String view = liveSettings->ocioViewName;
    const Int32 between = view.FindFirst(": ");
    window.displayArea.entries[kOcioDisplay] = getOcioLabel(between < 0 ? view : view.SubStr(between + 2));
}
void selectDisplay(ViewerWindow& window) {
    const auto* shown = std::ranges::find_if(kColorDisplays, [&](const ColorDisplay& each) {
        return each.buffer == liveSettings->bufferType && each.space == liveSettings->colorSpace;
    });
    window.displayArea.selected = shown == std::end(kColorDisplays) ? 0 : Int32(shown - kColorDisplays);
    window.displayArea.Redraw();
    window.kernelArea.Redraw();
}

void addDropDown(ViewerWindow& window, DropDownArea& area, Int32 command, Int32 width) {
    window.AddUserArea(command, 0, width);
    window.AttachUserArea(area, command);
}
void addScale(ViewerWindow& window, Int32 group, Int32 field) {
    constexpr Int32 kWidth = 32;
    window.GroupBegin(group, 0, 2, 1);
    window.AddStaticText(0, 0, 0, 0, "Scale");
    window.AddNumberField(field, 0, kWidth);
    window.GroupEnd();
}

void fillBuffers(ViewerWindow& window) {
    DropDownArea& area = window.bufferArea;
    area.entries.clear();
    for (Int32 i = 0; i < imageManager->count(); ++i) area.entries[i] = imageManager->get(i)->name;
    area.selected = viewerState.selectedBufferIndex;
    area.Redraw();
}
void updateScales(ViewerWindow& window) {
    constexpr Float kStep = 0.1, kLeast = 0.1, kMost = 4, kSmallestZoom = 0.02, kLargestZoom = 8;
    window.SetFloat(viewerCommand::resolutionScale, imageSize->getScale(), kLeast, kMost, kStep);
    window.SetFloat(viewerCommand::viewScale, RenderView::getZoom(), kSmallestZoom, kLargestZoom, kStep);
}

ToolbarFields getToolbarFields() {
    const Bool isLocked = liveSettings->lockRes;
    return {isLocked, isLocked || RenderView::getZoom() != 1, imageManager->count() > 0};
}

// ---- Lines

struct Entry {
    Int32 gadget, width;
    Bool shown;
    std::function<void()> add;
    Bool waits = false; // its place stays free: a toolbar with more lines leaves less room to the image
    Int32 group = 0;    // of those that belong together
    Int32 piece = 0;    // the width of it and of those that stay in its line
};

// All that the toolbar holds, in its order.
std::vector<Entry> listEntries(ViewerWindow& window) {
    constexpr Int32 kFrame = 4, kScaleWidth = 110;
    // The first ones of their groups.
    constexpr Int32 kFirst[] = {viewerCommand::openSettings, viewerCommand::renderRegion, viewerCommand::pickFocus,
                                viewerCommand::display, viewerCommand::checkGeometry};
    std::vector<Entry> entries;
    const auto addButtons = [&](std::span<const ToolButtonDef> buttons, Int32 size) {
        for (const ToolButtonDef& button : buttons)
            entries.push_back({button.command, size + kFrame, isShown(button.maskBit),
                               [&window, &button, size] { addButton(window, button, size); }});
    };
    const auto addStrip = [&](DropDownArea& area, Int32 command, Int32 width, Int32 maskBit) {
        entries.push_back(
            {command, width, isShown(maskBit), [=, &window, &area] { addDropDown(window, area, command, width); }});
    };
    const auto addField = [&](Int32 group, Int32 field, Bool shown, Bool waits) {
        entries.push_back({group, kScaleWidth, shown, [=, &window] { addScale(window, group, field); }, waits});
    };
    const ToolbarFields fields = getToolbarFields();
    addButtons(kMainButtons, kIconSize);
    addStrip(window.displayArea, viewerCommand::display, 150, kDisplayBit);
    addStrip(window.kernelArea, viewerCommand::kernel, 90, kKernelBit);
    addField(viewerCommand::resolutionScaleGroup, viewerCommand::resolutionScale, fields.resolution, false);
    addField(viewerCommand::viewScaleGroup, viewerCommand::viewScale, true, !fields.zoom);
    addStrip(window.bufferArea, viewerCommand::buffers, 120, kBufferBit);
    entries.back().waits = !fields.images;
    const std::size_t firstCheck = entries.size();
    addButtons(kCheckButtons, kCheckSize);
    entries[firstCheck].piece = Int32(std::size(kCheckButtons)) * (kCheckSize + kFrame + kGap) - kGap;
    Int32 group = 0;
    for (Entry& entry : entries) entry.group = group += Int32(std::ranges::count(kFirst, entry.gadget));
    return entries;
}

ToolbarBreaks findBreaks(ViewerWindow& window) {
    constexpr Int32 kSeparator = 3 + kGap;
    ToolbarBreaks breaks;
    Int32 end = 0, group = 0;
    for (const Entry& entry : listEntries(window)) {
        if (!entry.shown) continue;
        const Bool isNewGroup = std::exchange(group, entry.group) != entry.group && end > 0;
        if (isNewGroup) end += kSeparator;
        if (end > 0 && window.toolbarRoom > 0 && end + std::max(entry.width, entry.piece) > window.toolbarRoom) {
            breaks[entry.gadget] = true;
            end = 0;
        } else if (isNewGroup) {
            breaks[entry.gadget] = false;
        }
        end += entry.width + kGap;
    }
    return breaks;
}

// Without a toolbar, as on the whole screen, there is nothing to change.
Bool hasOldBreaks(ViewerWindow& window) {
    return findButton(window, viewerCommand::sendScene) && findBreaks(window) != window.toolbarBreaks;
}

void showEntries(ViewerWindow& window) {
    for (const Entry& entry : listEntries(window)) window.HideElement(entry.gadget, !entry.shown || entry.waits);
    window.HideElement(viewerCommand::controls, !hasToolbar(window));
    window.toolbarFields = getToolbarFields();
}

void fillToolbar(ViewerWindow& window) {
    const auto beginLine = [&] {
        window.GroupBegin(0, layoutFlag::alignLeft, kColumns);
        window.GroupSpace(kGap, 0);
    };
    window.toolbarBreaks = findBreaks(window);
    beginLine();
    for (const Entry& entry : listEntries(window)) {
        const auto found = window.toolbarBreaks.find(entry.gadget);
        const Bool isFirst = found != window.toolbarBreaks.end();
        if (isFirst && found->second) {
            window.GroupEnd();
            beginLine();
        } else if (isFirst) {
            window.AddSeparator(kCheckSize, true);
        }
        entry.add();
    }
    window.GroupEnd();
    loadClayButtonIcons(window);
    showEntries(window);
}

} // namespace

// ---- Building

void buildViewerToolbar(ViewerWindow& window) {
    fillDisplays(window);
    window.kernelArea.entries.clear();
    for (const RenderMode& mode : kRenderModes) window.kernelArea.entries[Int32(&mode - kRenderModes)] = mode.label;
    window.displayArea.toolTip = "Color space of the image";
    window.kernelArea.toolTip = "Kernel that renders, or a fact\nto show instead, such as depth";
    window.bufferArea.toolTip = "Stored image to compare with";
    window.GroupBegin(viewerCommand::controls, layoutFlag::alignLeft, 1, 0, "Controls");
    window.GroupSpace(0, 2);
    fillToolbar(window);
    window.GroupEnd();
    updateScales(window);
    fillBuffers(window);
}

void setToolbarRoom(ViewerWindow& window, Int32 width) {
    window.toolbarRoom = width;
    if (hasOldBreaks(window)) SpecialEventAdd(privateMessage::refreshToolbars);
}

void breakToolbar(ViewerWindow& window) {
    if (!hasOldBreaks(window)) return;
    window.EmptyGroup(viewerCommand::controls);
    fillToolbar(window);
    imageSize->beginLayout();
    window.RelayoutGroup(viewerCommand::controls);
}

void loadClayButtonIcons(ViewerWindow& window) {
    BitmapButtonGui* button = findButton(window, viewerCommand::clayModes);
    if (!button) return;
    const String image = getToolIcon("clay" + numberText(Int32(clayMode)));
    for (const Bool pressed : {false, true})
        setBitmapButtonImage(window, viewerCommand::clayModes, image, kIconSize, pressed);
    button->SetToggle(clayMode != 0);
}

void reloadToolbarIcons(ViewerWindow& window) {
    const auto reload = [&](const ToolButtonDef& def, Int32 size) {
        setBitmapButtonImage(window, def.command, iconPath(def.offIcon), size);
        if (def.onIcon) setBitmapButtonImage(window, def.command, iconPath(def.onIcon), size, true);
    };
    for (const ToolButtonDef& def : kMainButtons) reload(def, kIconSize);
    for (const ToolButtonDef& def : kCheckButtons) reload(def, kCheckSize);
    loadClayButtonIcons(window);
}

// ---- Following the live render

void setKernelButtonState(ViewerWindow* window, Int32 kernelType, Int32 infoChannel) {
    if (!window) return;
    const Bool showsFact = kernelType == kernelInfoChannels;
    const auto* shown = std::ranges::find_if(kRenderModes, [&](const RenderMode& mode) {
        if (!showsFact && shownPass->asAlpha) return mode.alpha;
        return mode.kernel == kernelType && (!showsFact || mode.channel == infoChannel);
    });
    window->kernelArea.selected = Int32(shown - kRenderModes); // one beyond the last: none
}

void updateViewerToolbar(ViewerWindow* window) {
    if (!window || !window->IsOpen() || !liveController) return;
    const Bool follows = !liveController->holdUpdates;
    updateScales(*window);
    fillBuffers(*window);
    const std::pair<Int32, Bool> toggles[] = {
        {viewerCommand::lockResolution, liveSettings->lockRes},
        {viewerCommand::clayModes, clayMode != 0},
        {viewerCommand::pickMaterial, viewerState.pickMode == ViewerState::pickMaterial},
        {viewerCommand::pickFocus, viewerState.pickMode == ViewerState::pickFocus},
        {viewerCommand::checkGeometry, pluginPrefs->updateGeometry && follows},
        {viewerCommand::checkLights, viewerState.updateCheckLights && follows},
        {viewerCommand::checkCamera, viewerState.updateCheckCamera && follows},
        {viewerCommand::checkMaterials, viewerState.updateCheckMaterials && follows},
        {viewerCommand::openSettings, settingsDlg != nullptr},
    };
    for (const auto& [command, on] : toggles) setBitmapButtonToggle(window, command, on);
    setKernelButtonState(window, liveSettings->kernelType, liveSettings->Ic.infoChannelType);
    if (getEngineOwner() != EngineOwner::liveRender) // else it may be sending
        setBitmapButtonToggle(window, viewerCommand::sendScene, false);
    if (engineStarted) {
        setBitmapButtonToggle(window, viewerCommand::pause,
                              engineContent->renderTarget && Lumora::ApiRenderEngine::isRenderingPaused());
        setBitmapButtonToggle(window, viewerCommand::renderRegion, regions->renderOn);
        setBitmapButtonToggle(window, viewerCommand::filmRegion, regions->filmOn);
    }
    fillDisplays(*window);
    selectDisplay(*window);
    if (window->toolbarFields != getToolbarFields()) applyToolbarVisibility(*window);
}

// A toolbar that needs other lines is made anew soon: as it is, it might widen the window.
void applyToolbarVisibility(ViewerWindow& window) {
    if (hasOldBreaks(window)) return SpecialEventAdd(privateMessage::refreshToolbars);
    showEntries(window);
    imageSize->beginLayout();
    window.RelayoutGroup(viewerCommand::content);
}

void setViewerTimers(Int32 milliseconds) {
    if (toolbarDlg) toolbarDlg->SetTimer(milliseconds);
    if (renderDlg) renderDlg->SetTimer(milliseconds);
}
