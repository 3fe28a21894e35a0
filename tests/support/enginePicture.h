// The picture that the engine renders of a target.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "lumora.h"

// Renders a target node to the end and copies the tonemapped result into rows without gaps, so
// that single pixels can be read after the engine's own buffer is released.
struct EnginePicture {
    std::vector<Lumora::Float3> pixels; // linear sRGB
    std::uint32_t width = 0;

    const Lumora::Float3& at(std::uint32_t x, std::uint32_t y) const {
        return pixels[y * width + x];
    } // from the upper left
};

// `wait` polls a condition until it holds, and gives up in the end.
template <class Wait>
EnginePicture renderPicture(Lumora::ApiNode* target, const Wait& wait) {
    using namespace Lumora;
    ApiRenderEngine::setRenderTargetNode(target);
    ApiChangeManager::update();
    EXPECT_TRUE(wait([] {
        // A finished state alone could still belong to the picture before the update, so the image
        // must also have reached the current change level.
        return ApiRenderEngine::getRenderImageChangeLevel() >= ApiRenderEngine::getCurrentChangeLevel() &&
               ApiRenderEngine::getRenderResultStatistics().state == resultState::finished;
    }));
    ApiRenderImages images;
    const std::int32_t beauty = renderPass::beauty;
    EXPECT_TRUE(ApiRenderEngine::synchronousTonemap(&beauty, 1, bufferType::floats, false, namedColorSpace::linearSRgb,
                                                    premultipliedAlpha::none, images));
    EnginePicture picture;
    picture.width = images[0].width;
    for (std::uint32_t y = 0; y < images[0].height; ++y)
        for (std::uint32_t x = 0; x < images[0].width; ++x) {
            // Pitch counts pixels here, not bytes, and may exceed the width; the fourth float of
            // each pixel is dropped.
            const auto* p = static_cast<const float*>(images[0].pixels) + 4 * (y * images[0].pitch + x);
            picture.pixels.push_back({p[0], p[1], p[2]});
        }
    ApiRenderEngine::freeRenderImages(images);
    return picture;
}
