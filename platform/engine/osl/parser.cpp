#include "osl/parser.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Lumora::Osl {
namespace {

// The text makes no sense from here on. Caught in `parse`.
struct SyntaxError {};

struct Value {
    Type type;
    std::optional<Constant> constant;
    bool assignable = false;
    std::vector<Type> list; // of a value in braces: it fits what has such elements
    bool isList = false;
};

struct Function {
    Type result;
    std::vector<Parameter> parameters;
};

struct Operator {
    const char* sign;
    int rank;             // binds tighter the higher it is
    const char* function; // that structures may define
};
constexpr Operator kOperators[] = {
    {"||", 1, ""},    {"&&", 2, ""},   {"|", 3, "bitor"}, {"^", 4, "xor"},  {"&", 5, "bitand"}, {"==", 6, "eq"},
    {"!=", 6, "ne"},  {"<", 7, "lt"},  {">", 7, "gt"},    {"<=", 7, "le"},  {">=", 7, "ge"},    {"<<", 8, "shl"},
    {">>", 8, "shr"}, {"+", 9, "add"}, {"-", 9, "sub"},   {"*", 10, "mul"}, {"/", 10, "div"},   {"%", 10, "mod"}};
constexpr const char* kAssignments[] = {"=", "+=", "-=", "*=", "/=", "&=", "|=", "^=", "<<=", ">>="};
constexpr const char* kShaderKinds[] = {"shader", "surface", "displacement", "volume", "light"};
constexpr const char* kReserved[] = {"int",     "float",  "string",  "color",        "point",  "vector",  "normal",
                                     "matrix",  "void",   "struct",  "if",           "else",   "for",     "while",
                                     "do",      "return", "break",   "continue",     "output", "closure", "public",
                                     "private", "shader", "surface", "displacement", "volume"};

class Parser {
public:
    Parser(std::vector<Token> tokens, Messages& messages) : tokens(std::move(tokens)), messages(messages) {
        scopes.emplace_back();
        for (const GlobalVariable& global : globalVariables()) {
            Value& value = scopes.back()[global.name];
            value.type = global.type;
            value.assignable = !global.value;
            if (global.value) value.constant = Constant{{*global.value, *global.value, *global.value}, {}};
        }
    }

    Shader program() {
        Shader shader;
        while (now().kind != Token::end) {
            if (take(";")) continue;
            const Position at = now().at;
            if (take("struct")) {
                structure();
            } else if (isShader()) {
                Shader next = shaderHere();
                if (!shader.name.empty()) messages.error(at, "there is a second shader, '" + next.name + "'");
                shader = std::move(next);
            } else {
                function();
            }
        }
        if (shader.name.empty()) messages.error(now().at, "there is no shader");
        shader.structures = std::move(madeStructures);
        return shader;
    }

private:
    // ---- tokens

    const Token& now(std::size_t ahead = 0) const { return tokens[std::min(at + ahead, tokens.size() - 1)]; }
    bool take(const char* sign) {
        if (!now().is(sign)) return false;
        at++;
        return true;
    }
    [[noreturn]] void refuse(const std::string& expected) {
        const Token& token = now();
        messages.error(token.at, "expected " + expected + " before " +
                                     (token.kind == Token::end ? "the end" : "'" + token.spelling + "'"));
        throw SyntaxError();
    }
    void need(const char* sign) {
        if (!take(sign)) refuse("'" + std::string(sign) + "'");
    }
    std::string newName() {
        const auto reserved = [&](const char* word) { return now().spelling == word; };
        if (now().kind != Token::identifier || std::any_of(std::begin(kReserved), std::end(kReserved), reserved))
            refuse("a name");
        return tokens[at++].spelling;
    }

    // Keeps deep nesting, from damaged or made-up texts, off the stack.
    struct Depth {
        explicit Depth(Parser& parser) : depth(parser.depth) {
            if (++depth > 400) {
                messagesOf(parser).error(parser.now().at, "nested too deeply");
                depth--;
                throw SyntaxError();
            }
        }
        ~Depth() { depth--; }
        static Messages& messagesOf(Parser& parser) { return parser.messages; }
        int& depth;
    };

    // ---- types

