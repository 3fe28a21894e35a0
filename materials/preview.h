// Pictures of materials, rendered by the engine.
#pragma once

#include "materials/matManager.h"

// Converts the material and renders it into the bitmap. With `threaded` it may leave that to the preview thread and
// answer false until the picture is there. `viewport`: asked for by the host's views.
Bool createApiMatForPreview(MatManager& manager, BaseMaterial* material, BaseBitmap* bitmap, Int32 previewType,
                            Int32 samples, Int32 colorConversion, Bool threaded, Bool viewport);
