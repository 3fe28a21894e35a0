#include "nodeEditor/menus/insertNode.h"

#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/pluginPrefs.h"
#include "materials/osl/osl.h"
#include "materials/osl/scriptFolder.h"
#include "materials/toHost/matConverter.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>

namespace {

void setImage(BaseList2D& node, const Filename& file) {
    const String path = getNameToStore(node.GetDocument(), file);
    if (node.GetType() == shaderType::bitmapShader)
        node.SetParameter(bitmapShaderParam::file, Filename(path));
    else
        node.SetParameter(nodes::imageTexture::fileText, path);
    node.Message(nodeMessage::changed);
}

// A node that is called after its file is called after the new one then.
void replaceImage(BaseList2D& node, const Filename& file) {
    const Filename former = node.GetType() == shaderType::bitmapShader
                                ? getPrmFilename(&node, bitmapShaderParam::file, {})
                                : Filename(getPrmString(&node, nodes::imageTexture::fileText));
    recordChange(&node);
    if (node.GetName() == former.GetFileString()) node.SetName(file.GetFileString());
    setImage(node, file);
}

void chooseImage(BaseList2D& node) {
    Filename file;
    if (FileSelect(FILESELECTTYPE::IMAGES, FILESELECT::LOAD, "Load Image", file)) setImage(node, file);
}

// To begin with, where no script was chosen.
constexpr const char* kFirstScript = "shader Add(\n    color a = 0,\n    color b = 0,\n    output color c = 0)\n"
                                     "{    \nc = a + b;\n}";

// What the entry says beyond the type of the node.
void applyEntry(BaseList2D& node, const NodeCatalogEntry& entry) {
    const nodes::Node* table = nodes::findForBox(entry.pluginId);
    const nodes::Row* selector = table ? nodes::findSelector(*table) : nullptr;
    const Bool isVariant = entry.parentIndex > 0 || entry.pluginId == pluginId::AOVNode;
    if (isVariant) node.SetName(entry.name); // as the menus say it
    if (isVariant && selector) node.SetParameter(selector->value, entry.subType);
    if (entry.pluginId == pluginId::OslTexture) {
        if (entry.scriptPath.IsEmpty() || !loadOslScript(&node, Filename(oslScripts->folder) + entry.scriptPath))
            setOslScript(node, kFirstScript);
        learnOslInputs(&node);
    }
    if (entry.pluginId == pluginId::ImageTexture && pluginPrefs->openImageSelection) chooseImage(node);
    node.Message(nodeMessage::changed);
}

void place(NodeGraphArea& canvas, GuiBox& box, const BLPoint& position) {
    box.setPosition(position.x, position.y);
    if (canvas.snapToGridOn) box.snapToGrid(GuiBox::kGrid);
    box.noStoredLayout = false;
    canvas.storeLayout(box);
}

GuiBox* makeBox(NodeGraphArea& canvas, Int32 pluginId, const BLPoint& position) {
    GuiBox* box = canvas.createGuiBox(nullptr, pluginId, position);
    if (!box) return nullptr;
    if (const GuiBox* open = canvas.findBoxById(canvas.currentGroup)) box->group = open->getObject();
    canvas.updateGroups();
    place(canvas, *box, position);
    return box;
}

// Moves the view no further than it must: the box's top left part counts most.
void reveal(NodeGraphArea& canvas, const GuiBox& box) {
    constexpr Float kMargin = 20, kCategories = 20; // pixels
    const Float left = kMargin + canvas.toolStrip.getRoom(), top = kMargin + kCategories;
    const BLPoint from = canvas.view.toScreen({box.x, box.y}),
                  to = canvas.view.toScreen({box.x + box.w, box.y + box.h});
    const auto move = [](Float from, Float to, Float first, Float last) {
        return std::max(first - from, std::min(0.0, last - to));
    };
    if (from.x < left || to.x > canvas.view.size.x)
        canvas.view.offset.x += move(from.x, to.x, left, canvas.view.size.x - kMargin);
    if (from.y < top || to.y > canvas.view.size.y)
        canvas.view.offset.y += move(from.y, to.y, top, canvas.view.size.y - kMargin);
}

// A new node stays where the pointer is, unless that hides its title.
void finish(NodeGraphArea& canvas, GuiBox& box) {
    canvas.storeLayout(box);
    const Float middle = box.y + GuiBox::kTitleHeight / 2;
    const BLPoint from = canvas.view.toScreen({box.x, middle}), to = canvas.view.toScreen({box.x + box.w, middle});
    if (from.x < canvas.toolStrip.getRoom() || to.x > canvas.view.size.x || to.y < 0 || to.y > canvas.view.size.y)
        reveal(canvas, box);
    canvas.selectOnly(&box);
    canvas.Redraw();
    EventAdd();
}

GuiBox* addNode(NodeGraphArea& canvas, const NodeCatalogEntry& entry, const BLPoint& position) {
    GuiBox* box = makeBox(canvas, entry.pluginId, position);
    if (!box) return nullptr;
    applyEntry(*box->getObject(), entry);
    box->title = box->getObject()->GetName();
    canvas.updateRows(*box);
    box->readRowValues();
    box->fitNames(canvas.getFontFace());
    return box;
}

// The first free layer of a composite material; a full one gets another, or gives up its last.
Int32 findFreeLayer(NodeGraphArea& canvas, GuiBox& composite) {
    using namespace nodes::blendMaterial;
    const auto isLayer = [](const BoxPin& row) {
        return row.linkParamId >= firstPart && row.linkParamId <= firstPart + most;
    };
    const auto find = [&] {
        Int32 last = -1;
        for (Int32 i = 0; i < Int32(composite.rows.size()); ++i) {
            const BoxPin& row = composite.rows[std::size_t(i)];
            if (!isLayer(row) || !row.available) continue;
            last = i;
            if (!row.isConnected()) break;
        }
        return last;
    };
    const Int32 layer = find(), layers = getPrmInt(composite.getObject(), count, 0);
    if (layer != -1 && (!composite.rows[std::size_t(layer)].isConnected() || layers >= most)) return layer;
    recordChange(composite.getObject());
    composite.getObject()->SetParameter(count, layers + 1);
    canvas.updateRows(composite);
    return find();
}

// Copied textures bring the places of the first ones. They come along with the box that they feed. Those from a closed
// group would lie on what stands before it.
void placeCopies(NodeGraphArea& canvas, GuiBox& fed, GuiBox& original) {
    canvas.syncBoxesWithHost(); // gives them boxes
    const std::vector<GuiBox*> tree = canvas.withUpstream({&fed});
    for (GuiBox* copy : tree)
        if (copy != &fed) copy->setPosition(copy->x + fed.x - original.x, copy->y + fed.y - original.y);
    const std::vector<GuiBox*> originals = canvas.withUpstream({&original});
    if (!std::ranges::all_of(originals, &GuiBox::visible)) canvas.autoArrange(&fed);
    canvas.makeRoom(tree, true);
}

} // namespace

