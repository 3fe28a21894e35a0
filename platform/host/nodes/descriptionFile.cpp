// Reads description resources: X.h for the ids, X.str for texts, X.res for the elements.
#include "platform/host/nodes/descriptionFile.h"

#include "c4d/customGui.h"
#include "c4d/files.h"
#include "c4d/system.h"
#include "platform/host/nodes/registry.h"

#include <charconv>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <optional>
#include <sstream>
#include <stdexcept>

namespace {

// ---- Words of the file

struct Token {
    enum Kind { end, line, word, text, symbol } kind = end;
    std::string value;
    Int32 row = 0;

    Bool is(char one) const { return kind == symbol && value[0] == one; }
};

class Scanner {
public:
    enum class Comments { hash, cpp };

    Scanner(const std::filesystem::path& path, Comments comments) : path(path), comments(comments) {
        std::ifstream file(path, std::ios::binary);
        source.assign(std::istreambuf_iterator<char>(file), {});
        next();
    }

    const Token& peek() const { return current; }
    Token take() {
        Token taken = std::move(current);
        next();
        return taken;
    }
    Bool takeIf(char symbol) {
        if (!current.is(symbol)) return false;
        next();
        return true;
    }
    void skipLines() {
        while (current.kind == Token::line) next();
    }

    [[noreturn]] void fail(const std::string& reason, Int32 atRow = 0) const {
        throw std::runtime_error(path.filename().string() + ":" + std::to_string(atRow ? atRow : current.row) + ": " +
                                 reason);
    }

private:
    Bool startsWord() const {
        const char c = source[at], after = at + 1 < source.size() ? source[at + 1] : 0;
        if (c == '-' || c == '+') return std::isdigit(UInt8(after)) || after == '.';
        return std::isalnum(UInt8(c)) || c == '_' || c == '.';
    }
    Bool insideWord(std::size_t first) const {
        char c = source[at], before = source[at - 1];
        if (c == ':') return before == ':' || source.compare(at, 2, "::") == 0;
        if (c == '-' || c == '+') return (before == 'e' || before == 'E') && !std::isalpha(UInt8(source[first]));
        return std::isalnum(UInt8(c)) || c == '_' || c == '.';
    }

    void skipRow() { at = std::min(source.find('\n', at), source.size()); }

    void next() {
        while (at < source.size()) {
            char c = source[at];
            if (c == '#')
                skipRow(); // a comment, or for the preprocessor
            else if (comments == Comments::cpp && source.compare(at, 2, "//") == 0)
                skipRow();
            else if (comments == Comments::cpp && source.compare(at, 2, "/*") == 0) {
                std::size_t close = std::min(source.find("*/", at + 2), source.size());
                row += Int32(std::count(source.begin() + at, source.begin() + close, '\n'));
                at = std::min(close + 2, source.size());
            } else if (c == '\n' || !(std::isspace(UInt8(c)) || c == ','))
                break;
            else
                ++at;
        }
        current = {Token::end, "", row};
        if (at >= source.size()) return;
        char c = source[at];
        if (c == '\n') {
            current.kind = Token::line;
            ++at, ++row;
        } else if (c == '"')
            readText();
        else if (startsWord()) {
            std::size_t first = at++;
            while (at < source.size() && insideWord(first)) ++at;
            current.kind = Token::word;
            current.value = source.substr(first, at - first);
        } else {
            current.kind = Token::symbol;
            current.value = c;
            ++at;
        }
    }

    void readText() {
        current.kind = Token::text;
        for (++at; at < source.size() && source[at] != '"' && source[at] != '\n'; ++at) {
            char c = source[at];
            if (c == '\\' && at + 1 < source.size()) c = source[++at] == 'n' ? '\n' : source[at];
            current.value += c;
        }
        if (at >= source.size() || source[at] != '"') fail("a text without its closing quote");
        ++at;
    }

    std::filesystem::path path;
    Comments comments;
    std::string source;
    std::size_t at = 0;
    Int32 row = 1;
    Token current;
};

std::optional<Int64> readInteger(const std::string& word) {
    const char *first = word.data() + (word[0] == '+'), *last = word.data() + word.size();
    Bool negative = first != last && *first == '-';
    first += negative;
    Int32 base = 10;
    if (last - first > 2 && first[0] == '0' && (first[1] == 'x' || first[1] == 'X')) base = 16, first += 2;
    Int64 value = 0;
    auto [end, error] = std::from_chars(first, last, value, base);
    if (error != std::errc() || end != last || first == last) return {};
    return negative ? -value : value;
}

std::optional<Float> readNumber(const std::string& word) {
    const char *first = word.data() + (word[0] == '+'), *last = word.data() + word.size();
    Float value = 0;
    auto [end, error] = std::from_chars(first, last, value);
    if (error != std::errc() || end != last || first == last) return {};
    return value;
}

// ---- Ids

// Collects the enumerators of a header. Each is known by its bare name and by "scope::name".
class HeaderReader {
public:
    HeaderReader(const std::filesystem::path& path, std::map<std::string, Int32>& ids)
        : in(path, Scanner::Comments::cpp), ids(ids) {}

