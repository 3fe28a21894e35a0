#include "core/settingPage.h"

#include <charconv>

namespace setting {

namespace {

// Takes a part off the front of the text.
Text take(Text& text, std::size_t length) {
    const Text part = text.substr(0, length);
    text.remove_prefix(std::min(text.size(), length));
    return part;
}

Text takeQuoted(Text& text) {
    text.remove_prefix(1);
    const Text quoted = take(text, text.find('\''));
    take(text, 1);
    return quoted;
}

Int32 takeNumber(Text& text) {
    Int32 number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    take(text, std::size_t(end - text.data()));
    return number;
}

PageWord takeWord(Text& text) {
    using Kind = PageWord::Kind;
    switch (text.front()) {
    case '-':
        take(text, 1);
        return {.kind = Kind::line};
    case '}':
        take(text, 1);
        return {.kind = Kind::close};
    case '\'':
        return {.text = takeQuoted(text)};
    case '{': {
        take(text, 1);
        PageWord group{.kind = Kind::open, .group = takeNumber(text)};
        if (text.starts_with('*')) {
            take(text, 1);
            group.columns = takeNumber(text);
        }
        if (text.starts_with('\'')) group.text = takeQuoted(text);
        return group;
    }
    default:
        return {.text = take(text, text.find(' '))};
    }
}

} // namespace

std::vector<PageWord> wordsOf(const Page& page) {
    std::vector<PageWord> words;
    for (Text text = page.layout; !text.empty();)
        if (text.front() == ' ')
            take(text, 1);
        else
            words.push_back(takeWord(text));
    return words;
}

} // namespace setting
