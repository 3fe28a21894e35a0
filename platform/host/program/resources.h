// The files that the host itself reads.
#pragma once

#include <string>

// The folder of the host's library, and the resources that lie beside that folder.
const std::string& libraryFolder();
const std::string& hostResources();

// What a library in that folder offers under a name. For what brings many libraries of others, which would cost every
// start of the host half a second. Null, and a line in the console, when it is missing.
const void* loadLibrary(const std::string& library, const char* offer);
