// The files that the host itself reads.
#pragma once

#include <string>

// The folder of the host's library, and the resources that lie beside that folder.
const std::string& libraryFolder();
const std::string& hostResources();
