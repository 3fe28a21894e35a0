// Brings an image file into the engine: one picture, or a sequence that follows the document's time.
#pragma once

#include "plugins/textures/nodeShader.h"

class ImageTexture : public NodeShader {
public:
    Bool Read(BaseList2D* node, HyperFile* file, Int32 level) override;
    Bool CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags, AliasTrans* alias) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;

    Int32 GetRenderInfo(BaseShader*) override {
        return shaderRenderInfo::transform | shaderRenderInfo::bump | shaderRenderInfo::alpha;
    }
    Int32 HostQuery(BaseShader*) override { return 1; }
    Int32 InitRender(BaseShader* shader, const InitRenderStruct& record) override;
    Vector Output(BaseShader* shader, ChannelData* data) override;
    void FreeRender(BaseShader* shader) override;

private:
    // The file chooser's text when it was last copied into the file name. A name that others write there stays until
    // the user chooses another file.
    String chosenFile;

    // The host's preview, read for one render.
    AutoFree<BaseBitmap> bitmap{BaseBitmap::Alloc()};
    String bitmapPath;
    Bool invert = false;
    Int32 imageType = 0;
    Float power = 0;
    Int32 colorCode = 0;

    void press(BaseList2D* node, Int32 button, const String& formerFile);
    void fitTransform(BaseList2D* node);
};
