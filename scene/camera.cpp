#include "scene/camera.h"

#include "catalogues/choices.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/objects/camera.h"
#include "core/updates.h"
#include "materials/osl/osl.h"
#include "materials/toEngine/nodeTranslation.h"
#include "scene/engineScene.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/shutterSettings.h"
#include "settings/lutFile.h"
#include "settings/oldExposure.h"
#include "settings/settings.h"

#include <cmath>
#include <numbers>
#include <utility>

using namespace nodes::cameraTagParam;
using Lumora::ApiNode, Lumora::ApiProjectManager, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

Kept<CameraState> cameraState;

namespace {

constexpr Float kDefaultFocus = 1000, kLeastFocus = 0.0001, kNoFarClip = 1e30;

const BaseObject* getFocusObject(const BaseObject& camera) {
    return dynamic_cast<const BaseObject*>(getPrmLink(&camera, cameraParam::focusObject));
}

CameraSource readSource(const BaseDocument& document, const BaseObject& camera) {
    CameraSource source{
        .camera = &camera, .matrix = camera.GetMg(), .time = document.GetTime(), .fps = document.GetFps()};
    source.changes = camera.GetDirty(dirty::dirtyMatrix | dirty::dirtyData);
    if (const BaseObject* target = getFocusObject(camera)) source.focus = target->GetMg().off;
    if (const BaseTag* tag = camera.GetTag(pluginId::LumoraCameraTag))
        source.tagChanges = tag->GetHDirty(dirty::dirtyAll) + 1; // a new tag counts too
    source.options = getSceneOptions();
    return source;
}

// Plain values of the tag on the pins of one node. True: the node held others.
Bool writeValues(const nodes::Node& table, const BaseTag& tag, ApiNode& node) {
    Bool changed = false;
    for (const nodes::Row& row : table.rows) {
        if (row.kind != nodes::Kind::value && row.kind != nodes::Kind::choice) continue;
        if (row.toggle >= 0 && !getPrmBool(&tag, row.toggle, false)) continue;
        const Pin pin = Pin(row.pin.id);
        const nodes::Val missing = fallback(row);
        if (missing.type == nodes::Val::Type::boolean)
            changed |= setPin(node, pin, getPrmBool(&tag, row.value, missing.toBool()));
        else if (missing.type == nodes::Val::Type::integer)
            changed |= setPin(node, pin, getPrmInt(&tag, row.value, missing.toInt()));
        else if (missing.type == nodes::Val::Type::vector)
            changed |= setPin(node, pin, getPrmVector(&tag, row.value, missing.number));
        else
            changed |= setPin(node, pin, getPrmFloat(&tag, row.value, missing.toFloat()));
    }
    return changed;
}

// A package keeps one place of each thing for each of its steps.
Bool isFrameOfPackage() {
    return getEngineOwner() == EngineOwner::exportJob && engineScene->exportMode;
}

// One calculation of the engine's camera.
class CameraUpdate {
public:
    CameraUpdate(BaseDocument& document, ApiNode& target, const BaseObject& camera, Settings& settings, Bool full)
        : state(*cameraState), document(document), target(target), camera(camera),
          tag(camera.GetTag(pluginId::LumoraCameraTag)),
          plainTag(tag ? nullptr : BaseTag::Alloc(pluginId::LumoraCameraTag)), settings(settings), full(full),
          isSampled(full) {}

    void run() {
        shutterSettings->ofCamera = shutterSettings->ofObjects = false;
        readMotionBlurSettings(&camera);
        if (shutterSettings->length == 0) shutterSettings->ofCamera = false;
        applyOverrides();
        if (!checkNode()) return;
        calculatePose();
        writeLens();
        writeTime();
        writePose();
        state.time = document.GetTime();
        state.source = readSource(document, camera);
    }

private:
    CameraState& state;
    BaseDocument& document;
    ApiNode& target;
    const BaseObject& camera;
    const BaseTag* const tag;
    const AutoFree<BaseTag> plainTag; // a camera without a tag renders as one with a new tag
    Settings& settings;
    Bool full;            // writes all, also what seems to be there
    const Bool isSampled; // a full update follows a look at the whole scene

