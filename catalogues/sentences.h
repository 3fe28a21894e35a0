// Sentences for parameters that stand in several tables, by the engine's pin: what it does to the picture, and when to
// touch it. A row of a node table without `help` takes that of its pin.
#pragma once

#include "catalogues/value.h"

#include "lumora.h"

// clang-format off
inline constexpr struct { Lumora::Pin pin; table::Text text; } kSentences[] = {
    // Surfaces
    {Lumora::Pin::bump, "A grey texture that feigns small heights: what is bright stands out. The outline stays as it is."},
    {Lumora::Pin::normal, "A normal map: the fine relief of a more detailed model."},
    {Lumora::Pin::displacement, "Really moves the surface, with its outline and its shadow. It takes longer than a bump."},
    {Lumora::Pin::opacity, "Below 1 one sees through the surface, without the bending of glass: for leaves, nets and labels."},
    {Lumora::Pin::roughness, "Blurs the reflections: 0 is a mirror, 1 looks matt. A diffuse material has none and becomes flat and dusty, as clay."},
    {Lumora::Pin::spread, "How wide the halo around a highlight is: higher values let it fade out softly, as on worn surfaces."},
    {Lumora::Pin::brdfModel, "How a blurred highlight fades: GGX has a wide halo, Beckmann and Ward end sooner. It shows on rough surfaces."},
    {Lumora::Pin::anisotropy, "Stretches the highlights, as on brushed metal: 0 leaves them round, the sign says in which direction."},
    {Lumora::Pin::rotation, "Turns the direction in which highlights are stretched; 1 is a full turn."},
    {Lumora::Pin::edgeTint, "The colour of a metal where you look along its surface: white for most metals."},
    {Lumora::Pin::sheen, "A soft light towards the edges, as on velvet, dust and peaches."},
    {Lumora::Pin::sheenRoughness, "How far the sheen reaches from the edges to the middle."},
    {Lumora::Pin::sheenBump, "A relief for the sheen alone."},
    {Lumora::Pin::sheenNormal, "A normal map for the sheen alone."},
    {Lumora::Pin::coating, "A clear lacquer over all the rest, with reflections of its own, as on cars and varnished wood."},
    {Lumora::Pin::coatingRoughness, "Blurs the reflections of the lacquer alone."},
    {Lumora::Pin::coatingIor, "How strongly the lacquer reflects: 1.5 is usual, higher shines more."},
    {Lumora::Pin::coatingBump, "A relief for the lacquer alone, such as orange peel or drops."},
    {Lumora::Pin::coatingNormal, "A normal map for the lacquer alone."},
    {Lumora::Pin::filmWidth, "A film thinner than a hair, in micrometres: 0.2 to 0.8 give the colours of soap bubbles and oil, 0 none."},
    {Lumora::Pin::filmIor, "How strongly the film bends light, which changes its colours: 1.33 is soap water, 1.45 oil."},
    {Lumora::Pin::dispersion, "Parts white light into its colours: 0.004 is glass, 0.014 a diamond. It needs many samples."},
    {Lumora::Pin::iorMap, "Bends light by a texture that holds 1 divided by the index of refraction: 0.67 stands for glass."},
    {Lumora::Pin::emission, "Makes the surface a lamp: a blackbody for bulbs and flames, a texture for screens and signs."},
    {Lumora::Pin::medium, "What happens to light inside: it takes on colour in depth, or scatters as in milk, wax and skin."},
    {Lumora::Pin::priority, "Where two bodies of glass overlap, the higher number fills the place: give a bottle more than its liquid."},
    {Lumora::Pin::smooth, "Rounds the shading between polygons. Off, each one shows as a flat facet."},
    {Lumora::Pin::smoothShadowTerminator, "Softens the jagged line where light ends on coarse meshes."},
    {Lumora::Pin::fakeShadows, "Light goes straight through the glass: clear shadows behind windows at once, but no caustics."},
    {Lumora::Pin::affectAlpha, "What lies behind the glass decides on the alpha channel: an empty background stays transparent."},
    {Lumora::Pin::matte, "Cuts a hole in the shape of the object into the picture, for laying it behind something filmed."},
    {Lumora::Pin::thinWall, "A pane without an inside, for windows and bubbles of single polygons: light is not bent."},
    {Lumora::Pin::allowCaustics, "The light patterns of this material stay sharp, whatever the kernel's caustic blur is."},
    {Lumora::Pin::roundEdges, "Lets hard edges catch the light as if they were rounded."},
    {Lumora::Pin::materialLayer, "Another surface over this one, such as dust, paint or frost."},
    {Lumora::Pin::metallicReflectionMode, "\"Artistic\" takes the colours of the channels; the others compute the metal from its measured index of refraction."},
    {Lumora::Pin::customAov, "Shows the material in this render pass alone, as a mask for later corrections."},
    {Lumora::Pin::customAovChannel, "The channel for the mask: one pass can hold three."},

    // Toon materials
    {Lumora::Pin::diffuseRamp, "The steps of tone from shadow to light."},
    {Lumora::Pin::specularRamp, "The steps of the highlight."},
    {Lumora::Pin::outlineColor, "The colour of the drawn outline."},
    {Lumora::Pin::lightingMode, "What lights the steps: the lamps of the scene, or the camera, whatever the lamps do."},

    // Light
    {Lumora::Pin::temperature, "The colour of the light in kelvin: 2,700 is a warm bulb, 6,500 the day, more is blue."},
    {Lumora::Pin::normalize, "Changes the colour alone. Off, hot light is far brighter than cool light, as in nature."},
    {Lumora::Pin::emissionTexture, "Colours the light: a plain colour, or the picture of a screen."},
    {Lumora::Pin::distribution, "Where the light goes: an IES file of a real lamp, or a spotlight's cone. \"Lumora Ies Light\" in the viewer's menu makes a lamp with an image texture here, which waits for the file."},
    {Lumora::Pin::surfaceBrightness, "Each spot shines alike, so that a larger lamp gives more light. Off, the power is shared out over the surface."},
    {Lumora::Pin::keepInstancePower, "A copy that is scaled gives as much light as the original."},
    {Lumora::Pin::doubleSided, "Shines from the back of its polygons too."},
    {Lumora::Pin::transparentEmission, "The camera sees the lamp glow where its opacity would hide it. The light that it gives is the same."},
    {Lumora::Pin::samplingRate, "How often this lamp is asked, compared with others: raise it where its light stays noisy."},
    {Lumora::Pin::lightPassId, "The light pass that holds this lamp's light, so that its brightness can still change after the render."},
    {Lumora::Pin::visibleInDiffuse, "Off, the lamp lights no matt surfaces, and is left in reflections alone."},
    {Lumora::Pin::visibleInSpecular, "Off, the lamp does not show in reflections, such as those of glasses and eyes."},
    {Lumora::Pin::castShadow, "Off, things do not shade this light: for a lamp that only brightens."},

    // Fog, smoke and what lies under surfaces
    {Lumora::Pin::absorption, "What light loses on its way: this colour, or all but this colour while the absorption is inverted."},
    {Lumora::Pin::scattering, "The light that is sent another way: it makes fog, milk and wax bright from inside."},
    {Lumora::Pin::invertAbsorption, "The absorption names the colour that is left. Off, it names the colour that is lost."},
    {Lumora::Pin::phase, "Where scattered light goes: 0 everywhere, above 0 on ahead, as in clouds, below 0 back."},
    {Lumora::Pin::stepLength, "The way between two looks into the volume, in metres: shorter shows finer smoke and takes longer."},
    {Lumora::Pin::shadowStepLength, "The same for light on its way to lamps: it can be longer."},
    {Lumora::Pin::lockStepLengths, "Shadows take the same steps as the picture."},
    {Lumora::Pin::absorptionRamp, "Colours the absorption by the values of the volume's grid."},
    {Lumora::Pin::scatteringRamp, "Colours the scattering by the values of the volume's grid."},
    {Lumora::Pin::emissionRamp, "Colours the glow by the values of the volume's grid: flames from red to yellow."},

    // Images
    {Lumora::Pin::invert, "Turns black into white."},
    {Lumora::Pin::borderU, "What shows to the left and right of the image: \"Wrap around\" tiles it."},
    {Lumora::Pin::borderV, "What shows above and below the image: \"Wrap around\" tiles it."},
    {Lumora::Pin::rotationOrder, "In which order the three angles turn the texture. The type \"Transform value\" always takes the first."},
    {Lumora::Pin::octaves, "How many finer patterns lie over each other: more shows smaller details."},

    // The camera imager
    {Lumora::Pin::cameraResponse, "Answers to light as a film or camera would: each entry has colours and a contrast of its own."},
    {Lumora::Pin::exposure, "Makes the whole picture brighter or darker; doubling it is one step of a real camera."},
    {Lumora::Pin::gamma, "Lifts the dark and middle tones and leaves black and white: above 1 the picture looks flatter."},
    {Lumora::Pin::highlightCompression, "Brings back drawing in windows, lamps and skies that have burnt out to white."},
    {Lumora::Pin::vignetting, "Darkens the corners, as simple lenses do."},
    {Lumora::Pin::saturation, "Strength of the colours: 0 is black and white, above 1 they glow."},
    {Lumora::Pin::hotPixelRemoval, "Takes out single white dots: 1 leaves them, lower values remove more, at last small highlights too."},
    {Lumora::Pin::disablePartialAlpha, "What covers a pixel only in part covers it wholly, for programs that know no soft edges."},
    {Lumora::Pin::minDisplaySamples, "The picture shows only once each pixel has as many samples: fewer noisy first looks, a longer wait."},
    {Lumora::Pin::dithering, "Scatters tiny differences over soft gradients, so that they show no bands."},
    {Lumora::Pin::acesToneMapping, "The film industry's way from light to picture: strong contrast and soft highlights. It takes the place of the response."},
    {Lumora::Pin::saturateToWhite, "Very bright colours turn white, as they do on film: raise it when coloured lamps look like paint."},
    {Lumora::Pin::maxTonemapInterval, "The picture in the viewer refreshes at least this often."},
    {Lumora::Pin::whitePoint, "This colour becomes a neutral white: pick what should be white in a picture that is too yellow or too blue."},
    {Lumora::Pin::denoise, "Smooths away the remaining noise: a clean picture from few samples, at the cost of the finest details. In the viewer the button \"Denoised beauty\" shows it; final frames have a switch of their own."},
    {Lumora::Pin::denoiseVolumes, "Smooths smoke, clouds and fire by themselves, so that they keep their shape."},
    {Lumora::Pin::denoiseOnCompletion, "Only the finished picture is denoised. Off, the viewer also shows clean pictures on the way."},
    {Lumora::Pin::maxDenoiserInterval, "While it renders, the picture is denoised at least this often."},
    {Lumora::Pin::minDenoiserSamples, "Denoising begins once each pixel has as many samples: too few leave blotches."},
    {Lumora::Pin::denoiserBlend, "Mixes the noisy picture back in: a little hides the smoothness of a denoised one."},
    {Lumora::Pin::upSamplingMode, "Renders fewer pixels and computes those between: much faster, with softer details."},
    {Lumora::Pin::upSampling, "Computes the missing pixels by what the picture shows, and not by their neighbours alone."},
    {Lumora::Pin::upSamplingOnCompletion, "Only the finished picture is enlarged."},
    {Lumora::Pin::minUpSamplerSamples, "Enlarging begins once each pixel has as many samples."},
    {Lumora::Pin::imagerOrder, "Whether film response, gamma and colour table come first or last: change it when a table expects another picture."},
    {Lumora::Pin::naturalResponse, "The response changes the brightness alone and leaves the colours as they are."},
    {Lumora::Pin::forceToneMapping, "Applies response, gamma and colour table to pictures for a colour view too, which has a tone mapping of its own."},
    {Lumora::Pin::bloomPower, "The soft glow around lamps and bright reflections."},
    {Lumora::Pin::glarePower, "The rays that go out from very bright points."},
    {Lumora::Pin::rayAmount, "The number of lines that cross in each bright point."},
    {Lumora::Pin::glareAngle, "Turns the rays."},
    {Lumora::Pin::glareBlur, "Makes the rays wide and soft."},
    {Lumora::Pin::spectralIntensity, "Parts the rays into the colours of the rainbow."},
    {Lumora::Pin::spectralShift, "Moves the colours along the rays."},
    {Lumora::Pin::cutoff, "Only what is brighter than this glows: raise it when white walls glow too."},

    // Patterns, cameras and passes
    {Lumora::Pin::omega, "How strong the fine details are, compared with the coarse ones."},
    {Lumora::Pin::keepUpright, "Upright lines stay so when the camera tilts. It counts for fisheyes and views all around."},
    {Lumora::Pin::horizontalFieldOfView, "How much shows from left to right, in degrees."},
    {Lumora::Pin::verticalFieldOfView, "How much shows from top to bottom, in degrees."},
    {Lumora::Pin::zDepthMax, "The distance that shows as white, in metres: set it to the farthest thing that matters."},
    {Lumora::Pin::uvMax, "The texture coordinate that shows as full colour."},
};
// clang-format on

inline constexpr table::Text kPatternGamma =
    "Above 1 the middle tones become darker, below 1 brighter; black and white stay.";

constexpr table::Text findSentence(Lumora::Pin pin) { // empty: it has none
    for (const auto& each : kSentences)
        if (each.pin == pin) return each.text;
    return {};
}
consteval table::Text says(Lumora::Pin pin) {
    if (findSentence(pin).empty()) throw "this pin has no sentence above";
    return findSentence(pin);
}
