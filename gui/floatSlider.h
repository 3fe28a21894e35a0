// The number field with a slider beside it that every number of the module's parameters and settings is edited with,
// and what the other custom GUIs share with it.
#pragma once

#include "c4d.h"

#include <array>
#include <memory>

// A strip that a value is dragged on. It tells its GUI of each change with an action; while the button is held the
// action is marked as part of a drag.
class LumoraSliderArea : public GeUserArea {
public:
    enum Track : Int32 { grey, red, green, blue, hue, saturation, brightness };

    Bool logarithmic = false;
    Float value = 0;
    Float minimum = 0, maximum = 1;             // of the value
    Float sliderMinimum = 0, sliderMaximum = 1; // of the strip
    Float step = 0.01;
    Track track = grey;
    Vector hsv{0, 1, 1}; // the colour that a hue, saturation or brightness strip belongs to
    Bool ticks = true;

    Int32 toPixel(Float value) const;
    Float toValue(Float pixel) const;

    Bool GetMinSize(Int32& width, Int32& height) override;
    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) override;
    Bool InputEvent(const BaseContainer& message) override;

private:
    void setAndTell(Float newValue, Bool inDrag);
    void drag(const BaseContainer& press);
    void turnWheel(const BaseContainer& message);
    Vector trackColor(Float part) const;           // 0 to 1 along the strip
    void paint(GeClipMap& map, Float ratio) const; // pixels a point
    void paintTicks(GeClipMap& map, Int32 left, Int32 strip) const;
    std::pair<Float, Float> getRange() const; // of the strip
    std::pair<Float, Float> getEnds() const;  // as it is divided; equal: there is no range to drag in
};

class LumoraFloatSlider : public iCustomGui {
public:
    LumoraFloatSlider(const BaseContainer& settings, CustomGuiPlugin* plugin);

    void setValue(Float newValue);
    void setValueAndRange(Float value, Float minimum, Float maximum, Float sliderMinimum, Float sliderMaximum,
                          Float step);
    void setLogScale(Bool on);

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool SetData(const GeData& data) override;
    GeData GetData() override { return area.value; }

private:
    void showValue();

    LumoraSliderArea area;
    Int32 unitFormat = unit::unitPlain;
};

// The action of a custom GUI, to the dialog around it.
void sendGuiAction(iCustomGui& gui, const GeData& value, Bool inDrag);

// A custom GUI as the host registers it.
template <class Gui>
struct GuiData : CustomGuiData {
    struct Setup {
        Int32 id;
        const char* name;
        const char* symbol;
        Int32 valueType; // a dataType
        const CustomProperty* properties;
        Int32 flags;
    };

    explicit GuiData(const Setup& setup) : setup(setup) {}
    Int32 GetId() override { return setup.id; }
    iCustomGui* Alloc(const BaseContainer& settings, CustomGuiPlugin* plugin) override {
        return new Gui(settings, plugin);
    }
    void Free(iCustomGui* gui) override { delete gui; }
    const char* GetResourceSym() override { return setup.symbol; }
    const CustomProperty* GetProperties() override { return setup.properties; }
    Int32 GetResourceDataType(const Int32*& types) override {
        types = &setup.valueType;
        return 1;
    }
    Setup setup;
};

Bool installGuiLibrary(Int32 id, const char* name, Int32 flags, std::unique_ptr<CustomGuiData> data);
template <class Gui>
Bool registerGui(const typename GuiData<Gui>::Setup& setup) {
    return installGuiLibrary(setup.id, setup.name, setup.flags, std::make_unique<GuiData<Gui>>(setup));
}
