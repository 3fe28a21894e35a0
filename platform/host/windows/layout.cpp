// How much room gadgets want, and where they come to lie.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

#include "c4d/bitmap.h"
#include "platform/host/bitmaps/fonts.h"
#include "platform/host/windows/gadget.h"
#include "platform/host/windows/painting.h"

namespace {

struct Size {
    Int32 width = 0, height = 0;
};

constexpr Int32 kLine = 20;  // height of a field
constexpr Int32 kTitle = 20; // of a titled border
constexpr Int32 kMargin = 6; // inside a border

// Rounded up, so that a text of 30.2 gets 31 and its last letter is not cut.
Int32 widthOf(const String& text) {
    return Int32(std::ceil(textWidth(text)));
}

Bool scalesWidth(const Gadget& gadget) {
    return gadget.flags & layoutFlag::scaleWidth;
}
Bool scalesHeight(const Gadget& gadget) {
    return gadget.flags & layoutFlag::scaleHeight;
}

// The children of a group in their cells.
struct Grid {
    // The cells are filled row by row. When just a number of rows is given, the columns follow
    // from it, rounded up: 5 children in 2 rows give (5 + 1) / 2 = 3 columns. The rows are then
    // counted anew, so 4 children in 3 rows end up as 2 columns and 2 rows.
    explicit Grid(const Gadget& group) {
        for (const auto& child : group.children) {
            if (!child->hidden && !child->inMenuLine) shown.push_back(child.get());
        }
        const Int32 count = Int32(shown.size());
        columns = group.columns > 0 ? group.columns : group.rows > 0 ? (count + group.rows - 1) / group.rows : 1;
        // No more columns than children, so that none stays empty, and at least one, since the
        // rows and both functions below divide by it. An empty group has 1 column and 0 rows.
        columns = std::clamp(columns, 1, std::max(count, 1));
        rows = (count + columns - 1) / columns;
    }
    Int32 columnOf(std::size_t i) const { return Int32(i) % columns; }
    Int32 rowOf(std::size_t i) const { return Int32(i) / columns; }

    std::vector<Gadget*> shown;
    Int32 columns = 1, rows = 0;
};

class Layouter {
public:
    // `least`: texts may be cut, and user areas have the size that they cannot do without.
    enum Measure { plain, unfolded, least };

    explicit Layouter(Measure measure) : measure(measure) {}

    // Measures from the inside out: content() comes back here for what is in a group or an
    // embedded layout. It has to run before place() on the same Layouter, which reads the sizes
    // that are kept here.
    Size natural(Gadget& gadget) {
        Size size = content(gadget);
        if (measure == least) {
            // What holds other gadgets, and an area, answers with its own least size. Any other
            // gadget may shrink to no width but keeps its height. These sizes are returned without
            // being kept, so a Layouter that measures `least` is not fit for placing.
            const Bool shrinks = gadget.isGroup() || gadget.area || innerLayout(gadget);
            return shrinks ? size : Size{0, std::max(size.height, gadget.minHeight)};
        }
        size.width = std::max(size.width, gadget.minWidth);
        size.height = std::max(size.height, gadget.minHeight);
        return sizes[&gadget] = size;
    }

    // Gives a gadget its place in a cell, by its flags.
    void putInto(Gadget& gadget, Rect cell) {
        const Size size = sizes[&gadget];
        // With both flags the gadget fills the cell. Otherwise it gets no more than it wants, and
        // the flags say where the spare room goes: for 60 wanted in a cell of 100 the start moves
        // by 40 when it is aligned to the far side, by 0 to the near one, and by 20 with neither.
        // A cell that is too small cuts the length.
        const auto fit = [](Int32 flags, Int32 both, Int32 last, Int32& start, Int32& length, Int32 wanted) {
            if ((flags & both) == both) return;
            const Int32 spare = std::max(length - wanted, 0);
            start += flags & last ? spare : flags & both ? 0 : spare / 2;
            length = std::min(length, wanted);
        };
        fit(gadget.flags, layoutFlag::fitWidth, layoutFlag::fitWidth & ~layoutFlag::alignLeft, cell.x, cell.width,
            size.width);
        fit(gadget.flags, layoutFlag::fitHeight, layoutFlag::fitHeight & ~layoutFlag::alignTop, cell.y, cell.height,
            size.height);
        place(gadget, cell);
    }

