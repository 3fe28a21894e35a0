// The commands of the controller that the module's menu lists.
#pragma once

#include "c4d.h"

void registerControllerCommands(); // a command that the host refuses is logged and left out
