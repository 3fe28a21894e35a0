/*
 * Recursive descent over a finished token list: `parse` gives the tokens to a `Parser`, whose
 * `program` collects structures, constants, functions and one shader into a `ShaderText`. The
 * reading methods share the index `at`, start at it and leave it behind what they have read; they
 * decide by looking at most two tokens ahead and never go back. Declarations and statements lead
 * down to `expression`, which sorts operators by rank in `binary` and ends in `primary`. A syntax
 * error is first written to the messages and then thrown, so the first one gives up the whole text
 * and the caller gets an empty result.
 */
#include "osl/tree.h"

#include <algorithm>
#include <set>

namespace Lumora::Osl {
namespace {

// The text makes no sense from here on. Caught in `parse`.
struct SyntaxError {};

struct Operator {
    const char* sign;
    int rank; // binds tighter the higher it is
};
// `expression` starts `binary` at rank 1, so a sign of a lower rank would never be read. `or` and
// `and` share the ranks of `||` and `&&` and enter the tree as those signs.
constexpr Operator kOperators[] = {{"||", 1}, {"or", 1}, {"&&", 2}, {"and", 2}, {"|", 3},  {"^", 4},  {"&", 5},
                                   {"==", 6}, {"!=", 6}, {"<", 7},  {">", 7},   {"<=", 7}, {">=", 7}, {"<<", 8},
                                   {">>", 8}, {"+", 9},  {"-", 9},  {"*", 10},  {"/", 10}, {"%", 10}};
// Each must end in `=`, because `expression` cuts off the last character to get the operator:
// "<<=" gives "<<" and "=" gives an empty word.
constexpr const char* kAssignments[] = {"=", "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^=", "<<=", ">>="};
// These words are not reserved. A variable may be called `light`, so `program` takes one as a
// shader's kind only with a name behind it.
constexpr const char* kShaderKinds[] = {"shader", "surface", "displacement", "volume", "light"};
// `closure` stands here so that `isType` accepts it and `type` can refuse it with a message of its
// own.
constexpr const char* kTypes[] = {"int",    "float",  "string", "color", "point",
                                  "vector", "normal", "matrix", "void",  "closure"};
constexpr const char* kReserved[] = {"struct", "if",     "else",  "for",      "while",
                                     "do",     "return", "break", "continue", "output"};
// Words of other languages that change nothing here.
constexpr const char* kQualifiers[] = {"const", "static", "inline", "uniform", "varying"};

template <std::size_t N>
bool isOneOf(const Token& token, const char* const (&words)[N]) {
    return std::any_of(std::begin(words), std::end(words), [&](const char* word) { return token.is(word); });
}

// For one use: `program` moves the result out. The tokens must close with one of kind `end`, where
// `program` stops and which `now` gives for any place beyond the list.
class Parser {
public:
    // `closure color a` is stored as `color a`. A `closure` with something else behind it stays in
    // the list and is refused by `type`.
    Parser(std::vector<Token> all, Messages& messages) : messages(messages) {
        tokens.reserve(all.size());
        for (Token& token : all) {
            // A "closure color" is used as a color is.
            if (token.is("color") && !tokens.empty() && tokens.back().is("closure")) tokens.pop_back();
            tokens.push_back(std::move(token));
        }
    }

    // The third token tells `float a = 1;`, a constant, from `float a(`, a function. What fits no
    // test goes to `function`, whose own checks refuse what is none.
    ShaderText program() {
        while (now().kind != Token::end) {
            if (take(";") || takeQualifier()) continue;
            if (now().is("struct") && now(2).is("{")) {
                // Steps over `struct`, since `structure` starts at the name.
                at++;
                structure();
            } else if (isOneOf(now(), kShaderKinds) && now(1).kind == Token::identifier) {
                shader();
            } else if (isType() && now(1).kind == Token::identifier && !now(2).is("(")) {
                declarations(made.constants);
            } else {
                made.functions.push_back(function());
            }
        }
        if (made.shader.name.empty()) messages.error(now().at, "there is no shader");
        return std::move(made);
    }

private:
    // ---- tokens