    void read() {
        std::vector<std::string> scopes;
        std::string opening; // name of a namespace whose brace follows
        while (in.peek().kind != Token::end) {
            Token token = in.take();
            if (token.kind == Token::word && token.value == "enum")
                readEnum(scopes.empty() ? "" : scopes.back());
            else if (token.kind == Token::word && token.value == "namespace" && in.peek().kind == Token::word)
                opening = in.take().value;
            else if (token.is('{'))
                scopes.push_back(std::exchange(opening, ""));
            else if (token.is('}') && !scopes.empty())
                scopes.pop_back();
        }
        for (const std::string& name : ambiguous) ids.erase(name);
    }

private:
    void readEnum(std::string scope) {
        while (!in.peek().is('{')) {
            Token token = in.take();
            if (token.kind == Token::end) in.fail("an enumeration without its brace");
            if (token.is(';')) return; // declared only
            if (token.is(':')) {
                while (!in.peek().is('{') && in.peek().kind != Token::end) in.take(); // the underlying type
            } else if (token.kind == Token::word && token.value != "class" && token.value != "struct")
                scope = token.value;
        }
        in.take();
        Int64 value = -1;
        for (in.skipLines(); !in.takeIf('}'); in.skipLines()) {
            Token name = in.take();
            if (name.kind != Token::word) in.fail("expected the name of an id", name.row);
            value = in.takeIf('=') ? readSum() : value + 1;
            add(name.value, Int32(value));
            if (!scope.empty()) ids[scope + "::" + name.value] = Int32(value);
        }
    }

    Int64 readSum() {
        Int64 sum = readTerm();
        while (in.takeIf('+') || (in.peek().kind == Token::word && in.peek().value[0] == '+')) sum += readTerm();
        return sum;
    }

    Int64 readTerm() {
        Token token = in.take();
        if (token.kind != Token::word) in.fail("expected the value of an id", token.row);
        if (token.value == "fourCC" && in.takeIf('(')) {
            Token code = in.take();
            if (code.value.empty() || code.value.size() > 4 || !in.takeIf(')')) in.fail("expected fourCC(\"abcd\")");
            Int64 value = 0;
            for (char c : code.value) value = value << 8 | UInt8(c);
            return Int32(value);
        }
        if (std::optional<Int64> number = readInteger(token.value)) return *number;
        auto found = ids.find(token.value);
        if (found == ids.end()) in.fail("unknown name " + token.value, token.row);
        return found->second;
    }

    void add(const std::string& name, Int32 value) {
        auto [place, added] = ids.emplace(name, value);
        if (!added && place->second != value) ambiguous.push_back(name);
    }

