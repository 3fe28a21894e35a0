#include "gui/popupMenu.h"

#include "catalogues/nodeCatalog.h"
#include "core/liveRender.h"
#include "gui/nodeChoice.h"

namespace {

constexpr Int32 kFirstSubMenu = 900034, kFirstLayer = 1000;

} // namespace

Int32 showMenuAtMouse(const BaseContainer& menu, Int32 flags) {
    return ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, menu,
                         popup::POPUP_ADJUSTWIDTH | popup::POPUP_LEFT | flags);
}

// The kinds of a node and the OSL scripts share one plug-in and make one entry.
void addShaderTypes(BaseContainer& menu, UInt32 categories) {
    if (!liveController) return;
    BaseContainer section;
    Int32 nextSubMenu = kFirstSubMenu;
    const auto close = [&] {
        if (section.GetCount() > 1) menu.SetContainer(nextSubMenu++, section);
        section.Clear();
    };
    for (const NodeCatalogEntry& entry : *nodeCatalog) {
        if (!entry.pluginId) {
            close();
            section.SetString(popup::popupTitle, entry.name);
        } else if (entry.category & categories && !section.Has(entry.pluginId)) {
            section.SetString(entry.pluginId, entry.category == NODECAT_OSL ? String("OSL") : entry.name);
        }
    }
    close();
}

Int32 showShaderTypeMenu(UInt32 categories) {
    BaseContainer menu;
    addShaderTypes(menu, categories);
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
