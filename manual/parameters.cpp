#include "manual/parameters.h"

#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/tags.h"
#include "core/nodes/parameter.h"
#include "core/nodes/variant.h"
#include "core/numberText.h"
#include "core/options.h"
#include "core/pluginPrefs.h"
#include "platform/host/testing.h"
#include "plugins/nodeParameters.h"
#include "settings/tables/tables.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>
#include <stdexcept>

namespace manual {

std::string escape(std::string_view text) {
    std::string result;
    for (const char c : text)
        result += c == '<' ? "&lt;" : c == '&' ? "&amp;" : c == '"' ? "&quot;" : std::string(1, c);
    return result;
}

namespace {

using Lumora::Pin;

// ---- Numbers and their units

const struct {
    std::string_view unit;
    std::initializer_list<Pin> pins;
} kUnits[] = {
    {"°",
     {Pin::glareAngle, Pin::horizontalFieldOfView, Pin::verticalFieldOfView, Pin::fisheyeAngle, Pin::apertureRotation,
      Pin::diopterRotation, Pin::groundStartAngle, Pin::groundBlendAngle, Pin::latitude, Pin::longitude,
      Pin::blackoutLatitude, Pin::outerAngle, Pin::angles, Pin::falloffAngle}},
    {" K", {Pin::temperature}},
    {" cm", {Pin::aperture}},
    {" m", {Pin::aoDistance, Pin::eyeDistance, Pin::stepLength, Pin::shadowStepLength, Pin::zDepthMax}},
    {" µm", {Pin::filmWidth}},
    {" s", {Pin::maxTonemapInterval, Pin::maxDenoiserInterval}},
    {" pixels", {Pin::paddingSize}},
};
std::string_view unitOf(Pin pin) {
    for (const auto& [unit, pins] : kUnits)
        if (std::ranges::find(pins, pin) != pins.end()) return unit;
    return {};
}
constexpr std::string_view kSceneUnit = " cm";

std::string number(Float value) {
    if (std::abs(value) >= 1e9) return "";
    std::string text = String::FloatToString(value, std::abs(value) < 0.01 ? 6 : 3).ToUtf8();
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text;
}
std::string numbers(const Vector& value) {
    return number(value.x) + ", " + number(value.y) + ", " + number(value.z);
}
std::string withUnit(const std::string& text, std::string_view unit) {
    return text.empty() ? text : text + std::string(unit);
}
std::string span(const std::string& low, const std::string& high, std::string_view unit) {
    if (low.empty() && high.empty()) return "";
    if (high.empty()) return "from " + withUnit(low, unit);
    return (low.empty() ? "up to " : low + " to ") + withUnit(high, unit);
}
void addTo(std::string& list, std::string_view text, std::string_view between = ", ") {
    if (!list.empty()) list += between;
    list += text;
}

// A list of choices: "A, B, Light 1 to 8".
class ChoiceList {
public:
    void add(const std::string& name) {
        const std::size_t digits = name.find_last_not_of("0123456789") + 1;
        const std::string stem = name.substr(0, digits);
        if (!known.insert(name).second) return;
        const Bool goesOn = !stem.empty() && digits < name.size() && stem == lastStem;
        lastStem = stem;
        if (goesOn) {
            last = name.substr(digits);
            return;
        }
        flush();
        addTo(text, escape(name));
    }
    std::string take() {
        flush();
        return std::move(text);
    }

private:
    void flush() {
        if (!last.empty()) text += " to " + std::exchange(last, {});
    }
    std::string text, lastStem, last;
    std::set<std::string> known;
};

// ---- What fits into a link

std::string linkTo(std::string_view file, std::string_view text) {
    return "<a href=\"" + std::string(file) + "\">" + escape(text) + "</a>";
}

std::string pagesOf(UInt32 categories) {
    std::set<Int32> known;
    std::string list;
    for (const Section& section : sections())
        for (const Page& page : section.pages) {
            const nodes::Node* table = page.type && !page.parameter ? nodes::findForBox(page.type) : nullptr;
            const UInt32 own = table ? nodes::boxCategory(*table) : 0;
            const Bool fits = own & categories && !(own & ~categories); // a reference to a shader is of every category
            if (fits && known.insert(page.type).second) addTo(list, linkTo(page.file, page.title));
        }
    return list;
}

std::string acceptedBy(const nodes::Row& row) {
    const UInt32 categories = nodes::acceptedCategories(row);
    if (categories == kTextureCategories) return linkTo("index.html#images", "a texture");
    if (categories == NODECAT_MATERIAL) return linkTo("index.html#materials", "a material");
    return categories == kAnyCategory ? "any node" : pagesOf(categories);
}

// Of elements that no table describes.
std::string acceptedBy(const BaseContainer& settings) {
    constexpr Int32 kEffector = 1018560;
    const BaseContainer* types = settings.GetContainerInstance(descKey::accept);
    const auto accepts = [&](Int32 type) { return types && types->Has(type); };
    if (accepts(baseType::shader)) return linkTo("index.html#images", "a texture");
    if (accepts(baseType::material)) return linkTo("index.html#materials", "a material");
    if (accepts(tagType::vertexMap)) return "a vertex map";
    return accepts(kEffector) ? "effectors" : "an object";
}

// ---- Classes

constexpr const nodes::Node* kTagTables[] = {
    &nodes::tags::camera,   &nodes::tags::cameraImager, &nodes::tags::cameraPostProcessing,
    &nodes::tags::light,    &nodes::tags::pointLight,   &nodes::tags::spotLight,
    &nodes::tags::daylight, &nodes::tags::environment,  &nodes::tags::object,
};

std::vector<const nodes::Node*> tablesOf(const Page& page) {
    std::vector<const nodes::Node*> tables;
    for (const nodes::Node* table : kTagTables)
        if (table->host == page.type) tables.push_back(table);
    const nodes::Node* own = tables.empty() ? nodes::findForBox(page.type) : nullptr;
    if (own) tables.push_back(own);
    return tables;
}

// Walks through the description of a node, with all that the attribute view hides until it is needed.
class Reader {
public:
    // `whole`: also what does not fit the object that bears a tag.
    Reader(BaseList2D& node, const std::vector<const nodes::Node*>& tables, Bool whole)
        : view({&node}), description(Description::Alloc()) {
        for (const nodes::Node* table : tables) {
            const Int32 kind = getVariant(*table, &node).value;
            for (const nodes::Row& row : table->rows)
                if (row.when.described.has(kind)) rows.push_back(&row);
        }
        if (whole && node.IsInstanceOf(baseType::tag))
            for (const nodes::Node* table : tables) addElements(*table, &node, description.get(), nullptr);
        describeNode(&node, *description);
        addMembers(0, {});
    }

