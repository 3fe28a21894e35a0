// The main loop of the module: serves core messages and timer ticks on the GUI thread.
#pragma once

#include "c4d.h"

class LiveMessageData : public MessageData {
public:
    Int32 GetTimer() override { return 500; }
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
};
