// The image of the live viewer, and all that is drawn over it. Places are in points of the host; an image pixel is
// `GetPixelRatio` times smaller.
#pragma once

#include "core/engine/renderStats.h"
#include "gui/canvas/pushButton.h"

#include <atomic>
#include <mutex>

class RenderBuffer;
struct RegionRecord;

class RenderView : public GeUserArea {
public:
    AutoFree<BaseBitmap> displayBitmap{BaseBitmap::Alloc()};
    BLPoint pan;                   // 0: centred
    Bool windowed = true;          // shows the frame of the host's camera
    std::vector<cButton> passList; // a button for each render pass; its command is the pass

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
    BLPoint viewToEditor(Float x, Float y) const; // the same place in the host's view, 0, 0 without one
    void centerCompare();                         // the line between the two images

    Bool pickMaterialAt(const BLPoint& imagePoint);
    void dropFile(Int32 dragType, const Filename& file, Int32 x, Int32 y);

private:
    // Where the image lies, and the part of it that the view shows.
    struct Placement {
        Int32 originX = 0, originY = 0;               // unzoomed
        Int32 left = 0, top = 0;                      // zoomed
        Int32 fromX = 0, fromY = 0, toX = 0, toY = 0; // pixels
    };
    struct Frame { // of the host's camera, within the window
        Int32 barHeight = 0;
        Float tint = 0; // how much darker the rest is
        Bool hasLines = false;
    };
    Float getZoom() const;
    Placement placeImage() const;
    Frame findFrame(Int32 top, Int32 bottom);

    Placement drawImage();
    void drawFrameLines(const Placement& place);
    BaseBitmap* loadCompareImage(const RenderBuffer& buffer); // null: there is none
    void drawCompare(const Placement& place);
    void drawStatus();
    void drawLabels(Int32 x1, Int32 y1, Int32 x2, Int32 bottom);
    void drawMaterialLabel(const String& label, const BaseList2D* node, const Vector& color, Int32 margin);
    void drawPan();
    void drawRegions(const Placement& place);
    void drawRegion(const RegionRecord& region, const Vector& color, const String& label, Int32 x0, Int32 y0);

    Bool dragRegions(const BaseContainer& press, Int32 channel);
    Bool applyMouseToRegions(const MouseState& mouse);
    Bool updateRegionDrag(RegionRecord& region, const MouseState& mouse) const;

    void createHdrEnvironment(const Filename& file);
    void dropImage(const Filename& file, const BLPoint& imagePoint, const BLPoint& editorPoint);

    RenderStats stats;
    BLPoint compareSplit; // image pixels
    AutoFree<BaseBitmap> compareBitmap{BaseBitmap::Alloc()};
    std::pair<Int32, Int32> compareLoaded; // stored image and pass that it shows
    Frame frame;
};

// The image texture that a link holds shows the file; another node in the link makes room.
void setImageTexture(BaseList2D* owner, Int32 link, const Filename& file);
void createPackageLoader(const Filename& file); // an object that shows the package
