// One texture from a grid of numbered image files.
#pragma once

#include "plugins/textures/imageFileNode.h"

class ImageTiles : public ImageFileNode {
public:
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;

protected:
    void press(BaseList2D* node, Int32 button, const String& formerFile) override;
    void collectFiles(BaseList2D* node, AssetData& assets) override;
    Bool rename(BaseList2D* node, RenameAssetData& request) override;
};
