#include "platform/host/steps.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <optional>
#include <stdexcept>

#include "platform/host/documents/clipboard.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/testing.h"
#include "platform/host/windows/lists.h"
#include "platform/host/windows/painting.h"

namespace bench {

namespace {

struct Problem : std::runtime_error {
    using std::runtime_error::runtime_error;
};

std::optional<Float> readNumber(const std::string& word) {
    Float value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    if (error != std::errc() || end != word.data() + word.size()) return std::nullopt;
    return value;
}

// Numbers with commas between them: a place, or a colour.
std::vector<Float> readNumbers(const std::string& word, std::size_t count) {
    std::vector<Float> numbers;
    for (std::size_t start = 0; start <= word.size();) {
        const std::size_t end = std::min(word.find(',', start), word.size());
        const auto number = readNumber(word.substr(start, end - start));
        if (!number) return {};
        numbers.push_back(*number);
        start = end + 1;
    }
    return numbers.size() == count ? numbers : std::vector<Float>();
}

Bool isPicture(const std::string& word) {
    return word.size() > 4 && word.compare(word.size() - 4, 4, ".png") == 0;
}

constexpr std::pair<const char*, Int32> kQualifiers[] = {
    {"shift", qualifier::qualifierShift}, {"ctrl", qualifier::qualifierCtrl}, {"alt", qualifier::qualifierAlt}};

constexpr std::pair<const char*, Int32> kButtons[] = {{"right", mouseChannel::mouseRight},
                                                      {"middle", mouseChannel::mouseMiddle}};

constexpr std::pair<const char*, Int32> kKeys[] = {{"backspace", key::keyBackspace},
                                                   {"tab", key::keyTab},
                                                   {"enter", key::keyEnter},
                                                   {"escape", key::keyEscape},
                                                   {"space", key::keySpace},
                                                   {"delete", key::keyDelete},
                                                   {"up", key::keyUp},
                                                   {"down", key::keyDown},
                                                   {"left", key::keyLeft},
                                                   {"right", key::keyRight},
                                                   {"home", key::keyHome},
                                                   {"end", key::keyEnd},
                                                   {"f1", key::keyF1}};

template <std::size_t size>
std::optional<Int32> findIn(const std::pair<const char*, Int32> (&table)[size], const std::string& word) {
    for (const auto& [name, value] : table) {
        if (word == name) return value;
    }
    return std::nullopt;
}

// ---- Gadgets by id or text, those within custom GUIs and attribute views too

Bool isPage(const Gadget& gadget) {
    return gadget.parent && gadget.parent->kind == Gadget::tabGroup;
}

// Shown, or a page behind another, whose tab is there.
Bool isInReach(const Gadget& gadget) {
    return gadget.isShown() || (isPage(gadget) && !gadget.hidden && gadget.parent->isShown());
}

Gadget* findGadget(Window& window, const std::string& name) {
    const auto id = readNumber(name);
    Gadget* found = nullptr;
    String label; // the text beside a field that has none itself
    forEachGadget(window.layout->root, [&](Gadget& gadget) {
        const Bool isField = gadget.kind == Gadget::editText || gadget.kind == Gadget::numberField ||
                             gadget.kind == Gadget::comboBox || gadget.kind == Gadget::colorField;
        const String text = isField && !label.IsEmpty() ? std::exchange(label, String()) : gadget.text;
        const Bool fits = id ? gadget.id == Int32(*id) : text.ToUtf8() == name;
        if (gadget.kind == Gadget::staticText)
            label = text;
        else if (fits && (!found || (!isInReach(*found) && isInReach(gadget))))
            found = &gadget;
    });
    return found;
}

Gadget& findGadget(const std::string& name) {
    const auto windows = stackedWindows();
    Gadget* hidden = nullptr;
    for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
        Gadget* found = findGadget(**window, name);
        if (found && isInReach(*found)) return *found;
        if (found) hidden = found;
    }
    throw Problem(hidden ? "The gadget " + name + " is hidden." : "No window has a gadget " + name + ".");
}

GeDialog& frontWindow() {
    const auto windows = stackedWindows();
    if (windows.empty()) throw Problem("No window is open.");
    return *windows.back()->dialog;
}

Bool hasText(const ListRows::Row& row, const std::string& text) {
    for (Int32 i = 0; i < row.values.GetCount(); ++i)
        if (row.values.GetIndexData(i)->GetString().ToUtf8() == text) return true;
    return false;
}

String getText(const ListRows::Row& row) {
    String all;
    for (Int32 i = 0; i < row.values.GetCount(); ++i) all += (i ? " " : "") + row.values.GetIndexData(i)->GetString();
    return all;
}

void list(const Gadget& gadget, Int32 depth) {
    constexpr const char* kKinds[] = {"group",      "scroll group", "pages",  "text",      "button",    "check box",
                                      "text field", "text lines",   "number", "slider",    "drop-down", "colour",
                                      "line",       "list",         "area",   "custom GUI"};
    const Rect& place = gadget.place;
    std::printf("%*s%d %s \"%s\" %d,%d %dx%d%s%s\n", depth * 2, "", gadget.id, kKinds[gadget.kind],
                gadget.text.ToUtf8().c_str(), place.x, place.y, place.width, place.height,
                gadget.isShown() ? "" : " hidden", gadget.enabled ? "" : " disabled");
    for (const Gadget::Choice& choice : gadget.choices)
        std::printf("%*s%d \"%s\"\n", depth * 2 + 4, "", choice.id, choice.text.ToUtf8().c_str());
    if (gadget.list)
        for (const ListRows::Row& row : gadget.list->rows)
            std::printf("%*s%d \"%s\"%s\n", depth * 2 + 4, "", row.id, getText(row).ToUtf8().c_str(),
                        row.selected ? " selected" : "");
    for (const auto& child : gadget.children) list(*child, depth + 1);
    if (const auto* inner = dynamic_cast<SubDialog*>(gadget.gui.get())) {
        if (const Layout* layout = DialogAccess::state(*inner).layout.get()) list(layout->root, depth + 1);
    }
}

void list(const MenuEntry& menu, Int32 depth) {
    for (const MenuEntry& each : menu.entries) {
        std::printf("%*s", depth * 2, "");
        if (each.kind == MenuEntry::separator)
            std::puts("--");
        else
            std::printf("%d menu \"%s\"%s%s\n", each.id, each.text.ToUtf8().c_str(), each.checked ? " checked" : "",
                        each.enabled ? "" : " disabled");
        list(each, depth + 1);
    }
}

const MenuEntry* findEntry(const MenuEntry& menu, const std::string& name) {
    const auto id = readNumber(name);
    return id ? menu.find(Int32(*id)) : menu.find(String(name));
}

void need(Bool done, const std::string& problem) {
    if (!done) throw Problem(problem);
}

// The words of one step; quotes hold a text together.
struct Words {
    explicit Words(const std::string& step) {
        for (std::size_t i = 0; i < step.size();) {
            if (step[i] == ' ') {
                ++i;
                continue;
            }
            const Bool quoted = step[i] == '"';
            const std::size_t start = i + quoted, end = std::min(step.find(quoted ? '"' : ' ', start), step.size());
            all.push_back(step.substr(start, end - start));
            i = end + 1;
        }
    }
    Bool more() const { return next < all.size(); }
    std::string take(const char* what) {
        need(more(), std::string("It lacks ") + what + ".");
        return all[next++];
    }
    Float number(const char* what) {
        const std::string word = take(what);
        const auto value = readNumber(word);
        need(value.has_value(), std::string("It takes ") + what + ", not \"" + word + "\".");
        return *value;
    }
    std::optional<Point> place() {
        const auto numbers = more() ? readNumbers(all[next], 2) : std::vector<Float>();
        if (numbers.empty()) return std::nullopt;
        ++next;
        return Point{Int32(numbers[0]), Int32(numbers[1])};
    }
    Int32 qualifiers() {
        Int32 sum = 0;
        while (more()) {
            const auto one = findIn(kQualifiers, all[next]);
            if (!one) break;
            sum |= *one;
            ++next;
        }
        return sum;
    }

