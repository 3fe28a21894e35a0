// What the module's objects in a scene share: buttons with pictures, and a box whose size handles in the view change.
#pragma once

#include "plugins/pictureButtons.h"

class SceneObject : public WithPictureButtons<ObjectData> {
public:
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    // The outline has the parameters of a spline; which of them count depends on its interpolation.
    Bool GetDEnabling(BaseList2D* node, const DescID& id, const GeData& value, Int32 flags,
                      const BaseContainer* element) override;

    // One handle on each side that looks along an axis.
    Int32 GetHandleCount(BaseObject* object) override;
    void GetHandle(BaseObject* object, Int32 index, HandleInfo& info) override;
    void SetHandle(BaseObject* object, Int32 index, const Vector& point, const HandleInfo& info) override;
    SplineObject* GetContour(BaseObject* object, BaseDocument* document, Float detail, BaseThread* thread) override;

protected:
    // `boxSize`: the parameter with the three edges.
    SceneObject(std::initializer_list<PictureButtons::Button> pictures, Int32 boxSize)
        : WithPictureButtons(pictures), boxSize(boxSize) {}

    // False: it failed. Help and node editor work by themselves.
    virtual Bool press(BaseObject& object, Int32 button);
    void drawHandles(BaseObject& object, BaseDraw& view); // in the object's space, which the view has to be in

private:
    const Int32 boxSize;
};