    std::vector<Parameter> parameters;

private:
    using Groups = std::vector<std::string>;

    static std::string nameOf(const DescriptionElement& element) {
        const BaseContainer& settings = element.settings;
        return settings.GetString(descKey::shortName, settings.GetString(descKey::name)).ToUtf8();
    }
    static Bool isGroup(const DescriptionElement& element) { return element.id[0].dtype == dataType::typeGroup; }

    const nodes::Row* findRow(const auto& fits) const {
        const auto found = std::ranges::find_if(rows, [&](const nodes::Row* row) { return fits(*row); });
        return found == rows.end() ? nullptr : *found;
    }
    const nodes::Row* findSwitched(Int32 id, Int32 nodes::Row::*column) const {
        return findRow([&](const nodes::Row& row) {
            return row.kind == nodes::Kind::group && row.value >= 0 && row.*column == id;
        });
    }
    // An empty link may show as the button that fills it.
    const nodes::Row* findRow(Int32 id) const {
        return findRow([&](const nodes::Row& row) {
            const auto fills = [&](const nodes::Add& add) { return add.button == id; };
            return row.kind != nodes::Kind::group && row.kind != nodes::Kind::button &&
                   (row.value == id || row.link == id || std::ranges::any_of(row.add, fills));
        });
    }

    // A heading holds until the next: what stands outside of inner groups comes first.
    void addMembers(Int32 group, const Groups& groups) {
        addEntries(group, groups);
        addGroups(group, groups);
    }

