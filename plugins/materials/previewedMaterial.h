// What the engine's materials have in common: defaults, parameters and buttons come from the table of their node,
// thumbnails and viewport textures from the engine, and an edit reaches the live render at once.
#pragma once

#include "c4d.h"
#include "catalogues/nodes/node.h"
#include "plugins/nodeParameters.h"

#include <optional>

class PreviewedMaterial : public MaterialData {
public:
    Bool Init(BaseList2D* node) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;
    Bool Read(BaseList2D* node, HyperFile* file, Int32 level) override;
    Bool CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags, AliasTrans* alias) override;
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override;
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override;
    Int32 GetRenderInfo(BaseMaterial*) override { return materialRenderInfo::fixedFlags; }
    Bool HostQuery() override { return true; }
    Bool InitGLImage(BaseMaterial* material, BaseDocument* document, BaseThread* thread, BaseBitmap* bitmap,
                     Int32 documentColorSpace, Bool linearWorkflow) override;

protected:
    // Parameters of the class.
    struct Ids {
        Int32 preview, editorButton;
        Int32 previewGroup = 0;
        Int32 thumbnailColors = colorCode::documentColor11;
    };
    PreviewedMaterial(Int32 type, const Ids& ids);

    // ---- What is special to a class
    virtual void traceNew(const BaseList2D* node) const;
    virtual void describe(BaseList2D*, Description*, const DescID*) {} // after the table's elements
    virtual Press press(BaseList2D*, Int32) { return Press::unknown; } // a button that the table does not serve
    virtual void openHelp(BaseList2D* node);

    // ---- Steps in which the classes differ
    static constexpr Int32 kThumbnailWidth = 90; // of the host's material manager
    // An edit begins with the update message and ends when the parameter is set. None: the message was no part of one.
    virtual std::optional<Bool> noteEdit(BaseMaterial* material, Int32 type);
    // Whether the thumbnail may come from the preview thread. `source`: the document's material.
    virtual Bool mayRenderLater(const BaseMaterial& source, const BaseBitmap& bitmap) const;
    virtual void followThumbnail(BaseMaterial* material, const BaseBitmap& bitmap);
    enum class Texture { none, old, fresh };
    virtual Texture renderViewportTexture(BaseMaterial* material, BaseBitmap* bitmap); // by the engine
    virtual Bool needsEngineForTexture() const { return true; }
    void keepImage(const BaseBitmap* bitmap); // that the views show until the next change

    const nodes::Node& table;
    const Ids ids;
    Int32 changes = 0;                    // tells the host that its thumbnail is old
    BaseMaterial* baseMaterial = nullptr; // of the document; looked up there before each use

private:
    // Messages that all these materials answer alike; none: the class goes on.
    std::optional<Bool> answerMessage(BaseList2D* node, Int32 type, void* data);

    Int32 lastDrawn = -1; // dirty count of the viewport texture in `image`
    Bool reloaded = false;
    AutoFree<BaseBitmap> image{BaseBitmap::Alloc()};
    Int32 imageEdge = 256;

    Bool renderThumbnail(BaseMaterial* material, PreviewImageMessage& request);
    void fitImage(Int32 sizeEntry);
};

// Mix materials that reach a material through their links have to follow its changes.
Bool mixUsesMaterial(BaseMaterial* mix, const BaseMaterial* material);
void touchMixMaterialsUsing(BaseMaterial* material, Bool thumbnail, Bool viewportTexture);
