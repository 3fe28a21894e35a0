/*
 * Turns a shader's source text into a flat list of tokens, with macros opened and conditions and
 * includes settled. `Scanner` cuts a text into tokens and marks those that begin a line; `run`
 * walks them, gives lines that begin with `#` to `directive` and sends the rest through `expand`
 * into `out`. An `#include` calls `run` again on the same `Preprocessor`, so macros and conditions
 * are shared and a header's macros hold for the text behind it. `preprocess` must run the version
 * macros before the source and adds a closing token at the end.
 */
#include "osl/library.h"
#include "osl/tokens.h"
#include "platform/regularFile.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <map>
#include <set>
#include <utility>

namespace Lumora::Osl {

// What a token came out of: these macros do not open again in it.
struct Opened {
    std::string macro;
    // The tokens of one expansion share this chain, which runs from the newest macro to the
    // oldest.
    std::shared_ptr<const Opened> before;
};

namespace {

constexpr std::size_t kMaxTokens = 1'000'000; // macros can grow without limit
// Ends the recursion of a file that includes itself without a guard.
constexpr int kMaxIncludes = 64;

// The cast is needed because the character functions are undefined for negative values, which
// bytes above 127 have where `char` is signed.
bool isWordStart(char c) {
    return std::isalpha(static_cast<unsigned char>(c)) || c == '_';
}
bool isWordPart(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_';
}

// Cuts a text into tokens; a macro or a condition takes the rest of its line.
class Scanner {
public:
    Scanner(std::string_view text, std::shared_ptr<const std::string> file, Messages& messages)
        : text(text), file(std::move(file)), messages(messages) {}

    // `skipSpace` must run before each token: it sets the two flags, which are then handed to the
    // token and cleared.
    std::vector<Token> all() {
        std::vector<Token> tokens;
        while (skipSpace()) {
            Token token = next();
            token.spaceBefore = std::exchange(space, false);
            token.lineStart = std::exchange(lineStart, false);
            tokens.push_back(std::move(token));
        }
        return tokens;
    }

private:
    char peek(std::size_t ahead = 0) const { return at + ahead < text.size() ? text[at + ahead] : '\0'; }

    // Invisible signs that come along when a text is copied from a page or written by certain editors.
    std::size_t invisible() const {
        for (const std::string_view sign : {"\xEF\xBB\xBF", "\xE2\x80\x8B", "\xC2\xA0"})
            if (text.substr(at).starts_with(sign)) return sign.size();
        return 0;
    }

    // A backslash at the end of a line, with what has crept in behind it.
    std::size_t continuation() const {
        // Returns the length from the backslash to the line break, both included: 3 for a
        // backslash, a blank and the break. A backslash anywhere else gives 0 and becomes a sign.
        if (text[at] != '\\') return 0;
        const std::size_t end = text.find_first_not_of(" \t\r", at + 1);
        return end < text.size() && text[end] == '\n' ? end + 1 - at : 0;
    }

    bool skipSpace() {
        while (at < text.size()) {
            const char c = text[at];
            // In "\r\n" the "\r" is skipped as a space further down and only the "\n" counts, so
            // each kind of line end adds one line.
            if (c == '\n' || (c == '\r' && peek(1) != '\n')) {
                line++;
                lineStart = true;
                at++;
            } else if (const std::size_t length = invisible()) {
                at += length;
            } else if (const std::size_t goesOn = continuation()) {
                // The line is counted but `lineStart` is not set, so a directive goes on behind
                // the break.
                line++;
                at += goesOn;
            } else if (std::isspace(static_cast<unsigned char>(c)) || c == '\0') {
                at++;
            } else if (c == '/' && peek(1) == '/') {
                // Stops in front of the line's end, which the next round then counts.
                at = std::min(text.find_first_of("\r\n", at), text.size());
            } else if (c == '/' && peek(1) == '*') {
                const std::size_t close = text.find("*/", at + 2);
                if (close == text.npos) messages.error({file, line}, "a comment is not closed");
                const std::size_t end = close == text.npos ? text.size() : close + 2;
                // Only the number is brought up to date; `lineStart` stays as it was, so a
                // directive goes on behind a comment over several lines.
                line += int(std::count(text.begin() + std::ptrdiff_t(at), text.begin() + std::ptrdiff_t(end), '\n'));
                at = end;
            } else {
                return true;
            }
            // Reached after anything that was skipped. `define` needs it to tell `f(x)` from `f
            // (x)`.
            space = true;
        }
        return false;
    }

