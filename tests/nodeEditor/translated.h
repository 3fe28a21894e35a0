// What the engine would get for a material that was never sent.
#pragma once

#include "materials/matManager.h"
#include "tests/support/engine.h"

inline std::string describeTranslated(BaseMaterial* material) {
    MatManager manager;
    manager.isPreviewManager = true;
    manager.setDocument(material->GetDocument());
    auto* graph = Lumora::ApiNodeGraph::create(1, Lumora::ApiProjectManager::rootNodeGraph());
    std::string text = describe(manager.convertWithParts(graph, material));
    manager.clear();
    graph->destroy();
    return text;
}
