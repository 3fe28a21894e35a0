// A document that is sent to the engine, and brought in step with it after edits.
#pragma once

#include "catalogues/pluginIds.h"
#include "core/engine/deviceManager.h"
#include "core/liveRender.h"
#include "core/pluginPrefs.h"
#include "platform/host/testing.h"
#include "scene/engineScene.h"
#include "scene/motion/shutterSettings.h"
#include "scene/sceneSend.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"

class SentDocument {
public:
    void open() { // once the module is loaded
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
        initLumoraLive();
    }

    void prepare() const {
        evaluate();
        deviceManager->restoreDeviceStates(stateExporting); // a send asks for devices
    }
    void send(Bool fullSend = false) {
        prepare();
        SendAndStartRender(document, fullSend, *liveSettings, imageSize->getImageSize());
    }
    Int32 check() {
        ++engineScene->updateCount;
        return engineScene->checkObjects(document, false, shutterSettings->ofObjects);
    }
    // A live update: what the look at the scene found, after the engine has followed.
    Int32 update() {
        evaluate();
        const Int32 changes = check();
        if (changes) engineScene->generateObjects(document, true, shutterSettings->ofObjects, true);
        return changes;
    }
    void evaluate() const { document->ExecutePasses(nullptr, true, true, true, 0); }

    // Frame 10 of 30 a second; what moves is sampled over one frame around it.
    void openShutter(BaseObject& camera) const {
        enum CameraTag : Int32 { blurOn = 1448, shutter, alignment = 1451, aroundTheFrame = 2 };
        document->SetFps(30);
        document->SetTime(BaseTime(10, 30));
        pluginPrefs->cameraMotionBlur = pluginPrefs->objectMotionBlur = true;
        BaseContainer& tag = *camera.MakeTag(pluginId::LumoraCameraTag)->GetDataInstance();
        tag.SetBool(blurOn, true);
        tag.SetFloat(shutter, 1 / 30.0); // seconds
        tag.SetInt32(alignment, aroundTheFrame);
    }

    static constexpr Float32 kScale = 0.01F; // of a new document
    BaseDocument* document = nullptr;
};