    void addEntries(Int32 group, const Groups& groups) {
        for (const DescriptionElement* element : description->GetMembers(group)) {
            const Int32 id = element->id.GetId();
            if (isGroup(*element)) {
                if (nameOf(*element).empty()) addEntries(id, groups);
            } else if (!findSwitched(id, &nodes::Row::value)) {
                add(*element, groups);
            }
        }
    }

    void addGroups(Int32 group, const Groups& groups) {
        for (const DescriptionElement* element : description->GetMembers(group)) {
            if (!isGroup(*element)) continue;
            const Int32 id = element->id.GetId();
            Groups inner = groups;
            if (nameOf(*element).empty()) {
                addGroups(id, inner);
                continue;
            }
            inner.push_back(nameOf(*element));
            if (const nodes::Row* row = findSwitched(id, &nodes::Row::element))
                parameters.push_back(
                    {inner, "Enabled", {}, view.read({row->value, dataType::typeBool}).GetBool() ? "on" : "off", {}});
            addMembers(id, inner);
        }
    }

    void add(const DescriptionElement& element, const Groups& groups) {
        const nodes::Row* row = findRow(element.id.GetId());
        if (row && !written.insert(row).second) return;
        Parameter made{groups, nameOf(element), element.settings.GetString(buttonSetting::toolTip).ToUtf8(), {}, {}};
        if (!fill(made, element, row) || made.name.empty()) return;
        const Bool isLink = element.id[0].dtype == dataType::typeLink; // which says so itself
        if (row && row->value >= 0 && row->link >= 0 && !isLink) addTo(made.range, acceptedBy(*row), ", or ");
        parameters.push_back(std::move(made));
    }

    static std::string_view unitOf(const DescriptionElement& element, const nodes::Row* row) {
        if (element.settings.GetInt32(descKey::unit) == unit::unitLength) return kSceneUnit;
        if (element.settings.GetInt32(descKey::unit) == unit::unitAngle) return "°";
        if (!row || (row->pin.form != nodes::Input::Form::pin && row->pin.form != nodes::Input::Form::inner)) return {};
        return row->conversion == nodes::Conversion::length ? kSceneUnit : manual::unitOf(Pin(row->pin.id));
    }

    // False: it is no parameter.
    Bool fill(Parameter& made, const DescriptionElement& element, const nodes::Row* row) {
        const BaseContainer& settings = element.settings;
        const Int32 type = element.id[0].dtype;
        const GeData value = view.read(element.id);
        switch (type) {
        case dataType::typeBool:
            made.initial = value.GetBool() ? "on" : "off";
            return true;
        case dataType::typeInt32:
        case dataType::typeFloat:
            fillNumber(made, settings, value, unitOf(element, row));
            return true;
        case dataType::typeColor:
        case dataType::typeVector:
            made.initial = withUnit(numbers(value.GetVector()), unitOf(element, row));
            return true;
        case dataType::typeString:
            made.initial = escape(value.GetString().ToUtf8());
            return true;
        case dataType::typeFilename:
            made.range = "a file";
            return true;
        case dataType::typeLink:
        case dataType::typeInExclude:
            made.range = row ? acceptedBy(*row) : acceptedBy(settings);
            return true;
        case dataType::typeButton:
            if (!row || row->link < 0) {
                if (made.help.empty()) throw std::runtime_error("no help for the button " + made.name);
                return buttons.insert(element.id.GetId()).second;
            }
            made.name = std::string(row->hostLabel.empty() ? row->label : row->hostLabel);
            made.help = std::string(row->help);
            if (row->value < 0) made.range = acceptedBy(*row);
            return true;
        case dataType::CUSTOMDATATYPE_BITMAPBUTTON:
        case dataType::typeSeparator:
        case dataType::typeStaticText:
            return false;
        default:
            return true;
        }
    }

    static void fillNumber(Parameter& made, const BaseContainer& settings, const GeData& value, std::string_view unit) {
        if (const BaseContainer* choices = settings.GetContainerInstance(descKey::choices)) {
            ChoiceList list;
            for (Int32 i = 0; i < choices->GetCount(); ++i) {
                const std::string name = choices->GetIndexData(i)->GetString().ToUtf8();
                list.add(name);
                if (choices->GetIndexId(i) == value.GetInt32()) made.initial = escape(name);
            }
            made.range = list.take();
            return;
        }
        const Bool isAngle = settings.GetInt32(descKey::unit) == unit::unitAngle; // kept in radians
        const auto shown = [&](Float stored) { return number(isAngle ? stored * 180 / std::numbers::pi : stored); };
        const auto limit = [&](Int32 key) { return settings.Has(key) ? shown(settings.GetFloat(key)) : std::string(); };
        made.initial = withUnit(shown(value.GetFloat()), unit);
        made.range = span(limit(descKey::minimum), limit(descKey::maximum), unit);
    }

