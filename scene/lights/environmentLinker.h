// Sky, sun and environment on one of the render target's two environment pins.
#pragma once

#include "core/kept.h"
#include "core/nodes/linkTo.h"
#include "materials/matRecord.h"

namespace nodes {
struct Node;
}

class Settings;

class EnvironmentLinker {
public:
    void setTargetPin(Bool second);
    void setSettings(Settings* live) { settings = live; }
    void reset();

    // The objects that make the environment; null: none does.
    void setSky(BaseObject* sky);
    void setSun(BaseObject* sun) { sunLink = sun; }
    // Not 0: something changed in the engine.
    Int64 Update(const BaseDocument& document, Bool force, Lumora::ApiNode* renderTarget, Bool withAmbientOcclusion);

private:
    // What the environment was made from; another one makes it again.
    struct Source {
        LinkTo<BaseObject> sky, sun;
        UInt64 changes = 0;
        Int32 linearWorkflow = 0; // of the document
        Matrix skyMatrix, sunMatrix;
        Vector color;
        BaseTime time; // of moving images
        friend Bool operator==(const Source&, const Source&) = default;
    };
    Source readSource(const BaseDocument& document) const;
    Int64 updateNode(Lumora::ApiNode& target, const Source& now, Bool force);
    Bool checkNode(Lumora::ApiNode& target, Lumora::NodeType type); // true: it is a new one
    Bool remove(Lumora::ApiNode& target) const;                     // false: there was none
    void updateSun(const BaseObject& sun);
    void updateTexture(const Source& now, Bool noSun);
    Bool updateOcclusion(Lumora::ApiNode& target, const BaseObject* sky, Bool force);
    void writeTag(const nodes::Node& table, BaseTag& tag, Int32 kind);

    Bool secondEnvironment = false, busy = false;
    Settings* settings = nullptr;
    LinkTo<BaseObject> skyLink, sunLink;
    Source source;
    Int32 occlusionChanges = -1;

    Lumora::ApiNodeGraph* graph = nullptr;
    Lumora::ApiNode* node = nullptr; // the environment itself, in the graph
    MatRecord texture, medium, occlusion, tagInputs;
};

extern Kept<EnvironmentLinker> envLinker, envLinker2;