    ApiNode* node = nullptr;
    CameraPose pose;
    Float focus = 0; // in the unit of the host

    const BaseTag* source() const { return tag ? tag : plainTag.get(); }

    // ---- Imager and post-processing of the camera, in place of the document's

    void applyOverrides() {
        cameraImagerOverride = getPrmBool(tag, imagerOn, false);
        cameraPostOverride = getPrmBool(tag, postOn, false);
        Bool changed = false;
        if (ApiNode* imager = target.connectedNode(Pin::imager); cameraImagerOverride && imager)
            changed |= writeImager(*imager);
        const Bool areSettingsShown = showsActiveDocument(); // else they are those of another document
        if (!cameraImagerOverride && areSettingsShown) settings.ApplyCImager();
        if (cameraPostOverride)
            changed |= writePostProcessing();
        else if (areSettingsShown)
            settings.applyPostProcessing();
        if (changed) SpecialEventAdd(privateMessage::postProcessingSwitched);
    }

    Bool writeImager(ApiNode& imager) const {
        Bool changed = writeValues(nodes::tags::cameraImager, *tag, imager);
        Float32 light = Float32(getPrmFloat(tag, exposure, 1));
        if (hasOldExposure(settings.pluginVersion))
            light =
                convertOldExposure(light, Float32(getPrmFloat(tag, fStop, 2.8)), Float32(getPrmFloat(tag, iso, 100)));
        changed |= setPin(imager, Pin::exposure, light);
        changed |= setPin(imager, Pin::cameraResponse,
                          getPrmInt(tag, response, choices::kResponseOffset + 99) - choices::kResponseOffset);
        const Filename lut = getPrmFilename(tag, lutFile, {});
        changed |= settings.applyCustomLut(lut, &imager, &document, getPrmFilename(tag, lutPresetFile, {}),
                                           Float32(getPrmFloat(tag, lutStrength, 1)));
        return changed;
    }

    Bool writePostProcessing() const {
        ApiNode* post = target.connectedNode(Pin::postProcessing);
        if (!post) {
            post = ApiNode::create(NodeType::postProcessing, ApiProjectManager::rootNodeGraph(), true);
            target.connectTo(Pin::postProcessing, post);
        }
        const Bool changed = writeValues(nodes::tags::cameraPostProcessing, *tag, *post);
        return setPin(*post, Pin::postProcessingEnabled, true) || changed;
    }

    // ---- The node

    // The engine has a node type for each kind of camera.
    Bool checkNode() {
        const Int32 kind = getPrmInt(source(), cameraType, nodes::cameraKind::thinLens);
        const NodeType type = variantOf(nodes::tags::camera, kind).type;
        Lumora::ApiNodeGraph* root = ApiProjectManager::rootNodeGraph();
        node = target.connectedNode(Pin::camera);
        if (type == NodeType::anyType) return node;
        const Bool inRoot = node && node->graphOwner() == root;
        if (node && node->type() == type && (type != NodeType::oslCamera || inRoot)) return true;

        if (node && node->graphOwned()) inRoot ? node->destroy() : node->graphOwner()->destroy();
        node = ApiNode::create(type, root, true);
        target.connectTo(Pin::camera, node);
        full = true;
        return node;
    }

    // ---- Lens

    void calculatePose() {
        const Matrix matrix = camera.GetMg();
        focus = getPrmFloat(tag, focalDepth, 0);
        if (focus == 0) focus = getPrmFloat(&camera, cameraParam::focusDistance, kDefaultFocus);
        const Float distance = focus > kLeastFocus ? focus : 1;
        pose = {matrix.off * sceneScale, (matrix.off + matrix.v3 * distance) * sceneScale,
                getCameraUpVector(matrix, false)};
        if (const BaseObject* aim = getFocusObject(camera))
            focus = std::abs(Dot(aim->GetMg().off - matrix.off, matrix.v3.GetNormalized()));
    }

    // Universal cameras have a mode of their own, whatever the host's projection.
    Bool followsProjection() const {
        constexpr Int32 kOrthographic = 2;
        return node->type() != NodeType::universalCamera || node->getPinInt(Pin::mode) == kOrthographic;
    }
    Bool isOrthographic() const {
        return (getPrmInt(&camera, cameraParam::projection, 0) != 0 && followsProjection()) ||
               getPrmBool(source(), orthographic, false);
    }

