// One-line gadgets that are drawn by the module: a drop-down that the mouse wheel steps through, and the search field
// of the node search. Each tells its window with an action, as host gadgets do.
#pragma once

#include "c4d.h"
#include "catalogues/nodeCatalog.h"
#include "gui/lineEdit.h"

#include <map>

class DropDownArea : public GeUserArea {
public:
    std::map<Int32, String> entries; // by index, from 0
    Int32 selected = 0;              // none of the entries: nothing is shown
    String toolTip;

    Bool Init() override;
    Bool GetMinSize(Int32& width, Int32& height) override;
    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) override;
    Bool InputEvent(const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;

private:
    Bool showMenu();
    Bool step(Int32 direction);
    void tellWindow();

    Bool hasFocus = false;
    AutoFree<BaseBitmap> triangle{BaseBitmap::Alloc()};
};

class SuggestionListArea : public GeUserArea {
public:
    std::vector<NodeCatalogEntry> catalogue;
    UInt32 categoryMask = 0;    // only entries that share a bit are suggested
    std::vector<Int32> matches; // in the catalogue, the best first
    Int32 suggestion = -1;      // in the catalogue
    LineEdit filter;

    void setFilter(const String& text, Int32 selection, Bool findMatches);
    void rebuild();
    String getSuggestionText() const;

    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) override;
    Bool InputEvent(const BaseContainer& message) override;

private:
    Int32 findCharacter(Int32 x) const;
    void selectByMouse(const BaseContainer& message);
    Bool editByKey(Int32 key, Int32 qualifiers); // false: not a key of the field
    void tellWindow(Int32 entry, const GeData& value);

    Int32 row = 0; // which match is suggested
};
