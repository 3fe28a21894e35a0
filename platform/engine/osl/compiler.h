// The front end for OSL: reads a shader's text, checks it, and finds out what inputs it has. Nothing is run.
#pragma once

#include "store/description.h"

namespace Lumora {

struct OslSource {
    std::string text;
    std::string path; // of the file that the text comes from; empty for a text in memory
    std::vector<std::string> includeFolders;
};

struct OslResult {
    bool ok = false;
    std::string messages; // "name:line: error: …", one a line
    std::string name;     // of the shader
    std::shared_ptr<const std::vector<PinDescription>> inputs;
};

OslResult compileOsl(const OslSource& source);

} // namespace Lumora
