// A dragged box lines up with what is near it, and a guide line flashes up where.
#include "gui/canvas/animManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr Float kNear = 10; // canvas units
const Vector kAcross{1, 0.2, 0.3}, kAlong{0.2, 1, 0.3};

struct Span { // of a box, in one direction
    Float low, high;
};
Span spanOf(const GuiBox& box, Bool vertical) {
    return vertical ? Span{box.y, box.y + box.h} : Span{box.x, box.x + box.w};
}

struct Meeting {
    const GuiBox* other = nullptr;
    Float place = 0;
    Bool atHigh = false; // of the dragged box
};

// The nearest edges; the first of several.
Meeting findMeeting(const GuiBox& box, const std::vector<const GuiBox*>& others, Bool vertical, Bool resizing) {
    const Span own = spanOf(box, vertical);
    Meeting found;
    Float nearest = kNear;
    for (const GuiBox* other : others) {
        const Span span = spanOf(*other, vertical);
        for (const Bool atHigh : {false, true})
            for (const Float place : {span.low, span.high}) {
                const Float distance = std::abs((atHigh ? own.high : own.low) - place);
                if (distance >= nearest || (resizing && !atHigh)) continue;
                nearest = distance;
                found = {other, place, atHigh};
            }
    }
    return found;
}

void moveTo(const Meeting& meeting, Float& start, Float& size, Bool resizing) {
    if (!meeting.other) return;
    if (resizing)
        size = meeting.place - start;
    else
        start = meeting.place - (meeting.atHigh ? size : 0);
}

} // namespace

void NodeGraphArea::fadeGuide(SnapGuide& guide, Float intensity, Float seconds) {
    animManagerRef->update(); // no timer runs during a drag
    const AnimEntry* present = animManagerRef->find(&guide.intensity);
    if ((present ? present->endValue : guide.intensity) == intensity) return;
    AnimEntry fade;
    fade.changed = [this] { Redraw(); };
    fade.animateTo(&guide.intensity, seconds, intensity);
    animManagerRef->add(fade);
}

// Its last wire that is nearly level becomes so.
Bool NodeGraphArea::snapToPin(GuiBox& box) {
    const BLPoint output = box.pinPosition(0, true);
    Bool snapped = false;
    for (const BoxConnection& line : lines) {
        GuiBox* target = line.fromBoxId == box.boxId ? findBoxById(line.toBoxId) : nullptr;
        if (!getShownBox(target)) continue;
        const BLPoint pin = getWireEnd(*target, line.toPin);
        const Float distance = std::abs(output.y - pin.y);
        if (distance >= kNear) continue;
        snapped = true;
        box.y += pin.y - box.pinPosition(0, true).y;
        snapGuideY = {
            .x = output.x, .y = pin.y, .length = pin.x - output.x, .intensity = 1 - distance / kNear, .color = kAcross};
    }
    return snapped;
}

void NodeGraphArea::snapBox(GuiBox& box, Bool resizing) {
    constexpr Float kSeconds = 0.2;
    std::vector<const GuiBox*> others; // that rest
    for (const auto& other : boxes)
        if (other.get() != &box && other->visible && !other->selected &&
            std::ranges::find(carriedBoxes, other->boxId) == carriedBoxes.end())
            others.push_back(other.get());

    const Bool atPin = !resizing && snapToPin(box);
    const Meeting x = findMeeting(box, others, false, resizing);
    const Meeting y = atPin ? Meeting() : findMeeting(box, others, true, resizing);
    moveTo(x, box.x, box.w, resizing);
    moveTo(y, box.y, box.h, resizing);
    if (resizing) {
        box.setSize(box.w, box.h);
        box.updateLayout(GuiBox::Height::keep);
    }

    const Float right = box.x + box.w, bottom = box.y + box.h;
    if (x.other) {
        snapGuideX.x = x.place, snapGuideX.y = bottom;
        snapGuideX.angle = std::numbers::pi / 2, snapGuideX.length = x.other->y - bottom;
        snapGuideX.color = kAcross;
        fadeGuide(snapGuideX, 1, kSeconds);
    } else {
        fadeGuide(snapGuideX, 0, 0);
    }
    if (y.other) {
        snapGuideY.x = right, snapGuideY.y = y.place;
        snapGuideY.angle = 0, snapGuideY.length = y.other->x - right;
        snapGuideY.color = kAlong;
        fadeGuide(snapGuideY, 1, kSeconds);
    } else if (!atPin) {
        fadeGuide(snapGuideY, 0, 0);
    }
}
