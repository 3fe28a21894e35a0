// The textures of a document: one row for each image file that a material, a sky or a lamp uses, and for each shader
// that was baked for the engine.
#pragma once

#include "core/nodes/linkTo.h"
#include "gui/listTree.h"

#include <memory>
#include <unordered_map>

struct MatRecord;

struct TextureRow : ListTree::Row {
    LinkTo<BaseList2D> shader, owner;       // the owner: a material or a tag
    Int32 shaderChanges = -1;               // its dirty count, as of the last look
    String storedPath;                      // as the shader names the file
    String newPath;                         // after the replacement that is being typed
    String realPath;                        // on the disk
    Int32 width = 0, height = 0, depth = 0; // pixels, and bits for each; 0 until the file was read
    Int32 importType = -1;
    Bool baked = false, fileExists = false, used = false;
    Bool measured = false; // also when the file cannot be read

    Bool isUnreadable() const { return fileExists && measured && width == 0 && !isLightProfile(); }
    Bool isLightProfile() const { return Filename(realPath).CheckSuffix("ies"); } // has no pixels
    Int64 getMemory() const;                                                      // on the graphics card, estimated
};

class TextureList {
public:
    std::vector<std::unique_ptr<TextureRow>> rows; // in the order in which they were found

    void scan(BaseDocument* document); // rows of shaders that are there stay
    Bool removeDeleted();              // rows; false: there were none
    Bool readNext();                   // one picture's size, or one material's bakes; false: nothing is left
    String getMemoryText() const;      // each file once

    // In the names of files; nothing is written before `replace`, which is one undo step.
    void previewReplacement(const String& from, const String& to);
    void replace(BaseDocument* document);

private:
    void scanObjects(BaseDocument* document, BaseObject* first);
    Bool scanOwner(BaseDocument* document, BaseList2D* owner, Bool used); // true: some shaders may have to be baked
    void addBaked(const MatRecord& record, BaseMaterial* material, Bool used);
    Bool measureNext();
    Bool convertNext();
    TextureRow& getRow(BaseList2D* owner, BaseList2D* shader, Bool used);

    // Of a material that no live render holds, only a conversion of its own tells what is baked.
    struct Unknown {
        LinkTo<BaseMaterial> material;
        Bool used;
    };
    std::vector<Unknown> unknown;
    std::unordered_map<const BaseList2D*, Int64> converted;   // materials, by their dirty counts at that time
    std::unordered_map<const BaseList2D*, TextureRow*> rowOf; // by shader
};
