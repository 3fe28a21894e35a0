// The live viewer.
#pragma once

#include "c4d.h"

class RenderDialog : public GeDialog {
public:
    enum Gadget : Int32 { stateText = 10609 };
};