GuiBox* insertNode(NodeGraphArea& canvas, const NodeCatalogEntry& entry, const BLPoint& position) {
    const UndoStep step(canvas.getOpenDocument());
    GuiBox* box = addNode(canvas, entry, position);
    if (!box) return nullptr;
    canvas.makeRoom({box});
    finish(canvas, *box);
    return box;
}

void insertFromMenu(NodeGraphArea& canvas, const NodeCatalogEntry& entry) {
    constexpr Float kDistance = 200, kGap = 60;
    const GuiBox* fed = canvas.firstSelectedBox();
    const std::vector<BaseList2D*> materials = canvas.getMaterials();
    if (!fed || fed->boxKind == GuiBox::commentFrame) fed = canvas.findBox(canvas.getShownNode());
    if (!fed && !materials.empty()) fed = canvas.findBox(materials.front());
    const BLPoint middle = canvas.view.toCanvas({canvas.view.size.x / 2, canvas.view.size.y / 3});
    const Bool isTaken = fed && std::ranges::any_of(fed->rows, [&](const BoxPin& row) { // else it may be fed itself
                             return row.available && row.accepts(entry.category);
                         });
    const BLPoint place = !fed      ? middle
                          : isTaken ? BLPoint(fed->x - kDistance, fed->y)
                                    : BLPoint(fed->x + fed->w + kGap, fed->y);
    if (const GuiBox* box = insertNode(canvas, entry, place)) reveal(canvas, *box);
}

