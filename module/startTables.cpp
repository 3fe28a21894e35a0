#include "catalogues/choices.h"
#include "core/lumoraLive.h"

namespace {

void fill(std::span<const choices::Variant> variants, std::vector<Int32>& types, std::vector<String>& names) {
    types.clear();
    names.clear();
    for (const auto& [name, type] : variants) {
        types.push_back(Int32(type));
        names.push_back(name);
    }
}

std::vector<String> toStrings(std::span<const choices::Text> texts) {
    return {texts.begin(), texts.end()};
}

} // namespace

void lumoraLive::buildNodeTables() {
    using namespace choices;
    fill(kCustomTextures, customTextureTypes, customTextureNames);
    fill(kPatterns, patternTypes, patternNames);
    valueNodeNames = toStrings(kValueNodes);
    aovOutputNames = toStrings(kAovOutputs);

    customTextureChoices = toContainer(kCustomTextureMenu);
    valueNodeChoices = toContainer(kValueNodeMenu);
    patternChoices = toContainer(kPatternMenu);
    projectionChoices = toContainer(kProjections);
    binaryOpChoices = toContainer(kBinaryOperations);
    unaryOpChoices = toContainer(kUnaryOperations);
    componentChoices = toContainer(kComponents);
    roundingChoices = toContainer(kRoundings);
    comparisonChoices = toContainer(kComparisons);
    interpolationChoices = toContainer(kInterpolations);
    channelChoices = toContainer(kChannelMappings);
}
