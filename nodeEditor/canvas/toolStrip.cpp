// The strip at the left edge of the canvas: a row of categories, and below it the node types, to be dragged onto the
// canvas. A group of node types opens beside its button.
#include "catalogues/nodeCatalog.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/animManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/drawing/colors.h"

#include <algorithm>
#include <cmath>

namespace {

struct StripCategory {
    const char* label;
    UInt32 categories;
};
constexpr StripCategory kCategories[] = {
    {"Mat", NODECAT_MATERIAL},   {"Tex", NODECAT_TEXTURE},
    {"Gen", NODECAT_GENERATOR},  {"OSL", NODECAT_OSL},
    {"Map", NODECAT_MAPPING},    {"Oth", NODECAT_TRANSFORM | NODECAT_PROJECTION | NODECAT_DISPLACEMENT},
    {"Ems", NODECAT_EMISSION},   {"Med", NODECAT_MEDIUM},
    {"Utl", NODECAT_UTILITY},    {"AOV", NODECAT_AOV},
    {"C4D", NODECAT_HOSTSHADER},
};
constexpr Float kEdge = 2, kGap = 4, kListStart = 24; // pixels
constexpr Float kBesideName = 16;                     // on the button of a node type
constexpr Float kTaken = 10;                          // a node type follows the pointer from here on

// Whether the categories let an entry into the list. The last one that it belongs to decides; groups always stay.
Bool isChosen(const NodeCatalogEntry& entry, const std::vector<cButton>& categoryButtons) {
    const auto exclusive = std::ranges::find(categoryButtons, true, &cButton::secondFlag);
    if (exclusive != categoryButtons.end())
        return entry.category & kCategories[exclusive - categoryButtons.begin()].categories;
    Bool chosen = true;
    for (std::size_t i = 0; i < categoryButtons.size() && !entry.hasVariants; ++i)
        if (entry.category & kCategories[i].categories) chosen = categoryButtons[i].active;
    return chosen;
}

} // namespace

void NodeGraphArea::buildToolStrip() {
    const std::vector<NodeCatalogEntry>& catalog = liveController->nodeCatalog;
    const Float font = pluginPrefs->buttonFontSize, height = std::floor(1.5 * font), width = std::floor(3 * font);
    stripContext.font.create_from_face(stripContext.face, Float32(font));
    categoryButtons.clear();
    nodeButtons.clear();
    Float x = kEdge;
    for (const auto& [label, categories] : kCategories) {
        cButton& button = categoryButtons.emplace_back(label, 0, x, kEdge, width, height);
        button.style = cButton::highlight;
        button.active = true;
        button.setActiveColor(toByte(getCategoryColor(categories)));
        x += width + kEdge;
    }
    for (const NodeCatalogEntry& entry : catalog) {
        const Float room = pluginPrefs->buttonSize - kBesideName;
        cButton& button = nodeButtons.emplace_back(stripContext.fitText(entry.name, room), Int32(nodeButtons.size()), 0,
                                                   0, pluginPrefs->buttonSize, height);
        button.toolTip = entry.scriptPath.IsEmpty() ? entry.name : entry.scriptPath;
        button.sizeFromHeight = button.centered = false;
        button.stripe = true;
        button.textSize = font;
        button.setFillColor(toByte(pluginPrefs->buttonFillColor));
        button.setTextColor(toByte(pluginPrefs->buttonTextColor));
        button.setActiveColor(toByte(getCategoryColor(entry.category)));
        if (entry.hasVariants) button.style = cButton::dropArrow;
    }
}

void NodeGraphArea::layoutToolStrip() {
    const std::vector<NodeCatalogEntry>& catalog = liveController->nodeCatalog;
    if (categoryButtons.empty() || nodeButtons.size() != catalog.size()) buildToolStrip();
    const Bool searching = !searchText.IsEmpty();
    Float x = searching ? kEdge : kGap, y = std::trunc(toolStripScroll), afterGroup = 0;
    Int32 group = 0;
    UInt32 category = 0;
    toolStripBottom = y;
    for (cButton& button : nodeButtons) {
        const NodeCatalogEntry& entry = catalog[std::size_t(button.command)];
        const Int32 parent = searching ? 0 : entry.parentIndex;
        const cButton& opener = nodeButtons[std::size_t(parent)];
        button.visible = entry.pluginId != 0 && (searching ? entry.name.FindFirst(searchText) >= 0
                                                 : parent  ? opener.visible && opener.active
                                                           : isChosen(entry, categoryButtons));
        if (!button.visible) continue;
        if (parent == group) {
            if (entry.category != category) y += kGap;
        } else if (parent) {
            afterGroup = opener.y + 2 * opener.h + 1;
            x = opener.x + opener.w + kEdge + kGap;
            y = opener.y;
        } else {
            x = kGap;
            y = afterGroup;
        }
        group = parent;
        category = entry.category;
        button.x = x, button.y = y;
        y = std::trunc(y + button.h + 1);
        toolStripBottom = std::max(toolStripBottom, y);
    }
}

