// The live viewer with a document that shows one cube.
#pragma once

#include "core/dialogs.h"
#include "core/liveRender.h"
#include "lumora.h"
#include "settings/settings.h"
#include "tests/support/host.h"
#include "tests/support/renderData.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"

using Lumora::ApiRenderEngine;

class LiveViewerTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        document = BaseDocument::Alloc();
        cube = BaseObject::Alloc(objectType::cube);
        document->InsertObject(cube);
        InsertDocument(document);
        SetActiveDocument(document);
        CallCommand(1029499);
        bench::settle();
        ASSERT_TRUE(renderDlg && renderDlg->IsOpen());
        // A small image: the resolution comes from the document.
        addRenderData(document, 80, 60);
        liveSettings->setByCode({}, fourCC("LCKR"), false, 1);
    }
    void sendScene() {
        ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::sendScene));
        bench::settle();
        ASSERT_GE(liveController->renderState, stateRendering); // a short one may be finished
    }
    static Bool waitForLevel() {
        return bench::waitUntil([] {
            return !isLagging() && copyRenderToBitmap(renderDlg->view.displayBitmap.get(), {.toX = 1, .toY = 1});
        });
    }
    static Bool isLagging() {
        return ApiRenderEngine::getCurrentChangeLevel() != ApiRenderEngine::getRenderImageChangeLevel();
    }
    BaseDocument* document = nullptr;
    BaseObject* cube = nullptr;
};