    // Hands a place down the tree. A gadget without content ends here, as does a folded group,
    // whose children were not measured either and keep the places they had.
    void place(Gadget& gadget, const Rect& rect) {
        gadget.place = rect;
        if (gadget.area) sizeArea(*gadget.area, rect.width, rect.height);
        Layout* inner = innerLayout(gadget);
        if ((!inner && !gadget.isGroup()) || gadget.folded) return;
        Rect inside = inner ? rect : insideOf(gadget, rect);
        // Has to come before the children are placed: it moves and enlarges the rectangle in which
        // they are laid out.
        if (gadget.scrolls()) inside = scrolled(gadget, inside);
        if (inner) return placeChildren(inner->root, inside);
        if (gadget.kind != Gadget::tabGroup) return placeChildren(gadget, inside);
        // The pages lie on top of each other, and those behind get their places too.
        for (const auto& page : gadget.children) place(*page, inside);
    }

private:
    static Layout* innerLayout(const Gadget& gadget) {
        const auto* inner = dynamic_cast<SubDialog*>(gadget.gui.get());
        return inner ? DialogAccess::state(*inner).layout.get() : nullptr;
    }

    // The content is as large as it has to be, and moved by what the user has scrolled.
    Rect scrolled(Gadget& gadget, Rect inside) {
        // Noted by scrollable() while measuring, before the size was cut down for the gadget
        // itself.
        const Size content = contentSizes[&gadget];
        // Fields get narrower first; those of the attribute view as far as it takes.
        const Int32 least = gadget.isGroup() ? sum(tightWidths(Grid(gadget)), gadget.gapX) : 0;
        // Measuring took the tabs to stand in one line. In the real width they may need several,
        // which makes the content higher. The width is taken as if the vertical bar were there.
        const Int32 whole = content.height + moreTabs(gadget, std::max(least, inside.width - kScrollBar));
        // Each bar takes room from the other direction, so the order counts. With 100 x 50 inside,
        // least 95 and a content height of 60, the vertical bar leaves 90 for 95: the horizontal
        // bar is needed too and the height falls to 40. The next test uses that lower height, so a
        // content of 45 that fitted into 50 gets its vertical bar as well.
        if (least > inside.width - (whole > inside.height ? kScrollBar : 0))
            inside.height = std::max(inside.height - kScrollBar, 0);
        if (whole > inside.height) inside.width = std::max(inside.width - kScrollBar, 0);
        const Int32 width = std::max(least, inside.width), height = std::max(whole, inside.height);
        gadget.contentWidth = width;
        gadget.contentHeight = height;
        gadget.seen = inside;
        // What was scrolled before is kept as far as the content still reaches. The upper limits
        // cannot be negative, since the content is made at least as large as the part that is
        // seen.
        gadget.scrollX = std::clamp(gadget.scrollX, 0, width - inside.width);
        gadget.scrollY = std::clamp(gadget.scrollY, 0, height - inside.height);
        // The offset goes into the places of the children themselves, so a changed scroll position
        // shows in them after the next layout, not before.
        return {inside.x - gadget.scrollX, inside.y - gadget.scrollY, width, height};
    }

    // The group asks its surroundings for at most 120 x 80, however much is in it: 300 x 50
    // becomes 120 x 50. The whole size is kept for scrolled().
    Size scrollable(const Gadget& gadget, const Size& whole) {
        contentSizes[&gadget] = whole;
        return measure == unfolded ? whole : Size{std::min(whole.width, 120), std::min(whole.height, 80)};
    }