    const Token& now(std::size_t ahead = 0) const { return tokens[std::min(at + ahead, tokens.size() - 1)]; }
    // Moves on only when the sign is there, so that calls can be chained as tests without losing a
    // token.
    bool take(const char* sign) {
        if (!now().is(sign)) return false;
        at++;
        return true;
    }
    // A qualifier counts only with a word behind it. The answer is added to `at` as 0 or 1.
    bool takeQualifier() {
        const bool is = isOneOf(now(), kQualifiers) && now(1).kind == Token::identifier;
        at += is;
        return is;
    }
    // Writes the message before it throws, because `parse` catches the error without adding one.
    [[noreturn]] void refuse(const std::string& expected) {
        const Token& token = now();
        messages.error(token.at, "expected " + expected + " before " +
                                     (token.kind == Token::end ? "the end" : "'" + token.spelling + "'"));
        throw SyntaxError();
    }
    void need(const char* sign) {
        if (!take(sign)) refuse("'" + std::string(sign) + "'");
    }
    // Refuses reserved words and the built-in types, but not the names of structures.
    std::string newName() {
        if (now().kind != Token::identifier || isOneOf(now(), kReserved) || isOneOf(now(), kTypes)) refuse("a name");
        return tokens[at++].spelling;
    }

    // Keeps deep nesting, from damaged or made-up texts, off the stack.
    struct Depth {
        // Guards stand in `statement`, `initializer`, `expression` and `unary`, which nested text
        // must pass through. A pair of brackets costs two levels, one in `expression` and one in
        // `unary`, so nearly 200 pairs inside each other reach the limit.
        explicit Depth(Parser& parser) : depth(parser.depth) {
            if (++depth > 400) {
                parser.messages.error(parser.now().at, "nested too deeply");
                // No destructor runs for an object whose constructor throws, so the level is given
                // back here.
                depth--;
                throw SyntaxError();
            }
        }
        ~Depth() { depth--; }
        int& depth;
    };

    // ---- declarations

    bool isType(std::size_t ahead = 0) const {
        // The name of a structure is a type only from the end of its text on; before that it is a
        // plain name.
        return now(ahead).kind == Token::identifier &&
               (isOneOf(now(ahead), kTypes) || structures.contains(now(ahead).spelling));
    }
    std::string type() {
        take("struct");
        if (!isType()) refuse("a type");
        // The constructor has dropped each `closure` in front of `color`, so one that is left has
        // no `color` behind it.
        if (now().is("closure")) {
            messages.error(now().at, "closures are of type 'closure color'");
            throw SyntaxError();
        }
        return tokens[at++].spelling;
    }

    // Name, brackets, value.
    Declaration declaration(const std::string& type) {
        Declaration made;
        made.at = now().at;
        made.type = type;
        made.name = newName();
        // Two opening brackets begin metadata, not a length, and are left for the caller to read.
        if (now().is("[") && !now(1).is("[")) {
            need("[");
            // `a[]` is open and has no length; `a[3]` is sized and keeps the 3 as an expression,
            // not yet worked out.
            made.array = now().is("]") ? Declaration::open : Declaration::sized;
            if (!now().is("]")) made.length.push_back(expression());
            need("]");
        }
        // `initializer` stops at a comma, so `a = 1, b = 2` makes two declarations and not one
        // with a sequence as its value.
        if (take("=")) made.initial.push_back(initializer());
        return made;
    }
    void declarations(std::vector<Declaration>& list) {
        while (takeQualifier()) {
        }
        // The type is read once and holds for the whole row, while brackets belong to one name:
        // `float a, b[2];` has one array.
        const std::string of = type();
        do list.push_back(declaration(of));
        while (take(","));
        need(";");
    }

    void structure() {
        Structured structure;
        structure.at = now().at;
        structure.name = newName();
        need("{");
        while (!take("}")) declarations(structure.fields);
        take(";");
        // Comes after the fields, so a structure cannot have a field of its own type. One written
        // inside a function lands in the same lists and stays known to the end of the text.
        structures.insert(structure.name);
        made.structures.push_back(std::move(structure));
    }

