#include "core/files/nodeFiles.h"

#include "core/files/texturePath.h"

Bool isSameFile(const BaseDocument* document, const Filename& kept, const Filename& meant) {
    if (kept == meant) return true;
    return !kept.IsEmpty() && kept.GetFileString() == meant.GetFileString() &&
           resolveTexturePath(document, kept, {}, true) == resolveTexturePath(document, meant, {}, true);
}

void renameFile(BaseList2D& node, Int32 parameter, RenameAssetData& request) {
    if (!isSameFile(node.GetDocument(), node.GetDataInstance()->GetFilename(parameter), request.oldName)) return;
    node.GetDataInstance()->SetFilename(parameter, request.newName);
    node.SetDirty(dirty::dirtyData);
    ++request.changes;
}

void serveFiles(BaseList2D& node, std::span<const Int32> parameters, Int32 type, void* data) {
    BaseContainer& values = *node.GetDataInstance();
    for (const Int32 id : parameters) {
        const Filename file = values.GetFilename(id);
        if (file.IsEmpty()) continue;
        if (type == nodeMessage::dropFolders) values.SetFilename(id, file.GetFileString());
        if (type == nodeMessage::collectAssets && data) static_cast<AssetData*>(data)->Add(file, &node, id);
        if (type == nodeMessage::renameAsset && data) renameFile(node, id, *static_cast<RenameAssetData*>(data));
    }
}
