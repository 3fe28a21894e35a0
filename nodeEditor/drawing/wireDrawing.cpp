#include "nodeEditor/canvas/guiBox.h"

#include <algorithm>
#include <cmath>

WireCurve::WireCurve(const BLPoint& start, const BLPoint& end) {
    const Float bend = 0.33 * std::hypot(end.x - start.x, end.y - start.y);
    points[0] = start;
    points[1] = {start.x + bend, start.y};
    points[2] = {end.x - bend, end.y};
    points[3] = end;
}

BLPoint WireCurve::at(Float t) const {
    const Float s = 1 - t, a = s * s * s, b = 3 * t * s * s, c = 3 * t * t * s, d = t * t * t;
    return {a * points[0].x + b * points[1].x + c * points[2].x + d * points[3].x,
            a * points[0].y + b * points[1].y + c * points[2].y + d * points[3].y};
}

Float WireCurve::distance(const BLPoint& point, Float limit) const {
    constexpr Int32 kParts = 24;
    const auto [left, right] = std::minmax({points[0].x, points[1].x, points[2].x, points[3].x});
    const auto [top, bottom] = std::minmax({points[0].y, points[3].y});
    if (point.x < left - limit || point.x > right + limit || point.y < top - limit || point.y > bottom + limit)
        return -1;
    Float nearest = limit;
    BLPoint from = points[0];
    for (Int32 i = 1; i <= kParts; ++i) {
        const BLPoint to = at(Float(i) / kParts);
        const Float dx = to.x - from.x, dy = to.y - from.y, length = dx * dx + dy * dy;
        const Float along =
            length > 0 ? std::clamp(((point.x - from.x) * dx + (point.y - from.y) * dy) / length, 0.0, 1.0) : 0;
        nearest = std::min(nearest, std::hypot(from.x + along * dx - point.x, from.y + along * dy - point.y));
        from = to;
    }
    return nearest < limit ? nearest : -1;
}
