/*
 * Answers the program's dialogs from queues that were filled beforehand, and records each question
 * so that it can be looked up later. The answer functions append to one queue per kind of
 * question; a dialog takes the front of its queue, or counts as dismissed when that is empty. One
 * mutex guards the record and all queues. The end of the code is separate from this: it builds the
 * host's main menu and searches and extends menu containers.
 */
#include "platform/host/windows/questions.h"

#include <deque>
#include <mutex>
#include <optional>
#include <variant>

#include "c4d/menu.h"
#include "platform/host/windows/menus.h"
#include "platform/host/windows/pointer.h"

namespace {

std::mutex mutex; // messages are shown from any thread
std::vector<Question> asked;
std::deque<std::variant<Int32, String>> popups;
std::deque<Bool> yesNos;
std::deque<String> names;
std::deque<Filename> files;
std::deque<Vector> colors;

template <class T>
void give(std::deque<T>& answers, const T& answer) {
    std::lock_guard lock(mutex);
    answers.push_back(answer);
}

void ask(Question question) {
    std::lock_guard lock(mutex);
    asked.push_back(std::move(question));
}

// Records the question even when no answer waits. An empty result means dismissed, which the
// callers turn into false, leaving their output arguments as they were.
template <class T>
std::optional<T> ask(Question question, std::deque<T>& answers) {
    std::lock_guard lock(mutex);
    asked.push_back(std::move(question));
    if (answers.empty()) return std::nullopt;
    T answer = answers.front();
    answers.pop_front();
    return answer;
}

} // namespace

std::vector<Question> askedQuestions() {
    std::lock_guard lock(mutex);
    return asked;
}

void answerPopup(Int32 id) {
    give(popups, {id});
}
void answerPopup(const String& text) {
    give(popups, {text});
}
void answerYesNo(Bool yes) {
    give(yesNos, yes);
}
void answerRename(const String& text) {
    give(names, text);
}
void answerFile(const Filename& path) {
    give(files, path);
}
void answerColor(const Vector& color) {
    give(colors, color);
}

// Does not go through ask(), because the entry chosen has to be in the question before it is
// recorded. It holds the mutex itself, and that mutex must not be locked twice by one thread.
Int32 ShowPopupMenu(SubDialog*, Int32 x, Int32 y, const BaseContainer& menu, Int32 flags) {
    Question question{Question::popupMenu, menu.GetString(popup::popupTitle), "", menu};
    question.x = x == mousePosition::MOUSEPOS ? pointerState().x : x;
    question.y = y == mousePosition::MOUSEPOS ? pointerState().y : y;
    question.flags = flags;
    std::lock_guard lock(mutex);
    if (!popups.empty()) {
        const MenuEntry entries = readMenu(menu);
        const auto find = [&](const auto& wanted) { return entries.find(wanted); };
        // The waiting answer is an id or a text, and the visit picks the matching search. If the
        // menu lacks the entry, chosen stays 0, yet the answer is used up and does not wait for
        // the next menu.
        if (const MenuEntry* entry = std::visit(find, popups.front())) question.chosen = entry->id;
        popups.pop_front();
    }
    asked.push_back(question);
    return question.chosen;
}

void MessageDialog(const String& text, Bool) {
    ask({Question::message, "", text, {}});
}
Bool QuestionDialog(const String& text) {
    return ask({Question::yesNo, "", text, {}}, yesNos).value_or(false);
}

Bool RenameDialog(String& text) {
    const auto answer = ask({Question::rename, "", text, {}}, names);
    if (answer) text = *answer;
    return answer.has_value();
}

Bool FileSelect(FILESELECTTYPE, FILESELECT mode, const String& title, Filename& path, const String& suffix,
                const Filename& startPath, const String& proposedName) {
    const Filename proposed = proposedName.IsEmpty() ? startPath : startPath + Filename(proposedName);
    const auto answer = ask({Question::file, title, proposed.GetString(), {}}, files);
    if (!answer) return false;
    path = *answer;
    // "shot.v2" stays whole.
    const Bool isForced = mode == FILESELECT::SAVE && !suffix.IsEmpty() && suffix != "*";
    // With the suffix "png", "shot.v2" becomes "shot.v2.png": the suffix is appended, never put in
    // place of what follows the last dot.
    if (isForced && !path.CheckSuffix(suffix)) path = Filename(path.GetString() + "." + suffix);
    return true;
}

Bool ColorDialog(Int32, Vector& color) {
    const auto answer = ask({Question::color, "", "", {}}, colors);
    if (answer) color = *answer;
    return answer.has_value();
}

// ---- The host's main menu

BaseContainer* FindMenuResource(const String& name) {
    // Built at the first call and kept. Callers get a pointer to this one container, so a menu
    // they insert is still there at the next call.
    static BaseContainer editor = [] {
        BaseContainer menu;
        for (const char* title : {"IDS_EDITOR_FILE", "IDS_EDITOR_EDIT", "IDS_EDITOR_PIPELINE", "IDS_EDITOR_WINDOW"}) {
            BaseContainer sub;
            sub.InsData(menuEntry::menuTitle, String(title));
            menu.InsData(menuEntry::menuSub, sub);
        }
        return menu;
    }();
    return name == "M_EDITOR" ? &editor : nullptr;
}

// Searches depth first through sub-menus of any depth.
Bool MenuHolds(const BaseContainer& menu, const String& command) {
    for (Int32 i = 0; i < menu.GetCount(); ++i) {
        const GeData& entry = *menu.GetIndexData(i);
        if (menu.GetIndexId(i) == menuEntry::menuCommand && entry.GetString() == command) return true;
        if (const BaseContainer* sub = entry.GetContainer(); sub && MenuHolds(*sub, command)) return true;
    }
    return false;
}

// Looks for the title at the top level only and inserts behind the first match, or at the end when
// there is none. The entries are copied in order into a new container, which replaces the old one
// last, so references into the old menu hold during the loop.
void InsertSubMenu(BaseContainer& menu, const String& behind, const BaseContainer& subMenu) {
    BaseContainer result(menu.GetId());
    Bool inserted = false;
    for (Int32 i = 0; i < menu.GetCount(); ++i) {
        const GeData& entry = *menu.GetIndexData(i);
        result.InsData(menu.GetIndexId(i), entry);
        const BaseContainer* sub = entry.GetContainer();
        if (inserted || !sub || sub->GetString(menuEntry::menuTitle) != behind) continue;
        result.InsData(menuEntry::menuSub, subMenu);
        inserted = true;
    }
    if (!inserted) result.InsData(menuEntry::menuSub, subMenu);
    menu = std::move(result);
}