    void shader() {
        const std::string kind = tokens[at++].spelling;
        FunctionText shader;
        shader.at = now().at;
        shader.result = "void";
        shader.name = newName();
        // Metadata may stand before or after the parameters. Both places are read only to get past
        // them; the lists are dropped.
        metadata();
        shader.parameters = parameters();
        metadata();
        shader.body.push_back(block());
        // The first shader wins. A later one has still been read in full, so a syntax error in it
        // gives up the whole text.
        if (made.shader.name.empty()) {
            made.kind = kind;
            made.shader = std::move(shader);
        } else {
            messages.warning(shader.at,
                             "'" + shader.name + "' is a second shader: '" + made.shader.name + "' is shown");
        }
    }

    FunctionText function() {
        FunctionText function;
        function.at = now().at;
        function.result = type();
        function.name = newName();
        function.parameters = parameters();
        metadata();
        // `float f(float x);` only announces a function, which shows in its empty `body`.
        if (!take(";")) function.body.push_back(block());
        return function;
    }

    std::vector<Declaration> parameters() {
        std::vector<Declaration> list;
        need("(");
        while (!take(")")) {
            // Commas are skipped here, so a list that ends in one passes.
            if (take(",") || takeQualifier()) continue;
            const bool output = take("output");
            const std::string of = type();
            // `(void)` means no parameters: the type is already read, and the next round takes the
            // bracket.
            if (of == "void" && now().is(")")) continue;
            list.push_back(declaration(of));
            list.back().output = output;
            list.back().metadata = metadata();
            if (!now().is(")")) need(",");
        }
        return list;
    }

    // Without `[[` this returns an empty list and does not move, so callers need not look first.
    std::vector<Declaration> metadata() {
        std::vector<Declaration> list;
        if (!now().is("[") || !now(1).is("[")) return list;
        at += 2;
        while (!now().is("]")) {
            if (take(",") || take(";")) continue;
            const std::string of = type();
            // `newName` would refuse `output`; as `output_` it passes, and it is kept under that
            // spelling.
            if (isOneOf(now(), kReserved) || isOneOf(now(), kTypes)) tokens[at].spelling += '_'; // any name will do
            list.push_back(declaration(of));
            if (!now().is("]") && !now().is(";")) need(",");
        }
        need("]");
        need("]");
        return list;
    }

    // ---- statements

    Statement block() {
        Statement block;
        block.at = now().at;
        need("{");
        while (!take("}")) {
            // `statement` would refuse the end too, but would ask for an expression instead of the
            // missing bracket.
            if (now().kind == Token::end) refuse("'}'");
            block.inner.push_back(statement());
        }
        return block;
    }

    // Words such as `if` are tried first, and what is left over is an expression. `float f(` must
    // be tested before a declaration, since both begin with a type and a name.
    Statement statement() {
        const Depth guard(*this);
        Statement made;
        made.at = now().at;
        if (take(";")) return made;
        if (now().is("{")) return block();
        if (take("if")) {
            made.kind = Statement::condition;
            made.test.push_back(inBrackets());
            made.inner.push_back(statement());
            // The inner statement has already looked for an `else`, so each one belongs to the
            // nearest `if`. It becomes the second entry of `inner`.
            if (take("else")) made.inner.push_back(statement());
        } else if (take("while")) {
            made.kind = Statement::loop;
            made.test.push_back(inBrackets());
            made.inner.push_back(statement());
        } else if (take("do")) {
            made.kind = Statement::loop;
            made.testLast = true;
            made.inner.push_back(statement());
            need("while");
            made.test.push_back(inBrackets());
            need(";");
        } else if (take("for")) {
            made.kind = Statement::loop;
            need("(");
            // Read as a statement, this part can be a declaration such as `int i = 0, j = 9;` or a
            // list of expressions. Parts that are left out leave `first`, `test` or `value` empty.
            if (!take(";")) made.first.push_back(statement()); // its semicolon with it
            if (!now().is(";")) made.test.push_back(list());
            need(";");
            if (!now().is(")")) made.value.push_back(list());
            need(")");
            made.inner.push_back(statement());
        } else if (now().is("break") || now().is("continue")) {
            // Both ways move one token on: `take` does it for `break`, the comma expression for
            // `continue`.
            made.kind = take("break") ? Statement::leave : (at++, Statement::repeat);
            need(";");
        } else if (take("return")) {
            made.kind = Statement::result;
            // `initializer` also allows braces, as in `return {1, 2};`.
            if (!now().is(";")) made.value.push_back(initializer());
            need(";");
        } else if (isType() && now(1).kind == Token::identifier && now(2).is("(")) {
            made.kind = Statement::innerFunction;
            made.function = std::make_shared<FunctionText>(function());
        } else if (now().is("struct") && now(2).is("{")) {
            at++;
            structure();
        } else if (now().is("struct") || isOneOf(now(), kQualifiers) ||
                   (isType() && !now(1).is("("))) { // "vector(1) * 2;" has a bracket there
            made.kind = Statement::declaration;
            declarations(made.declarations);
        } else {
            made.kind = Statement::expression;
            made.value.push_back(list());
            need(";");
        }
        return made;
    }

