// Colours that the host shows for shaders that compute something simple.
#include "catalogues/nodes/ids.h"
#include "core/nodes/parameter.h"
#include "plugins/nodeHooks.h"

using namespace nodes;

namespace {

const Vector kWhite(1), kGrey(0.7);

Vector ownColor(const PreviewInputs& inputs) {
    return getPrmVector(inputs.getShader(), rgbSpectrum::color, {});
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
    const Vector value = inputs.sample(0, clampTexture::input), low = inputs.sample(1, clampTexture::minimum),
                 high = inputs.sample(2, clampTexture::maximum);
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

// clang-format off
constexpr NodeHooks kHooks[] = {
    {.type = shaderType::RgbSpectrum, .preview = ownColor},
    {.type = shaderType::FloatTexture, .preview = ownNumber<floatTexture::value>},
    {.type = shaderType::RandomColor, .preview = ownNumber<randomColor::seed>},
    {.type = shaderType::MixTexture, .preview = mix<textureMix::amount>, .previewLinks = {textureMix::amountLink, textureMix::first, textureMix::second}},
    {.type = shaderType::CosinemixTexture, .preview = mix<cosineMix::amount>, .previewLinks = {cosineMix::amountLink, cosineMix::first, cosineMix::second}},
    {.type = shaderType::MultiplyTexture, .preview = multiply, .previewLinks = {twoTextures::first, twoTextures::second, -1}},
    {.type = shaderType::AddTexture, .preview = add, .previewLinks = {twoTextures::first, twoTextures::second, -1}},
    {.type = shaderType::SubtractTexture, .preview = subtract, .previewLinks = {twoTextures::first, twoTextures::second, -1}},
    {.type = shaderType::ClampTexture, .preview = clamp, .previewLinks = {clampTexture::inputLink, clampTexture::minimumLink, clampTexture::maximumLink}},
    {.type = shaderType::InvertTexture, .preview = invert, .previewLinks = {invertTexture::texture, -1, -1}},
    {.type = shaderType::ChannelMap, .preview = inputOrWhite, .previewLinks = {channelNodes::mapped, -1, -1}},
    {.type = shaderType::ChannelInvert, .preview = inputOrWhite, .previewLinks = {channelNodes::inverted, -1, -1}},
    {.type = shaderType::ChannelPick, .preview = inputOrWhite, .previewLinks = {channelNodes::picked, -1, -1}},
    {.type = shaderType::ChannelMerge, .preview = inputOrWhite, .previewLinks = {channelNodes::red, -1, -1}},
    {.type = shaderType::ColorCorrectionTexture, .preview = inputOrGrey, .previewLinks = {colorCorrection::texture, -1, -1}},
    {.type = shaderType::NodeGraphTexture, .preview = inputOrGrey, .previewLinks = {nodeGraphTexture::texture, -1, -1}},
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
// clang-format on

} // namespace

constinit const std::span<const NodeHooks> previewHooks = kHooks;