    Token next() {
        const std::size_t start = at;
        Token token{Token::sign, {}, {file, line}};
        if (isWordStart(text[at])) {
            while (isWordPart(peek())) at++;
            token.kind = Token::identifier;
        } else if (std::isdigit(static_cast<unsigned char>(text[at])) ||
                   (text[at] == '.' && std::isdigit(static_cast<unsigned char>(peek(1))))) {
            number(token);
        } else if (text[at] == '"') {
            string(token);
            // The spelling is already built without quotes and escapes; the common end below would
            // replace it by the raw text.
            return token;
        } else {
            // The first match wins, so "<<=" must stand before "<<" and "<=".
            static constexpr const char* signs[] = {"<<=", ">>=", "==", "!=", "<=", ">=",  "&&", "||",
                                                    "++",  "--",  "+=", "-=", "*=", "/=",  "&=", "|=",
                                                    "^=",  "<<",  ">>", "::", "##", "...", "%="};
            // A sign that is not in the table is one character long.
            at++;
            for (const char* sign : signs)
                if (text.substr(start).starts_with(sign)) {
                    at = start + std::strlen(sign);
                    break;
                }
        }
        token.spelling = text.substr(start, at - start);
        return token;
    }

    void number(Token& token) {
        const std::string_view rest = text.substr(at);
        if (rest.starts_with("0x") || rest.starts_with("0X")) {
            unsigned long long value = 0;
            // `from_chars` does not accept the prefix, so it starts behind it.
            const auto end = std::from_chars(rest.data() + 2, rest.data() + rest.size(), value, 16);
            token.kind = Token::integer;
            token.number = double(value);
            at += std::size_t(end.ptr - rest.data());
        } else {
            const auto end = std::from_chars(rest.data(), rest.data() + rest.size(), token.number);
            const std::string_view digits = rest.substr(0, std::size_t(end.ptr - rest.data()));
            // `1` is whole, while `1.` and `1e3` are real; an `f` behind the digits makes `2f`
            // real as well.
            const bool whole = digits.find_first_of(".eE") == digits.npos;
            token.kind = whole ? Token::integer : Token::real;
            at += std::max<std::size_t>(1, digits.size());
            if (peek() == 'f' || peek() == 'F') {
                at++;
                token.kind = Token::real;
            }
        }
        // The fault is only noted in the token. `run` reports it where the text is active, so `2x`
        // between `#if 0` and `#endif` does no harm.
        if (isWordStart(peek())) token.fault = "a number runs into a name";
    }

    void string(Token& token) {
        token.kind = Token::text;
        // A line break ends the text without being consumed, so that `skipSpace` still counts it.
        for (at++; at < text.size() && text[at] != '"' && text[at] != '\n'; at++) {
            if (text[at] != '\\' || at + 1 >= text.size()) {
                token.spelling += text[at];
                continue;
            }
            const char c = text[++at];
            // Any other character behind a backslash stands for itself, so an escaped quote does
            // not close the text.
            token.spelling += c == 'n' ? '\n' : c == 't' ? '\t' : c == 'r' ? '\r' : c;
        }
        if (peek() == '"')
            at++;
        else
            token.fault = "a text is not closed";
    }

    std::string_view text;
    std::shared_ptr<const std::string> file;
    Messages& messages;
    std::size_t at = 0;
    int line = 1;
    bool space = false, lineStart = true;
};

struct Macro {
    bool takesArguments = false, takesMore = false; // the last parameter stands for all that follow
    std::vector<std::string> parameters;
    std::vector<Token> body;

    // The place of a parameter, or that of none.
    std::size_t find(const Token& token) const {
        // The number of parameters, one more than the last place, means "none"; `filledIn`
        // compares with it.
        if (token.kind != Token::identifier) return parameters.size();
        return std::size_t(std::find(parameters.begin(), parameters.end(), token.spelling) - parameters.begin());
    }
};

class Preprocessor {
public:
    Preprocessor(const OslSource& source, Messages& messages) : source(source), messages(messages) {}

