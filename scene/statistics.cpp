#include "scene/statistics.h"

#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/log.h"
#include "core/numberText.h"
#include "materials/matManager.h"
#include "scene/engineScene.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/motion/shutterSettings.h"

using Lumora::ApiRenderEngine;

Int32 getTriangleCount() {
    return engineScene->countTriangles() + instanceCollector->triangleCount;
}

String describeMemory() {
    const Lumora::MemoryUsage memory = ApiRenderEngine::getMemoryUsage(0);
    return "VRAM used/free/max:" + formatBytes(memory.used) + "/" + formatBytes(memory.free) + "/" +
           formatBytes(memory.total);
}

void logRenderStatistics(Int32 figures) {
    const auto join = [](auto... numbers) {
        String text;
        ((text += (text.IsEmpty() ? "" : "/") + numberText(numbers)), ...);
        return text;
    };
    if (figures & sceneFigures) {
        const Lumora::GeometryStatistics geometry = ApiRenderEngine::getGeometryStatistics();
        const Lumora::TexturesStatistics textures = ApiRenderEngine::getTexturesStatistics();
        const auto links = [](Int32 group) { return engineScene->linkers[std::size_t(group)].count(); };
        logPrint(" MB:" + join(shutterSettings->ofCamera, shutterSettings->ofObjects) +
                 "  ST/MOV:" + join(links(0), links(1)) + "  Nodes:" + numberText(countRootGraphItems()) + "  Tris:" +
                 formatCount(geometry.triangles) + "  DispTris:" + formatCount(geometry.displacedTriangles) +
                 "  Hairs:" + formatCount(geometry.hairs) + "  Meshes:" + formatCount(geometry.meshes));
        logPrint(" Textures Grey8/16:" + join(textures.grey8, textures.grey16) +
                 "  Rgb32/64:" + join(textures.rgb32, textures.rgb64));
    }
    if (figures & memoryFigures) {
        const Lumora::OutOfCoreMemoryUsage outOfCore = ApiRenderEngine::getOutOfCoreMemoryUsage();
        logPrint(describeMemory() + "  Out-of-core used:" + formatBytes(outOfCore.used) +
                 "  RAM used:" + formatBytes(outOfCore.systemUsed) + " total:" + formatBytes(outOfCore.systemTotal));
    }
}

void showSceneInfo() {
    if (const BaseDocument* document = engineContent->document) {
        logPrint("Document:" + document->GetName());
        for (const BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext())
            logPrint("  material:" + material->GetName() + " [" + material->GetTypeName() + "]");
    }
    for (const auto& record : matMngr->records) logPrint("Record:" + record->name + "\n" + record->dumpNodes());

    const Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    if (!root) return;
    Lumora::ApiItemArray items;
    root->getOwnedItems(items);
    logPrint("Engine items:" + numberText(items.size()));
    for (const ObjectLinker& linker : engineScene->linkers)
        for (const auto& link : linker.links)
            logPrint("  link:" + link->name + "  group:" + numberText(link->group) +
                     "  triangles:" + numberText(link->triangles));
    Lumora::ApiNodeArray meshes;
    root->findNodes(Lumora::NodeType::mesh, meshes, true);
    for (const Lumora::ApiNode* mesh : meshes) logPrint("  mesh:" + String(mesh->name()));
}
