// A box of the node editor, its pins and the wires between boxes. Places and sizes are in canvas units, whatever the
// zoom; where something lies on the screen follows from the view.
#pragma once

#include "catalogues/nodes/boxRows.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/linkTo.h"
#include "gui/canvas/canvas.h"

#include <memory>
#include <optional>
#include <vector>

constexpr Float kSmallestZoom = 0.1, kLargestZoom = 6;

// Which part of the canvas is seen: a point p is drawn at p * zoom + offset.
struct CanvasView {
    Float zoom = 1;
    BLPoint offset{};
    BLPoint size{}; // of the canvas, in pixels; when it changes, the middle stays

    BLPoint toScreen(const BLPoint& point) const { return {point.x * zoom + offset.x, point.y * zoom + offset.y}; }
    BLPoint toCanvas(const BLPoint& pixel) const { return {(pixel.x - offset.x) / zoom, (pixel.y - offset.y) / zoom}; }
    Bool showsDetails() const { return zoom >= 0.8; } // controls, squares and toggles: drawn, and answering the mouse
};

// How near the pointer must be, for a press as for what lights up before it.
namespace reach {
constexpr Float kBox = 4, kPin = 6.8;        // canvas units
constexpr Float kWire = 10, kWireOfBox = 16; // pixels; from a box that is dragged
} // namespace reach

struct SliderRange { // the value's, and what the slider shows of it
    Float minimum = -1e24, maximum = 1e24, step = 0.001, from = 0, to = 1;
};

struct BoxChoice {
    Int32 id = 0;
    String label;
};

// A control belongs to its row; a copied row starts without one.
struct RowWidget : std::unique_ptr<GuiWidget> {
    using std::unique_ptr<GuiWidget>::unique_ptr;
    using std::unique_ptr<GuiWidget>::operator=;
    RowWidget() = default;
    RowWidget(const RowWidget&) : unique_ptr() {}
    RowWidget(RowWidget&&) noexcept = default;
    RowWidget& operator=(const RowWidget&) { return reset(), *this; }
    RowWidget& operator=(RowWidget&&) noexcept = default;
};

// An output, or a row: an input, a control alone, or the header of a section.
struct BoxPin {
    enum Kind : Int32 { input = 1, output, control, section = 6 };
    using Control = nodes::BoxRow::Control;

    String label;
    Kind kind = input;
    Int32 linkParamId = -1;               // the link that a wire into the row fills; -1: none, 0 is a parameter too
    Int32 valueParamId = -1;              // what the row's control edits
    Int32 enableParamId = -1;             // the row exists only while this parameter is on
    UInt32 typeMask = kTextureCategories; // categories of the boxes that may feed it
    Control controlKind = Control::none;  // as wanted; the parameter's type decides
    const nodes::Row* tableRow = nullptr; // says for which kinds of the node the row exists; none: for all
    Int32 enginePinId = 0;                // gives the slider its range
    std::optional<SliderRange> range;     // of its own: a script says it
    std::vector<BoxChoice> choices;
    Int32 sectionIndex = -1; // the row that folds this one

    Bool available = true;  // for the node's present kind
    Bool shown = true;      // the user's choice
    Bool collapsed = true;  // a section
    Int32 sourceBoxId = -1; // of the wire into it; of a group's output: the member behind it
    Int32 memberBoxId = -1; // of a group's input: the member that has it
    String groupName;       // of an input that the closed group shows; empty: it does not
    Bool hover = false;

    BLPoint relPos{}; // as a share of the box's width and height
    RowWidget widget;

    BoxPin() = default;
    BoxPin(const String& label, Kind kind) : label(label), kind(kind) {}
    Bool isConnected() const { return sourceBoxId != -1; }
    Bool accepts(UInt32 category) const; // of a wire's source
    void addChoice(const String& text, Int32 id) { choices.push_back({id, text}); }
};

// The look of a comment frame. Colours from 0 to 1.
struct CommentBoxData {
    String title, text;
    Int32 titleSize = 18, textSize = 12;
    Vector titleColor, textColor, frameColor, fillColor;
    Bool showFrame = false;
    Int32 frameWidth = 1, frameStyle = 1;
    Float cornerRadius = 8, fillOpacity = 0;
};

