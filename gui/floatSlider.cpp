#include "gui/floatSlider.h"

#include "catalogues/pluginIds.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "core/registrations.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

enum Gadget : Int32 { frame = 1000, numberField, sliderArea };
enum SliderStyle : Int32 { likeHost = 2, numberAlone = 4 };

constexpr Int32 kLeft = 2, kRight = 5; // margins of the strip in pixels
constexpr Float kZeroLogarithm = 1e-4; // stands for the logarithm of 0

Float toLogarithm(Float value) {
    return value > 0 ? std::log(value) : kZeroLogarithm;
}
Bool isWhole(Float number) {
    return number != 0 && number == std::trunc(number);
}

} // namespace

// ---- Value and place

std::pair<Float, Float> LumoraSliderArea::getRange() const {
    return sliderMinimum != sliderMaximum ? std::pair(sliderMinimum, sliderMaximum) : std::pair(minimum, maximum);
}

std::pair<Float, Float> LumoraSliderArea::getEnds() const {
    const auto [first, last] = getRange();
    return logarithmic ? std::pair(toLogarithm(first), toLogarithm(last)) : std::pair(first, last);
}

Int32 LumoraSliderArea::toPixel(Float shown) const {
    const auto [first, last] = getEnds();
    const Float place = logarithmic ? toLogarithm(shown) : shown;
    const Float part = first == last ? 0 : std::clamp((place - first) / (last - first), 0.0, 1.0);
    return kLeft + Int32(part * (GetWidth() - kLeft - kRight));
}

// Beside the strip it is that of the nearer end.
Float LumoraSliderArea::toValue(Float pixel) const {
    const auto [first, last] = getEnds();
    const Int32 width = GetWidth() - kLeft - kRight;
    if (first == last || width <= 0) return value;
    const Float part = std::clamp((pixel - kLeft) / width, 0.0, 1.0);
    // A logarithm there and back is not quite the same. That of 0 stands for a number near 1.
    if (part == 0 && (!logarithmic || getRange().first > 0)) return getRange().first;
    if (part == 1) return getRange().second;
    const Float place = first + part * (last - first);
    return logarithmic ? std::exp(place) : place;
}

void LumoraSliderArea::setAndTell(Float newValue, Bool inDrag) {
    if (isWhole(step)) newValue = std::trunc(newValue);
    if (minimum < maximum) newValue = std::clamp(newValue, minimum, maximum);
    if (newValue == value && inDrag) return;
    value = newValue;
    Redraw();
    BaseContainer action(windowMessage::action);
    action.SetInt32(actionEntry::gadgetId, GetId());
    action.SetFloat(actionEntry::BFM_ACTION_VALUE, value);
    if (inDrag) action.SetInt32(actionEntry::inDrag, 1);
    SendParentMessage(action);
}

// ---- Mouse

// Without Alt the value jumps to the mouse; with it the drag moves the value from where it is, ten times as finely.
void LumoraSliderArea::drag(const BaseContainer& press) {
    using namespace inputEntry;
    constexpr Float kFine = 0.1;
    const auto pixelOf = [&](const BaseContainer& event) {
        Int32 x = event.GetInt32(BFM_INPUT_X), y = event.GetInt32(BFM_INPUT_Y);
        Global2Local(x, y);
        return Float(x);
    };
    const Bool isRelative = press.GetInt32(BFM_INPUT_QUALIFIER) & qualifier::qualifierAlt;
    const Float pressed = pixelOf(press), start = toPixel(value);
    Float last = pressed;
    Bool changed = false;
    const auto moveTo = [&](Float pixel) {
        const Float before = value;
        setAndTell(toValue(pixel), true);
        changed |= value != before;
    };
    if (!isRelative) moveTo(pressed);
    BaseContainer state;
    while (GetInputState(inputDevice::mouse, mouseChannel::mouseLeft, state) && state.GetInt32(BFM_INPUT_VALUE)) {
        const Float pixel = pixelOf(state);
        if (pixel == last) {
            SpecialEventAdd(privateMessage::newImage); // the picture goes on while the mouse rests
            continue;
        }
        last = pixel;
        moveTo(isRelative ? start + (pixel - pressed) * kFine : pixel);
    }
    if (changed) setAndTell(value, false); // the edit is whole
}

