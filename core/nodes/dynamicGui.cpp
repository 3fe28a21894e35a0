#include "core/nodes/dynamicGui.h"

#include "catalogues/pluginIds.h"

using namespace dataType;

template <class Fill>
void DynamicGui::add(Int32 id, Int32 dataType, Int32 group, const Fill& fill, Int32 defaultsOf) {
    const DescID element(id, dataType);
    if (singleId && !element.IsPartOf(*singleId)) return;
    BaseContainer settings = GetCustomDataTypeDefault(defaultsOf ? defaultsOf : dataType);
    fill(settings);
    description->SetParameter(element, settings, group);
}

namespace {

void setGroup(BaseContainer& settings, const String& name, Int32 columns, Bool open) {
    settings.SetString(descKey::name, name);
    settings.SetInt32(descKey::columns, columns);
    settings.SetInt32(descKey::scaleHorizontally, 1);
    settings.SetBool(descKey::defaultValue, false);
    settings.SetBool(descKey::open, open);
}

void setLinkOrButton(BaseContainer& settings, const String& name, Int32 gui) {
    settings.SetString(descKey::name, name);
    settings.SetInt32(descKey::customGui, gui);
    settings.SetBool(descKey::linkSwitch, true);
}

void setReal(BaseContainer& settings, const String& name, Int32 unit, Float minimum, Float maximum, Float step,
             Int32 gui) {
    settings.SetString(descKey::name, name);
    settings.SetInt32(descKey::customGui, gui);
    settings.SetFloat(descKey::minimum, minimum);
    settings.SetFloat(descKey::maximum, maximum);
    settings.SetFloat(descKey::step, step);
    settings.SetInt32(descKey::unit, unit);
    settings.SetInt32(descKey::animate, 1);
    settings.SetBool(descKey::scaleHorizontally, true);
    settings.SetBool(descKey::floatSwitch, true);
}

void setSlider(BaseContainer& settings, Bool logarithmic, Float minimum, Float maximum) {
    settings.SetFloat(descKey::sliderMinimum, minimum);
    settings.SetFloat(descKey::sliderMaximum, maximum);
    settings.SetFloat(descKey::logarithmic, logarithmic ? 1.0 : 0.0);
}

void setInt(BaseContainer& settings, const String& name, Int32 minimum, Int32 maximum, Int32 step) {
    settings.SetString(descKey::name, name);
    settings.SetInt32(descKey::minimum, minimum);
    settings.SetInt32(descKey::maximum, maximum);
    settings.SetInt32(descKey::step, step);
    settings.SetInt32(descKey::unit, unit::unitWhole);
    settings.SetInt32(descKey::animate, 1);
    settings.SetBool(descKey::scaleHorizontally, true);
}

void setCycle(BaseContainer& settings, const String& name, const BaseContainer& choices, Bool animate, Int32 gui) {
    settings.SetString(descKey::name, name);
    settings.SetInt32(descKey::customGui, gui);
    settings.SetBool(descKey::scaleHorizontally, false);
    settings.SetBool(descKey::fitHorizontally, true);
    settings.SetInt32(descKey::animate, animate);
    settings.SetContainer(descKey::choices, choices);
}

void setColor(BaseContainer& settings, const String& name) {
    settings.SetString(descKey::name, name);
    settings.SetInt32(descKey::open, 0);
    settings.SetBool(descKey::scaleHorizontally, true);
}

void setText(BaseContainer& settings, const String& name) {
    settings.SetString(descKey::name, name);
    settings.SetBool(descKey::scaleHorizontally, true);
}

} // namespace

void DynamicGui::addGroup(Int32 id, Int32 group, const String& name, Int32 columns, Bool open) {
    add(id, typeGroup, group, [&](BaseContainer& settings) { setGroup(settings, name, columns, open); });
}

void DynamicGui::addText(Int32 id, Int32 group, const String& text) {
    add(id, typeStaticText, group, [&](BaseContainer& settings) { settings.SetString(descKey::name, text); });
}

void DynamicGui::addSeparator(Int32 id, Int32 group) {
    add(id, typeSeparator, group, [&](BaseContainer& settings) {
        settings.SetInt32(descKey::customGui, customGui::separator);
        settings.SetBool(descKey::line, true);
    });
}

void DynamicGui::addButton(Int32 id, Int32 group, const String& name, const String& help) {
    add(id, typeButton, group, [&](BaseContainer& settings) {
        setLinkOrButton(settings, name, customGui::button);
        if (!help.IsEmpty()) settings.SetString(buttonSetting::toolTip, help);
    });
}

void DynamicGui::addShaderLink(Int32 id, Int32 group, const String& name) {
    add(id, typeLink, group, [&](BaseContainer& settings) {
        setLinkOrButton(settings, name, customGui::shaderLink);
        settings.SetInt32(descKey::animate, 0);
    });
}

void DynamicGui::addShaderLinkAccept(Int32 id, Int32 group, const String& name, const BaseContainer& accepted) {
    add(id, typeLink, group, [&](BaseContainer& settings) {
        setLinkOrButton(settings, name, customGui::shaderLink);
        settings.SetInt32(descKey::animate, 0);
        settings.SetContainer(descKey::accept, accepted);
    });
}

