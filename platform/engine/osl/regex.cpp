/*
 * Turns a pattern into a list of small steps and runs them over a text without going back in the
 * text. The constructor lets Parser descend from choices to sequences to repeated parts, and keeps
 * the steps, or a message if the pattern is broken. A search then moves from place to place with a
 * list of ways, best first, that wait for a letter, while Search::follow carries a way over the
 * steps that take none. That order decides which match wins, so parser and search both have to
 * keep it.
 */
#include "osl/regex.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace Lumora::Osl {
namespace {

constexpr std::size_t kMostOps = 1000;
// Marks come in pairs, a beginning and an end, and the first pair is the whole match: 32 marks
// leave room for 15 groups that count.
constexpr int kMostMarks = 32, kDeepest = 100;

bool isWord(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_';
}

} // namespace

// Each part of the pattern becomes steps whose ways are relative, so that they can be put anywhere, and twice.
class Regex::Parser {
public:
    Parser(Regex& regex, std::string_view pattern) : regex(regex), pattern(pattern) {}

    Ops all() {
        Ops ops = choices();
        if (at < pattern.size()) fail("')' without '('");
        ops.push_back({});
        return ops;
    }

private:
    struct Problem {};
    friend class Regex;

    [[noreturn]] void fail(const char* what) {
        regex.problem = what;
        throw Problem();
    }
    char peek() const { return at < pattern.size() ? pattern[at] : '\0'; }
    bool take(char c) {
        if (at >= pattern.size() || pattern[at] != c) return false;
        at++;
        return true;
    }
    void add(Ops& to, const Ops& more) {
        if (to.size() + more.size() > kMostOps) fail("the pattern is too long");
        to.insert(to.end(), more.begin(), more.end());
    }

    Ops choices() {
        if (++depth > kDeepest) fail("nested too deeply");
        Ops left = sequence();
        // For a|b the steps are split 1/3, a, jump 2, b: the split tries a first and b second, and
        // the jump leads from behind a past b. With a third choice the finished pair becomes the
        // left side, so earlier choices stay the better ones.
        while (take('|')) {
            const Ops right = sequence();
            Ops both{{Kind::split, 1, int(left.size()) + 2}};
            add(both, left);
            add(both, {{Kind::jump, int(right.size()) + 1}});
            add(both, right);
            left = std::move(both);
        }
        depth--;
        return left;
    }

    Ops sequence() {
        Ops ops;
        while (at < pattern.size() && peek() != '|' && peek() != ')') add(ops, repeated(part()));
        return ops;
    }

    Ops repeated(Ops one) {
        // Repeats can stand behind one another: a{2}{3} makes two copies and then three of those,
        // six in all.
        for (;;) {
            if (take('*'))
                one = times(one, 0, -1);
            else if (take('+'))
                one = times(one, 1, -1);
            else if (take('?'))
                one = times(one, 0, 1);
            else if (take('{')) {
                const int least = number();
                int most = least;
                if (take(',')) most = peek() == '}' ? -1 : number();
                if (!take('}') || (most >= 0 && most < least)) fail("'{' needs numbers such as {2,5}");
                one = times(one, least, most);
            } else {
                return one;
            }
        }
    }

    int number() {
        if (!std::isdigit(static_cast<unsigned char>(peek()))) fail("'{' needs numbers such as {2,5}");
        int value = 0;
        // Holding the value at 1001 keeps long numbers from overflowing, and that many copies
        // still break the limit on steps.
        for (; std::isdigit(static_cast<unsigned char>(peek())); at++)
            value = std::min(int(kMostOps) + 1, value * 10 + (peek() - '0'));
        return value;
    }

