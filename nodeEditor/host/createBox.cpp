// Boxes from nodes, and nodes for new boxes.
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/host/boxRowMaker.h"
#include "plugins/materials/materialFactory.h"

#include <algorithm>

namespace {

BaseList2D* makeMaterial(BaseDocument& document, Int32 type) {
    auto* material = static_cast<BaseMaterial*>(BaseList2D::Alloc(type));
    if (!material) return nullptr;
    material->SetName(uniqueMaterialName(material->GetName(), &document));
    material->GetDataInstance()->SetBool(nodeEntry::previewThreaded, false);
    document.InsertMaterial(material);
    document.AddUndo(undo::UNDOTYPE_NEW, material);
    if (type == pluginId::LumoraMixMaterial) removeShaderList(material);
    matMngr->addNewMaterial(material);
    EventAdd();
    return material;
}

BaseList2D* makeShader(BaseDocument& document, Int32 type, BaseList2D* owner) {
    BaseList2D* node = BaseList2D::Alloc(type);
    if (!node || !owner || !node->IsInstanceOf(baseType::shader)) {
        BaseList2D::Free(node);
        return nullptr;
    }
    insertShader(owner, static_cast<BaseShader*>(node));
    document.AddUndo(undo::UNDOTYPE_NEW, node);
    owner->Message(nodeMessage::changed);
    EventAdd();
    return node;
}

// The stored one, unless another box of the canvas has it.
void giveNumber(GuiBox& box, const BoxGraph& canvas) {
    Int32 last = 99;
    Bool isFree = box.number > 0;
    for (const auto& other : canvas.boxes) {
        isFree &= other->number != box.number;
        last = std::max(last, other->number);
    }
    if (!isFree) box.number = last + 1;
}

Bool isSameRow(const BoxPin& a, const BoxPin& b) {
    return a.kind == b.kind && a.linkParamId == b.linkParamId && a.valueParamId == b.valueParamId;
}

} // namespace

std::vector<BaseList2D*> NodeGraphArea::getMaterials() const {
    std::vector<BaseList2D*> owners;
    for (const auto& box : boxes)
        if (BaseList2D* node = box->ownsShaders ? box->getObject() : nullptr) owners.push_back(node);
    return owners;
}

GuiBox* NodeGraphArea::createGuiBox(BaseList2D* node, Int32 hostPluginId, const BLPoint& position) {
    logMsg(LOG_NODES, "createGuiBox tip:" + numberText(hostPluginId) +
                          " forBL:" + (node ? node->GetName() + "[" + node->GetTypeName() + "]" : String()));
    if (GuiBox* present = findBox(node)) return present;
    BaseDocument* owner = getOpenDocument();
    if (!node) {
        if (!owner) return nullptr;
        const std::vector<BaseList2D*> owners = getMaterials();
        const Bool isMaterial = isLumoraMaterialType(hostPluginId) || hostPluginId == materialType::standardMaterial;
        const auto holder = std::ranges::find_if(owners, canOwnShaders);
        node = isMaterial ? makeMaterial(*owner, hostPluginId)
                          : makeShader(*owner, hostPluginId, holder != owners.end() ? *holder : getTempMaterial());
        if (!node) return nullptr;
    }

    const nodes::Node* table = nodes::findForBox(hostPluginId);
    const UInt32 category = table ? nodes::boxCategory(*table) : UInt32(NODECAT_HOSTSHADER);
    const BLRect place{position.x, position.y, Float(table ? table->boxWidth : 110),
                       Float(table ? table->boxHeight : 100)};
    auto box = std::make_unique<GuiBox>(hostPluginId, ++lastBoxId, category, place);
    const Bool hasLook = !node->IsInstanceOf(baseType::object);
    const UInt8 flags = table ? table->boxFlags : UInt8(hasLook ? nodes::preview : 0);
    box->previewShown = flags & nodes::preview;
    box->ownsShaders = !node->IsInstanceOf(baseType::shader);
    box->rows = makeBoxRows(node, hostPluginId);
    if (table) {
        const nodes::Row* selector = nodes::findSelector(*table);
        const Int32 kind = selector ? getPrmInt(node, selector->value, nodes::fallback(*selector).toInt()) : 0;
        box->engineType = nodes::boxType(*table, kind);
    }
    box->setObject(node);
    box->lastDirty = node->GetDirty(dirty::dirtyData);
    box->readShaderMode();
    box->readCommentData();
    box->updateLayout(GuiBox::Height::fromRows);
    box->origin = findOrigin(node);
    if (!box->readLayout() || (box->isOldLayout && box->w == box->startWidth)) box->fitNames(getFontFace());
    giveNumber(*box, *this);
    GuiBox* made = insertBox(std::move(box));
    logMsg(LOG_NODES, " created box:" + made->title);
    assignToPreview(made);
    return made;
}

void NodeGraphArea::widenForNames(GuiBox& box) {
    constexpr Float kGap = 20;
    const Float before = box.w;
    box.fitNames(getFontFace());
    for (const auto& other : boxes)
        if (other->visible && other->x >= box.x + before && other->y < box.y + box.h && box.y < other->y + other->h)
            box.w = std::min(box.w, std::max(before, other->x - kGap - box.x));
    box.updateLayout(GuiBox::Height::keep);
}

void NodeGraphArea::updateRows(GuiBox& box) {
    const BaseList2D* node = box.getObject();
    if (!node) return;
    std::vector<BoxPin> rows = makeBoxRows(node, box.hostPluginId);
    if (std::ranges::equal(rows, box.rows, isSameRow)) {
        for (std::size_t i = 0; i < rows.size(); ++i) {
            box.rows[i].available = rows[i].available;
            box.rows[i].label = rows[i].label;
        }
    } else {
        for (BoxPin& row : rows) {
            const auto before = std::ranges::find_if(box.rows, [&](const BoxPin& old) { return isSameRow(row, old); });
            if (before == box.rows.end()) continue;
            row.shown = before->shown;
            row.collapsed = before->collapsed;
            row.sourceBoxId = before->sourceBoxId;
            row.groupName = before->groupName;
        }
        if (activeWidget && box.rowOfWidget(activeWidget)) activeWidget = nullptr;
        box.rows = std::move(rows);
    }
    box.createRowWidgets();
    box.updateLayout(GuiBox::Height::followRows);
    box.forgetPicture();
}