    void run(std::string_view text, const std::string& name) {
        if (++includes > kMaxIncludes)
            return messages.error({std::make_shared<std::string>(name), 1}, "too many includes");
        const std::vector<Token> tokens = Scanner(text, std::make_shared<const std::string>(name), messages).all();
        // The conditions that were open when this text began belong to whoever included it.
        const std::size_t outer = conditions.size();
        for (std::size_t i = 0; i < tokens.size();) {
            if (tokens[i].lineStart && tokens[i].is("#")) {
                std::size_t end = i + 1;
                while (end < tokens.size() && !tokens[end].lineStart) end++;
                // The body of a macro must be looked at here, because at the place of use only the
                // tokens written there are checked. A lone `#` has no next token, and the smaller
                // index then falls on the `#` itself.
                if (active() && tokens[std::min(i + 1, end - 1)].is("define")) tellFaults(tokens, i, end);
                directive({tokens.begin() + std::ptrdiff_t(i) + 1, tokens.begin() + std::ptrdiff_t(end)}, tokens[i].at);
                i = end;
            } else if (active()) {
                // `expand` moves `i` behind all it has used, which for a macro includes its
                // arguments, even over several lines. It goes at least one token on, so the loop
                // always ends.
                const std::size_t start = i;
                expand(tokens, i, out);
                tellFaults(tokens, start, i);
            } else {
                i++;
            }
            if (out.size() > kMaxTokens) {
                messages.error(tokens[std::min(i, tokens.size() - 1)].at, "the macros grow too large");
                break;
            }
        }
        // A condition left open was opened by a token of this text, so `tokens` is not empty here.
        if (conditions.size() > outer) messages.error(tokens.back().at, "a condition lacks its #endif");
        // Drops what this text left open, so that the including file goes on with its own
        // conditions. The smaller size keeps `resize` from adding any.
        conditions.resize(std::min(conditions.size(), outer));
        includes--;
    }

    std::vector<Token> out;

private:
    struct Condition {
        // `holds` is for the branch being read, `done` tells that a branch has already been
        // chosen, and `outer` whether the text around the condition was active.
        bool holds, done, outer;
    };

    void tellFaults(const std::vector<Token>& tokens, std::size_t from, std::size_t to) {
        for (; from < to; from++)
            if (tokens[from].fault) messages.error(tokens[from].at, tokens[from].fault);
    }

    // The last condition is enough, because its `outer` already takes in all those around it.
    bool active() const { return conditions.empty() || (conditions.back().holds && conditions.back().outer); }

    // Conditions are handled before the test for `active`: an `#if` in skipped text must be
    // counted too, or its `#endif` would close the wrong one. All other directives in skipped text
    // are ignored.
    void directive(const std::vector<Token>& line, const Position& at) {
        const std::string what = line.empty() ? "" : line[0].spelling;
        const auto isDefined = [&] { return line.size() > 1 && macros.contains(line[1].spelling); };
        if (what == "ifdef" || what == "ifndef" || what == "if") {
            const bool outer = active();
            // In skipped text the expression is not even evaluated, so it cannot cause messages
            // there.
            const bool holds = outer && (what == "if" ? evaluate(line) : isDefined() == (what == "ifdef"));
            conditions.push_back({holds, holds, outer});
        } else if (what == "elif" || what == "else" || what == "endif") {
            if (conditions.empty()) return messages.error(at, "#" + what + " without #if");
            Condition& c = conditions.back();
            if (what == "endif") return conditions.pop_back();
            // After `#if 1` both `holds` and `done` are true, so each later `#elif` or `#else`
            // gives false. After `#if 0` the first branch that holds sets `done` and shuts out the
            // rest.
            c.holds = !c.done && c.outer && (what == "else" || evaluate(line));
            c.done |= c.holds;
        } else if (!active() || what.empty() || what == "pragma" || what == "line" || what == "warning") {
            return;
        } else if (what == "define") {
            define(line, at);
        } else if (what == "undef") {
            if (line.size() > 1) macros.erase(line[1].spelling);
        } else if (what == "include") {
            include(line, at);
        } else if (what == "error") {
            messages.error(at, line.size() > 1 ? line[1].spelling : "#error");
        } else {
            messages.error(at, "unknown directive #" + what);
        }
    }

