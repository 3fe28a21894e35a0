#include "scene/geometry/objectLayer.h"

#include "core/objects/objectSettings.h"

using namespace Lumora;

namespace {

// Each writes only what differs, and notes that it did.
struct LayerWriter {
    ApiNode* layer;
    Bool changed = false;

    void set(Pin pin, Bool value) {
        if (layer->getPinBool(pin) != value) write(pin, value);
    }
    void set(Pin pin, Int32 value) {
        if (layer->getPinInt(pin) != value) write(pin, value);
    }
    void set(Pin pin, Float32 value) {
        if (layer->getPinFloat(pin) != value) write(pin, value);
    }

    void setColor(const Vector& color) {
        ApiNode* node = layer->connectedNode(Pin::layerColor);
        if (!node) return;
        Float3 present;
        node->get(Attribute::value, present);
        const Float3 wanted{Float32(color.x * 255), Float32(color.y * 255), Float32(color.z * 255)};
        if (present == wanted) return;
        node->set(Attribute::value, wanted, true);
        changed = true;
    }

private:
    void write(Pin pin, const Value& value) {
        layer->setPinValue(pin, value, true);
        changed = true;
    }
};

} // namespace

Bool applyObjectLayerPins(ApiNode* layer, const ObjectSettings& settings) {
    if (!layer) return false;
    LayerWriter writer{layer};
    writer.set(Pin::generalVisibility, Float32(settings.visibility));
    writer.set(Pin::cameraVisibility, settings.cameraVisible);
    writer.set(Pin::shadowVisibility, settings.shadowVisible);
    writer.set(Pin::dirtVisibility, settings.dirtVisible);
    writer.set(Pin::curvatureVisibility, settings.curvatureVisible);
    writer.set(Pin::customAov, settings.customAov);
    writer.set(Pin::customAovChannel, settings.customAovChannel);
    writer.set(Pin::renderLayerId, settings.renderLayer);
    writer.setColor(settings.layerColor);
    writer.set(Pin::bakingGroupId, settings.bakingGroup);
    writer.set(Pin::lightPassMask, settings.lightPassMask);
    return writer.changed;
}

Bool updateObjectLayer(ApiNode* node, const ObjectSettings& settings) {
    constexpr Int32 kPins = 2, kLayerIndex = 1;
    if (!node || node->pinCount() != kPins) return false;
    ApiNode* layer = node->connectedNodeIx(kLayerIndex);
    if (!layer) layer = node->createInternalIx(kLayerIndex, NodeType::objectLayer, true, true);
    return applyObjectLayerPins(layer, settings);
}
