// A rectangle in a window that its owner paints and that gets mouse, wheel and key input.
#pragma once

#include <memory>

#include "c4d/ids.h"
#include "c4d/string.h"
#include "c4d/vector.h"

class BaseBitmap;
class BaseContainer;
class GeDialog;
class SubDialog;

// A colour of the host by its id, or a colour of one's own.
struct GuiColor {
    GuiColor(Int32 hostColor) : id(hostColor) {}
    GuiColor(const Vector& color) : id(0), rgb(color) {}
    Int32 id;
    Vector rgb;
};
Vector GetGuiColor(Int32 hostColor);

class GeUserArea {
public:
    GeUserArea();
    GeUserArea(const GeUserArea&) = delete;
    GeUserArea& operator=(const GeUserArea&) = delete;
    virtual ~GeUserArea(); // also while its window is open

    // ---- Called by the host

    virtual Bool Init();
    virtual Bool InitValues();
    virtual Bool GetMinSize(Int32& width, Int32& height);
    virtual void Sized(Int32 width, Int32 height);
    virtual void Draw(Int32 x1, Int32 y1, Int32 x2, Int32 y2);
    virtual void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message);
    virtual Bool InputEvent(const BaseContainer& message); // false leaves the event to the host
    virtual Bool CoreMessage(Int32 id, const BaseContainer& message);
    virtual void Timer(const BaseContainer& message);
    virtual Int32 Message(const BaseContainer& message, BaseContainer& result); // not 0: handled

    // ---- State

    void Redraw(Bool threaded = false); // has called DrawMsg when it returns
    Int32 GetWidth() const;
    Int32 GetHeight() const;
    Int32 GetId() const;
    GeDialog* GetDialog() const;
    Float GetPixelRatio() const;
    Bool HasFocus() const;
    void SetTimer(Int32 milliseconds); // 0: off
    void ReleaseView();
    void SendParentMessage(const BaseContainer& message); // an action of the area

    // ---- Input and places. Input positions are turned with Global2Local, pointer and drag positions with
    // ScreenToLocal.

    // The next state of a pressed button; false also ends a drag.
    Bool GetInputState(Int32 device, Int32 channel, BaseContainer& state);
    void Global2Local(Int32& x, Int32& y) const; // turns a position of an input message into one of the area
    void ScreenToLocal(Int32& x, Int32& y) const;
    void LocalToScreen(Int32& x, Int32& y) const;

    // ---- Drawing, within DrawMsg

    void OffScreenOn();
    void SetClip(Int32 x1, Int32 y1, Int32 x2, Int32 y2);
    void SetOpacity(Float opacity);
    void SetPen(const GuiColor& color);
    void FillRect(Int32 x1, Int32 y1, Int32 x2, Int32 y2);
    void DrawBorder(Int32 type, Int32 x1, Int32 y1, Int32 x2, Int32 y2);
    void DrawFrame(Int32 x1, Int32 y1, Int32 x2, Int32 y2, Float lineWidth = 1, Int32 style = lineStyle::lineSolid);
    void DrawLine(Float x1, Float y1, Float x2, Float y2, Float lineWidth = 1, Int32 style = lineStyle::lineSolid);
    void DrawCurve(const Vector points[4], Float lineWidth = 1); // a cubic curve from the first to the last point
    void SetTextColor(const GuiColor& text, const GuiColor& background = hostColor::colorTransparent);
    void DrawText(const String& text, Int32 x, Int32 y, Int32 flags = 0); // x, y: the top left corner
    void SetFont(Int32 font);                                             // an areaFont
    Int32 DrawGetTextWidth(const String& text) const;
    Int32 GetFontHeight() const;
    void DrawBitmap(BaseBitmap* bitmap, Int32 x, Int32 y, Int32 width, Int32 height, Int32 sourceX, Int32 sourceY,
                    Int32 sourceWidth, Int32 sourceHeight, Int32 mode);

private:
    friend struct AreaAccess;
    struct State;
    std::unique_ptr<State> state;
};

void GeShowMouse(Int32 pointer);