    Scanner in;
    std::map<std::string, Int32>& ids;
    std::vector<std::string> ambiguous;
};

// ---- Elements

struct Name {
    const char* name;
    Int32 value;
};

// clang-format off
constexpr Name kinds[] = {
    {"group", dataType::typeGroup}, {"color", dataType::typeColor}, {"button", dataType::typeButton},
    {"separator", dataType::typeSeparator}, {"staticText", dataType::typeStaticText}, {"int32", dataType::typeInt32},
    {"float", dataType::typeFloat}, {"vector", dataType::typeVector}, {"matrix", dataType::typeMatrix},
    {"string", dataType::typeString}, {"filename", dataType::typeFilename}, {"link", dataType::typeLink},
    {"bool", dataType::typeBool}, {"bitmapButton", dataType::CUSTOMDATATYPE_BITMAPBUTTON},
    {"gradient", dataType::typeGradient}, {"inExclude", dataType::typeInExclude}, {"priority", dataType::typePriority},
    {"materialPreview", dataType::typeMaterialPreview}, {"layerSelection", dataType::typeLayerSelection},
};
constexpr Name units[] = {
    {"plain", unit::unitPlain}, {"length", unit::unitLength}, {"whole", unit::unitWhole}, {"angle", unit::unitAngle},
};
constexpr Name guis[] = {
    {"button", customGui::button}, {"separator", customGui::separator}, {"number", customGui::number},
    {"vector", customGui::vector}, {"text", customGui::text}, {"filename", customGui::filename},
    {"intSlider", customGui::intSlider}, {"bitmapButton", customGui::bitmapButton}, {"shaderLink", customGui::shaderLink},
    {"guiInExclude", customGui::guiInExclude}, {"guiLinkBox", customGui::guiLinkBox}, {"linkBox", customGui::guiLinkBox},
    {"cycle", customGui::cycle}, {"cycleButtons", customGui::cycleButtons}, {"inputLink", customGui::inputLink},
    {"checkBox", customGui::checkBox},
};

enum class Setting { flag, flagAsFloat, whole, number, text, unit, gui, choices, types, standard };
struct Key {
    const char* name;
    Int32 id;
    Setting setting;
};
constexpr Key keys[] = {
    {"default", descKey::defaultValue, Setting::standard}, {"minimum", descKey::minimum, Setting::number},
    {"maximum", descKey::maximum, Setting::number}, {"step", descKey::step, Setting::number},
    {"sliderMinimum", descKey::sliderMinimum, Setting::number}, {"sliderMaximum", descKey::sliderMaximum, Setting::number},
    {"choices", descKey::choices, Setting::choices}, {"accept", descKey::accept, Setting::types},
    {"customGui", descKey::customGui, Setting::gui}, {"unit", descKey::unit, Setting::unit},
    {"columns", descKey::columns, Setting::whole}, {"iconSize", descKey::iconSize, Setting::whole},
    {"parentId", descKey::parentId, Setting::whole}, {"animate", descKey::animate, Setting::flag},
    {"hide", descKey::hide, Setting::flag}, {"line", descKey::line, Setting::flag}, {"open", descKey::open, Setting::flag},
    {"scaleHorizontally", descKey::scaleHorizontally, Setting::flag},
    {"fitHorizontally", descKey::fitHorizontally, Setting::flag}, {"floatSwitch", descKey::floatSwitch, Setting::flag},
    {"linkSwitch", descKey::linkSwitch, Setting::flag}, {"logarithmic", descKey::logarithmic, Setting::flagAsFloat},
    {"logarithmic3", descKey::logarithmic3, Setting::flag}, {"border", descKey::border, Setting::flag},
    {"isButton", descKey::isButton, Setting::flag}, {"shortName", descKey::shortName, Setting::text},
    {"kindTag", descKey::kindTag, Setting::text}, {"help", buttonSetting::toolTip, Setting::text},
};
// clang-format on

template <class Entries>
auto* findNamed(const Entries& entries, const std::string& name) {
    for (const auto& entry : entries)
        if (name == entry.name) return &entry;
    return static_cast<decltype(&entries[0])>(nullptr);
}

Bool isVector(Int32 type) {
    return type == dataType::typeVector || type == dataType::typeColor;
}

class ElementReader {
public:
    ElementReader(const std::filesystem::path& path, DescriptionFile& file, const std::map<std::string, String>& texts)
        : in(path, Scanner::Comments::hash), file(file), texts(texts) {}

    void read() {
        for (in.skipLines(); in.peek().value == "include"; in.skipLines()) {
            in.take();
            Token name = in.take();
            const DescriptionFile* included = findDescriptionFile(name.value);
            if (!included) in.fail("cannot include " + name.value, name.row);
            for (const DescriptionElement& element : included->elements)
                if (element.id.GetId() != descGroup::buttonsGroup) add(element);
            file.ids.insert(included->ids.begin(), included->ids.end());
        }
        readElements(0);
        if (in.peek().kind != Token::end) in.fail("a closing brace too many");
    }

private:
    void readElements(Int32 group) {
        for (in.skipLines(); in.peek().kind == Token::word; in.skipLines()) readElement(group);
        if (in.peek().kind != Token::end && !in.peek().is('}')) in.fail("expected an element");
    }

    void readElement(Int32 group) {
        Token kind = in.take();
        const Name* type = findNamed(kinds, kind.value);
        if (!type) in.fail("unknown kind " + kind.value, kind.row);
        Token name = in.take();
        Int32 id = integer(name);
        DescriptionElement element{DescID(id, type->value), DescID(group), GetCustomDataTypeDefault(type->value)};
        if (in.peek().kind == Token::text)
            element.settings.SetString(descKey::name, in.take().value);
        else if (auto text = texts.find(name.value); text != texts.end())
            element.settings.SetString(descKey::name, text->second);

        std::vector<std::pair<Token, std::vector<Token>>> settings;
        while (in.peek().kind == Token::word) {
            Token key = in.take();
            settings.push_back({std::move(key), in.takeIf('=') ? readValue() : std::vector<Token>()});
        }
        for (const auto& [key, value] : settings) // the GUI first: it may bring keys of its own
            if (key.value == "customGui") apply(key, value, element, type->value);
        for (const auto& [key, value] : settings)
            if (key.value != "customGui") apply(key, value, element, type->value);
        add(element);

        if (type->value == dataType::typeGroup && in.takeIf('{')) {
            readElements(id);
            if (!in.takeIf('}')) in.fail("a group without its closing brace");
        }
        if (in.peek().kind != Token::line && in.peek().kind != Token::end) in.fail("expected the end of the line");
    }

