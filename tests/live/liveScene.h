// The module with a document that shows one cube with a material, and the live render of it.
#pragma once

#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "lumora.h"
#include "platform/engine/testing.h"
#include "tests/support/host.h"
#include "tests/support/liveImage.h"

class LiveScene : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        document = BaseDocument::Alloc();
        material = addMaterial("red", {1, 0, 0});
        cube = BaseObject::Alloc(objectType::cube);
        cube->SetName("cube");
        static_cast<TextureTag*>(cube->MakeTag(tagType::texture))->SetMaterial(material);
        document->InsertObject(cube);
        camera = BaseObject::Alloc(objectType::camera);
        camera->SetRelPos({0, 0, -600});
        document->InsertObject(camera);
        InsertDocument(document);
        setSceneCamera(document, camera);
        SetActiveDocument(document);
        bench::settle();
    }
    BaseMaterial* addMaterial(const char* name, const Vector& color) const {
        constexpr Int32 kAlbedo = 2515;
        BaseMaterial* made = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        made->SetName(name);
        made->SetParameter(kAlbedo, color);
        document->InsertMaterial(made);
        return made;
    }

    static lumoraLive& live() { return *liveController; }
    static void send(Int32 message, UInt64 first = 0, UInt64 second = 0) {
        SpecialEventAdd(message, first, second);
        bench::settle();
    }
    void startLive() {
        send(privateMessage::startEngine);
        send(privateMessage::startRender, 1, 1);
        ASSERT_EQ(live().renderState, stateRendering);
        send(privateMessage::viewerSized, kWidth, kHeight);
        ASSERT_TRUE(bench::waitUntil(
            [] { return isImageNewest() && Lumora::ApiRenderEngine::getRenderResultStatistics().beautySamples > 0; }));
    }

    static constexpr Int32 kWidth = 40, kHeight = 30;
    BaseDocument* document = nullptr;
    BaseMaterial* material = nullptr;
    BaseObject *cube = nullptr, *camera = nullptr; // in the middle of the image, and in front of it
};
