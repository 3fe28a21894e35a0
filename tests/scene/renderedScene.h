// A sent scene and its picture.
#pragma once

#include "core/engine/engineContent.h"
#include "settings/settings.h"
#include "tests/scene/sentScene.h"
#include "tests/support/enginePicture.h"

class RenderedScene : public SentScene {
protected:
    static constexpr Int32 kSize = 32;

    void SetUp() override {
        SentScene::SetUp();
        camera = add(BaseObject::Alloc(objectType::camera), nullptr, "camera");
        document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    }

    void send() { SentScene::send(true); }

    EnginePicture render() {
        using namespace Lumora;
        ApiNode* target = engineContent->renderTarget;
        target->connectedNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{kSize, kSize});
        target->createInternal(Pin::kernel, NodeType::pathTracingKernel)->setPinValue(Pin::maxSamples, 64);
        return renderPicture(target, [](const auto& done) { return bench::waitUntil(done); });
    }

    BaseObject* camera = nullptr;
};
