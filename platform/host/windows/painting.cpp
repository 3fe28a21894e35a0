/*
 * Draws a window and its gadgets into a Cairo surface. paintWindow makes the surface, paints the
 * title and menu bars, moves the origin below them and walks the gadget tree. For a gadget, paint
 * sets the clip and greys it if disabled, then paintContent picks the drawing for its kind;
 * groups, tabs and inner dialogs come back to paint for what they hold. Coordinates are layout
 * units: makeSurface gives the surface a device scale, which paintBitmap reads to find out whether
 * a picture fits pixel by pixel.
 */
#include "platform/host/windows/painting.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "c4d/bitmap.h"
#include "c4d/customData.h"
#include "c4d/document.h"
#include "c4d/node.h"
#include "platform/host/bitmaps/fonts.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/windows/brush.h"
#include "platform/host/windows/lists.h"
#include "platform/host/windows/menus.h"
#include "platform/host/windows/windows.h"

// An id without a case of its own gets the text colour.
Vector GetGuiColor(Int32 id) {
    switch (id) {
    case hostColor::colorBackground:
        return rgbOf(kWindow);
    case hostColor::colorEdit:
        return rgbOf(kField);
    case hostColor::colorTextActive:
    case hostColor::colorSelectedText:
    case hostColor::colorTreeSelected:
        return Vector(1);
    case hostColor::colorEdgeLight:
        return rgbOf(kEdge);
    case hostColor::colorEdgeDark:
        return rgbOf(kShadow);
    case hostColor::colorSelection:
        return rgbOf(kSelection);
    case hostColor::colorSuggestion:
        return rgbOf(kPanel);
    default:
        return rgbOf(kText);
    }
}

namespace {

// For fields that have room for one.
String oneLine(String text) {
    text.ReplaceAll("\n", " ");
    return text;
}

// In the layout of Cairo.
Surface copyPixels(const BaseBitmap& bitmap, const Rect& part, Bool withAlpha) {
    Surface copy(
        cairo_image_surface_create(withAlpha ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24, part.width, part.height));
    // The part isn't checked against the bitmap here; paintPart cuts it to size before.
    unsigned char* pixels = cairo_image_surface_get_data(copy.get());
    // Cairo may pad its rows, so the start of a row is found by the stride and not by the width.
    const Int32 stride = cairo_image_surface_get_stride(copy.get());
    std::vector<UInt32> row(static_cast<std::size_t>(part.width));
    for (Int32 y = 0; y < part.height; ++y) {
        const Int32 mode = withAlpha ? colorMode::ARGB8 : colorMode::RGB8;
        bitmap.GetPixelCnt(part.x, part.y + y, part.width, row.data(), 4, mode);
        auto* out = reinterpret_cast<UInt32*>(pixels + std::size_t(y) * stride);
        if (withAlpha)
            std::ranges::transform(row, out, [](UInt32 bytes) {
                // The bytes come as alpha, red, green, blue, so alpha is the lowest of the number.
                // Cairo wants alpha on top and colours already multiplied by it. Adding 127 rounds
                // to the nearest: colour 3 at alpha 128 gives (384 + 127) / 255 = 2, where plain
                // division would give 1.
                const UInt32 alpha = bytes & 255;
                const auto premultiplied = [&](Int32 i) { return ((bytes >> 8 * i & 255) * alpha + 127) / 255; };
                return alpha << 24 | premultiplied(1) << 16 | premultiplied(2) << 8 | premultiplied(3);
            });
        else
            std::ranges::transform(
                row, out, [](UInt32 bytes) { return (bytes & 0xFF) << 16 | (bytes & 0xFF00) | (bytes >> 16 & 0xFF); });
    }
    // Cairo has to be told that its pixels were written directly, or it may go on using what it
    // had cached.
    cairo_surface_mark_dirty(copy.get());
    return copy;
}

void paintPart(cairo_t* context, const BaseBitmap& bitmap, const Rect& target, const Rect& source, Bool withAlpha,
               Float opacity) {
    // The source is cut to the bitmap, since pixels outside it can't be read; the target keeps its
    // full size.
    const Int32 left = std::max(source.x, 0), top = std::max(source.y, 0);
    const Int32 width = std::min(source.x + source.width, bitmap.GetBw()) - left;
    const Int32 height = std::min(source.y + source.height, bitmap.GetBh()) - top;
    // Also keeps the divisions below from zero: a width of at least 1 after cutting means that the
    // source was at least as wide.
    if (width < 1 || height < 1 || target.width < 1 || target.height < 1) return;
    const Surface copy = copyPixels(bitmap, {left, top, width, height}, withAlpha);
    // The scale comes from the uncut source, so a cut picture keeps its size and place. A source
    // from x -10, 50 wide, in a target 100 wide has scale 2, and the copy starts 20 to the right
    // of the target's edge.
    const Float scaleX = Float(target.width) / source.width, scaleY = Float(target.height) / source.height;
    cairo_save(context);
    cairo_rectangle(context, target.x, target.y, target.width, target.height);
    cairo_clip(context);
    cairo_translate(context, target.x + (left - source.x) * scaleX, target.y + (top - source.y) * scaleY);
    cairo_scale(context, scaleX, scaleY);
    // The source is fixed in the coordinates valid at this call, so the translation and scale have
    // to be set before.
    cairo_set_source_surface(context, copy.get(), 0, 0);
    // Filtering at the rim takes the nearest edge pixel instead of transparency, which would leave
    // soft edges and seams between bands.
    cairo_pattern_set_extend(cairo_get_source(context), CAIRO_EXTEND_PAD);
    cairo_paint_with_alpha(context, opacity);
    cairo_restore(context);
}

} // namespace

