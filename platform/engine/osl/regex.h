// Regular expressions for scripts. The time that a search takes grows with text and pattern, never beyond: all ways
// through the pattern are followed at once, letter by letter.
#pragma once

#include <bitset>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Lumora::Osl {

class Regex {
public:
    explicit Regex(std::string_view pattern);
    const std::string& error() const { return problem; } // empty for a sound pattern

    // Where the match and its groups begin and end, two numbers each, -1 for a group without a part in it; nothing
    // without a match. `work` grows with what the search took.
    std::vector<std::int32_t> search(std::string_view text, bool whole, std::int64_t& work) const;

private:
    enum class Kind { letter, split, jump, mark, start, end, word, noWord, found };
    struct Op {
        Kind kind = Kind::found;
        int a = 0, b = 0; // ways to other steps, the better one first; the set of a letter; the number of a mark
    };
    using Ops = std::vector<Op>;
    using Letters = std::bitset<256>;
    class Parser;
    struct Search;

    Ops ops;
    std::vector<Letters> sets;
    int marks = 2;
    std::string problem;
};

} // namespace Lumora::Osl
