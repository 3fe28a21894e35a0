// Builds the description of a node in code: one call, one element. Bound anew for each request of the host; when that
// asks for a single element, only this one is added.
#pragma once

#include "c4d.h"

class DynamicGui {
public:
    DynamicGui(Description* description, const DescID* singleId) : description(description), singleId(singleId) {}

    // `group` is the id of the group that the element belongs to, 0 for the top level.
    void addGroup(Int32 id, Int32 group, const String& name, Int32 columns, Bool open);
    void addSeparator(Int32 id, Int32 group);
    void addText(Int32 id, Int32 group, const String& text); // that nobody edits
    void addButton(Int32 id, Int32 group, const String& name, const String& help = {});

    // `accepted` lists plug-in types by their ids.
    void addShaderLink(Int32 id, Int32 group, const String& name);
    void addShaderLinkAccept(Int32 id, Int32 group, const String& name, const BaseContainer& accepted);
    void addLink(Int32 id, Int32 group, const String& name, const BaseContainer& accepted, Bool animate);
    void addInputLink(Int32 id, Int32 group, const String& name, const BaseContainer& accepted);

    // `unit` is one of `unit`, `customGui` the module's float slider or the host's number field.
    void addReal(Int32 id, Int32 group, const String& name, Float minimum, Float maximum, Float step);
    void addRealSlider(Int32 id, Int32 group, const String& name, Bool logarithmic, Int32 unit, Float minimum,
                       Float maximum, Float step, Float sliderMinimum, Float sliderMaximum, Int32 customGui,
                       Bool fitWidth = false);
    void addFloat3(Int32 id, Int32 group, const String& name, Int32 unit, Float step);

    void addInt(Int32 id, Int32 group, const String& name, Int32 minimum, Int32 maximum, Int32 step);
    void addIntSlider(Int32 id, Int32 group, const String& name, Int32 minimum, Int32 maximum, Int32 step,
                      Int32 sliderMinimum, Int32 sliderMaximum);

    // `choices` maps each value to its label, in the order shown.
    void addCycle(Int32 id, Int32 group, const String& name, const BaseContainer& choices, Bool animate);
    void addCycleButton(Int32 id, Int32 group, const String& name, const BaseContainer& choices, Bool animate);
    void addBool(Int32 id, Int32 group, const String& name, Int32 animation);

    void addColor(Int32 id, Int32 group, const String& name);      // with the module's colour field
    void addColorPlain(Int32 id, Int32 group, const String& name); // with the host's

    void addInExclude(Int32 id, Int32 group, const String& name); // a list of nodes
    void addString(Int32 id, Int32 group, const String& name);
    void addFilename(Int32 id, Int32 group, const String& name);

private:
    // `fill` writes the settings over the host's defaults for the data type.
    template <class Fill>
    void add(Int32 id, Int32 dataType, Int32 group, const Fill& fill, Int32 defaultsOf = 0);

    Description* description;
    const DescID* singleId;
};
