#include "path.h"

void Outline::quadTo(double x1, double y1, double x2, double y2) {
    const BLPoint from = points.empty() ? BLPoint{x1, y1} : points.back();
    const auto third = [&](const BLPoint& end) {
        return BLPoint{end.x + (x1 - end.x) * 2 / 3, end.y + (y1 - end.y) * 2 / 3};
    };
    cubicTo(third(from), third({x2, y2}), {x2, y2});
}

void Outline::trace(cairo_t* cr, BLPoint origin, double scale, double scaleY) const {
    const BLPoint* next = points.data();
    const auto x = [&](int i) { return origin.x + next[i].x * scale; };
    const auto y = [&](int i) { return origin.y + next[i].y * scaleY; };
    for (const Step step : steps) {
        switch (step) {
        case Step::Move:
            cairo_move_to(cr, x(0), y(0));
            break;
        case Step::Line:
            cairo_line_to(cr, x(0), y(0));
            break;
        case Step::Cubic:
            cairo_curve_to(cr, x(0), y(0), x(1), y(1), x(2), y(2));
            break;
        case Step::Close:
            cairo_close_path(cr);
            continue;
        }
        next += step == Step::Cubic ? 3 : 1;
    }
}

BLPath::BLPath() : impl(std::make_unique<Impl>()) {}
BLPath::BLPath(const BLPath& other) : impl(std::make_unique<Impl>(*other.impl)) {}
BLPath::BLPath(BLPath&& other) noexcept : BLPath() {
    impl.swap(other.impl);
}
BLPath& BLPath::operator=(const BLPath& other) {
    *impl = *other.impl;
    return *this;
}
BLPath& BLPath::operator=(BLPath&& other) noexcept {
    impl.swap(other.impl);
    return *this;
}
BLPath::~BLPath() = default;

BLResult BLPath::move_to(double x, double y) {
    impl->outline.moveTo(x, y);
    return BL_SUCCESS;
}
BLResult BLPath::line_to(double x, double y) {
    if (is_empty()) return BL_ERROR_INVALID_STATE;
    impl->outline.lineTo(x, y);
    return BL_SUCCESS;
}
BLResult BLPath::quad_to(double x1, double y1, double x2, double y2) {
    if (is_empty()) return BL_ERROR_INVALID_STATE;
    impl->outline.quadTo(x1, y1, x2, y2);
    return BL_SUCCESS;
}
BLResult BLPath::cubic_to(double x1, double y1, double x2, double y2, double x3, double y3) {
    if (is_empty()) return BL_ERROR_INVALID_STATE;
    impl->outline.cubicTo({x1, y1}, {x2, y2}, {x3, y3});
    return BL_SUCCESS;
}
BLResult BLPath::close() {
    if (is_empty()) return BL_ERROR_INVALID_STATE;
    impl->outline.close();
    return BL_SUCCESS;
}
BLResult BLPath::clear() {
    impl->outline = {};
    return BL_SUCCESS;
}
bool BLPath::is_empty() const {
    return impl->outline.steps.empty();
}
