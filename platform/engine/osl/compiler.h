// Compiles OSL: reads a shader's text, checks it, and finds out what inputs it has.
#pragma once

#include "store/description.h"

namespace Lumora {

namespace Osl {
struct Program;
}

struct OslSource {
    std::string text;
    std::string path; // of the file that the text comes from; empty for a text in memory
    std::vector<std::string> includeFolders;
};

// A shader that can run. Its pins stand for the inputs of the program, in their order.
struct OslScript {
    std::vector<PinDescription> pins;
    std::shared_ptr<const Osl::Program> program;
};

struct OslResult {
    bool ok = false;
    std::string messages;                    // "name:line: error: …", one a line
    std::string name;                        // of the shader
    std::shared_ptr<const OslScript> script; // null when it failed
};

OslResult compileOsl(const OslSource& source);

} // namespace Lumora
