// A shader's text as a tree: what was written, before anybody asks what it means.
#pragma once

#include "osl/tokens.h"

namespace Lumora::Osl {

struct Expression {
    enum Kind {
        number,     // `value`; `whole` without a fraction
        text,       // `word`
        name,       // `word`
        braces,     // {a, b}
        sequence,   // a, b
        unary,      // -a
        binary,     // a + b
        assignment, // a += b; `word` is the operation in front of the sign, or empty
        choice,     // a ? b : c
        call,       // word(a, b)
        construct,  // color(a, b), (float)a; `word` is the type
        element,    // a[b]
        field,      // a.word
        step,       // ++a, a++; `value` is 1 or -1, `whole` when the old value counts
    };
    Kind kind = number;
    Position at;
    std::string word;
    double value = 0;
    bool whole = false;
    int height = 1;
    std::vector<Expression> parts;
};

struct Declaration {
    enum Array { none, open, sized };
    Position at;
    std::string type, name;
    Array array = none;
    bool output = false;
    std::vector<Expression> length, initial; // none or one
    std::vector<Declaration> metadata;
};

struct FunctionText;

struct Statement {
    enum Kind { expression, declaration, block, condition, loop, leave, repeat, result, innerFunction };
    Kind kind = block;
    Position at;
    bool testLast = false;               // of a loop: it runs once before the test
    std::vector<Expression> test, value; // none or one; the value of a loop is its step
    std::vector<Declaration> declarations;
    std::vector<Statement> first, inner; // of a loop; of a condition: then, else
    std::shared_ptr<const FunctionText> function;
};

struct Structured {
    Position at;
    std::string name;
    std::vector<Declaration> fields;
};

struct FunctionText {
    Position at;
    std::string result, name;
    std::vector<Declaration> parameters;
    std::vector<Statement> body; // none: it follows later
};

struct ShaderText {
    std::vector<Structured> structures;
    std::vector<Declaration> constants;
    std::vector<FunctionText> functions;
    FunctionText shader;
    std::string kind; // of the shader
};

// Empty, with a message, when the text follows no grammar.
ShaderText parse(std::vector<Token> tokens, Messages& messages);

} // namespace Lumora::Osl
