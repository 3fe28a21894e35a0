// Places boxes side by side.
#include "core/nodes/shaderTree.h"
#include "nodeEditor/canvas/boxGraph.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace {

struct Source {
    GuiBox* box;
    Float height; // of the wire's end
};

// What feeds a box, as it is shown; a closed group is fed through its members.
std::vector<Source> findSources(const BoxGraph& canvas, GuiBox& box) {
    std::vector<Source> sources;
    const auto add = [&](Int32 boxId, Float height) {
        GuiBox* source = canvas.getShownBox(canvas.findBoxById(boxId));
        if (source && source != &box) sources.push_back({source, height});
    };
    for (const BoxPin& row : box.rows)
        if (row.kind == BoxPin::input && row.isConnected()) add(row.sourceBoxId, box.pinPosition(row).y);
    for (const BoxConnection& line : canvas.lines)
        if (box.isGroup() && canvas.getShownBox(canvas.findBoxById(line.toBoxId)) == &box) add(line.fromBoxId, box.y);
    return sources;
}

using BoxSet = BoxGraph::BoxSet;

BoxSet collectTree(const BoxGraph& canvas, GuiBox& root, Bool onlyNew) {
    BoxSet tree{&root};
    std::vector<GuiBox*> reached{&root};
    for (std::size_t i = 0; i < reached.size(); ++i)
        for (const auto& [source, height] : findSources(canvas, *reached[i]))
            if ((!onlyNew || source->noStoredLayout) && tree.insert(source).second) reached.push_back(source);
    return tree;
}

// What feeds a box stands in a column to its left, from the height of the first wire down, or below what stands there.
// Below each of these boxes there is room for all that feeds it. Answers where that ends.
Float arrangeInputs(const BoxGraph& canvas, GuiBox& box, const BoxSet& tree, std::vector<GuiBox*>& placed, BoxSet& done,
                    Int32 depth = 0) {
    constexpr Float kColumnGap = 40, kLeastColumnGap = 20, kGap = 10;
    placed.push_back(&box);
    done.insert(&box);
    Float columnX = 0, nextY = 0, bottom = box.y + box.h;
    Bool isFirst = true;
    for (const auto& [source, height] : findSources(canvas, box)) {
        if (depth >= kDeepestShader || done.contains(source) || !tree.contains(source)) continue;
        if (std::exchange(isFirst, false)) {
            columnX = box.x - kColumnGap - source->w;
            nextY = height;
        }
        const Float lastX = box.x - kLeastColumnGap - source->w; // a wider one must not reach over the box
        source->setPosition(std::min(columnX, lastX), nextY);
        source->y += canvas.findRoom({source}, true, tree).y;
        nextY = arrangeInputs(canvas, *source, tree, placed, done, depth + 1) + kGap;
        bottom = std::max(bottom, nextY - kGap);
    }
    return bottom;
}

} // namespace

std::vector<GuiBox*> BoxGraph::autoArrange(GuiBox* box, Bool onlyNew) {
    std::vector<GuiBox*> placed;
    BoxSet done;
    if (box) arrangeInputs(*this, *box, collectTree(*this, *box, onlyNew), placed, done);
    return placed;
}

// ---- Room

namespace {

Bool overlap(const BLRect& a, const BLRect& b) { // pins stand out at the sides
    return a.x < b.x + b.w + reach::kPin && b.x < a.x + a.w + reach::kPin && a.y < b.y + b.h && b.y < a.y + a.h;
}

BLRect enclose(const std::vector<BLRect>& list) {
    BLBox all{1e30, 1e30, -1e30, -1e30};
    for (const BLRect& rect : list)
        all = {std::min(all.x0, rect.x), std::min(all.y0, rect.y), std::max(all.x1, rect.x + rect.w),
               std::max(all.y1, rect.y + rect.h)};
    return {all.x0, all.y0, all.x1 - all.x0, all.y1 - all.y0};
}

// Tries the ways around what is hit, the shortest first.
BLPoint findWay(const BLRect& moved, const std::vector<BLRect>& others, Bool onlyDown) {
    constexpr Float kGap = 20;
    constexpr std::size_t kMostWays = 5000;                    // in a crowd only those down are left
    std::set<std::tuple<Float, Float, Float>> ways{{0, 0, 0}}; // length, x, y
    std::set<std::pair<Float, Float>> known;
    while (!ways.empty()) { // the lowest of them ends in the free
        const auto [length, x, y] = ways.extract(ways.begin()).value();
        const BLRect rect{moved.x + x, moved.y + y, moved.w, moved.h};
        const auto hit = std::ranges::find_if(others, [&](const BLRect& other) { return overlap(rect, other); });
        if (hit == others.end()) return {x, y};
        const Float left = hit->x - kGap - moved.w - moved.x, right = hit->x + hit->w + kGap - moved.x,
                    above = hit->y - kGap - moved.h - moved.y, below = hit->y + hit->h + kGap - moved.y;
        const auto add = [&](Float wayX, Float wayY) {
            if (known.emplace(wayX, wayY).second) ways.emplace(std::hypot(wayX, wayY), wayX, wayY);
        };
        add(x, below);
        if (onlyDown || known.size() > kMostWays) continue;
        add(left, y);
        add(right, y);
        add(x, above);
    }
    return {}; // places in a damaged file may be no numbers
}

} // namespace

BLPoint BoxGraph::findRoom(const std::vector<GuiBox*>& list, Bool onlyDown, const BoxSet& ignored) const {
    const BoxSet own(list.begin(), list.end());
    std::vector<BLRect> moved, others;
    const Bool isTopLevel = std::ranges::any_of(list, [](const GuiBox* box) { return box->groupId == 0; });
    const Int32 level = isTopLevel || list.empty() ? 0 : list[0]->groupId;
    for (const auto& box : boxes) {
        if (box->boxKind != GuiBox::node || box->groupId != level) continue;
        if (own.contains(box.get()))
            moved.push_back(box->getRect());
        else if (!box->noStoredLayout && !ignored.contains(box.get()))
            others.push_back(box->getRect());
    }
    const auto isHidden = [&](const BLRect& rect) {
        return std::ranges::any_of(others, [&](const BLRect& other) { return overlap(rect, other); });
    };
    return std::ranges::any_of(moved, isHidden) ? findWay(enclose(moved), others, onlyDown) : BLPoint{};
}

void BoxGraph::makeRoom(const std::vector<GuiBox*>& list, Bool onlyDown) const {
    const BLPoint way = findRoom(list, onlyDown);
    for (GuiBox* box : list) box->setPosition(box->x + way.x, box->y + way.y);
}
