#include "gui/sharedIcons.h"

#include "core/files/texturePath.h"
#include "core/log.h"
#include "gui/canvas/canvas.h"

Kept<SharedIcons> sharedIcons;

static AutoFree<BaseBitmap> loadBitmapFile(const Filename& file) {
    AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    if (bitmap->Init(file) != imageResult::IMAGERESULT_OK) logPrint("Failed to load:" + file.GetString());
    return bitmap;
}

void loadIcons() {
    using Icons = SharedIcons;
    static constexpr struct {
        SharedIcons::Icon Icons::*icon;
        const char* file;
    } kBitmaps[] = {
        {&Icons::mixMaterialIcon, "mixMat-icon.png"},
        {&Icons::blendMaterialIcon, "blend-icon.png"},
        {&Icons::guiModeIcon1, "nodes_guimode1.png"},
        {&Icons::guiModeIcon2, "nodes_guimode2.png"},
        {&Icons::enableIcon, "nodes_enable.png"},
        {&Icons::disableIcon, "nodes_disable.png"},
        {&Icons::emptyPinIcon, "nodes_emptypin.png"},
        {&Icons::connectedPinIcon, "nodes_conpin.png"},
        {&Icons::groupPinIcon1, "grpPin1.png"},
        {&Icons::groupPinIcon2, "grpPin2.png"},
        {&Icons::nodeStateIcon1, "nodeState1.png"},
        {&Icons::nodeStateIcon2, "nodeState2.png"},
        {&Icons::openButtonIcon1, "btn-open1.png"},
        {&Icons::openButtonIcon2, "btn-open2.png"},
        {&Icons::checkMark, "chk.png"},
        {&Icons::resizeIcon, "node_resize.png"},
    };
    static constexpr const char* kBoxImages[] = {"nodes_enable.png", "nodes_disable.png",  "nodeState1.png",
                                                 "nodeState2.png",   "nodes_guimode1.png", "nodes_guimode2.png"};
    static_assert(std::size(kBoxImages) == SharedIcons::boxImageCount);

    const Filename folder = getResourceFolder();
    for (const auto& [icon, file] : kBitmaps) (*sharedIcons).*icon = loadBitmapFile(folder + file);
    for (std::size_t i = 0; i < std::size(kBoxImages); ++i)
        blHelper::loadImage(sharedIcons->boxImages[i], (folder + kBoxImages[i]).GetString());
}
