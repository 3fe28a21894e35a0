#include "settings/colorManagement.h"

#include "core/flags.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "settings/settings.h"

#include <algorithm>
#include <cstdlib>
#include <map>

using Lumora::ApiOcioConfig, Lumora::ApiOutputColorSpaceInfo;

namespace {

constexpr const char* kNoView = "None (sRGB)";
enum MenuId : Int32 { firstFamily = 200, familiesMenu = 999, firstSpace = 1000 };

String getConfigPath() {
    if (pluginPrefs->ocioOptions.GetBool(ocioUseOtherFile)) return pluginPrefs->ocioOptions.GetString(ocioConfigFile);
    const char* variable = std::getenv("OCIO");
    return variable ? variable : "";
}

// The colour spaces below one step of their families.
struct Family {
    std::map<std::string, Family> families;
    std::vector<std::pair<Int32, std::string>> entries;

    BaseContainer getMenu(const std::string& title) const {
        BaseContainer menu;
        menu.SetString(popup::popupTitle, title);
        Int32 id = firstFamily;
        for (const auto& [name, family] : families) menu.SetContainer(id++, family.getMenu(name));
        for (const auto& [space, name] : entries) menu.SetString(space, name);
        return menu;
    }
};

Bool hasView(const ApiOcioConfig& config, const std::string& name) {
    return std::ranges::any_of(config.displays(), [&](const auto& display) {
        return std::ranges::find(display.views, name) != display.views.end();
    });
}

Bool hasLook(const ApiOcioConfig& config, const std::string& name) {
    return std::ranges::find(config.looks(), name) != config.looks().end();
}

template <class EngineObject>
void destroy(EngineObject*& object) {
    if (object) object->destroy();
    object = nullptr;
}

} // namespace

Kept<ColorManagement> liveColors;

ColorManagement::~ColorManagement() {
    destroy(config);
    destroy(outputSpace);
}

void ColorManagement::guessIntermediateSpace() {
    constexpr Int32 kLinearSrgb = 2;
    if (!pluginPrefs->ocioOptions.GetBool(ocioAutomatic)) return;
    std::string name;
    if (!Lumora::ApiOcioContextManager::guessIntermediateColorSpace(config, intermediateSpace, name))
        intermediateSpace = kLinearSrgb;
    intermediateSpaceName = name;
}

void ColorManagement::listConfig() {
    for (const auto& display : config->displays())
        for (const std::string& view : display.views) views.emplace_back(display.name + ": " + view);
    looks.assign(config->looks().begin(), config->looks().end());

    const auto addSpace = [&](const std::string& label, const std::string& name) {
        spaces.labels.emplace_back(label);
        spaces.names.emplace_back(name);
        return firstSpace + Int32(spaces.names.size()) - 1;
    };
    for (const auto& role : config->roles())
        spaces.menu.SetString(addSpace(role.name, role.colorSpace), role.name + "(" + role.colorSpace + ")");
    Family top;
    for (const auto& space : config->colorSpaces()) {
        Family* family = &top;
        for (const std::string& step : space.family) family = &family->families[step];
        const Int32 id = addSpace("/" + (space.family.empty() ? "" : space.family.front()), space.name);
        if (family != &top) family->entries.emplace_back(id, space.name);
    }
    spaces.menu.SetContainer(familiesMenu, top.getMenu("Color spaces"));
}

void ColorManagement::loadOcioConfig() {
    spaces = {};
    looks.clear();
    views = {kNoView};
    loaded = false;
    const String path = getConfigPath();
    if (path.IsEmpty()) return;
    const auto fail = [&](const char* what) { warn(nullptr, "Error OCIO config file:\"" + path + "\" " + what); };
    if (!GeFExist(path)) return fail("is not available!");

    Lumora::ApiOcioConfigLoader* loader = Lumora::ApiOcioConfigLoader::create();
    destroy(config);
    if (loader->load(path.ToUtf8().c_str())) config = loader->createConfig(true);
    loader->destroy();
    if (!config) return fail("failed to load!");
    configPath = path;
    loaded = true;
    logPrint("OCIO config file:" + path + " loaded.");
    listConfig();
    guessIntermediateSpace();
}

Bool ColorManagement::updateOcioView() {
    const String path = getConfigPath();
    destroy(outputSpace);
    loaded = false;
    if (path != configPath) destroy(config);
    if (path.IsEmpty() || !GeFExist(path)) return false;
    if (!config) config = ApiOcioConfig::create(path.ToUtf8().c_str());
    configPath = path;
    if (!config) return false;
    loaded = true;
    guessIntermediateSpace();

    const std::string chosen = liveSettings->ocioViewName.ToUtf8(), look = liveSettings->ocioLookName.ToUtf8();
    const std::size_t colon = chosen.find(": ");
    if (chosen == kNoView || colon == std::string::npos) return true;
    const std::string display = chosen.substr(0, colon), view = chosen.substr(colon + 2);
    if (!hasView(*config, view)) return true;
    const Bool ownLook = hasLook(*config, look);
    outputSpace = ApiOutputColorSpaceInfo::createOcioView(display.c_str(), view.c_str(), !ownLook,
                                                          ownLook ? look.c_str() : nullptr,
                                                          liveSettings->Ci.forceToneMapping, Lumora::curveType::view);
    return true;
}

String ColorManagement::showColorSpaceMenu(String& label) {
    if (!engineStarted) initLumoraLive(); // which reads the configuration
    if (spaces.names.empty()) {
        MessageDialog("There is no OCIO configuration. Choose one in the settings window, below \"Color mgmt.\".");
        return {};
    }
    const Int32 id = ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, spaces.menu);
    const auto index = std::size_t(id - firstSpace);
    if (id < firstSpace || index >= spaces.names.size()) return {};
    label = spaces.labels[index];
    logPrint("res=" + numberText(id) + " " + label + " " + spaces.names[index]);
    return spaces.names[index];
}

ApiOutputColorSpaceInfo* ColorManagement::createOcioColorSpace(const String& name, Bool forceToneMapping,
                                                               const String& look) {
    const String path = getConfigPath();
    if (path.IsEmpty() || !GeFExist(path)) return nullptr;
    ApiOcioConfig* read = ApiOcioConfig::create(path.ToUtf8().c_str());
    if (!read) return nullptr;
    read->destroy();
    const std::string space = name.ToUtf8(), ownLook = look.ToUtf8();
    return ApiOutputColorSpaceInfo::createOcioColorSpace(space.c_str(), ownLook.empty() ? nullptr : ownLook.c_str(),
                                                         forceToneMapping, Lumora::curveType::colorSpace);
}