    void define(const std::vector<Token>& line, const Position& at) {
        if (line.size() < 2 || line[1].kind != Token::identifier) return messages.error(at, "#define needs a name");
        Macro macro;
        std::size_t i = 2;
        // Only a bracket that touches the name opens parameters: `#define f (x)` is a macro
        // without arguments whose body is `(x)`.
        if (i < line.size() && line[i].is("(") && !line[i].spaceBefore) {
            macro.takesArguments = true;
            for (i++; i < line.size() && !line[i].is(")"); i++) {
                if (line[i].is("...")) {
                    macro.takesMore = true;
                    // In `args...` the name in front is already the last parameter; without one
                    // the rest is called `__VA_ARGS__`.
                    if (line[i - 1].kind != Token::identifier) macro.parameters.push_back("__VA_ARGS__");
                } else if (!line[i].is(",")) {
                    macro.parameters.push_back(line[i].spelling);
                }
            }
            // The loop ended on the closing bracket, and the increment steps over it to the body.
            if (i++ >= line.size()) return messages.error(at, "the parameters of a macro are not closed");
        }
        macro.body.assign(line.begin() + std::ptrdiff_t(std::min(i, line.size())), line.end());
        macros[line[1].spelling] = std::move(macro);
    }

    void include(const std::vector<Token>& line, const Position& at) {
        std::string name;
        // A name in quotes is one token. One between angle brackets was cut up, as in `a`, `/`,
        // `b`, `.`, `h`, and is put together again without spaces.
        if (line.size() > 1 && line[1].kind == Token::text)
            name = line[1].spelling;
        else
            for (std::size_t i = 2; i < line.size() && !line[i].is(">"); i++) name += line[i].spelling;
        const std::string last = std::filesystem::path(name).filename().string();
        // These two are never looked for in the folders; they go straight to `headerText`.
        const bool builtIn = last == "stdosl.h" || last == "lumora-oslintrin.h"; // whoever else has one
        std::vector<std::filesystem::path> folders(source.includeFolders.begin(), source.includeFolders.end());
        // The folder of the file that holds the `#include` is searched before the configured ones.
        folders.insert(folders.begin(), std::filesystem::path(*at.file).parent_path());
        for (const std::filesystem::path& folder : folders) {
            const std::filesystem::path path = folder / name;
            if (builtIn || name.empty()) continue;
            if (std::ifstream file = openRegular(path, kLargestText))
                return run(std::string(std::istreambuf_iterator<char>(file), {}), path.string());
        }
        if (const char* text = headerText(last)) {
            // A built-in header runs once, however often it is named. Files from folders run each
            // time, so their own guards decide.
            if (included.insert(last).second) run(text, last);
            return;
        }
        // Many scripts name headers that they do not need.
        messages.warning(at, "cannot find the file \"" + name + "\"");
    }

