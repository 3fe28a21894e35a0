// Python code, run by the host.
#pragma once

#include "c4d.h"

void runPythonFile(const Filename& file);
void runTestScript(); // asks the user for the file