// A picture that fits pixel by pixel goes band by band, so that its copy stays in the processor's cache.
void paintBitmap(cairo_t* context, const BaseBitmap& bitmap, const Rect& target, const Rect& source, Bool withAlpha,
                 Float opacity) {
    constexpr Int32 kBand = 32;
    double ratio = 1, same = 1;
    cairo_surface_get_device_scale(cairo_get_target(context), &ratio, &same);
    // Pixels to a unit. At scale 2 a target 16 wide takes a source 32 wide one to one; a scale of
    // 1.5 gives step 1, fails the comparison, and the picture is painted in one piece.
    const Int32 step = Int32(ratio);
    if (step != ratio || source.width != target.width * step || source.height != target.height * step)
        return paintPart(context, bitmap, target, source, withAlpha, opacity);
    for (Int32 y = 0; y < target.height; y += kBand) {
        // The last band takes the rest: a height of 70 goes as 32, 32 and 6.
        const Int32 height = std::min(kBand, target.height - y);
        paintPart(context, bitmap, {target.x, target.y + y, target.width, height},
                  {source.x, source.y + y * step, source.width, height * step}, withAlpha, opacity);
    }
}

// Takes layout units. The pixels are rounded up so that a broken ratio loses no edge: 101 units at
// 1.5 make 152 pixels. With the device scale set, drawing goes on in units. An empty size still
// gives a surface of at least one unit.
Surface makeSurface(Int32 width, Int32 height) {
    const Float ratio = screenRatio();
    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, Int32(std::ceil(std::max(width, 1) * ratio)),
                                               Int32(std::ceil(std::max(height, 1) * ratio))));
    cairo_surface_set_device_scale(surface.get(), ratio, ratio);
    return surface;
}

// False for a null surface as well as for a failed write.
Bool writePng(cairo_surface_t* surface, const std::string& path) {
    return surface && cairo_surface_write_to_png(surface, path.c_str()) == CAIRO_STATUS_SUCCESS;
}

// An unknown id gives an empty text, which tabName takes as the sign to use the page's own.
static String labelOf(const std::vector<Gadget::Choice>& choices, Int32 id) {
    const auto found = std::ranges::find(choices, id, &Gadget::Choice::id);
    return found == choices.end() ? String() : found->text;
}

static String tabName(const Gadget& tabs, const Gadget& page) {
    const String name = labelOf(tabs.choices, page.id);
    return name.IsEmpty() ? page.text : name;
}

