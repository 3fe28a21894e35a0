#include "plugins/textures/enginePicture.h"

#include "core/flags.h"
#include "core/nodes/changes.h"
#include "core/objects/document.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <cmath>

namespace {

// What a texture is made of may be baked for it, and so ask for the texture again.
thread_local std::vector<const BaseShader*> underWay;

std::vector<Float32> render(BaseShader* shader, Int32 edge) {
    auto* graph = Lumora::ApiRootNodeGraph::create(Lumora::kVersion);
    if (!graph) return {};
    std::vector<Float32> pixels(std::size_t(edge) * std::size_t(edge) * 4);
    underWay.push_back(shader);
    {
        BaseDocument* document = shader->GetDocument();
        MatManager manager;
        manager.isPreviewManager = true;
        manager.setDocument(document);
        MatRecord record;
        record.graph = graph;
        Lumora::ApiNode* node = convertLumoraNodes(manager, nullptr, Lumora::Pin::none, shader, &record);
        using namespace Lumora::namedColorSpace;
        const auto size = UInt32(edge);
        if (!node || !Lumora::ApiRenderEngine::previewMaterial(
                         node, {size, size}, {0, 0, 1, 1}, 1, 1, Lumora::previewType::texture,
                         Lumora::bufferType::floats, manager.linearWorkflow == 0 ? sRgb : linearSRgb, pixels.data()))
            pixels.clear();
    }
    underWay.pop_back();
    graph->destroy();
    return pixels;
}

} // namespace

Int32 findTexel(Float coordinate, Int32 size) {
    const Float whole = std::floor(coordinate), place = (coordinate - whole) * size;
    if (whole > 0 && place == 0) return size - 1;
    return place >= 0 && place < size ? Int32(place) : 0; // also for what is no number
}

Bool EnginePicture::canDraw() {
    return engineStarted;
}

void EnginePicture::draw(BaseShader* shader) {
    if (!canDraw() || std::ranges::count(underWay, shader)) return;
    ChangeSum now;
    now.add(sumChanges(shader));
    const BaseDocument* document = shader->GetDocument();
    now.add(getDocLinearWorkflow(document));
    if (document && changesWithTime(shader)) now.add(document->GetTime().GetFrame(document->GetFps()));
    {
        const std::lock_guard lock(mutex);
        if (!pixels.empty() && now == changes) return;
    }
    std::vector<Float32> drawn = render(shader, kEdge);
    const std::lock_guard lock(mutex);
    pixels = std::move(drawn);
    changes = now;
}

Vector EnginePicture::at(const Vector& uvw, const Vector& missing) const {
    const std::size_t place = std::size_t(findTexel(uvw.y, kEdge) * kEdge + findTexel(uvw.x, kEdge)) * 4;
    const std::lock_guard lock(mutex);
    if (pixels.empty()) return missing;
    return {pixels[place], pixels[place + 1], pixels[place + 2]};
}
