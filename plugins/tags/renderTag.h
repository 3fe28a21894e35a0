// The host class of the module's tags: tables say which parameters they have, each tag adds what is special to it.
#pragma once

#include "c4d.h"
#include "catalogues/nodes/tags.h"
#include "plugins/pictureButtons.h"

#include <initializer_list>
#include <span>
#include <vector>

class RenderTag : public WithPictureButtons<TagData> {
public:
    Bool Init(BaseList2D* node) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;

protected:
    RenderTag(std::initializer_list<const nodes::Node*> tables, std::initializer_list<PictureButtons::Button> pictures)
        : WithPictureButtons(pictures), tables(tables) {}

    virtual Bool isShown(const BaseList2D*, const nodes::Row&) const { return true; }
    // What no table says, after the tables. False: the host gets what there is, and asks again.
    virtual Bool describe(BaseList2D*, Description*, const DescID* /*singleId*/) { return true; }
    // False: it failed. Help and node editor work by themselves.
    virtual Bool press(BaseList2D* node, Int32 button);

private:
    const std::vector<const nodes::Node*> tables;
};

template <class Tag>
Bool registerTag(Int32 id, Int32 name, Int32 info, const char* description, const char* icon) {
    return RegisterTagPlugin(
        id, GeLoadString(name), info, []() -> NodeData* { return new Tag; }, description,
        AutoFree(LoadIcon(icon)).get(), 0);
}