    std::vector<std::string> all;
    std::size_t next = 0;
};

struct Target {
    explicit Target(Words& words)
        : gadget(findGadget(words.take("a gadget"))), dialog(*gadget.layout->owner), id(gadget.id) {}
    GeUserArea& area() const {
        need(gadget.area != nullptr, "That gadget is no area to point into.");
        scrollTo(gadget);
        return *gadget.area;
    }
    Gadget& gadget;
    SubDialog& dialog;
    Int32 id;
};

GeData readValue(const std::string& word) {
    if (const auto color = readNumbers(word, 3); !color.empty()) return Vector(color[0], color[1], color[2]);
    const auto number = readNumber(word);
    need(number.has_value(), "\"" + word + "\" is neither a number nor a colour.");
    return *number;
}

// ---- The steps. What stays open after one goes into `menus`.

using Menus = std::vector<OpenMenu>;

void clickRow(Words& words, const Target& target, Mouse mouse) {
    const std::string name = words.take("a row");
    const auto id = readNumber(name);
    for (const ListRows::Row& row : target.gadget.list->rows) {
        if (id ? row.id != Int32(*id) : !hasText(row, name)) continue;
        const Int32 found = row.id; // the list may change at the first click
        need(selectRow(target.dialog, target.id, found), "It cannot be selected.");
        if (mouse.doubleClick) activateRow(target.dialog, target.id, found, true);
        return;
    }
    throw Problem("The list has no row \"" + name + "\".");
}

void clickWith(Words& words, Menus& menus, Mouse mouse) {
    mouse.qualifier = words.qualifiers();
    const Target target(words);
    Gadget& gadget = target.gadget;
    if (gadget.area)
        click(target.area(), words.place().value_or(Point{gadget.place.width / 2, gadget.place.height / 2}), mouse);
    else if (gadget.list)
        clickRow(words, target, mouse);
    else if (isPage(gadget))
        choose(target.dialog, gadget.parent->id, target.id);
    else if (gadget.kind == Gadget::comboBox)
        menus.push_back(openChoices(target.dialog, target.id));
    else if (gadget.foldable)
        fold(target.dialog, target.id, gadget.folded);
    else
        need(press(target.dialog, target.id), "It cannot be pressed.");
}

void clickLeft(Words& words, Menus& menus) {
    clickWith(words, menus, {});
}
void clickRight(Words& words, Menus& menus) {
    clickWith(words, menus, {.button = mouseChannel::mouseRight});
}
void clickTwice(Words& words, Menus& menus) {
    clickWith(words, menus, {.doubleClick = true});
}

void pointAt(Words& words, Menus&) {
    const Target target(words);
    if (const auto at = words.place())
        hover(target.area(), *at);
    else
        hover(target.dialog, target.id);
}

void dragAlong(Words& words, Menus&) {
    const Target target(words);
    std::vector<DragStep> steps;
    Mouse mouse;
    Int32 qualifiers = 0;
    Float64 after = 0;
    while (words.more()) {
        if (const auto at = words.place()) {
            steps.push_back({*at, qualifiers, std::exchange(after, 0)});
            continue;
        }
        const std::string word = words.take("a place");
        if (isPicture(word)) {
            need(!steps.empty(), "The picture comes before the first place.");
            steps.back().look = [word] { saveScreen(word); };
        } else if (word == "free") {
            qualifiers = 0;
        } else if (const auto key = findIn(kQualifiers, word)) {
            qualifiers |= *key;
        } else if (const auto button = findIn(kButtons, word)) {
            mouse.button = *button;
        } else {
            const auto pause = readNumber(word);
            need(pause.has_value(), "\"" + word + "\" is no place, time, key, button or picture.");
            after += *pause;
        }
    }
    need(!steps.empty(), "It lacks a place.");
    dragSlowly(target.area(), steps, mouse);
}

constexpr std::pair<const char*, Int32> kNodeKinds[] = {{"object", baseType::object},
                                                        {"material", baseType::material},
                                                        {"tag", baseType::tag},
                                                        {"shader", baseType::shader}};

std::string takeNode(Words& words, const char* what) {
    const std::string name = words.take(what);
    return findIn(kNodeKinds, name) && words.more() ? name + " " + words.take(what) : name;
}

void dropOn(Words& words, Menus&) {
    const Target target(words);
    const auto at = words.place();
    need(at || !target.gadget.area, "It lacks a place.");
    const std::string name = takeNode(words, "a node or file");
    BaseList2D* node = findNode(GetActiveDocument(), name, NodeChoice::selectable);
    if (!node && !GeFExist(Filename(name))) {
        node = findNode(GetActiveDocument(), name, NodeChoice::all);
        need(node, "There is no node or file of this name.");
    }
    if (!target.gadget.area)
        need(node && (dropOnLinkBox(target.dialog, target.id, node) || dropOnList(target.dialog, target.id, node)),
             "It takes no such thing.");
    else if (node)
        dropNodes(target.area(), *at, {node});
    else {
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        const bool isImage = image->Init(Filename(name)) == imageResult::IMAGERESULT_OK;
        dropFile(target.area(), *at, Filename(name), isImage ? dragType::dragImage : dragType::dragFile);
    }
}

void turnWheel(Words& words, Menus&) {
    const Int32 qualifiers = words.qualifiers();
    const Target target(words);
    const Point at = words.place().value_or(Point{});
    wheel(target.area(), at, Int32(words.number("a number of steps")), qualifiers);
}

void scrollBy(Words& words, Menus&) {
    const Target target(words);
    need(scroll(target.dialog, target.id, Int32(words.number("a distance"))), "It does not scroll.");
}

void chooseEntry(Words& words, Menus&) {
    const Target target(words);
    const std::string name = words.take("an entry");
    std::optional<Int32> id;
    if (const auto number = readNumber(name)) id = Int32(*number);
    for (const Gadget::Choice& each : target.gadget.choices)
        if (each.text.ToUtf8() == name) id = each.id;
    need(id && choose(target.dialog, target.id, *id), "It does not offer \"" + name + "\".");
}

void typeText(Words& words, Menus&) {
    const Target target(words);
    need(type(target.dialog, target.id, words.take("a text")), "It takes no text.");
}

void enterValue(Words& words, Menus&) {
    const Target target(words);
    const GeData value = readValue(words.take("a value"));
    const Bool isColor = value.GetType() == dataType::typeVector;
    Gadget* field = nullptr; // custom GUIs have theirs within
    forEachGadget(target.gadget, [&](Gadget& each) {
        if (!field && ((each.isNumber() && !isColor) || each.kind == Gadget::colorField)) field = &each;
    });
    need(field && enter(*field->layout->owner, field->id, value),
         isColor ? "It takes no colour." : "It takes no number.");
}

AtomArray getSelected(BaseDocument& document) {
    AtomArray selected, materials;
    document.GetActiveObjects(selected);
    document.GetActiveMaterials(materials);
    for (BaseList2D* material : materials) selected.Append(material);
    need(selected.GetCount() > 0, "Nothing is selected.");
    return selected;
}

// What no window takes is the host's own.
void callHost(BaseDocument& document, Int32 code, Int32 qualifiers) {
    const Bool isRedo = code == 'Y' || (code == 'Z' && (qualifiers & qualifier::qualifierShift));
    if (isRedo) {
        need(document.DoRedo(), "Nothing to redo.");
    } else if (code == 'Z') {
        need(document.DoUndo(), "Nothing to undo.");
    } else if (code == 'C') {
        copyNodes(&document, getSelected(document));
    } else if (code == 'V') {
        need(pasteNodes(&document), "Nothing to paste.");
    } else if (code == key::keyDelete) {
        deleteNodes(&document, getSelected(document));
    }
}

void pressOneKey(Words& words, Menus&) {
    const Int32 qualifiers = words.qualifiers();
    const std::string name = words.take("a key");
    const auto known = findIn(kKeys, name);
    need(known || name.size() == 1, "There is no key \"" + name + "\".");
    const Int32 code = known ? *known : std::toupper(name[0]);
    const Bool isHosts = code == key::keyDelete || qualifiers & qualifier::qualifierCtrl; // unless a window takes it
    if ((!isHosts || !stackedWindows().empty()) && pressKey(frontWindow(), code, qualifiers)) return;
    if (!isHosts) return;
    if (BaseDocument* document = GetActiveDocument()) callHost(*document, code, qualifiers);
}

void useMenu(Words& words, Menus& menus) {
    const std::string name = words.take("a menu or an entry");
    GeDialog& window = frontWindow();
    if (const OpenMenu menu = openMenu(window, name); !menu.menu.entries.empty()) {
        menus.push_back(menu);
        return;
    }
    const MenuEntry bar = menuBar(window);
    const MenuEntry* entry = findEntry(bar, name);
    need(entry && chooseMenu(window, entry->id), "The front window's menus offer no \"" + name + "\".");
}

void answerNext(Words& words, Menus&) {
    const std::string kind = words.take("popup, yes, no, name, file or color");
    if (kind == "popup") {
        const std::string entry = words.take("an entry");
        const auto id = readNumber(entry);
        id ? answerPopup(Int32(*id)) : answerPopup(String(entry));
    } else if (kind == "yes" || kind == "no")
        answerYesNo(kind == "yes");
    else if (kind == "name")
        answerRename(words.take("a name"));
    else if (kind == "file")
        answerFile(Filename(words.take("a path")));
    else if (kind == "color")
        answerColor(readValue(words.take("a colour")).GetVector());
    else
        throw Problem("There is no question \"" + kind + "\".");
}

void selectNode(Words& words, Menus&) {
    const Bool adds = words.qualifiers() & qualifier::qualifierCtrl;
    const std::string name = takeNode(words, "an object or material");
    BaseDocument* document = GetActiveDocument();
    need(document != nullptr, "There is no scene.");
    BaseList2D* node = findNode(document, name, NodeChoice::selectable);
    need(node != nullptr, "The scene has no object or material \"" + name + "\".");
    if (!adds) { // of either kind, else a key would reach both
        document->SetActiveMaterial(nullptr);
        document->SetActiveObject(nullptr);
    }
    if (node->IsInstanceOf(baseType::material))
        document->SetActiveMaterial(static_cast<BaseMaterial*>(node), BaseDocument::selectionAdd);
    else
        document->SetActiveObject(static_cast<BaseObject*>(node), BaseDocument::selectionAdd);
    EventAdd();
}

// A scene that is open already comes to the front.
void openScene(Words& words, Menus&) {
    const Filename file(std::filesystem::absolute(words.take("a scene")).string());
    for (BaseDocument* each = GetFirstDocument(); each; each = each->GetNext())
        if (each->GetFilePath() == file) return SetActiveDocument(each);
    String error;
    need(LoadFile(file, &error), error.ToUtf8());
}

void goToFrame(Words& words, Menus&) {
    BaseDocument* document = GetActiveDocument();
    need(document != nullptr, "There is no scene.");
    document->SetTime(BaseTime(words.number("a frame"), document->GetFps()));
    EventAdd();
}

void resize(Words& words, Menus&) {
    const Int32 width = Int32(words.number("a width"));
    resizeWindow(frontWindow(), width, Int32(words.number("a height")));
}

void closeFront(Words&, Menus&) {
    closeWindow(frontWindow());
}

void wait(Words& words, Menus&) {
    waitUntil([] { return false; }, words.number("milliseconds"));
}

void listAll(Words&, Menus&) {
    for (const auto& window : stackedWindows()) {
        std::printf("window %d \"%s\" %dx%d\n", window->subId, window->title.ToUtf8().c_str(), window->place.width,
                    window->place.height);
        list(readMenu(window->menu), 1);
        for (const auto& gadget : window->layout->root.children) list(*gadget, 1);
    }
}

constexpr struct {
    const char* verb;
    void (*run)(Words& words, Menus& menus);
} kSteps[] = {
    {"click", clickLeft},   {"right", clickRight},  {"double", clickTwice}, {"hover", pointAt},
    {"drag", dragAlong},    {"wheel", turnWheel},   {"scroll", scrollBy},   {"choose", chooseEntry},
    {"type", typeText},     {"enter", enterValue},  {"key", pressOneKey},   {"menu", useMenu},
    {"answer", answerNext}, {"select", selectNode}, {"size", resize},       {"close", closeFront},
    {"wait", wait},         {"list", listAll},      {"drop", dropOn},       {"open", openScene},
    {"time", goToFrame},
};

} // namespace

