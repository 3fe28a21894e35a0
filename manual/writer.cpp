// Writes the manual: each page from its words and from what the module itself says of its parameters.
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/tags.h"
#include "core/nodes/variant.h"
#include "core/options.h"
#include "core/pluginPrefs.h"
#include "manual/pages.h"
#include "platform/host/testing.h"
#include "settings/tables/tables.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <set>

using manual::Page;

namespace {

constexpr std::string_view kStyle =
    "body{font:15px/1.5 sans-serif;max-width:46em;margin:2em auto;padding:0 1em;color:#ddd;background:#2b2b2b}"
    "a{color:#8ab4e8}h1{font-size:1.5em}h2{font-size:1.1em;margin-top:1.6em}table{border-collapse:collapse;width:100%}"
    "td,th{text-align:left;vertical-align:top;padding:.25em .8em .25em 0;border-bottom:1px solid #444}"
    "th{color:#999;font-weight:normal}td p{margin:0;color:#999}td:first-child{min-width:16em}ul{columns:2}";

std::string escape(std::string_view text) {
    std::string result;
    for (const char c : text) {
        if (c == '<')
            result += "&lt;";
        else if (c == '&')
            result += "&amp;";
        else
            result += c;
    }
    return result;
}

std::string number(Float value) {
    if (std::abs(value) >= 1e9) return "";
    std::string text = String::FloatToString(value, std::abs(value) < 0.01 ? 6 : 3).ToUtf8();
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text;
}

std::string numbers(const Vector& value) {
    return number(value.x) + ", " + number(value.y) + ", " + number(value.z);
}

struct Entry {
    std::string name, initial, range, help;
};

class Writer {
public:
    explicit Writer(std::ostream& out) : out(out) {}

    void heading(std::string_view title) {
        endTable();
        pending = title;
    }
    void add(const Entry& entry) {
        if (entry.name.empty()) return;
        if (!pending.empty()) out << "<h2>" << escape(std::exchange(pending, {})) << "</h2>\n";
        if (!std::exchange(inTable, true)) out << "<table><tr><th>Parameter</th><th>At first</th><th>Range</th></tr>\n";
        out << "<tr><td>" << escape(entry.name);
        if (!entry.help.empty()) out << "<p>" << escape(entry.help) << "</p>";
        out << "</td><td>" << escape(entry.initial) << "</td><td>" << escape(entry.range) << "</td></tr>\n";
    }
    void endTable() {
        if (std::exchange(inTable, false)) out << "</table>\n";
    }

private:
    std::ostream& out;
    std::string pending; // written with its first entry
    Bool inTable = false;
};

std::string join(const std::string& low, const std::string& high) {
    if (low.empty() && high.empty()) return "";
    return low.empty() ? "up to " + high : high.empty() ? "from " + low : low + " to " + high;
}

// ---- Classes: what the attribute view shows of a new one

class ClassPage {
public:
    ClassPage(Writer& writer, BaseList2D& node) : writer(writer), view({&node}), description(view.describe()) {
        using namespace nodes;
        for (const Node* table : {findForBox(node.GetType()), &tags::camera, &tags::cameraImager,
                                  &tags::cameraPostProcessing, &tags::light, &tags::pointLight, &tags::spotLight}) {
            if (!table || table->host != node.GetType()) continue;
            const Int32 kind = getVariant(*table, &node).value;
            for (const Row& row : table->rows)
                if (row.when.described.has(kind)) rows.push_back(&row);
        }
    }

    // A heading holds until the next: what has none comes first.
    void write(Int32 group = 0) {
        addEntries(group);
        addSections(group);
    }

private:
    static std::string nameOf(const DescriptionElement& element) {
        return element.settings.GetString(descKey::name).ToUtf8();
    }
    static Bool isGroup(const DescriptionElement& element) { return element.id[0].dtype == dataType::typeGroup; }
    static Bool isHidden(const DescriptionElement& element) { return element.settings.GetBool(descKey::hide); }

