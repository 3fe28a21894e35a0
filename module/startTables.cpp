#include "catalogues/choices.h"
#include "core/lumoraLive.h"

void lumoraLive::buildChoices() {
    textureCompressionList.clear();
    for (const auto& [value, flag, label] : choices::kTextureCompressions)
        textureCompressionList.push_back({value, flag != 0, label});

    blendModeChoices = choices::toContainer(choices::kBlendModes);
    alphaOperationChoices = choices::toContainer(choices::kAlphaOperations);
    layerModeChoices = choices::toContainer(choices::kLayerModes);
    legacyBlendModeChoices = choices::toContainer(choices::kLegacyBlendModes);
    maskChannelChoices = choices::toContainer(choices::kChannels);
    customAovChoices = choices::toContainer(choices::kCustomAovs);
    colorChannelChoices = choices::toContainer(choices::kColorChannels);
    colorSpaceChoices = choices::toContainer(choices::kColorSpaces);
    cryptomatteChoices = choices::toContainer(choices::kCryptomatteTypes);
}
