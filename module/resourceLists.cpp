// What the module's resource folder offers, or the folders that the user chose instead: scripts, LUTs and pictures.
#include "catalogues/icons.h"
#include "core/files/textFile.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/canvas.h"
#include "materials/osl/osl.h"

#include <algorithm>

namespace {

Filename resourceFolder() {
    return GeGetPluginPath() + "res";
}

// Every file in and below the folder, as a path relative to it.
void scanFolderFiles(const String& folder, const String& prefix, std::vector<String>& list) {
    constexpr std::size_t kMost = 1000; // somebody chose a whole disk
    for (const Filename& file : listFolder(folder, false))
        if (list.size() <= kMost) list.push_back(prefix + file.GetString());
    for (const Filename& below : listFolder(folder, true))
        if (list.size() <= kMost)
            scanFolderFiles(folder + "/" + below.GetString(), prefix + below.GetString() + "/", list);
}

// A text whose file cannot be read stays.
Bool readCode(const Filename& file, String& code) {
    String text;
    if (!readTextFile(file, text)) return false;
    const std::lock_guard lock(oslCodeMutex);
    code = text;
    return true;
}

AutoFree<BaseBitmap> loadBitmapFile(const Filename& file) {
    AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    if (bitmap->Init(file) != imageResult::IMAGERESULT_OK) logPrint("Failed to load:" + file.GetString());
    return bitmap;
}

} // namespace

void lumoraLive::LoadOslScripts() {
    constexpr char kGradient[] = "pattern/gradient.osl";
    writeLog(LOG_RENDER, true, "LoadOslScripts()\n");
    const Bool isFirst = oslScripts.empty();
    const Filename own = resourceFolder() + "osl_scripts";
    const Filename chosen = pluginPrefs->oslScriptPath;
    oslFolder = (!chosen.IsEmpty() && GeFExist(chosen, true) ? chosen : own).GetString();

    oslScripts.clear();
    scanFolderFiles(oslFolder, {}, oslScripts);
    oslScriptCategories = {"/"};
    for (const String& script : oslScripts) {
        const String category = script.Left(std::max(0, script.FindLast("/")));
        if (!category.IsEmpty() && std::ranges::find(oslScriptCategories, category) == oslScriptCategories.end())
            oslScriptCategories.push_back(category);
    }
    if (isFirst) logPrint("Loaded " + numberText(oslScripts.size()) + " osl scripts from dir:" + oslFolder);

    const Filename gradient = Filename(oslFolder) + kGradient;
    readCode(GeFExist(gradient) ? gradient : own + kGradient, oslGradientCode);
    if (readCode(resourceFolder() + "Cinema4Dnoises.osl", oslNoiseCode)) return;
    pluginPrefs->oslHostShaders = false;
    writePluginPrefs(pluginPrefs.get());
}

void lumoraLive::LoadCustomLuts() {
    writeLog(LOG_RENDER, true, "LoadCustomLuts()\n");
    const String chosen = pluginPrefs->customLutPath;
    customLutFolder = chosen.IsEmpty() ? (resourceFolder() + "LUTs").GetString() : chosen;
    customLuts.clear();
    scanFolderFiles(customLutFolder, {}, customLuts);
}

void lumoraLive::loadIcons() {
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

    const Filename folder = resourceFolder();
    for (const auto& [icon, file] : kBitmaps) (*icons).*icon = loadBitmapFile(folder + file);
    for (std::size_t i = 0; i < std::size(kBoxImages); ++i)
        blHelper::loadImage(icons->boxImages[i], (folder + kBoxImages[i]).GetString());
}