void insertFoundNode(NodeGraphArea& canvas, const NodeCatalogEntry& entry) {
    const UndoStep step(canvas.getOpenDocument());
    const InsertPopup marker = canvas.insertPopup;
    canvas.closeInsertPopup();
    GuiBox* box = addNode(canvas, entry, {marker.rect.x, marker.rect.y});
    if (!box) return;
    if (const GuiBox* source = canvas.findBoxById(marker.fromBoxId))
        canvas.connectPinTo(*box, box->findRowFor(*source), marker.fromBoxId, marker.fromPin);
    const Bool isFree = marker.fromBoxId == -1 && marker.toBoxId == -1;
    if (GuiBox* target = canvas.findBoxById(marker.toBoxId)) {
        canvas.connectPinTo(*target, marker.toPin, box->boxId, 0);
        place(canvas, *box, {marker.rect.x - box->w, marker.rect.y}); // its output comes to the end of the wire
    }
    if (!isFree || !canvas.dropBoxOnTarget(*box, marker.rect.x, marker.rect.y)) canvas.makeRoom({box});
    finish(canvas, *box);
}

void insertDraggedNode(NodeGraphArea& canvas, const NodeCatalogEntry& entry) {
    const UndoStep step(canvas.getOpenDocument());
    const BLPoint place = canvas.view.toCanvas(canvas.pointerPos);
    GuiBox* box = addNode(canvas, entry, place);
    if (!box) return;
    if (!canvas.dropBoxOnTarget(*box, place.x, place.y)) canvas.makeRoom({box});
    finish(canvas, *box);
}

void insertImages(NodeGraphArea& canvas, const std::vector<Filename>& files, const BLPoint& place) {
    constexpr BLPoint kBeside{12, 24};
    const UndoStep step(canvas.getOpenDocument());
    GuiBox* target = files.size() == 1 ? canvas.boxAtPoint(place.x, place.y) : nullptr;
    const Bool hasImage =
        target && (target->hostPluginId == pluginId::ImageTexture || target->hostPluginId == shaderType::bitmapShader);
    if (hasImage && target->getObject()) {
        replaceImage(*target->getObject(), files[0]);
        target->title = target->getObject()->GetName();
        return finish(canvas, *target);
    }
    BLPoint next = place;
    std::vector<GuiBox*> loose; // these overlap
    for (const Filename& file : files) {
        GuiBox* box = makeBox(canvas, pluginId::ImageTexture, next);
        if (!box) return;
        setImage(*box->getObject(), file);
        box->getObject()->SetName(file.GetFileString());
        box->title = box->getObject()->GetName();
        if (!canvas.dropBoxOnTarget(*box, next.x, next.y)) loose.push_back(box);
        finish(canvas, *box);
        next = {next.x + kBeside.x, next.y + kBeside.y};
    }
    canvas.makeRoom(loose);
    for (GuiBox* box : loose) finish(canvas, *box);
}

void insertWiredNode(NodeGraphArea& canvas, Int32 pluginId) {
    constexpr Float kDistance = 200;
    const UndoStep step(canvas.getOpenDocument());
    const std::vector<GuiBox*> selected = canvas.collectSelectedBoxes();
    GuiBox* box = makeBox(canvas, pluginId, canvas.view.toCanvas(canvas.pointerPos));
    if (!box) return;
    Float left = 1e30, height = 0;
    Int32 count = 0;
    for (GuiBox* target : selected)
        for (Int32 row = 0; row < Int32(target->rows.size()); ++row) {
            if (!canvas.connectPinTo(*target, row, box->boxId, 0)) continue;
            left = std::min(left, target->x);
            height += target->pinPosition(target->rows[std::size_t(row)]).y;
            ++count;
        }
    if (count > 0) place(canvas, *box, {left - kDistance, height / count});
    canvas.makeRoom({box});
    finish(canvas, *box);
}

