// The text of a shader as tokens, after includes, macros and conditions.
#pragma once

#include "osl/compiler.h"

#include <memory>

namespace Lumora::Osl {

struct Position {
    std::shared_ptr<const std::string> file;
    int line = 1;
};

// Collects what is to be told about a text.
class Messages {
public:
    void error(const Position& at, const std::string& text) { add(at, "error: " + text), errors++; }
    void warning(const Position& at, const std::string& text) { add(at, "warning: " + text); }
    bool failed() const { return errors > 0; }
    const std::string& text() const { return all; }

private:
    void add(const Position& at, const std::string& message);
    std::string all;
    int errors = 0;
};

struct Opened; // preprocessor.cpp

struct Token {
    enum Kind { end, identifier, integer, real, text, sign };
    Kind kind = end;
    std::string spelling; // of a text: without its quotes, escapes resolved
    Position at;
    double number = 0;
    bool spaceBefore = false, lineStart = false;
    std::shared_ptr<const Opened> opened = nullptr;
    const char* fault = nullptr; // to be told unless the text is left out

    bool is(const char* sign) const { return (kind == Token::sign || kind == identifier) && spelling == sign; }
};

std::vector<Token> preprocess(const OslSource& source, Messages& messages);

} // namespace Lumora::Osl
