// What the pages of the settings window are made of.
#include "core/options.h"
#include "core/pluginPrefs.h"
#include "settings/tables/tables.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace {

using setting::PageWord;
using Kind = PageWord::Kind;

// Every word names a row with a label, each row stands on one place, and all groups are closed.
template <class Record>
void check(const setting::Page& page, setting::Rows<Record> rows) {
    SCOPED_TRACE(std::string(page.title));
    Int32 depth = 0;
    std::set<Int32> shown;
    for (const setting::PageItem<Record>& item : setting::itemsOf(page, rows)) {
        if (item.kind == Kind::open) ++depth;
        if (item.kind == Kind::close) --depth;
        if (item.kind != Kind::row) continue;
        ASSERT_TRUE(item.row) << item.text;
        EXPECT_FALSE(item.row->look.label.empty()) << item.text;
        EXPECT_TRUE(shown.insert(item.row->gadget).second) << item.text;
    }
    EXPECT_EQ(depth, 0);
}

TEST(SettingPages, NameTheirRows) {
    for (const setting::Page& page : setting::pages()) check(page, setting::findSection(String(page.section))->rows);
    for (const setting::Page& page : optionPages()) check(page, optionRows());
}

TEST(SettingPages, LeaveNoRowOut) {
    std::set<Int32> shown;
    for (const setting::Page& page : setting::pages())
        for (const auto& item : setting::itemsOf(page, setting::findSection(String(page.section))->rows))
            if (item.row) shown.insert(item.row->gadget);
    for (const setting::Section& section : setting::sections())
        for (const setting::Row<Settings>& row : section.rows)
            EXPECT_TRUE(row.look.label.empty() || shown.contains(row.gadget)) << section.name << " " << row.look.label;
}

// A row that another one gets in the way of would change both, or be read as the other.
TEST(SettingRows, HaveNumbersOfTheirOwn) {
    constexpr Int32 kLights = 10; // a mask is stored as a switch for each
    using Taken = std::map<Int32, std::string>;
    const auto claim = [](Taken& taken, Int32 first, Int32 count, const std::string& name) {
        for (Int32 id = first; first && id < first + count; ++id) {
            const auto [place, isNew] = taken.emplace(id, name);
            EXPECT_TRUE(isNew) << name << ": " << id << " belongs to " << place->second;
        }
    };
    Settings settings;
    Taken ids, gadgets;
    for (const setting::Section& section : setting::sections()) {
        std::set<setting::Text> names;
        for (const setting::Row<Settings>& row : section.rows) {
            const std::string name =
                std::string(section.name) + " " + std::string(row.key) + " " + std::string(row.code);
            const Int32 count = std::holds_alternative<Mask*>(row.field(settings)) ? kLights : 1;
            if (!row.shared) claim(ids, row.id, count, name);
            claim(gadgets, row.gadget, count, name);
            for (const setting::Text text : {row.key, row.code})
                EXPECT_TRUE(text.empty() || names.insert(text).second) << name;
        }
    }
    for (const RenderPassEntry& pass : settings.passes) claim(ids, pass.containerId, 1, pass.name.ToUtf8());
}

TEST(SettingPages, OpenTheGroupOfTheSwitch) {
    const auto page = std::ranges::find(setting::pages(), 13025, &setting::Page::id);
    std::vector<Int32> groups, gadgets;
    std::vector<std::string> titles;
    for (const auto& item : setting::itemsOf(*page, setting::findSection("DL")->rows)) {
        if (item.row) gadgets.push_back(item.row->gadget);
        if (item.kind != Kind::open) continue;
        groups.push_back(item.group);
        titles.emplace_back(item.text);
    }
    EXPECT_EQ(groups, (std::vector<Int32>{13342, 13050, 13051, 13052}));
    EXPECT_EQ(titles[0], "Lights");
    EXPECT_EQ(gadgets.size(), 39u);
    EXPECT_EQ(gadgets[1], 13335);
    EXPECT_EQ(gadgets.back(), 13302);
}

TEST(SettingPages, ListsCountTheirEntries) {
    const auto lookOf = [](const char* label) {
        return setting::findRow(setting::findSection("Ci")->rows, label)->look;
    };
    const struct {
        const char* label;
        Int32 value, entry;
    } kEntries[] = {{"Up-sampling mode", 1, 0},
                    {"Up-sampling mode", 4, 2},
                    {"Response", 201, 21},
                    {"Response", 99, 0},
                    {"Order", 3, 3}};
    for (const auto& [label, value, entry] : kEntries) {
        EXPECT_EQ(toGadget(lookOf(label), value), entry) << label;
        EXPECT_EQ(fromGadget(lookOf(label), entry), value) << label;
    }
    EXPECT_EQ(toGadget(lookOf("Up-sampling mode"), 3), -1);
    EXPECT_EQ(fromGadget(lookOf("Up-sampling mode"), 5), 5);
}

TEST(SettingPages, EditsGoToTheSectionThatKeepsTheSetting) {
    const struct {
        const char *section, *row, *edited;
    } kEdits[] = {{"Pmc", "Max. samples", "Pmc"},
                  {"Pmc", "Compatibility mode", "DL"},
                  {"Ph", "Toon shadow ambient", "Krn"},
                  {"DL", "Compatibility mode", "DL"}};
    for (const auto& [name, row, edited] : kEdits) {
        const setting::Section& section = *setting::findSection(name);
        EXPECT_EQ(getEditedSection(section, *setting::findRow(section.rows, row)), edited) << name << " " << row;
    }
}

} // namespace
