/*
 * Gives each cell the widget that suits its type when it is built: a slider for a number, and a
 * swatch, check box or combo box for the others.
 */
#include "gui/canvas/widgetCell.h"

#include "gui/canvas/checkBox.h"
#include "gui/canvas/colorSwatch.h"
#include "gui/canvas/comboBox.h"
#include "gui/canvas/slider.h"

WidgetCell::WidgetCell(const String& label, Int32 code, Type type, Float minimum, Float maximum, Float step)
    : label(label), code(code), type(type), step(step) {
    if (type == number) {
        auto slider = std::make_unique<GuiSlider>();
        slider->colors = WidgetColors::ofHost();
        // The limits serve as the soft range too, so a drag works over the whole range.
        slider->setRange(Float32(minimum), Float32(maximum), Float32(step), Float32(minimum), Float32(maximum));
        widget = std::move(slider);
    } else if (type == color) {
        widget = std::make_unique<GuiColorSwatch>();
    } else if (type == flag) {
        widget = std::make_unique<GuiCheckBox>();
        // A flag starts with 1, where the other types keep the default value.
        value.x = 1;
    } else if (type == choice) {
        auto comboBox = std::make_unique<GuiComboBox>();
        comboBox->colors = WidgetColors::ofHost();
        widget = std::move(comboBox);
    }
}