// Places are relative to the tab group, and hidden pages get no title. In a width of 200, tabs of
// 90, 80 and 60 stand at 0 and 90, and the third starts a new line, as 170 + 60 is too much.
std::vector<TabTitle> tabTitles(const Gadget& tabs, Int32 width) {
    constexpr Int32 kMargin = 20; // of both sides of a name
    std::vector<TabTitle> titles;
    if (tabs.style) return titles; // a drop-down
    Int32 x = 0, y = 0;
    for (const auto& page : tabs.children) {
        if (page->hidden) continue;
        const String name = tabName(tabs, *page);
        const Int32 own = Int32(textWidth(name)) + kMargin;
        // Without the test for x, a name wider than the group would leave an empty line above
        // itself.
        if (x > 0 && x + own > width) {
            x = 0;
            y += kTabHeight;
        }
        titles.push_back({page->id, name, {x, y, own, kTabHeight}});
        x += own;
    }
    return titles;
}

namespace {

constexpr Int32 kTitleHeight = 26;

// Draws with the means of Brush into a context that belongs to the caller and has to outlive the
// painter. The public methods expect different origins: paintFrame the top of the window,
// paintMenuBar and paint the top of the gadgets.
class Painter : Brush {
public:
    using Brush::Brush;

    void paintFrame(const Window& window) {
        fill({0, 0, window.place.width, kTitleHeight}, kTitleBar);
        const Int32 x = window.place.width - 20, y = kTitleHeight / 2;
        // The text starts at 10 and gets width - 40 to fit in, which leaves a gap of 6 before the
        // cross at width - 24.
        text(fitted(window.title.IsEmpty() ? String("Untitled") : window.title, x - 20), 10, 0, kTitleHeight, kText,
             true);
        color(kMuted);
        cairo_move_to(context, x - 4, y - 4);
        cairo_line_to(context, x + 4, y + 4);
        cairo_move_to(context, x + 4, y - 4);
        cairo_line_to(context, x - 4, y + 4);
        stroke(1.5);
    }

    void paintMenuBar(const Window& window) {
        // The bar lies at negative heights, right above the gadgets, just as menuTitles places its
        // lines.
        const Int32 height = menuBarHeight(window);
        fill({0, -height, window.place.width, height}, kPanel);
        for (const auto& [title, place] : menuTitles(window))
            text(title.text, place.x, place.y, place.height, title.enabled ? kText : kMuted);
    }

    void paint(Gadget& gadget) {
        if (gadget.hidden || gadget.place.width < 1 || gadget.place.height < 1) return;
        cairo_save(context);
        // Clips add up, so a child can't draw beyond the groups around it.
        cairo_rectangle(context, gadget.place.x, gadget.place.y, gadget.place.width, gadget.place.height);
        cairo_clip(context);
        const Bool greyed = !gadget.enabled;
        // The gadget is drawn in full on a layer of its own and then laid down at 40 percent, so
        // parts that overlap don't shine through one another. A disabled gadget inside a disabled
        // group is dimmed twice, to 16 percent.
        if (greyed) cairo_push_group(context);
        paintContent(gadget);
        if (greyed) {
            // The layer has to be closed before the restore below, which belongs to the save made
            // before it was opened.
            cairo_pop_group_to_source(context);
            cairo_paint_with_alpha(context, 0.4);
        }
        cairo_restore(context);
    }

private:
    // True: that is all there is to show.
    Bool paintSeveral(const Gadget& gadget) {
        // Kinds that get false go on to their usual drawing; the check box is among them and has a
        // mark of its own for several values.
        const Rect& r = gadget.place;
        const String kSeveral = "(several values)";
        if (gadget.kind == Gadget::comboBox)
            combo(r, kSeveral);
        else if (gadget.isNumber() || gadget.kind == Gadget::editText || gadget.kind == Gadget::colorField)
            field(r, kSeveral);
        else
            return false;
        return true;
    }