    // A single word or text, or everything between two braces.
    std::vector<Token> readValue() {
        char close = in.peek().is('{') ? '}' : in.peek().is('(') ? ')' : 0;
        if (!close) {
            if (in.peek().kind != Token::word && in.peek().kind != Token::text) in.fail("expected a value");
            return {in.take()};
        }
        in.take();
        std::vector<Token> value;
        for (in.skipLines(); !in.takeIf(close); in.skipLines()) {
            if (in.peek().kind != Token::word && in.peek().kind != Token::text) in.fail("expected a value");
            value.push_back(in.take());
        }
        return value;
    }

    void apply(const Token& key, const std::vector<Token>& value, DescriptionElement& element, Int32 type) {
        BaseContainer& settings = element.settings;
        const Key* known = findNamed(keys, key.value);
        if (!known) {
            Int32 gui = settings.GetInt32(descKey::customGui);
            CustomGuiPlugin* plugin = findCustomGui(gui);
            const CustomProperty* property = plugin ? plugin->data->GetProperties() : nullptr;
            while (property && property->name && key.value != property->name) ++property;
            if (!property || !property->name) in.fail("unknown setting " + key.value, key.row);
            settings.SetData(property->id, standardValue(key, value, property->type));
            return;
        }
        auto on = [&] { return value.empty() || flag(value[0]); };
        switch (known->setting) {
        case Setting::flag:
            settings.SetBool(known->id, on());
            break;
        case Setting::flagAsFloat:
            settings.SetFloat(known->id, on());
            break;
        case Setting::whole:
            settings.SetInt32(known->id, integer(single(key, value)));
            break;
        case Setting::number:
            if (isVector(type))
                settings.SetVector(known->id, vector(key, value));
            else
                settings.SetFloat(known->id, number(single(key, value)));
            break;
        case Setting::text:
            settings.SetString(known->id, single(key, value).value);
            break;
        case Setting::unit:
            settings.SetInt32(known->id, named(units, single(key, value)));
            break;
        case Setting::gui:
            settings.SetInt32(known->id, gui(single(key, value)));
            break;
        case Setting::choices:
            settings.SetContainer(known->id, choices(value));
            break;
        case Setting::types: {
            BaseContainer types;
            for (const Token& one : value) types.SetString(integer(one), String());
            settings.SetContainer(known->id, types);
            break;
        }
        case Setting::standard:
            settings.SetData(known->id, standardValue(key, value, type));
            break;
        }
    }

    BaseContainer choices(const std::vector<Token>& value) {
        BaseContainer result;
        for (std::size_t i = 0; i < value.size(); ++i) {
            Int32 id = integer(value[i]);
            String label;
            if (i + 1 < value.size() && value[i + 1].kind == Token::text)
                label = value[++i].value;
            else if (auto text = texts.find(value[i].value); text != texts.end())
                label = text->second;
            result.SetString(id, label);
        }
        return result;
    }

    GeData standardValue(const Token& key, const std::vector<Token>& value, Int32 type) {
        if (type == dataType::typeBool) return GeData(value.empty() || flag(value[0]));
        if (value.empty()) return GeData::GetDefault(type);
        if (isVector(type)) return GeData(vector(key, value));
        const Token& one = single(key, value);
        switch (type) {
        case dataType::typeInt32:
            return GeData(integer(one));
        case dataType::typeFloat:
            return GeData(number(one));
        case dataType::typeString:
        case dataType::typeStaticText:
            return GeData(String(one.value));
        case dataType::typeFilename:
            return GeData(Filename(String(one.value)));
        default:
            in.fail("this kind takes \"default\" without a value", key.row);
        }
    }