    // most: -1 for any number.
    Ops times(const Ops& one, int least, int most) {
        const bool lazy = take('?');
        // The first way of a split is the better one: going on for a greedy repeat, stopping for a
        // lazy one.
        const auto split = [&](int on, int past) { return Op{Kind::split, lazy ? past : on, lazy ? on : past}; };
        const int size = int(one.size());
        Ops ops;
        if (size == 0) return ops;
        for (int i = 0; i < least; i++) add(ops, one);
        // An open end is a loop: a+ becomes a, split 1/3, a, jump -2, and the jump returns to the
        // split.
        if (most < 0) {
            add(ops, {split(1, size + 2)});
            add(ops, one);
            add(ops, {{Kind::jump, -size - 1}});
        }
        for (int i = least; i < most; i++) {
            add(ops, {split(1, size + 1)});
            add(ops, one);
        }
        return ops;
    }

    Ops part() {
        const char c = pattern[at++];
        if (c == '(') {
            const bool counts = !pattern.substr(at).starts_with("?:");
            if (!counts) at += 2;
            // Taken before the inside is read, so that groups are numbered by their opening
            // brackets: in (a(b)) the outer one has marks 2 and 3, the inner one 4 and 5.
            const int mark = regex.marks;
            if (counts && (regex.marks += 2) > kMostMarks) fail("too many groups");
            Ops ops;
            if (counts) ops.push_back({Kind::mark, mark});
            add(ops, choices());
            if (!take(')')) fail("'(' without ')'");
            if (counts) add(ops, {{Kind::mark, mark + 1}});
            return ops;
        }
        if (c == '*' || c == '+' || c == '?' || c == '{') fail("nothing to repeat");
        if (c == '^') return {{Kind::start}};
        if (c == '$') return {{Kind::end}};
        if (c == '\\' && (peek() == 'b' || peek() == 'B')) return {{pattern[at++] == 'b' ? Kind::word : Kind::noWord}};
        regex.sets.push_back(c == '[' ? choice() : c == '.' ? Letters().set().reset('\n') : letters(c));
        return {{Kind::letter, int(regex.sets.size()) - 1}};
    }

    // One letter, or those that "\d" and the like stand for.
    Letters letters(char c) {
        if (c != '\\') return single(c);
        if (at >= pattern.size()) fail("'\\' at the end");
        const char name = pattern[at++];
        const auto where = [](auto holds) {
            Letters found;
            for (int i = 0; i < 256; i++) found[std::size_t(i)] = holds(i);
            return found;
        };
        switch (name) {
        case 'd':
        case 'D':
            return where([&](int i) { return (std::isdigit(i) != 0) == (name == 'd'); });
        case 'w':
        case 'W':
            return where([&](int i) { return isWord(char(i)) == (name == 'w'); });
        case 's':
        case 'S':
            return where([&](int i) { return (std::isspace(i) != 0) == (name == 's'); });
        case 'n':
            return single('\n');
        case 't':
            return single('\t');
        default:
            if (std::isalnum(static_cast<unsigned char>(name))) fail("'\\' stands before a letter without a meaning");
            return single(name);
        }
    }
    static Letters single(char c) { return Letters().set(static_cast<unsigned char>(c)); }

    Letters choice() {
        const bool others = take('^');
        Letters all;
        for (bool first = true; first || peek() != ']'; first = false) {
            if (at >= pattern.size()) fail("'[' without ']'");
            const Letters from = letters(pattern[at++]);
            all |= from;
            // A '-' starts a range only behind a single letter and with something other than ']'
            // after it; in [a-] or behind a class such as \d it stands for itself.
            if (peek() != '-' || at + 1 >= pattern.size() || pattern[at + 1] == ']' || from.count() != 1) continue;
            at++;
            const Letters to = letters(pattern[at++]);
            const auto place = [](const Letters& one) {
                std::size_t i = 0;
                while (i < 256 && !one[i]) i++;
                return i;
            };
            if (to.count() != 1 || place(to) < place(from)) fail("a range runs backwards");
            for (std::size_t i = place(from); i <= place(to); i++) all.set(i);
        }
        at++;
        return others ? ~all : all;
    }

    Regex& regex;
    std::string_view pattern;
    std::size_t at = 0;
    int depth = 0;
};

Regex::Regex(std::string_view pattern) {
    try {
        // The parser fills sets, marks and problem while it reads, but hands over steps only if it
        // reached the end. Without steps a search finds nothing, so a broken pattern needs no test
        // there.
        ops = Parser(*this, pattern).all();
    } catch (const Parser::Problem&) {
        ops.clear();
    }
}

