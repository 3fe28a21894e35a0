// A colour with its three channels, as red, green and blue or as hue, saturation and brightness.
#include "catalogues/pluginIds.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "core/registrations.h"
#include "gui/floatSlider.h"

namespace {

// The number is also what the preferences store as colorInputMode, so changing these values
// changes how stored settings are read.
enum ColorMode : Int32 { rgbMode, hsvMode };
constexpr Int32 likeHost = 2; // of PluginPrefs::colorGuiType: the host's colour field alone

// The channels are kept in the mode that is shown, so they are red, green and blue only in
// rgbMode. Whatever enters or leaves through SetData, GetData and the action is always RGB, and
// getColor and setChannels convert at that border.
class LumoraColorGui : public iCustomGui {
public:
    LumoraColorGui(const BaseContainer& settings, CustomGuiPlugin* plugin) : iCustomGui(settings, plugin) {}

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool SetData(const GeData& data) override;
    GeData GetData() override { return getColor(); }

private:
    // Areas, fields and labels each take three ids in a row, one per channel. Command gets the
    // channel back by subtraction, so the groups must not overlap.
    enum Gadget : Int32 {
        firstArea = 1001,
        firstField = 1007,
        colorField = 1011,
        firstLabel = 1015,
        rgbSwitch = 1020,
        hsvSwitch,
        outerGroup = 1040,
        colorGroup,
        channelGroup,
    };
    Vector getColor() const { return mode == hsvMode ? HSVToRGB(channels) : channels; }
    void setChannels(const Vector& color) { channels = mode == hsvMode ? RGBToHSV(color) : color; }
    void setMode(Int32 newMode);
    void showValues();

    Int32 mode = rgbMode;
    Vector channels;
    std::array<LumoraSliderArea, 3> areas;
};

Bool LumoraColorGui::CreateLayout() {
    constexpr Int32 kLabelWidth = 10, kAreaWidth = 32, kHeight = 12, kFieldWidth = 52;
    // Read before the mode changes, because getColor interprets the channels by the current mode.
    // Afterwards setChannels expresses the same colour in the mode from the preferences.
    const Vector color = getColor();
    mode = pluginPrefs->colorInputMode;
    setChannels(color);
    if (pluginPrefs->colorGuiType == likeHost)
        return AddColorField(colorField, layoutFlag::fillWidth, kHeight, kHeight) != nullptr;
    GroupBegin(outerGroup, layoutFlag::fillWidth, 1);
    GroupBegin(colorGroup, layoutFlag::fillWidth, 3);
    AddColorField(colorField, layoutFlag::fillWidth, kHeight, kHeight);
    AddCheckBox(rgbSwitch, 0, 0, 0, "RGB");
    AddCheckBox(hsvSwitch, 0, 0, 0, "HSV");
    GroupEnd();
    GroupBegin(channelGroup, layoutFlag::fillWidth, 3);
    for (Int32 i = 0; i < 3; ++i) {
        AddStaticText(firstLabel + i, layoutFlag::alignLeft, kLabelWidth);
        AddUserArea(firstArea + i, layoutFlag::fillBoth, kAreaWidth, kHeight);
        areas[std::size_t(i)].ticks = false;
        AttachUserArea(areas[std::size_t(i)], firstArea + i);
        AddNumberField(firstField + i, 0, kFieldWidth, kHeight);
    }
    GroupEnd();
    return GroupEnd();
}

Bool LumoraColorGui::InitValues() {
    showValues();
    return true;
}

// The colour field shows what the colour looks like, so in documents with linear workflow its values are converted.
void LumoraColorGui::showValues() {
    constexpr Float kStep = 0.001;
    const Bool isHsv = mode == hsvMode;
    // In HSV mode the channels are taken as they are: going through RGB would lose the hue of a
    // grey.
    const Vector color = getColor(), hsv = isHsv ? channels : RGBToHSV(color);
    SetBool(rgbSwitch, !isHsv);
    SetBool(hsvSwitch, isHsv);
    SetColor(colorField,
             getDocLinearWorkflow(GetActiveDocument()) ? TransformColor(color, colorCode::linearToSrgb) : color);
    for (Int32 i = 0; i < 3; ++i) {
        static constexpr const char* kLabels[] = {"R", "G", "B", "H", "S", "V"};
        LumoraSliderArea& area = areas[std::size_t(i)];
        // Relies on the tracks of each mode following one another in Track, in the order of the
        // channels.
        area.track = LumoraSliderArea::Track((isHsv ? LumoraSliderArea::hue : LumoraSliderArea::red) + i);
        area.hsv = hsv;
        area.value = channels[i];
        // The areas are attached only in the full layout. With the colour field alone they have no
        // dialog to be redrawn in.
        if (area.GetDialog()) area.Redraw();
        SetString(firstLabel + i, kLabels[isHsv ? 3 + i : i]);
        SetFloat(firstField + i, channels[i], 0, 1, kStep);
    }
}

// The colour stays the same and only its channels are expressed anew, so the window gets no
// action. The mode is saved at once, and the next layout starts with it.
void LumoraColorGui::setMode(Int32 newMode) {
    const Vector color = getColor();
    mode = newMode;
    setChannels(color);
    pluginPrefs->colorInputMode = mode;
    writePluginPrefs(*pluginPrefs);
    showValues();
}

Bool LumoraColorGui::SetData(const GeData& data) {
    const Vector color = data.GetVector();
    // For example, hue 0.6, saturation 0, brightness 0.5 is the RGB grey 0.5, 0.5, 0.5. When that
    // grey comes back it equals getColor, so the hue 0.6 stays, which RGBToHSV could not find
    // again.
    if (color != getColor()) setChannels(color); // a grey keeps its hue
    showValues();
    return true;
}

Bool LumoraColorGui::Command(Int32 id, const BaseContainer& message) {
    if (id == rgbSwitch || id == hsvSwitch) {
        // The box that was clicked decides, not its state. A click on the active box therefore
        // leaves it checked, as showValues sets both boxes again.
        setMode(id == hsvSwitch ? hsvMode : rgbMode);
        return true;
    }
    if (id == colorField) {
        Vector color;
        Float brightness = 1;
        GetColor(colorField, color, brightness);
        // The field reports colour and brightness apart, while the channels hold the product.
        color *= brightness;
        setChannels(getDocLinearWorkflow(GetActiveDocument()) ? TransformColor(color, colorCode::srgbToLinear) : color);
    } else {
        // Field 1008 gives 1008 - 1001 - 6, that is 1008 - 1002 = channel 1 counted from 1007, and
        // area 1002 gives channel 1 as well. An id between the groups, such as 1005, gives 4 and
        // is refused.
        const Int32 channel = id >= firstField ? id - firstField : id - firstArea;
        if (channel < 0 || channel > 2) return false;
        channels[channel] = message.GetFloat(actionEntry::BFM_ACTION_VALUE);
    }
    // One changed channel affects the colour field and the tracks of the other channels, so
    // everything is shown anew before the window is told.
    showValues();
    sendGuiAction(*this, getColor(), message.GetInt32(actionEntry::inDrag));
    return true;
}

} // namespace

Bool RegisterLumoraColorGui() {
    static constexpr CustomProperty kProperties[] = {{}};
    return registerGui<LumoraColorGui>({pluginId::LumoraColorGui, "LumoraColorGui", "LUMORA_COLORGUI",
                                        dataType::typeVector, kProperties, pluginFlag::hidden});
}