// Ten steps a notch, or one where there are few of them; a tenth of that with Alt.
void LumoraSliderArea::turnWheel(const BaseContainer& message) {
    using namespace inputEntry;
    constexpr Float kFewSteps = 100, kTenth = 0.1;
    const auto [first, last] = getRange();
    const Bool isFine = message.GetInt32(BFM_INPUT_QUALIFIER) & qualifier::qualifierAlt;
    Float notch = (last - first < kFewSteps * step ? step : 10 * step) * (isFine ? kTenth : 1);
    if (isWhole(step)) notch = std::max(notch, 1.0);
    setAndTell(message.GetInt32(BFM_INPUT_VALUE) < 0 ? value - notch : value + notch, false);
}

Bool LumoraSliderArea::InputEvent(const BaseContainer& message) {
    using namespace inputEntry;
    if (message.GetInt32(BFM_INPUT_DEVICE) != inputDevice::mouse) return false;
    const Int32 channel = message.GetInt32(BFM_INPUT_CHANNEL);
    if (channel == mouseChannel::mouseWheel)
        turnWheel(message);
    else if (channel == mouseChannel::mouseLeft)
        drag(message);
    else
        return false;
    return true;
}

// ---- Drawing

Bool LumoraSliderArea::GetMinSize(Int32& width, Int32& height) {
    width = 32;
    height = 8;
    return true;
}

Vector LumoraSliderArea::trackColor(Float part) const {
    switch (track) {
    case red:
        return {part, 0, 0};
    case green:
        return {0, part, 0};
    case blue:
        return {0, 0, part};
    case hue:
        return HSVToRGB({part, 1, 1});
    case saturation:
        return HSVToRGB({hsv.x, part, hsv.z});
    case brightness:
        return HSVToRGB({hsv.x, hsv.y, part});
    default:
        return Vector(0.5);
    }
}

// Ten steps, or five where the numbers would stand too close; then those at the ends, or none.
void LumoraSliderArea::paintTicks(GeClipMap& map, Int32 left, Int32 strip) const {
    constexpr Int32 kMany = 10, kFew = 5;
    const auto [first, last] = getEnds();
    const auto labelAt = [&](Float part) {
        const Float place = first + (last - first) * part;
        char text[32];
        std::snprintf(text, sizeof text, "%2.1f", logarithmic ? std::exp(place) : place);
        return String(text);
    };
    const auto widthOf = [&](Int32 steps) {
        Int32 width = 0;
        for (Int32 i = 0; i <= steps; ++i) width += map.GetTextWidth(labelAt(Float(i) / steps));
        return width;
    };
    const auto standApart = [&](Int32 steps) { return widthOf(steps) * 3 / 2 <= map.GetBw(); };
    const Int32 steps = standApart(kMany) ? kMany : standApart(kFew) ? kFew : 1;
    if (widthOf(steps) > map.GetBw()) return;
    map.SetColor(150, 150, 150);
    for (Int32 i = 0; i <= steps; ++i) {
        const String label = labelAt(Float(i) / steps);
        const Int32 x = left + strip * i / steps, width = map.GetTextWidth(label);
        map.TextAt(std::clamp(x - width / 2, 0, std::max(0, map.GetBw() - width)),
                   (map.GetBh() - map.GetTextHeight()) / 2, label);
    }
}

