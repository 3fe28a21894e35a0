#include "osl/machine.h"

#include <algorithm>

namespace Lumora::Osl {
namespace {

// The words of the runs that a thread has open: a texture on an input may be a shader too.
struct Frame {
    std::vector<Word> words;
    std::uint64_t program = 0; // whose constants are in place
};
struct Frames {
    std::vector<std::unique_ptr<Frame>> list;
    std::size_t open = 0;
};
thread_local Frames frames;

constexpr int kFewestLoops = 1'000, kManyOverruns = 100;
constexpr std::size_t kMostText = 1 << 20; // bytes that one run may make

} // namespace

const Parameter* Program::output(Type::Base type) const {
    for (const Parameter& parameter : outputs)
        if (parameter.type == Type{type}) return &parameter;
    return nullptr;
}

Run::Run(const Program& program, const Surroundings* around, const std::vector<std::string>* inputTexts)
    : code(program.code.data()), around(around), known(&program.texts), inputs(inputTexts), framed(true) {
    // Where many runs have come to no end, the next ones get less time.
    turnsLeft = std::max(kFewestLoops, kMostLoops / std::max(1, program.overruns / kManyOverruns));
    if (frames.open == frames.list.size()) frames.list.push_back(std::make_unique<Frame>());
    Frame& frame = *frames.list[frames.open++];
    const std::size_t constants = program.constants.size();
    if (frame.program != program.id) {
        frame.words.resize(std::max(frame.words.size(), constants + program.words));
        std::copy(program.constants.begin(), program.constants.end(), frame.words.begin());
        frame.program = program.id;
    }
    words = frame.words.data() + constants;
    words[0] = 0; // what has no offset reads it here
}

Run::~Run() {
    if (framed) --frames.open;
}

bool Run::run(std::size_t from) {
    for (const Code* next = code + from; next;) next = next->step(*this, next);
    return turnsLeft >= 0;
}

// The program's texts come first, then those of its inputs, then what this run made.
const std::string& Run::text(Text text) const {
    static const std::string none;
    std::size_t i = std::size_t(text.id);
    for (const auto* list :
         {known, inputs, made == known ? nullptr : static_cast<const std::vector<std::string>*>(made)}) {
        if (!list) continue;
        if (i < list->size()) return (*list)[i];
        i -= list->size();
    }
    return none;
}

Text Run::add(std::string text) {
    textBytes += text.size() + sizeof text;
    if (textBytes > kMostText) text.clear();
    if (textBytes > 2 * kMostText) return {-1};
    const std::size_t before = made == known ? 0 : known->size() + (inputs ? inputs->size() : 0);
    made->push_back(std::move(text));
    return {std::int32_t(before + made->size() - 1)};
}

} // namespace Lumora::Osl
