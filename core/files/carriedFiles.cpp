#include "core/files/carriedFiles.h"

#include "catalogues/nodes/ids.h"
#include "core/files/nodeFiles.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"

namespace {

// Copies bring along where the image lay, and would go on reading it there.
void forgetPath(std::span<BaseList2D* const> copies, const String& name) {
    using namespace nodes::imageTexture;
    for (BaseList2D* node : copies)
        if (getPrmString(node, cachedName) == name) node->GetDataInstance()->SetString(cachedName, {});
}

} // namespace

void CarriedFiles::collect(const BaseDocument* from, std::span<BaseList2D* const> nodes) {
    AssetData assets;
    for (BaseList2D* node : nodes) node->Message(nodeMessage::collectAssets, &assets);
    for (const AssetData::Asset& asset : assets.GetAssets()) {
        const auto [file, isNew] = files.try_emplace(asset.file.GetString().ToUtf8());
        if (isNew) file->second = resolveTexturePath(from, asset.file, {}, true);
    }
}

void CarriedFiles::findAgain(const BaseDocument* to, std::span<BaseList2D* const> nodes) const {
    for (const auto& [name, path] : files) {
        if (path.IsEmpty() || !GeFExist(path)) continue;
        const String found = resolveTexturePath(to, String(name), {}, true);
        if (!found.IsEmpty() && GeFExist(found) && haveSameContent(found, path)) {
            forgetPath(nodes, String(name));
            continue;
        }
        RenameAssetData request{String(name), path};
        request.noUndo = true; // the nodes are new
        for (BaseList2D* node : nodes) node->Message(nodeMessage::renameAsset, &request);
    }
}