    // The size by what a gadget shows, before natural() applies the minimum that was set for it.
    // tightWidth() relies on this to learn how wide the bare words are.
    Size content(Gadget& gadget) {
        switch (gadget.kind) {
        case Gadget::group:
            return framed(gadget, gadget.folded ? Size{widthOf(gadget.text) + 24, 0} : grid(gadget));
        case Gadget::scrollGroup:
            return scrollable(gadget, grid(gadget));
        case Gadget::tabGroup:
            return framed(gadget, pages(gadget));
        case Gadget::staticText:
            return {widthOf(gadget.text) + 4, gadget.text.IsEmpty() && !gadget.id ? 0 : kLine}; // a text may come later
        case Gadget::button:
            return {widthOf(gadget.text) + 20, kLine + 2};
        case Gadget::checkBox:
            return {widthOf(gadget.text) + (gadget.text.IsEmpty() ? 16 : 22), kLine};
        case Gadget::editText:
            return {100, kLine};
        case Gadget::multiLineText:
            return {200, 3 * kLine};
        case Gadget::numberField:
            return {gadget.arrows ? 70 : 56, kLine};
        case Gadget::editSlider:
            return {160, kLine};
        case Gadget::comboBox: {
            // The longest choice decides, within 40 and 200: a longest text of 90 gives 116, one
            // of 250 gives 226.
            Int32 width = 40;
            for (const Gadget::Choice& choice : gadget.choices) width = std::max(width, widthOf(choice.text));
            return {std::min(width, 200) + 26, kLine};
        }
        case Gadget::colorField:
            return {60, kLine};
        case Gadget::separator:
            return {};
        case Gadget::listView:
            return {120, 4 * kLine};
        case Gadget::userArea:
            return ofArea(gadget);
        case Gadget::customGui:
            return ofGui(gadget);
        }
        return {};
    }

    // Asks the area itself each time, so its answer may differ from one layout to the next. A
    // gadget that has no area yet wants nothing.
    Size ofArea(const Gadget& gadget) const {
        Size size;
        if (gadget.area) gadget.area->GetMinSize(size.width, size.height);
        return size;
    }

    Size ofGui(const Gadget& gadget) {
        // The gadgets of an embedded layout are measured by the same Layouter, so that place()
        // finds their sizes when it goes on into them.
        if (Layout* inner = innerLayout(gadget)) {
            const Size whole = natural(inner->root);
            return gadget.scrolls() ? scrollable(gadget, whole) : whole;
        }
        if (const auto* button = dynamic_cast<BitmapButtonGui*>(gadget.gui.get())) {
            constexpr Int32 kBorder = 4;
            if (!DialogAccess::image(*button)) return {kLine, kLine};
            const Rect image = DialogAccess::imagePlace(*button);
            return {image.width + kBorder, image.height + kBorder};
        }
        return gadget.gui && gadget.gui->GetGuiId() == customGui::guiLinkBox ? Size{140, kLine} : Size{160, 5 * kLine};
    }

    // A column is as wide as its widest child and a row as high as its highest, with gaps between
    // them but not around them.
    Size grid(Gadget& group) {
        const Grid cells(group);
        std::vector<Int32> widths(cells.columns), heights(cells.rows);
        for (std::size_t i = 0; i < cells.shown.size(); ++i) {
            const Size size = natural(*cells.shown[i]);
            Int32& width = widths[cells.columnOf(i)];
            Int32& height = heights[cells.rowOf(i)];
            width = std::max(width, size.width);
            height = std::max(height, size.height);
        }
        // These take no cell and add nothing to the sum, but what is inside them has to be
        // measured for when layOut() places them above the window.
        for (const auto& child : group.children) {
            if (child->inMenuLine) natural(*child);
        }
        return {sum(widths, group.gapX), sum(heights, group.gapY)};
    }

    // The value of a tab group is the id of its page in front. Null when no page has that id;
    // pages() then gives no size.
    static Gadget* shownPage(const Gadget& tabs) {
        const auto isShown = [&](const auto& page) { return page->id == tabs.value.GetInt32(); };
        const auto found = std::ranges::find_if(tabs.children, isShown);
        return found == tabs.children.end() ? nullptr : found->get();
    }

    Size pages(Gadget& tabs) {
        Size size;
        for (const auto& page : tabs.children) {
            // Pages behind are measured as well, because place() lays them out together with the
            // shown one.
            const Size one = natural(*page);
            if (page.get() == shownPage(tabs)) size = one; // it decides
        }
        return size;
    }

