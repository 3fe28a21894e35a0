// The script node. There is no interpreter: a run is noted with its code, and a test can stand in for it.
#pragma once

#include <functional>
#include <vector>

#include "c4d/string.h"

std::vector<String> scriptRuns();
void onScript(std::function<void(const String& code)> run); // none: back to noting only
