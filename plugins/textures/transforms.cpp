// The transform keeps the proportions of its scale, and shows what its type uses.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "plugins/nodeHooks.h"

using namespace nodes::transformNode;

namespace {

// The ratios x / y and x / z describe the last proportions that were set with the lock off. A scale of 0 has none and
// leaves them as they were.
void keepProportions(BaseList2D* node, Int32 parameter) {
    const Float x = getPrmFloat(node, scaleX, 1), y = getPrmFloat(node, scaleY, 1), z = getPrmFloat(node, scaleZ, 1);
    const auto ratio = [&](Int32 id) {
        const Float value = getPrmFloat(node, id, 1);
        return value != 0 ? value : 1;
    };
    const Float toY = ratio(ratioXY), toZ = ratio(ratioXZ);
    if (!getPrmBool(node, scaleLock, false)) {
        BaseContainer* values = node->GetDataInstance();
        if (y != 0) values->SetFloat(ratioXY, x / y);
        if (z != 0) values->SetFloat(ratioXZ, x / z);
    } else if (parameter == scaleX) {
        setPrmFloat(node, scaleY, x / toY);
        setPrmFloat(node, scaleZ, x / toZ);
    } else if (parameter == scaleY) {
        setPrmFloat(node, scaleX, y * toY);
        setPrmFloat(node, scaleZ, y * toY / toZ);
    } else if (parameter == scaleZ) {
        setPrmFloat(node, scaleX, z * toZ);
        setPrmFloat(node, scaleY, z * toZ / toY);
    }
}

Bool resetTransform(BaseList2D* node, Int32 button) {
    if (button != resetButton) return false;
    changeValues(node, [](BaseContainer& values) {
        for (Int32 id : {rotationX, rotationY, rotationZ, translationX, translationY, translationZ})
            values.SetFloat(id, 0);
        for (Int32 id : {scaleX, scaleY, scaleZ, ratioXY, ratioXZ}) values.SetFloat(id, 1);
        values.SetBool(scaleLock, true);
    });
    return true;
}

void hideRotationOrder(BaseList2D* node, Description* description, const DescID* singleId) {
    const Int32 kind = getPrmInt(node, type, 0);
    hideDescElement(description, singleId, order, kind == flat || kind == scaleOnly || kind == asValue);
}

void hideFaces(BaseList2D* node, Description* description, const DescID* singleId) {
    hideDescElement(description, singleId, nodes::triplanar::faces,
                    getPrmBool(node, nodes::triplanar::singleTexture, false));
}

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::Transform, .describe = hideRotationOrder, .press = resetTransform, .changed = keepProportions},
    {.type = pluginId::TriplanarTexture, .describe = hideFaces},
};

} // namespace

constinit const std::span<const NodeHooks> transformHooks = kHooks;
