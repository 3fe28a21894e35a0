// A sent scene and its picture.
#pragma once

#include "tests/scene/sentScene.h"

class RenderedScene : public SentScene {
protected:
    static constexpr Int32 kSize = 32;

    void SetUp() override {
        SentScene::SetUp();
        for (EnvironmentLinker* linker : {liveController->envLinker.get(), liveController->envLinker2.get()})
            linker->setDocument(document);
        liveController->envLinker2->setTargetPin(true);
        camera = add(BaseObject::Alloc(objectType::camera), nullptr, "camera");
        document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    }

    void send() {
        SentScene::send(true);
        liveController->renderTarget->createInternal(Lumora::Pin::animationSettings,
                                                     Lumora::NodeType::animationSettings);
        liveController->updateCamera(liveSettings.get(), true);
    }

    struct Picture {
        std::vector<Lumora::Float3> pixels;
        const Lumora::Float3& at(Int32 x, Int32 y) const { return pixels[y * kSize + x]; } // from the upper left
    };
    Picture render() {
        using namespace Lumora;
        ApiNode* target = liveController->renderTarget;
        target->connectedNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{kSize, kSize});
        target->createInternal(Pin::kernel, NodeType::pathTracingKernel)->setPinValue(Pin::maxSamples, 64);
        ApiRenderEngine::setRenderTargetNode(target);
        ApiChangeManager::update();
        EXPECT_TRUE(bench::waitUntil([] {
            return ApiRenderEngine::getRenderImageChangeLevel() >= ApiRenderEngine::getCurrentChangeLevel() &&
                   ApiRenderEngine::getRenderResultStatistics().state == resultState::finished;
        }));
        ApiRenderImages images;
        const std::int32_t beauty = renderPass::beauty;
        EXPECT_TRUE(ApiRenderEngine::synchronousTonemap(&beauty, 1, bufferType::floats, false,
                                                        namedColorSpace::linearSRgb, premultipliedAlpha::none, images));
        Picture picture;
        for (Int32 y = 0; y < kSize; ++y)
            for (Int32 x = 0; x < kSize; ++x) {
                const auto* p = static_cast<const float*>(images[0].pixels) + 4 * (y * images[0].pitch + x);
                picture.pixels.push_back({p[0], p[1], p[2]});
            }
        ApiRenderEngine::freeRenderImages(images);
        return picture;
    }

    BaseObject* camera = nullptr;
};
