#include "plugins/nodeParameters.h"

#include "catalogues/choices.h"
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/messages.h"
#include "core/nodes/container.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/nodes/variant.h"
#include "gui/helpPage.h"
#include "gui/popupMenu.h"
#include "plugins/pictureButtons.h"

#include <algorithm>
#include <cctype>
#include <cfloat>
#include <cmath>
#include <vector>

using namespace nodes;

namespace {

Val::Type typeOf(const Row& row) {
    return (row.init ? row.init : fallback(row)).type;
}

Int32 idOf(const Row& row) {
    if (row.value >= 0) return row.value;
    if (row.link >= 0) return row.link;
    return row.element >= 0 ? row.element : row.add.begin()->button;
}

Bool isButton(const Row& row, Int32 id) {
    return std::ranges::any_of(row.add, [&](const Add& add) { return add.button == id; });
}

Bool isPair(const Row& row) {
    return row.value >= 0 && row.link >= 0;
}

Bool isShown(const Node& table, Int32 kind, const Row& row);

// A group may have one row for each of several kinds. One without any belongs to every kind.
Bool hasGroup(const Node& table, Int32 kind, Int32 group) {
    Bool described = false;
    for (const Row& row : table.rows) {
        if (row.kind != Kind::group || row.element != group) continue;
        if (isShown(table, kind, row)) return true;
        described = true;
    }
    return !described;
}

Bool isShown(const Node& table, Int32 kind, const Row& row) {
    return row.when.described.has(kind) && (row.group == 0 || hasGroup(table, kind, row.group));
}

// The rows that the node shows, in the order of its elements: rows named in the table's order list change places among
// themselves.
std::vector<const Row*> shownRows(const Node& table, Int32 kind) {
    std::vector<const Row*> rows;
    for (const Row& row : table.rows)
        if (isShown(table, kind, row)) rows.push_back(&row);
    const auto place = [&](const Row* row) { return std::ranges::find(table.order, idOf(*row)) - table.order.begin(); };
    std::vector<const Row*> ordered;
    std::ranges::copy_if(rows, std::back_inserter(ordered),
                         [&](const Row* row) { return place(row) < std::ssize(table.order); });
    std::ranges::stable_sort(ordered, {}, place);
    auto next = ordered.begin();
    for (const Row*& row : rows)
        if (place(row) < std::ssize(table.order)) row = *next++;

    // What comes before its group follows it instead, as the group's switch does.
    std::vector<const Row*> placed, early;
    const auto isGroupOf = [](const Row* group, const Row* row) {
        return group->kind == Kind::group && group->element == row->group;
    };
    const auto add = [&](const auto& self, const Row* row) -> void {
        placed.push_back(row);
        for (const Row* other : early)
            if (isGroupOf(row, other)) self(self, other);
    };
    for (const Row* row : rows) {
        const auto group = std::ranges::find_if(rows, [&](const Row* other) { return isGroupOf(other, row); });
        if (group == rows.end() || std::ranges::find(placed, *group) != placed.end())
            add(add, row);
        else
            early.push_back(row);
    }
    return placed;
}

// A number without a range of its own is free; its slider ends at the power of ten above the default.
Range freeRange(const Row& row) {
    const Float start = std::abs((row.init ? row.init : fallback(row)).number.x);
    return {-FLT_MAX, FLT_MAX, 0.01, 0, start < 1 ? 1 : std::pow(10, std::floor(std::log10(start)) + 1)};
}

class Builder {
public:
    Builder(const Node& table, Int32 kind, const BaseList2D* node, Description* description, const DescID* singleId)
        : table(table), kind(kind), node(node), description(description), singleId(singleId),
          gui(description, singleId) {}

    void add(const Row& row) {
        addElements(row);
        if (row.kind != Kind::group) shortenInGroup(row);
        if (row.kind == Kind::channel) shorten(row.link, "Texture"); // beside the number
        if (!row.help.empty()) addHelp(row);
    }

private:
    const Node& table;
    const Int32 kind;
    const BaseList2D* node;
    Description* description;
    const DescID* singleId;
    DynamicGui gui;
    std::vector<Int32> outerGroups;