    void paintContent(Gadget& gadget) {
        const Rect& r = gadget.place;
        // Comes before the switch so that a single value isn't shown as if it held for the whole
        // selection.
        if (gadget.hasSeveral && paintSeveral(gadget)) return;
        switch (gadget.kind) {
        case Gadget::group:
        case Gadget::scrollGroup:
            if (gadget.border) frame(gadget);
            // A folded group shows just its frame and title, with neither children nor scroll
            // bars.
            if (gadget.folded) break;
            // The origin isn't moved for scrolling, so the places of the children have to include
            // it already. The bars come afterwards and lie on top.
            for (const auto& child : gadget.children) paint(*child);
            if (gadget.scrolls()) scrollBars(gadget);
            break;
        case Gadget::tabGroup:
            tabs(gadget);
            break;
        case Gadget::staticText:
            text(fitted(gadget.text, r.width), r.x + 2, r.y, r.height, kText);
            break;
        case Gadget::button:
            box(r, kRaised);
            caption(fitted(gadget.text, r.width - 4), r);
            break;
        case Gadget::checkBox:
            checkBox({r.x + 1, r.y + (r.height - 14) / 2, 14, 14}, gadget);
            break;
        case Gadget::editText:
            field(r, oneLine(gadget.value.GetString()));
            break;
        case Gadget::multiLineText:
            lines(gadget);
            break;
        case Gadget::numberField:
            number(gadget, r);
            break;
        case Gadget::editSlider:
            slider(gadget);
            break;
        case Gadget::comboBox:
            combo(r, labelOf(gadget.choices, gadget.value.GetInt32()));
            break;
        case Gadget::colorField:
            // Brightness multiplies the stored numbers, before they are converted for the screen;
            // the other way round would give a different colour.
            swatch(r, toScreen(gadget.value.GetVector() * gadget.brightness, gadget.style));
            break;
        case Gadget::separator:
            // With a style the line is upright, without one it lies flat; both run through the
            // middle of the place.
            fill(gadget.style ? Rect{r.x + r.width / 2, r.y, 1, r.height} : Rect{r.x, r.y + r.height / 2, r.width, 1},
                 kEdge);
            break;
        case Gadget::listView:
            list(gadget);
            break;
        case Gadget::userArea:
            area(gadget);
            break;
        case Gadget::customGui:
            gui(gadget);
            break;
        }
    }

    // ---- Groups

    void frame(const Gadget& group) {
        const Rect& r = group.place;
        roundPath(r, 4);
        color(kEdge);
        stroke(1);
        if (group.foldable) foldMark(r.x + 12, r.y + 11, group.folded);
        if (!group.text.IsEmpty()) text(group.text, r.x + (group.foldable ? 22 : 8), r.y + 1, 20, kText, true);
    }

    // At the right edge, and below when the content is wider than its place.
    void scrollBars(const Gadget& gadget) {
        constexpr Int32 kWidth = kScrollBar - 2;
        const Rect &r = gadget.place, &seen = gadget.seen;
        if (gadget.contentHeight > seen.height) {
            // The share of the content in view sets both length and position. With 200 of 800 in
            // view part is 0.25, so the handle is 50 long, and at scrollY 400 it stands 100 down.
            const Float part = Float(seen.height) / gadget.contentHeight;
            const Rect bar{r.x + r.width - kWidth, r.y, kWidth, seen.height};
            fill(bar, kField);
            fill({bar.x + 1, bar.y + Int32(gadget.scrollY * part), kWidth - 2, Int32(bar.height * part)}, kEdge);
        }
        if (gadget.contentWidth > seen.width) {
            const Float part = Float(seen.width) / gadget.contentWidth;
            // As long as the visible width, so it stays clear of the upright bar.
            const Rect bar{r.x, r.y + r.height - kWidth, seen.width, kWidth};
            fill(bar, kField);
            fill({bar.x + Int32(gadget.scrollX * part), bar.y + 1, Int32(bar.width * part), kWidth - 2}, kEdge);
        }
    }

