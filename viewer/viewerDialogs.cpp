#include "viewer/viewerDialogs.h"

#include "core/dialogs.h"
#include "core/files/textFile.h"
#include "viewer/images/imageManager.h"

namespace {

class BufferNameDialog : public GeDialog {
public:
    explicit BufferNameDialog(RenderBuffer& image) : image(image) {}

    Bool CreateLayout() override {
        SetTitle("Rename selected");
        GroupBegin(0, layoutFlag::fillBoth, 1, 0, "Controls");
        addField(nameField, "Name:", image.name);
        addField(descriptionField, "Description:", image.description);
        AddButton(acceptButton, layoutFlag::fitWidth, 0, 0, "Accept");
        return GroupEnd();
    }
    Bool Command(Int32 id, const BaseContainer&) override {
        if (id != acceptButton) return true;
        GetString(nameField, image.name);
        GetString(descriptionField, image.description);
        return Close();
    }

private:
    enum Gadget : Int32 { acceptButton = 2, nameField = 1001, descriptionField };

    void addField(Int32 id, const char* label, const String& text) {
        constexpr Int32 kLabelWidth = 110, kFieldWidth = 120;
        GroupBegin(0, layoutFlag::fillWidth, 2);
        AddStaticText(0, layoutFlag::alignLeft, kLabelWidth, 0, label);
        AddEditText(id, layoutFlag::fillWidth, kFieldWidth);
        SetString(id, text);
        GroupEnd();
    }

    RenderBuffer& image;
};

class AgreementDialog : public GeDialog {
public:
    Bool CreateLayout() override {
        constexpr Int32 kWidth = 800, kHeight = 600, kReadOnly = 272;
        SetTitle("Lumora X For Cinema 4D License Agreement");
        AddButton(closeButton, layoutFlag::fitWidth, 0, 0, "Close");
        AddMultiLineText(textField, layoutFlag::fillBoth, kWidth, kHeight, kReadOnly);
        String text;
        readTextFile(GeGetPluginPath() + "res" + "license.txt", text);
        return SetString(textField, text);
    }
    Bool Command(Int32 id, const BaseContainer&) override { return id != closeButton || Close(); }

private:
    enum Gadget : Int32 { textField = 10123, closeButton = 10510 };
};

} // namespace

void renameStoredImage(RenderBuffer& image) {
    constexpr Int32 kWidth = 400, kHeight = 120;
    BufferNameDialog(image).Open(dialogType::dialogModal, -1, -1, -1, kWidth, kHeight, listWindow);
}

void showAgreement() {
    constexpr Int32 kX = 400, kY = 200, kSize = 800;
    AgreementDialog().Open(dialogType::dialogModal, -1, kX, kY, kSize, kSize);
}
