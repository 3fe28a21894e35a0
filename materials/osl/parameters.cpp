// Scripts in the description of their node: the inputs as parameters, and the lists of scripts to begin with.
#include "catalogues/pluginIds.h"
#include "core/liveRender.h"
#include "core/nodes/dynamicGui.h"
#include "materials/osl/osl.h"
#include "materials/osl/scriptFolder.h"

#include <algorithm>

namespace {

// One row for each kind of input that can become a parameter: `kind` is the text that the input's
// container holds under `kindTag`, the rest says which data type and control stand for it. `fill`
// goes by the two flags before it looks at the kind itself, and `isLink` ends its work early.
struct Element {
    const char* kind;
    Int32 dataType, gui;
    Bool isLink = false, isNumber = false; // numbers have ranges
};
// Rows are found by their text, so their order is free, but the text must match the input's tag
// exactly. Enum shares the data type of Int and yet is no number: it gets choices in place of a
// range.
constexpr Element kElements[] = {
    {"ShaderLink", dataType::typeLink, customGui::shaderLink, true},
    {"Projection", dataType::typeLink, customGui::shaderLink, true},
    {"Geometry", dataType::typeLink, customGui::guiLinkBox, true},
    {"Float", dataType::typeFloat, pluginId::LumoraFloatSlider, false, true},
    {"Float3", dataType::typeVector, customGui::vector},
    {"Int", dataType::typeInt32, customGui::intSlider, false, true},
    {"Bool", dataType::typeBool, customGui::checkBox},
    {"Enum", dataType::typeInt32, customGui::cycle},
    {"String", dataType::typeString, customGui::text},
    {"File", dataType::typeFilename, customGui::filename},
};

void setPlainUnit(BaseContainer& settings) {
    settings.SetInt32(descKey::unit, unit::unitPlain);
    settings.SetInt32(descKey::animate, 1);
    settings.SetBool(descKey::floatSwitch, false);
}

// Adds what depends on the kind to settings that already have name, control and tooltip.
void fill(BaseContainer& settings, const Element& element, const BaseContainer& input) {
    const auto copy = [&](std::initializer_list<Int32> keys) {
        for (const Int32 key : keys) settings.SetData(key, input.GetData(key));
    };
    const String kind = element.kind;
    // A link has no default and no range, so nothing below applies to it.
    if (element.isLink) {
        settings.SetBool(descKey::linkSwitch, true);
        return;
    }
    settings.SetBool(descKey::scaleHorizontally, element.gui != customGui::cycle);
    if (element.isNumber)
        copy({descKey::defaultValue, descKey::minimum, descKey::maximum, descKey::sliderMinimum, descKey::sliderMaximum,
              descKey::step});
    // A Float keeps its slider and takes a link as well. Int matches no branch below, as its range
    // and default are already copied.
    if (kind == String("Float")) {
        setPlainUnit(settings);
        settings.SetBool(descKey::linkSwitch, true);
    } else if (kind == String("Float3")) {
        setPlainUnit(settings);
        // Float3 is not marked as a number, so its limits are copied here, without slider limits
        // or step.
        copy({descKey::defaultValue, descKey::minimum, descKey::maximum});
    } else if (kind == String("Bool")) {
        // The default goes in as a float: true becomes 1.0, false 0.0.
        settings.SetFloat(descKey::defaultValue, input.GetBool(descKey::defaultValue));
    } else if (element.gui == customGui::cycle) {
        settings.SetBool(descKey::fitHorizontally, true);
        // For an Enum, the input's container holds the choices under `shortName`.
        settings.SetContainer(descKey::choices, input.GetContainer(descKey::shortName));
    } else if (!element.isNumber) {
        // String and File end up here.
        copy({descKey::defaultValue});
    }
}

void addList(Int32 group, Int32 id, Description* description, const DescID* singleId, const char* name,
             const BaseContainer& choices) {
    const DescID element(id, dataType::typeInt32);
    // With a `singleId` only the element asked for is built; null means the whole description.
    if (singleId && !element.IsPartOf(*singleId)) return;
    BaseContainer settings = GetCustomDataTypeDefault(dataType::typeInt32);
    settings.SetString(descKey::name, name);
    settings.SetInt32(descKey::customGui, customGui::cycle);
    settings.SetBool(descKey::scaleHorizontally, true);
    settings.SetBool(descKey::fitHorizontally, true);
    settings.SetContainer(descKey::choices, choices);
    description->SetParameter(element, settings, group);
}

} // namespace

void addOslParams(Int32 group, Description* description, const DescID* singleId, const BaseContainer& input, Int32 id) {
    const String kind = input.GetString(descKey::kindTag);
    const auto element =
        std::ranges::find_if(kElements, [&](const Element& each) { return kind == String(each.kind); });
    // An input of a kind that has no row gets no parameter.
    if (element == std::end(kElements)) return;
    const Bool hasColor = kind == String("ShaderLink") && input.Has(oslInput::ownValue);
    // This comes before the check of `singleId` below, which tests the texture's id alone: a
    // request for just the colour would return there. The colour's id is the texture's plus 200,
    // so texture 2003 has its colour at 2203. The colour takes the input's name, and the link is
    // then called "Texture".
    if (hasColor)
        DynamicGui(description, singleId).addColor(id + oslSlot::toColor, group, input.GetString(descKey::name));
    const DescID place(id, element->dataType);
    if (singleId && !place.IsPartOf(*singleId)) return;
    BaseContainer settings = GetCustomDataTypeDefault(element->dataType);
    settings.SetString(descKey::name, hasColor ? String("Texture") : input.GetString(descKey::name));
    settings.SetInt32(descKey::customGui, element->gui);
    settings.SetString(buttonSetting::toolTip, input.GetString(buttonSetting::toolTip));
    fill(settings, *element, input);
    description->SetParameter(place, settings, group);
}

void addScriptCategoryParam(Int32 group, Int32 id, Description* description, const DescID* singleId) {
    BaseContainer choices;
    // With no live controller the list still appears, but empty. A choice's value is its index in
    // `categories`.
    if (liveController)
        for (std::size_t i = 0; i < oslScripts->categories.size(); ++i)
            choices.SetString(Int32(i), oslScripts->categories[i]);
    addList(group, id, description, singleId, "Script category", choices);
}

// `category` is also a result: an empty one comes back as "/".
void addScriptPresetsParam(Int32 group, Int32 id, String& category, Description* description, const DescID* singleId) {
    if (category.IsEmpty()) category = "/"; // the scripts in no folder, and all when each has one
    const Bool all = category == "/" && std::ranges::all_of(oslScripts->files, [](const String& script) {
                         return script.FindLast("/") >= 0;
                     });
    BaseContainer choices;
    if (liveController)
        for (std::size_t i = 0; i < oslScripts->files.size(); ++i) {
            const String& script = oslScripts->files[i];
            const Int32 slash = script.FindLast("/");
            // The folder is all that precedes the last slash, so "a/b/c.osl" belongs to "a/b" and
            // not to "a". A script with no slash has -1 here, belongs to "/", and `SubStr(0)`
            // below keeps its whole name. When all are listed, the path stays in the label to tell
            // the folders apart. The value is the index in the full `files`, so a filtered list
            // can have gaps in its values.
            if (all || category == (slash < 0 ? String("/") : script.Left(slash)))
                choices.SetString(Int32(i), all ? script : script.SubStr(slash + 1));
        }
    addList(group, id, description, singleId, "Script presets", choices);
}
