// What windows are made of, as the host keeps it: gadgets with their values in a tree for each opening.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include <cairo.h>

#include "c4d/customGui.h"
#include "c4d/dialog.h"

struct Layout;
struct ListRows;

struct Rect {
    Int32 x = 0, y = 0, width = 0, height = 0;

    Bool contains(Int32 px, Int32 py) const { return px >= x && py >= y && px < x + width && py < y + height; }
};

struct GuiDeleter {
    CustomGuiData* plugin = nullptr; // null: a GUI of the host
    void operator()(BaseCustomGui* gui) const;
};

class Gadget {
public:
    enum Kind {
        group,
        scrollGroup,
        tabGroup,
        staticText,
        button,
        checkBox,
        editText,
        multiLineText,
        numberField,
        editSlider,
        comboBox,
        colorField,
        separator,
        listView,
        userArea,
        customGui,
    };

    struct Choice {
        Int32 id;
        String text;
    };
    struct Range {
        Float minimum = -SubDialog::kNoLimit, maximum = SubDialog::kNoLimit, step = 1;
        Float sliderMinimum = 0, sliderMaximum = 0;
    };

    Gadget(Layout* layout, Gadget* parent, Kind kind, Int32 id, Int32 flags, Int32 width, Int32 height)
        : layout(layout), parent(parent), kind(kind), id(id), flags(flags), minWidth(width), minHeight(height) {}
    ~Gadget();

    Bool isGroup() const { return kind <= tabGroup; }
    Bool scrolls() const; // shows a part of its content when there is no room for all
    Bool isNumber() const { return kind == numberField || kind == editSlider; }
    Bool isShown() const; // not hidden, nor in a hidden or folded group or on a page behind another
    Bool isEnabled() const;

    Layout* const layout;
    Gadget* const parent;
    const Kind kind;
    const Int32 id, flags;
    Int32 minWidth, minHeight;

    String text; // caption, label or title
    String toolTip;
    GeData value; // Int32, Float, String or Vector
    Range range;
    Float brightness = 1;
    Int32 format = 0, style = 0;
    Int32 line = 0; // of the cursor, in a text of several lines; 0: nowhere yet
    Bool tristate = false, arrows = false;
    Bool hasSeveral = false; // values, of which `value` is the first
    Bool hidden = false, enabled = true;
    Bool foldable = false, folded = false; // of a group: only its title is left
    std::vector<Choice> choices;           // of a combo box, and the names of pages

    std::vector<std::unique_ptr<Gadget>> children;
    Int32 columns = 0, rows = 0, groupFlags = 0, border = 0;
    Bool inMenuLine = false;
    Int32 space[4] = {}; // left, top, right, bottom
    Int32 gapX = 6, gapY = 4;
    std::vector<Float> weights;

    GeUserArea* area = nullptr;
    std::unique_ptr<BaseCustomGui, GuiDeleter> gui;
    std::shared_ptr<ListRows> list;

    Rect place;                     // in the window
    Int32 scrollX = 0, scrollY = 0; // how far the content is moved, when it scrolls
    Int32 contentWidth = 0, contentHeight = 0;
    Rect seen; // the part of `place` that shows the content, beside the scroll bars
};

// The gadgets of one opening of a window or custom GUI. It outlives the callback in which it is closed.
struct Layout {
    explicit Layout(SubDialog* owner)
        : owner(owner), root(this, nullptr, Gadget::group, 0, layoutFlag::fillBoth, 0, 0) {}

    SubDialog* owner; // null once it is closed
    Gadget root;
    std::vector<Gadget*> open = {&root}; // the groups that are being filled

    Gadget* find(Int32 id);
};

struct MenuItem {
    enum Kind { entry, command, separator, sub };
    Kind kind;
    Int32 id = 0;
    String text;
    Bool enabled = true, checked = false;
    std::vector<std::unique_ptr<MenuItem>> items;
};