    void addElements(const Row& row) {
        addOuterGroup(row.group);
        if (row.kind == Kind::separator) return gui.addSeparator(std::max(row.element, 0), row.group);
        if (row.kind == Kind::group) return addGroup(row);
        if (row.kind == Kind::button) return addButtons(row, row.group);
        if (row.kind == Kind::ramp) return addRamp(row);
        if (row.label.empty() && row.kind != Kind::component) return; // not for the user
        if (row.look & valueOnly) return addValue(row, row.group);
        if (row.link < 0) return addValue(row, getGroup(row));

        const BaseList2D* linked = getPrmLink(node, row.link);
        if (isExclusive(row.group)) return linked ? addLink(row) : addValueSide(row, row.group);

        if (row.element >= 0 && !isButton(row, row.element)) {
            gui.addGroup(row.element, row.group, row.look & namedElement ? String(hostLabel(row)) : String(), 2, true);
            addValueSide(row, row.element);
        } else {
            addValueSide(row, row.group);
        }
        addLink(row);
        if (row.kind == Kind::channel) return; // shows number, colour and texture side by side
        if (row.element >= 0 || isPair(row))
            showValueOrLink(node, description, singleId, row.element >= 0 ? row.element : row.value, row.link);
    }

    static Text hostLabel(const Row& row) { return row.hostLabel.empty() ? row.label : row.hostLabel; }

    // Such a group shows either the value with its button or the link.
    Bool isExclusive(Int32 group) const {
        return group != 0 && std::ranges::any_of(table.rows, [&](const Row& row) {
                   return row.kind == Kind::group && row.element == group && row.columns == kByLink;
               });
    }

    // What stands beside a value goes to the group around it when a link has taken the value's place.
    Int32 getGroup(const Row& row) const {
        for (const Row& other : table.rows)
            if (isPair(other) && other.element == row.group && other.when.described.has(kind))
                return getPrmLink(node, other.link) ? other.group : row.group;
        return row.group;
    }

    // A group that no row describes holds the node's main parameters and bears its name.
    void addOuterGroup(Int32 group) {
        const auto describes = [&](const Row& row) { return row.element == group; };
        if (group == 0 || std::ranges::find(outerGroups, group) != outerGroups.end() ||
            std::ranges::any_of(table.rows, describes))
            return;
        outerGroups.push_back(group);
        gui.addGroup(group, 0, table.catalogueName.empty() ? table.name : table.catalogueName, 1, true);
    }

    // A group with a switch is there while that is on, and holds it; else the switch stands in its place.
    void addGroup(const Row& row) {
        const Bool isOff = row.toggle >= 0 && !getPrmBool(node, row.toggle, false);
        Int32 columns = row.columns;
        if (columns == kByLink) {
            const auto member = std::ranges::find_if(
                table.rows, [&](const Row& other) { return other.group == row.element && other.link >= 0; });
            columns = member != table.rows.end() && getPrmLink(node, member->link) ? 1 : 2;
        }
        if (row.value >= 0 && isOff) gui.addBool(row.value, row.group, row.label, 1);
        gui.addGroup(row.element, row.group, hostLabel(row), columns, row.open);
        if (isOff) hideDescElement(description, singleId, row.element, true);
        if (row.value < 0 || isOff) return;
        gui.addBool(row.value, row.element, row.label, 1);
        const auto isSwitched = [&](const Row& other) {
            return other.toggle == row.value && other.off != Off::ignored && other.when.sent.has(kind);
        };
        // Those of the camera's tag say themselves what they are: the whole imager depends on them.
        const Bool isSwitch = row.label.starts_with("Enable ") || std::ranges::any_of(table.rows, isSwitched);
        shorten(row.value, isSwitch ? "Enabled" : "Shown");
    }

    void addHelp(const Row& row) {
        for (const Int32 id : {row.value, row.link})
            if (id >= 0) setDescHelp(description, id, String(row.help));
    }

    // Elsewhere, as in the list of animated parameters, it has its full name.
    void shorten(Int32 id, const char* name) {
        if (BaseContainer* settings = description->GetParameterI(DescID(id)))
            settings->SetString(descKey::shortName, name);
    }

    // What bears the name of the group around it says there what it is: "Coating" and "Coating roughness" of the
    // "Coating layer" are its "Value" and "Roughness".
    void shortenInGroup(const Row& row) {
        constexpr std::string_view kLayer = " layer";
        const auto isAround = [&](const Row& other) {
            return other.kind == Kind::group && other.element == row.group && other.when.described.has(kind);
        };
        const auto group = std::ranges::find_if(table.rows, isAround);
        if (group == table.rows.end() || hostLabel(*group).empty()) return;
        std::string_view around = hostLabel(*group), own = hostLabel(row);
        if (around != own && around.ends_with(kLayer)) around.remove_suffix(kLayer.size());
        if (own.starts_with(around) && own.substr(around.size()).starts_with(' ')) {
            std::string rest(own.substr(around.size() + 1));
            rest[0] = char(std::toupper(static_cast<unsigned char>(rest[0])));
            for (const Int32 id : {row.value, row.link})
                if (id >= 0) shorten(id, rest.c_str());
            return;
        }
        if (around != own) return;
        const Val::Type type = typeOf(row);
        if (row.value >= 0 && type == Val::Type::real) shorten(row.value, "Value");
        if (row.value >= 0 && type == Val::Type::vector) shorten(row.value, "Color");
        if (row.link >= 0 && row.accepts == Accepts::byKind) shorten(row.link, "Texture");
    }

