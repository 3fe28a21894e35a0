// Nodes that keep names of files tell the host which, and take other names when the files move.
#pragma once

#include "c4d.h"

#include <span>

// For `renameAsset`: both lead to one file, however they are written.
Bool isSameFile(const BaseDocument* document, const Filename& kept, const Filename& meant);
Bool haveSameContent(const Filename& one, const Filename& other);
void renameFile(BaseList2D& node, Int32 parameter, RenameAssetData& request);

// The host's messages about files, for parameters that hold a name. Other messages do nothing.
void serveFiles(BaseList2D& node, std::span<const Int32> parameters, Int32 type, void* data);

// One file, or those of a sequence that are there, by the same parameters as image textures have.
void collectFrames(BaseList2D& node, const String& name, Int32 parameter, AssetData& assets);