    // The height of the lines of tabs beyond the first.
    static Int32 moreTabs(const Gadget& group, Int32 width) {
        // The difference between the top at this width and the top with unlimited width, which is
        // what framed() has counted. Groups inside add theirs; of a tab group just the shown page,
        // as its size alone was counted.
        Int32 more = topOf(group, width) - topOf(group);
        for (const auto& child : group.children)
            if (child->isGroup() && (group.kind != Gadget::tabGroup || child.get() == shownPage(group)))
                more += moreTabs(*child, width);
        return more;
    }

    // The reverse of framed(): a titled border of 200 x 100 without extra space leaves 188 x 72,
    // that is 6 on each side, 22 above and 6 below. Here the real width counts, so several lines
    // of tabs leave less height. It ends at 0 when the frame is larger than the rectangle.
    static Rect insideOf(const Gadget& group, const Rect& rect) {
        const Int32 top = topOf(group, rect.width), side = group.border ? kMargin : 0;
        return {rect.x + side + group.space[0], rect.y + top + group.space[1],
                std::max(rect.width - 2 * side - group.space[0] - group.space[2], 0),
                std::max(rect.height - top - side - group.space[1] - group.space[3], 0)};
    }

    // Where the content begins below the upper edge: under the last line of tabs, or 22 below a
    // titled border, 6 below a plain one, 0 without. The default width gives tabs no reason to
    // wrap.
    static Int32 topOf(const Gadget& group, Int32 width = INT32_MAX) {
        if (group.kind == Gadget::tabGroup) {
            const std::vector<TabTitle> titles = tabTitles(group, width);
            return (titles.empty() ? 0 : titles.back().place.y) + kTabHeight + 3;
        }
        return group.border ? (group.text.IsEmpty() ? kMargin : kTitle + 2) : 0;
    }

    static Size framed(const Gadget& group, const Size& size) {
        const Int32 side = group.border ? kMargin : 0;
        return {size.width + 2 * side + group.space[0] + group.space[2],
                size.height + topOf(group) + side + group.space[1] + group.space[3]};
    }

    // Spreads what is left over the lines that scale, by the weights that the user has set.
    static void stretch(std::vector<Int32>& lengths, const std::vector<Bool>& scales, Int32 gap, Int32 room,
                        const std::vector<Float>& weights) {
        // Weights replace the natural lengths altogether: 206 with a gap of 6, weighted 1 and 3,
        // becomes 50 and 150. They count just when there is one for each line; otherwise the room
        // is spread as below. A sum of 0 leaves the lengths as they are.
        if (!weights.empty() && weights.size() == lengths.size()) {
            const Float sum = std::accumulate(weights.begin(), weights.end(), 0.0);
            const Int32 total = room - gap * (Int32(lengths.size()) - 1);
            for (std::size_t i = 0; i < lengths.size() && sum > 0; ++i) lengths[i] = Int32(total * weights[i] / sum);
            return;
        }
        // Negative when the lines need more than there is; those that scale are then shortened,
        // down to 0 at most.
        Int32 left = room - sum(lengths, gap), lines = Int32(std::count(scales.begin(), scales.end(), true));
        for (std::size_t i = 0; i < lengths.size(); ++i) {
            if (!scales[i]) continue;
            // Dividing the rest anew by the lines still to come loses nothing to rounding: 10 over
            // three lines gives 3, 3 and 4.
            const Int32 part = left / lines--;
            lengths[i] = std::max(lengths[i] + part, 0);
            left -= part;
        }
    }

    // ---- Narrow windows

