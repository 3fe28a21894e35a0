/*
 * Turns the points of a spline into a line of straight pieces, kept as the object in the spline's
 * cache. HandleMessage cuts the points into segments, and trace appends the samples of each to one
 * common array, using the interpolation and step count from the container. The cached line is
 * replaced only when points or segments have changed. GetLineObject sends an update message first
 * if the cache is missing or the data is dirty; the line it returns stays in the spline's cache.
 */
#include "c4d/object.h"
#include "platform/host/nodes/nodeAccess.h"

namespace {

constexpr Int32 kDefaultSteps = 8; // intermediate points between two points of a curve

// Through p1 at 0 and p2 at 1.
Vector catmullRom(const Vector& p0, const Vector& p1, const Vector& p2, const Vector& p3, Float t) {
    // The slope at p1 is (p2 - p0) / 2 and at p2 it is (p3 - p1) / 2, so neighbouring pieces join
    // without a corner.
    return 0.5 * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * (t * t) +
                  (3 * p1 - p0 - 3 * p2 + p3) * (t * t * t));
}

// Near the points, without corners.
Vector uniformBSpline(const Vector& p0, const Vector& p1, const Vector& p2, const Vector& p3, Float t) {
    // The four weights add up to 6, hence the division. At t = 0 they are 1, 4, 1, 0, so the
    // values 0, 6, 0 give 4: the curve stays short of the point.
    const Float s = 1 - t, t2 = t * t, t3 = t2 * t;
    return (p0 * (s * s * s) + p1 * (3 * t3 - 6 * t2 + 4) + p2 * (-3 * t3 + 3 * t2 + 3 * t + 1) + p3 * t3) / 6;
}

// Appends what one segment looks like.
Segment trace(const Vector* points, const Segment& segment, Int32 interpolation, Int32 steps,
              std::vector<Vector>& line) {
    const Int32 count = segment.count;
    // Neighbours beyond the ends wrap around in a closed segment (-1 becomes count - 1) and repeat
    // the end point in an open one.
    const auto at = [&](Int32 i) { return points[segment.closed ? (i + count) % count : std::clamp(i, 0, count - 1)]; };
    const Bool straight = interpolation == SplineObject::linear || interpolation == SplineObject::bezier || count < 3;
    const std::size_t before = line.size();
    for (Int32 i = 0; i < count; ++i) {
        // No piece follows the last point of an open segment. With 8 steps, 4 curved points give 3
        // * 9 + 1 = 28 samples when open and 4 * 9 = 36 when closed.
        const Bool lastPoint = i + 1 == count && !segment.closed;
        for (Int32 step = 0; step <= (straight || lastPoint ? 0 : steps); ++step) {
            // t stops short of 1, at 8/9 for 8 steps, because the next point supplies that sample
            // as its own t = 0.
            const Float t = Float(step) / (steps + 1);
            line.push_back(straight ? at(i)
                           : interpolation == SplineObject::bSpline
                               ? uniformBSpline(at(i - 1), at(i), at(i + 1), at(i + 2), t)
                               : catmullRom(at(i - 1), at(i), at(i + 1), at(i + 2), t));
        }
    }
    return {Int32(line.size() - before), segment.closed};
}

} // namespace

SplineObject* SplineObject::Alloc(Int32 points, Int32 interpolation) {
    auto* object = static_cast<SplineObject*>(BaseList2D::Alloc(objectType::spline));
    if (!object) return nullptr;
    object->GetDataInstance()->SetInt32(splineParam::interpolation, interpolation);
    if (!object->ResizeObject(points, 0)) Free(object);
    return object;
}

Bool SplineObject::HandleMessage(Int32 type, void* data) {
    if (!LineObject::HandleMessage(type, data)) return false;
    const BaseContainer& settings = *GetDataInstance();
    NodeList& cache = NodeAccess::cacheList(this);
    if (!settings.GetBool(objectParam::enabled, true)) {
        cache.Clear();
        return true;
    }
    std::vector<Segment> segments = *segments_;
    // Without stored segments the whole point list counts as one; only then does the closed
    // setting of the container matter.
    if (segments.empty()) segments = {{GetPointCount(), settings.GetBool(splineParam::closed)}};

    std::vector<Vector> points;
    Int32 first = 0;
    for (Segment& segment : segments) {
        // A segment that does not fit is emptied without advancing first. With 10 points and
        // counts 4, 8, 6, the 8 is dropped and the 6 starts at point 4.
        if (segment.count <= 0 || segment.count > GetPointCount() - first) {
            segment = {};
            continue;
        }
        // Kept because trace returns the number of samples, while first has to advance by the
        // number of control points.
        const Int32 count = segment.count;
        segment = trace(GetPoints() + first, segment, settings.GetInt32(splineParam::interpolation),
                        std::max(0, settings.GetInt32(splineParam::points, kDefaultSteps)), points);
        first += count;
    }
    std::erase(segments, Segment());

    auto* line = static_cast<LineObject*>(GetCache());
    // An unchanged result leaves the cached object in place, so pointers to it stay good.
    if (line && NodeAccess::points(line) == points && NodeAccess::segments(line) == segments) return true;
    cache.Clear();
    if (points.empty() || !(line = LineObject::Alloc())) return true;
    NodeAccess::points(line) = std::move(points);
    NodeAccess::segments(line) = std::move(segments);
    line->SetName(GetName());
    cache.Insert(line, nullptr);
    return true;
}

LineObject* SplineObject::GetLineObject(BaseDocument*, Float) {
    // The result is still null after the update if the spline is disabled or has no points.
    if (!GetCache() || IsDirty(dirty::dirtyData)) Message(nodeMessage::MSG_UPDATE);
    return static_cast<LineObject*>(GetCache());
}