    void tabs(Gadget& group) {
        const Rect& r = group.place;
        const Int32 shown = group.value.GetInt32();
        // With a style the tabs are a drop-down, which names the shown page; tabTitles gives no
        // places for it.
        if (group.style) {
            for (const auto& page : group.children) {
                if (page->id == shown) combo({r.x, r.y, std::min(r.width, 240), 20}, tabName(group, *page));
            }
        } else {
            for (const auto& [page, name, place] : tabTitles(group, r.width)) {
                const Int32 x = r.x + place.x, y = r.y + place.y;
                // Drawn once for a line of tabs, at its first one, and before the tab itself, so
                // that the accent of the shown tab covers it.
                if (place.x == 0) fill({r.x, y + kTabHeight, r.width, 1}, kEdge);
                if (page == shown) {
                    fill({x, y, place.width, kTabHeight}, kRaised);
                    fill({x, y + kTabHeight - 1, place.width, 2}, kAccent);
                }
                text(name, x + 10, y, kTabHeight - 1, page == shown ? kText : kMuted);
            }
        }
        // When the value is the id of no page, the space below the tabs stays empty.
        for (const auto& page : group.children) {
            if (page->id == shown) paint(*page);
        }
    }

    // ---- Gadgets

    void caption(const String& value, const Rect& r) {
        // A text wider than the place would start left of it, so the button has its text fitted
        // first.
        text(value, r.x + (r.width - Int32(textWidth(value))) / 2, r.y, r.height, kText);
    }

    void checkBox(const Rect& mark, const Gadget& gadget) {
        if (gadget.hasSeveral) {
            checkMark(mark, false);
            // A short bar instead of a tick: 6 wide in the middle of a mark of 14.
            fill({mark.x + 4, mark.y + mark.height / 2 - 1, mark.width - 8, 2}, kText);
        } else {
            checkMark(mark, gadget.value.GetBool());
        }
        const Int32 start = mark.x + 20;
        text(fitted(gadget.text, gadget.place.x + gadget.place.width - start), start, gadget.place.y,
             gadget.place.height, kText);
    }

    // With three decimals, or as many as a step has.
    static String floatText(Float value, Float step) {
        constexpr Int32 kUsual = 3, kMost = 9;
        // A step of 0.0001 gives 0.1 at three decimals and 1 at four, so four are shown. The limit
        // is 0.5 and not 1 so that a product just below 1 through rounding doesn't add a decimal.
        // A step of 0 keeps the usual three, and kMost ends the search for tiny steps.
        Int32 decimals = kUsual;
        while (step > 0 && decimals < kMost && step * std::pow(10.0, decimals) < 0.5) ++decimals;
        if (decimals == kUsual) return String::FloatToString(value);
        const std::string text = String::FloatToString(value, decimals).ToUtf8();
        // Cuts the zeros at the end, and the point if nothing is left behind it: "0.2500" becomes
        // "0.25" and "2.0000" becomes "2".
        const std::size_t end = text.find_last_not_of('0');
        return text.substr(0, text[end] == '.' ? end : end + 1);
    }

    // A length is shown as it is stored, in units of the document.
    static String lengthUnit() {
        struct Unit {
            Float metres;
            const char* text;
        };
        // The space belongs to the unit, so a number without one ends cleanly.
        constexpr Unit kUnits[] = {{1000, " km"}, {1, " m"},       {0.01, " cm"},  {0.001, " mm"},
                                   {1e-6, " µm"}, {0.0254, " in"}, {0.3048, " ft"}};
        const BaseDocument* document = GetActiveDocument();
        const UnitScaleData* scale =
            document ? document->GetDataInstance()->GetCustomData<UnitScaleData>(documentParam::unitScale) : nullptr;
        // Centimetres when there is no active document or it has no unit scale.
        const Float metres = scale ? scale->GetFactor() : 0.01;
        // Compares the ratio and not the difference: a fixed tolerance of 1e-6 metres would be as
        // large as a whole µm. A factor that fits none of the units leaves the number bare.
        for (const Unit& each : kUnits)
            if (std::abs(metres / each.metres - 1) < 1e-6) return each.text;
        return "";
    }

    static String numberText(const Gadget& gadget) {
        // Whole numbers are shown without a unit, whatever the format says.
        if (gadget.value.GetType() == dataType::typeInt32) return String::IntToString(gadget.value.GetInt32());
        const String unitText = gadget.format == unit::unitLength  ? lengthUnit()
                                : gadget.format == unit::unitAngle ? "°"
                                                                   : "";
        // The three parts share one unit at the end, and the step has no say in their decimals.
        if (gadget.value.GetType() == dataType::typeVector) {
            const Vector v = gadget.value.GetVector();
            return String::FloatToString(v.x) + ",  " + String::FloatToString(v.y) + ",  " +
                   String::FloatToString(v.z) + unitText;
        }
        return floatText(gadget.value.GetFloat(), gadget.range.step) + unitText;
    }

