// Sky, sun and environment on one of the render target's two environment pins.
#pragma once

#include "c4d.h"

class EnvironmentLinker {
public:
    void setTargetPin(Bool second);
    void setDocument(BaseDocument* document);
    void reset();
};
