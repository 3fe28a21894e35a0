// Writes the manual: each page from its words and from what the module itself says of its parameters.
#include "manual/parameters.h"
#include "platform/host/testing.h"
#include "viewer/toolbarButtons.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <set>
#include <stdexcept>

using namespace manual;

namespace {

std::string anchorOf(std::string_view title) {
    std::string anchor;
    for (const char c : title)
        if (std::isalnum(UInt8(c))) anchor += char(std::tolower(UInt8(c)));
    return anchor;
}

// ---- Parts of a page

void writeHeading(std::ostream& out, std::size_t level, std::string_view title) {
    const std::string tag = "h" + std::to_string(std::min<std::size_t>(level, 4));
    out << "<" << tag << ">" << escape(title) << "</" << tag << ">\n";
}

// What no reader goes through word by word is folded.
void writeRange(std::ostream& out, const std::string& range) {
    constexpr std::size_t kLong = 400;
    if (range.size() < kLong || range.find('<') != range.npos)
        out << range;
    else
        out << "<details><summary>a list</summary>" << range << "</details>";
}

// `level` is that of the first headings.
void writeParameters(std::ostream& out, const std::vector<Parameter>& parameters, std::size_t level = 2) {
    const std::vector<std::string>* open = nullptr; // the groups whose table is open
    const std::vector<std::string> none;
    for (const Parameter& parameter : parameters) {
        if (!open || *open != parameter.groups) {
            if (open) out << "</table>\n";
            const std::vector<std::string>& before = open ? *open : none;
            const auto same = std::ranges::mismatch(before, parameter.groups).in2 - parameter.groups.begin();
            for (std::size_t i = std::size_t(same); i < parameter.groups.size(); ++i)
                writeHeading(out, level + i, parameter.groups[i]);
            out << "<table>";
            if (!open && level == 2) out << "<tr><th>Parameter</th><th>Default</th><th>Range</th></tr>";
            out << "\n";
            open = &parameter.groups;
        }
        out << "<tr><td><b>" << escape(parameter.name) << "</b>";
        if (!parameter.help.empty()) out << "<p>" << escape(parameter.help) << "</p>";
        out << "</td><td>" << parameter.initial << "</td><td>";
        writeRange(out, parameter.range);
        out << "</td></tr>\n";
    }
    if (open) out << "</table>\n";
}

void writeNotes(std::ostream& out, const Notes& notes) {
    writeHeading(out, 2, notes.title);
    out << "<table class=\"notes\">\n";
    for (const Note& note : notes.list)
        out << "<tr><td><b>" << escape(note.what) << "</b></td><td>" << escape(note.does) << "</td></tr>\n";
    out << "</table>\n";
}

void writeToolbar(std::ostream& out) {
    writeHeading(out, 2, "Buttons");
    out << "<table class=\"notes\">\n";
    const auto write = [&](std::span<const ToolButtonDef> buttons) {
        for (const ToolButtonDef& button : buttons)
            out << "<tr><td><img class=\"icon\" alt=\"\" src=\"../../res/32x/bright/" << button.offIcon << ".png\"> <b>"
                << escape(button.label) << "</b></td><td>" << escape(button.help) << "</td></tr>\n";
    };
    write(kMainButtons);
    write(kCheckButtons);
    out << "</table>\n";
}

void writePicture(std::ostream& out, const std::filesystem::path& folder, Int32 type, Int32 kind) {
    const std::string file = pictureOf(type, kind);
    if (std::filesystem::exists(folder / file)) out << "<img class=\"look\" alt=\"\" src=\"" << file << "\">\n";
}

void writeKinds(std::ostream& out, const std::filesystem::path& folder, const Page& page,
                const std::vector<ClassParameters::Kind>& kinds) {
    const auto hasPicture = [&](const auto& kind) {
        return std::filesystem::exists(folder / pictureOf(page.type, kind.value));
    };
    const auto isWritten = [&](const auto& kind) { return !kind.parameters.empty() || hasPicture(kind); };
    if (std::ranges::none_of(kinds, isWritten)) return;
    out << "<p class=\"kinds\">";
    for (const auto& kind : kinds)
        if (isWritten(kind)) out << "<a href=\"#" << anchorOf(kind.name) << "\">" << escape(kind.name) << "</a> ";
    out << "</p>\n";
    for (const auto& kind : kinds) {
        if (!isWritten(kind)) continue;
        out << "<h2 id=\"" << anchorOf(kind.name) << "\">" << escape(kind.name) << "</h2>\n";
        writePicture(out, folder, page.type, kind.value);
        writeParameters(out, kind.parameters, 3);
    }
}

// Pages about the kinds of a class, and about classes with several lives.
std::vector<const Page*> relativesOf(const Page& page) {
    std::vector<const Page*> relatives;
    for (const Section& section : sections())
        for (const Page& other : section.pages)
            if (page.type && other.type == page.type && other.file != page.file && !other.twin && !page.twin)
                relatives.push_back(&other);
    return relatives;
}

void writeGallery(std::ostream& out, const std::filesystem::path& folder, const std::vector<const Page*>& kinds) {
    out << "<div class=\"gallery\">\n";
    for (const Page* kind : kinds) {
        out << "<a href=\"" << kind->file << "\">";
        writePicture(out, folder, kind->type, kind->value);
        out << escape(kind->title) << "</a>\n";
    }
    out << "</div>\n";
}

void writeRelatives(std::ostream& out, const std::vector<const Page*>& relatives) {
    if (relatives.empty()) return;
    out << "<p>See also ";
    for (const Page* other : relatives)
        out << (other == relatives.front() ? "" : ", ") << "<a href=\"" << other->file << "\">" << escape(other->title)
            << "</a>";
    out << ".</p>\n";
}

// Tasks show what they lead to.
void writeList(std::ostream& out, const Section& section) {
    out << "<ul class=\"contents" << (section.pages.front().scene.empty() ? "" : " results") << "\">\n";
    for (const Page& page : section.pages) {
        if (page.twin) continue;
        out << "<li><a href=\"" << page.file << "\">";
        if (!page.scene.empty()) out << "<img alt=\"\" src=\"" << pictureOf(page.scene) << "\">";
        out << escape(page.title) << "</a></li>\n";
    }
    out << "</ul>\n";
}

// ---- Pages

void begin(std::ostream& out, std::string_view title, const Section* section) {
    out << "<!doctype html>\n<html lang=\"en\"><head><meta charset=\"utf-8\"><title>" << escape(title)
        << "</title>\n<meta name=\"viewport\" content=\"width=device-width\">\n"
        << "<link rel=\"stylesheet\" href=\"style.css\"></head><body>\n";
    if (section)
        out << "<nav><a href=\"index.html\">Lumora for Cinema 4D</a> / <a href=\"index.html#" << section->id << "\">"
            << escape(section->title) << "</a></nav>\n";
    out << "<h1>" << escape(title) << "</h1>\n";
}

void end(std::ofstream& out, std::string_view file) {
    out << "</body></html>\n";
    if (!out.flush()) throw std::runtime_error("cannot write " + std::string(file));
}

void write(const Page& page, const Section& section, const std::filesystem::path& folder) {
    std::ofstream out(folder / page.file);
    begin(out, page.title, &section);
    if (page.type) writePicture(out, folder, page.type, page.value);
    out << "<p class=\"about\">" << escape(page.text) << "</p>\n";
    if (!page.scene.empty() && std::filesystem::exists(folder / pictureOf(page.scene)))
        out << "<img class=\"result\" alt=\"\" src=\"" << pictureOf(page.scene) << "\">\n";
    if (!page.window.empty()) out << "<img class=\"window\" alt=\"\" src=\"pictures/" << page.window << "\">\n";
    if (page.steps.size()) {
        out << "<ol>\n";
        for (const std::string_view step : page.steps) out << "<li>" << escape(step) << "</li>\n";
        out << "</ol>\n";
    }
    if (page.toolbar) writeToolbar(out);
    for (const Notes& notes : page.notes) writeNotes(out, notes);

    if (page.gallery) writeGallery(out, folder, relativesOf(page));
    if (!page.gallery) writeRelatives(out, relativesOf(page));
    if (page.type && !page.gallery) {
        const auto [common, kinds] = parametersOf(page);
        const auto isInGroup = [&](const Parameter& parameter) { return page.kindsFirst && !parameter.groups.empty(); };
        const auto groups = std::ranges::find_if(common, isInGroup);
        writeParameters(out, {common.begin(), groups});
        writeKinds(out, folder, page, kinds);
        writeParameters(out, {groups, common.end()});
    }
    writeParameters(out, settingsOf(page));
    for (const Section& other : sections())
        if (other.id == page.lists) writeList(out, other);
    end(out, page.file);
}

void writeContents(const std::filesystem::path& folder) {
    std::ofstream out(folder / "index.html");
    begin(out, "Lumora for Cinema 4D", nullptr);
    out << "<p class=\"about\">New here? Begin with the <a href=\"" << sections().front().pages.front().file
        << "\">first steps</a>. The help button beside the parameters of a material, texture, tag or object opens its "
           "page, and a pointer that rests on a parameter shows what it does.</p>\n";
    for (const Section& section : sections()) {
        out << "<h2 id=\"" << section.id << "\">" << escape(section.title) << "</h2>\n";
        writeList(out, section);
    }
    end(out, "index.html");
}

// By which the help window finds the first page of a class: after the manual's place on the web, a line for each.
void writeTopics(const std::filesystem::path& file) {
    std::ofstream out(file);
    out << "https://help.lumora.example/cinema4d,index.html\n";
    std::set<Int32> known;
    for (const Section& section : sections())
        for (const Page& page : section.pages) {
            if (page.topic) out << page.topic << "," << page.file << "\n";
            if (page.type && !page.parameter && known.insert(page.type).second)
                out << page.type << "," << page.file << "\n";
        }
    if (!out.flush()) throw std::runtime_error("cannot write " + file.string());
}

// Their pictures are rendered on demand, long after a scene went missing.
void checkScenes(const std::filesystem::path& folder) {
    for (const Page& task : tasks())
        if (const auto scene = sceneOf(task, folder); !std::filesystem::exists(scene))
            throw std::runtime_error("no scene " + scene.string() + " for " + std::string(task.file));
}

} // namespace

int main(int count, char** texts) {
    if (count != 6) {
        std::cerr << "writeManual PLUGIN HOME SOURCES FOLDER TOPICS\n";
        return 2;
    }
    const std::filesystem::path home = texts[2], folder = texts[4];
    try {
        checkScenes(texts[3]);
        std::filesystem::create_directories(home);
        std::filesystem::create_directories(folder);
        Session session({Filename(home.string())});
        String error;
        if (!session.LoadPlugin(Filename(texts[1]), error)) throw std::runtime_error(error.ToUtf8());
        writeContents(folder);
        for (const Section& section : sections())
            for (const Page& page : section.pages) write(page, section, folder);
        writeTopics(texts[5]);
        return 0;
    } catch (const std::exception& problem) {
        std::cerr << "writeManual: " << problem.what() << "\n";
        return 1;
    }
}
