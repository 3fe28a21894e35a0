#include "gui/popupMenu.h"

#include "catalogues/nodeCatalog.h"
#include "core/lumoraLive.h"

namespace {

constexpr Int32 kFirstSubMenu = 900034, kFirstLayer = 1000;
constexpr Int32 kOslCategory = 0x10000; // its scripts share one plug-in and make one entry

} // namespace

Int32 showMenuAtMouse(const BaseContainer& menu) {
    return ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, menu,
                         popup::POPUP_ADJUSTWIDTH | popup::POPUP_LEFT);
}

Int32 showShaderTypeMenu(Int32 categoryMask) {
    if (!liveController) return 0;
    BaseContainer menu, section;
    Int32 nextSubMenu = kFirstSubMenu;
    Bool sectionEmpty = true;
    for (const NodeCatalogEntry& entry : liveController->nodeCatalog) {
        if (!(entry.category & categoryMask)) continue;
        if (entry.pluginId) {
            section.SetString(entry.pluginId, entry.category == kOslCategory ? String("OSL") : entry.name);
            sectionEmpty = false;
            continue;
        }
        if (!sectionEmpty) menu.SetContainer(nextSubMenu++, section);
        section.Clear();
        section.SetString(popup::popupTitle, entry.name);
        sectionEmpty = true;
    }
    menu.SetContainer(nextSubMenu, section);
    return showMenuAtMouse(menu);
}

Int32 showAddLayerMenu() {
    constexpr struct {
        Int32 kind;
        const char* text;
    } layers[] = {
        {1, "Diffuse layer"}, {2, "Layer group"}, {4, "Metallic layer"}, {8, "Sheen layer"}, {16, "Specular layer"}};
    BaseContainer menu;
    for (const auto& layer : layers) menu.SetString(kFirstLayer + layer.kind, layer.text);
    const Int32 chosen = showMenuAtMouse(menu);
    return chosen > kFirstLayer ? chosen - kFirstLayer : -1;
}
