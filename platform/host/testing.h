// The test bench: plays the user, turns the GUI thread, and shows what the host was told. For tests and for the program
// c4dhost; plug-ins see only c4d.h.
#pragma once

#include "c4d.h"
#include "platform/host/documents/clipboard.h"   // copying and pasting nodes
#include "platform/host/nodes/attributes.h"      // the attribute view: descriptions, edits, buttons
#include "platform/host/nodes/descriptionFile.h" // further resource folders
#include "platform/host/nodes/registry.h"
#include "platform/host/program/clock.h"    // advanceClock
#include "platform/host/program/commands.h" // called commands, hotkeys
#include "platform/host/program/console.h"  // console and status bar
#include "platform/host/program/outside.h"  // programs, files and addresses that were to be opened
#include "platform/host/program/scriptNode.h"
#include "platform/host/program/session.h"
#include "platform/host/program/threads.h"
#include "platform/host/rendering/pictureViewer.h"
#include "platform/host/rendering/previews.h" // thumbnails and viewport textures of materials
#include "platform/host/windows/menus.h"
#include "platform/host/windows/questions.h" // answers for pop-ups, choosers and questions
#include "platform/host/windows/views.h"     // redraws, drawn calls, handles, input over a view
#include "platform/host/windows/windows.h"

namespace bench {

// ---- The GUI thread

// Turns until nothing is left to do. False: it never came to rest.
Bool settle();
// Lets this much time pass for timers, without waiting for it.
void runFor(Float64 milliseconds);
// Goes on in real time, for what other threads do, until `done` holds. False: it did not in time.
Bool waitUntil(const std::function<Bool()>& done, Float64 atMost = 120000);

// ---- Windows

GeDialog* findWindow(Int32 subId); // the last one opened, null: none
// As when a saved layout is opened: asks the command plug-in for its window.
Bool restoreWindow(Int32 pluginId, const LayoutRecord& record);
Bool closeWindow(GeDialog& dialog);                             // false: it stays open
Bool resizeWindow(GeDialog& dialog, Int32 width, Int32 height); // without its frame
Bool chooseMenu(GeDialog& dialog, Int32 id);                    // false: missing or disabled
struct MenuState {
    Bool exists = false, enabled = false, checked = false;
    String text;
};
MenuState findMenuEntry(const GeDialog& dialog, Int32 id);
MenuEntry menuBar(const GeDialog& dialog); // as a tree, with texts and pictures in their order
Bool savePicture(GeDialog& dialog, const std::string& path, Bool unfolded = false); // unfolded: without scrolling
Bool savePicture(GeUserArea& area, const std::string& path);
// All windows as they lie over each other, with pointer, bubble help and the menus that are to stand open.
Bool saveScreen(const std::string& path, const std::vector<OpenMenu>& menus = {});
OpenMenu openMenu(const GeDialog& dialog, const String& title); // of the menu bar; without entries: there is none
OpenMenu openChoices(const SubDialog& dialog, Int32 id);        // of a drop-down
OpenMenu openPopup(const Question& popup);                      // one that the module has shown

struct GadgetState {
    Bool exists = false, shown = false, enabled = false;
    String text; // caption, label or title
    GeData value;
    Float minimum = 0, maximum = 0;
    std::vector<std::pair<Int32, String>> choices;
    String address; // of an HTML view
    Int32 addressMode = 0;
    Int32 contentWidth = 0, seenWidth = 0; // of a scrolling group: what is there, and what shows at once
};
GadgetState look(const SubDialog& dialog, Int32 id);
GeUserArea* findArea(const SubDialog& dialog, Int32 id);
const BaseContainer& pointerAnswer(const GeDialog& dialog); // to the last hover

// ---- Gadgets. False: the gadget is missing, hidden or disabled, so that a user could not do it. What lies beyond the
// edge of a scrolling group is scrolled to.

Bool press(SubDialog& dialog, Int32 id);                    // buttons; check boxes change their state
Bool choose(SubDialog& dialog, Int32 id, Int32 choice);     // an entry of a drop-down, or a page
Bool type(SubDialog& dialog, Int32 id, const String& text); // replaces the text, key by key
Bool enter(SubDialog& dialog, Int32 id, const GeData& value, Bool inDrag = false); // number or colour
Bool fold(SubDialog& dialog, Int32 group, Bool open);                              // in the attribute view
Bool scroll(SubDialog& dialog, Int32 id, Int32 distance); // points downwards, of a scrolling group or attribute view
Bool setNodes(SubDialog& dialog, Int32 id, const std::vector<BaseList2D*>& nodes); // of an in/exclusion list
Bool dropOnList(SubDialog& dialog, Int32 id, BaseList2D* node);                    // adds it to such a list
Bool moveSplit(GeDialog& dialog, Int32 group, const std::vector<Float>& weights);
Bool dropOnLinkBox(SubDialog& dialog, Int32 id, BaseList2D* node);
Bool followLink(SubDialog& dialog, Int32 id, const String& address); // in an HTML view

// Lists: -1 selects no row.
Bool selectRow(SubDialog& dialog, Int32 id, Int32 row);
Bool activateRow(SubDialog& dialog, Int32 id, Int32 row, Bool doubleClick = true); // else Enter
Bool checkRow(SubDialog& dialog, Int32 id, Int32 row, Int32 column, Bool on);

// ---- Mouse and keyboard, in coordinates of the area

struct Point {
    Int32 x = 0, y = 0;
};
struct Mouse {
    Int32 button = mouseChannel::mouseLeft;
    Int32 qualifier = 0;
    Bool doubleClick = false;
};
void hover(GeUserArea& area, Point at);
Bool hover(SubDialog& dialog, Int32 id);                  // in the middle of a gadget, whose tool tip comes up
void hoverAway(GeDialog& dialog);                         // the pointer leaves the window
Bool click(GeUserArea& area, Point at, Mouse mouse = {}); // false: the area left it to the host
Bool drag(GeUserArea& area, const std::vector<Point>& path, Mouse mouse = {});
// A drag that takes its time, with keys that go up and down. `look` is called with the button down, once the module has
// followed the pointer to this place: the moment for a picture.
struct DragStep {
    Point at;
    Int32 qualifier = 0;
    Float64 after = 0; // milliseconds on the way here
    std::function<void()> look = nullptr;
};
Bool dragSlowly(GeUserArea& area, const std::vector<DragStep>& steps, Mouse mouse = {});
Bool wheel(GeUserArea& area, Point at, Int32 steps, Int32 qualifier = 0, Int32 device = inputDevice::mouse);
Bool pressKey(GeDialog& dialog, Int32 key, Int32 qualifier = 0); // to the area that has the keyboard
void holdKey(Int32 key, Bool down);                              // for those who poll it

// Drags something over an area and drops it when it is accepted.
Bool dropNodes(GeUserArea& area, Point at, const std::vector<BaseList2D*>& nodes);
Bool dropFile(GeUserArea& area, Point at, const Filename& file, Int32 type = dragType::dragImage);
Bool dropObject(GeUserArea& area, Point at, Int32 type, void* object);

} // namespace bench
