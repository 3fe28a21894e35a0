// The screen as a whole: what lies over windows, and what stands open above them.
#include "c4d/bitmap.h"
#include "platform/host/windows/brush.h"
#include "platform/host/windows/painting.h"
#include "platform/host/windows/pointer.h"
#include "platform/host/windows/windows.h"

namespace {

constexpr UInt32 kBackdrop = 0x15171a;
constexpr Int32 kMargin = 12, kRow = 22, kLine = 9, kHelpLine = 17, kIcon = 16, kTextStart = 28;

Int32 heightOf(const MenuEntry& entry) {
    return entry.kind == MenuEntry::separator ? kLine : kRow;
}

// Points into the caller's menu entries, which must outlive the panel.
struct Panel {
    const MenuEntry* menu;
    Rect place;
};

// A menu and, beside it, all of its sub-menus, one below the other, so that every text can be read.
void addPanels(std::vector<Panel>& panels, const MenuEntry& menu, Int32 x, Int32 y) {
    // The 8 points of height are the margin, 4 above the first entry and 4 below the last. Three
    // plain entries give 8 + 3 * 22 = 74.
    Rect place{x, y, 80, 8};
    for (const MenuEntry& each : menu.entries) {
        place.width = std::max(place.width, Int32(textWidth(each.text)) + kTextStart + 24);
        place.height += heightOf(each);
    }
    panels.push_back({&menu, place});
    // `below` is the first height that is free beside this menu, `at` the top of the entry being
    // looked at.
    Int32 below = y, at = y + 4;
    for (const MenuEntry& each : menu.entries) {
        if (each.kind == MenuEntry::sub) {
            const std::size_t first = panels.size();
            // At `at - 4` the sub-menu's first entry is level with the entry it belongs to, unless
            // an earlier sub-menu reaches further down. In a menu at 100 whose first entry opens a
            // panel 74 high, that panel ends at 174, so a sub-menu of the third entry starts at
            // 176 and not at 144.
            addPanels(panels, each, x + place.width - 2, std::max(below, at - 4));
            // The call may have added deeper panels too, and the next sub-menu has to clear them
            // all.
            for (std::size_t i = first; i < panels.size(); ++i)
                below = std::max(below, panels[i].place.y + panels[i].place.height + 2);
        }
        at += heightOf(each);
    }
}

// Breaks a long text between its words.
void addLines(std::vector<String>& lines, const String& text) {
    constexpr Float kMostWidth = 340;
    // `end` is the last space up to which the line is known to fit, `next` the space after it.
    Int32 start = 0, end = 0; // of the words that fit
    for (Int32 next = 0; next >= 0;) {
        next = text.FindFirst(" ", end + 1);
        // Without `end > start` a first word that is too wide would yield an empty line; so such a
        // word stays whole. For "aaa bbb ccc" with room for two words, the third pass finds no
        // more space, stores "aaa bbb" and leaves "ccc" to the line after the loop.
        if (end > start &&
            textWidth(text.SubStr(start, next < 0 ? INT32_MAX : next - start), kHostFontSize, false) > kMostWidth) {
            lines.push_back(text.SubStr(start, end - start));
            start = end + 1;
        }
        end = next;
    }
    lines.push_back(text.SubStr(start, INT32_MAX));
}

// The help beside the pointer, without lines when there is none.
struct Bubble {
    Bubble(const BaseContainer& answer, const PointerState& at) {
        const String title = answer.GetString(cursorAnswer::RESULT_BUBBLEHELP_TITLE);
        const String help = answer.GetString(cursorAnswer::RESULT_BUBBLEHELP);
        // A title without help text shows nothing. Returning here leaves `lines` empty, which
        // paintScreen takes as no bubble.
        if (help.IsEmpty() || answer.GetBool(cursorAnswer::RESULT_SUPPRESSBUBBLE)) return;
        titled = !title.IsEmpty();
        if (titled) lines.push_back(title);
        // Line breaks in the help are kept, and each part is then wrapped on its own.
        for (Int32 start = 0, end = 0; end >= 0; start = end + 1) {
            end = help.FindFirst("\n", start);
            addLines(lines, help.SubStr(start, end < 0 ? INT32_MAX : end - start));
        }
        Float width = 0;
        for (const String& line : lines) width = std::max(width, textWidth(line, kHostFontSize, titled));
        // Leaves 8 points at either side and 4 above and below the text, the same offsets that
        // paintBubble starts from.
        place = {at.x + 14, at.y + 20, Int32(width) + 16, Int32(lines.size()) * kHelpLine + 8};
    }

    std::vector<String> lines;
    Bool titled = false;
    Rect place;
};

class ScreenPainter : Brush {
public:
    using Brush::Brush;

    void paintPanel(const Panel& panel) {
        const Rect& r = panel.place;
        box(r, kPanel);
        // The start and the steps must match addPanels, which sized the panel with the same
        // heightOf.
        Int32 y = r.y + 4;
        for (const MenuEntry& each : panel.menu->entries) {
            const Int32 height = heightOf(each);
            const UInt32 shade = each.enabled ? kText : kMuted;
            if (each.kind == MenuEntry::separator) fill({r.x + 6, y + height / 2, r.width - 12, 1}, kEdge);
            if (each.checked) check(r.x + 7, y + (height - 12) / 2);
            if (const BaseBitmap* picture = each.picture)
                paintBitmap(context, *picture, {r.x + 6, y + (height - kIcon) / 2, kIcon, kIcon},
                            {0, 0, picture->GetBw(), picture->GetBh()}, true);
            text(each.text, r.x + kTextStart, y, height, shade);
            if (each.kind == MenuEntry::sub) foldMark(r.x + r.width - 12, y + height / 2.0, true);
            y += height;
        }
    }

