// The windows that list the textures of the active document, with the properties of the selected ones beside them: the
// texture manager, which also filters the list and replaces parts of file names, and the plain list.
#pragma once

#include "tools/textureList.h"

class TextureTree : public ListTree {
public:
    explicit TextureTree(std::vector<Column> columns);
    String GetName(void* root, void* userData, void* item) override;

protected:
    String getText(const Row& row, Int32 column) const override;
    BaseBitmap* getPicture(const Row& row, Int32 column) const override;

private:
    AutoFree<BaseBitmap> okIcon, cancelIcon;
};

class TextureWindow : public GeDialog {
public:
    explicit TextureWindow(std::vector<ListTree::Column> columns) : tree(std::move(columns)) {}

    Bool CreateLayout() override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    void Timer(const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;

protected:
    enum Gadget : Int32 {
        updateButton = 13232,
        removeUnused,
        outerGroup = 13243,
        listGroup,
        propertiesView = 13250,
        memoryText = 13253,
        inAttributeManager = 13256,
        showProperties,
        autoUpdate,
        textureTree = 13769,
    };
    virtual void addControls() {} // between the list and the button below it
    virtual Bool isWanted(const TextureRow&) const { return true; }
    virtual void previewReplacement() {}
    void scan();

    TextureList textures;
    LinkTo<BaseDocument> document; // the active one at the last scan

private:
    void showRows();
    void showChecks();
    void showSelected();
    void setPropertiesPart(Int32 percent);

    TextureTree tree;
    Int32 propertiesPercent = 30;
    Bool propertiesFolded = false, updatePending = false;
};

class TextureDialog : public TextureWindow {
public:
    TextureDialog();
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool AskClose() override;

protected:
    void addControls() override;
    Bool isWanted(const TextureRow& row) const override;
    void previewReplacement() override;
};

class LayerDialog : public TextureWindow {
public:
    LayerDialog();

protected:
    void addControls() override { SetTitle("Lumora Texture Manager"); }
};
