// Pictures of single materials.
#pragma once

#include "c4d.h"
#include "lumora.h"

class MatManager;

enum class PreviewBadge { None = 0, Mix = 1, Blend = 2 };

// Renders an engine node into the bitmap, one preview at a time. 0 samples are those of the preferences. On false the
// bitmap may be overwritten all the same.
Bool MakePreview(Lumora::ApiNode* node, BaseBitmap* bitmap, Int32 previewType, Int32 samples, Int32 colorConversion,
                 PreviewBadge badge);

// What a material's picture is made of and for.
struct PreviewOrder {
    Int32 previewType = Lumora::previewType::material;
    Int32 samples = 0; // below 1: 32
    Int32 colorConversion = 0;
    Bool threaded = false; // may be left to the preview thread, which answers false until the picture is there
    Bool viewport = false; // asked for by the host's views
};
// Converts the material, with all that it blends, and renders it into the bitmap. One call at a time has the manager;
// it binds it to the document. The others answer false,
// and views are told to ask again.
Bool createApiMatForPreview(MatManager& manager, BaseDocument* document, BaseMaterial* material, BaseBitmap* bitmap,
                            const PreviewOrder& order);

// The same of a material inside a composite one.
Bool previewSubMaterial(MatManager& manager, BaseShader* material, BaseBitmap* bitmap, Int32 samples);

// The material of the active document that this one is a copy of, by the mark that both carry; none: it is gone.
BaseMaterial* getSourceMaterial(const BaseMaterial* material);
Bool isEngineReady(); // starts it when need be
Bool isEngineBusy();  // at work, or not there yet

// The preview that a material keeps in its own data. The bitmap stays as it is when there is none of its size.
Bool loadStoredPreview(const BaseMaterial* material, BaseBitmap* bitmap);
void fillPreviewGrey(BaseBitmap* bitmap);