    const nodes::Row* findRow(const auto& fits) const {
        const auto found = std::ranges::find_if(rows, [&](const nodes::Row* row) { return fits(*row); });
        return found == rows.end() ? nullptr : *found;
    }
    // Of a group with a switch.
    const nodes::Row* findSwitched(Int32 id, Int32 nodes::Row::*column) const {
        return findRow([&](const nodes::Row& row) {
            return row.kind == nodes::Kind::group && row.value >= 0 && row.*column == id;
        });
    }

    void addEntries(Int32 group) {
        for (const DescriptionElement* element : description.GetMembers(group)) {
            const Int32 id = element->id.GetId();
            if (isHidden(*element)) continue;
            if (!isGroup(*element) && !findSwitched(id, &nodes::Row::value)) writer.add(entryOf(*element));
            if (isGroup(*element) && nameOf(*element).empty()) addEntries(id);
        }
    }

    void addSections(Int32 group) {
        for (const DescriptionElement* element : description.GetMembers(group)) {
            if (!isGroup(*element)) continue;
            const Int32 id = element->id.GetId();
            if (nameOf(*element).empty()) {
                if (!isHidden(*element)) addSections(id);
                continue;
            }
            writer.heading(nameOf(*element));
            if (const nodes::Row* row = findSwitched(id, &nodes::Row::element)) addSwitch(row->value);
            if (!isHidden(*element)) write(id);
        }
    }

    void addSwitch(Int32 id) {
        for (const DescriptionElement& element : description.GetElements())
            if (element.id.GetId() == id && !isHidden(element)) writer.add(entryOf(element));
    }

    Entry entryOf(const DescriptionElement& element) const {
        const BaseContainer& settings = element.settings;
        Entry entry{nameOf(element), {}, {}, {}};
        const nodes::Row* row = findRow(
            [&](const nodes::Row& each) { return (each.value >= 0 ? each.value : each.link) == element.id.GetId(); });
        if (row) entry.help = row->help;
        const GeData value = view.read(element.id);
        const BaseContainer* choices = settings.GetContainerInstance(descKey::choices);
        switch (element.id[0].dtype) {
        case dataType::typeBool:
            entry.initial = value.GetBool() ? "on" : "off";
            break;
        case dataType::typeInt32:
        case dataType::typeFloat:
            if (choices)
                for (Int32 i = 0; i < choices->GetCount(); ++i) {
                    const std::string name = choices->GetIndexData(i)->GetString().ToUtf8();
                    entry.range += (i ? ", " : "") + name;
                    if (choices->GetIndexId(i) == value.GetInt32()) entry.initial = name;
                }
            else {
                entry.initial = number(value.GetFloat());
                const auto limit = [&](Int32 key) {
                    return settings.Has(key) ? number(settings.GetFloat(key)) : std::string();
                };
                entry.range = join(limit(descKey::minimum), limit(descKey::maximum));
            }
            break;
        case dataType::typeColor:
        case dataType::typeVector:
            entry.initial = numbers(value.GetVector());
            break;
        case dataType::typeString:
            entry.initial = value.GetString().ToUtf8();
            break;
        case dataType::typeLink:
            entry.range = "a texture, material or object";
            break;
        case dataType::typeButton:
        case dataType::CUSTOMDATATYPE_BITMAPBUTTON:
        case dataType::typeSeparator:
        case dataType::typeStaticText:
            entry.name.clear();
        }
        return entry;
    }