    // Degrees, or the width of an orthographic view in metres.
    Float getFieldOfView() const {
        constexpr Float kWidth = 29; // at a zoom of 1; as given
        if (isOrthographic()) {
            const Float zoom = getPrmFloat(&camera, cameraParam::zoom, 1);
            return zoom == 0 ? kWidth * 1e9 : kWidth / zoom;
        }
        const Float film = getPrmFloat(&camera, cameraParam::filmWidth, 36);
        return std::atan(0.5 * film / getPrmFloat(&camera, cameraParam::focalLength, 36)) * 360 / std::numbers::pi;
    }

    Lumora::Float2 getLensShift() const {
        const Float x = getPrmFloat(&camera, cameraParam::filmOffsetX, 0);
        const Float y = getPrmFloat(&camera, cameraParam::filmOffsetY, 0);
        if (x != 0 || y != 0) return {Float32(x), Float32(-y)};
        const Vector shift = getPrmVector(tag, lensShift, {});
        return {Float32(shift.x), Float32(shift.y)};
    }

    Float getNearClip() const {
        const Float distance = getPrmFloat(tag, nearClip, 0);
        const Bool ofHost = distance == 0 && getPrmBool(&camera, cameraParam::nearClipOn, true);
        return sceneScale * (ofHost ? getPrmFloat(&camera, cameraParam::nearClip, 0) : distance);
    }

    Float getFarClip() const {
        const Bool hostClips = getPrmBool(&camera, cameraParam::farClipOn, true);
        const Float ofHost = hostClips ? getPrmFloat(&camera, cameraParam::farClip, 0) : 0;
        return sceneScale * (ofHost > 0 ? ofHost : getPrmFloat(source(), farClip, kNoFarClip));
    }

    void writeLens() {
        state.inputs.flags = 0;
        state.inputs.resetUsed();
        const Int32 kind = getPrmInt(source(), cameraType, nodes::cameraKind::thinLens);
        NodeTranslation{*matMngr,
                        state.inputs,
                        nodes::tags::camera,
                        const_cast<BaseTag&>(*source()),
                        *node,
                        kind,
                        [](const NodeTranslation& each, const nodes::Row& row) {
                            if (row.kind != nodes::Kind::linearPair) return false;
                            setPin(each.node, Pin(row.pin.id), getPrmVector(&each.source, row.value, row.init.number));
                            return true;
                        }}
            .writeRows();
        if (kind == nodes::cameraKind::osl || kind == nodes::cameraKind::oslBaking) compileScript();
        state.inputs.purgeUnused();

        const auto write = [&](Pin pin, const auto& value) {
            if (node->hasPin(pin)) setPin(*node, pin, value);
        };
        write(Pin::fieldOfView, getFieldOfView());
        write(Pin::orthographic, isOrthographic());
        write(Pin::lensShift, getLensShift());
        write(Pin::nearClipDepth, getNearClip());
        write(Pin::farClipDepth, getFarClip());
        write(Pin::focalDepth, focus * sceneScale);
        if (node->type() == NodeType::bakingCamera)
            write(Pin::position, toEngineAxes(getPrmVector(tag, bakingPosition, {}) * sceneScale));
    }

    void compileScript() const { sendOslScript(*matMngr, state.inputs, const_cast<BaseTag&>(*tag), *node); }

    // ---- Time and pose

    void writeTime() const {
        const Float fps = document.GetFps();
        Lumora::ApiRenderEngine::setFrameRate(Float32(fps));
        const Float32 time = Float32(shutterSettings->offset / fps + document.GetTime().Get());
        Lumora::ApiRootNodeGraph* root = ApiProjectManager::rootNodeGraph();
        if (root->time() != time) root->updateTime(time);
    }