    void number(const Gadget& gadget, const Rect& r) {
        // The place is a parameter of its own because a slider gives its number just the left part
        // of the gadget.
        field(r, numberText(gadget));
        if (!gadget.arrows) return;
        arrow(r.x + r.width - 9, r.y + r.height * 0.32, -3);
        arrow(r.x + r.width - 9, r.y + r.height * 0.68, 3);
    }

    void slider(const Gadget& gadget) {
        const Rect& r = gadget.place;
        const Int32 fieldWidth = std::min(60, r.width / 2);
        number(gadget, {r.x, r.y, fieldWidth, r.height});
        // The slider's own range counts if it is a real one, otherwise the range of the value.
        const Bool soft = gadget.range.sliderMaximum > gadget.range.sliderMinimum;
        const Float low = soft ? gadget.range.sliderMinimum : gadget.range.minimum;
        const Float high = soft ? gadget.range.sliderMaximum : gadget.range.maximum;
        // In a range of 0 to 200 a value of 50 gives 0.25. A value beyond the slider's range
        // leaves the knob at the end while the field still shows the number itself. An empty range
        // gives 0 instead of a division by zero.
        const Float part = high > low ? std::clamp((gadget.value.GetFloat() - low) / (high - low), 0.0, 1.0) : 0;
        // Ends 6 before the right edge, so the knob with its radius of 5 isn't clipped at full
        // value.
        const Rect bar{r.x + fieldWidth + 8, r.y + r.height / 2 - 2, std::max(r.width - fieldWidth - 14, 1), 4};
        box(bar, kField);
        fill({bar.x, bar.y + 1, Int32(bar.width * part), 2}, kAccent);
        cairo_arc(context, bar.x + bar.width * part, bar.y + 2, 5, 0, 2 * M_PI);
        color(kText);
        cairo_fill(context);
    }

    void combo(const Rect& r, const String& value) {
        box(r, kRaised);
        // The 24 kept free are for the margin of 6 on the left and the arrow on the right.
        text(fitted(value, r.width - 24), r.x + 6, r.y, r.height, kText);
        arrow(r.x + r.width - 11, r.y + r.height / 2.0, 4);
    }

    // A field can hold a colour of the active document, whose numbers may be linear.
    static Vector toScreen(const Vector& value, Int32 colorFlags) {
        constexpr Int32 kOfDocument = 8;
        // Without the flag, an active document or its linear workflow, the value passes unchanged.
        const BaseDocument* document = colorFlags & kOfDocument ? GetActiveDocument() : nullptr;
        const Bool isLinear = document && document->GetDataInstance()->GetInt32(documentParam::linearWorkflow) != 0;
        return isLinear ? TransformColor(value, colorCode::linearToSrgb) : value;
    }

    void swatch(const Rect& r, const Vector& value) {
        roundPath(r, 3);
        // Brightness can lift a part above 1; it is cut for the screen alone, and the gadget keeps
        // its value.
        cairo_set_source_rgb(context, std::clamp(value.x, 0.0, 1.0), std::clamp(value.y, 0.0, 1.0),
                             std::clamp(value.z, 0.0, 1.0));
        cairo_fill_preserve(context);
        color(kEdge);
        stroke(1);
    }