    Writer& writer;
    AttributeView view;
    const Description& description;
    std::vector<const nodes::Row*> rows; // that the node has as it is
};

// ---- Settings

std::string textOf(const setting::Look& look, const setting::Field& field) {
    BaseContainer stored;
    setting::store(stored, 1, field, setting::Stored::asField);
    if (std::holds_alternative<Vector*>(field)) return numbers(stored.GetVector(1));
    if (std::holds_alternative<String*>(field)) return stored.GetString(1).ToUtf8();
    if (std::holds_alternative<Filename*>(field)) return stored.GetFilename(1).GetString().ToUtf8();
    if (std::holds_alternative<UInt32*>(field)) return ""; // ten switches, all off
    if (!look.choices.empty()) {                           // what the list does not know looks like its first entry
        const auto found = std::ranges::find(look.choices, stored.GetInt32(1), &table::Choice::id);
        return std::string((found == look.choices.end() ? look.choices.front() : *found).text);
    }
    if (!look.range) return stored.GetBool(1) ? "on" : "off";
    return number(stored.GetFloat(1));
}

template <class Record>
Entry entryOf(const setting::Row<Record>& row, Record& record) {
    Entry entry{std::string(row.look.label), textOf(row.look, row.field(record)), {}, std::string(row.look.help)};
    for (const table::Choice& choice : row.look.choices)
        entry.range += (entry.range.empty() ? "" : ", ") + std::string(choice.text);
    const table::Range& range = row.look.range;
    if (range.min < range.max) entry.range = join(number(range.min), number(range.max));
    return entry;
}

void writeSettings(Writer& writer, const Page& page) {
    const AutoFree<BaseDocument> document(BaseDocument::Alloc());
    Settings settings;
    settings.setDoc(document.get(), false);
    settings.reset();
    PluginPrefs prefs;
    for (const Int32 id : page.settings)
        for (const setting::Page& each : setting::pages()) {
            if (each.id != id) continue;
            if (each.title != page.title) writer.heading(each.title);
            for (const auto& item : setting::itemsOf(each, setting::findSection(String(each.section))->rows))
                if (item.row) writer.add(entryOf(*item.row, settings));
        }
    if (!page.options) return;
    for (const setting::Row<PluginPrefs>& row : optionRows())
        if (row.gadget) writer.add(entryOf(row, prefs));
}

// ---- Pages

void writeContents(std::ostream& out) {
    out << "<h2>All pages</h2>\n<ul>\n";
    for (const Page& page : manual::pages())
        out << "<li><a href=\"" << page.file << "\">" << escape(page.title) << "</a></li>\n";
    out << "</ul>\n";
}

void write(const Page& page, const std::filesystem::path& folder) {
    std::ofstream out(folder / page.file);
    out << "<!doctype html>\n<html lang=\"en\"><head><meta charset=\"utf-8\"><title>" << escape(page.title)
        << "</title>\n<style>" << kStyle << "</style></head><body>\n<h1>" << escape(page.title) << "</h1>\n<p>"
        << escape(page.text) << "</p>\n";
    Writer writer(out);
    if (page.type) {
        const AutoFree<BaseList2D> node(BaseList2D::Alloc(page.type));
        if (!node) throw std::runtime_error("no class for " + std::string(page.file));
        if (page.parameter) node->SetParameter(page.parameter, page.value);
        ClassPage(writer, *node.get()).write();
    }
    writeSettings(writer, page);
    writer.endTable();
    if (page.contents)
        writeContents(out);
    else
        out << "<p><a href=\"index.html\">All pages</a></p>\n";
    out << "</body></html>\n";
    if (!out.flush()) throw std::runtime_error("cannot write " + std::string(page.file));
}

// By which the help window finds the first page of a class: after the manual's place on the web, a line for each.
void writeTopics(const std::filesystem::path& file) {
    std::ofstream out(file);
    out << "https://help.lumora.example/cinema4d,index.html\n";
    std::set<Int32> known;
    for (const Page& page : manual::pages())
        if (page.type && !page.parameter && known.insert(page.type).second)
            out << page.type << "," << page.file << "\n";
    if (!out.flush()) throw std::runtime_error("cannot write " + file.string());
}

} // namespace

int main(int count, char** texts) {
    if (count != 5) {
        std::cerr << "writeManual PLUGIN HOME FOLDER TOPICS\n";
        return 2;
    }
    const std::filesystem::path home = texts[2], folder = texts[3];
    try {
        std::filesystem::create_directories(home);
        std::filesystem::create_directories(folder);
        Session session({Filename(home.string())});
        String error;
        if (!session.LoadPlugin(Filename(texts[1]), error)) throw std::runtime_error(error.ToUtf8());
        for (const Page& page : manual::pages()) write(page, folder);
        writeTopics(texts[4]);
        return 0;
    } catch (const std::exception& problem) {
        std::cerr << "writeManual: " << problem.what() << "\n";
        return 1;
    }
}
