// The scatter object: its clones, placed over a surface.
#pragma once

#include "plugins/objects/scatterSurface.h"
#include "plugins/objects/sceneObject.h"

class ScatterObject : public SceneObject {
public:
    // Of the object's enabled children, in their order; without one there is one entry that stands for no object.
    std::vector<ClonePlaces> clones;
    std::vector<Vector> sampleColors; // one for each sample; empty: no effector has run
    UInt64 generation = 0;            // grows when the samples are made anew

    // False: there are none, and none from before either.
    Bool generateSamples(BaseObject& object, BaseThread* thread);
    static std::vector<BaseObject*> collectClones(const BaseObject& object);
    std::size_t countClones() const;
    std::vector<ClonePlace> getPlaces() const; // of all samples, clone after clone

    ScatterObject();
    Bool Init(BaseList2D* node) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;
    Bool AddToExecution(BaseObject* object, PriorityList* list) override;
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp* help) override;
    Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp* help) override;
    Int32 GetHandleCount(BaseObject*) override { return 0; }
    SplineObject* GetContour(BaseObject*, BaseDocument*, Float, BaseThread*) override { return nullptr; }

protected:
    Bool press(BaseObject& object, Int32 button) override;

private:
    // All that the samples depend on.
    struct Inputs {
        std::vector<Int64> counts; // of changes
        std::vector<const BaseList2D*> nodes;
        Matrix place; // of the surface
        Int32 frame = 0;
        Bool hasPatterns = false; // textures that only the engine can compute
        Bool hasFile = false;     // it may arrive later
        friend Bool operator==(const Inputs&, const Inputs&) = default;
    };
    Inputs readInputs(const BaseObject& object, const BaseObject* surface, const PolygonObject* mesh) const;
    void makeClones(BaseObject& object, BaseObject* surface, PolygonObject* mesh, ScatterWork& work);
    void runEffectors(BaseObject& object, const std::vector<BaseObject*>& list, const ScatteredClones& made);

    Inputs made;
    Bool fileWanted = false; // again, though its name is the same
};
