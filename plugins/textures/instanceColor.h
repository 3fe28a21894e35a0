// Gives each instance a colour of its own: from an image, or from the object that made the instances.
#pragma once

#include "plugins/textures/imageFileNode.h"

class InstanceColor : public ImageFileNode {
public:
    Bool Init(BaseList2D* node) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;
    Vector Output(BaseShader* shader, ChannelData* data) override;

protected:
    void press(BaseList2D* node, Int32 button, const String& formerFile) override;
};
