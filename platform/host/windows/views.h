// Views without a screen: what is drawn is written down, and can be made a picture of.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/document.h"
#include "c4d/view.h"

#include <deque>

// One drawing call, with pen and matrix as they were.
struct DrawnCall {
    const char* operation =
        ""; // "line", "circle", "arc", "box", "sphere", "handle", "points", "mesh", "texture", "text"
    const BaseDraw* view = nullptr;
    const BaseList2D* node = nullptr; // the object or scene hook that drew
    Int32 pass = 0;                   // `objectPass`, or `hookPass` for a scene hook
    Vector color;
    Matrix matrix;
    Bool screen = false; // in view pixels
    Float size = 1;      // of points, boxes, handles; radius of an arc
    std::vector<Vector> points;
    String text;
    std::shared_ptr<const BaseBitmap> bitmap;
};

// Everything that the last redraw of a document's view drew, in order.
const std::deque<DrawnCall>& drawnCalls(const BaseDocument* document);
Int32 redrawCount(const BaseDocument* document);

// ---- What the user does with a view

void setViewSize(BaseDocument* document, Int32 width, Int32 height);
void setSceneCamera(BaseDocument* document, BaseObject* camera); // none: the editor camera
void removeView(BaseDocument* document);                         // from now on the document has none
void setHighlightHandle(const BaseObject* object, Int32 index);
// Drags a handle of an object to a point in the object's coordinates. False: there is no such handle.
Bool dragHandle(BaseObject* object, Int32 index, const Vector& point);
// Mouse and key input and the resting pointer, to the document's scene hooks. True: one of them took it.
enum class ViewInput { mouse, keyboard, pointer };
Bool sendViewInput(BaseDocument* document, ViewInput kind, const BaseContainer& input);
// The answer to the next searches for objects below the pointer; without one they are really looked for.
void answerPick(std::vector<BaseObject*> objects);
void forgetPickAnswer();

// The view with the wires of all meshes and everything that was drawn.
Bool pictureOfView(const BaseDocument* document, BaseBitmap& bitmap);

// ---- For the host

// A copied document shows the same: frame, editor camera and parameters.
void copyView(const BaseDocument* source, BaseDocument* target);

struct ViewState {
    const BaseDocument* document;
    ViewFrame frame{0, 0, 1279, 719};
    AutoFree<BaseObject> editorCamera;
    Vector pen = Vector(1);
    Matrix matrix;
    Bool screen = false;
    Float pointSize = 1;
    const BaseList2D* node = nullptr;
    Int32 pass = 0;
    std::deque<DrawnCall> calls;
    Int32 redraws = 0;
};

struct ViewAccess {
    static std::shared_ptr<BaseDraw> make(const BaseDocument* document);
    static ViewState& state(const BaseDraw* view) { return *view->state; }
    static void setMatrix(BaseDrawHelp& help, const Matrix& matrix) { help.matrix = matrix; }
};

// From the scene into view pixels. z is the distance along the camera's axis.
class Projection {
public:
    Projection(const BaseDraw* view, const BaseDocument* document);
    Vector toView(const Vector& point) const;
    Vector direction(Float x, Float y) const; // of the ray through a pixel, in the scene
    const Vector& eye() const { return camera.off; }

private:
    Matrix camera, inverse;
    Float scale, centerX, centerY; // scale: pixels for one unit at distance 1
};
