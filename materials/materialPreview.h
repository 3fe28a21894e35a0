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

// Converts the material and renders it into the bitmap. With `threaded` it may leave that to the preview thread and
// answer false until the picture is there. `viewport`: asked for by the host's views.
Bool createApiMatForPreview(MatManager& manager, BaseMaterial* material, BaseBitmap* bitmap, Int32 previewType,
                            Int32 samples, Int32 colorConversion, Bool threaded, Bool viewport);

// The preview that a material keeps in its own data. The bitmap stays as it is when there is none of its size.
Bool loadStoredPreview(const BaseMaterial* material, BaseBitmap* bitmap);
void fillPreviewGrey(BaseBitmap* bitmap);