    void lines(const Gadget& gadget) {
        const Rect& r = gadget.place;
        box(r, kField);
        const String value = gadget.value.GetString();
        const Bool isNumbered = gadget.style == textStyle::textSource;
        const Int32 left = r.x + (isNumbered ? 36 : 5);
        // The line with the cursor is in view, with some in front of it.
        const Int32 fits = Int32((r.height - 6) / textHeight()),
                    first = gadget.line > fits ? gadget.line - fits / 2 : 1;
        Float y = r.y + 3 - (first - 1) * textHeight();
        for (Int32 start = 0, line = 1; start <= value.GetLength() && y < r.y + r.height; y += textHeight(), ++line) {
            const Int32 end = value.FindFirst("\n", start);
            if (line < first) {
                // With no further break, start goes past any length and ends the loop.
                start = end < 0 ? INT32_MAX : end + 1;
                continue;
            }
            // Filled before the text, which would be covered otherwise.
            if (line == gadget.line) fill({r.x + 1, Int32(y), r.width - 2, Int32(textHeight())}, kSelection);
            color(kMuted);
            if (isNumbered) drawText(context, String::IntToString(line), r.x + 5, y);
            color(kText);
            drawText(context, value.SubStr(start, end < 0 ? INT32_MAX : end - start), left, y);
            start = end < 0 ? INT32_MAX : end + 1;
            if (end < 0) break;
        }
    }

    void list(const Gadget& gadget) {
        const Rect& r = gadget.place;
        box(r, kField);
        // A gadget that no list view has been attached to shows an empty box.
        if (!gadget.list) return;
        constexpr Int32 kRow = 20;
        const BaseContainer& columns = gadget.list->columns;
        // Has to come before the rows are taken: it also brings first back into range after rows
        // were removed, and subspan must not start beyond the end. A height of 104 has room for 5
        // rows.
        gadget.list->bringIntoView((r.height - 4) / kRow);
        Int32 y = r.y + 2;
        // Goes on to the last row; those below the box fall to the clip set in paint.
        for (const ListRows::Row& row : std::span(gadget.list->rows).subspan(gadget.list->first)) {
            if (row.selected) fill({r.x + 1, y, r.width - 2, kRow}, kSelection);
            Int32 x = r.x + 6;
            for (Int32 i = 0; i < columns.GetCount(); ++i) {
                const Int32 id = columns.GetIndexId(i);
                // The container holds a column's type under the column's id, and the same id finds
                // the value in a row.
                switch (columns.GetIndexData(i)->GetInt32()) {
                case listColumn::listColumnCheck:
                    checkMark({x, y + 3, 14, 14}, row.values.GetBool(id));
                    break;
                case listColumn::LV_COLUMN_BMP:
                    if (const BaseBitmap* icon = findIcon(row.values.GetInt32(id)))
                        paintBitmap(context, *icon, {x, y + 2, 16, 16}, {0, 0, icon->GetBw(), icon->GetBh()}, true);
                    break;
                case listColumn::LV_COLUMN_TEXT: {
                    const String value = row.values.GetString(id);
                    text(value, x, y, kRow, kText);
                    // Together with the 22 added below, a column takes its text's width, or 100 if
                    // that is more, plus 10: a text of 150 takes 160. The width is measured row by
                    // row, so a long text pushes on the later columns of its own row.
                    x += std::max(Int32(textWidth(value)), 100) - 12;
                    break;
                }
                default:
                    // Takes back the step below, so that such a column leaves no gap.
                    x -= 22; // values that are only kept
                }
                x += 22;
            }
            y += kRow;
        }
    }

    void area(const Gadget& gadget) {
        if (!gadget.area) return fill(gadget.place, kField);
        cairo_surface_t* surface = AreaAccess::state(*gadget.area).surface;
        // A user area without a surface leaves the background as it is.
        if (!surface) return;
        // The area's finished picture is laid down in its own size, and the clip cuts what is too
        // much.
        cairo_set_source_surface(context, surface, gadget.place.x, gadget.place.y);
        cairo_paint(context);
    }

    // ---- Custom GUIs

