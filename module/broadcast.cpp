// Other plug-ins and scripts drive the live render with a message to all modules.
#include "core/dialogs.h"
#include "core/edition.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "core/updates.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderDialog.h"

namespace {

// Entries of the message.
enum Entry : Int32 { command = 11, firstValue, secondValue };
// The callback gets the state with these.
enum StateEntry : Int32 { stateMessage = 2, renderStateEntry = 1, versionEntry = 2 };

void reportState(ExternalCallback callback) {
    if (!callback) return;
    BaseContainer state;
    state.SetInt32(renderStateEntry, liveController->getRenderState());
    state.SetInt32(versionEntry, kModuleVersion);
    callback(stateMessage, &state);
}

} // namespace

Bool lumoraLive::processPrivateMessage(const BaseContainer& message) {
    enum Command : Int32 {
        setSize = 100,
        start,
        restart,
        stop,
        installCallback,
        checkUpdates,
        showSettings,
        closeViewer,
        getState
    };
    const auto callback = [&] { return reinterpret_cast<ExternalCallback>(message.GetPointer(firstValue)); };
    switch (message.GetInt32(command)) {
    case setSize:
        imageSize->setResolution(message.GetInt32(firstValue), message.GetInt32(secondValue));
        break;
    case start:
        SpecialEventAdd(privateMessage::startRender, 0, 1);
        break;
    case restart:
        SpecialEventAdd(privateMessage::restartRender);
        break;
    case stop:
        StopRender();
        break;
    case installCallback:
        imageCallback = callback();
        if (renderDlg) renderDlg->redrawView();
        break;
    case checkUpdates:
        RequestUpdate(updateOfCamera, true);
        break;
    case showSettings:
        SpecialEventAdd(privateMessage::openSettings);
        break;
    case closeViewer:
        if (renderDlg) renderDlg->Close();
        SpecialEventAdd(privateMessage::viewerClosed); // ends the render too
        break;
    case getState:
        reportState(callback());
        break;
    }
    return true;
}