void LumoraSliderArea::paint(GeClipMap& map, Float ratio) const {
    constexpr Int32 kMarkerWidth = 2;
    const Int32 width = map.GetBw(), height = map.GetBh(), left = Int32(kLeft * ratio),
                x = Int32(toPixel(value) * ratio), strip = width - left - Int32(kRight * ratio);
    map.SetColor(71, 71, 71);
    map.FillRect(0, 0, width - 1, height - 1);
    if (track == grey) {
        map.SetColor(100, 100, 100);
        map.FillRect(left, 1, x, height - 2);
    } else {
        for (Int32 i = 0; i <= strip; ++i) {
            const Vector color = trackColor(Float(i) / std::max(1, strip)) * 255;
            map.SetColor(Int32(color.x), Int32(color.y), Int32(color.z));
            map.Line(left + i, 1, left + i, height - 2);
        }
    }
    if (ticks) paintTicks(map, left, strip);
    const Bool atEnd = value >= getRange().second;
    map.SetColor(255, atEnd && track == grey ? 0 : 170, 0);
    map.FillRect(x, 0, x + Int32(kMarkerWidth * ratio), height - 1);
}

void LumoraSliderArea::DrawMsg(Int32, Int32, Int32, Int32, const BaseContainer&) {
    const Int32 width = GetWidth(), height = GetHeight();
    if (width <= 0 || height <= 0) return;
    if (track == grey && (pluginPrefs->sliderType & (likeHost | numberAlone))) {
        const Int32 x = toPixel(value), middle = height / 2;
        OffScreenOn();
        SetPen(hostColor::colorBackground);
        FillRect(0, 0, width - 1, height - 1);
        SetPen(hostColor::colorEdgeDark);
        FillRect(kLeft, middle - 1, width - kRight, middle + 1);
        SetPen(hostColor::colorText);
        FillRect(kLeft, middle - 1, x, middle + 1);
        SetPen(value > getRange().second ? GuiColor(Vector(1, 0.3, 0.2)) : GuiColor(hostColor::colorTextActive));
        FillRect(x - 1, 1, x + 2, height - 2);
        return;
    }
    const Float ratio = GetPixelRatio();
    const AutoFree<GeClipMap> map(GeClipMap::Alloc());
    if (map->Init(Int32(width * ratio), Int32(height * ratio)) != imageResult::IMAGERESULT_OK) return;
    constexpr Float kTextPart = 0.7;
    map->BeginDraw();
    BaseContainer font;
    GeClipMap::GetDefaultFont(font);
    map->SetFont(&font, map->GetBh() * kTextPart);
    paint(*map, ratio);
    map->EndDraw();
    DrawBitmap(map->GetBitmap(), 0, 0, width, height, 0, 0, map->GetBw(), map->GetBh(), blit::blitPlain);
}

// ---- The GUI

void sendGuiAction(iCustomGui& gui, const GeData& value, Bool inDrag) {
    BaseContainer action(windowMessage::action);
    action.SetInt32(actionEntry::gadgetId, gui.GetId());
    action.SetData(actionEntry::BFM_ACTION_VALUE, value);
    if (inDrag) action.SetInt32(actionEntry::inDrag, 1);
    gui.SendParentMessage(action);
}

LumoraFloatSlider::LumoraFloatSlider(const BaseContainer& settings, CustomGuiPlugin* plugin)
    : iCustomGui(settings, plugin), unitFormat(settings.GetInt32(descKey::unit, unit::unitPlain)) {
    area.minimum = settings.GetFloat(descKey::minimum);
    area.maximum = settings.GetFloat(descKey::maximum);
    area.sliderMinimum = settings.GetFloat(descKey::sliderMinimum);
    area.sliderMaximum = settings.GetFloat(descKey::sliderMaximum);
    area.step = settings.GetFloat(descKey::step);
    area.value = settings.GetFloat(descKey::defaultValue);
    area.logarithmic = settings.GetBool(descKey::logarithmic);
}