    // What a gadget can do with: its words stay whole, but labels lose room that only aligns what follows them.
    Int32 tightWidth(Gadget& gadget) {
        constexpr Int32 kField = 56;
        constexpr Float kLabel = 0.6;
        // Read from the measuring before, so natural() must have seen this gadget.
        const Int32 wanted = sizes[&gadget].width;
        switch (gadget.kind) {
        case Gadget::group:
            if (gadget.folded) return wanted;
            return framed(gadget, {sum(tightWidths(Grid(gadget)), gadget.gapX), 0}).width;
        case Gadget::tabGroup:
            return framed(gadget, {shownPage(gadget) ? tightWidth(*shownPage(gadget)) : 0, 0}).width;
        case Gadget::staticText:
            // A label with a minimum width of 100 may go down to 60, but not below its text: one
            // that needs 84 stays at 84.
            return std::max(content(gadget).width, Int32(gadget.minWidth * kLabel));
        case Gadget::button:
        case Gadget::checkBox:
            return content(gadget).width;
        case Gadget::userArea:
            // An area gets what it asks for, but at least 56, unless it was no wider than that to
            // begin with.
            return std::min(wanted, std::max(ofArea(gadget).width, kField));
        case Gadget::customGui:
            if (Layout* inner = innerLayout(gadget)) return std::min(wanted, tightWidth(inner->root));
            return dynamic_cast<BitmapButtonGui*>(gadget.gui.get()) ? wanted : std::min(wanted, kField);
        default:
            return std::min(wanted, kField);
        }
    }

    // The same columns as in grid(), each as narrow as its most demanding child allows. The gaps
    // are left to the caller.
    std::vector<Int32> tightWidths(const Grid& cells) {
        std::vector<Int32> widths(cells.columns);
        for (std::size_t i = 0; i < cells.shown.size(); ++i) {
            Int32& width = widths[cells.columnOf(i)];
            width = std::max(width, tightWidth(*cells.shown[i]));
        }
        return widths;
    }

    // Gaps count between the lengths: three of 10 with a gap of 4 make 38, and an empty list makes
    // 0.
    static Int32 sum(const std::vector<Int32>& lengths, Int32 gap = 0) {
        return std::accumulate(lengths.begin(), lengths.end(), gap * std::max(Int32(lengths.size()) - 1, 0));
    }

    // The longest gives way first, and none below what it needs.
    static std::vector<Int32> shorten(const std::vector<Int32>& lengths, const std::vector<Int32>& needed, Int32 room) {
        // Searches by halving for the greatest common limit with which the sum still fits. Lengths
        // of 100, 60 and 30 that need 20 each, in a room of 150, get the limit 60 and become 60,
        // 60 and 30. The room is meant without gaps.
        std::vector<Int32> cut = lengths;
        Int32 fits = 0, tooLong = sum(lengths) + 1;
        while (tooLong - fits > 1) {
            const Int32 most = (fits + tooLong) / 2;
            for (std::size_t i = 0; i < cut.size(); ++i) cut[i] = std::min(lengths[i], std::max(needed[i], most));
            (sum(cut) <= room ? fits : tooLong) = most;
        }
        // The last limit tried may have been too long, so the lengths are taken once more from the
        // one that fits. When even the needed lengths exceed the room, `fits` is still 0 and the
        // result stays too long; squeeze() then goes on with lower needs.
        for (std::size_t i = 0; i < cut.size(); ++i) cut[i] = std::min(lengths[i], std::max(needed[i], fits));
        return cut;
    }

    // What stands in the columns of a group: widths of labels and of pictures, else 0, and the room that fields ask
    // for.
    struct Columns {
        std::vector<Int32> labels, pictures;
        Int32 fields = 0;
    };
    static Columns readColumns(const Grid& cells, const std::vector<Int32>& widths) {
        constexpr Int32 kShort = 110;
        Columns columns{std::vector<Int32>(widths.size()), std::vector<Int32>(widths.size())};
        // The first row speaks for the group, so here the index of a child is also its column. The
        // widths are those of whole columns, over all rows.
        for (std::size_t i = 0; i < cells.shown.size() && cells.rowOf(i) == 0; ++i) {
            const Gadget& gadget = *cells.shown[i];
            // A field that scales asks for 110 even if its natural width is less, as it is meant
            // to grow. Others ask for their own width, up to 110.
            const Bool grows = scalesWidth(gadget) && gadget.kind != Gadget::button;
            if (gadget.kind == Gadget::staticText)
                columns.labels[i] = widths[i];
            else
                columns.fields += grows ? kShort : std::min(widths[i], kShort);
            if (dynamic_cast<const BitmapButtonGui*>(gadget.gui.get())) columns.pictures[i] = widths[i];
        }
        return columns;
    }

