// Sky, sun and environment on one of the render target's two environment pins.
#pragma once

#include "c4d.h"
#include "lumora.h"

class Settings;

class EnvironmentLinker {
public:
    void setTargetPin(Bool second);
    void setDocument(BaseDocument* document);
    void setSettings(Settings* settings);
    void reset();

    // The objects that make the environment; null: none does.
    void setSky(BaseObject* sky);
    void setSun(BaseObject* sun);
    // Not 0: something changed in the engine.
    Int64 Update(Bool force, Lumora::ApiNode* renderTarget, Bool withAmbientOcclusion);
};
