// Menus of the host, pop-ups and standard dialogs. Each waits for the user.
#pragma once

#include "c4d/filename.h"
#include "c4d/ids.h"

class BaseContainer;
class GeDialog;
class SubDialog;
struct Vector;

// A menu of the host as it is kept, null when there is none of that name. Entries are those of `menuEntry`, several
// with the same id.
BaseContainer* FindMenuResource(const String& name);
Bool MenuHolds(const BaseContainer& menu, const String& command); // at any depth
// Behind the sub-menu of that title, or at the end when there is none.
void InsertSubMenu(BaseContainer& menu, const String& behind, const BaseContainer& subMenu);

// The id of the chosen entry, 0 when dismissed. Texts by id are entries, containers sub-menus with their title under
// popupTitle; a text that ends in "&c&" has a check mark.
Int32 ShowPopupMenu(SubDialog* parent, Int32 x, Int32 y, const BaseContainer& menu,
                    Int32 flags = popup::POPUP_ADJUSTWIDTH | popup::POPUP_LEFT);

void MessageDialog(const String& text, Bool exclamation = false); // from any thread
Bool QuestionDialog(const String& text);
Bool RenameDialog(String& text); // cancelled: false, and the text stays

enum class FILESELECTTYPE { ANYTHING, IMAGES };
enum class FILESELECT { LOAD, SAVE, DIRECTORY };
// Cancelled: false, and the path stays. When saving, the path gets the suffix, which is written without a point.
Bool FileSelect(FILESELECTTYPE type, FILESELECT mode, const String& title, Filename& path,
                const String& suffix = String(), const Filename& startPath = Filename(),
                const String& proposedName = String());
Bool ColorDialog(Int32 flags, Vector& color);
