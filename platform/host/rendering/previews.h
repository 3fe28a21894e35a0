// The pictures that the host shows of materials: thumbnails and viewport textures.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/material.h"

// Asks the material for a picture of this edge length, as the material manager (90 pixels) and the attribute view do.
// False: no new picture yet, the bitmap is as it was.
Bool renderThumbnail(BaseMaterial* material, BaseBitmap& bitmap, Int32 flags = 0);

// The picture shown at present; asked for anew when it is old. Null: the material has none yet.
const BaseBitmap* materialThumbnail(BaseMaterial* material);
// Null: the class draws no texture of its own.
const BaseBitmap* viewportTexture(BaseMaterial* material);

// Brings the pictures of a document's materials up to date, those that were put off about twice a second.
void refreshMaterialPictures(BaseDocument* document);

// What the painting tools have open from now on, null: nothing.
void setActivePaintTexture(const PaintTexture* texture);

// Colours of a ball of this material, seen from the front with one light; `document` may be none.
void renderMaterialBall(BaseMaterial* material, BaseDocument* document, BaseBitmap& bitmap);
