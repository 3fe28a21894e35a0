#include "viewer/imageSize.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/enginePin.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/messages.h"
#include "settings/settings.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/previewMode.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"

using Lumora::ApiNode, Lumora::Int2, Lumora::Pin;

Kept<ImageSize> imageSize;

namespace {

Bool isSize(Int2 size) {
    return size.x > 0 && size.y > 0; // not that of a folded window
}

void setFilmSize(ApiNode* target, Int2 size) {
    if (ApiNode* film = target ? target->connectedNode(Pin::filmSettings) : nullptr)
        setPin(*film, Pin::resolution, size);
}

Int2 readFinalSize(const BaseDocument* document, Float64 scale) {
    const RenderData* data = document ? document->GetActiveRenderData() : nullptr;
    if (!data) return {};
    const BaseContainer& values = *data->GetDataInstance();
    return {Int32(values.GetFloat(renderDataParam::width) * scale),
            Int32(values.GetFloat(renderDataParam::height) * scale)};
}

Bool isLocked() {
    return liveSettings->lockRes;
}

} // namespace

Int2 ImageSize::getShown() const {
    const Int2 others = ofOthers;
    return getEngineOwner() == EngineOwner::exportJob && isSize(others) ? others : size;
}

Int2 ImageSize::getImageSize() const {
    const Int2 others = ofOthers;
    return isEngineLent() && isSize(others) ? others : size;
}

Int2 ImageSize::getWanted(BaseDocument* document) const {
    if (chosen) return *chosen;
    if (!isLocked() && isSize(viewer)) return viewer;
    const Int2 wanted = readFinalSize(document, isLocked() ? scale : 1);
    return isSize(wanted) ? wanted : size;
}

Int2 ImageSize::getFirstSize(BaseDocument* document) const {
    if (chosen) return *chosen;
    const Int2 wanted = isSize(viewer) ? Int2{} : readFinalSize(document, 1);
    return isSize(wanted) ? wanted : size;
}

void ImageSize::setResolution(Int32 width, Int32 height) {
    if (!isSize({width, height})) return;
    chosen = Int2{width, height};
    followSize();
}

void ImageSize::setViewerSize(Int32 width, Int32 height) {
    const Int2 former = std::exchange(viewer, Int2{width, height});
    if (layouts == 0 && isSize(former) && former != viewer) letViewerDecide();
    followSize();
}

void ImageSize::beginLayout() {
    ++layouts;
    SpecialEventAdd(privateMessage::refreshToolbars, 1);
}

void ImageSize::setScale(Float64 share) {
    scale = share;
    if (isLocked()) letViewerDecide();
    followSize();
}

void ImageSize::followSize() {
    if (!engineStarted || isEngineLent()) return; // the next start follows
    // Lock and size are the active document's.
    const Bool follows = chosen || (!imageCallback && showsActiveDocument());
    const Int2 wanted = follows ? getWanted(getRenderedDocument()) : size;
    const Bool hasOther = isSize(ofOthers); // pictures of an export leave theirs
    if (isSize(wanted) && (wanted != size || hasOther)) apply(wanted);
}

void ImageSize::apply(Int2 wanted) {
    const EngineClaim claim(EngineOwner::liveRender);
    if (!claim) return;
    ofOthers = Int2{};
    size = wanted;
    if (!engineContent->renderTarget) return;
    if (renderDlg) renderDlg->setResolution(size.x, size.y);
    setFilmSize(engineContent->renderTarget, size);
    if (materialPreview->isOn) setFilmSize(getPreviewRenderTarget(), size);
    if (renderDlg) applyRegions(renderDlg->GetPixelRatio());
    requestApiUpdate("setResolution");
}

void ImageSize::setResFromRndSettings(BaseDocument* document) {
    ofOthers = readFinalSize(document, isLocked() ? scale : 1);
    writeLog(LOG_RENDER, true, "setResFromRndSettings " + String::PointerToString(document) + " [OK]\n");
}
