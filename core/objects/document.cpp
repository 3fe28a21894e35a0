#include "core/objects/document.h"

#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"

#include <algorithm>

Bool isDocumentOpen(const BaseDocument* document) {
    const BaseDocument* open = document ? GetFirstDocument() : nullptr;
    while (open && open != document) open = open->GetNext();
    return open != nullptr;
}

static void collectVideoPosts(std::vector<BaseList2D*>& list, const RenderData* settings) {
    for (; settings; settings = settings->GetNext()) {
        collectShaderTree(list, settings->GetFirstVideoPost(), false);
        collectVideoPosts(list, settings->GetDown());
    }
}

BaseList2D* findOpenNode(UInt64 address) {
    std::vector<BaseList2D*> nodes;
    for (const BaseDocument* document = GetFirstDocument(); document; document = document->GetNext()) {
        const std::size_t first = nodes.size();
        collectShaderTree(nodes, document->GetFirstObject(), false);
        for (std::size_t i = first, end = nodes.size(); i < end; ++i)
            if (nodes[i]->IsInstanceOf(baseType::object))
                collectShaderTree(nodes, static_cast<const BaseObject*>(nodes[i])->GetFirstTag(), false);
        collectShaderTree(nodes, document->GetFirstMaterial(), false);
        collectVideoPosts(nodes, document->GetFirstRenderData());
    }
    const auto found = std::ranges::find_if(nodes, [&](const BaseList2D* node) { return UInt64(node) == address; });
    return found == nodes.end() ? nullptr : *found;
}

AutoFree<BaseDocument> copyDocument(const BaseDocument* document) {
    AutoFree<AliasTrans> links(AliasTrans::Alloc());
    if (!document || !links || !links->Init(document)) return {};
    AutoFree<BaseDocument> copy(static_cast<BaseDocument*>(document->GetClone(copyFlag::copyDocument, links.get())));
    if (copy) links->TranslateLinks();
    return copy;
}

Int32 getDocLinearWorkflow(const BaseDocument* document) {
    return document ? document->GetDataInstance()->GetInt32(documentParam::linearWorkflow) : 0;
}

Int32 getDocColorCode(const BaseDocument* document) {
    if (!document) return colorCode::colorUnchanged;
    const Int32 profile = getPrmInt(document, documentParam::colorProfile, 0);
    const Int32 linear = getPrmInt(document, documentParam::linearWorkflow, 0);
    if (profile == 1 && linear == 0) return colorCode::srgbToLinear;
    if (profile == 0 && linear == 0) return colorCode::documentColor11;
    if (profile == 0 && linear == 1) return colorCode::documentColor10;
    return colorCode::colorUnchanged;
}

Float getDocUnitScale(const BaseDocument* document) {
    const UnitScaleData* scale =
        document ? document->GetDataInstance()->GetCustomData<UnitScaleData>(documentParam::unitScale) : nullptr;
    return scale ? scale->GetFactor(1) : 0.01;
}

BaseVideoPost* findRenderVideoPost(const BaseDocument* document) {
    const RenderData* settings = document ? document->GetActiveRenderData() : nullptr;
    BaseVideoPost* videoPost = settings ? settings->GetFirstVideoPost() : nullptr;
    while (videoPost && !videoPost->IsInstanceOf(pluginId::VPrenderer)) videoPost = videoPost->GetNext();
    return videoPost;
}

BaseVideoPost* needRenderVideoPost(const BaseDocument* document) {
    BaseVideoPost* videoPost = findRenderVideoPost(document);
    if (!videoPost)
        MessageDialog("The render settings have no Lumora video post, which holds passes and settings. Choose Lumora "
                      "as the renderer first.");
    return videoPost;
}
