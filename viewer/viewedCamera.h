// The camera that the live image is seen through, moved with the mouse: that of the document, or in the material
// preview the one that looks at the test object. The image follows each move; all of them make one undo step.
#pragma once

#include "core/nodes/undo.h"
#include "lumora.h"

#include <optional>

class ViewedCamera {
public:
    // What was under the mouse is the centre of all moves; without a hit it is as far away as the last one.
    explicit ViewedCamera(const Lumora::ApiRenderEngine::PickIntersection* hit);
    ~ViewedCamera();
    ViewedCamera(const ViewedCamera&) = delete;
    ViewedCamera& operator=(const ViewedCamera&) = delete;

    explicit operator bool() const { return node && (previewed || camera); }

    // By a part of the image's width, to the right and downwards; the scene follows the mouse.
    void orbit(Float x, Float y);
    void pan(Float x, Float y);
    void dolly(Float amount); // towards the centre; 1: to a third of the distance

    Matrix getAxesAtCentre() const; // its x and y are right and up in the image
    Float getWidthAtCentre() const; // what the image shows there, in units of the scene

private:
    void readPreviewCamera();
    void openStep();
    void write(const char* reason);
    Float getDepth() const { return Dot(centre - matrix.off, matrix.v3); }

    Lumora::ApiNode* node = nullptr; // the engine's
    Bool previewed = false;
    BaseObject* camera = nullptr; // the host's
    Float unit = 1;               // metres
    Matrix matrix;
    Vector centre;
    Bool moved = false; // the host's camera
    std::optional<UndoStep> step;
};
