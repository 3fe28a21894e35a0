// Grammar and meaning of a shader's text.
#pragma once

#include "osl/tokens.h"
#include "osl/types.h"

#include <map>

namespace Lumora::Osl {

struct Parameter {
    std::string name;
    Type type;
    bool output = false;
    Position at;
    std::optional<Constant> value;            // the default, when it is known before the shader runs
    std::map<std::string, Constant> metadata; // names in lower case
};

struct Shader {
    std::string name;
    std::vector<Parameter> parameters;
    std::vector<std::shared_ptr<const Structure>> structures; // that types point to
};

// The text's shader; what is wrong with it goes to the messages.
Shader parse(std::vector<Token> tokens, Messages& messages);

} // namespace Lumora::Osl