    void gui(Gadget& gadget) {
        // A GUI with a user area is shown through that area's surface. The others are told apart
        // by class; a missing GUI or a class without a branch draws nothing.
        if (gadget.area) return area(gadget);
        const Rect& r = gadget.place;
        if (const auto* inner = dynamic_cast<SubDialog*>(gadget.gui.get())) {
            if (Layout* layout = DialogAccess::state(*inner).layout.get()) {
                // The children of the inner dialog go through the same paint, so the clip and
                // greying of this gadget hold for them too.
                for (const auto& child : layout->root.children) paint(*child);
            }
            if (gadget.scrolls()) scrollBars(gadget);
        } else if (const auto* button = dynamic_cast<BitmapButtonGui*>(gadget.gui.get())) {
            if (button->GetToggle()) box(r, kSelection);
            const BaseBitmap* image = DialogAccess::image(*button);
            if (!image) return box(r, kRaised);
            const Rect own = DialogAccess::imagePlace(*button);
            // Width and height are limited separately, so a picture too large in one direction is
            // squeezed in that one. What is smaller gets centred.
            const Int32 width = std::min(own.width, r.width), height = std::min(own.height, r.height);
            paintBitmap(context, *image, {r.x + (r.width - width) / 2, r.y + (r.height - height) / 2, width, height},
                        {0, 0, image->GetBw(), image->GetBh()}, image->GetInternalChannel() != nullptr);
        } else if (const auto* link = dynamic_cast<LinkBoxGui*>(gadget.gui.get())) {
            const BaseList2D* node = link->GetLink(nullptr);
            field(r, node ? node->GetName() : String("(none)"), node ? kText : kMuted);
        } else if (auto* nodes = dynamic_cast<InExcludeGui*>(gadget.gui.get())) {
            box(r, kField);
            // Held in a variable because data points into it during the loop.
            const GeData value = nodes->GetData();
            const auto* data = value.GetCustomData<InExcludeData>();
            // The test for data stands in the condition, so a value of another kind gives an empty
            // box. An object that can't be found keeps its line as "(gone)", and flags of 0 grey
            // the name.
            for (Int32 i = 0; data && i < data->GetObjectCount(); ++i) {
                const BaseList2D* node = data->ObjectFromIndex(nullptr, i);
                text(node ? node->GetName() : String("(gone)"), r.x + 6, r.y + 2 + i * 18, 18,
                     data->GetFlags(i) ? kText : kMuted);
            }
        } else if (const auto* page = dynamic_cast<HtmlViewGui*>(gadget.gui.get())) {
            box(r, kField);
            text(DialogAccess::url(*page), r.x + 6, r.y + 2, 18, kAccent);
        }
    }
};

} // namespace

// Gadgets that sit in the menu line need the bar even without menus; menuBarHeight then gives the
// height of one line.
static Bool hasMenuBar(const Window& window) {
    const auto& gadgets = window.layout->root.children;
    return !window.menu.items.empty() ||
           std::any_of(gadgets.begin(), gadgets.end(), [](const auto& each) { return each->inMenuLine; });
}
static Bool hasTitle(const Window& window) {
    return window.type != dialogType::DLG_TYPE_ASYNC_POPUP_RESIZEABLE;
}

// The height above the gadgets, which window.place.height doesn't contain. It is the distance by
// which paintWindow moves the origin, so window positions have to be shifted by the same amount to
// match gadget places.
Int32 frameHeight(const Window& window) {
    return (hasTitle(window) ? kTitleHeight : 0) + (hasMenuBar(window) ? menuBarHeight(window) : 0);
}

Surface paintWindow(Window& window, Bool unfolded) {
    const Rect before = window.place;
    // Comes before the height is taken, because the layout can change the window's width and with
    // it the number of menu lines.
    if (unfolded) layOut(window, true);
    const Int32 top = frameHeight(window);
    Surface surface = makeSurface(window.place.width, window.place.height + top);
    cairo_t* context = cairo_create(surface.get());
    Painter painter(context);
    const Vector background = GetGuiColor(hostColor::colorBackground);
    cairo_set_source_rgb(context, background.x, background.y, background.z);
    cairo_paint(context);
    if (hasTitle(window)) painter.paintFrame(window);
    // From here on 0 is the top of the gadgets; the title bar had to be painted before.
    cairo_translate(context, 0, top);
    if (hasMenuBar(window)) painter.paintMenuBar(window);
    for (const auto& child : window.layout->root.children) painter.paint(*child);
    // Ends the painter's context; the surface has its own owner and goes to the caller.
    cairo_destroy(context);
    if (unfolded) {
        // The old size has to be back before the layout runs again, so that the gadgets return to
        // the places they have on the screen.
        window.place = before;
        layOut(window);
    }
    return surface;
}
