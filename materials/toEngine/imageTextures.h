// Image files and the pixels of host bitmaps.
#pragma once

#include "materials/matManager.h"

// The file of the frame that the manager's document shows. The record follows the frames of a sequence from now on.
String getSequenceFileName(const MatManager& manager, MatRecord& record, const BaseList2D* shader, const String& file);
Bool usesLayerSelection(const BaseList2D* shader); // one layer of the file counts

// The user wants the file read again. The wish ends when the scene gets it, not a preview.
Bool takeReload(const MatManager& manager, BaseShader* shader);

constexpr const char* kMissingFile = "unavailable.file"; // in place of one that is not there
// Names the file, which the user calls `wanted`; a missing one is told once. True: the engine has to look at it anew.
Bool setImageFile(Lumora::ApiNode& node, const String& path, const String& wanted);
// Gives the image node the pixels that the host's shader shows. None: the shader has no bitmap.
Lumora::ApiNode* uploadShaderBitmap(const MatManager& manager, const MatRecord& record, BaseShader* shader,
                                    Lumora::ApiNode* node);
// The same from the layer that is being painted.
Lumora::ApiNode* uploadPaintLayer(const MatManager& manager, Lumora::ApiNode* node);

// Four values a pixel, bytes or floats; the bottom row first.
template <class T>
void sendPixels(Lumora::ApiNode& node, const std::vector<T>& pixels, Int32 width, Int32 height);