    void addRamp(const Row& row) {
        const DescID element(row.value, dataType::typeGradient);
        if (singleId && !element.IsPartOf(*singleId)) return;
        BaseContainer settings = GetCustomDataTypeDefault(dataType::typeGradient);
        settings.SetString(descKey::name, hostLabel(row));
        description->SetParameter(element, settings, DescID(row.group));
    }

    void addValueSide(const Row& row, Int32 group) {
        if (row.value >= 0) addValue(row, group);
        addButtons(row, group);
    }

    void addButtons(const Row& row, Int32 group) {
        for (const Add& add : row.add) {
            const Text label = !add.label.empty()             ? add.label
                               : row.kind == Kind::button     ? row.label
                               : row.kind == Kind::transform  ? "Add transform"
                               : row.kind == Kind::projection ? "Add projection"
                                                              : "Tex";
            gui.addButton(add.button, group, label, row.kind == Kind::button ? row.help : Text());
        }
    }

    void addLink(const Row& row) {
        const String label = row.linkLabel.empty() ? hostLabel(row) : row.linkLabel;
        if (row.kind == Kind::material) {
            gui.addLink(row.link, row.group, label, choices::toContainer(kMaterials), false);
        } else if (row.accepts == Accepts::medium) {
            gui.addShaderLinkAccept(row.link, row.group, label, choices::toContainer(kMedia));
        } else if (row.accepts == Accepts::materialLayer) {
            gui.addShaderLinkAccept(row.link, row.group, label, choices::toContainer(kLayers));
        } else {
            gui.addShaderLink(row.link, row.group, label);
        }
    }

    void addValue(const Row& row, Int32 group) {
        const String label = hostLabel(row);
        const Range& range = row.range;
        switch (typeOf(row)) {
        case Val::Type::boolean:
            return gui.addBool(row.value, group, label, 1);
        case Val::Type::integer:
            return addInteger(row, group, label);
        case Val::Type::real:
            return addReal(row, group, label);
        case Val::Type::vector:
            if (range.step != 0) return gui.addFloat3(row.value, group, label, row.unit, range.step);
            return row.kind == Kind::linearPair ? gui.addColorPlain(row.value, group, label)
                                                : gui.addColor(row.value, group, label);
        case Val::Type::text:
            return gui.addString(row.value, group, label);
        case Val::Type::file:
            return gui.addFilename(row.value, group, label);
        case Val::Type::none:
            return;
        }
    }

    void addInteger(const Row& row, Int32 group, const String& label) {
        const Range& range = row.range;
        if (!row.choices.empty()) {
            gui.addCycle(row.value, group, label, choices::toContainer(row.choices), !(row.look & fixedChoice));
        } else if (range) {
            const auto whole = [](Float number) { return Int32(std::clamp<Float>(number, -INT32_MAX, INT32_MAX)); };
            gui.addIntSlider(row.value, group, label, whole(range.min), whole(range.max), whole(range.step),
                             whole(range.hasSpan() ? range.from : range.min),
                             whole(range.hasSpan() ? range.to : range.max));
        } else {
            gui.addInt(row.value, group, label, -INT32_MAX, INT32_MAX, 1);
        }
    }

    void addReal(const Row& row, Int32 group, const String& label) {
        const Range range = row.range ? row.range : freeRange(row);
        const Bool slider = !table.plainNumbers;
        if (slider && !range.hasSpan() && row.unit == unit::unitPlain)
            return gui.addReal(row.value, group, label, range.min, range.max, range.step);
        gui.addRealSlider(row.value, group, label, range.logarithmic, row.unit, range.min, range.max, range.step,
                          range.hasSpan() ? range.from : range.min, range.hasSpan() ? range.to : range.max,
                          slider ? Int32(pluginId::LumoraFloatSlider) : Int32(customGui::number),
                          table.host == pluginId::RenderPassAOV);
    }