void NodeGraphArea::setSearchText(const String& text) {
    searchText = text;
    if (pluginPrefs->sideMenu) slideToolStrip(true); // it may have been hidden
    scrollToolStrip(kListStart);
}

cButton* NodeGraphArea::stripButtonAt(const BLPoint& pixel, Float margin) {
    if (sideMenuReveal <= 0) return nullptr;
    for (std::vector<cButton>* buttons : {&categoryButtons, &nodeButtons})
        for (cButton& button : *buttons)
            if (button.visible && pixel.x >= button.x - margin && pixel.x <= button.x + button.w + margin &&
                pixel.y >= button.y - margin && pixel.y <= button.y + button.h + margin)
                return &button;
    return nullptr;
}

Bool NodeGraphArea::isCategoryButton(const cButton* button) const {
    return std::ranges::any_of(categoryButtons, [&](const cButton& each) { return &each == button; });
}

// ---- Movements

void NodeGraphArea::slideToolStrip(Bool in) {
    constexpr Float kSeconds = 0.1;
    const Float wanted = in ? 1 : 0;
    if (sideMenuReveal == wanted || !animManagerRef || animManagerRef->find(&sideMenuReveal)) return;
    AnimEntry move;
    move.changed = [this] { Redraw(); };
    move.animateTo(&sideMenuReveal, kSeconds, wanted);
    animManagerRef->add(move);
}

// At least the end of the list stays in sight.
void NodeGraphArea::setToolStripScroll(Float start) {
    constexpr Float kLeast = 50;
    toolStripScroll = start;
    layoutToolStrip();
    if (toolStripBottom >= kLeast) return;
    toolStripScroll += kLeast - toolStripBottom;
    layoutToolStrip();
}

void NodeGraphArea::scrollToolStrip(Float target) {
    constexpr Float kNear = 12, kSeconds = 0.2;
    if (!animManagerRef || std::abs(target - toolStripScroll) <= kNear) return setToolStripScroll(target);
    AnimEntry move;
    move.changed = [this] {
        layoutToolStrip();
        Redraw();
    };
    move.animateTo(&toolStripScroll, kSeconds, target);
    animManagerRef->add(move);
    layoutToolStrip();
}

// ---- Mouse

Bool NodeGraphArea::wheelOverToolStrip() {
    constexpr Float kMargin = 2, kStep = 48;
    if (!stripButtonAt(pointerPos, kMargin)) return false;
    const Bool up = mouse.wheel > 0;
    if (up ? toolStripScroll < kListStart : toolStripBottom > areaSize.y)
        setToolStripScroll(toolStripScroll + (up ? kStep : -kStep));
    return true;
}

Bool NodeGraphArea::pressToolStrip() {
    constexpr Float kMargin = 2;
    if (mouse.middle.pressed) {
        if (!stripButtonAt(pointerPos, kMargin)) return false;
        gestureMode = scrollStrip;
        stripScrollAtPress = toolStripScroll;
        return true;
    }
    cButton* pressed = stripButtonAt(pointerPos, 0);
    if (!pressed) {
        if (pluginPrefs->autoHideMenu && pluginPrefs->sideMenu && pointerPos.x > pluginPrefs->buttonSize / 2)
            slideToolStrip(false);
        return false;
    }
    if (isCategoryButton(pressed)) {
        gestureMode = switchCategories;
        if (mouse.right.pressed)
            for (cButton& each : categoryButtons) each.secondFlag = &each == pressed && !each.secondFlag;
        else
            pressed->active = !pressed->active;
        categorySwitch = pressed->active;
        scrollToolStrip(kListStart);
        return true;
    }
    gestureMode = dragNodeButton;
    pressedEntry = pressed->command;
    const auto parentOf = [](const cButton& button) {
        return liveController->nodeCatalog[std::size_t(button.command)].parentIndex;
    };
    for (cButton& each : nodeButtons) // one open group at a time
        if (parentOf(each) == parentOf(*pressed)) each.active = &each == pressed && !each.active;
    layoutToolStrip();
    return true;
}

void NodeGraphArea::dragInToolStrip() {
    if (gestureMode == scrollStrip) return setToolStripScroll(stripScrollAtPress + pointerPos.y - pressPos.y);
    if (gestureMode == switchCategories) { // all that are touched follow the first one
        cButton* touched = stripButtonAt(pointerPos, 0);
        if (mouse.left.dragging && isCategoryButton(touched)) touched->active = categorySwitch;
        return layoutToolStrip();
    }
    if (!isNodeButtonTaken()) return;
    GeShowMouse(pointer::pointerDrag);
    markHovered(); // what the node would be put into
}

Bool NodeGraphArea::isNodeButtonTaken() const {
    return gestureMode == dragNodeButton && std::hypot(pointerPos.x - pressPos.x, pointerPos.y - pressPos.y) > kTaken;
}

void NodeGraphArea::releaseToolStrip() {
    if (isNodeButtonTaken() && !stripButtonAt(pointerPos, 0))
        SpecialEventAdd(privateMessage::insertDraggedNode, UInt64(pressedEntry));
}