// An open window.
struct Window {
    GeDialog* dialog = nullptr; // null once it is closed
    std::shared_ptr<Layout> layout;
    Int32 type = 0, pluginId = 0, subId = 0;
    Bool ready = false; // laid out, with its first values
    UInt64 number = 0;  // grows with every opening
    Rect place;         // on the screen
    Int32 askedWidth = 0, askedHeight = 0;
    Int32 besideMenus = 0; // room that the gadgets in the menu line have needed so far
    String title;
    Float64 interval = 0, nextTick = 0;
    MenuItem menu{MenuItem::sub, 0, "", true, false, {}};
    std::vector<MenuItem*> openMenus = {&menu};
    Int32 focus = 0; // id of the gadget that has the keyboard
    GeUserArea* focusedArea = nullptr;
    BaseContainer pointerAnswer; // to the last question about the pointer
    UInt64 seenMessage = 0;      // by CheckCoreMessage
};

struct SubDialog::State {
    std::shared_ptr<Layout> layout;
    std::shared_ptr<Window> window;   // of a GeDialog
    Gadget* outer = nullptr;          // of a custom GUI: the gadget that shows it
    std::map<Int32, Bool> openGroups; // of an attribute view: what the user has folded or opened
};

struct GeUserArea::State {
    Gadget* gadget = nullptr;
    Int32 width = 0, height = 0;
    Float64 interval = 0, nextTick = 0;
    cairo_surface_t* surface = nullptr; // what it shows, in pixels of the screen
    Float ratio = 0;                    // the screen's, when the surface was made
    cairo_t* context = nullptr;         // while it draws
    GuiColor pen = hostColor::colorBackground, text = hostColor::colorText, background = hostColor::colorTransparent;
    Float opacity = 1;
    Bool bold = false;
};

// The host's way into windows, areas and GUIs.
struct DialogAccess {
    using State = SubDialog::State;
    static State& state(const SubDialog& dialog) { return *dialog.state; }
    static void setGadget(BaseCustomGui& gui, Int32 id) { gui.gadgetId = id; }
    static BaseBitmap* image(const BitmapButtonGui& gui) { return gui.images[gui.toggled && gui.images[1]]; }
    static Rect imagePlace(const BitmapButtonGui& gui); // in points; its setting, or the image, says how large it is
    static const String& url(const HtmlViewGui& gui) { return gui.url; }
    static Int32 urlMode(const HtmlViewGui& gui) { return gui.urlMode; }
    static void followLink(const HtmlViewGui& gui, const String& address) {
        if (gui.linkCallback) gui.linkCallback(gui.linkData, address);
    }
};
inline Gadget* findGadget(const SubDialog& dialog, Int32 id) { // null: it has none of that id
    Layout* layout = DialogAccess::state(dialog).layout.get();
    return layout ? layout->find(id) : nullptr;
}

struct AreaAccess {
    using State = GeUserArea::State;
    static State& state(const GeUserArea& area) { return *area.state; }
};

// ---- layout.cpp

// Natural size of everything, then places within `window`. Areas hear of their new size. An open window keeps the size
// that was asked for. `unfolded` shows all that scrolling would reach.
void layOut(Window& window, Bool unfolded = false);
void scrollTo(Gadget& gadget);       // so that the user sees it
constexpr Int32 kMenuBarHeight = 22; // above the window's own area
constexpr Int32 kScrollBar = 10;
void forEachGadget(Gadget& root, const std::function<void(Gadget&)>& visit); // custom GUIs included

// ---- userArea.cpp

void attachArea(GeUserArea& area, Gadget& gadget);
void sizeArea(GeUserArea& area, Int32 width, Int32 height); // and draws it when the size is new
void drawArea(GeUserArea& area, Int32 reason = 0);
Rect areaPlace(const GeUserArea& area); // on the screen

// ---- actions.cpp: what the user does reaches the dialog

// The gadget already holds its new value. True: the dialog is still there.
Bool sendAction(Gadget& gadget, const GeData& value, Bool inDrag = false, const BaseContainer* more = nullptr);
Bool sendAction(SubDialog& dialog, const BaseContainer& message);

// ---- window.cpp

Window* windowOf(const SubDialog& dialog);                    // null while it is closed
void resizeWindow(Window& window, Int32 width, Int32 height); // as the user does, also below its natural size
void giveFocus(Window& window, Gadget* gadget);               // null: the window loses the keyboard

// Entries of a drag message, for GetDragObject.
constexpr Int32 kDraggedType = fourCC("dtyp"), kDraggedObject = fourCC("dobj");