class GuiBox {
public:
    enum Kind : Int32 { node = 1, commentFrame };
    enum Mode : Int32 { full, smallPreview, titleOnly };
    enum class Height { keep, fromRows, followRows }; // followRows: grows by the rows that appeared
    enum Drag : Int32 { resting = 0, moving = 2, resizing = 4 };
    enum Edge : Int32 { right = 1, left = 2, bottom = 4, top = 8 };
    enum Hit : Int32 { miss = 0, body = 512, edge = 1024 }; // an edge comes with its bits of `Edge`
    static constexpr Float kTitleHeight = 18, kMinimumWidth = 50, kFontSize = 12;
    static constexpr Float kHostFontSize = 11; // in the host's own style
    static constexpr Int32 kGrid = 10;         // that boxes snap to

    GuiBox(Int32 hostPluginId, Int32 boxId, UInt32 category, const BLRect& place);
    GuiBox(const GuiBox&) = delete;
    GuiBox& operator=(const GuiBox&) = delete;

    // ---- What it stands for
    const Int32 hostPluginId;
    const Int32 boxId; // of its canvas, from 100; each is given once, and none is stored
    Int32 number = 0;  // by which older versions know it; stored, and once on each canvas
    BaseLink group;    // the node of the group that holds it
    String outputName; // that the group gives its output; empty: none
    Int32 groupId = 0; // the box of that group, as the canvas found it; 0: it does not show the group, or there is none
    UInt32 category;   // `NodeCategory`
    Kind boxKind;
    Bool ownsShaders = false;  // a material, tag, object or video post; else a shader
    Bool hasEngineNode = true; // as the last look at the materials found
    Lumora::NodeType engineType = {};
    String title;
    std::unique_ptr<CommentBoxData> comment; // of frames

    BaseList2D* getObject() const { return link; } // none: it has gone
    void setObject(BaseList2D* object);            // also reads its values; host/boxValues.cpp
    BaseMaterial* getMaterial() const;
    void showHelp() const; // the page of its kind of node
    Bool isGroup() const { return hostPluginId == pluginId::NodeGraphTexture; }

    // ---- Place, rows and state
    Float x, y, w, h;
    const Float startWidth; // other than this: its names or the user wanted it
    Float previewSize = 32; // edge of the picture
    Float previewX = 0;
    Float fullWidth = 0, fullHeight = 0, fullPreview = 0; // while it is minimised
    std::vector<BoxPin> outputs, rows;
    Bool visible = true; // in the group that the canvas shows
    Bool selected = false, showControls, previewShown = false, nodeDisabled = false;
    Bool hovered = false;
    Bool headerButtons = false;           // the toggles in its title are there: it was clicked last
    BLPoint origin{};                     // of its owner's layout on this canvas
    Bool noStoredLayout = true;           // the canvas finds a place for it
    Bool isOldLayout = false;             // of a time when boxes did not make room for their names
    Int64 passStamp = 0;                  // the walk over the graph that reached it last
    Int32 lastDirty = -1;                 // of the node, as read last
    Int32 shaderKind = -1, bakeSize = -1; // how a host shader is translated, for the title

    BLImage previewImage;     // empty: not rendered yet
    Bool previewDirty = true; // it was laid out anew

    // ---- Layout: canvas/guiBox.cpp
    void updateLayout(Height height);
    Bool hasPreview() const { return previewLaidOut; } // there is room for one
    Float getRowHeight() const { return rowStep * h; }
    Int32 countVisibleRows() const;
    Bool isVisible(const BoxPin& row) const; // unfolded, available, and wanted
    Mode getMode() const { return mode; }
    void setMode(Mode newMode);
    void restoreMode(); // as before the last change
    void setPosition(Float newX, Float newY) { x = newX, y = newY; }
    void setSize(Float newW, Float newH); // or a little more: its rows keep their room
    void snapToGrid(Int32 step);
    void setRowsShown(Bool on);
    void toggleControls();
    BLRect getRect() const { return {x, y, w, h}; }
    BLPoint pinPosition(Int32 index, Bool fromOutputs) const;
    BLPoint pinPosition(const BoxPin& pin) const { return {x + w * pin.relPos.x, y + h * pin.relPos.y}; }

    // ---- What lies at a place of the canvas
    Int32 hitTest(Float px, Float py, Float margin = reach::kBox) const;
    BoxPin* pinAt(Float px, Float py);    // an output, or the input of a visible row
    BoxPin* headerAt(Float px, Float py); // of a section, along its whole row
    Bool overResizeHandle(Float px, Float py, const CanvasView& view) const;
    Bool overModeButton(Float px, Float py, const CanvasView& view) const;
    enum Toggle : Int32 { noToggle, controlsToggle, enableToggle };
    Toggle toggleAt(Float px, Float py, const CanvasView& view) const;
    String headerToggleTip(Toggle toggle) const;
    BLRect getResizeHandle() const;
    BLRect getModeButton() const;
    BLRect getToggle(Toggle toggle) const;
    BLRect getPreview() const;
    Bool holds(const GuiBox& other) const; // a frame: the whole of it, which moves along

