// What each node type looks like: its pins with their kinds, ranges and choices, and the attributes that it has. Made
// from the lists in lumora/*.def.
#pragma once

#include "snapshot.h"

namespace Lumora {

// What a pin takes: a value first, then nodes.
enum class Kind : std::uint8_t {
    any,
    boolean,
    integer,
    integer2,
    choice,
    real,
    real2,
    real3,
    text,
    bitMaskValue,
    colorValue,
    texture, // a texture node of any kind, or a number or color
    material,
    camera,
    environment,
    geometry,
    medium,
    projection,
    renderTarget,
    animationSettings,
    aovOutputGroup,
    cameraImager,
    colorSpace,
    displacement,
    emission,
    filmSettings,
    kernel,
    lut,
    materialLayer,
    objectLayer,
    ocioLook,
    ocioView,
    outputAov,
    phase,
    postProcessing,
    renderAov,
    renderLayer,
    renderPasses,
    roundEdges,
    toonRampTexture,
    transform,
    volume,
    volumeGradient,
};

PinType pinTypeOf(Kind kind);
std::size_t componentsOf(Kind kind); // numbers in a value of the kind

struct PinRange {
    double minimum = 0, maximum = 0, sliderMinimum = 0, sliderMaximum = 0, step = 0;
};

// One input of a node.
struct PinDescription {
    Pin pin = Pin::none; // none: reached by index or name only
    std::string name;
    Kind kind = Kind::any;
    NodeType defaultNode{}; // what configuring puts on the empty pin; 0 leaves it empty
    PinRange range;
    float defaults[3] = {};
    AttributeRef defaultValue; // for the value node on the pin
    NodeRef defaultState;      // what the renderer finds on the pin when it was never written
    std::vector<PinChoice> choices;
    std::string label, help; // of a script's input
    bool calculated = false; // the script gives an empty pin its value at each point
    bool hidden = false;     // its author shows it to nobody
};

// Inputs that a node has once for each unit that one of its attributes counts.
struct DynamicPins {
    Attribute count{};
    std::vector<PinDescription> each;
};

struct NodeDescription {
    NodeType type{};
    const char* name = "";
    std::vector<PinDescription> pins; // the static ones in their order
    DynamicPins dynamic;

    int indexOf(Pin pin) const;                         // -1 when the type lacks it
    const PinDescription* pin(std::size_t input) const; // dynamic ones too; null when the type has none
    // Writing the attribute makes inputs at once; names of materials do that when the node is evaluated.
    bool countsInputs(Attribute attribute) const {
        return attribute == dynamic.count && attribute != Attribute::materialNames;
    }
    std::vector<std::pair<Pin, int>> byPin; // sorted
};

const NodeDescription* describe(NodeType type); // null for an unknown type

const char* pinName(Pin pin); // "" for an unknown one

// What an attribute stores on a node of a type; none when the node lacks it.
enum class Storage : std::uint8_t { none, integers, reals, texts, bytes };
Storage storageOf(Attribute attribute, NodeType type);

// The type of the value node that holds a number of components, or a text, on a pin; 0 when the pin takes no values.
NodeType valueNodeFor(Kind kind, std::size_t components);

// Fills in what follows from kind and defaults.
void completePin(PinDescription& pin);

AttributeRef makeNumbers(std::vector<std::int32_t> numbers);
AttributeRef makeNumbers(std::vector<float> numbers);
AttributeRef makeTexts(std::vector<std::string> texts);

} // namespace Lumora
