#include "plugins/objects/volumeMedia.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "materials/osl/osl.h"
#include "res/description/VolumeObject.h"

#include <random>

using namespace nodes::volumeMedium;

namespace {

// Also in objects that are in no document yet.
BaseShader* makeShader(BaseList2D& owner, Int32 link, Int32 type) {
    BaseShader* shader = BaseShader::Alloc(type);
    if (shader) replaceShader(&owner, link, shader);
    return shader;
}

BaseShader* keepOrMakeShader(BaseList2D& owner, Int32 link, Int32 type) {
    BaseShader* present = getShader(&owner, link);
    return present && present->GetType() == type ? present : makeShader(owner, link, type);
}

Int32 draw(Int32 count) {
    static std::minstd_rand numbers{std::random_device{}()};
    return std::uniform_int_distribution<Int32>(0, count - 1)(numbers);
}

void resizeBox(BaseObject& object, const Vector& edges, Float cell) {
    using namespace volumeObjectParam;
    object.SetParameter(size, edges);
    object.SetParameter(voxelSize, cell);
    object.SetParameter(falloff, 1.0);
}

// Curls that the cells are too coarse for.
void addCurls(BaseShader& medium, Float thickness, Float stepLength) {
    setPrmFloat(&medium, density, thickness);
    setPrmFloat(&medium, step, stepLength);
    BaseShader* script = keepOrMakeShader(medium, displacement, pluginId::OslTexture);
    loadOslScript(script, GeGetPluginPath() + "res/osl_scripts/noise/volumedisp.osl");
}

} // namespace

void fillFog(BaseShader& medium, const FogLook& look) {
    addRgbSpectrumToLink(&medium, absorption, look.absorption);
    addRgbSpectrumToLink(&medium, scattering, look.scattering);
    if (!look.glows) return;
    if (BaseShader* fire = makeShader(medium, emission, pluginId::TextureEmission))
        setPrmFloat(fire, nodes::textureEmission::power, 1);
    BaseShader* colors = makeShader(medium, emissionRamp, pluginId::VolumeGradient);
    if (!colors) return;
    Gradient gradient;
    gradient.FlushKnots();
    gradient.InsertKnot({.color = Vector(1, 0, 0), .position = 0});
    gradient.InsertKnot({.color = Vector(1, 1, 0), .position = 1});
    colors->GetDataInstance()->SetCustomData(nodes::gradientNode::knots, gradient);
    setPrmFloat(colors, nodes::gradientNode::volumeMaximum, look.hottest);
}

void createDefaultMedium(BaseList2D& object, Bool withEmission) {
    BaseShader* fog = makeShader(object, volumeObjectParam::medium, pluginId::VolumeMedium);
    if (!fog) return;
    fillFog(*fog, {.absorption = Vector(0.2), .scattering = Vector(0.5), .glows = withEmission, .hottest = 35});
    for (Int32 i = 0; i < 3; ++i) setPrmFloat(&object, volumeObjectParam::absorptionScale + i, 1);
}

void makeNoiseFog(BaseObject& object, Bool isRandom) {
    using namespace noiseShaderParam;
    resizeBox(object, Vector(4000), 80);
    if (BaseShader* noise = makeShader(object, volumeObjectParam::densityShader, shaderType::noiseShader)) {
        setPrmFloat(noise, globalScale, isRandom ? 4 + draw(50) * 0.1 : 8); // larger ones may leave the box empty
        setPrmInt(noise, type, isRandom ? firstType + draw(29) : 2012);
        setPrmFloat(noise, lowClip, isRandom ? draw(15) * 0.01 : 0.3);
        setPrmFloat(noise, highClip, isRandom ? 1 - draw(50) * 0.01 : 0.7);
    }
    BaseShader* fog = makeShader(object, volumeObjectParam::medium, pluginId::VolumeMedium);
    if (!fog) return;
    fillFog(*fog, {.absorption = Vector(0.9), .scattering = Vector(1)});
    addCurls(*fog, 25, 2);
}

void makeClouds(BaseObject& object) {
    using namespace noiseShaderParam;
    constexpr Int32 kTypes[] = {2032, 2019, 2022, 2004, 2006, 2007, 2008, 2009}; // that look like clouds
    replaceShader(&object, volumeObjectParam::densityShader, nullptr);
    resizeBox(object, {100000, 10000, 100000}, 1000);
    BaseShader* fog = getShader(&object, volumeObjectParam::medium);
    if (!fog) fog = makeShader(object, volumeObjectParam::medium, pluginId::VolumeMedium);
    if (!fog) return;
    if (BaseShader* color = keepOrMakeShader(*fog, absorption, pluginId::RgbSpectrum))
        color->SetParameter(nodes::rgbSpectrum::color, Vector(1));
    if (BaseShader* noise = keepOrMakeShader(*fog, scattering, shaderType::noiseShader)) {
        setPrmFloat(noise, globalScale, 1000 + draw(1000)); // smaller ones are haze from below
        setPrmInt(noise, type, kTypes[draw(Int32(std::size(kTypes)))]);
        setPrmFloat(noise, lowClip, 0.4 + draw(15) * 0.01); // less would close the sky
        setPrmFloat(noise, highClip, 1 - draw(20) * 0.01);
        setPrmFloat(noise, speed, 1);
        setPrmFloat(noise, contrast, draw(20) * 0.01);
        setPrmInt(noise, seed, draw(10000));
        setPrmInt(noise, space, 2102);
    }
    addCurls(*fog, 25, 10 + draw(40));
}
