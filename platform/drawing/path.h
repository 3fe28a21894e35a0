// Inside of a path: points with the command that leads to them, in the coordinates of the caller.
#pragma once

#include "blend2d/blend2d.h"

#include <cairo.h>
#include <vector>

struct Outline {
    enum class Step : std::uint8_t { Move, Line, Cubic, Close };

    void moveTo(double x, double y) { add(Step::Move, {{x, y}}); }
    void lineTo(double x, double y) { add(points.empty() ? Step::Move : Step::Line, {{x, y}}); }
    void quadTo(double x1, double y1, double x2, double y2);
    void cubicTo(BLPoint a, BLPoint b, BLPoint to) { add(Step::Cubic, {a, b, to}); }
    void close() { steps.push_back(Step::Close); }
    // Adds the outline to the current path, moved and scaled.
    void trace(cairo_t* cr, BLPoint origin = {}, double scale = 1, double scaleY = 1) const;

    std::vector<Step> steps;
    std::vector<BLPoint> points;

private:
    void add(Step step, std::initializer_list<BLPoint> to) {
        steps.push_back(step);
        points.insert(points.end(), to);
    }
};

struct BLPath::Impl {
    Outline outline;
};
