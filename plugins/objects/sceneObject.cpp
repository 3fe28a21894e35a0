/*
 * Passes messages and pressed buttons on to the picture buttons, and turns the box size parameter
 * into handles and an outline. GetHandle puts each handle half an edge from the origin, SetHandle
 * turns a dragged point back into the edge, and drawHandles paints what GetHandle reports.
 * GetContour builds the same box as a spline from the object's own spline parameters.
 */
#include "plugins/objects/sceneObject.h"

#include "core/nodes/description.h"
#include "core/nodes/parameter.h"

#include <algorithm>

// ---- Parameters

Bool SceneObject::Message(BaseList2D* node, Int32 type, void* data) {
    if (!node) return false;
    pictures.answerMessage(type, data);
    if (type != nodeMessage::MSG_DESCRIPTION_COMMAND || !data) return true;
    return press(*static_cast<BaseObject*>(node), getDescCommandId(data));
}

Bool SceneObject::GetDEnabling(BaseList2D* node, const DescID& id, const GeData&, Int32, const BaseContainer*) {
    enum { natural = 1, uniform, adaptive, subdivided }; // interpolations
    if (!node || !node->GetDataInstance()) return false;
    // Without a stored interpolation this is 0, which disables all three parameters. Subdivided
    // enables both the angle and the greatest length.
    const Int32 chosen = getPrmInt(node, splineParam::interpolation, 0);
    switch (id.GetId()) {
    case splineParam::points:
        return chosen == natural || chosen == uniform;
    case splineParam::angle:
        return chosen == adaptive || chosen == subdivided;
    case splineParam::maxLength:
        return chosen == subdivided;
    default:
        return true;
    }
}

Bool SceneObject::press(BaseObject& object, Int32 button) {
    pictures.press(object, button);
    return true;
}

// ---- Handles

Int32 SceneObject::GetHandleCount(BaseObject*) {
    return 3;
}

void SceneObject::GetHandle(BaseObject* object, Int32 index, HandleInfo& info) {
    enum { turnedToZ = 1, turnedToY = 2 }; // of the host's primitives
    const Vector half = getPrmVector(object, boxSize, {}) * 0.5;
    const Vector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    info.type = constraint::linear;
    // An index out of range leaves position and direction as the caller passed them.
    if (index < 0 || index >= 3) return;
    const Vector& axis = axes[index];
    // Turns position and direction alike: with turnedToZ the handle of the x edge, (1, 0, 0),
    // comes to lie on (0, 0, 1), yet still stands for size.x.
    const auto turned = [turn = getPrmInt(object, primitiveParam::axis, 0)](const Vector& v) {
        if (turn == turnedToZ) return Vector(-v.z, v.y, v.x);
        return turn == turnedToY ? Vector(v.x, -v.z, v.y) : v;
    };
    info.position = turned(axis * Dot(half, axis));
    info.direction = turned(axis);
}

// Measures along info.direction, which has to be the one from GetHandle, so the turn needs no
// second look here. The box is centred, hence the factor 2: a point 30 along the direction makes
// an edge of 60, and one behind the origin makes 0.
void SceneObject::SetHandle(BaseObject* object, Int32 index, const Vector& point, const HandleInfo& info) {
    constexpr Float kLongest = 1e20;
    BaseContainer* values = object->GetDataInstance();
    if (!values || index < 0 || index >= 3) return;
    Vector size = values->GetVector(boxSize);
    Float* const edges[] = {&size.x, &size.y, &size.z};
    *edges[index] = 2 * std::clamp(Dot(point, info.direction), 0.0, kLongest);
    values->SetVector(boxSize, size);
}

void SceneObject::drawHandles(BaseObject& object, BaseDraw& view) {
    const Int32 highlighted = object.GetHighlightHandle(&view);
    // Backwards, so that the first handle is drawn last and lies over the others.
    for (Int32 i = GetHandleCount(&object) - 1; i >= 0; --i) {
        HandleInfo handle;
        GetHandle(&object, i, handle);
        view.SetPen(view.GetViewColor(i == highlighted ? viewColor::highlightHandleColor : viewColor::handleColor));
        view.DrawHandle(handle.position, handleSize::big);
    }
    view.SetPen(view.GetViewColor(viewColor::handleColor));
}

// ---- The outline

// The lower and the upper side, and the four edges between them.
SplineObject* SceneObject::GetContour(BaseObject* object, BaseDocument*, Float, BaseThread*) {
    // Two rings of 4 points and four edges of 2 make 16 points in 6 segments.
    constexpr Int32 kPoints = 16, kSegments = 6;
    const BaseContainer* values = object ? object->GetDataInstance() : nullptr;
    AutoFree<SplineObject> spline(values ? SplineObject::Alloc(kPoints, SplineObject::linear) : nullptr);
    if (!spline || !spline->ResizeObject(kPoints, kSegments)) return nullptr;

    const Vector half = getPrmVector(object, boxSize, Vector(1)) * 0.5;
    const Vector corners[] = {{-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}};
    Vector* point = spline->GetPointsW();
    const auto add = [&](const Vector& corner, Float y) {
        *point++ = {corner.x * half.x, y * half.y, corner.z * half.z};
    };
    for (const Float y : {-1.0, 1.0})
        for (const Vector& corner : corners) add(corner, y);
    for (const Vector& corner : corners)
        for (const Float y : {-1.0, 1.0}) add(corner, y);
    // The segments take the points in the order in which they were added: both closed rings first,
    // then the open pairs.
    Segment* segments = spline->GetSegmentsW();
    for (Int32 i = 0; i < kSegments; ++i) segments[i] = i < 2 ? Segment{4, true} : Segment{2, false};

    BaseContainer& shape = *spline->GetDataInstance();
    shape.SetBool(splineParam::closed, true);
    // The object keeps these values under the spline's own ids, so they can be copied one to one.
    for (const Int32 id : {splineParam::interpolation, splineParam::points}) shape.SetInt32(id, values->GetInt32(id));
    for (const Int32 id : {splineParam::angle, splineParam::maxLength}) shape.SetFloat(id, values->GetFloat(id));
    spline->Message(nodeMessage::MSG_UPDATE);
    return spline.release();
}