    // Fields give way until they are short, then the labels beside them: by the same length in each row of a page, so
    // that its fields stay in line. At last texts are cut, but no pictures.
    void squeeze(const Grid& cells, std::vector<Int32>& widths, Int32 room) {
        Columns columns = readColumns(cells, widths);
        const Int32 labels = sum(columns.labels);
        // This can hold although the natural widths fit. A label of 120 beside a growing field of
        // 56 has room in 200, but 120 + 110 is more, so the label goes down to 90 if its text
        // allows. stretch() then brings the field to 110.
        const Bool crowdsFields = labels > 0 && labels + columns.fields > room;
        if (!crowdsFields && sum(widths) <= room) return;
        const std::vector<Int32> tight = tightWidths(cells);
        if (crowdsFields) columns.labels = shorten(columns.labels, tight, room - columns.fields);
        std::vector<Int32> needed = tight;
        // The labels have had their turn, so their width is now also what they need, and the next
        // step takes from the fields first.
        for (std::size_t i = 0; i < widths.size(); ++i)
            if (columns.labels[i] > 0) needed[i] = widths[i] = columns.labels[i];
        // Three rounds with ever lower needs: fields down to their tight width, then labels to
        // theirs, then everything but pictures down to 0. A round changes nothing once the widths
        // fit.
        for (const std::vector<Int32>& least : {needed, tight, columns.pictures}) widths = shorten(widths, least, room);
    }

    void placeChildren(Gadget& group, const Rect& rect) {
        const Grid cells(group);
        std::vector<Int32> widths(cells.columns), heights(cells.rows);
        std::vector<Bool> wide(cells.columns), high(cells.rows);
        for (std::size_t i = 0; i < cells.shown.size(); ++i) {
            const Gadget& child = *cells.shown[i];
            const Int32 column = cells.columnOf(i), row = cells.rowOf(i);
            widths[column] = std::max(widths[column], sizes[&child].width);
            heights[row] = std::max(heights[row], sizes[&child].height);
            // One child that scales is enough to make its whole column or row grow.
            if (scalesWidth(child)) wide[column] = true;
            if (scalesHeight(child)) high[row] = true;
        }
        const Bool inRow = cells.rows == 1;
        const std::vector<Float> none;
        // Weights belong to the columns of a single row, else to the rows. Weighted columns are
        // not squeezed, since stretch() sets their widths from the room alone. In other cases
        // squeezing comes first, so that stretch() works with widths already cut to the room.
        if (!inRow || group.weights.empty()) squeeze(cells, widths, rect.width - group.gapX * (cells.columns - 1));
        stretch(widths, wide, group.gapX, rect.width, inRow ? group.weights : none);
        stretch(heights, high, group.gapY, rect.height, inRow ? none : group.weights);
        Int32 y = rect.y;
        for (Int32 row = 0; row < cells.rows; ++row) {
            Int32 x = rect.x;
            for (Int32 column = 0; column < cells.columns; ++column) {
                const std::size_t i = std::size_t(row) * cells.columns + column;
                // The last row may have fewer children than columns: 5 in 3 columns leave the cell
                // with index 5 empty.
                if (i < cells.shown.size()) putInto(*cells.shown[i], {x, y, widths[column], heights[row]});
                x += widths[column] + group.gapX;
            }
            y += heights[row] + group.gapY;
        }
    }

    const Measure measure;
    // Filled by natural() and read when placing. The keys are plain pointers, so the gadgets have
    // to live as long as the Layouter; layOut() makes new ones each time.
    std::unordered_map<const Gadget*, Size> sizes, contentSizes;
};

} // namespace

// A gadget comes before what is in it, and the root of an embedded layout is visited like any
// other. `visit` must not add or remove children in a list that is being walked, as that would
// invalidate the loop.
void forEachGadget(Gadget& root, const std::function<void(Gadget&)>& visit) {
    visit(root);
    if (const auto* inner = dynamic_cast<SubDialog*>(root.gui.get())) {
        if (Layout* layout = DialogAccess::state(*inner).layout.get()) forEachGadget(layout->root, visit);
    }
    for (const auto& child : root.children) forEachGadget(*child, visit);
}

