/*
 * Draws thumbnails and viewport textures of materials and keeps them until the material changes.
 * refreshMaterialPictures asks for both pictures of each material in a document; the two functions
 * compare change counts with those in MaterialPictures and redraw what is out of date. A thumbnail
 * comes from a copy of the material in a small scene, drawn by the host or, through messages, by
 * the plug-in. A viewport texture is filled by the material's own class.
 */
#include "platform/host/rendering/previews.h"

#include "c4d/document.h"
#include "c4d/object.h"
#include "c4d/render.h"
#include "c4d/system.h"
#include "c4d/tag.h"
#include "c4d/thread.h"
#include "platform/host/documents/undo.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/rendering/materialPictures.h"

#include <algorithm>

namespace {

constexpr Int32 thumbnailEdge = 90;
constexpr Float retryAfter = 500; // milliseconds

// A document with a copy of the material on an object.
AutoFree<BaseDocument> makePreviewScene(const BaseMaterial& material, BaseMaterial*& copy) {
    AutoFree<BaseDocument> scene(BaseDocument::Alloc());
    // The scene owns the copy once it is inserted, so the pointer handed back is good only while
    // the scene lives. If cloning fails, it is null and no scene is returned.
    copy = scene ? dynamic_cast<BaseMaterial*>(material.GetClone()) : nullptr;
    if (!copy) return {};
    scene->InsertMaterial(copy);
    scene->InsertRenderData(RenderData::Alloc());
    if (BaseObject* object = BaseObject::Alloc(objectType::sphere)) {
        object->SetName("Polygon");
        scene->InsertObject(object);
        if (auto* tag = dynamic_cast<TextureTag*>(object->MakeTag(tagType::texture))) tag->SetMaterial(copy);
    }
    return scene;
}

const PaintTexture* paintTexture = nullptr;

} // namespace

const PaintTexture* GetActivePaintTexture() {
    return paintTexture;
}
void setActivePaintTexture(const PaintTexture* texture) {
    paintTexture = texture;
}

Bool renderThumbnail(BaseMaterial* material, BaseBitmap& bitmap, Int32 flags) {
    HostCall call;
    BaseMaterial* copy = nullptr;
    AutoFree<BaseDocument> scene = makePreviewScene(*material, copy);
    if (!scene) return false;
    // Without a data class there is nobody to answer the messages below, so the host draws the
    // ball at once.
    if (!copy->GetNodeData()) {
        renderMaterialBall(copy, scene.get(), bitmap);
        return true;
    }
    BaseContainer none;
    copy->Message(nodeMessage::previewPossible, &none); // the answer no changes nothing
    PreviewParameterMessage parameter;
    copy->Message(nodeMessage::previewParameter, &parameter);
    PreviewObjectInfo info;
    copy->Message(nodeMessage::previewObjectInfo, &info);
    // The scene message goes out only on request and before any drawing, so both ways of rendering
    // below see what the plug-in has put into the scene.
    if (info.needsOwnScene) {
        PreviewSceneMessage message{scene.get()};
        copy->Message(nodeMessage::previewScene, &message);
    }
    if (!info.rendersItself) {
        renderMaterialBall(copy, scene.get(), bitmap);
        return true;
    }
    PreviewImageMessage image{scene.get(), &bitmap, GetCurrentThread(), flags};
    return copy->Message(nodeMessage::previewImage, &image);
}

const BaseBitmap* materialThumbnail(BaseMaterial* material) {
    MaterialPictures& pictures = MaterialAccess::pictures(*material);
    const Int32 changes = material->GetDirty(dirty::dirtyData);
    // Either mark forces a redraw at once, even within the waiting time of an earlier failure.
    // Both are updated before drawing, so an Update() during the drawing isn't lost.
    if (pictures.thumbnailOld || changes != pictures.thumbnailChanges) {
        pictures.thumbnailOld = false;
        pictures.thumbnailChanges = changes;
        pictures.drawn = false;
    } else if (pictures.drawn || GeGetMilliSeconds() < pictures.nextThumbnail)
        return pictures.thumbnail.get();

    AutoFree<BaseBitmap> drawn(BaseBitmap::Alloc());
    drawn->Init(thumbnailEdge, thumbnailEdge, 24);
    // Drawn into a fresh bitmap, so after a failure the previous thumbnail is still shown. A
    // failure at 1000 ms allows the next try from 1500 ms on.
    if (renderThumbnail(material, *drawn)) {
        pictures.thumbnail = std::move(drawn);
        pictures.drawn = true;
    } else {
        pictures.nextThumbnail = GeGetMilliSeconds() + retryAfter;
    }
    return pictures.thumbnail.get();
}

const BaseBitmap* viewportTexture(BaseMaterial* material) {
    const NodeClass* nodeClass = findNodeClass(material->GetType());
    auto* data = material->GetNodeData<MaterialData>();
    if (!data || !nodeClass || !(nodeClass->info & pluginFlag::ownViewportTexture)) return nullptr;
    MaterialPictures& pictures = MaterialAccess::pictures(*material);
    const Int32 changes = material->GetDirty(dirty::dirtyAll);
    if (!pictures.viewportOld && changes == pictures.viewportChanges) return pictures.viewport.get();
    pictures.viewportOld = false;
    pictures.viewportChanges = changes;

    const Int32 power = material->GetDataInstance()->GetInt32(materialEntry::previewSize);
    // The entry is a power of two: 9 gives 512 pixels. Values below 6 give 256, and those above 14
    // are held at 16384.
    const Int32 edge = power < 6 ? 256 : 1 << std::min(power, 14);
    if (!pictures.viewport) pictures.viewport.reset(BaseBitmap::Alloc());
    if (pictures.viewport->GetBw() != edge) pictures.viewport->Init(edge, edge, 24);
    BaseDocument* document = material->GetDocument();
    // A material outside any document is drawn with the defaults of an empty container.
    const BaseContainer* settings = document ? document->GetDataInstance() : &BaseContainer::kEmpty;
    HostCall call;
    // The change count is already stored, so after a refusal null is returned without asking again
    // until the material changes or is marked old.
    if (!data->InitGLImage(material, document, GetCurrentThread(), pictures.viewport.get(),
                           settings->GetInt32(documentParam::colorProfile),
                           settings->GetInt32(documentParam::linearWorkflow) != 0))
        pictures.viewport.reset();
    return pictures.viewport.get();
}

void refreshMaterialPictures(BaseDocument* document) {
    for (BaseMaterial* material = document ? document->GetFirstMaterial() : nullptr; material;
         material = material->GetNext()) {
        // Called for the pictures they leave in the material; the returned pointers aren't needed
        // here.
        materialThumbnail(material);
        viewportTexture(material);
    }
}