    const Token& single(const Token& key, const std::vector<Token>& value) {
        if (value.size() != 1) in.fail(key.value + " needs one value", key.row);
        return value[0];
    }
    Vector vector(const Token& key, const std::vector<Token>& value) {
        if (value.size() == 1) return Vector(number(value[0]));
        if (value.size() != 3) in.fail(key.value + " needs three numbers", key.row);
        return {number(value[0]), number(value[1]), number(value[2])};
    }
    Bool flag(const Token& token) {
        if (token.value != "on" && token.value != "off") in.fail("expected on or off, not " + token.value, token.row);
        return token.value == "on";
    }
    Int32 integer(const Token& token) {
        if (token.kind == Token::word) {
            if (std::optional<Int64> value = readInteger(token.value)) return Int32(*value);
            if (auto found = file.ids.find(token.value); found != file.ids.end()) return found->second;
        }
        in.fail("unknown id " + token.value, token.row);
    }
    Float number(const Token& token) {
        std::optional<Float> value = token.kind == Token::word ? readNumber(token.value) : std::nullopt;
        return value ? *value : integer(token);
    }
    template <class Entries>
    Int32 named(const Entries& entries, const Token& token) {
        const Name* found = findNamed(entries, token.value);
        return found ? found->value : integer(token);
    }
    Int32 gui(const Token& token) {
        CustomGuiPlugin* plugin = findCustomGui(token.value);
        return plugin ? plugin->id : named(guis, token);
    }

    void add(const DescriptionElement& element) {
        Int32 id = element.id.GetId();
        if (id && element.id[0].dtype != dataType::typeSeparator) {
            for (DescriptionElement& present : file.elements) {
                if (present.id.GetId() != id) continue;
                present = element;
                return;
            }
        }
        file.elements.push_back(element);
    }

    Scanner in;
    DescriptionFile& file;
    const std::map<std::string, String>& texts;
};

std::map<std::string, String> readTextLines(const std::filesystem::path& path) {
    std::map<std::string, String> texts;
    if (!std::filesystem::exists(path)) return texts;
    Scanner in(path, Scanner::Comments::hash);
    for (in.skipLines(); in.peek().kind != Token::end; in.skipLines()) {
        Token name = in.take(), text = in.take();
        if (name.kind != Token::word || text.kind != Token::text) in.fail("expected an id and its text", name.row);
        texts[name.value] = text.value;
    }
    return texts;
}

std::unique_ptr<DescriptionFile> readDescription(const std::filesystem::path& folder, const std::string& name) {
    auto file = std::make_unique<DescriptionFile>();
    DescriptionElement buttons{DescID(descGroup::buttonsGroup, dataType::typeGroup), DescID(0),
                               GetCustomDataTypeDefault(dataType::typeGroup)};
    buttons.settings.SetInt32(descKey::columns, 4); // pictures beside each other
    file->elements.push_back(buttons);
    std::filesystem::path header = folder / (name + ".h");
    if (std::filesystem::exists(header)) HeaderReader(header, file->ids).read();
    std::map<std::string, String> texts = readTextLines(folder / (name + ".str"));
    ElementReader(folder / (name + ".res"), *file, texts).read();
    return file;
}

// ---- What has been read

struct Files {
    std::recursive_mutex mutex; // a resource may include another
    std::vector<std::string> folders;
    std::map<std::string, std::unique_ptr<DescriptionFile>> byPath;
};

Files& files() {
    static Files files;
    return files;
}

} // namespace

const DescriptionFile* findDescriptionFile(const std::string& name) {
    if (name.empty()) return nullptr;
    Files& all = files();
    std::lock_guard lock(all.mutex);
    std::vector<std::string> folders = all.folders;
    const Filename plugin = GeGetPluginPath();
    if (!plugin.IsEmpty()) folders.push_back((plugin + "res" + "description").GetString().ToUtf8());
    for (const std::string& folder : folders) {
        std::filesystem::path path = std::filesystem::path(folder) / (name + ".res");
        auto known = all.byPath.find(path.string());
        if (known != all.byPath.end()) return known->second.get();
        if (!std::filesystem::is_regular_file(path)) continue;
        all.byPath[path.string()] = nullptr; // stays so for a damaged file, and while it would include itself
        try {
            std::unique_ptr<DescriptionFile> file = readDescription(folder, name);
            return (all.byPath[path.string()] = std::move(file)).get();
        } catch (const std::runtime_error& fault) {
            GePrint(String("Damaged description ") + fault.what());
            return nullptr;
        }
    }
    return nullptr;
}

void addDescriptionFolder(const std::string& folder) {
    std::lock_guard lock(files().mutex);
    files().folders.insert(files().folders.begin(), folder);
}

std::map<std::string, String> readTexts(const std::string& path) {
    try {
        return readTextLines(path);
    } catch (const std::runtime_error& fault) {
        GePrint(String("Damaged texts ") + fault.what());
        return {};
    }
}
