// The viewer shows one material on a test object. What others ask of it stands in core/liveRender.h.
#pragma once

#include "core/kept.h"
#include "lumora.h"

struct MaterialPreview {
    Bool isOn = false;
    Lumora::ApiNodeGraph* graph = nullptr;
};
extern Kept<MaterialPreview> materialPreview;

Lumora::ApiNode* getPreviewRenderTarget();
Lumora::ApiNodeGraph* findPreviewGraph();