// The slider gives way first where there is little room.
Bool LumoraFloatSlider::CreateLayout() {
    constexpr Int32 kFieldWidth = 72, kHeight = 12, kSliderWidth = 200;
    const Bool hasSlider = !(pluginPrefs->sliderType & numberAlone);
    GroupBegin(frame, layoutFlag::fillWidth | layoutFlag::scaleHeight, hasSlider ? 2 : 1, 1);
    AddNumberField(numberField, hasSlider ? 0 : layoutFlag::fillBoth, hasSlider ? kFieldWidth : 0, kHeight);
    if (hasSlider) {
        AddUserArea(sliderArea, layoutFlag::fillBoth, kSliderWidth, kHeight);
        AttachUserArea(area, sliderArea);
    }
    return GroupEnd();
}

Bool LumoraFloatSlider::InitValues() {
    showValue();
    return true;
}

void LumoraFloatSlider::showValue() {
    const Bool isLimited = area.minimum < area.maximum;
    SetFloat(numberField, area.value, isLimited ? area.minimum : -kNoLimit, isLimited ? area.maximum : kNoLimit,
             area.step, unitFormat);
    if (area.GetDialog()) area.Redraw();
}

void LumoraFloatSlider::setValue(Float newValue) {
    area.value = newValue;
    showValue();
}

void LumoraFloatSlider::setValueAndRange(Float value, Float minimum, Float maximum, Float sliderMinimum,
                                         Float sliderMaximum, Float step) {
    area.minimum = minimum, area.maximum = maximum;
    area.sliderMinimum = sliderMinimum, area.sliderMaximum = sliderMaximum;
    area.step = step;
    setValue(value);
}

void LumoraFloatSlider::setLogScale(Bool on) {
    area.logarithmic = on;
    if (area.GetDialog()) area.Redraw();
}

Bool LumoraFloatSlider::SetData(const GeData& data) {
    setValue(data.GetFloat());
    return true;
}

Bool LumoraFloatSlider::Command(Int32 id, const BaseContainer& message) {
    if (id != numberField && id != sliderArea) return false;
    setValue(message.GetFloat(actionEntry::BFM_ACTION_VALUE, area.value));
    sendGuiAction(*this, area.value, message.GetInt32(actionEntry::inDrag));
    EventAdd();
    return true;
}

// ---- Registration

Bool installGuiLibrary(Int32 id, const char* name, Int32 flags, std::unique_ptr<CustomGuiData> data) {
    constexpr Int32 kLibraryVersion = 1000;
    struct alignas(16) Library {
        std::array<char, kCustomGuiLibrarySize> table{};
    };
    static std::vector<std::unique_ptr<Library>> libraries; // the host keeps their addresses
    Library& library = *libraries.emplace_back(std::make_unique<Library>());
    FillCustomGuiLibrary(library.table.data());
    if (!InstallLibrary(id, library.table.data(), kLibraryVersion, kCustomGuiLibrarySize) ||
        !RegisterCustomGui(name, flags, data.get()))
        return false;
    return data.release(); // the host's now
}

Bool RegisterLumoraFloatSlider() {
    static constexpr CustomProperty kProperties[] = {
        {dataType::typeFloat, descKey::minimum, "MIN"},
        {dataType::typeFloat, descKey::maximum, "MAX"},
        {dataType::typeFloat, descKey::defaultValue, "DEFAULT"},
        {dataType::typeFloat, descKey::step, "STEP"},
        {dataType::typeFloat, descKey::sliderMinimum, "MINSLIDER"},
        {dataType::typeFloat, descKey::sliderMaximum, "MAXSLIDER"},
        {dataType::typeInt32, descKey::logarithmic, "LOGARITMIC"},
        {dataType::typeInt32, descKey::unit, "UNIT"},
        {},
    };
    return registerGui<LumoraFloatSlider>(
        {pluginId::LumoraFloatSlider, "LumoraFloatSlider", "LMRASLIDER", dataType::typeFloat, kProperties, 0});
}
