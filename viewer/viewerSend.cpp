#include "viewer/viewerSend.h"

#include "core/dialogs.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "scene/sceneSend.h"
#include "settings/colorManagement.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"

Bool sendToViewer(BaseDocument* document) {
    showWholeScene();
    liveController->setRenderState(stateExporting);
    liveColors->updateOcioView();
    firstImagePending = true;
    liveController->expectedLevel = 0;
    const Bool isSent = SendAndStartRender(document, false, *liveSettings, imageSize->getImageSize());
    if (!isSent)
        liveController->setRenderState(stateFinished);
    else if (renderDlg && renderDlg->IsOpen())
        applyRegions(renderDlg->GetPixelRatio()); // on the new target
    SpecialEventAdd(privateMessage::refreshToolbars);
    return isSent;
}

void showWholeScene() {
    setMaterialPreviewMode(false, nullptr);
    if (g_nodeEditorDialog) g_nodeEditorDialog->disableSolo();
}