    bool isType(std::size_t ahead = 0) const {
        static constexpr const char* words[] = {"int",    "float",  "string", "color", "point",
                                                "vector", "normal", "matrix", "void",  "closure"};
        const Token& token = now(ahead);
        return token.kind == Token::identifier &&
               (structures.contains(token.spelling) ||
                std::any_of(std::begin(words), std::end(words), [&](const char* w) { return token.spelling == w; }));
    }

    Type typeHere() {
        take("struct");
        if (!isType()) refuse("a type");
        const std::string name = tokens[at++].spelling;
        if (const auto found = structures.find(name); found != structures.end())
            return {Type::structure, -1, found->second.get()};
        if (name == "closure") {
            need("color");
            return {Type::closure};
        }
        static const std::map<std::string_view, Type::Base> bases = {
            {"int", Type::integer},   {"float", Type::real},    {"string", Type::text},
            {"color", Type::color},   {"point", Type::point},   {"vector", Type::vector},
            {"normal", Type::normal}, {"matrix", Type::matrix}, {"void", Type::nothing}};
        return {bases.at(name)};
    }

    // The brackets behind a name.
    Type arrayOf(Type type) {
        if (!now().is("[") || now(1).is("[")) return type;
        need("[");
        type.array = 0;
        if (!now().is("]")) {
            const Value length = expression();
            const double number = length.constant ? length.constant->numbers[0] : 1;
            if (length.type.base != Type::integer && length.type.base != Type::unknown)
                messages.error(now().at, "the length of an array is an int");
            else if (number < 1 || number > 1e6)
                messages.error(now().at, "an array has at least one element");
            else
                type.array = int(number);
        }
        need("]");
        return type;
    }

    void structure() {
        auto made = std::make_shared<Structure>();
        made->name = newName();
        need("{");
        while (!take("}")) {
            const Type type = typeHere();
            do {
                const std::string name = newName();
                made->fields.emplace_back(name, arrayOf(type));
            } while (take(","));
            need(";");
        }
        take(";");
        structures[made->name] = made;
        madeStructures.push_back(std::move(made));
    }

    // ---- names

    void declare(const std::string& name, Value value, const Position& where) {
        if (!scopes.back().emplace(name, std::move(value)).second)
            messages.error(where, "'" + name + "' is declared twice");
    }
    const Value* find(const std::string& name) const {
        for (auto scope = scopes.rbegin(); scope != scopes.rend(); ++scope)
            if (const auto found = scope->find(name); found != scope->end()) return &found->second;
        return nullptr;
    }

    // ---- shaders and functions

    bool isShader() const {
        return now(1).kind == Token::identifier && std::any_of(std::begin(kShaderKinds), std::end(kShaderKinds),
                                                               [&](const char* k) { return now().is(k); });
    }

    Shader shaderHere() {
        at++;
        Shader shader;
        shader.name = newName();
        scopes.emplace_back();
        metadata();
        shader.parameters = parameters(true);
        metadata();
        result = {Type::nothing};
        block();
        scopes.pop_back();
        return shader;
    }

    void function() {
        Function function;
        function.result = typeHere();
        while (take("[")) need("]");
        const std::string name = newName();
        scopes.emplace_back();
        function.parameters = parameters(false);
        metadata();
        const Type outer = std::exchange(result, function.result);
        functions.emplace(name, function); // before its body: it may call itself in a message of its own
        if (!take(";")) block();
        result = outer;
        scopes.pop_back();
    }

    std::vector<Parameter> parameters(bool ofShader) {
        std::vector<Parameter> list;
        need("(");
        while (!take(")")) {
            Parameter parameter;
            parameter.output = take("output");
            parameter.at = now().at;
            const Type type = typeHere();
            if (type.base == Type::nothing && now().is(")")) continue; // "(void)"
            parameter.name = newName();
            parameter.type = arrayOf(type);
            if (take("=")) {
                const Value value = initializer();
                checkFit(value, parameter.type, parameter.at, "the default of '" + parameter.name + "'");
                parameter.value = value.constant;
            } else if (ofShader) {
                messages.error(parameter.at, "'" + parameter.name + "' needs a default");
            }
            parameter.metadata = metadata();
            Value variable{parameter.type, {}, true};
            declare(parameter.name, std::move(variable), parameter.at);
            list.push_back(std::move(parameter));
            if (!now().is(")")) need(",");
        }
        return list;
    }

