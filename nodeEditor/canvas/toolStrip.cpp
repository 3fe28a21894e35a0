#include "nodeEditor/canvas/toolStrip.h"

#include "catalogues/nodeCatalog.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/animManager.h"
#include "gui/nodeChoice.h"
#include "nodeEditor/drawing/colors.h"

#include <algorithm>
#include <cmath>

namespace {

struct StripCategory {
    const char *label, *name;
    UInt32 categories;
};
// clang-format off
constexpr StripCategory kCategories[] = {
    {"Mat", "Materials", NODECAT_MATERIAL},
    {"Tex", "Textures", NODECAT_TEXTURE},
    {"Gen", "Generators", NODECAT_GENERATOR},
    {"OSL", "OSL scripts", NODECAT_OSL},
    {"Map", "Mappings", NODECAT_MAPPING},
    {"Oth", "Transforms, projections and displacements", NODECAT_TRANSFORM | NODECAT_PROJECTION | NODECAT_DISPLACEMENT},
    {"Ems", "Emissions", NODECAT_EMISSION},
    {"Med", "Mediums", NODECAT_MEDIUM},
    {"Utl", "Utilities", NODECAT_UTILITY},
    {"AOV", "Output AOVs", NODECAT_AOV},
    {"C4D", "Shaders of Cinema 4D", NODECAT_HOSTSHADER},
};
// clang-format on
constexpr Float kEdge = 2, kGap = 4; // pixels
constexpr Float kBesideName = 16;    // on the button of a node type
constexpr Float kTaken = 10;         // a node type follows the pointer from here on

// Whether the categories let an entry into the list. The last one that it belongs to decides; groups always stay.
Bool isChosen(const NodeCatalogEntry& entry, const std::vector<cButton>& buttons) {
    const auto exclusive = std::ranges::find(buttons, true, &cButton::secondFlag);
    if (exclusive != buttons.end()) return entry.category & kCategories[exclusive - buttons.begin()].categories;
    Bool chosen = true;
    for (std::size_t i = 0; i < buttons.size() && !entry.hasVariants; ++i)
        if (entry.category & kCategories[i].categories) chosen = buttons[i].active;
    return chosen;
}

} // namespace

void ToolStrip::build() {
    const std::vector<NodeCatalogEntry>& catalog = *nodeCatalog;
    const Float font = pluginPrefs->buttonFontSize, height = std::floor(1.5 * font), width = std::floor(3 * font);
    context.font.create_from_face(context.face, Float32(font));
    categories.clear();
    nodes.clear();
    for (const auto& [label, name, shown] : kCategories) {
        cButton& button = categories.emplace_back(label, 0, 0, 0, width, height);
        button.toolTip = String(name) + "\nClick to list them or not, right click to list nothing else";
        button.style = cButton::highlight;
        button.active = true;
        button.setActiveColor(toByte(getCategoryColor(shown)));
    }
    placeCategories();
    for (const NodeCatalogEntry& entry : catalog) {
        const Float room = pluginPrefs->buttonSize - kBesideName;
        cButton& button = nodes.emplace_back(context.fitText(entry.name, room), Int32(nodes.size()), 0, 0,
                                             pluginPrefs->buttonSize, height);
        button.sizeFromHeight = button.centered = false;
        button.stripe = true;
        button.textSize = font;
        button.setFillColor(toByte(pluginPrefs->buttonFillColor));
        button.setTextColor(toByte(pluginPrefs->buttonTextColor));
        button.setActiveColor(toByte(getCategoryColor(entry.category)));
        if (entry.hasVariants)
            button.style = cButton::dropArrow;
        else
            button.toolTip = entry.scriptPath.IsEmpty() ? entry.name : entry.scriptPath; // a long name may be cut
    }
    layOut();
}

// In as many rows as the canvas is narrow.
void ToolStrip::placeCategories() {
    Float x = kEdge, y = kEdge;
    for (cButton& button : categories) {
        if (x > kEdge && x + button.w > area.GetWidth()) x = kEdge, y += button.h + kEdge;
        button.x = x, button.y = y;
        x += button.w + kEdge;
    }
}

