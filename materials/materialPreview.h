// Pictures of single materials.
#pragma once

#include "c4d.h"
#include "lumora.h"

enum class PreviewBadge { None = 0, Mix = 1, Blend = 2 };

// Renders an engine node into the bitmap, one preview at a time. 0 samples are those of the preferences. On false the
// bitmap may be overwritten all the same.
Bool MakePreview(Lumora::ApiNode* node, BaseBitmap* bitmap, Int32 previewType, Int32 samples, Int32 colorConversion,
                 PreviewBadge badge);

// The preview that a material keeps in its own data. The bitmap stays as it is when there is none of its size.
Bool loadStoredPreview(const BaseMaterial* material, BaseBitmap* bitmap);
void fillPreviewGrey(BaseBitmap* bitmap);
