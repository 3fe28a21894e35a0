// Python code, run by the host to its end. Errors in it are the host's to report.
#pragma once

#include "c4d.h"

void runPythonFile(const Filename& file);
