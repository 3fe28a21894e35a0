/*
 * Turns the text of an OSL shader into a program that can run, and describes its inputs as pins.
 * compileOsl preprocesses, parses and generates code, with one Messages object passed through all
 * stages; once it has failed, no further stage starts. tried then runs the steps that work out the
 * defaults, reads the pins out of that run's memory, and goes on with the body to find loops that
 * do not end. The pins have to be read between these two, when the defaults are there and the body
 * has not run.
 */
#include "osl/compiler.h"

#include "osl/generator.h"

#include <algorithm>
#include <charconv>

namespace Lumora {
namespace {

using Parameter = Osl::ParameterText;
using Osl::Type;

// The order of the names is their priority: the first that the metadata has wins. The pointer
// leads into the parameter's metadata and lives no longer than that.
const Osl::Constant* find(const Parameter& parameter, std::initializer_list<const char*> names) {
    for (const char* name : names)
        if (const auto found = parameter.metadata.find(name); found != parameter.metadata.end()) return &found->second;
    return nullptr;
}

// "Diffuse:0|Glossy:1"; without values they count from 0.
std::vector<PinChoice> choicesOf(const Parameter& parameter) {
    // Without options the list stays empty, which toPin takes as "no choices".
    std::vector<PinChoice> choices;
    const Osl::Constant* options = find(parameter, {"options"});
    std::string_view text = options ? options->text : std::string_view();
    const bool named = parameter.parameter.type.base == Type::text; // the text itself is the value
    while (!text.empty()) {
        std::string_view entry = text.substr(0, text.find('|'));
        // The last entry has no '|' behind it, so the length is limited to what is left.
        text.remove_prefix(std::min(entry.size() + 1, text.size()));
        // Counts on from the entry before: "A:5|B" gives B the value 6.
        PinChoice choice{choices.empty() ? 0 : choices.back().value + 1, std::string(entry)};
        // The last colon divides, so a label may have colons of its own.
        if (const std::size_t colon = entry.rfind(':'); colon != entry.npos && !named) {
            // from_chars does not skip spaces. With nothing behind the colon the start is the end
            // of the entry, the number cannot be read, and the counted value stays.
            const std::size_t start = std::min(entry.find_first_not_of(' ', colon + 1), entry.size());
            std::from_chars(entry.data() + start, entry.data() + entry.size(), choice.value);
            choice.label = entry.substr(0, colon);
        }
        choices.push_back(std::move(choice));
    }
    return choices;
}

// The text is a copy because it is made lower case here; the words must be in lower case already.
bool isOneOf(std::string text, std::initializer_list<std::string_view> words) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    return std::ranges::find(words, text) != words.end();
}

void setRange(PinDescription& pin, const Parameter& parameter) {
    // Leaves its target alone when none of the names is there, so the range of a plain pin shows
    // through.
    const auto number = [&](std::initializer_list<const char*> names, double& to) {
        const Osl::Constant* found = find(parameter, names);
        if (found) to = found->numbers[0];
        return found != nullptr;
    };
    PinDescription plain; // what a pin of the kind has without metadata
    plain.kind = pin.kind;
    completePin(plain);
    pin.range = plain.range;
    const bool low = number({"min"}, pin.range.minimum), high = number({"max"}, pin.range.maximum);
    const bool sliderLow = number({"slidermin", "uisoftmin", "softmin", "uimin"}, pin.range.sliderMinimum);
    const bool sliderHigh = number({"slidermax", "uisoftmax", "softmax", "uimax"}, pin.range.sliderMaximum);
    number({"sensitivity", "step"}, pin.range.step);
    // Limits that contradict each other, such as min 5 and max 5, drop all that the metadata said
    // about the range, slider and step included.
    if (pin.range.maximum <= pin.range.minimum) pin.range = plain.range;
    // The slider shows what is allowed, unless that is so much that nobody could choose a number like the default.
    constexpr double kMostSteps = 1000, kUseful = 10;
    // With a default of 0.5 the size is 1, so a maximum of 1000000 gives a slider up to 10; with a
    // default of 50 it goes up to 500. copysign keeps a negative limit negative.
    const double own = pin.defaults[0], size = std::max(std::abs(own), 1.0);
    const auto shown = [&](double limit) {
        return std::abs(limit) > kMostSteps * size ? std::copysign(kUseful * size, limit) : limit;
    };
    if (low && !sliderLow) pin.range.sliderMinimum = shown(pin.range.minimum);
    if (high && !sliderHigh) pin.range.sliderMaximum = shown(pin.range.maximum);
    // It reaches further than the default.
    if (!high && !sliderHigh && own >= pin.range.sliderMaximum) pin.range.sliderMaximum = std::max(2 * own, 1.0);
    // With a slider minimum of 0, a default of -3 moves it to -6.
    if (!low && !sliderLow && own < pin.range.sliderMinimum) pin.range.sliderMinimum = 2 * own;
    // Comes last, as any step above may leave the slider empty or reversed: slidermin 5 with
    // slidermax 2 ends as 5 to 6.
    if (pin.range.sliderMaximum <= pin.range.sliderMinimum) pin.range.sliderMaximum = pin.range.sliderMinimum + 1;
}

// `run` has come through the defaults.
PinDescription toPin(const Parameter& parameter, const Osl::Run& run) {
    const auto textOf = [&](std::initializer_list<const char*> names) {
        const Osl::Constant* found = find(parameter, names);
        return found ? found->text : std::string();
    };
    const std::string look = textOf({"widget"});
    const auto& [name, type, at, given] = parameter.parameter;
    PinDescription pin;
    pin.name = name;
    pin.label = textOf({"label"});
    pin.help = textOf({"help", "description"});
    pin.calculated = given != 0;
    pin.hidden = isOneOf(look, {"null"});
    // One number fills all three places; setRange reads the first.
    if (type.base == Type::integer) std::fill_n(pin.defaults, 3, float(run.get<std::int32_t>(at)));
    if (type.base == Type::real) std::fill_n(pin.defaults, 3, run.get<float>(at));
    if (type.isTriple())
        for (int i = 0; i < 3; i++) pin.defaults[i] = run.get<float>(at + i);
    switch (type.base) {
    case Type::integer:
        pin.choices = choicesOf(parameter);
        // The widget goes before the options: a checkbox stays a boolean even if it lists choices.
        pin.kind = isOneOf(look, {"boolean", "checkbox", "toggle", "bool"}) ? Kind::boolean
                   : !pin.choices.empty()                                   ? Kind::choice
                                                                            : Kind::integer;
        break;
    case Type::real:
        pin.kind = Kind::real;
        break;
    case Type::color:
        pin.kind = Kind::texture;
        pin.defaultNode = NodeType::rgbSpectrum;
        pin.defaultValue = makeNumbers(std::vector<float>(pin.defaults, pin.defaults + 3));
        break;
    case Type::point: // one that follows the place says where the pattern lies
    case Type::vector:
        pin.kind = pin.calculated ? Kind::projection : Kind::real3;
        break;
    case Type::normal:
        pin.kind = Kind::real3;
        break;
    case Type::text:
        pin.choices = choicesOf(parameter);
        pin.kind = Kind::text;
        pin.defaultNode = isOneOf(look, {"filename", "file"}) ? NodeType::fileValue : NodeType::stringValue;
        pin.defaultValue = makeTexts({run.text(run.get<Osl::Text>(at))});
        // A default that is not among the options is added, so that it can be chosen too. After
        // entries 0 and 1 it gets the value 2.
        if (const std::string& own = run.text(run.get<Osl::Text>(at));
            !pin.choices.empty() && std::ranges::find(pin.choices, own, &PinChoice::label) == pin.choices.end())
            pin.choices.push_back({std::int32_t(pin.choices.size()), own});
        break;
    default:
        pin.kind = Kind::geometry;
    }
    // Has to follow the switch, since the plain range depends on the kind.
    if (pin.kind == Kind::real || pin.kind == Kind::real3 || pin.kind == Kind::integer) setRange(pin, parameter);
    completePin(pin);
    return pin;
}

// The line of a loop without an end at one of some places in the unit square, or 0.
int findEndlessLoop(const Osl::Program& program) {
    constexpr int kPlaces = 8;
    // Goes through the centres of 8 by 8 cells: i = 9 is column 1 of row 1, so u and v are both
    // 0.1875.
    for (int i = 0; i < kPlaces * kPlaces; i++) {
        Osl::Globals globals;
        globals.u = (float(i % kPlaces) + 0.5F) / kPlaces;
        globals.v = (float(i / kPlaces) + 0.5F) / kPlaces;
        // Rows have 8 places, so even columns are the large scene and odd ones the small.
        const float size = i % 2 ? 1 : 100; // scenes are small and large
        globals.P = globals.Ps = Osl::Vec3{2 * globals.u - 1, 2 * globals.v - 1, globals.u - globals.v} * size;
        // A new run for each place, so nothing is left over from the one before.
        Osl::Run run(program);
        run.put(Osl::kSurroundings, globals);
        if (!run.run(0)) return run.stoppedAt;
    }
    return 0;
}

// Runs the shader once with its defaults: that gives those that are calculated, and finds loops without an end.
std::shared_ptr<const OslScript> tried(std::shared_ptr<const Osl::Program> program,
                                       const std::vector<Parameter>& parameters, const Osl::Position& at,
                                       Osl::Messages& messages) {
    Osl::Run run(*program);
    run.put(Osl::kSurroundings, Osl::Globals());
    // Goes step by step from the start to the one at `ready`, since each step returns the next;
    // null ends it early.
    for (const Osl::Code* next = run.code; next && next != run.code + program->ready;) next = next->step(run, next);
    auto script = std::make_shared<OslScript>();
    for (const Parameter& parameter : parameters) {
        if (parameter.output) continue;
        if (Osl::isInput(parameter.parameter.type))
            script->pins.push_back(toPin(parameter, run));
        else
            messages.warning(parameter.at,
                             "'" + parameter.parameter.name + "' cannot be an input and keeps its default");
    }
    // Goes on in the same memory, where the defaults already are. A loop without an end here is an
    // error and gives no script, while one found only at other places is a warning.
    if (!run.run(program->body)) {
        messages.error({at.file, run.stoppedAt}, "this loop does not end");
        return nullptr;
    }
    if (const int line = findEndlessLoop(*program))
        messages.warning({at.file, line}, "this loop does not end at some points: the shader gives nothing there");
    script->program = std::move(program);
    return script;
}

} // namespace

OslResult compileOsl(const OslSource& source) {
    Osl::Messages messages;
    const Osl::ShaderText text = Osl::parse(Osl::preprocess(source, messages), messages);
    OslResult result;
    // Set before the check, so a shader that fails has its name in the result too.
    result.name = text.shader.name;
    if (!messages.failed()) {
        Osl::Generator generator(text, messages);
        const std::shared_ptr<const Osl::Program> program = generator.make();
        if (!messages.failed()) result.script = tried(program, generator.parameters, text.shader.at, messages);
    }
    // Asked again because tried can add an error, as it does whenever it returns null.
    result.ok = !messages.failed();
    result.messages = messages.text();
    return result;
}

} // namespace Lumora
