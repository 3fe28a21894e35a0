// Colours that the host shows for shaders that compute something simple.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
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
    {.type = pluginId::RgbSpectrum, .preview = ownColor},
    {.type = pluginId::FloatTexture, .preview = ownNumber<floatTexture::value>},
    {.type = pluginId::RandomColor, .preview = ownNumber<randomColor::seed>},
    {.type = pluginId::MixTexture, .preview = mix<textureMix::amount>, .previewLinks = {textureMix::amountLink, textureMix::first, textureMix::second}},
    {.type = pluginId::CosinemixTexture, .preview = mix<cosineMix::amount>, .previewLinks = {cosineMix::amountLink, cosineMix::first, cosineMix::second}},
    {.type = pluginId::MultiplyTexture, .preview = multiply, .previewLinks = {twoTextures::first, twoTextures::second, -1}},
    {.type = pluginId::AddTexture, .preview = add, .previewLinks = {twoTextures::first, twoTextures::second, -1}},
    {.type = pluginId::SubtractTexture, .preview = subtract, .previewLinks = {twoTextures::first, twoTextures::second, -1}},
    {.type = pluginId::ClampTexture, .preview = clamp, .previewLinks = {clampTexture::inputLink, clampTexture::minimumLink, clampTexture::maximumLink}},
    {.type = pluginId::InvertTexture, .preview = invert, .previewLinks = {invertTexture::texture, -1, -1}},
    {.type = pluginId::ChannelMap, .preview = inputOrWhite, .previewLinks = {channelNodes::mapped, -1, -1}},
    {.type = pluginId::ChannelInvert, .preview = inputOrWhite, .previewLinks = {channelNodes::inverted, -1, -1}},
    {.type = pluginId::ChannelPick, .preview = inputOrWhite, .previewLinks = {channelNodes::picked, -1, -1}},
    {.type = pluginId::ChannelMerge, .preview = inputOrWhite, .previewLinks = {channelNodes::red, -1, -1}},
    {.type = pluginId::ColorCorrectionTexture, .preview = inputOrGrey, .previewLinks = {colorCorrection::texture, -1, -1}},
    {.type = pluginId::NodeGraphTexture, .preview = inputOrGrey, .previewLinks = {nodeGraphTexture::texture, -1, -1}},
    {.type = pluginId::ChaosTexture, .drawn = true},
    {.type = pluginId::OslTexture, .drawn = true},
};
// clang-format on

} // namespace

constinit const std::span<const NodeHooks> previewHooks = kHooks;