    std::map<std::string, Constant> metadata() {
        std::map<std::string, Constant> data;
        if (!now().is("[") || !now(1).is("[")) return data;
        at += 2;
        while (!now().is("]")) {
            arrayOf(typeHere());
            std::string name = newName();
            for (char& c : name) c = char(std::tolower(static_cast<unsigned char>(c)));
            need("=");
            const Value value = initializer();
            if (value.constant) data[name] = *value.constant;
            if (!now().is("]")) need(",");
        }
        need("]");
        need("]");
        return data;
    }

    // ---- statements

    void block() {
        need("{");
        scopes.emplace_back();
        while (!take("}")) {
            if (now().kind == Token::end) refuse("'}'");
            statement();
        }
        scopes.pop_back();
    }

    void statement() {
        const Depth guard(*this);
        if (take(";")) return;
        if (now().is("{")) return block();
        if (take("if")) {
            condition();
            inner();
            if (take("else")) inner();
        } else if (take("while")) {
            condition();
            loop();
        } else if (take("do")) {
            loop();
            need("while");
            condition();
            need(";");
        } else if (take("for")) {
            scopes.emplace_back();
            need("(");
            if (!take(";")) statement(); // its semicolon with it
            if (!now().is(";")) checkTruth(list());
            need(";");
            if (!now().is(")")) list();
            need(")");
            loop();
            scopes.pop_back();
        } else if (now().is("break") || now().is("continue")) {
            if (loops == 0) messages.error(now().at, "'" + now().spelling + "' stands outside a loop");
            at++;
            need(";");
        } else if (take("return")) {
            const Position where = now().at;
            if (now().is(";")) {
                if (result.base != Type::nothing) messages.error(where, "the function returns " + result.name());
            } else {
                const Value value = initializer();
                if (result.base == Type::nothing)
                    messages.error(where, "there is nothing to return a value to");
                else
                    checkFit(value, result, where, "the result");
            }
            need(";");
        } else if (isDeclaration()) {
            declaration();
        } else {
            list();
            need(";");
        }
    }

    void inner() {
        scopes.emplace_back();
        statement();
        scopes.pop_back();
    }
    void loop() {
        loops++;
        inner();
        loops--;
    }
    void condition() {
        need("(");
        checkTruth(list());
        need(")");
    }

    // "vector(1) * 2;" begins with a type too, but its name is followed by a bracket.
    bool isDeclaration() const { return now().is("struct") || (isType() && !now(1).is("(")); }

    void declaration() {
        const std::size_t start = at;
        const Type type = typeHere();
        if (now().kind == Token::identifier && now(1).is("(")) { // a function within a function
            at = start;
            return function();
        }
        if (type.base == Type::nothing) messages.error(now().at, "a variable has a type other than void");
        do {
            const Position where = now().at;
            const std::string name = newName();
            const Type full = arrayOf(type);
            if (take("=")) checkFit(initializer(), full, where, "'" + name + "'");
            declare(name, {full, {}, true}, where);
        } while (take(","));
        need(";");
    }

    // ---- checks

    void checkFit(const Value& value, const Type& wanted, const Position& where, const std::string& what) {
        if (value.isList) {
            if (wanted.array >= 0 || wanted.base == Type::unknown) {
                for (const Type& element : value.list)
                    if (fit(element, wanted.element()) == Fit::none)
                        return messages.error(where, what + " cannot hold " + element.name());
                if (wanted.array > 0 && int(value.list.size()) > wanted.array)
                    messages.error(where, what + " has too many elements");
            } else if (wanted.fields && value.list.size() > wanted.fields->fields.size()) {
                messages.error(where, what + " has too many elements");
            }
            return;
        }
        if (fit(value.type, wanted) == Fit::none)
            messages.error(where, what + " is " + wanted.name() + ", not " + value.type.name());
    }

    void checkTruth(const Value& value) {
        const bool fits =
            value.type.array < 0 && value.type.base != Type::nothing && value.type.base != Type::structure;
        if (!fits) messages.error(now().at, value.type.name() + " is no condition");
    }

    // ---- expressions

    Value initializer() {
        if (!now().is("{")) return expression();
        const Depth guard(*this);
        need("{");
        Value value;
        value.isList = true;
        while (!take("}")) {
            const Value element = initializer();
            if (!value.constant && element.constant && value.list.empty()) value.constant = element.constant;
            value.list.push_back(element.isList ? Type() : element.type);
            if (!now().is("}")) need(",");
        }
        return value;
    }

