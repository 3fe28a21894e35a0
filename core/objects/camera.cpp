#include "core/objects/camera.h"

#include "catalogues/nodes/tags.h"
#include "core/nodes/parameter.h"

namespace {

constexpr Float kDefaultFocus = 1000.0, kLeastFocus = 0.0001;

} // namespace

BaseObject* getRenderCamera(const BaseDocument* document) {
    if (!document) return nullptr;
    const BaseDraw* view = document->GetRenderBaseDraw();
    if (!view) GePrint(" could not obtain render base draw");
    BaseObject* camera = view ? view->GetSceneCamera(document) : nullptr;
    if (view && !camera) camera = view->GetEditorCamera();
    if (!camera) {
        GePrint(" could not obtain camera");
    } else if (camera->GetType() != objectType::camera) {
        GePrint("obtained camera object is no camera");
    }
    return camera;
}

Vector getCameraUpVector(const Matrix& matrix, Bool useCameraAxis) {
    const Float height = matrix.v2.y;
    if (useCameraAxis || std::abs(height) < 0.01) return matrix.v2.GetNormalized();

    // The world's up, projected onto the plane of the camera's y and z axes.
    const Matrix axes({}, matrix.v1, matrix.v2, matrix.v3);
    Vector up = axes.GetInverse() * Vector(0, height > 0 ? 1 : -1, 0);
    up.x = 0;
    return (axes * up).GetNormalized();
}

void calcCameraTarget(const BaseObject* camera, const BaseList2D* cameraData, Vector& position, Vector& target,
                      Vector& up, Float scale) {
    if (!camera) return;
    const Matrix matrix = camera->GetMg();
    Float distance = cameraData ? getPrmFloat(cameraData, nodes::cameraTagParam::focalDepth, 0.0) : 0.0;
    if (distance == 0.0) distance = getPrmFloat(camera, cameraParam::focusDistance, kDefaultFocus);
    if (!(distance > kLeastFocus)) distance = 1.0;

    position = matrix.off * scale;
    target = (matrix.off + matrix.v3 * distance) * scale;
    up = matrix.v2.GetNormalized();
}
