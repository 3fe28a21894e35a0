// The image of the live viewer, and all that is drawn over it. Places are in points of the host; an image pixel is
// `GetPixelRatio` times smaller.
#pragma once

#include "blend2d/blend2d.h"
#include "core/engine/renderStats.h"
#include "core/nodes/linkTo.h"
#include "viewer/infoBar.h"

#include <atomic>
#include <functional>
#include <mutex>

class RenderBuffer;
struct RegionRecord;

class RenderView : public GeUserArea {
public:
    AutoFree<BaseBitmap> displayBitmap{BaseBitmap::Alloc()};
    BLPoint pan{};        // 0: centred
    Bool windowed = true; // shows the frame of the host's camera
    InfoBar infoBar;

    // What a send says of itself, from the thread that it runs on. While it is busy the view is drawn at once.
    class SendProgress {
    public:
        void setStatus(const String& text);
        void setExport(const String& text, Bool busy);
        String getLine() const;
        Bool isBusy() const { return exportBusy; }

    private:
        mutable std::mutex lock;
        String exportText, statusText;
        std::atomic<Bool> exportBusy = false;
    } progress;

    Bool Init() override;
    Bool GetMinSize(Int32& width, Int32& height) override;
    void Sized(Int32 width, Int32 height) override;
    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) override;
    Bool InputEvent(const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;

    BLPoint viewToImage(Float x, Float y) const;
    BLPoint viewToPicked(Float x, Float y) const; // the same, but outside of the image below the info bar
    BLPoint viewToEditor(Float x, Float y) const; // the same place in the host's view, 0, 0 without one
    void centerCompare();                         // the line between the two images
    void resetPan();
    static Float getZoom(); // as the document has it that the image shows
    static void storeZoom(Float zoom);
    void zoomTo(Float zoom); // about the middle

    void dropFile(Int32 dragType, const Filename& file, Int32 x, Int32 y);

private:
    // Where the image lies, and the part of it that the view shows.
    struct Placement {
        Int32 originX = 0, originY = 0;               // unzoomed
        Int32 left = 0, top = 0;                      // zoomed
        Int32 fromX = 0, fromY = 0, toX = 0, toY = 0; // pixels
    };
    struct StoredPlace { // of the stored image on the present one, in its pixels
        Float scale = 1, top = 0;
        BLPoint toStored(const BLPoint& pixel) const { return {pixel.x / scale, (pixel.y - top) / scale}; }
    };
    struct Frame { // of the host's camera, within the window
        Int32 barHeight = 0;
        Float tint = 0; // how much darker the rest is
        Bool hasLines = false;
    };
    static Bool showsImage(); // else the host's view does
    Placement placeImage() const;
    Frame findFrame(Int32 top, Int32 bottom);

    Placement drawImage();
    void drawFrameLines(const Placement& place);
    BaseBitmap* loadCompareImage(const RenderBuffer& buffer); // null: there is none
    StoredPlace placeStored() const;
    void drawCompare(const Placement& place);
    void drawPixelReadout(const Placement& place);
    void drawStatus();
    void drawLabels();
    static constexpr Vector kFact{0.5, 0.85, 0.65};
    void write(const String& text, Int32 x, Int32 y, const Vector& color = kFact); // on any picture
    void writeCentred(const String& text, const Vector& color);
    void drawPan();
    void drawRegions(const Placement& place);
    void drawRegion(const RegionRecord& region, const Vector& color, const String& label, Int32 x0, Int32 y0);

    // ---- Input. Points of the view, unless they say otherwise
    struct Click;
    BLPoint toLocal(const BaseContainer& message) const;
    // Calls for each place of the mouse until the button is released.
    void followDrag(const BaseContainer& press, const std::function<void(const BLPoint&)>& follow);
    Bool takeInput(const BaseContainer& message);
    Bool changeView(const BaseContainer& message);
    Bool pressKey(Int32 key, const BLPoint& at);
    Bool turnWheel(Int32 steps, Int32 qualifiers, const BLPoint& at);
    void zoomAt(const BLPoint& at, Float zoom);
    Bool pressLeft(const Click& click);
    Bool pressMiddle(const Click& click);
    Bool pressRight(const Click& click);
    void dragImage(const BaseContainer& press, const BLPoint& from);
    Bool dragCamera(const Click& click);
    Bool dragObject(const Click& click);
    Bool pickMaterialAt(const BLPoint& imagePoint, Bool remember = false);
    Bool pickFocusAt(const BLPoint& imagePoint);
    void pasteMaterial(const Click& click);
    void toggleReadout(const BLPoint& at);
    void contextMenu(const Click& click);
    void showPassMenu();

    Bool dragRegions(const BaseContainer& press);
    void updateRegions(const MouseState& mouse);

    Bool isOnSplit(const BLPoint& imagePoint) const;
    void dragSplit(const BaseContainer& press);

    void createHdrEnvironment(const Filename& file);
    void dropImage(const Filename& file, const BLPoint& imagePoint, const BLPoint& editorPoint);

    RenderStats stats;
    BLPoint compareSplit{}; // image pixels
    AutoFree<BaseBitmap> compareBitmap{BaseBitmap::Alloc()};
    struct StoredLook { // what compareBitmap shows, and how
        Int32 buffer = 0, passId = 0;
        Bool asAlpha = false, isCheckered = false;
        bool operator==(const StoredLook&) const = default;
    } compareLoaded;
    Bool compareHorizontal = false; // the stored image lies below the line, else right of it
    Bool splitHovered = false;
    Bool readoutShown = false;
    BLPoint hovered{};
    LinkTo<BaseMaterial> copiedMaterial;
    Frame frame;
};

// The image texture that a link holds shows the file; another node in the link makes room.
void setImageTexture(BaseList2D* owner, Int32 link, const Filename& file);
// An object that shows the package.
void createPackageLoader(const Filename& file, BaseDocument* document = GetActiveDocument());
