// Colours that the host shows for shaders that compute something simple.
#include "core/nodes/parameter.h"
#include "plugins/nodeHooks.h"

namespace {

const Vector kWhite(1), kGrey(0.7);

Vector ownColor(const PreviewInputs& inputs) {
    return getPrmVector(inputs.getShader(), 1200, {});
}
template <Int32 id>
Vector ownNumber(const PreviewInputs& inputs) {
    return Vector(getPrmFloat(inputs.getShader(), id, 0));
}

template <Int32 amountId>
Vector mix(const PreviewInputs& inputs) {
    const Vector amount = inputs.sample(0, amountId);
    return inputs.sample(2, kWhite) * amount + (kWhite - amount) * inputs.sample(1, kWhite);
}
Vector multiply(const PreviewInputs& inputs) {
    return inputs.sample(0, kWhite) * inputs.sample(1, kWhite);
}
Vector add(const PreviewInputs& inputs) {
    return inputs.sample(0, kWhite) + inputs.sample(1, kWhite);
}
Vector subtract(const PreviewInputs& inputs) {
    return inputs.sample(0, kWhite) - inputs.sample(1, kWhite);
}

Vector clamp(const PreviewInputs& inputs) {
    const Vector value = inputs.sample(0, 1043), low = inputs.sample(1, 1044), high = inputs.sample(2, 1045);
    const auto limit = [](Float v, Float least, Float most) { return std::min(most, std::max(least, v)); };
    return {limit(value.x, low.x, high.x), limit(value.y, low.y, high.y), limit(value.z, low.z, high.z)};
}

Vector invert(const PreviewInputs& inputs) {
    return kWhite - inputs.sample(0, kWhite - kGrey);
}
Vector inputOrWhite(const PreviewInputs& inputs) {
    return inputs.sample(0, kWhite);
}
Vector inputOrGrey(const PreviewInputs& inputs) {
    return inputs.sample(0, kGrey);
}

constexpr NodeHooks kHooks[] = {
    {.type = shaderType::RgbSpectrum, .preview = ownColor},
    {.type = shaderType::FloatTexture, .preview = ownNumber<1080>},
    {.type = shaderType::RandomColor, .preview = ownNumber<1500>},
    {.type = shaderType::MixTexture, .preview = mix<1133>, .previewLinks = {1130, 1131, 1132}},
    {.type = shaderType::CosinemixTexture, .preview = mix<1063>, .previewLinks = {1060, 1061, 1062}},
    {.type = shaderType::MultiplyTexture, .preview = multiply, .previewLinks = {1140, 1141, -1}},
    {.type = shaderType::AddTexture, .preview = add, .previewLinks = {1140, 1141, -1}},
    {.type = shaderType::SubtractTexture, .preview = subtract, .previewLinks = {1140, 1141, -1}},
    {.type = shaderType::ClampTexture, .preview = clamp, .previewLinks = {1040, 1041, 1042}},
    {.type = shaderType::InvertTexture, .preview = invert, .previewLinks = {1110, -1, -1}},
    {.type = shaderType::ChannelMap, .preview = inputOrWhite, .previewLinks = {1200, -1, -1}},
    {.type = shaderType::ChannelInvert, .preview = inputOrWhite, .previewLinks = {1220, -1, -1}},
    {.type = shaderType::ChannelPick, .preview = inputOrWhite, .previewLinks = {1200, -1, -1}},
    {.type = shaderType::ChannelMerge, .preview = inputOrWhite, .previewLinks = {1230, -1, -1}},
    {.type = shaderType::ColorCorrectionTexture, .preview = inputOrGrey, .previewLinks = {1050, -1, -1}},
    {.type = shaderType::NodeGraphTexture, .preview = inputOrGrey, .previewLinks = {1100, -1, -1}},
    {.type = shaderType::RidgedFractal, .drawn = true},
    {.type = shaderType::MarbleTexture, .drawn = true},
    {.type = shaderType::TurbulenceTexture, .drawn = true},
    {.type = shaderType::NoiseTexture, .drawn = true},
    {.type = shaderType::SineWaveTexture, .drawn = true},
    {.type = shaderType::ChecksMixTexture, .drawn = true},
    {.type = shaderType::ChaosTexture, .drawn = true},
    {.type = shaderType::CustomPattern, .drawn = true},
    {.type = shaderType::OslTexture, .drawn = true},
};

} // namespace

constinit const std::span<const NodeHooks> previewHooks = kHooks;