    // ---- expressions

    Expression make(Expression::Kind kind, const Position& where, std::string word = {}) {
        Expression made;
        made.kind = kind;
        made.at = where;
        made.word = std::move(word);
        return made;
    }
    // "a + b + c" grows to the left, without a call for each sign: so the height counts too.
    void add(Expression& to, Expression part) {
        // The height is that of the tallest part plus one: many arguments side by side keep a call
        // low, while a long sum grows with each sign. It is taken once, so a part must be complete
        // before it is added.
        to.height = std::max(to.height, part.height + 1);
        if (to.height > 500) {
            messages.error(to.at, "nested too deeply");
            throw SyntaxError();
        }
        to.parts.push_back(std::move(part));
    }

    Expression inBrackets() {
        need("(");
        Expression inner = list();
        need(")");
        return inner;
    }

    // Braces may hold further braces, as in `{{1, 2}, {3, 4}}`, and a comma before the closing one
    // passes.
    Expression initializer() {
        if (!now().is("{")) return expression();
        const Depth guard(*this);
        Expression braces = make(Expression::braces, now().at);
        need("{");
        while (!take("}")) {
            add(braces, initializer());
            if (!now().is("}")) need(",");
        }
        return braces;
    }

    // Makes a sequence only when there is a comma; a single expression comes back unwrapped.
    Expression list() {
        Expression first = expression();
        if (!now().is(",")) return first;
        Expression all = make(Expression::sequence, first.at);
        add(all, std::move(first));
        while (take(",")) add(all, expression());
        return all;
    }

    Expression expression() {
        const Depth guard(*this);
        Expression left = binary(1);
        const Position where = now().at;
        if (take("?")) {
            Expression choice = make(Expression::choice, where);
            add(choice, std::move(left));
            add(choice, expression());
            need(":");
            // Reads a full expression again, so `a ? b : c ? d : e` groups as `a ? b : (c ? d :
            // e)`.
            add(choice, expression());
            return choice;
        }
        for (const char* sign : kAssignments) {
            if (!take(sign)) continue;
            const std::string all = sign;
            Expression set = make(Expression::assignment, where, all.substr(0, all.size() - 1));
            add(set, std::move(left));
            // Leads back to `expression`, so `a = b = c` groups as `a = (b = c)`; braces are
            // allowed as well.
            add(set, initializer());
            return set;
        }
        return left;
    }

    // Reads operators of this rank or higher. In `1 + 2 * 3` the `+` has rank 9 and asks for its
    // right side with 10, which takes `2 * 3` whole. In `1 - 2 - 3` the right side stops before
    // the second `-`, and the loop makes `(1 - 2) - 3`.
    Expression binary(int rank) {
        Expression left = unary();
        for (;;) {
            const Operator* found = nullptr;
            for (const Operator& op : kOperators)
                if (now().is(op.sign) && op.rank >= rank) found = &op;
            if (!found) return left;
            const Position where = tokens[at++].at;
            const std::string_view sign = found->sign;
            Expression both = make(Expression::binary, where,
                                   std::string(sign == "or"    ? "||"
                                               : sign == "and" ? "&&"
                                                               : sign));
            add(both, std::move(left));
            add(both, binary(found->rank + 1));
            left = std::move(both);
        }
    }

