// Windows and their gadgets.
#pragma once

#include <memory>

#include "c4d/filename.h"
#include "c4d/ids.h"
#include "c4d/userArea.h"

class AtomArray;
class BaseCustomGui;
class GeData;
class Gadget;
struct LayoutRecord;

// A place for gadgets with ids of their own: a window, or a custom GUI in one. Gadgets appear in the order of the
// calls. Values set from code send no action. An id without a gadget fails quietly in every call.
class SubDialog {
public:
    SubDialog();
    SubDialog(const SubDialog&) = delete;
    SubDialog& operator=(const SubDialog&) = delete;
    virtual ~SubDialog();

    // ---- Called by the host

    virtual Bool CreateLayout(); // makes the gadgets, at every opening; false: it does not open
    virtual Bool InitValues();
    virtual Bool CoreMessage(Int32 id, const BaseContainer& message);
    virtual Bool Command(Int32 id, const BaseContainer& message); // each user action; the gadget holds the new value
    virtual void Timer(const BaseContainer& message);
    virtual Int32 Message(const BaseContainer& message, BaseContainer& result); // not 0: handled

    // ---- Groups

    Bool GroupBegin(Int32 id, Int32 flags, Int32 columns = 0, Int32 rows = 0, const String& title = String(),
                    Int32 groupFlags = 0, Int32 width = 0, Int32 height = 0);
    Bool GroupBeginInMenuLine();
    Bool ScrollGroupBegin(Int32 id, Int32 flags, Int32 scrollFlags, Int32 width = 0, Int32 height = 0);
    // The pages are the direct groups; the value is the id of the shown page.
    Bool TabGroupBegin(Int32 id, Int32 flags, Bool dropDown = false);
    Bool GroupEnd();
    void GroupBorder(Int32 style);
    void GroupBorderSpace(Int32 left, Int32 top, Int32 right, Int32 bottom);
    void GroupSpace(Int32 x, Int32 y);
    Bool GroupWeightsLoad(Int32 id, const BaseContainer& weights);
    Bool GroupWeightsSave(Int32 id, BaseContainer& weights);
    Bool HideElement(Int32 id, Bool hide);
    Bool Enable(Int32 id, Bool on);
    void RelayoutGroup(Int32 id);
    void EmptyGroup(Int32 id); // what is added next goes into the group, until RelayoutGroup

    // ---- Gadgets: id, layout flags, smallest size

    Gadget* AddStaticText(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0, const String& text = String(),
                          Int32 border = 0);
    Gadget* AddButton(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0, const String& text = String());
    Gadget* AddCheckBox(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0, const String& text = String());
    Gadget* AddEditText(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0);
    Gadget* AddMultiLineText(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0, Int32 style = 0);
    Gadget* AddNumberField(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0, Bool arrows = true);
    Gadget* AddEditSlider(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0);
    Gadget* AddComboBox(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0);
    Bool AddChild(Int32 id, Int32 child, const String& text); // to a combo box or a tab group
    Bool RemoveChildren(Int32 id);
    Gadget* AddColorField(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0, Int32 colorFlags = 0);
    Gadget* AddSeparator(Int32 size, Bool vertical = false);
    Gadget* AddListView(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0);
    Gadget* AddUserArea(Int32 id, Int32 flags, Int32 width = 0, Int32 height = 0);
    Bool AttachUserArea(GeUserArea& area, Int32 id, Int32 areaFlags = areaFlag::areaPlain);
    Bool AttachUserArea(GeUserArea& area, Gadget* gadget, Int32 areaFlags = areaFlag::areaPlain);
    BaseCustomGui* AddCustomGui(Int32 id, Int32 guiId, const String& name, Int32 flags, Int32 width, Int32 height,
                                const BaseContainer& settings);
    BaseCustomGui* FindCustomGui(Int32 id, Int32 guiId);
    template <class T>
    T* FindCustomGui(Int32 id, Int32 guiId) {
        return static_cast<T*>(FindCustomGui(id, guiId));
    }

    // ---- Values