    // ---- Pins and selection
    BoxPin* rowAt(Int32 index) {
        return index >= 0 && index < Int32(rows.size()) ? &rows[std::size_t(index)] : nullptr;
    }
    Int32 pinIndex(const BoxPin* pin, Bool& fromOutputs) const; // -1: not one of its own
    Int32 findRowFor(const GuiBox& source) const;               // that a new wire goes into by itself; -1: none
    Bool setHoverPin(const BoxPin* pin);                        // true: another one than before

    // ---- Controls: host/boxValues.cpp
    GuiWidget* widgetAt(Float px, Float py, const CanvasView& view);
    BoxPin* rowOfWidget(const GuiWidget* widget);
    GuiWidget* nextWidget(const GuiWidget* widget, Bool backwards);
    void setActiveWidget(const GuiWidget* widget);
    void createRowWidgets();         // those that are missing, with the ranges of the engine's pins
    void readRowValues();            // from the node
    Bool writeRowValue(BoxPin& row); // into the node, as part of the open undo step; false: nothing was changed
    void readShaderMode();
    void readCommentData();
    void rename(const String& name); // the node too

    // One step of the mouse or a key; true: it was used. The undo step lasts from the press to the release.
    Bool mouseInput(const MouseState& mouse, const CanvasView& view, Bool canStartDrag, Bool moveResize, Int32 grid);
    Bool keyInput(GuiWidget* widget, Int32 key, Bool control);
    Drag dragMode = resting;
    Int32 edgeFlags = 0; // that are dragged

    // ---- The layout kept with the node, so that it is saved with the document: host/boxStore.cpp
    // Only what has changed; undo brings it back. The view is that of the material, tag or object whose canvas it is.
    void writeLayout(const CanvasView& view, Bool ownsCanvas, Int32 groupNumber);
    Bool readLayout();                     // false: none is stored
    Bool readView(CanvasView& view) const; // false: none is stored

    // ---- Drawing: drawing/boxDrawing.cpp, drawing/boxPicture.cpp
    void drawBL(blHelper& canvas, const CanvasView& view, Bool solo);
    void show(blHelper& canvas, const CanvasView& view, Float ratio); // as drawn last, unless it looks different now
    void draw(GeUserArea& area, const CanvasView& view, Bool solo);   // in the host's style; drawing/hostBoxDrawing.cpp
    String getShownTitle() const; // with the way in which a selected host shader is translated
    void forgetPicture() { picture = {}; }
    Float
    measureNames(const BLFontFace& face) const; // the width at which no control cuts one, whatever the node's kind
    void fitNames(const BLFontFace& face);      // widens it as far

private:
    void applyMode();
    Bool offerToWidgets(const MouseState& mouse, const BLPoint& local);
    void dragTo(const BLPoint& point, Int32 grid);
    void drawComment(blHelper& canvas, const CanvasView& view);
    void drawComment(GeUserArea& area, const CanvasView& view) const;
    UInt64 getLook() const;
    BLImage picture; // empty: it is drawn anew
    UInt64 pictureLook = 0;

    LinkTo<BaseList2D> link;
    Mode mode = full, previousMode = full;
    Float rowStep = 0; // between two rows, as a share of the height
    Int32 laidOutRows = 0;
    Bool previewLaidOut = false;
    Bool widgetCaptured = false; // a control holds the mouse
    BLPoint press{};
    BLRect rectAtPress{}; // `press` is in canvas units too
};

// A wire from an output to a row.
struct BoxConnection {
    enum State : Int32 { plain = 2, replaced = 4, cut = 8, preview = 16 }; // as a gesture would leave it

    Int32 fromBoxId = -1, fromPin = 0, toBoxId = -1, toPin = -1;
    Int32 state = plain;
    BLPoint start{}, end{}; // on the screen, as drawn last
    Bool onScreen = true, hovered = false, midMark = false;

    friend Bool operator==(const BoxConnection& a, const BoxConnection& b) {
        return a.fromBoxId == b.fromBoxId && a.fromPin == b.fromPin && a.toBoxId == b.toBoxId && a.toPin == b.toPin;
    }
};

// The line of a wire between two points of the screen; it leaves an output to the right. drawing/wireDrawing.cpp
struct WireCurve {
    BLPoint points[4]; // of a cubic curve

    WireCurve(const BLPoint& start, const BLPoint& end);
    BLPoint at(Float t) const;
    Float distance(const BLPoint& point, Float limit) const; // -1: not below the limit
};
