#include "materials/toHost/textureMath.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderOwner.h"

BaseShader* TextureMath::make(Int32 type) const {
    BaseShader* shader = BaseShader::Alloc(type);
    if (shader) insertShader(&owner, shader);
    return shader;
}

BaseShader* TextureMath::makeNumber(Float value) const {
    BaseShader* number = make(pluginId::FloatTexture);
    if (number) number->GetDataInstance()->SetFloat(nodes::floatTexture::value, value);
    return number;
}

BaseShader* TextureMath::makeColor(const Vector& color) const {
    BaseShader* made = make(pluginId::RgbSpectrum);
    if (made) made->GetDataInstance()->SetVector(nodes::rgbSpectrum::color, color);
    return made;
}

BaseShader* TextureMath::invert(BaseShader* input) const {
    BaseShader* inverse = input ? make(pluginId::InvertTexture) : nullptr;
    if (inverse) connectShader(inverse, nodes::invertTexture::texture, input);
    return inverse;
}

BaseShader* TextureMath::multiply(BaseShader* first, BaseShader* second) const {
    BaseShader* product = first && second ? make(pluginId::MultiplyTexture) : nullptr;
    if (!product) return nullptr;
    connectShader(product, nodes::twoTextures::first, first);
    connectShader(product, nodes::twoTextures::second, second);
    return product;
}

BaseShader* TextureMath::weaken(BaseShader* input, Float strength) const {
    return input && strength != 1 ? multiply(input, makeNumber(strength)) : input;
}

BaseShader* TextureMath::divide(BaseShader* dividend, BaseShader* divisor) const {
    using namespace nodes::customTexture;
    BaseShader* quotient = dividend && divisor ? make(pluginId::CustomTexture) : nullptr;
    if (!quotient) return nullptr;
    quotient->GetDataInstance()->SetInt32(kind, mathBinary);
    quotient->GetDataInstance()->SetInt32(binaryOperation, divideOperation);
    connectShader(quotient, firstArgument, dividend);
    connectShader(quotient, secondArgument, divisor);
    return quotient;
}

BaseShader* TextureMath::mixOver(const Vector& color, BaseShader* texture, Float strength) const {
    BaseShader* mixed = texture && strength != 1 ? make(pluginId::MixTexture) : nullptr;
    if (!mixed) return texture;
    mixed->GetDataInstance()->SetFloat(nodes::textureMix::amount, strength);
    connectShader(mixed, nodes::textureMix::first, makeColor(color));
    connectShader(mixed, nodes::textureMix::second, texture);
    return mixed;
}

BaseShader* TextureMath::combine(BaseShader* texture, const Vector& color, Int32 mode, Float strength) const {
    using namespace nodes::twoTextures;
    if (!texture || mode < mixMode::add || mode > mixMode::multiply) return mixOver(color, texture, strength);
    const Bool subtracts = mode == mixMode::subtract;
    BaseShader* sum = make(subtracts              ? pluginId::SubtractTexture
                           : mode == mixMode::add ? pluginId::AddTexture
                                                  : pluginId::MultiplyTexture);
    if (!sum) return texture;
    connectShader(sum, subtracts ? second : first, makeColor(subtracts ? color * strength : color));
    connectShader(sum, subtracts ? first : second, subtracts ? texture : weaken(texture, strength));
    return sum;
}