Float ToolStrip::getListStart() const {
    constexpr Float kLeast = 24;
    return categories.empty() ? kLeast : std::max(kLeast, categories.back().y + categories.back().h + kEdge);
}

Bool ToolStrip::isNarrow(Float width) const {
    constexpr Float kLeastShare = 3;
    return width < kLeastShare * pluginPrefs->buttonSize;
}

Bool ToolStrip::comesAndGoes() const {
    return pluginPrefs->sideMenu && (pluginPrefs->autoHideMenu || isNarrow(area.GetWidth()));
}

Float ToolStrip::getRoom(Float width) const {
    return pluginPrefs->sideMenu && !isNarrow(width) ? pluginPrefs->buttonSize : 0;
}

void ToolStrip::fit() {
    const Float before = getListStart();
    placeCategories();
    setTop(top + getListStart() - before);
    if (const Float now = getRoom(); std::exchange(room, now) != now) slide(now > 0); // else as the user has it
}

void ToolStrip::layOut() {
    const std::vector<NodeCatalogEntry>& catalog = *nodeCatalog;
    if (nodes.size() != catalog.size()) return build();
    const Bool searching = !searchText.IsEmpty();
    Float x = searching ? kEdge : kGap, y = std::trunc(top), afterGroup = 0;
    Int32 group = 0;
    UInt32 category = 0;
    bottom = y;
    for (cButton& button : nodes) {
        const NodeCatalogEntry& entry = catalog[std::size_t(button.command)];
        const Int32 parent = searching ? 0 : entry.parentIndex;
        const cButton& opener = nodes[std::size_t(parent)];
        button.visible = entry.pluginId != 0 && (searching ? entry.name.Contains(searchText)
                                                 : parent  ? opener.visible && opener.active
                                                           : isChosen(entry, categories));
        button.visible &= !isEmptyGroup(catalog, std::size_t(button.command));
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
        bottom = std::max(bottom, y);
    }
}

void ToolStrip::setSearchText(const String& text) {
    searchText = text;
    if (pluginPrefs->sideMenu) slide(true); // it may have been hidden
    scrollTo(getListStart());
}

void ToolStrip::draw(Bool byHost) {
    const Float edge = categories.empty() ? 0 : categories.back().y + categories.back().h;
    const Float offset = (reveal - 1) * pluginPrefs->buttonSize;
    const auto drawButton = [&](cButton& button) {
        byHost ? button.draw(area, 1, offset, 0) : button.drawBL(context, 1, offset, 0);
    };
    for (cButton& button : nodes) {
        if (!button.visible || button.y + button.h < 0 || button.y > area.GetHeight()) continue;
        button.opacity = button.y >= edge || edge <= 0 ? 1 : std::max(0.0, (button.y + button.h - edge) / edge);
        drawButton(button);
    }
    const Bool isExclusive = std::ranges::find(categories, true, &cButton::secondFlag) != categories.end();
    for (cButton& button : categories) {
        const Bool active = button.active;
        if (isExclusive) button.active = button.secondFlag;
        drawButton(button);
        button.active = active;
    }
}

cButton* ToolStrip::buttonAt(const BLPoint& pixel, Float margin) {
    if (!isShown()) return nullptr;
    for (std::vector<cButton>* buttons : {&categories, &nodes})
        for (cButton& button : *buttons)
            if (button.visible && pixel.x >= button.x - margin && pixel.x <= button.x + button.w + margin &&
                pixel.y >= button.y - margin && pixel.y <= button.y + button.h + margin)
                return &button;
    return nullptr;
}

Bool ToolStrip::markHovered(const cButton* button) {
    Bool changed = false;
    for (std::vector<cButton>* buttons : {&categories, &nodes})
        for (cButton& each : *buttons) changed |= std::exchange(each.hover, &each == button) != each.hover;
    return changed;
}