    static constexpr Choice kMedia[] = {{pluginId::ScatteringMedium, "Scattering medium"},
                                        {pluginId::AbsorptionMedium, "Absorption medium"},
                                        {pluginId::RandomWalkMedium, "Randomwalk medium"}};
    static constexpr Choice kLayers[] = {{pluginId::MaterialLayer, "Material layer"}};
    static constexpr Choice kMaterials[] = {{baseType::material, "Material"}};
};

void fillWithShader(BaseList2D* node, Int32 link, Int32 type) {
    const UndoStep step(node->GetDocument());
    addShaderToLink(node, link, type);
}

Press pickLayer(BaseList2D* node, Int32 link) {
    const Int32 kind = showAddLayerMenu();
    if (kind < 0) return Press::cancelled;
    const UndoStep step(node->GetDocument());
    BaseList2D* layer = getPrmLinkOfType(node, link, pluginId::MaterialLayer);
    if (!layer) layer = addShaderToLink(node, link, pluginId::MaterialLayer);
    recordChange(layer);
    setPrmInt(layer, materialLayer::kind, kind);
    return Press::done;
}

Press fillLink(const Row& row, const Fill& fill, BaseList2D* node) {
    const Bool empty = !getPrmLink(node, row.link);
    const Bool isPlain = fill.what == Fill::What::byKind || fill.what == Fill::What::number;
    const UndoStep step(isPlain && empty ? node->GetDocument() : nullptr);
    switch (fill.what) {
    case Fill::What::byKind:
        if (!empty) break;
        if (row.kind == Kind::transform) addTransformToLink(node, row.link, true);
        if (row.kind == Kind::projection) addProjectionToLink(node, row.link);
        break;
    case Fill::What::number:
        if (empty) addFloatTextureToLink(node, row.link, fill.number);
        break;
    case Fill::What::shader:
        fillWithShader(node, row.link, fill.type);
        break;
    case Fill::What::shaderMenu:
        if (const Int32 type = showShaderTypeMenu(acceptedCategories(row)); type > 0)
            fillWithShader(node, row.link, type);
        break;
    case Fill::What::layerMenu:
        return pickLayer(node, row.link);
    case Fill::What::removal: {
        const UndoStep step(node->GetDocument());
        replaceShader(node, row.link, nullptr);
        break;
    }
    case Fill::What::outputMenu:
    case Fill::What::special:
        return Press::unknown;
    }
    return Press::done;
}

} // namespace

void setDefaults(const Node& table, BaseList2D* node) {
    BaseContainer* container = node->GetDataInstance();
    for (const Row& row : table.rows) {
        if (row.init) container->SetData(row.value, toData(row.init));
        if (row.link >= 0) container->SetLink(row.link, nullptr);
        if (row.kind == Kind::ramp) container->SetData(row.value, GeData::GetDefault(dataType::typeGradient));
    }
    for (const Start& start : table.starts) container->SetData(start.id, toData(start.value));
}

void getMissingValue(const Node& table, const BaseList2D* node, const DescID& id, GeData& value, Int32& flags) {
    if (node->GetDataInstance()->Has(id.GetId())) return;
    for (const Row& row : table.rows) {
        if (row.value != id.GetId() || row.init || !fallback(row)) continue;
        value = toData(fallback(row));
        flags |= parameterFlag::DESCFLAGS_GET_PARAM_GET;
        return;
    }
}

Bool isComplete(const Node& table, const BaseList2D* node) {
    return std::ranges::none_of(table.rows, [&](const Row& row) {
        return row.kind == Kind::ramp && !node->GetDataInstance()->GetCustomData<Gradient>(row.value);
    });
}

void addElements(const Node& table, const BaseList2D* node, Description* description, const DescID* singleId) {
    if (table.helpButton >= 0) addDescBitmapButton(table.helpButton, description, ButtonPictures::kLarge);
    const Int32 kind = getVariant(table, node).value;
    Builder builder(table, kind, node, description, singleId);
    for (const Row* row : shownRows(table, kind)) builder.add(*row);
}

Press pressButton(const Node& table, BaseList2D* node, Int32 button) {
    const Int32 kind = getVariant(table, node).value;
    for (const Row& row : table.rows)
        for (const Add& add : row.add)
            if (add.button == button && row.link >= 0 && row.when.described.has(kind))
                return fillLink(row, add.fill, node);
    return Press::unknown;
}

void removeLastInput(BaseList2D* node, Int32 countId, Int32 firstLink, Int32 least) {
    const Int32 count = getPrmInt(node, countId, 0);
    if (count <= least) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    replaceShader(node, firstLink + count - 1, nullptr);
    setPrmInt(node, countId, count - 1);
}

Bool isHelpButton(const Node& table, const DescID& id) {
    return table.helpButton >= 0 && id.GetId() == table.helpButton;
}

void getButtonValue(const BaseList2D* node, const DescID& id, GeData& value, Int32& flags) {
    value = BitmapButtonStruct(node, id, 0);
    flags |= parameterFlag::DESCFLAGS_GET_PARAM_GET;
}

void openHelp(const Node& table) {
    switch (table.help) {
    case Help::topic:
        return SpecialEventAdd(privateMessage::helpById, table.host);
    case Help::contents:
        return SpecialEventAdd(privateMessage::helpById);
    case Help::page:
        return askForHelp(String(table.helpPage));
    case Help::special:
        return;
    }
}