    // Passes tokens[i] on, or what it stands for, and moves i behind it.
    void expand(const std::vector<Token>& tokens, std::size_t& i, std::vector<Token>& to) {
        // Most tokens end here. The test is made on the copy in `to`, because `macroFor` may
        // rewrite it, as it does for `__LINE__`.
        to.push_back(tokens[i++]);
        if (!macroFor(to.back())) return;
        // A stack of tokens still to be looked at. What a macro gives is put back here and tested
        // again, so macros inside macros need no recursion.
        std::vector<Token> next; // the first one last
        next.push_back(std::move(to.back()));
        to.pop_back();
        // These three read from the stack first and then from the source. So with `#define g f`,
        // the text `g(2)` works: `f` comes off the stack and finds its bracket in the source.
        const auto follows = [&] { return !next.empty() || i < tokens.size(); };
        const auto first = [&]() -> const Token& { return next.empty() ? tokens[i] : next.back(); };
        const auto pass = [&] { next.empty() ? void(i++) : next.pop_back(); };
        while (!next.empty()) {
            Token token = std::move(next.back());
            next.pop_back();
            const Macro* macro = macroFor(token);
            // The name of a macro with arguments is an ordinary word when no bracket follows.
            if (!macro || (macro->takesArguments && !(follows() && first().is("(")))) {
                to.push_back(std::move(token));
                continue;
            }
            Arguments arguments;
            if (macro->takesArguments) {
                int depth = 0;
                for (; follows(); pass()) {
                    const Token& part = first();
                    // Only a comma directly inside the outer brackets separates. Once the last
                    // parameter of a macro with `...` is reached, commas belong to it: for `f(a,
                    // ...)`, the call `f(1, 2, 3)` gives `1` and `2, 3`.
                    const bool separates = depth == 1 && part.is(",") &&
                                           !(macro->takesMore && arguments.size() == macro->parameters.size());
                    if (part.is("(")) depth++;
                    if (part.is(")")) depth--;
                    if (depth == 0) break;
                    // The opening bracket arrives while `arguments` is empty and only starts the
                    // first one; it is not stored. The closing bracket has left the loop before
                    // this line.
                    if (separates || arguments.empty())
                        arguments.emplace_back();
                    else
                        arguments.back().push_back(part);
                }
                if (!follows())
                    return messages.error(token.at, "the arguments of " + token.spelling + " are not closed");
                pass();
                // `f(1)` is allowed for `f(a, ...)`: the missing rest becomes an empty argument.
                if (macro->takesMore && arguments.size() + 1 == macro->parameters.size()) arguments.emplace_back();
                // `f()` yields one empty argument, so a macro without parameters expects one and
                // not zero.
                if (arguments.size() != std::max<std::size_t>(1, macro->parameters.size()))
                    return messages.error(token.at, token.spelling + " takes another number of arguments");
            }
            std::vector<Token> body = filledIn(*macro, arguments, token.at);
            // Counts over the whole run and not only for this call, so many middling expansions
            // reach the limit as well as one large one.
            grown += body.size();
            if (grown > kMaxTokens) return messages.error(token.at, "the macros grow too large");
            const auto opened = std::make_shared<const Opened>(Opened{token.spelling, token.opened});
            // Pushed from the back, so that the first token of the body lies on top.
            for (auto part = body.rbegin(); part != body.rend(); ++part) {
                part->at = token.at; // messages name the place of use
                // Tokens that came out of a macro in an argument already carry a chain and keep
                // it; the others get this macro's.
                if (!part->opened) part->opened = opened;
                next.push_back(std::move(*part));
            }
        }
    }

    const Macro* macroFor(Token& token) const {
        if (token.kind != Token::identifier) return nullptr;
        if (token.spelling == "__LINE__") {
            // In a macro's body the position has been set to the place of use, so `__LINE__` gives
            // the line of the call.
            token = {Token::integer, std::to_string(token.at.line), token.at, double(token.at.line)};
            return nullptr;
        }
        if (token.spelling == "__FILE__") {
            token = {Token::text, *token.at.file, token.at};
            return nullptr;
        }
        const auto found = macros.find(token.spelling);
        if (found == macros.end()) return nullptr;
        // With `#define x y` and `#define y x`, `x` gives a `y` opened from `x`, and that gives an
        // `x` opened from `y` and `x`. The chain now holds `x`, so it stays as it is and the
        // expansion ends.
        for (const Opened* opened = token.opened.get(); opened; opened = opened->before.get())
            if (opened->macro == token.spelling) return nullptr;
        return &found->second;
    }

