#include "live/sceneHook.h"

#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/renderStats.h"
#include "core/exportWish.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/numberText.h"
#include "core/objects/camera.h"
#include "core/pluginPrefs.h"
#include "core/registrations.h"
#include "core/trace.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderDialog.h"

namespace {

enum Pass : Int32 { imagePass = 1, checkPass = 8 };

// The view that the user last worked in; the host makes a hook for each document, which all share it.
BaseDraw* lastHookView = nullptr;

class LiveSceneHook : public SceneHookData {
public:
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool Draw(BaseList2D* node, BaseDocument* document, BaseDraw* view, BaseDrawHelp* help, BaseThread* thread,
              Int32 passes) override;

    Bool MouseInput(BaseList2D*, BaseDocument*, BaseDraw* view, EditorWindow*, const BaseContainer&) override {
        lastHookView = view;
        return false;
    }
    Bool GetCursorInfo(BaseList2D*, BaseDocument*, BaseDraw* view, Float, Float, BaseContainer&) override {
        lastHookView = view;
        return false;
    }

private:
    AutoFree<BaseBitmap> bitmap{BaseBitmap::Alloc()};

    void drawImage(BaseDraw& view);
};

// ---- Messages of the document

Bool startPendingExport(Int32 messageType) {
    constexpr Int32 kDocumentReady = 7;
    if (!exportWish->pending) return false;
    if (!engineStarted) initLumoraLive();
    const BaseDocument* document = GetActiveDocument();
    if (!engineStarted || (messageType != kDocumentReady && !noGui) || !document || !document->GetFirstObject())
        return false;
    exportWish->pending = false;
    GePrint("1-Start Ivex Export....");
    exportAnimatedIVEX(exportWish->path);
    return true;
}

// None: the host's own answer.
std::optional<Bool> serveDocumentInfo(const DocumentInfoData& info) {
    using namespace documentInfo;
    BaseDocument* active = GetActiveDocument();
    switch (info.type) {
    case infoQuery1012:
        return info.element && info.document == active;
    case infoRefresh1013:
    case infoRefresh1014:
        if (g_nodeEditorDialog) {
            g_nodeEditorDialog->updateControls();
            g_nodeEditorDialog->checkConnections();
        }
        return std::nullopt;
    case infoPaste:
        processPasteMessages(info, active);
        return true;
    case infoCopy:
        matMngr->stampMaterialAddresses();
        processCopyMessages(info, active);
        return true;
    default:
        return std::nullopt;
    }
}

String addressOf(const void* object) {
    return String::PointerToString(object);
}

void traceDocumentInfo(const BaseList2D* node, const DocumentInfoData& info) {
    String text = "MSG_DOCUMENTINFO  type:[" + numberText(info.type) + "] node:" + addressOf(node) +
                  "  BL:" + addressOf(info.element);
    if (info.element) text += " blType:" + info.element->GetName() + " BLDOC:" + addressOf(info.element->GetDocument());
    logPrint(text + " infoDOC:" + (info.document ? info.document->GetName() : addressOf(nullptr)) +
             " adoc:" + addressOf(GetActiveDocument()));
}

Bool LiveSceneHook::Message(BaseList2D* node, Int32 type, void* data) {
    constexpr Int32 kDocumentSaved = 11, kTooOften = 0x40000004;
    if (node && data && liveController && !moduleClosing) {
        if (startPendingExport(type)) return true;
        if (type == nodeMessage::MSG_DOCUMENTINFO) {
            const auto& info = *static_cast<DocumentInfoData*>(data);
            if (const auto answer = serveDocumentInfo(info)) return *answer;
            if (isTracing()) traceDocumentInfo(node, info);
        } else if (type == kDocumentSaved) {
            matMngr->stampMaterialAddresses();
        } else if (isTracing() && type != kTooOften) {
            logPrint("Message type:" + numberText(type) + " data:" + addressOf(data));
        }
    }
    return SceneHookData::Message(node, type, data);
}

// ---- The engine's image in the view

void LiveSceneHook::drawImage(BaseDraw& view) {
    constexpr Int32 kDepth = 32, kAlphaMode = 10, kLineHeight = 24;
    BaseDocument* document = GetActiveDocument();
    if (getRenderedDocument() != document) return;
    view.SetScreenMatrix();
    viewportImagePending = false;
    const BaseObject* camera = view.GetSceneCamera(document);
    if ((camera ? camera : view.GetEditorCamera()) != getRenderCamera(document)) return;

    const ViewFrame frame = view.GetSafeFrame();
    const Int32 width = frame.right - frame.left, height = frame.bottom - frame.top;
    if (!bitmap || width <= 0 || height <= 0) return;
    bitmap->Init(width, height, kDepth);
    imageSize->setResolution(width, height);
    copyRenderToViewport(bitmap.get());
    const Float left = frame.left, right = frame.right, top = frame.top, bottom = frame.bottom;
    const Vector corners[] = {{left, top, 0}, {right, top, 0}, {right, bottom, 0}, {left, bottom, 0}};
    const Vector places[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    view.DrawTexture(bitmap.get(), corners, places, 4, nullptr, nullptr, kAlphaMode);

    const RenderStatusText status = getRenderStatusText(Lumora::renderPass::beauty, pluginPrefs->infoBarMode);
    view.DrawHudText(frame.left, frame.top, getCheckLine());
    view.DrawHudText(frame.left, frame.bottom - kLineHeight,
                     "Rendering:" + status.percent + " Ms/sec:" + status.speed + " Time:" + status.time +
                         " Spp/maxspp:" + status.samples);
}

Bool LiveSceneHook::Draw(BaseList2D* node, BaseDocument* document, BaseDraw* view, BaseDrawHelp* help,
                         BaseThread* thread, Int32 passes) {
    if (!node || !document || !view || !help || !thread || !liveController) return true;
    if (moduleClosing || isEngineLent()) return true;
    if (!lastHookView) lastHookView = view;
    const Float refresh = pluginPrefs->viewportRenderRefresh;
    if (refresh == 0) viewportImagePending = false;
    // While something is dragged the view is drawn again, but no event comes. A new image is drawn before the next
    // look.
    if (!viewportImagePending && pluginPrefs->syncGeometryUpdates && passes & checkPass && view == lastHookView) {
        pendingUpdateFlags |= updateOfScene;
        checkASyncUpdates();
    }

    const Int32 state = liveController->renderState, mode = Int32(refresh);
    if (mode != 0 && (mode != 1 || passes & imagePass) && (state == stateRendering || state == stateFinished))
        drawImage(*view);
    return true;
}

} // namespace

void forgetHookView() {
    lastHookView = nullptr;
}

Bool registerSceneHook() {
    constexpr Int32 kId = 1030798, kPriority = 5000;
    return RegisterSceneHook(
        kId, "Lumora X", pluginFlag::sceneHookFlags, []() -> NodeData* { return new LiveSceneHook; }, kPriority, 0);
}