struct Regex::Search {
    struct Way {
        int op;
        std::vector<std::int32_t> marks;
    };

    // Follows a way up to where it needs a letter; what better ways have reached counts no more.
    void follow(int op, std::size_t place, std::vector<std::int32_t>& marks) {
        for (;;) {
            // A step counts once for each place: the first to come is the better way, so a later
            // one is dropped. This bounds the work by steps times places, and it ends loops that
            // take no letter, as in (a*)*.
            if (met[std::size_t(op)] == place + 1) return;
            met[std::size_t(op)] = place + 1;
            work++;
            const Op& next = regex.ops[std::size_t(op)];
            const bool before = place > 0 && isWord(text[place - 1]),
                       after = place < text.size() && isWord(text[place]);
            switch (next.kind) {
            case Kind::jump:
                op += next.a;
                continue;
            case Kind::split:
                follow(op + next.a, place, marks);
                op += next.b;
                continue;
            case Kind::mark: {
                // The mark is set only for what follows and then put back, since the caller goes
                // on with the same list for its worse ways.
                const std::int32_t old = std::exchange(marks[std::size_t(next.a)], std::int32_t(place));
                follow(op + 1, place, marks);
                marks[std::size_t(next.a)] = old;
                return;
            }
            case Kind::start:
                if (place > 0) return;
                break;
            case Kind::end:
                if (place < text.size()) return;
                break;
            case Kind::word:
            case Kind::noWord:
                if ((before != after) != (next.kind == Kind::word)) return;
                break;
            case Kind::letter:
            case Kind::found:
                ways.push_back({op, marks});
                return;
            }
            op++;
        }
    }

    const Regex& regex;
    std::string_view text;
    std::int64_t& work;
    // Storing place + 1 means that nothing has to be cleared between places. The size comes from
    // regex, which therefore has to stay declared before it.
    std::vector<std::size_t> met = std::vector<std::size_t>(regex.ops.size()); // the place behind which, or 0
    std::vector<Way> ways{};
};

std::vector<std::int32_t> Regex::search(std::string_view text, bool whole, std::int64_t& work) const {
    std::vector<std::int32_t> best;
    if (ops.empty()) return best;
    Search search{*this, text, work};
    for (std::size_t place = 0; place <= text.size(); place++) {
        const std::vector<Search::Way> ways = std::exchange(search.ways, {});
        // `ways` wait for the letter in front of this place.
        for (const Search::Way& way : ways) {
            const Op& op = ops[std::size_t(way.op)];
            // With a|ab on the text ab, the way through a is finished at place 1 and cuts off the
            // one that still waits for b, so the match is 0 to 1. With `whole` it is passed over
            // and the answer is 0 to 2.
            if (op.kind == Kind::found) {
                if (whole) continue; // there is more text
                best = way.marks;
                break; // the ways behind it are worse
            }
            if (!sets[std::size_t(op.a)][static_cast<unsigned char>(text[place - 1])]) continue;
            std::vector<std::int32_t> marks = way.marks;
            search.follow(way.op + 1, place, marks);
        }
        // A new beginning comes behind the ways already under way, so the match that begins
        // earliest wins. A whole match can only begin at 0.
        if (best.empty() && (place == 0 || !whole)) {
            std::vector<std::int32_t> marks(std::size_t(this->marks), -1);
            marks[0] = std::int32_t(place);
            search.follow(0, place, marks);
        }
        if (search.ways.empty() && (whole || !best.empty())) return best;
        for (Search::Way& way : search.ways)
            if (ops[std::size_t(way.op)].kind == Kind::found) way.marks[1] = std::int32_t(place);
    }
    // Ways still here are better than `best`, because the worse ones were cut off when it was
    // found; the first finished one wins.
    for (const Search::Way& way : search.ways)
        if (ops[std::size_t(way.op)].kind == Kind::found) return way.marks;
    return best;
}

} // namespace Lumora::Osl
