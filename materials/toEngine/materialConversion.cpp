// From a host material to the engine material of its record.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/elapsedTimer.h"
#include "core/engine/enginePin.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/variant.h"
#include "core/numberText.h"
#include "materials/toEngine/hostMaterial.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin;
using namespace materialType;
using namespace pluginId;

// ---- One shader of the material alone

static Pin getMainPin(const ApiNode& node) {
    for (const Pin pin : {Pin::albedo, Pin::diffuse, Pin::baseColor})
        if (node.hasPin(pin)) return pin;
    return Pin::none;
}

static Bool canShowAlone(const BaseMaterial* material, const MatRecord& record) {
    const Int32 type = material->GetType();
    return type == LumoraMaterial || type == StandardSurface ||
           ((type == LumoraBlendMaterial || type == LumoraLayeredMaterial) && record.outputNode);
}

static void showAlone(MatManager& manager, BaseMaterial* material, MatRecord& record, BaseList2D* solo) {
    constexpr Int32 kStandIn = 1; // the slot of a plain material that carries the shader
    if (!solo->IsInstanceOf(baseType::shader)) return;
    auto* shader = static_cast<BaseShader*>(solo);
    if (record.outputNode) {
        if (ApiNode* part = convertMaterialPart(manager, shader, record))
            return connectNode(*record.outputNode, Pin::input, part);
    }
    ApiNode* node = record.apiMat;
    if (getMainPin(*node) == Pin::none) {
        node = manager.getOrCreateNode(record, material, kStandIn, NodeType::diffuseMaterial);
        if (!node) return;
        connectNode(*record.outputNode, Pin::input, node);
    }
    ApiNode* input = convertLumoraNodes(manager, nullptr, Pin::none, shader, &record);
    connectNode(*node, getMainPin(*node), input);
    // Nothing may hide it.
    for (const Pin pin : {Pin::opacity, Pin::bump})
        if (input && node->connectedNode(pin) == input) node->connectTo(pin, nullptr);
}

// ---- The materials that tables describe

static Bool sendUniversalRow(const NodeTranslation& t, const nodes::Row& row) {
    using namespace nodes::universalMaterial;
    if (row.value == brdf) {
        const Int32 model = getPrmInt(&t.source, brdf, 0);
        if (t.node.hasPin(Pin::brdfModel)) setPin(t.node, Pin::brdfModel, model >= 0 && model <= lastBrdf ? model : 0);
        return true;
    }
    if (row.value == transmission && getPrmBool(&t.source, matte, false)) {
        if (t.node.hasPin(Pin::transmission)) connectNode(t.node, Pin::transmission, nullptr);
        return true;
    }
    return sendMaterialLayer(t, row);
}

static void convertByTable(MatManager& manager, BaseMaterial* material, MatRecord& record, const nodes::Node& table) {
    const auto hook = material->GetType() == LumoraMaterial ? sendUniversalRow : sendMaterialLayer;
    const Int32 kind = getVariant(table, material).value;
    NodeTranslation{manager, record, table, *material, *record.apiMat, kind, hook}.writeRows();
    if (material->GetType() == LumoraPortal) setPin(*record.apiMat, Pin::enabled, true);
}

// ---- Materials of the host and of other plug-ins

static void convertOther(MatManager& manager, BaseMaterial* material, MatRecord& record) {
    switch (material->GetType()) {
    case standardMaterial:
        return convertStandardMaterial(manager, material, record);
    case type1017730:
    case type1020295:
    case type1022115:
    case type1022116:
    case type1024192:
        return convertForeignMaterial(manager, material, record);
    default:
        record.tellOnce("The type of the material \"" + material->GetName() + "\" is unknown; it stays a plain one.");
    }
}

// ---- The way in

void MatManager::convertMat(BaseMaterial* material, MatRecord& record) {
    if (!material) return;
    ElapsedTimer timer;
    timer.restart();
    const Int32 type = material->GetType();
    logMsg(LOG_RENDER, "  convert mat:[" + material->GetName() + "]  tip:" + numberText(type));
    record.dirtySum = countChanges(material);
    record.beginConversion();
    if (!record.apiMat) return;
    record.bakeSize = getBakeSize(getPrmInt(material, nodeEntry::bakeSize, 0));
    if (BaseList2D* solo = canShowAlone(material, record) ? getSoloObject() : nullptr)
        return showAlone(*this, material, record, solo);

    if (record.outputNode) connectNode(*record.outputNode, Pin::input, record.apiMat);
    if (type == LumoraBlendMaterial)
        convertComposite(*this, material, record);
    else if (type == LumoraLayeredMaterial)
        convertLayered(*this, material, record);
    else if (const nodes::Node* table = nodes::findByHost(type))
        convertByTable(*this, material, record, *table);
    else
        convertOther(*this, material, record);
    record.apiMat->evaluate();
    logMsg(LOG_MAT, "  convert done in:" + elapsedMsText(timer, true));
}
