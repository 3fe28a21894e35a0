// Views of a document and what is drawn in them. There is no screen: every drawing call is noted.
#pragma once

#include "c4d/node.h"

class BaseBitmap;
class BaseDocument;
class BaseObject;
class PolygonObject;

struct ViewFrame {
    Int32 left = 0, top = 0, right = 0, bottom = 0; // pixels
};

class BaseDrawHelp {
public:
    const Matrix& GetMg() const { return matrix; } // of the object that is being drawn

private:
    friend struct ViewAccess;
    Matrix matrix;
};

struct HandleInfo {
    Vector position, direction;
    Int32 type = 0; // `constraint`
};

// The view of a document, render view and active view at once.
class BaseDraw : public BaseList2D {
public:
    ViewFrame GetFrame() const;
    ViewFrame GetSafeFrame() const; // inside the frame, in the shape of the render settings
    BaseObject* GetSceneCamera(const BaseDocument* document) const;
    BaseObject* GetEditorCamera() const;

    // Pen and matrix stay until they are set again.
    void SetMatrix_Matrix(const BaseObject* object, const Matrix& matrix);
    void SetScreenMatrix();
    void SetPen(const Vector& color);
    void SetPointSize(Float size);
    Vector GetViewColor(Int32 index) const;
    Vector GetObjectColor(const BaseDrawHelp* help, const BaseObject* object, Bool lines = false,
                          Bool viewport = true) const;

    void DrawLine(const Vector& from, const Vector& to, Int32 flags = 0);
    void DrawCircle(const Matrix& matrix); // in its x-y plane, the axes are the radius
    void DrawArc(const Vector& center, Float radius, Float startAngle, Float endAngle, Int32 segments);
    void DrawBox(const Matrix& matrix, Float size, const Vector& color, Bool wire); // the axes are half edges
    void DrawSphere(const Vector& center, const Vector& size, const Vector& color, Int32 flags = 0);
    void DrawHandle(const Vector& position, Int32 size, Int32 flags = 0);
    void DrawPointArray(Int32 count, const Float32* points, const Float32* colors = nullptr,
                        const Float32* normals = nullptr);
    Int32 DrawPolygonObject(BaseDrawHelp* help, PolygonObject* mesh, Int32 flags, Int32 pass, BaseObject* parent,
                            const Vector& color);
    void DrawTexture(const BaseBitmap* bitmap, const Vector* points, const Vector* coordinates, Int32 count,
                     const Vector* colors, const Vector* normals, Int32 alphaMode, Int32 flags = 0);
    void DrawHudText(Int32 x, Int32 y, const String& text);

private:
    friend struct ViewAccess;
    explicit BaseDraw(const BaseDocument* document);
    ~BaseDraw() override;
    std::unique_ptr<struct ViewState> state;
};

// Has finished all passes when it returns. Called while the views are drawn, it runs once after them.
Bool DrawViews(Int32 flags, BaseDraw* view = nullptr);
Bool ViewportRefreshDue(Int32 refresh);

// Nearest first. x and y count from the frame's top left corner.
std::vector<BaseObject*> PickObjects(BaseDocument* document, BaseDraw* view, Int32 x, Int32 y, Int32 radius,
                                     Int32 flags);
