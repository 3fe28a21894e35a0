// Bitmap shaders whose picture changes with time: the frames of a film, or of files with numbers.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/sampling.h"

// What a bitmap shader with these parameters shows at the record's time. A failure leaves the target empty.
Int32 readShownPicture(BaseBitmap& target, const BaseContainer& parameters, const InitRenderStruct& record);

void collectPictures(BaseShader& shader, AssetData& assets); // of a sequence, those that are there
void renamePicture(BaseShader& shader, RenameAssetData& request);