void insertCompositeTexture(NodeGraphArea& canvas) {
    constexpr Float kGap = 40;
    std::vector<GuiBox*> selected = canvas.collectSelectedBoxes();
    std::erase_if(selected, [](const GuiBox* box) { return !(box->category & kTextureCategories); });
    if (selected.empty()) return;
    const UndoStep step(canvas.getOpenDocument());
    GuiBox* composite = makeBox(canvas, pluginId::CompositeTexture, {0, 0});
    if (!composite) return;
    composite->getObject()->SetParameter(nodes::compositeTexture::count, Int32(selected.size()));
    canvas.updateRows(*composite);
    BLPoint sum{};
    for (std::size_t i = 0; i < selected.size(); ++i) {
        const BLPoint output = selected[i]->pinPosition(0, true);
        GuiBox* layer = makeBox(canvas, pluginId::CompositeTextureLayer, {output.x + kGap, output.y - 10});
        if (!layer) return;
        for (Int32 row = 0; row < Int32(layer->rows.size()); ++row)
            if (canvas.connectPinTo(*layer, row, selected[i]->boxId, 0)) break;
        canvas.connectPinTo(*composite, Int32(i), layer->boxId, 0);
        canvas.makeRoom({layer});
        canvas.storeLayout(*layer);
        sum = {sum.x + layer->x + layer->w + kGap, sum.y + layer->y};
    }
    place(canvas, *composite, {sum.x / Float(selected.size()), sum.y / Float(selected.size())});
    canvas.makeRoom({composite});
    finish(canvas, *composite);
}

void groupBoxes(NodeGraphArea& canvas, const std::vector<GuiBox*>& list) {
    const UndoStep step(canvas.getOpenDocument());
    if (list.empty()) return;
    const GuiBox& last = **std::ranges::max_element(list, {}, [](const GuiBox* box) { return box->x + box->w; });
    GuiBox* group = makeBox(canvas, pluginId::NodeGraphTexture, {last.x, last.y});
    if (!group) return;
    group->x = last.x + last.w - group->w; // what its members fed stays as far away
    BaseList2D* owner = nullptr;
    for (const GuiBox* box : list)
        if (BaseList2D* found = getShaderOwner(box->getObject())) owner = found;
    insertShader(owner, static_cast<BaseShader*>(group->getObject()));
    canvas.makeGroupFromSelBoxes(*group, list);
    canvas.makeRoom({group});
    canvas.storeLayout(*group);
}

void convertToSubMaterial(NodeGraphArea& canvas, GuiBox& box) {
    constexpr Float kGap = 64;
    const UndoStep step(canvas.getOpenDocument());
    const auto present = std::find_if(canvas.boxes.rbegin(), canvas.boxes.rend(), [](const auto& each) {
        return each->hostPluginId == pluginId::LumoraBlendMaterial;
    });
    GuiBox* composite = present != canvas.boxes.rend()
                            ? present->get()
                            : makeBox(canvas, pluginId::LumoraBlendMaterial, {box.x + 2 * (box.w + kGap), box.y});
    GuiBox* layer = composite ? makeBox(canvas, pluginId::LumoraSubMaterial, {}) : nullptr;
    if (!layer) return;
    MatConverter().matToSubMaterial(box.getMaterial(), static_cast<BaseShader*>(layer->getObject()));
    layer->getObject()->SetName(box.title);
    layer->title = box.title;
    canvas.updateRows(*layer);
    const Int32 row = findFreeLayer(canvas, *composite);
    Float y = composite->y; // below the other layers
    for (const BoxPin& other : composite->rows)
        if (const GuiBox* source = canvas.findBoxById(other.sourceBoxId)) y = std::max(y, source->y + source->h + 40);
    place(canvas, *layer, {composite->x - layer->w - kGap, y});
    canvas.connectPinTo(*composite, row, layer->boxId, 0);
    placeCopies(canvas, *layer, box);
    reveal(canvas, *composite);
    finish(canvas, *layer);
}