void DynamicGui::addLink(Int32 id, Int32 group, const String& name, const BaseContainer& accepted, Bool animate) {
    add(id, typeLink, group, [&](BaseContainer& settings) {
        setLinkOrButton(settings, name, customGui::guiLinkBox);
        settings.SetInt32(descKey::animate, animate);
        settings.SetInt32(descKey::open, 1);
        settings.SetContainer(descKey::accept, accepted);
    });
}

void DynamicGui::addInputLink(Int32 id, Int32 group, const String& name, const BaseContainer& accepted) {
    add(id, typeLink, group, [&](BaseContainer& settings) {
        setLinkOrButton(settings, name, customGui::inputLink);
        settings.SetInt32(descKey::open, 1);
        settings.SetContainer(descKey::accept, accepted);
    });
}

void DynamicGui::addReal(Int32 id, Int32 group, const String& name, Float minimum, Float maximum, Float step) {
    add(id, typeFloat, group, [&](BaseContainer& settings) {
        setReal(settings, name, unit::unitPlain, minimum, maximum, step, pluginId::LumoraFloatSlider);
    });
}

void DynamicGui::addRealSlider(Int32 id, Int32 group, const String& name, Bool logarithmic, Int32 unit, Float minimum,
                               Float maximum, Float step, Float sliderMinimum, Float sliderMaximum, Int32 customGui,
                               Bool fitWidth) {
    add(id, typeFloat, group, [&](BaseContainer& settings) {
        setReal(settings, name, unit, minimum, maximum, step, customGui);
        setSlider(settings, logarithmic, sliderMinimum, sliderMaximum);
        if (fitWidth) settings.SetBool(descKey::fitHorizontally, true);
    });
}

void DynamicGui::addFloat3(Int32 id, Int32 group, const String& name, Int32 unit, Float step) {
    const auto fill = [&](BaseContainer& settings) {
        settings.SetString(descKey::kindTag, "Float3");
        settings.SetString(descKey::name, name);
        settings.SetBool(descKey::scaleHorizontally, true);
        settings.SetVector(descKey::step, Vector(step));
        settings.SetInt32(descKey::unit, unit);
    };
    add(id, typeColor, group, fill, typeVector);
}

void DynamicGui::addInt(Int32 id, Int32 group, const String& name, Int32 minimum, Int32 maximum, Int32 step) {
    add(id, typeInt32, group, [&](BaseContainer& settings) { setInt(settings, name, minimum, maximum, step); });
}

void DynamicGui::addIntSlider(Int32 id, Int32 group, const String& name, Int32 minimum, Int32 maximum, Int32 step,
                              Int32 sliderMinimum, Int32 sliderMaximum) {
    add(id, typeInt32, group, [&](BaseContainer& settings) {
        setInt(settings, name, minimum, maximum, step);
        settings.SetInt32(descKey::customGui, customGui::intSlider);
        settings.SetInt32(descKey::sliderMinimum, sliderMinimum);
        settings.SetInt32(descKey::sliderMaximum, sliderMaximum);
    });
}

void DynamicGui::addCycle(Int32 id, Int32 group, const String& name, const BaseContainer& choices, Bool animate) {
    add(id, typeInt32, group,
        [&](BaseContainer& settings) { setCycle(settings, name, choices, animate, customGui::cycle); });
}

void DynamicGui::addCycleButton(Int32 id, Int32 group, const String& name, const BaseContainer& choices, Bool animate) {
    add(id, typeInt32, group,
        [&](BaseContainer& settings) { setCycle(settings, name, choices, animate, customGui::cycleButtons); });
}

void DynamicGui::addBool(Int32 id, Int32 group, const String& name, Int32 animation) {
    add(id, typeBool, group, [&](BaseContainer& settings) {
        settings.SetString(descKey::name, name);
        settings.SetInt32(descKey::customGui, customGui::checkBox);
        settings.SetBool(descKey::scaleHorizontally, true);
        settings.SetInt32(descKey::animate, animation);
    });
}

void DynamicGui::addColor(Int32 id, Int32 group, const String& name) {
    add(id, typeColor, group, [&](BaseContainer& settings) {
        setColor(settings, name);
        settings.SetInt32(descKey::customGui, pluginId::LumoraColorGui);
    });
}

void DynamicGui::addColorPlain(Int32 id, Int32 group, const String& name) {
    add(id, typeColor, group, [&](BaseContainer& settings) { setColor(settings, name); });
}

void DynamicGui::addString(Int32 id, Int32 group, const String& name) {
    add(id, typeString, group, [&](BaseContainer& settings) { setText(settings, name); });
}

void DynamicGui::addInExclude(Int32 id, Int32 group, const String& name) {
    add(id, typeInExclude, group, [&](BaseContainer& settings) { setText(settings, name); });
}

void DynamicGui::addFilename(Int32 id, Int32 group, const String& name) {
    add(id, typeFilename, group, [&](BaseContainer& settings) { setText(settings, name); });
}
