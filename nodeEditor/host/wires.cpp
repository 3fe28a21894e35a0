// A wire stands for a link of the document: the row's parameter leads to the node of the source box.
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/host/rowLink.h"

#include <algorithm>

// The inputs of the host's layer shader are layers, not parameters.
static LayerShader* asLayers(BaseList2D* node) {
    return node && node->GetType() == shaderType::layerShader ? static_cast<LayerShader*>(node) : nullptr;
}

BaseList2D* getLinkedNode(const GuiBox& box, Int32 row) {
    if (box.isGroup()) return nullptr; // its inputs are those of its members
    BaseList2D* node = box.getObject();
    if (const LayerShader* layers = asLayers(node)) {
        GeData value;
        const Bool found = layers->GetLayerParameter(row, layerShaderParam::layerShaderLink, value);
        return found ? value.GetLink(node->GetDocument()) : nullptr;
    }
    const Int32 link = box.rows[std::size_t(row)].linkParamId;
    return link == -1 ? nullptr : getPrmLink(node, link);
}

// The undo step that is open records it.
static void linkNode(BaseList2D& target, const BoxPin& row, Int32 index, BaseList2D* source) {
    auto* shader = source && source->IsInstanceOf(baseType::shader) ? static_cast<BaseShader*>(source) : nullptr;
    if (LayerShader* layers = asLayers(&target)) {
        recordChange(&target);
        if (shader && getShaderOwner(shader) != getShaderOwner(&target)) insertShader(&target, shader);
        layers->SetLayerParameter(index, layerShaderParam::layerShaderLink, GeData(BaseLink(source)));
    } else if (source && !shader) {
        recordChange(&target);
        target.SetParameter(row.linkParamId, GeData(BaseLink(source)));
    } else {
        connectShader(&target, row.linkParamId, shader);
        const Bool isStack =
            target.GetType() == pluginId::LumoraBlendMaterial || target.GetType() == pluginId::LumoraLayeredMaterial;
        if (shader && isStack) insertShader(&target, shader);
    }
    target.SetDirty(dirty::dirtyData);
    target.Message(nodeMessage::changed);
    EventAdd();
}

Bool NodeGraphArea::connectBoxes(Int32 fromBoxId, Int32 fromPin, Int32 toBoxId, Int32 toPin, Bool applyToHost) {
    GuiBox* source = findBoxById(fromBoxId);
    GuiBox* target = findBoxById(toBoxId);
    enterGroupInput(target, toPin);
    BoxPin* row = target ? target->rowAt(toPin) : nullptr;
    if (!getOpenDocument() || !source || source == target || !row || row->kind != BoxPin::input || fromPin < 0 ||
        fromPin >= Int32(source->outputs.size()))
        return false;
    if (applyToHost) {
        BaseList2D *from = source->getObject(), *to = target->getObject();
        if (!from || !to) return false;
        logMsg(LOG_NODES,
               "connectBoxes con:1 from:" + source->title + " to:" + target->title + ":" + numberText(toPin));
        const UndoStep step(getOpenDocument());
        linkNode(*to, *row, toPin, from);
        target->lastDirty = to->GetDirty(dirty::dirtyData);
    }
    toBoxId = target->boxId;
    std::erase_if(lines, [&](const BoxConnection& line) { return line.toBoxId == toBoxId && line.toPin == toPin; });
    lines.push_back({.fromBoxId = fromBoxId, .fromPin = fromPin, .toBoxId = toBoxId, .toPin = toPin});
    row->sourceBoxId = fromBoxId;
    if (applyToHost) {
        writeLog(LOG_NODES, true, "connectBoxes [OK]\n");
        assignToPreview(source);
        assignToPreview(target);
    }
    return true;
}

Bool NodeGraphArea::isGuest(BaseList2D* node) const {
    const BaseList2D* owner = getShaderOwner(node);
    return owner && owner != tempMaterial.get() && !findBox(owner);
}

void NodeGraphArea::disconnectBoxes(Int32 toBoxId, Int32 toPin) {
    const BoxConnection* line = findLineInto(toBoxId, toPin);
    GuiBox* target = findBoxById(toBoxId);
    enterGroupInput(target, toPin);
    BaseList2D* node = target ? target->getObject() : nullptr;
    const BoxPin* row = target ? target->rowAt(toPin) : nullptr;
    if (!line || !getOpenDocument()) return;
    if (node && row) {
        const GuiBox* source = findBoxById(line->fromBoxId);
        writeLog(LOG_NODES, true,
                 "disconnectBoxes " + (source ? source->title : String()) + "->" + target->title + ":" +
                     numberText(toPin));
        const UndoStep step(getOpenDocument());
        linkNode(*node, *row, toPin, nullptr);
        writeLog(LOG_NODES, false, " [OK]\n");
        target->lastDirty = source && isGuest(source->getObject()) ? -1 // the next look lets it go
                                                                   : node->GetDirty(dirty::dirtyData);
    }
    removeConnection(Int32(line - lines.data()));
    if (target) assignToPreview(target);
}

// What the document says holds: wires without their link go, links without a wire get one.
void NodeGraphArea::checkConnections() {
    std::unordered_map<const BaseList2D*, const GuiBox*> shown;
    for (const auto& box : boxes)
        if (const BaseList2D* node = box->getObject()) shown.emplace(node, box.get());

    std::vector<BoxConnection> linked;
    for (const auto& box : boxes)
        for (Int32 i = 0; i < Int32(box->rows.size()); ++i) {
            BoxPin& row = box->rows[std::size_t(i)];
            if (row.kind != BoxPin::input) continue;
            const auto source = shown.find(getLinkedNode(*box, i));
            row.sourceBoxId = source == shown.end() ? -1 : source->second->boxId;
            if (row.sourceBoxId == -1) continue;
            const BoxConnection* present = findLineInto(box->boxId, i);
            linked.push_back({.fromBoxId = row.sourceBoxId, .toBoxId = box->boxId, .toPin = i});
            if (present && present->fromBoxId == row.sourceBoxId) linked.back() = *present;
        }
    lines = std::move(linked);
}
