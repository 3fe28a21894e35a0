// What the textures with an image file have in common: the file's name and its renaming, the picture that the host
// shows, and the opening of the file. Their parameters have the same ids (`nodes::imageTexture`).
#pragma once

#include "plugins/textures/nodeShader.h"

class ImageFileNode : public NodeShader {
public:
    Bool Read(BaseList2D* node, HyperFile* file, Int32 level) override;
    Bool CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags, AliasTrans* alias) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override;
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override;

    Int32 GetRenderInfo(BaseShader*) override {
        return shaderRenderInfo::transform | shaderRenderInfo::bump | shaderRenderInfo::alpha;
    }
    Int32 HostQuery(BaseShader*) override { return 1; }
    Int32 InitRender(BaseShader* shader, const InitRenderStruct& record) override;
    Vector Output(BaseShader* shader, ChannelData* data) override;
    void FreeRender(BaseShader* shader) override;

protected:
    // `formerFile`: the file's name before the press brought in a newly chosen one.
    virtual void press(BaseList2D* node, Int32 button, const String& formerFile) = 0;
    virtual void collectFiles(BaseList2D* node, AssetData& assets);  // all those of a sequence
    virtual Bool rename(BaseList2D* node, RenameAssetData& request); // false: another file is meant

private:
    // The file chooser's text when it was last copied into the file name. A name that others write there stays until
    // the user chooses another file.
    String chosenFile;

    // The host's preview, read for one render.
    AutoFree<BaseBitmap> bitmap{BaseBitmap::Alloc()};
    String bitmapPath;
    Int32 bitmapFrame = -1; // of a movie
    Bool invert = false;
    Int32 imageType = 0;
    Float power = 0;
    Int32 colorCode = 0;
};

// Parameters of the colour space that the files are in.
struct ColorSpaceIds {
    Int32 space, ocioName, ocioLabel;   // the names count for spaces of a colour configuration
    Int32 group, parentGroup, ocioMenu; // elements
};
void describeColorSpace(const BaseList2D* node, Description* description, const ColorSpaceIds& ids);
void pickColorSpace(BaseList2D* node, const ColorSpaceIds& ids);

// The part of an image sequence that is shown, where it is not all of it.
void describeRange(const BaseList2D* node, Description* description);

void forgetPath(BaseContainer& values); // where the file was found last
void openImage(const Filename& file);   // with the application that the system has for it
