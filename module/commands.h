// The module's one-click commands.
#pragma once

#include "c4d.h"

class FunctionCommand : public CommandData {
public:
    explicit FunctionCommand(Bool (*run)()) : run(run) {}
    Bool Execute(BaseDocument*, GeDialog*) override { return run(); }

private:
    Bool (*run)();
};

void RegisterCommands(); // a command that the host refuses is left out
