// A document that is sent to the engine, and brought in step with it after edits.
#pragma once

#include "live/lumoraLive.h"
#include "platform/host/testing.h"
#include "scene/environmentLinker.h"
#include "scene/instanceCollector.h"
#include "scene/sendThread.h"
#include "settings/settings.h"

class SentDocument {
public:
    // The module is loaded and the engine runs.
    void open() {
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
        liveController->engineStarted = true;
        liveController->activeDoc = liveController->sendDoc = document;
        liveController->envLinker = std::make_unique<EnvironmentLinker>();
        liveController->envLinker2 = std::make_unique<EnvironmentLinker>();
        sceneScale = kScale;
    }

    // What the start of a send leaves behind, then the send itself.
    void send(Bool fullSend = false) {
        Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
        root->clear();
        instanceCollector->clear();
        liveController->renderTarget = Lumora::ApiNode::create(Lumora::NodeType::renderTarget, root, true);
        sendAborted = cancelExport = false;
        liveController->updateCount = 0;
        evaluate();
        liveController->sendSceneToLumoraRender(true, fullSend, *liveSettings);
    }
    Int32 check() {
        ++liveController->updateCount;
        return sendThread->checkObjects(document, false, liveController->objectMotionBlur);
    }
    // A live update: what the look at the scene found, after the engine has followed.
    Int32 update() {
        evaluate();
        const Int32 changes = check();
        if (changes) sendThread->GenerateObjectsNEW(document, true, liveController->objectMotionBlur, true);
        return changes;
    }
    void evaluate() const { document->ExecutePasses(nullptr, true, true, true, 0); }

    static constexpr Float32 kScale = 0.01F;
    BaseDocument* document = nullptr;
};