BaseList2D* findNode(BaseDocument* document, const std::string& name, NodeChoice choice) {
    const auto find = [&](const std::string& text, Int32 kind) {
        BaseList2D* found = nullptr;
        forEachNode(document, [&](BaseList2D* node) {
            const Bool named = node->GetName().ToUtf8() == text;
            const Bool fits = choice == NodeChoice::all ? named || std::to_string(node->GetType()) == text
                                                        : named && (node->IsInstanceOf(baseType::material) ||
                                                                    node->IsInstanceOf(baseType::object));
            if (!found && fits && (!kind || node->IsInstanceOf(kind))) found = node;
        });
        return found;
    };
    if (BaseList2D* found = find(name, 0)) return found;
    const std::size_t space = name.find(' ');
    const auto kind = findIn(kNodeKinds, name.substr(0, space));
    return kind && space != std::string::npos ? find(name.substr(space + 1), *kind) : nullptr;
}

Bool User::act(const std::string& step, std::string& error) {
    menus.clear();
    const std::size_t before = askedQuestions().size();
    try {
        Words words(step);
        const std::string verb = words.take("a verb");
        const auto known =
            std::find_if(std::begin(kSteps), std::end(kSteps), [&](const auto& each) { return verb == each.verb; });
        need(known != std::end(kSteps), "There is no such step.");
        known->run(words, menus);
        need(!words.more(), "It goes on after its end. Texts with spaces stand in quotes.");
    } catch (const Problem& problem) {
        error = step + ": " + problem.what();
        return false;
    }
    settle();
    const std::vector<Question> asked = askedQuestions();
    for (std::size_t i = before; i < asked.size(); ++i) {
        if (asked[i].kind == Question::popupMenu && !asked[i].chosen) menus.push_back(openPopup(asked[i]));
        if (asked[i].kind == Question::message || asked[i].kind == Question::yesNo)
            std::printf("%s\n", asked[i].text.ToUtf8().c_str());
    }
    return true;
}

Bool User::savePicture(Int32 subId, const std::string& path) const {
    return writePng(paintScreen(menus, subId ? findWindow(subId) : nullptr).get(), path);
}

} // namespace bench