    AttributeView view;
    AutoFree<Description> description;
    std::vector<const nodes::Row*> rows; // that the node has as it is
    std::set<const nodes::Row*> written;
    std::set<Int32> buttons; // the written ones
};

std::vector<Parameter> read(const Page& page, const std::vector<const nodes::Node*>& tables, Int32 parameter,
                            Int32 value) {
    const AutoFree<BaseObject> light(BaseObject::Alloc(objectType::light));
    const AutoFree<BaseList2D> single(page.lamp < 0 ? BaseList2D::Alloc(page.type) : nullptr);
    light->SetParameter(lightParam::type, page.lamp);
    BaseList2D* node = single ? single.get() : light->MakeTag(page.type);
    if (!node) throw std::runtime_error("no class for " + std::string(page.file));
    if (parameter) node->SetParameter(parameter, value);
    return Reader(*node, tables, page.lamp < 0).parameters;
}

// Headings around all of them say nothing.
std::vector<Parameter> withoutOuterGroups(std::vector<Parameter> parameters) {
    const auto isAround = [&](const Parameter& parameter) {
        return !parameter.groups.empty() && parameter.groups.front() == parameters.front().groups.front();
    };
    while (!parameters.empty() && !parameters.front().groups.empty() && std::ranges::all_of(parameters, isAround))
        for (Parameter& parameter : parameters) parameter.groups.erase(parameter.groups.begin());
    return parameters;
}

// Of a class whose table leaves them to the attribute view, such as the types of passes.
std::vector<ClassParameters::Kind> readKinds(const Page& page, Int32 selector) {
    const AutoFree<BaseList2D> node(BaseList2D::Alloc(page.type));
    const AutoFree<Description> description(Description::Alloc());
    describeNode(node.get(), *description);
    const BaseContainer* settings = description->GetParameterI(DescID(selector));
    const BaseContainer* choices = settings ? settings->GetContainerInstance(descKey::choices) : nullptr;
    std::vector<ClassParameters::Kind> kinds;
    for (Int32 i = 0; choices && i < choices->GetCount(); ++i)
        kinds.push_back({choices->GetIndexData(i)->GetString().ToUtf8(), choices->GetIndexId(i), {}});
    return kinds;
}

} // namespace

ClassParameters parametersOf(const Page& page) {
    const std::vector<const nodes::Node*> tables = tablesOf(page);
    const nodes::Row* selector = tables.empty() || page.parameter ? nullptr : nodes::findSelector(*tables.front());
    ClassParameters all;
    if (selector && selector->choices.empty()) all.kinds = readKinds(page, selector->value);
    if (selector)
        for (const table::Choice& choice : selector->choices)
            all.kinds.push_back({std::string(choice.text), choice.id, {}});
    if (all.kinds.empty()) return {withoutOuterGroups(read(page, tables, page.parameter, page.value)), {}};
    for (ClassParameters::Kind& kind : all.kinds) kind.parameters = read(page, tables, selector->value, kind.value);
    // Each kind shows itself as the choice at first.
    const auto isSame = [&](const Parameter& a, Parameter b) {
        if (a.name == selector->label) b.initial = a.initial;
        return a == b;
    };
    const auto isShared = [&](const Parameter& parameter) {
        return std::ranges::all_of(all.kinds, [&](const ClassParameters::Kind& kind) {
            return std::ranges::any_of(kind.parameters,
                                       [&](const Parameter& other) { return isSame(parameter, other); });
        });
    };
    std::ranges::copy_if(all.kinds.front().parameters, std::back_inserter(all.common), isShared);
    const AutoFree<BaseList2D> fresh(BaseList2D::Alloc(page.type));
    const Int32 usual = getPrmInt(fresh.get(), selector->value, 0);
    const auto first = std::ranges::find(all.kinds, usual, &ClassParameters::Kind::value);
    for (Parameter& parameter : all.common)
        if (parameter.name == selector->label && first != all.kinds.end()) parameter.initial = escape(first->name);
    for (ClassParameters::Kind& kind : all.kinds) {
        std::erase_if(kind.parameters, [&](const Parameter& parameter) {
            return std::ranges::any_of(all.common, [&](const Parameter& common) { return isSame(common, parameter); });
        });
        kind.parameters = withoutOuterGroups(std::move(kind.parameters));
    }
    all.common = withoutOuterGroups(std::move(all.common));
    return all;
}

// ---- Settings

namespace {

std::string textOf(const setting::Look& look, const setting::Field& field, std::string_view unit) {
    BaseContainer stored;
    setting::store(stored, 1, field, setting::Stored::asField);
    if (std::holds_alternative<Vector*>(field)) return numbers(stored.GetVector(1));
    if (std::holds_alternative<String*>(field)) return stored.GetString(1).ToUtf8();
    if (std::holds_alternative<Filename*>(field)) return stored.GetFilename(1).GetString().ToUtf8();
    if (std::holds_alternative<UInt32*>(field)) return ""; // ten switches, all off
    if (!look.choices.empty()) {                           // what the list does not know looks like its first entry
        const auto found = std::ranges::find(look.choices, stored.GetInt32(1), &table::Choice::id);
        return std::string((found == look.choices.end() ? look.choices.front() : *found).text);
    }
    if (!look.range) return stored.GetBool(1) ? "on" : "off";
    return withUnit(number(stored.GetFloat(1)), unit);
}

template <class Record>
Parameter describe(const setting::Row<Record>& row, Record& record, const std::vector<std::string>& groups) {
    const std::string_view unit = unitOf(row.pin);
    Parameter made{groups,
                   std::string(row.look.label),
                   std::string(row.look.help),
                   escape(textOf(row.look, row.field(record), unit)),
                   {}};
    ChoiceList list;
    for (const table::Choice& choice : row.look.choices) list.add(std::string(choice.text));
    made.range = list.take();
    const table::Range& range = row.look.range;
    if (range.min < range.max) made.range = span(number(range.min), number(range.max), unit);
    return made;
}

template <class Record>
void addPage(std::vector<Parameter>& all, const Page& page, const setting::Page& each, setting::Rows<Record> rows,
             Record& record) {
    std::vector<std::string> groups;
    if (each.title != page.title) groups.emplace_back(each.title);
    const std::size_t outside = groups.size();
    std::vector<std::size_t> around; // for each open group, the headings outside of it
    std::vector<Parameter> own;
    for (const auto& item : setting::itemsOf(each, rows)) {
        if (item.kind == setting::PageWord::Kind::open) {
            around.push_back(groups.size());
            if (!item.text.empty()) groups.emplace_back(item.text);
        } else if (item.kind == setting::PageWord::Kind::close) {
            groups.resize(around.back());
            around.pop_back();
        }
        if (item.row) own.push_back(describe(*item.row, record, groups));
    }
    // A heading holds until the next: what stands outside of groups comes first.
    std::ranges::stable_partition(own, [&](const Parameter& parameter) { return parameter.groups.size() == outside; });
    std::ranges::move(own, std::back_inserter(all));
}

} // namespace

std::vector<Parameter> settingsOf(const Page& page) {
    const AutoFree<BaseDocument> document(BaseDocument::Alloc());
    Settings settings;
    settings.setDoc(document.get(), false);
    settings.reset();
    PluginPrefs prefs;
    prefs.defaultEnvColor = settings.envClr; // the window shows that of the scene
    std::vector<Parameter> all;
    for (const Int32 id : page.settings) {
        for (const setting::Page& each : setting::pages())
            if (each.id == id) addPage(all, page, each, setting::findSection(String(each.section))->rows, settings);
        for (const setting::Page& each : optionPages())
            if (each.id == id) addPage(all, page, each, optionRows(), prefs);
    }
    if (page.options)
        for (const setting::Page& each : optionPages()) addPage(all, page, each, optionRows(), prefs);
    return all;
}

} // namespace manual
