#include "osl/compiler.h"

#include "osl/parser.h"

#include <algorithm>
#include <charconv>

namespace Lumora {
namespace {

using Osl::Parameter;
using Osl::Type;

const Osl::Constant* find(const Parameter& parameter, std::initializer_list<const char*> names) {
    for (const char* name : names)
        if (const auto found = parameter.metadata.find(name); found != parameter.metadata.end()) return &found->second;
    return nullptr;
}

// "Diffuse:0|Glossy:1"; without values they count from 0.
std::vector<PinChoice> choicesOf(const Parameter& parameter) {
    std::vector<PinChoice> choices;
    const Osl::Constant* options = find(parameter, {"options"});
    std::string_view text = options ? options->text : std::string_view();
    while (!text.empty()) {
        std::string_view entry = text.substr(0, text.find('|'));
        text.remove_prefix(std::min(entry.size() + 1, text.size()));
        PinChoice choice{choices.empty() ? 0 : choices.back().value + 1, std::string(entry)};
        if (const std::size_t colon = entry.rfind(':'); colon != entry.npos) {
            std::from_chars(entry.data() + colon + 1, entry.data() + entry.size(), choice.value);
            choice.label = entry.substr(0, colon);
        }
        choices.push_back(std::move(choice));
    }
    return choices;
}

void setRange(PinDescription& pin, const Parameter& parameter) {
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
    const bool sliderLow = number({"slidermin", "uimin"}, pin.range.sliderMinimum);
    const bool sliderHigh = number({"slidermax", "uimax"}, pin.range.sliderMaximum);
    number({"sensitivity", "step"}, pin.range.step);
    if (pin.range.maximum <= pin.range.minimum) pin.range = plain.range;
    if (low && !sliderLow) pin.range.sliderMinimum = pin.range.minimum;
    if (high && !sliderHigh) pin.range.sliderMaximum = pin.range.maximum;
    if (pin.range.sliderMaximum <= pin.range.sliderMinimum) pin.range.sliderMaximum = pin.range.sliderMinimum + 1;
}

// False for a type that no pin takes: arrays, matrices, closures, structures of the shader's own.
bool toPin(const Parameter& parameter, PinDescription& pin) {
    if (parameter.type.array >= 0) return false;
    const Osl::Constant* widget = find(parameter, {"widget"});
    const std::string_view look = widget ? std::string_view(widget->text) : std::string_view();
    const Osl::Constant value = parameter.value.value_or(Osl::Constant());
    for (std::size_t i = 0; i < 3; i++) pin.defaults[i] = float(value.numbers[i]);
    pin.name = parameter.name;
    switch (parameter.type.base) {
    case Type::integer:
        pin.choices = choicesOf(parameter);
        pin.kind = look == "boolean" || look == "checkBox" ? Kind::boolean
                   : !pin.choices.empty()                  ? Kind::choice
                                                           : Kind::integer;
        break;
    case Type::real:
        pin.kind = Kind::real;
        break;
    case Type::vector:
    case Type::normal:
        pin.kind = Kind::real3;
        break;
    case Type::color:
        pin.kind = Kind::texture;
        pin.defaultNode = NodeType::rgbSpectrum;
        pin.defaultValue = makeNumbers(std::vector<float>(pin.defaults, pin.defaults + 3));
        break;
    case Type::point:
        pin.kind = Kind::projection;
        pin.defaultNode = NodeType::boxProjection;
        break;
    case Type::text:
        pin.kind = Kind::text;
        pin.defaultNode = look == "filename" ? NodeType::fileValue : NodeType::stringValue;
        pin.defaultValue = makeTexts({value.text});
        break;
    case Type::structure:
        pin.kind = Kind::geometry;
        return parameter.type.fields->name == "_sdf";
    default:
        return false;
    }
    if (pin.kind == Kind::real || pin.kind == Kind::real3 || pin.kind == Kind::integer) setRange(pin, parameter);
    completePin(pin);
    return true;
}

} // namespace

OslResult compileOsl(const OslSource& source) {
    Osl::Messages messages;
    const Osl::Shader shader = Osl::parse(Osl::preprocess(source, messages), messages);
    auto pins = std::make_shared<std::vector<PinDescription>>();
    for (const Parameter& parameter : shader.parameters) {
        PinDescription pin;
        if (parameter.output) continue;
        if (toPin(parameter, pin))
            pins->push_back(std::move(pin));
        else
            messages.warning(parameter.at, "'" + parameter.name + "' cannot be an input and keeps its default");
    }
    OslResult result;
    result.ok = !messages.failed();
    result.messages = messages.text();
    result.name = shader.name;
    if (result.ok) result.inputs = std::move(pins);
    return result;
}

} // namespace Lumora
