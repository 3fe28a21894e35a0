// Conversion between the callers' values and what attributes store.
#pragma once

#include "store/description.h"

namespace Lumora {

// The stored form of a value; `present` itself when it already says the same. Width 0: as wide as the value.
AttributeRef toStored(const Value& value, Storage storage, std::size_t width, const AttributeRef& present);
// The same for arrays, with all samples of an animated one behind each other.
AttributeRef toStored(const Elements& elements, Storage storage, const ApiTimeSampling* sampling,
                      const AttributeRef& present);

std::size_t widthOf(const Value& value); // numbers in it; 0 for a text
// How many numbers the value of a value node has; 0: as many as are written.
std::size_t valueWidth(NodeType type);

// Reading: null data, another kind and too few numbers give zeros. An animated value is taken at the time.
float readFloat(const AttributeData* data, std::size_t component, float time);
std::int32_t readInt(const AttributeData* data, std::size_t component, float time);
std::string readText(const AttributeData* data);
Float2 readFloat2(const AttributeData* data, float time); // one number counts for all components
Float3 readFloat3(const AttributeData* data, float time);
std::vector<float> readFloats(const AttributeData* data, std::size_t width, float time); // empty for another width
std::vector<std::int32_t> readInts(const AttributeData* data);

std::int32_t toInt(float value); // towards 0, clamped to the range; 0 for no number

} // namespace Lumora
