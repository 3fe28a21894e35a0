#include "viewer/viewedCamera.h"

#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/nodes/parameter.h"
#include "core/objects/camera.h"
#include "core/updates.h"
#include "settings/settings.h"
#include "viewer/previewMode.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using Lumora::Pin;

namespace {

Vector fromEngine(const Lumora::Float3& value) { // its axes are right-handed
    return {value.x, value.y, -value.z};
}

// As seen against the axis, to the left for positive angles.
Matrix turnAbout(const Vector& axis, Float angle) {
    return RotAxisToMatrix(axis, -angle);
}

Float lastDepth = 0; // of a centre

} // namespace

ViewedCamera::ViewedCamera(const Lumora::ApiRenderEngine::PickIntersection* hit) {
    const Lumora::ApiNode* preview = materialPreview->isOn ? getPreviewRenderTarget() : nullptr;
    previewed = preview != nullptr;
    const Lumora::ApiNode* target = previewed ? preview : engineContent->renderTarget;
    node = target ? target->connectedNode(Pin::camera, true) : nullptr;
    if (!node) return;
    if (previewed) {
        readPreviewCamera();
    } else {
        camera = getRenderCamera(getRenderedDocument());
        if (!camera) return;
        unit = sceneScale;
        matrix = camera->GetMg();
        matrix.Normalize();
        centre = matrix.off + matrix.v3 * (lastDepth > 0 ? lastDepth : std::max(matrix.off.GetLength(), 1.0));
    }
    if (hit && hit->node) centre = fromEngine(hit->position) / unit;
    if (!previewed && getDepth() > 0) lastDepth = getDepth();
}

ViewedCamera::~ViewedCamera() {
    if (!moved) return;
    if (step) autoTake(camera->GetDocument(), camera, undo::UNDOTYPE_CHANGE);
    step.reset();
    EventAdd();
}

void ViewedCamera::readPreviewCamera() {
    matrix.off = fromEngine(node->getPinFloat3(Pin::position));
    centre = fromEngine(node->getPinFloat3(Pin::target));
    matrix.v3 = (centre - matrix.off).GetNormalized();
    matrix.v1 = Cross(fromEngine(node->getPinFloat3(Pin::upVector)), matrix.v3).GetNormalized();
    matrix.v2 = Cross(matrix.v3, matrix.v1);
}

// The camera of a view belongs to no document, and its moves are no edits of one.
void ViewedCamera::openStep() {
    BaseDocument* document = camera->GetDocument();
    if (std::exchange(moved, true) || !document) return;
    step.emplace(document);
    document->AddUndo(undo::UNDOTYPE_CHANGE, camera);
}

void ViewedCamera::write(const char* reason) {
    if (previewed) {
        setPin(*node, Pin::position, toEngineAxes(matrix.off));
        setPin(*node, Pin::target, toEngineAxes(matrix.off + matrix.v3 * std::max(getDepth(), 1e-3)));
        setPin(*node, Pin::upVector, toEngineAxes(matrix.v2));
    } else {
        openStep();
        const Vector size = camera->GetMg().GetScale();
        Matrix sized = matrix;
        sized.Scale(size);
        camera->SetMg(sized);
        updateCamera(*liveSettings, false);
    }
    requestApiUpdate(reason);
}

// ---- Moves

void ViewedCamera::orbit(Float x, Float y) {
    constexpr Float kHalfTurn = std::numbers::pi, kSteepest = 0.9995;
    const Bool upsideDown = matrix.v2.y < 0;
    const Vector up(0, upsideDown ? -1 : 1, 0);
    Matrix turn = turnAbout(matrix.v1, y * kHalfTurn);
    // Over the poles left and right would change places.
    const Vector view = turn.TransformVector(matrix.v3), top = turn.TransformVector(matrix.v2);
    if (std::abs(view.y) > kSteepest || (top.y < 0) != upsideDown) turn = {};
    turn = turnAbout(up, x * kHalfTurn) * turn;
    matrix = {centre + turn.TransformVector(matrix.off - centre), turn.TransformVector(matrix.v1),
              turn.TransformVector(matrix.v2), turn.TransformVector(matrix.v3)};
    write("rotate");
}

// In a view all around each place has its own right and up.
Matrix ViewedCamera::getAxesAtCentre() const {
    if (node->type() != Lumora::NodeType::panoramicCamera) return matrix;
    const Vector way = (centre - matrix.off).GetNormalized(), side = Cross(matrix.v2, way).GetNormalized();
    return {matrix.off, side, Cross(way, side), way};
}

Float ViewedCamera::getWidthAtCentre() const {
    constexpr Float kDegree = std::numbers::pi / 180, kFieldOfScripts = 60;
    const Float field = node->hasPin(Pin::fieldOfView) ? node->getPinFloat(Pin::fieldOfView) : kFieldOfScripts;
    if (node->getPinBool(Pin::orthographic)) return field / unit;
    if (node->type() == Lumora::NodeType::panoramicCamera)
        return (centre - matrix.off).GetLength() * node->getPinFloat(Pin::horizontalFieldOfView) * kDegree;
    return 2 * std::max(getDepth(), 0.0) * std::tan(field * kDegree / 2);
}

void ViewedCamera::pan(Float x, Float y) {
    const Matrix axes = getAxesAtCentre();
    const Vector by = (axes.v2 * y - axes.v1 * x) * getWidthAtCentre();
    matrix.off += by;
    centre += by;
    write("renderArea");
}

void ViewedCamera::dolly(Float amount) {
    const Float nearer = std::exp(-amount);
    const Vector by = matrix.v3 * (getDepth() * (1 - nearer));
    if (!previewed && node->getPinBool(Pin::orthographic)) { // distance changes nothing there
        openStep();
        setPrmFloat(camera, cameraParam::zoom, getPrmFloat(camera, cameraParam::zoom, 1) / nearer);
    } else {
        matrix.off += by;
    }
    write("renderArea");
}
