// How the canvas looks: grid, boxes, wires over them, and on top what a gesture is about to do.
#pragma once

#include "gui/canvas/canvas.h"

#include <vector>

class NodeGraphArea;
struct BoxConnection;
struct SnapGuide;

class CanvasPainter {
public:
    explicit CanvasPainter(NodeGraphArea& canvas) : canvas(canvas) {}

    blHelper context; // draws by the host itself while it has an area: the option "New style" is off
    void draw();

private:
    void startHostDrawing();
    void startImage();
    void finishImage();
    void drawCaption(const String& text, Float x, Float y, const Vector& color); // from its top
    void drawGrid();
    void drawBoxes();
    void drawOpenList(); // of choices, over all else
    void updateLinePositions(std::vector<BoxConnection>& list);
    void drawLines(std::vector<BoxConnection>& list);
    void drawWireCurve(const BLPoint& start, const BLPoint& end);
    void drawGesture();
    void drawGroupPorts();
    void drawSnapGuide(const SnapGuide& guide);

    NodeGraphArea& canvas;
    BLImage image;
    AutoFree<BaseBitmap> screen; // what the host shows
};