    using Arguments = std::vector<std::vector<Token>>;
    std::vector<Token> filledIn(const Macro& macro, const Arguments& arguments, const Position& at) {
        Arguments expanded(arguments.size()); // when first needed
        std::vector<Token> body;
        const auto add = [&](const std::vector<Token>& tokens) {
            body.insert(body.end(), tokens.begin(), tokens.end());
        };
        for (std::size_t k = 0; k < macro.body.size() && body.size() < kMaxTokens; k++) {
            const Token& part = macro.body[k];
            const auto is = [&](std::size_t place, const char* sign) {
                return place < macro.body.size() && macro.body[place].is(sign);
            };
            const std::size_t parameter = macro.find(part), none = macro.parameters.size();
            // `#` works only in front of a parameter, and takes the argument unopened. Elsewhere
            // it is passed on as a sign.
            if (part.is("#") && k + 1 < macro.body.size() && macro.find(macro.body[k + 1]) != none) {
                body.push_back(written(arguments[macro.find(macro.body[++k])], at));
            } else if (part.is("##") && k > 0 && k + 1 < macro.body.size()) {
                // The right side of `##` is taken unopened too. A word that is no parameter is
                // pasted as a list of one token.
                const std::size_t next = macro.find(macro.body[++k]);
                paste(body, next != none ? arguments[next] : std::vector{macro.body[k]});
            } else if (parameter == none) {
                body.push_back(part);
            } else if (is(k + 1, "##")) {
                // The left side of `##` stays unopened, so that the names written in the call are
                // joined and not what they stand for.
                add(arguments[parameter]);
            } else {
                // In any other place the argument is opened on its own before it goes in, and kept
                // for further uses of the same parameter.
                if (expanded[parameter].empty() && depth < 200) {
                    depth++;
                    for (std::size_t a = 0; a < arguments[parameter].size();)
                        expand(arguments[parameter], a, expanded[parameter]);
                    depth--;
                }
                add(expanded[parameter]);
            }
        }
        return body;
    }

    // #x: as it was written, between quotes.
    static Token written(const std::vector<Token>& tokens, const Position& at) {
        Token text{Token::text, {}, at};
        for (const Token& token : tokens) {
            // Any stretch of space becomes one blank, and space before the first token is dropped:
            // `a   +b` gives "a +b".
            if (token.spaceBefore && !text.spelling.empty()) text.spelling += ' ';
            text.spelling += token.kind == Token::text ? '"' + token.spelling + '"' : token.spelling;
        }
        return text;
    }

    // a ## b. Behind a comma, nothing takes the comma with it.
    void paste(std::vector<Token>& body, const std::vector<Token>& next) {
        // In `f(a, ## __VA_ARGS__)` an empty rest would leave `f(a, )`; removing the comma gives
        // `f(a)`.
        if (next.empty() && !body.empty() && body.back().is(",")) return body.pop_back();
        std::size_t first = 0;
        // Texts are not joined, nor is anything joined to a comma; the tokens are then just put
        // side by side.
        if (!body.empty() && !next.empty() && body.back().kind != Token::text && next[0].kind != Token::text &&
            !body.back().is(",")) {
            const Token left = std::move(body.back());
            body.pop_back();
            const std::string joined = left.spelling + next[first++].spelling;
            // The joined spelling is cut anew: `x` and `1` become the one name `x1`, while a pair
            // that forms no single token comes back as several. `expand` later replaces their
            // position by the place of use.
            for (Token& token : Scanner(joined, left.at.file, messages).all()) body.push_back(std::move(token));
        }
        body.insert(body.end(), next.begin() + std::ptrdiff_t(first), next.end());
    }

    // Whole numbers with the usual operators; an unknown name is 0.
    bool evaluate(const std::vector<Token>& line) {
        std::vector<Token> tokens;
        for (std::size_t i = 1; i < line.size();) {
            // Must be settled before macros are opened: with `#define A 1`, `defined(A)` would
            // otherwise turn into `defined(1)`. The name is passed over, with its brackets if it
            // has them.
            if (line[i].is("defined")) {
                const bool brackets = i + 1 < line.size() && line[i + 1].is("(");
                const std::size_t name = i + (brackets ? 2 : 1);
                Token answer{Token::integer, "", line[i].at};
                answer.number = name < line.size() && macros.contains(line[name].spelling);
                tokens.push_back(answer);
                i = name + (brackets ? 2 : 1);
            } else {
                expand(line, i, tokens);
            }
        }
        // Each nested bracket costs eight calls, seven of `binary` and one of `unary`, so their
        // number is limited before the recursion starts.
        if (std::count_if(tokens.begin(), tokens.end(), [](const Token& t) { return t.is("("); }) > 100) return false;
        std::size_t i = 0;
        return binary(tokens, i, 0) != 0;
    }

