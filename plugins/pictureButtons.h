// Buttons of a node that show a picture in place of a text.
#pragma once

#include "c4d.h"

#include <initializer_list>
#include <vector>

// Names for the classes that have such buttons.
struct ButtonPictures {
    static constexpr const char *kHelp = "helpWCmd.png", *kNodeEditor = "ngCmd.png";
    static constexpr Int32 kSmall = 32, kLarge = 48;
};

class PictureButtons {
public:
    struct Button {
        Int32 id;
        const char* file; // in the folder "res"
        Int32 size;
    };
    PictureButtons(std::initializer_list<Button> buttons) : buttons(buttons) {}

    // The answers to the host's questions; other elements and messages are left alone.
    void describe(Description* description) const;
    void answerMessage(Int32 type, void* data) const;
    void getParameter(const BaseList2D* node, const DescID& id, GeData& value, Int32& flags) const;
    void setParameter(const DescID& id, Int32& flags) const;

    // Help opens the page of the node's class, the node editor shows the node. Other buttons do nothing here.
    void press(BaseList2D& node, Int32 button) const;

private:
    Bool has(const DescID& id) const;
    const std::vector<Button> buttons;
};

// A class of the host with such buttons, which hold no values.
template <class HostClass>
class WithPictureButtons : public HostClass, protected ButtonPictures {
public:
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override {
        pictures.getParameter(node, id, value, flags);
        return HostClass::GetDParameter(node, id, value, flags);
    }
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override {
        pictures.setParameter(id, flags);
        return HostClass::SetDParameter(node, id, value, flags);
    }

protected:
    explicit WithPictureButtons(std::initializer_list<PictureButtons::Button> buttons) : pictures(buttons) {}
    const PictureButtons pictures;
};
