// A vector as three rows, each a number with its slider.
#include "catalogues/pluginIds.h"
#include "core/registrations.h"
#include "gui/floatSlider.h"

namespace {

// Holds the whole vector and passes one component to each row. SetData stores it and fills the
// rows through InitValues. In return, an action of a row reaches Command, which changes that
// component and reports the complete vector.
class LumoraFloat3Slider : public iCustomGui {
public:
    LumoraFloat3Slider(const BaseContainer& settings, CustomGuiPlugin* plugin) : iCustomGui(settings, plugin) {}

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool SetData(const GeData& data) override;
    GeData GetData() override { return value; }

private:
    // The rows take the ids 1001 to 1003, from which Command derives the axis.
    enum Gadget : Int32 { firstRow = 1001, outerGroup = 1011, rowGroup };
    LumoraFloatSlider* row(Int32 axis) {
        return FindCustomGui<LumoraFloatSlider>(firstRow + axis, pluginId::LumoraFloatSlider);
    }

    Vector value;
};

Bool LumoraFloat3Slider::CreateLayout() {
    GroupBegin(outerGroup, layoutFlag::fillWidth, 1);
    GroupBegin(rowGroup, layoutFlag::fillWidth, 2);
    for (Int32 axis = 0; axis < 3; ++axis) {
        static constexpr const char* kNames[] = {"x", "y", "z"};
        AddStaticText(0, layoutFlag::alignLeft, 0, 0, kNames[axis]);
        // Each row gets the settings of the whole gadget, so the three share one range and step.
        AddCustomGui(firstRow + axis, pluginId::LumoraFloatSlider, kNames[axis], layoutFlag::fillBoth, 0, 0,
                     GetSettings());
    }
    GroupEnd();
    return GroupEnd();
}

Bool LumoraFloat3Slider::InitValues() {
    // Used where the settings lack an entry. The smaller number stands in for both minimums and
    // for the step.
    constexpr Float kLeast = 0.001, kMost = 10;
    const BaseContainer& settings = GetSettings();
    for (Int32 axis = 0; axis < 3; ++axis) {
        LumoraFloatSlider* slider = row(axis);
        // A row that is not found is passed over. The vector is kept, so a later InitValues can
        // still show it.
        if (!slider) continue;
        slider->setLogScale(settings.GetBool(descKey::logarithmic3));
        slider->setValueAndRange(
            value[axis], settings.GetFloat(descKey::minimum, kLeast), settings.GetFloat(descKey::maximum, kMost),
            settings.GetFloat(descKey::sliderMinimum, kLeast), settings.GetFloat(descKey::sliderMaximum, kMost),
            settings.GetFloat(descKey::step, kLeast));
    }
    return true;
}

Bool LumoraFloat3Slider::SetData(const GeData& data) {
    value = data.GetVector();
    // Sets the ranges again together with the values, as the rows take both in one call.
    return InitValues();
}

Bool LumoraFloat3Slider::Command(Int32 id, const BaseContainer& message) {
    if (id < firstRow || id >= firstRow + 3) return false;
    // The row 1002 changes component 1, which is y. The other two keep what they had.
    value[id - firstRow] = message.GetFloat(actionEntry::BFM_ACTION_VALUE);
    // The drag state of the row is handed on, so the receiver can tell a running drag from its
    // end.
    sendGuiAction(*this, value, message.GetInt32(actionEntry::inDrag));
    return true;
}

} // namespace

Bool RegisterLumoraFloat3Slider() {
    // Ties the names used in resource files to the keys that InitValues reads. The empty entry
    // ends the list.
    static constexpr CustomProperty kProperties[] = {
        {dataType::typeFloat, descKey::minimum, "MIN"},
        {dataType::typeFloat, descKey::maximum, "MAX"},
        {dataType::typeFloat, descKey::step, "STEP"},
        {dataType::typeFloat, descKey::sliderMinimum, "MINSLIDER"},
        {dataType::typeFloat, descKey::sliderMaximum, "MAXSLIDER"},
        {dataType::typeInt32, descKey::logarithmic3, "LOGARITMIC"},
        {},
    };
    return registerGui<LumoraFloat3Slider>({pluginId::LumoraFloat3Slider, "LumoraFloat3Slider", "LUMORA_FLOAT3SLIDER",
                                            dataType::typeVector, kProperties, pluginFlag::hidden});
}
