#include "viewer/connectLibrary.h"

#include "core/dialogs.h"
#include "core/engine/engineOwner.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/registrations.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "viewer/picking.h"
#include "viewer/renderDialog.h"

#include <algorithm>

namespace {

struct {
    void* client = nullptr;
    Int32 value = 0;
} client; // kept for it alone

const RenderView* getOpenView() {
    return liveController && renderDlg ? &renderDlg->view : nullptr;
}

Int32 connectGetRenderState() {
    return getOpenView() ? liveController->getRenderState() : Int32(stateNotInit);
}

void connectNoop() {}

void lumoraUpdateChannel(BaseMaterial* material) {
    if (!material) return;
    matMngr->updateChannelMaterial = material;
    material->Message(nodeMessage::MSG_UPDATE);
    RequestUpdate(updateOfMaterials);
}

void connectSetClient(Int32 value, void* pointer) {
    client = {pointer, value};
}

void connectViewToImage(Int32& x, Int32& y) {
    const RenderView* view = getOpenView();
    if (!view) return;
    const BLPoint image = view->viewToImage(x, y);
    x = Int32(image.x);
    y = Int32(image.y);
}

BaseMaterial* connectPickMaterial(Int32 x, Int32 y) {
    const EngineClaim claim(EngineOwner::liveRender); // else the scene in the engine is not the viewer's
    const RenderView* view = claim ? getOpenView() : nullptr;
    if (!view) return nullptr;
    const BLPoint image = view->viewToImage(x, y);
    return pickMaterial(pickOne, image.x, image.y);
}

Int32 connectPickIntersection(PickRecord* record, Int32 x, Int32 y) {
    const EngineClaim claim(EngineOwner::liveRender);
    const RenderView* view = claim ? getOpenView() : nullptr;
    if (!view || !record) return 0;
    const BLPoint image = view->viewToImage(x, y);
    Lumora::ApiRenderEngine::PickIntersection hit;
    const Int32 result = getPickIntersection(hit, image.x, image.y);
    const auto widen = [](const Lumora::Float3& from, Float64(&to)[3]) {
        to[0] = from.x, to[1] = from.y, to[2] = from.z;
    };
    record->node = hit.node;
    record->materialPinIx = hit.materialPinIx;
    record->distance = hit.distance;
    widen(hit.position, record->position);
    widen(hit.geometricNormal, record->geometricNormal);
    widen(hit.shadingNormal, record->shadingNormal);
    record->kind = hit.kind;
    std::ranges::copy(hit.free, record->free);
    return result;
}

// The pair: the address of a record with a number at its byte 8, and whether there is one.
void ConnecToScatter(BaseObject* object, void*, const UInt64* pair) {
    if (!object || !pair || pair[0] == 0 || pair[1] == 0) return;
    const Int32 number = reinterpret_cast<const Int32*>(std::uintptr_t(pair[0]))[2];
    logPrint("ConnecToScatter:" + object->GetName() + "  " + numberText(number));
}

ConnectLibrary library;

} // namespace

Bool installConnectLibrary() {
    client = {};
    library = {.log = logPrint,
               .getRenderState = connectGetRenderState,
               .noop = connectNoop,
               .updateChannel = lumoraUpdateChannel,
               .setClient = connectSetClient,
               .viewToImage = connectViewToImage,
               .pickMaterial = connectPickMaterial,
               .pickIntersection = connectPickIntersection,
               .scatter = ConnecToScatter};
    return InstallLibrary(hostLibrary::connectLibrary, &library, Lumora::kVersion, sizeof library);
}