    static constexpr Int32 kNoMinimum = INT32_MIN, kNoMaximum = INT32_MAX;
    static constexpr Float kNoLimit = 1e300;

    Bool SetBool(Int32 id, Bool value);
    Bool SetInt32(Int32 id, Int32 value, Int32 minimum = kNoMinimum, Int32 maximum = kNoMaximum, Int32 step = 1,
                  Bool tristate = false, Int32 minimum2 = 0, Int32 maximum2 = 0);
    Bool SetFloat(Int32 id, Float value, Float minimum = -kNoLimit, Float maximum = kNoLimit, Float step = 1,
                  Int32 format = unit::unitPlain, Float minimum2 = 0, Float maximum2 = 0, Bool tristate = false);
    Bool SetString(Int32 id, const String& value); // also the label of a check box and the caption of a button
    Bool SetColor(Int32 id, const Vector& color, Float brightness = 1, Float maximumBrightness = 1);
    Bool GetBool(Int32 id, Bool& value) const;
    Bool GetInt32(Int32 id, Int32& value) const;
    Bool GetFloat(Int32 id, Float& value) const;
    Bool GetString(Int32 id, String& value) const;
    Bool GetColor(Int32 id, Vector& color, Float& brightness) const;

    void Activate(Int32 id); // keyboard focus to a gadget; a page comes to the front

    // ---- Drag and drop, within Message

    // Type and object of a drag: a dragType, and an AtomArray, a Filename or a DraggedAssets by that type.
    Bool GetDragObject(const BaseContainer& message, Int32& type, void*& object) const;
    Int32 SetDragDestination(Int32 pointer); // the answer for Message that accepts the drag
    Bool GetDropPosition(const BaseContainer& message, Int32 gadget, Int32& x, Int32& y) const;
    Int32 GetGadgetLeft(Int32 id) const;

    GeDialog* GetWindow() const; // the window that this belongs to, or is

private:
    friend struct DialogAccess;
    struct State;
    std::unique_ptr<State> state;
};

class GeDialog : public SubDialog {
public:
    GeDialog();
    ~GeDialog() override;

    // ---- Called by the host

    virtual Bool AskClose(); // the user or the ending host wants to close; true: stay open
    virtual void DestroyWindow();

    // ---- The window

    // Modal windows return when they are closed. -1, -1 is the mouse for pop-ups, else the host's place; a size of 0 or
    // -1 is the natural one.
    Bool Open(Int32 type, Int32 pluginId, Int32 x = -1, Int32 y = -1, Int32 width = 0, Int32 height = 0,
              Int32 subId = 0);
    Bool Close(); // without asking, at any moment
    Bool IsOpen() const;
    Bool RestoreLayout(Int32 pluginId, Int32 subId, LayoutRecord* record);
    void SetTitle(const String& title);
    void SetTimer(Int32 milliseconds); // 0: off
    Float GetPixelRatio() const;
    // True when this message is new to the window since it last asked.
    Bool CheckCoreMessage(const BaseContainer& message);

    // ---- The menu bar; a chosen entry comes to Command

    void ClearMenu();
    Bool BeginSubMenu(const String& title);
    Bool EndSubMenu();
    Bool AddMenuEntry(Int32 id, const String& text);
    Bool AddMenuCommand(Int32 pluginId); // shows the command's name and runs it
    Bool AddMenuSeparator();
    Bool FinishMenu();
    Bool SetMenuEntryState(Int32 id, Bool enabled, Bool checked);

private:
    friend struct DialogAccess;
};

// Assets of the host that are dragged over a window.
class DraggedAssets {
public:
    virtual ~DraggedAssets() = default;
    virtual Int32 GetCount() const = 0;
    virtual Filename GetAssetFile(Int32 index) const = 0; // empty: none
    virtual String ToString() const = 0;
};

// In a text of several lines: moves the cursor, which brings its line into view. Lines count from 1.
Bool SetMultiLinePos(SubDialog& dialog, Int32 id, Int32 line, Int32 position);