    void paintBubble(const Bubble& bubble) {
        box(bubble.place, kField);
        Int32 y = bubble.place.y + 4;
        for (const String& line : bubble.lines) {
            // Compares addresses, not texts, so a later line that reads like the title is not
            // taken for it.
            text(line, bubble.place.x + 8, y, kHelpLine, kText, bubble.titled && &line == &bubble.lines.front());
            y += kHelpLine;
        }
    }

    // The point given is the tip of the arrow, or the centre of the two-headed shapes. White
    // filling with a black outline shows up on dark and light ground.
    void paintPointer(Int32 x, Int32 y, Int32 shape) {
        const auto outline = [&](std::initializer_list<std::pair<Float, Float>> points) {
            cairo_new_path(context);
            for (const auto& [dx, dy] : points) cairo_line_to(context, x + dx, y + dy);
            cairo_close_path(context);
            cairo_set_source_rgb(context, 1, 1, 1);
            // Keeps the path, which the stroke below still needs.
            cairo_fill_preserve(context);
            cairo_set_source_rgb(context, 0, 0, 0);
            stroke(1);
        };
        if (shape == pointer::pointerEdgeX)
            outline({{-8, 0}, {-3, -5}, {-3, -2}, {3, -2}, {3, -5}, {8, 0}, {3, 5}, {3, 2}, {-3, 2}, {-3, 5}});
        else if (shape == pointer::pointerEdgeY)
            outline({{0, -8}, {5, -3}, {2, -3}, {2, 3}, {5, 3}, {0, 8}, {-5, 3}, {-2, 3}, {-2, -3}, {-5, -3}});
        else
            outline({{0, 0}, {0, 15}, {4, 11.5}, {6.5, 17}, {9, 16}, {6.5, 10.5}, {11, 10.5}});
    }

private:
    void check(Int32 x, Int32 y) {
        color(kText);
        cairo_move_to(context, x, y + 6);
        cairo_line_to(context, x + 4, y + 10);
        cairo_line_to(context, x + 11, y + 2);
        stroke(1.8);
    }
};

// An area without width counts as nothing, so a union can start from an empty Rect without pulling
// in the screen's origin. {10, 10, 20, 20} and {25, 5, 30, 10} give {10, 5, 45, 25}.
Rect unite(const Rect& a, const Rect& b) {
    if (a.width < 1) return b;
    const Int32 x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.height, b.y + b.height) - y};
}

// A window's place leaves out title and menu bar, so the frame starts that much higher.
Rect framed(const Window& window) {
    const Int32 top = frameHeight(window);
    return {window.place.x, window.place.y - top, window.place.width, window.place.height + top};
}

} // namespace

// Collects everything first, sizes the picture to hold it, then paints from the bottom up:
// windows, menus, bubble, pointer.
Surface paintScreen(const std::vector<OpenMenu>& menus, const GeDialog* only) {
    auto windows = stackedWindows();
    std::erase_if(windows, [&](const auto& window) {
        return only && window->dialog != only && window->type != dialogType::DLG_TYPE_ASYNC_POPUP_RESIZEABLE;
    });
    std::vector<Panel> panels;
    for (const OpenMenu& each : menus) addPanels(panels, each.menu, each.x, each.y);
    const PointerState& at = pointerState();
    // The last window is painted last and so lies on top; its answer decides on bubble and pointer
    // shape.
    const BaseContainer& answer = windows.empty() ? BaseContainer::kEmpty : windows.back()->pointerAnswer;
    const Bubble bubble(answer, at);

    Rect all;
    for (const auto& window : windows) all = unite(all, framed(*window));
    for (const Panel& panel : panels) all = unite(all, panel.place);
    if (!bubble.lines.empty()) all = unite(all, bubble.place);
    all = {all.x - kMargin, all.y - kMargin, all.width + 2 * kMargin, all.height + 2 * kMargin};

    Surface surface = makeSurface(all.width, all.height);
    cairo_t* context = cairo_create(surface.get());
    const Vector backdrop = rgbOf(kBackdrop);
    cairo_set_source_rgb(context, backdrop.x, backdrop.y, backdrop.z);
    cairo_paint(context);
    // From here on screen coordinates can be used as they are. If the leftmost thing starts at
    // 200, all.x is 188 and it lands at 12, just inside the margin.
    cairo_translate(context, -all.x, -all.y);
    for (const auto& window : windows) {
        const Surface one = paintWindow(*window, false);
        const Rect place = framed(*window);
        cairo_set_source_surface(context, one.get(), place.x, place.y);
        cairo_paint(context);
    }
    ScreenPainter painter(context);
    for (const Panel& panel : panels) painter.paintPanel(panel);
    if (!bubble.lines.empty()) painter.paintBubble(bubble);
    // The shape last set through GeShowMouse counts only if the window's answer names none.
    painter.paintPointer(at.x, at.y, answer.GetInt32(cursorAnswer::RESULT_CURSOR, shownPointer()));
    cairo_destroy(context);
    return surface;
}