    void writePose() {
        ApiNode* settingsNode = target.connectedNode(Pin::animationSettings);
        const Bool blurs = shutterSettings->ofCamera && node->type() != NodeType::bakingCamera;
        const Bool moves = blurs && !isFrameOfPackage() && !getPrmBool(tag, cameraStands, false);
        if (blurs && settingsNode) {
            setPin(*settingsNode, Pin::shutterTime, shutterSettings->length * document.GetFps());
            setPin(*settingsNode, Pin::shutterAlignment, shutterSettings->alignment);
        }
        const Bool stands =
            !full && pose == state.pose && state.time == document.GetTime() && state.shutter == *shutterSettings;
        const Bool wasMoving = std::exchange(state.isMoving, moves && ((stands && state.isMoving) || writeMotion()));
        if (!state.isMoving) writeStaticPose(full || wasMoving);
        if (state.blurred && !blurs && settingsNode) setPin(*settingsNode, Pin::shutterTime, 0.0);
        state.blurred = blurs;
        state.shutter = *shutterSettings;
        state.pose = pose;
    }

    void writeStaticPose(Bool always) const {
        if (node->type() == NodeType::bakingCamera) return;
        const auto write = [&](Pin pin, const Vector& host) {
            ApiNode* input = node->connectedNode(pin);
            const Lumora::Float3 value = toEngine(toEngineAxes(host));
            if (input && (always || input->getFloat3(Attribute::value) != value))
                input->set(Attribute::value, value, true);
        };
        write(Pin::position, pose.position);
        write(Pin::target, pose.target);
        write(Pin::upVector, pose.up);
    }

    Bool writeMotion() const {
        const CameraMotion motion = sampleCameraMotion(camera, shutterSettings->alignment, isSampled);
        if (motion.poses.empty()) return false;
        const Lumora::ApiTimeSampling sampling(motion.times.data(), UInt32(motion.times.size()), 0,
                                               Lumora::ApiTimeSampling::endTimeAuto(), Lumora::animationType::standard);
        const auto write = [&](Pin pin, Vector CameraPose::*part) {
            std::vector<Lumora::Float3> values;
            for (const CameraPose& at : motion.poses) values.push_back(toEngine(toEngineAxes(at.*part)));
            if (ApiNode* input = node->connectedNode(pin)) input->setAnim(Attribute::value, values, sampling);
        };
        write(Pin::position, &CameraPose::position);
        write(Pin::target, &CameraPose::target);
        write(Pin::upVector, &CameraPose::up);
        return true;
    }
};

} // namespace

void updateCamera(Settings& settings, Bool full) {
    writeLog(LOG_RENDER, true, "updateCamera()\n");
    cameraImagerOverride = cameraPostOverride = false;
    BaseDocument* document = engineContent->document;
    ApiNode* target = engineContent->renderTarget;
    if (!engineStarted || !document || !target) return;
    if (const BaseObject* view = getRenderCamera(document))
        CameraUpdate(*document, *target, *view, settings, full).run();
}

void readMotionBlurSettings(const BaseObject* view) {
    if (!engineStarted || !view) return;
    const BaseTag* tag = view->GetTag(pluginId::LumoraCameraTag);
    const SceneOptions options = getSceneOptions();
    constexpr Float kMost = 1000; // seconds, frames; damaged scenes may hold any number, and each frame is looked at
    shutterSettings->ofCamera = options.cameraBlur && getPrmBool(tag, blurOn, false);
    shutterSettings->ofObjects = shutterSettings->ofCamera && options.objectBlur && !isFrameOfPackage();
    shutterSettings->length = Float32(std::clamp(getPrmFloat(tag, nodes::cameraTagParam::shutter, 0), 0.0, kMost));
    shutterSettings->offset =
        Float32(std::clamp(getPrmFloat(tag, nodes::cameraTagParam::shutterOffset, 0), -kMost, kMost));
    shutterSettings->alignment = getPrmInt(tag, nodes::cameraTagParam::shutterAlignment, 1);
    motionProcessor->keepWindow = options.keepsSamples ? getPrmInt(tag, keepWindow, 25) : 0;
    motionProcessor->cameraBlurMode = getPrmInt(tag, blurMode, 1);
}

Bool checkCameraUpdates(const BaseDocument* document) {
    const BaseObject* view = getRenderCamera(document);
    return view && readSource(*document, *view) != cameraState->source;
}
