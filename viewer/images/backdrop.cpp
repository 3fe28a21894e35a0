#include "viewer/images/backdrop.h"

#include "core/engine/engineContent.h"

#include <utility>

using Lumora::ApiNode, Lumora::Pin;

PictureForm describePicture(Int32 colorSpace, Int32 alphaType) {
    const ApiNode* target = engineContent->renderTarget;
    const ApiNode* kernel = target ? target->connectedNode(Pin::kernel) : nullptr;
    // An environment that is kept shines in parts without opacity too, and would outshine the backdrop.
    if (kernel && kernel->getPinBool(Pin::keepEnvironment)) alphaType = Lumora::premultipliedAlpha::none;
    return {colorSpace, alphaType};
}

static void convert(ColorPixel& pixel, Int32 code) {
    const Vector color = TransformColor(Vector(pixel[0], pixel[1], pixel[2]), code);
    pixel = {Float32(color.x), Float32(color.y), Float32(color.z), pixel[3]};
}

// Colours that held their opacity before they were encoded mix in linear light; encoded, their rims would glow.
void layOnBackdrop(ColorPixel& pixel, ColorPixel backdrop, const PictureForm& form) {
    if (pixel[3] >= 1) return;
    const Float32 opacity = std::exchange(pixel[3], 1.0F);
    const Float32 part = form.alphaType == Lumora::premultipliedAlpha::none ? opacity : 1;
    const Bool isDecoded = opacity > 0 && !form.isLinear() && form.alphaType == Lumora::premultipliedAlpha::linearized;
    if (isDecoded) convert(backdrop, colorCode::srgbToLinear), convert(pixel, colorCode::srgbToLinear);
    for (std::size_t i = 0; i < 3; ++i) pixel[i] = backdrop[i] * (1 - opacity) + pixel[i] * part;
    if (isDecoded) convert(pixel, colorCode::linearToSrgb);
}