Bool ToolStrip::isCategory(const cButton* button) const {
    return std::ranges::any_of(categories, [&](const cButton& each) { return &each == button; });
}

// ---- Movements

void ToolStrip::slide(Bool in) {
    constexpr Float kSeconds = 0.1;
    const Float wanted = in ? 1 : 0;
    const AnimEntry* present = animManagerRef->find(&reveal);
    if ((present ? present->endValue : reveal) == wanted) return;
    AnimEntry move;
    move.changed = [this] { area.Redraw(); };
    move.animateTo(&reveal, kSeconds, wanted);
    animManagerRef->add(move);
}

// At least the end of the list stays in sight.
void ToolStrip::setTop(Float newTop) {
    constexpr Float kLeast = 50;
    top = newTop;
    layOut();
    if (bottom >= kLeast) return;
    top += kLeast - bottom;
    layOut();
}

void ToolStrip::scrollTo(Float newTop) {
    constexpr Float kNear = 12, kSeconds = 0.2;
    if (std::abs(newTop - top) <= kNear) return setTop(newTop);
    AnimEntry move;
    move.changed = [this] {
        layOut();
        area.Redraw();
    };
    move.animateTo(&top, kSeconds, newTop);
    animManagerRef->add(move);
    layOut();
}

// ---- Mouse

constexpr Float kBeside = 2; // pixels that the wheel and the middle button may miss it by

Bool ToolStrip::turnWheel(const BLPoint& pixel, Bool up) {
    constexpr Float kStep = 48;
    if (!buttonAt(pixel, kBeside)) return false;
    if (up ? top < getListStart() : bottom > area.GetHeight()) setTop(top + (up ? kStep : -kStep));
    return true;
}

Bool ToolStrip::press(const BLPoint& pixel, const MouseState& mouse) {
    pressed = pixel;
    if (mouse.middle.pressed) {
        if (!buttonAt(pixel, kBeside)) return false;
        gesture = scrolling;
        topAtPress = top;
        return true;
    }
    cButton* button = buttonAt(pixel);
    if (!button) {
        if (comesAndGoes() && pixel.x > pluginPrefs->buttonSize / 2) slide(false);
        return false;
    }
    isCategory(button) ? pressCategory(*button, mouse.right.pressed) : pressNode(*button);
    return true;
}

void ToolStrip::pressCategory(cButton& button, Bool alone) {
    gesture = switching;
    if (alone)
        for (cButton& each : categories) each.secondFlag = &each == &button && !each.secondFlag;
    else
        button.active = !button.active;
    switchedTo = button.active;
    scrollTo(getListStart());
}

void ToolStrip::pressNode(cButton& button) {
    gesture = draggingNode;
    pressedEntry = button.command;
    const auto parentOf = [](const cButton& each) { return (*nodeCatalog)[std::size_t(each.command)].parentIndex; };
    for (cButton& each : nodes) // one open group at a time
        if (parentOf(each) == parentOf(button)) each.active = &each == &button && !each.active;
    layOut();
}

void ToolStrip::drag(const BLPoint& pixel, const MouseState& mouse) {
    if (gesture == scrolling) return setTop(topAtPress + pixel.y - pressed.y);
    if (gesture != switching) return;
    cButton* touched = buttonAt(pixel); // all that are touched follow the first one
    if (mouse.left.dragging && isCategory(touched)) touched->active = switchedTo;
    layOut();
}

Bool ToolStrip::isNodeTaken(const BLPoint& pixel) const {
    return gesture == draggingNode && std::hypot(pixel.x - pressed.x, pixel.y - pressed.y) > kTaken;
}

Int32 ToolStrip::release(const BLPoint& pixel) {
    const Bool isDropped = isNodeTaken(pixel) && !buttonAt(pixel);
    gesture = resting;
    if (isDropped && isNarrow(area.GetWidth())) slide(false);
    return isDropped ? pressedEntry : -1;
}
