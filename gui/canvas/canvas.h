// What the module's own canvases share: the drawing context, the mouse, and the base of their widgets.
#pragma once

#include "blend2d/blend2d.h"
#include "c4d.h"

// A control on a canvas that its owner paints itself. The owner feeds it the mouse and frees it.
class GuiWidget {
public:
    enum Kind : Int32 { checkBox = 1, slider, dropDown, colorSwatch };

    explicit GuiWidget(Kind kind) : kind(kind) {}
    virtual ~GuiWidget() = default;
    virtual void SetState(Bool on) { active = on; } // an active widget draws its frame and receives keys

    void setRect(Float newX, Float newY, Float newLabelWidth, Float newWidth, Float newHeight);
    Bool hitTest(const BLPoint& point, Float margin) const; // the label on the left does not count

    Bool active = false;
    Bool hover = false; // the mouse is over it
    const Kind kind;
    Int32 parameterId = 0; // of the host parameter that it edits, 0: none
    Float x = 0, y = 0, w = 0, h = 0, labelWidth = 0;
    Float scale = 1; // of coordinates that are drawn through the host
    BaseList2D* object = nullptr;
};

// Colours of the widgets that hold text, 0 to 255.
struct WidgetColors {
    Vector background{111, 33, 11}, text{122, 122, 122}, hoverText{200, 144, 144}, activeText{240, 240, 200};

    static WidgetColors ofHost(); // as the windows around them
};

constexpr Float32 kRestingGrey = 0.55F; // of values that nobody edits: behind their names, but readable

// Draws with Blend2D, or into the host's user area while `area` is set. Texts are measured by Blend2D alone.
struct blHelper {
    Float scale = 1; // the owner's zoom
    GeUserArea* area = nullptr;
    BLContext context;
    BLFont font;
    BLFontFace face;
    BLGlyphBuffer glyphs;

    void setFillColor(const Vector& color);
    void setStrokeColor(const Vector& color);
    void setTextColor(const Vector& color, const GuiColor& background = hostColor::colorTransparent);
    void fillRect(Float x1, Float y1, Float x2, Float y2);
    void strokeRect(Int32 border, Float x1, Float y1, Float x2, Float y2); // an areaBorder of the host
    void drawTextSized(const String& text, Float x, Float y, Float size);
    Float32 textWidth(const String& text);
    String fitText(const String& text, Float width); // cut with dots when it is too long

    static BLResult loadImage(BLImage& image, const String& path);
    static void fromBitmap(const BaseBitmap& bitmap, BLImage& image); // opaque; an empty bitmap changes nothing
    static void toBitmap(const BLImage& image, BaseBitmap& bitmap);   // without alpha; the bitmap gets the size
};

// The mouse over a canvas. The owner turns each input message into local coordinates and sets `released` itself.
struct MouseState {
    struct Button {
        Bool pressed = false, dragging = false, released = false;
    };
    Int32 button = 0, previousButton = 0; // held: a mouseCode of the host
    BLPoint position{}, previous{}, last{};
    Button left, right, middle;
    Bool doubleClick = false;
    Int32 wheel = 0;
    BLPoint press{}, drag{}; // of the left button
    Float dragStart = 0;
    Float dragSpeed = 0; // the highest of this drag, downwards or upwards, a millisecond
    Bool control = false, alt = false, shift = false;
    Bool moved = false;

    void update(const BaseContainer& message, Float x, Float y);

private:
    void clearButtons();
    void followDrag();
};
