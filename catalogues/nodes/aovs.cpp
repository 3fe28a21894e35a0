// Render AOVs and the nodes that put them together.
#include "catalogues/nodes/families.h"
#include "catalogues/nodes/ids.h"

namespace nodes {

// clang-format off

constexpr Choice kBlendColorSpaces[] = {{0, "Linear"}, {1, "Perceptual"}};
constexpr Choice kLayerCompatibilityModes[] = {
    {12000007, "2022.1-RC1-[r2]"}, {11000299, "2021.1.2 compatibility mode"},
    {11000298, "2021.1.2 compatibility mode(with 2021.1 opacity)"},
    {11000297, "2021.1.2 compatibility mode(with 2021.1 blend)"}, {11000296, "2021.1 compatibility mode"},
};
constexpr Choice kChannelSets[] = {{0, "RGBA"}, {1, "RGB"}, {2, "ALPHA"}};
enum : Int32 {
    groupOutput = 2, composite, renderAov, imageOutput, colorOutput, layerOutput, clampAov, mapRange, correction,
    lightMixer,
};
constexpr Choice kOutputs[] = {
    {2, "AOV output group"}, {3, "Composite AOV output"}, {4, "Render AOV output"}, {5, "Image AOV output"},
    {6, "Color AOV output"}, {7, "Composite AOV output layer"}, {8, "AOV clamp"}, {9, "AOV map range"},
    {10, "AOV color correction"}, {11, "Light mixer"},
};
constexpr Variant kAOVNodeTypes[] = {
    {groupOutput, NodeType::aovOutputGroup}, {composite, NodeType::compositeAovOutput},
    {renderAov, NodeType::renderAovOutput}, {imageOutput, NodeType::imageAovOutput},
    {colorOutput, NodeType::colorAovOutput}, {layerOutput, NodeType::compositeAovOutputLayer},
    {clampAov, NodeType::aovClamp}, {mapRange, NodeType::aovMapRange}, {correction, NodeType::aovColorCorrection},
    {lightMixer, NodeType::lightMixer},
};
constexpr auto kAOVNode = rows({
    {.kind = selector, .label = "Type", .value = aovNode::outputKind, .init = 4, .missing = 1, .choices = kOutputs, .box = 1},
    {.kind = special, .value = aovNode::inputCount, .pin = Attribute::dynamicInputCount, .init = 0, .when = {groupOutput}},
    {.kind = special, .label = "Input", .link = aovNode::firstInput, .pin = input(0), .accepts = Accepts::aov, .group = 5000, .when = byReader({groupOutput}, kNever, {groupOutput}), .box = 2},
    {.kind = special, .value = aovNode::inputCount, .pin = Attribute::layerInputCount, .init = 0, .when = {composite}},
    {.kind = value, .label = "Imager", .value = 1902, .pin = input(0), .init = true, .when = {composite}},
    {.kind = value, .label = "Post processing", .value = 1903, .pin = input(1), .init = true, .when = {composite}},
    {.kind = group, .label = "Layers", .open = true, .element = 5003, .when = {composite}},
    {.kind = special, .label = "Layer", .link = aovNode::firstInput, .pin = input(2), .accepts = Accepts::aov, .when = byReader({composite}, kNever, {composite}), .box = 2},
    {.kind = group, .label = "Render AOV", .open = true, .element = 5006, .when = {renderAov}},
    {.kind = value, .label = "Input", .value = aovNode::passId, .pin = Pin::input, .init = 0},
    {.kind = value, .value = 1810, .pin = Pin::outputInt615, .init = 0, .group = kNoGroup, .when = {renderAov}},
    {.kind = value, .label = "Imager", .value = 1902, .pin = Pin::imager, .init = true, .group = kNoGroup, .when = {renderAov}},
    {.kind = value, .label = "Post processing", .value = 1903, .pin = Pin::postProcessing, .init = true, .group = kNoGroup, .when = {renderAov}},
    {.kind = value, .label = "Premultiplied alpha", .value = 1806, .pin = Pin::premultipliedAlpha, .init = false, .group = kNoGroup, .when = {imageOutput}},
    {.kind = value, .value = 1807, .pin = Pin::outputInt615, .init = 0, .group = kNoGroup, .when = {imageOutput}},
    {.kind = choice, .label = "Color space", .value = 1805, .pin = Pin::colorSpace, .init = 1, .missing = 0, .choices = choices::kConversionSpaces, .group = kNoGroup, .when = {imageOutput}},
    {.kind = value, .label = "Imager", .value = 1902, .pin = Pin::imager, .init = true, .group = kNoGroup, .when = {imageOutput}},
    {.kind = value, .label = "Post processing", .value = 1903, .pin = Pin::postProcessing, .init = true, .group = kNoGroup, .when = {imageOutput}},
    {.kind = special, .label = "File", .value = 1100, .pin = Attribute::fileName, .missing = "", .group = kNoGroup, .when = {imageOutput}},
    {.kind = group, .open = true, .element = 5023, .group = 5000, .when = {groupOutput, colorOutput}},
    {.kind = value, .label = "Color", .value = 1803, .pin = input(0), .init = kWhite, .when = {colorOutput}},
    {.kind = value, .label = "Enabled", .value = 1820, .pin = Pin::enabled, .init = true, .missing = false, .group = kNoGroup, .when = {layerOutput}},
    {.kind = link, .label = "Input", .link = aovNode::layerInput, .pin = Pin::input, .accepts = Accepts::aov, .element = 5011, .add = {5011, Fill::What::outputMenu, "Add input"}, .group = kNoGroup, .when = {layerOutput}, .box = 2},
    {.kind = link, .label = "Mask", .link = aovNode::layerMask, .pin = Pin::mask, .accepts = Accepts::aov, .element = 5012, .add = {5012, Fill::What::outputMenu, "Add mask"}, .group = kNoGroup, .when = {layerOutput}, .box = 3},
    {.kind = group, .label = "Layer", .open = true, .element = 5004, .when = {layerOutput}},
    {.kind = choice, .label = "Mask channel", .value = 1823, .pin = Pin::maskChannel, .init = 0, .choices = choices::kChannels},
    {.kind = value, .label = "Invert", .value = aovNode::layerInvert, .pin = Pin::invert, .init = false, .group = kNoGroup, .when = {layerOutput}},
    {.kind = value, .label = "Scale", .value = aovNode::layerScale, .pin = Pin::scale, .init = 1.0, .missing = 0.0, .group = kNoGroup, .when = {layerOutput}},
    {.kind = value, .label = "Output layer color", .value = 1826, .pin = Pin::outputLayerColor, .init = kWhite, .group = kNoGroup, .when = {layerOutput}},
    {.kind = value, .label = "Opacity", .value = 1827, .pin = Pin::opacity, .init = 1.0, .missing = 0.0, .range = kShare, .group = kNoGroup, .when = {layerOutput}},
    {.kind = value, .label = "Force premultiply opacity", .value = 1844, .pin = Pin::forcePremultiplyOpacity, .init = false},
    {.kind = choice, .label = "Blend mode", .value = aovNode::layerBlendMode, .pin = Pin::blendMode, .init = 16, .missing = 0, .choices = choices::kLegacyBlendModes},
    {.kind = choice, .label = "Blend color space", .value = 1845, .pin = Pin::blendColorSpace, .init = 0, .choices = kBlendColorSpaces},
    {.kind = choice, .label = "Compatibility mode", .value = 988, .pin = Attribute::compatibilityVersion, .init = 12000007, .missing = 0, .choices = kLayerCompatibilityModes},
    {.kind = choice, .label = "Alpha operation", .value = 1829, .pin = Pin::alphaOperation, .init = 0, .choices = choices::kLayerModes},
    {.kind = group, .open = true, .element = 5010, .group = 5000, .when = {clampAov, mapRange, correction}},
    {.kind = link, .label = "Input", .link = 1830, .pin = Pin::input, .accepts = Accepts::aov, .when = {clampAov, mapRange, correction}, .box = 2},
    {.kind = value, .label = "Minimum", .value = 1831, .pin = Pin::minimum, .init = 0.0, .range = {-1e24, 1e24, 0.01, -1, 1}, .when = {clampAov}},
    {.kind = value, .label = "Maximum", .value = 1832, .pin = Pin::maximum, .init = 1.0, .missing = 0.0, .range = {-1e24, 1e24, 0.01, -1, 1}, .when = {clampAov}},
    {.kind = choice, .label = "Color channels", .value = 1836, .pin = Pin::colorChannels, .init = 1, .missing = 0, .choices = kChannelSets, .when = {clampAov}},
    {.kind = value, .label = "Input minimum", .value = 1831, .pin = Pin::inputMinimum, .init = 0.0, .range = {-1e24, 1e24, 0.01, -1, 1}, .when = {mapRange}},
    {.kind = value, .label = "Input maximum", .value = 1832, .pin = Pin::inputMaximum, .init = 1.0, .missing = 0.0, .range = {-1e24, 1e24, 0.01, -1, 1}, .when = {mapRange}},
    {.kind = value, .label = "Output minimum", .value = 1833, .pin = Pin::outputMinimum, .init = 0.0, .range = {-1e24, 1e24, 0.01, -1, 1}, .when = {mapRange}},
    {.kind = value, .label = "Output maximum", .value = 1834, .pin = Pin::outputMaximum, .init = 1.0, .missing = 0.0, .range = {-1e24, 1e24, 0.01, -1, 1}, .when = {mapRange}},
    {.kind = value, .label = "Clamp", .value = 1835, .pin = Pin::clamp, .init = true, .when = {mapRange}},
    {.kind = choice, .label = "Color channels", .value = 1836, .pin = Pin::colorChannels, .init = 1, .missing = 0, .choices = kChannelSets, .when = {mapRange}},
    {.kind = value, .label = "Hue", .value = 1838, .pin = Pin::hue, .init = 0.0, .range = {-1, 1, 0.01}, .when = {correction}},
    {.kind = value, .label = "Saturation", .value = 1839, .pin = Pin::saturation, .init = 1.0, .missing = 0.0, .range = {0, 3, 0.01}, .when = {correction}},
    {.kind = value, .label = "Contrast", .value = 1840, .pin = Pin::contrast, .init = 0.0, .range = {0, 1000, 0.01}, .when = {correction}},
    {.kind = value, .label = "Gain", .value = 1841, .pin = Pin::gain, .init = 1.0, .missing = 0.0, .range = {0, 1e24, 0.01, 0, 100, true}, .when = {correction}},
    {.kind = value, .label = "Exposure", .value = 1842, .pin = Pin::exposure, .init = 0.0, .range = {-10, 10, 0.01}, .when = {correction}},
    {.kind = value, .label = "Mask", .value = 1843, .pin = Pin::mask, .init = 1.0, .missing = 0.0, .range = {0, 1, 0.01}, .when = {correction}},
    {.kind = value, .label = "Invert", .value = 1837, .pin = Pin::invert, .init = false, .missing = true, .when = {correction}},
    {.kind = value, .label = "Imager", .value = 1902, .pin = Pin::imager, .init = true, .group = kNoGroup, .when = {lightMixer}},
    {.kind = value, .label = "Post processing", .value = 1903, .pin = Pin::postProcessing, .init = true, .group = kNoGroup, .when = {lightMixer}},
    {.kind = group, .label = "Light mixer", .open = true, .element = 5024, .group = 5000, .when = {lightMixer}},
    {.kind = value, .label = "Sunlight", .value = 1700, .pin = input(2), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1701, .pin = input(3), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1702, .pin = input(4), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Ambient light", .value = 1706, .pin = input(5), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1707, .pin = input(6), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1708, .pin = input(7), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 1", .value = 1712, .pin = input(8), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1713, .pin = input(9), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1714, .pin = input(10), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 2", .value = 1718, .pin = input(11), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1719, .pin = input(12), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1720, .pin = input(13), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 3", .value = 1724, .pin = input(14), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1725, .pin = input(15), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1726, .pin = input(16), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 4", .value = 1730, .pin = input(17), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1731, .pin = input(18), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1732, .pin = input(19), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 5", .value = 1736, .pin = input(20), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1737, .pin = input(21), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1738, .pin = input(22), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 6", .value = 1742, .pin = input(23), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1743, .pin = input(24), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1744, .pin = input(25), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 7", .value = 1748, .pin = input(26), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1749, .pin = input(27), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1750, .pin = input(28), .init = 1.0, .when = {lightMixer}},
    {.kind = value, .label = "Light 8", .value = 1754, .pin = input(29), .init = true, .when = {lightMixer}},
    {.kind = value, .label = "Color", .value = 1755, .pin = input(30), .init = kWhite, .conversion = toLinear, .when = {lightMixer}},
    {.kind = value, .label = "Scale", .value = 1756, .pin = input(31), .init = 1.0, .when = {lightMixer}},
    {.kind = stored, .value = aovNode::passName, .missing = ""},
    {.kind = stored, .link = 1804},
    {.kind = group, .label = "Inputs", .open = true, .element = 5001},
    {.kind = group, .label = "Image", .element = 5005, .when = {imageOutput}},
    {.kind = group, .label = "Options", .element = 5008, .when = {renderAov}},
    {.kind = group, .label = "Output", .element = 5009, .when = {composite, renderAov, imageOutput}},
    {.kind = button, .label = "Choose render pass", .add = {5017}, .group = kNoGroup, .when = {renderAov}},
    {.kind = button, .label = "Change type", .add = {5018}, .group = kNoGroup},
});

constexpr Choice kVisibleAfter[] = {
    {0, "None - primary rays only"}, {1, "Reflections"}, {2, "Refractions"}, {3, "Reflections and refractions"},
};
constexpr Choice kCustomIds[] = {
    {0, "Custom 1"}, {1, "Custom 2"}, {2, "Custom 3"}, {3, "Custom 4"},
    {4, "Custom 5"}, {5, "Custom 6"}, {6, "Custom 7"}, {7, "Custom 8"},
    {8, "Custom 9"}, {9, "Custom 10"}, {10, "Custom 11"}, {11, "Custom 12"},
    {12, "Custom 13"}, {13, "Custom 14"}, {14, "Custom 15"}, {15, "Custom 16"},
    {16, "Custom 17"}, {17, "Custom 18"}, {18, "Custom 19"}, {19, "Custom 20"},
};
constexpr Choice kGlobalIds[] = {
    {0, "Global texture 1"}, {1, "Global texture 2"}, {2, "Global texture 3"}, {3, "Global texture 4"},
    {4, "Global texture 5"}, {5, "Global texture 6"}, {6, "Global texture 7"}, {7, "Global texture 8"},
    {8, "Global texture 9"}, {9, "Global texture 10"}, {10, "Global texture 11"}, {11, "Global texture 12"},
    {12, "Global texture 13"}, {13, "Global texture 14"}, {14, "Global texture 15"}, {15, "Global texture 16"},
    {16, "Global texture 17"}, {17, "Global texture 18"}, {18, "Global texture 19"}, {19, "Global texture 20"},
};
constexpr Choice kLightIds[] = {
    {1, "Ambient light"}, {0, "Sunlight"}, {2, "Light ID 1"}, {3, "Light ID 2"}, {4, "Light ID 3"},
    {5, "Light ID 4"}, {6, "Light ID 5"}, {7, "Light ID 6"}, {8, "Light ID 7"}, {9, "Light ID 8"},
};
template <class... Type>
constexpr When ofType(Type... types) {
    return {Int32(types)...};
}
constexpr auto kRenderPassAOV = rows({
    {.kind = selector, .label = "Type", .value = renderAovParam::type, .init = 188, .missing = 1, .group = kNoGroup},
    {.kind = value, .label = "AO distance", .value = renderAovParam::aoDistance, .pin = Pin::aoDistance, .init = 3.0, .missing = 5.0, .range = {0.001, 10000, 0.001, 0.5, 64}, .unit = unit::unitLength, .when = ofType(NodeType::aoAov)},
    {.kind = value, .label = "Alpha shadows", .value = renderAovParam::alphaShadows, .pin = Pin::aoAlphaShadows, .init = false, .when = ofType(NodeType::aoAov)},
    {.kind = value, .label = "Bump and normal mapping", .value = renderAovParam::bump, .pin = Pin::bump, .missing = false, .when = ofType(NodeType::aoAov)},
    {.kind = choice, .label = "Crypto type", .value = renderAovParam::cryptomatteType, .pin = Pin::subIndex, .missing = 0, .choices = choices::kCryptomatteTypes, .group = 1817, .when = ofType(NodeType::cryptomatteAov)},
    {.kind = choice, .label = "ID", .value = renderAovParam::index, .pin = Pin::subIndex, .init = 0, .missing = 1, .choices = kCustomIds, .when = ofType(NodeType::customAov)},
    {.kind = choice, .label = "Visible after", .value = renderAovParam::visibleAfter, .pin = Pin::visibleAfter, .init = 1, .choices = kVisibleAfter, .when = ofType(NodeType::customAov)},
    {.kind = choice, .label = "ID", .value = renderAovParam::index, .pin = Pin::subIndex, .init = 0, .missing = 1, .choices = kGlobalIds, .when = ofType(NodeType::globalTextureAov)},
    {.kind = link, .label = "Texture", .link = renderAovParam::texture, .pin = Pin::texture, .group = 1819, .when = ofType(NodeType::globalTextureAov), .box = 1},
    {.kind = link, .label = "Alpha", .link = renderAovParam::alphaTexture, .pin = Pin::alphaChannel, .group = 1819, .when = ofType(NodeType::globalTextureAov), .box = 2},
    {.kind = value, .label = "Include environment", .value = renderAovParam::includeEnvironment, .pin = Pin::includeEnvironment, .missing = false, .group = 1819, .when = ofType(NodeType::globalTextureAov)},
    {.kind = choice, .label = "ID", .value = renderAovParam::lightId, .pin = Pin::subIndex, .init = 0, .missing = 1, .choices = kLightIds, .group = 1817, .when = ofType(NodeType::lightAov, NodeType::lightDirectAov, NodeType::lightIndirectAov)},
    {.kind = value, .label = "Max speed", .value = renderAovParam::maxSpeed, .pin = Pin::maxSpeed, .init = 1.0, .range = {0.00001, 10000, 0.001, 0.5, 64}, .when = ofType(NodeType::motionVectorAov)},
    {.kind = value, .label = "Include environment", .value = renderAovParam::includeEnvironment, .pin = Pin::postProcessingIncludeEnvironment, .missing = false, .when = ofType(NodeType::postProcessingAov)},
    {.kind = value, .label = "UV max.", .value = renderAovParam::uvMax, .pin = Pin::uvMax, .init = 1.0, .range = {0.00001, 1000, 0.001, 0.00001, 100}, .when = ofType(NodeType::uvCoordinatesAov)},
    {.kind = value, .label = "Z-depth max.", .value = renderAovParam::zDepthMax, .pin = Pin::zDepthMax, .init = 5.0, .range = {0.001, 1000000, 0.001, 0.5, 10000}, .when = ofType(NodeType::volumeZDepthFrontAov, NodeType::volumeZDepthBackAov)},
    {.kind = value, .label = "Enable shading", .value = renderAovParam::enableShading, .pin = Pin::enableShading, .missing = false, .when = ofType(NodeType::wireframeAov)},
    {.kind = value, .label = "Bump and normal mapping", .value = renderAovParam::bump, .pin = Pin::bump, .missing = false, .when = ofType(NodeType::wireframeAov)},
    {.kind = value, .label = "Highlight backfaces", .value = renderAovParam::backfaces, .pin = Pin::highlightBackfaces, .missing = false, .when = ofType(NodeType::wireframeAov)},
    {.kind = value, .label = "Z-depth max.", .value = renderAovParam::zDepthMax, .pin = Pin::zDepthMax, .init = 5.0, .range = {0.001, 1000000, 0.001, 0.5, 10000}, .when = ofType(NodeType::zDepthAov)},
    {.kind = value, .label = "Environment depth", .value = renderAovParam::environmentDepth, .pin = Pin::environmentDepth, .init = 5.0, .range = {0.001, 1000000, 0.001, 0.001, 10000}, .when = ofType(NodeType::zDepthAov)},
    {.kind = stored, .label = "Enabled", .value = renderAovParam::enabled, .init = true, .group = kNoGroup},
    {.kind = stored, .value = 991, .init = false},
    {.kind = stored, .value = renderAovParam::name, .init = "xxx"},
    {.kind = stored, .value = renderAovParam::typeName, .init = ""},
    {.kind = stored, .value = renderAovParam::showOptions, .init = false},
    {.kind = button, .label = "Choose by category", .add = {renderAovParam::typeButton}, .group = kNoGroup},
    {.kind = button, .label = "Options", .add = {renderAovParam::optionsButton}, .group = kNoGroup},
    {.kind = group, .open = true, .element = 5000},
}, 1818);

constexpr Node kNodes[] = {
    {.host = pluginId::AOVNode, .className = "AOVNode", .name = "AOV group", .catalogueName = "AOV output group",
     .variants = kAOVNodeTypes, .boxWidth = 130, .boxHeight = 240, .boxFlags = changingRows, .category = NODECAT_AOV,
     .icon = iconId::renderAov, .rows = kAOVNode},
    {.host = pluginId::RenderPassAOV, .className = "RenderPassAOV", .name = "RenderPassAOV",
     .catalogueName = "Render AOV", .selectsType = true, .preview = kBlack, .plainNumbers = true, .boxWidth = 130,
     .boxHeight = 240, .category = NODECAT_RENDERAOV, .icon = iconId::renderAov, .rows = kRenderPassAOV},
};

// clang-format on

constinit const std::span<const Node> family::aovs = kNodes;

} // namespace nodes
