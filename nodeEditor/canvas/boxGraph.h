// Boxes and the wires between them, in groups that may be open or closed. It changes no nodes.
#pragma once

#include "nodeEditor/canvas/guiBox.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

// The links of a group's node: to the members that its outputs stand for, and to what feeds its members.
namespace groupLink {
constexpr Int32 firstOutput = 1100, firstInput = 1200, most = firstInput - firstOutput;
}

template <class T>
void addOnce(std::vector<T>& list, const T& item) {
    if (std::ranges::find(list, item) == list.end()) list.push_back(item);
}

class BoxGraph {
public:
    std::vector<std::unique_ptr<GuiBox>> boxes; // in drawing order, comment frames first
    std::vector<BoxConnection> lines;           // at most one into each row
    Int32 currentGroup = 0;                     // the box whose content is shown; 0: the top level

    GuiBox* findBoxById(Int32 boxId) const;
    GuiBox* findBox(const BaseList2D* node) const; // that shows it
    GuiBox* insertBox(std::unique_ptr<GuiBox> box);
    GuiBox* boxAtPoint(Float px, Float py, Float margin = reach::kBox) const; // the uppermost; canvas units

    GuiBox* firstSelectedBox() const;
    std::vector<GuiBox*> collectSelectedBoxes() const; // in box order
    std::vector<BaseList2D*> getSelectedObjects() const;

    // ---- Wires
    const BoxConnection* findLineInto(Int32 toBoxId, Int32 toPin) const;
    void enterGroupInput(GuiBox*& box, Int32& row) const; // of a group: to the member behind the row
    void removeConnection(Int32 index);
    void removeConnectedLines(Int32 boxId);
    void collectWireTargets(const GuiBox& box, std::vector<GuiBox*>& list, Bool recursive) const; // each once
    Bool isUpstream(const GuiBox* box, const GuiBox* other) const;             // `other` is the box or feeds it
    std::vector<GuiBox*> withUpstream(const std::vector<GuiBox*>& list) const; // and all that feeds them, each once

    // ---- Places: canvas/arrange.cpp
    using BoxSet = std::unordered_set<const GuiBox*>;
    std::vector<GuiBox*> autoArrange(GuiBox* box, Bool onlyNew = false); // and all that feeds it; answers these
    // The shortest way to a place where boxes that stay together hide no others; not of `ignored`, which will move.
    // What feeds a box goes only down, to stay on its left.
    BLPoint findRoom(const std::vector<GuiBox*>& list, Bool onlyDown = false, const BoxSet& ignored = {}) const;
    void makeRoom(const std::vector<GuiBox*>& list, Bool onlyDown = false) const; // moves them there

    // ---- Groups. The wires of a member stay its own; a closed group only lends them its outputs.
    void updateGroups();                                                      // who is in which, and what can be seen
    std::vector<GuiBox*> withMembers(const std::vector<GuiBox*>& list) const; // of the groups among them
    Bool isWithin(const GuiBox* box, const GuiBox& group) const;              // or in a group inside it
    GuiBox* getShownBox(GuiBox* box) const; // itself or its closed group; none: on another level
    GuiBox* getWireSource(GuiBox& box, const BoxPin& output) const; // itself, or the member behind the output
    BLPoint getWireStart(GuiBox& source, Int32 pin) const;          // canvas units
    BLPoint getWireEnd(GuiBox& target, Int32 row) const;
    String groupPortsTip(const GuiBox& group) const;

protected:
    struct GroupWires {
        std::vector<BoxConnection> leaving, entering;
    };
    GroupWires findGroupWires(const GuiBox& group) const;
    void updateGroupPorts(); // after a change of the wires
};