    // Expressions with commas between them: the last one counts. Three numbers in brackets may be a vector of metadata.
    Value list() {
        std::vector<Value> values{expression()};
        while (take(",")) values.push_back(expression());
        Value last = values.back();
        if (values.size() == 3 && values[0].constant && values[1].constant && last.constant) {
            for (std::size_t i = 0; i < 3; i++) last.constant->numbers[i] = values[i].constant->numbers[0];
            last.type = {};
        }
        return last;
    }

    Value expression() {
        const Depth guard(*this);
        const Position where = now().at;
        Value left = binary(1);
        if (take("?")) {
            checkTruth(left);
            const Value yes = expression();
            need(":");
            const Value no = expression();
            if (fit(yes.type, no.type) == Fit::none && fit(no.type, yes.type) == Fit::none)
                messages.error(where, "'?' chooses between " + yes.type.name() + " and " + no.type.name());
            return {fit(yes.type, no.type) == Fit::none ? yes.type : no.type};
        }
        for (const char* sign : kAssignments) {
            if (!take(sign)) continue;
            if (!left.assignable) messages.error(where, "this cannot be written to");
            const Value right = initializer();
            if (*sign == '=')
                checkFit(right, left.type, where, "the variable");
            else if (const std::string operation(sign, std::string_view(sign).size() - 1); !right.isList)
                checkFit(combine(left, right, operation, where), left.type, where, "the variable");
            return {left.type};
        }
        return left;
    }

    Value binary(int rank) {
        Value left = unary();
        for (;;) {
            const Operator* found = nullptr;
            for (const Operator& op : kOperators)
                if (now().is(op.sign) && op.rank >= rank) found = &op;
            if (!found) return left;
            const Position where = tokens[at++].at;
            const Value right = binary(found->rank + 1);
            left = combine(left, right, found->sign, where);
        }
    }

    Value combine(const Value& a, const Value& b, const std::string& sign, const Position& where) {
        const auto& op =
            *std::find_if(std::begin(kOperators), std::end(kOperators), [&](auto& o) { return sign == o.sign; });
        if (a.type.base == Type::unknown || b.type.base == Type::unknown)
            return {op.rank < 8 ? Type{Type::integer} : Type()};
        if (a.type.base == Type::structure || b.type.base == Type::structure) {
            const std::string name = "__operator__" + std::string(op.function) + "__";
            if (const Function* function = overload(name, {a, b})) return {function->result};
        }
        const auto plain = [](const Type& t) {
            return t.array < 0 && t.base != Type::nothing && t.base != Type::structure;
        };
        const bool texts = a.type.base == Type::text && b.type.base == Type::text;
        const bool text = a.type.base == Type::text || b.type.base == Type::text;
        const bool whole = a.type.base == Type::integer && b.type.base == Type::integer;
        const bool closure = a.type.base == Type::closure || b.type.base == Type::closure;
        bool fits = plain(a.type) && plain(b.type) && (!text || (texts && op.rank == 6));
        if (sign == "%" || (op.rank >= 3 && op.rank <= 5) || op.rank == 8) fits = whole;
        if (closure) fits = fits && (sign == "*" || sign == "+");
        if (!fits) {
            messages.error(where, "'" + sign + "' does not go with " + a.type.name() + " and " + b.type.name());
            return {};
        }
        if (op.rank < 8) return {{Type::integer}};
        Value result{whole ? Type{Type::integer} : Type{Type::real}};
        for (const Type& type : {b.type, a.type})
            if (!type.isNumber()) result.type = type;
        if (a.type.base == Type::matrix || b.type.base == Type::matrix) result.type = {Type::matrix};
        if (closure) result.type = {Type::closure};
        if (a.constant && b.constant) {
            result.constant.emplace();
            for (std::size_t i = 0; i < 3; i++) {
                const double x = a.constant->numbers[i], y = b.constant->numbers[i];
                double& to = result.constant->numbers[i];
                to = sign == "+"             ? x + y
                     : sign == "-"           ? x - y
                     : sign == "*"           ? x * y
                     : sign == "/" && y != 0 ? x / y
                                             : 0;
                if (whole) to = std::trunc(to);
            }
        }
        return result;
    }

