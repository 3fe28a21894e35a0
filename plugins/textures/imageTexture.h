// Brings an image file into the engine: one picture, or a sequence that follows the document's time.
#pragma once

#include "plugins/textures/imageFileNode.h"

class ImageTexture : public ImageFileNode {
public:
    Bool Read(BaseList2D* node, HyperFile* file, Int32 level) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;

protected:
    void press(BaseList2D* node, Int32 button, const String& formerFile) override;

private:
    void fitTransform(BaseList2D* node);
};