void layOut(Window& window, Bool unfolded) {
    constexpr Int32 kSpace = 6; // around everything
    // A reference of its own keeps the gadgets alive to the end, even if `window.layout` is
    // replaced while areas are asked and resized.
    const std::shared_ptr<Layout> layout = window.layout;
    Layouter layouter(unfolded ? Layouter::unfolded : Layouter::plain);
    const Size wanted = layouter.natural(layout->root);
    const Size least = Layouter(Layouter::least).natural(layout->root);
    // A window opens large enough, and keeps that size, or the one that the user gives it, as far as its areas allow.
    const auto length = [&](Int32& asked, Int32 natural, Int32 smallest) {
        const Int32 whole = natural + 2 * kSpace;
        if (unfolded || asked <= 0) return std::max(asked, whole);
        // Before the window is ready, the asked size is raised for good: 300 with a natural 400
        // becomes 412.
        if (!window.ready) asked = std::max(asked, whole);
        // Here the asked size itself stays as it is. With a least width of 150, a window asked to
        // be 100 is 162 wide, and returns to 100 once its areas allow it.
        return std::max(asked, smallest + 2 * kSpace);
    };
    window.place.width = length(window.askedWidth, wanted.width, least.width);
    window.place.height = length(window.askedHeight, wanted.height, least.height);
    layouter.place(layout->root, {kSpace, kSpace, window.place.width - 2 * kSpace, window.place.height - 2 * kSpace});

    Int32 besideMenus = 0;
    for (const auto& child : layout->root.children)
        if (child->inMenuLine) besideMenus += layouter.natural(*child).width + kSpace;
    // Goes up but not down, so the room stays when a gadget there gets narrower later.
    window.besideMenus = std::max(window.besideMenus, besideMenus);
    const std::vector<MenuTitle> menus = menuTitles(window);
    const Int32 menusEnd = menus.empty() ? 0 : menus.back().place.x + menus.back().place.width;
    Int32 right = window.place.width - kSpace;
    for (const auto& child : layout->root.children) {
        if (!child->inMenuLine) continue;
        // From the right edge to the left, but not over the menus. In a window of 500 a gadget
        // without minimum width would start at 494 - 200 = 294; if the menus end at 320 it starts
        // there and is 174 wide.
        right -= child->minWidth > 0 ? child->minWidth : 200;
        const Int32 left = std::max(right, menusEnd);
        layouter.place(*child,
                       {left, -kMenuBarHeight, std::max(window.place.width - kSpace - left, 0), kMenuBarHeight});
    }
}

// Goes outwards from the gadget and moves each scrolling group around it. It works with the places
// of the last layout, so there has to have been one.
void scrollTo(Gadget& gadget) {
    Bool moved = false;
    for (Gadget* outer = &gadget; outer;) {
        Gadget* around = outer->parent;
        // The root of an embedded layout has no parent; the way leads on through the gadget that
        // shows the custom GUI. Without an owner, once it is closed, the walk ends here.
        if (!around) around = outer->layout->owner ? DialogAccess::state(*outer->layout->owner).outer : nullptr;
        if (around && around->scrolls()) {
            const auto shift = [&](Int32 start, Int32 length, Int32 from, Int32 room, Int32& scroll) {
                const Int32 before = scroll;
                // Just as far as needed: a gadget from 120 to 150 in a room from 0 to 100 scrolls
                // by 50, and one that starts 10 before the room scrolls back by 10. The limits are
                // applied by scrolled() in the next layout.
                if (start + length > from + room) scroll += start + length - from - room;
                if (start < from) scroll -= from - start;
                moved |= scroll != before;
            };
            const Rect &place = gadget.place, &room = around->seen;
            shift(place.y, place.height, room.y, room.height, around->scrollY);
            shift(place.x, place.width, room.x, room.width, around->scrollX);
        }
        // Further out it is the scrolling group itself, no longer the gadget, that is brought into
        // view.
        outer = around;
    }
    // Places include the scroll offset, so a move calls for a new layout. When nothing has moved,
    // or the window is closed, that is spared.
    Window* window = moved && gadget.layout->owner ? windowOf(*gadget.layout->owner) : nullptr;
    if (window) layOut(*window);
}