    Value unary() {
        const Depth guard(*this);
        const Position where = now().at;
        for (const char* sign : {"-", "+", "!", "~"}) {
            if (!take(sign)) continue;
            Value value = unary();
            value.assignable = false;
            if (value.type.base == Type::structure && *sign == '-')
                if (const Function* function = overload("__operator__neg__", {value})) return {function->result};
            if (value.type.array >= 0 || value.type.base == Type::text || value.type.base == Type::nothing ||
                value.type.base == Type::structure || (*sign == '~' && value.type.base > Type::integer))
                messages.error(where, "'" + std::string(sign) + "' does not go with " + value.type.name());
            if (*sign == '-' && value.constant)
                for (double& number : value.constant->numbers) number = -number;
            if (*sign == '!') return {{Type::integer}};
            return value;
        }
        for (const char* sign : {"++", "--"})
            if (take(sign)) return step(unary(), where);
        if (now().is("(") && isType(1) && !now(2).is("(")) { // "(float)xy[0]"
            need("(");
            const Type type = arrayOf(typeHere());
            need(")");
            Value value = unary();
            const bool cast =
                fit(value.type, type) != Fit::none || (type.base == Type::integer && value.type.isNumber());
            if (!cast) messages.error(where, value.type.name() + " cannot become " + type.name());
            return {type, value.constant};
        }
        return postfix(primary());
    }

    Value step(const Value& value, const Position& where) {
        if (!value.assignable || !(value.type.isNumber() || value.type.base == Type::unknown))
            messages.error(where, "only variables with a number can be counted up or down");
        return {value.type};
    }

    Value postfix(Value value) {
        for (;;) {
            const Position where = now().at;
            if (now().is("[") && !now(1).is("[")) {
                need("[");
                const Value index = expression();
                need("]");
                if (index.type.base != Type::integer && index.type.base != Type::unknown)
                    messages.error(where, "an index is an int, not " + index.type.name());
                Type type;
                if (value.type.array >= 0)
                    type = value.type.element();
                else if (value.type.isTriple())
                    type = {Type::real};
                else if (value.type.base != Type::matrix && value.type.base != Type::unknown)
                    messages.error(where, value.type.name() + " has no elements");
                value = {type, {}, value.assignable};
            } else if (take(".")) {
                value = {fieldOf(value.type, where), {}, value.assignable};
            } else if (take("++") || take("--")) {
                value = step(value, where);
            } else {
                return value;
            }
        }
    }

    Type fieldOf(const Type& type, const Position& where) {
        if (now().kind != Token::identifier) refuse("the name of a field");
        const std::string name = tokens[at++].spelling;
        if (type.base == Type::unknown) return {};
        if (type.isTriple() && name.size() == 1 && std::string_view("xyzrgb").find(name) != std::string_view::npos)
            return {Type::real};
        if (type.base == Type::structure && type.array < 0)
            for (const auto& [field, fieldType] : type.fields->fields)
                if (field == name) return fieldType;
        messages.error(where, type.name() + " has no field '" + name + "'");
        return {};
    }

    Value primary() {
        const Token& token = now();
        if (token.kind == Token::integer || token.kind == Token::real) {
            at++;
            const double n = token.number;
            return {{token.kind == Token::integer ? Type::integer : Type::real}, Constant{{n, n, n}, {}}};
        }
        if (token.kind == Token::text) {
            Constant constant;
            while (now().kind == Token::text) constant.text += tokens[at++].spelling; // neighbours are one text
            return {{Type::text}, std::move(constant)};
        }
        if (take("(")) {
            Value value = list();
            need(")");
            value.assignable = false;
            return value;
        }
        if (isType()) return construct();
        if (token.kind != Token::identifier) refuse("an expression");
        const std::string name = newName();
        if (now().is("(")) return call(name, token.at);
        if (const Value* found = find(name)) return *found;
        messages.error(token.at, "'" + name + "' is not declared");
        declare(name, {{}, {}, true}, token.at); // told once
        return {{}, {}, true};
    }

    std::vector<Value> arguments() {
        std::vector<Value> values;
        need("(");
        while (!take(")")) {
            values.push_back(initializer());
            if (!now().is(")")) need(",");
        }
        return values;
    }