    Expression unary() {
        const Depth guard(*this);
        const Position where = now().at;
        for (const char* sign : {"-", "+", "!", "~", "not"})
            if (take(sign)) {
                // The operand is read by `unary`, so a sign binds tighter than a binary operator:
                // `-a * b` is `(-a) * b`.
                Expression made = make(Expression::unary, where, *sign == 'n' ? "!" : sign);
                add(made, unary());
                return made;
            }
        for (const char* sign : {"++", "--"})
            if (take(sign)) return step(unary(), sign, false, where);
        // The bracket in third place makes the difference: `(float(x) + 1)` is an ordinary
        // expression in brackets. The operand of a cast takes its index first, so `xy[0]` is
        // converted and not `xy`.
        if (now().is("(") && isType(1) && !now(2).is("(")) { // "(float)xy[0]"
            need("(");
            const std::string of = type();
            need(")");
            Expression made = make(Expression::construct, where, of);
            add(made, unary());
            return made;
        }
        return postfix(primary());
    }

    // `value` is what the step adds, 1 or -1, and `whole` is true when the sign stands behind the
    // operand.
    Expression step(Expression what, const char* sign, bool after, const Position& where) {
        Expression made = make(Expression::step, where, sign);
        add(made, std::move(what));
        made.value = *sign == '+' ? 1 : -1;
        made.whole = after;
        return made;
    }

    // Each round wraps what has been read so far: `p.x[1]++` becomes a step around an element
    // around a field around `p`. `[[` ends the loop, so metadata behind a default value is left
    // alone.
    Expression postfix(Expression value) {
        for (;;) {
            const Position where = now().at;
            if (now().is("[") && !now(1).is("[")) {
                need("[");
                Expression element = make(Expression::element, where);
                add(element, std::move(value));
                add(element, expression());
                need("]");
                value = std::move(element);
            } else if (take(".")) {
                if (now().kind != Token::identifier) refuse("the name of a field");
                Expression field = make(Expression::field, where, tokens[at++].spelling);
                add(field, std::move(value));
                value = std::move(field);
            } else if (take("++")) {
                value = step(std::move(value), "++", true, where);
            } else if (take("--")) {
                value = step(std::move(value), "--", true, where);
            } else {
                return value;
            }
        }
    }

    Expression withArguments(Expression of) {
        need("(");
        while (!take(")")) {
            add(of, initializer());
            if (!now().is(")")) need(",");
        }
        return of;
    }

    Expression primary() {
        // The reference stays with this token while `at` moves on; the list does not change its
        // size after the constructor.
        const Token& token = now();
        const Position where = token.at;
        if (token.kind == Token::integer || token.kind == Token::real) {
            at++;
            Expression number = make(Expression::number, where);
            number.value = token.number;
            number.whole = token.kind == Token::integer;
            return number;
        }
        if (token.kind == Token::text) {
            Expression text = make(Expression::text, where);
            while (now().kind == Token::text) text.word += tokens[at++].spelling; // neighbours are one text
            return text;
        }
        if (token.is("(")) return inBrackets();
        if (isType()) {
            Expression made = make(Expression::construct, where, type());
            // The name of the colour space becomes the first part, ahead of the arguments in
            // brackets.
            if (now().kind == Token::text) add(made, primary()); // color "hsv" (h, s, v)
            return withArguments(std::move(made));
        }
        if (token.kind != Token::identifier) refuse("an expression");
        const std::string name = newName();
        if (now().is("(")) return withArguments(make(Expression::call, where, name));
        return make(Expression::name, where, name);
    }

    std::vector<Token> tokens;
    std::size_t at = 0;
    Messages& messages;
    ShaderText made;
    std::set<std::string> structures;
    int depth = 0;
};

} // namespace

ShaderText parse(std::vector<Token> tokens, Messages& messages) {
    Parser parser(std::move(tokens), messages);
    try {
        return parser.program();
    } catch (const SyntaxError&) {
        // What was read so far is lost with the parser; the message has been written before the
        // throw.
        return {};
    }
}

} // namespace Lumora::Osl