    // Level 0 binds loosest, and behind the last level comes `unary`. The right side is read one
    // level higher, so `8 - 3 - 2` is `(8 - 3) - 2`, which is 3.
    static long long binary(const std::vector<Token>& t, std::size_t& i, int level) {
        static const std::vector<std::vector<const char*>> levels = {
            {"||"}, {"&&"}, {"==", "!="}, {"<", ">", "<=", ">="}, {"+", "-"}, {"*", "/", "%"}};
        if (level == int(levels.size())) return unary(t, i);
        long long a = binary(t, i, level + 1);
        while (i < t.size()) {
            const auto& signs = levels[std::size_t(level)];
            const auto sign = std::find_if(signs.begin(), signs.end(), [&](const char* s) { return t[i].is(s); });
            if (sign == signs.end()) break;
            const std::string_view op = *sign;
            i++;
            const long long b = binary(t, i, level + 1);
            // Sums, differences and products are worked out unsigned, where overflow wraps around;
            // signed overflow would be undefined. Both sides of `||` and `&&` are always read,
            // since `i` has to move past them, and a divisor of 0 gives 0.
            const auto x = static_cast<unsigned long long>(a), y = static_cast<unsigned long long>(b);
            a = op == "||"          ? a || b
                : op == "&&"        ? a && b
                : op == "=="        ? a == b
                : op == "!="        ? a != b
                : op == "<"         ? a < b
                : op == ">"         ? a > b
                : op == "<="        ? a <= b
                : op == ">="        ? a >= b
                : op == "+"         ? static_cast<long long>(x + y)
                : op == "-"         ? static_cast<long long>(x - y)
                : op == "*"         ? static_cast<long long>(x * y)
                : b == 0 || b == -1 ? 0
                : op == "/"         ? a / b
                                    : a % b;
        }
        return a;
    }

    static long long unary(const std::vector<Token>& t, std::size_t& i) {
        bool negate = false, invert = false, any = false;
        // A loop and not a recursion, so a long row of signs needs no stack.
        for (; i < t.size() && (t[i].is("!") || t[i].is("-")); i++) {
            if (t[i].is("!")) {
                invert = !invert;
                any = true;
            } else {
                negate = !negate;
            }
        }
        if (i >= t.size()) return 0;
        long long value = 0;
        if (t[i].is("(")) {
            i++;
            value = binary(t, i, 0);
            // Steps over the closing bracket without looking. If it is missing, `i` lies beyond
            // the end, which the callers' comparisons with the size allow for.
            i++;
        } else {
            const double number = t[i++].number;
            // Larger numbers do not fit, and converting them would be undefined, so they count as
            // 0.
            value = std::abs(number) < 9e18 ? static_cast<long long>(number) : 0;
        }
        // Two `!` cancel out but still leave 0 or 1: `!!5` is 1 and not 5.
        if (any) value = invert ? !value : value != 0;
        return negate ? static_cast<long long>(0 - static_cast<unsigned long long>(value)) : value;
    }

    const OslSource& source;
    Messages& messages;
    std::map<std::string, Macro> macros;
    std::vector<Condition> conditions;
    // Names of built-in headers that have already run.
    std::set<std::string> included;
    int includes = 0, depth = 0;
    std::size_t grown = 0; // tokens that came out of macros
};

} // namespace

void Messages::add(const Position& at, const std::string& message) {
    constexpr std::size_t kEnough = 20000; // bytes; more helps nobody
    // The length is tested before adding, so the last message stays whole and the text may end a
    // little above the limit.
    if (all.size() < kEnough) all += (at.file ? *at.file : "") + ":" + std::to_string(at.line) + ": " + message + "\n";
}

std::vector<Token> preprocess(const OslSource& source, Messages& messages) {
    Preprocessor preprocessor(source, messages);
    // Run as a text of its own in front of the source, so that conditions there can test these
    // macros and the line numbers of the source do not shift.
    preprocessor.run("#define OSL_VERSION_MAJOR 1\n#define OSL_VERSION_MINOR 12\n#define OSL_VERSION_PATCH 0\n"
                     "#define OSL_VERSION 11200\n",
                     "version");
    preprocessor.run(source.text, source.path.empty() ? "shader" : source.path);
    Token end;
    // An error at the end of the text is reported at the last token. The list is never empty,
    // which the parser's `now` relies on.
    end.at =
        preprocessor.out.empty() ? Position{std::make_shared<std::string>("shader"), 1} : preprocessor.out.back().at;
    preprocessor.out.push_back(end);
    return std::move(preprocessor.out);
}

} // namespace Lumora::Osl