    // color(1, 0, 0), vec3(a, b, c)
    Value construct() {
        const Position where = now().at;
        const Type type = typeHere();
        const std::vector<Value> values = arguments();
        if (type.base == Type::structure) {
            if (values.size() > type.fields->fields.size())
                messages.error(where, type.name() + " has fewer fields");
            else
                for (std::size_t i = 0; i < values.size(); i++)
                    checkFit(values[i], type.fields->fields[i].second, where, "'" + type.fields->fields[i].first + "'");
            return {type};
        }
        const bool space = !values.empty() && values[0].type.base == Type::text;
        const std::size_t numbers = values.size() - space;
        const bool count = type.isTriple()             ? numbers == 1 || numbers == 3
                           : type.base == Type::matrix ? !values.empty()
                                                       : values.size() == 1;
        if (!count) messages.error(where, type.name() + " is not made of " + std::to_string(values.size()) + " values");
        if (type.base != Type::matrix && type.base != Type::text)
            for (std::size_t i = space; i < values.size(); i++) {
                const Type& from = values[i].type;
                if (from.base == Type::text || from.base == Type::structure || from.base == Type::nothing ||
                    (numbers == 3 && fit(from, {Type::real}) == Fit::none))
                    messages.error(where, type.name() + " is not made of " + from.name());
            }
        Value result{type};
        const auto known = [](const Value& v) { return v.constant.has_value(); };
        if (!space && std::all_of(values.begin(), values.end(), known) && (numbers == 1 || numbers == 3)) {
            result.constant = values[0].constant;
            for (std::size_t i = 0; numbers == 3 && i < 3; i++)
                result.constant->numbers[i] = values[i].constant->numbers[0];
        }
        return result;
    }

    // The function of that name that takes the arguments: exactly, else with conversions.
    const Function* overload(const std::string& name, const std::vector<Value>& values) const {
        const Function* converted = nullptr;
        const auto [first, last] = functions.equal_range(name);
        for (auto f = first; f != last; ++f) {
            const auto& parameters = f->second.parameters;
            if (parameters.size() != values.size()) continue;
            Fit worst = Fit::exact;
            for (std::size_t i = 0; i < values.size(); i++)
                worst = std::min(worst, values[i].isList ? Fit::converted : fit(values[i].type, parameters[i].type));
            if (worst == Fit::exact) return &f->second;
            if (worst == Fit::converted && !converted) converted = &f->second;
        }
        return converted;
    }

    Value call(const std::string& name, const Position& where) {
        const std::vector<Value> values = arguments();
        if (const Function* function = overload(name, values)) {
            for (std::size_t i = 0; i < values.size(); i++)
                if (function->parameters[i].output && !values[i].assignable)
                    messages.error(where, "'" + name + "' writes to '" + function->parameters[i].name + "'");
            return {function->result};
        }
        std::string types;
        std::vector<Type> list;
        for (const Value& value : values) {
            types += (types.empty() ? "" : ", ") + value.type.name();
            list.push_back(value.type);
        }
        const BuiltIn* builtIn = findBuiltIn(name);
        const bool counts = builtIn && int(values.size()) >= builtIn->least &&
                            (builtIn->most < 0 || int(values.size()) <= builtIn->most);
        const bool structures =
            std::any_of(list.begin(), list.end(), [](const Type& t) { return t.base == Type::structure; });
        if (counts && !structures) return {resultOf(*builtIn, list)};
        if (builtIn || functions.contains(name))
            messages.error(where, "'" + name + "' does not take (" + types + ")");
        else
            messages.error(where, "there is no function '" + name + "'");
        return {};
    }

    std::vector<Token> tokens;
    std::size_t at = 0;
    Messages& messages;
    std::vector<std::map<std::string, Value>> scopes;
    std::map<std::string, std::shared_ptr<const Structure>> structures;
    std::vector<std::shared_ptr<const Structure>> madeStructures;
    std::multimap<std::string, Function> functions;
    Type result{Type::nothing}; // of the function around
    int loops = 0, depth = 0;
};

} // namespace

Shader parse(std::vector<Token> tokens, Messages& messages) {
    Parser parser(std::move(tokens), messages);
    try {
        return parser.program();
    } catch (const SyntaxError&) {
        return {};
    }
}

} // namespace Lumora::Osl
