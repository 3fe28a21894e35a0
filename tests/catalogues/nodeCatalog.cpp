// What the node editor and the "Tex" buttons offer, and the rows of the editor's boxes.
#include "catalogues/nodeCatalog.h"
#include "c4d.h"
#include "catalogues/nodes/boxRows.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// "pattern/gradient.osl" gives "pattern". A path without a slash comes back whole, because rfind
// then returns npos, so this is meant for scripts inside a folder.
std::string folderOf(const std::string& path) {
    return path.substr(0, path.rfind('/'));
}

// A header may have the name of a node below it.
std::size_t placeOf(const std::vector<NodeCatalogEntry>& catalog, const String& name, Int32 plugin) {
    // Name and plugin must both match, and the first such entry wins. Without a match the result
    // is the size of the catalogue, so callers have to check it before they use it as an index.
    const auto is = [&](const NodeCatalogEntry& entry) { return entry.name == name && entry.pluginId == plugin; };
    return std::size_t(std::ranges::find_if(catalog, is) - catalog.begin());
}

TEST(NodeCatalog, ListsEveryNodeUnderItsHeader) {
    // The root folder is passed without a script in it; the row "OSL[/]" below expects its header
    // all the same.
    const std::vector<String> root{"/"};
    const std::vector<NodeCatalogEntry> catalog = makeNodeCatalog({}, root);
    const struct {
        const char *name, *parent; // none: it stands by itself
        Int32 plugin, subType;
        UInt32 category;
        Int32 icon;
    } kEntries[] = {
        // In the order of the list.
        {"Materials", "", 0, 0, 0x20, 0},
        {"Composite material", "", 1040075, 0, 0x20, 1055061},
        {"Comment", "", 1058775, 0, 0x2, 1055066},
        {"Transform/Projection", "", 0, 0, 0x18, 0},
        {"Color space conversion", "", 1060156, 0, 0x100000, 1055066},
        {"Uvw transform", "", 1039678, 0, 0x4, 1055075},
        {"Round edges", "", 1053013, 0, 0x2000, 0},
        {"Custom texture", "", 1057005, 0, 0x2, 1055066},
        {"Capture AOV", "Custom texture", 1057005, 5, 0x2, 1055066},
        {"UV coordinate", "Custom texture", 1057005, 18, 0x2, 1055066},
        {"Glowing circles", "Custom pattern", 1057007, 4, 0x1, 1055066},
        {"Rotate", "Custom value", 1059719, 14, 0x800000, 1059760},
        {"Spherical field", "Field texture", 1059470, 3, 0x2, 1055066},
        {"OSL texture", "", 1039813, 0, 0x10000, 1055062},
        {"OSL[/]", "", 1039813, 0, 0x10000, 1055062},
        {"C4D shaders", "", 0, 0, 0x200, 0},
        {"AOV output group", "", 1056125, 2, 0x80000, 1057008},
        {"Light mixer", "", 1056125, 11, 0x80000, 1057008},
        {"Render AOV", "", 1057006, 0, 0x400000, 1057008},
    };
    // Holds the place of the row before, so that the table checks the order too. Entries that are
    // not in the table may stand between two rows, but a row moved ahead of its predecessor fails.
    std::size_t last = 0;
    for (const auto& [name, parent, plugin, subType, category, icon] : kEntries) {
        SCOPED_TRACE(name);
        const std::size_t place = placeOf(catalog, name, plugin);
        // Stops here when the entry is missing, since the place would then lie one past the end.
        ASSERT_LT(place, catalog.size());
        EXPECT_GE(place, last);
        last = place;
        const NodeCatalogEntry& entry = catalog[place];
        // A parentIndex of 0 means that the entry has no parent. The lookup then reads entry 0,
        // which does no harm because both checks below test for 0 first.
        const NodeCatalogEntry& header = catalog[std::size_t(entry.parentIndex)];
        // "Capture AOV" must point at an entry called "Custom texture", while "Custom texture"
        // itself, with the same plugin number, must have no parent.
        EXPECT_EQ(entry.parentIndex == 0 ? String() : header.name, parent);
        EXPECT_TRUE(entry.parentIndex == 0 || header.hasVariants);
        EXPECT_EQ(entry.pluginId, plugin);
        EXPECT_EQ(entry.subType, subType);
        EXPECT_EQ(entry.category, category);
        EXPECT_EQ(entry.iconId, icon);
    }
}

// What has a category is offered, but for what only the node editor makes.
TEST(NodeCatalog, LeavesNoNodeOut) {
    // Without scripts and folders the catalogue has to get its entries from the node tables alone.
    const std::vector<NodeCatalogEntry> catalog = makeNodeCatalog({}, {});
    for (const nodes::Node* table : nodes::all())
        if (table->category && table->category != NODECAT_NODEGRAPH) {
            // Looks for the host number only, so one entry is enough for a node that is listed in
            // several variants.
            EXPECT_TRUE(std::ranges::count(catalog, table->host, &NodeCatalogEntry::pluginId)) << table->className;
        }
}

TEST(NodeCatalog, GroupsScriptsByTheirFolder) {
    // Two scripts share a file name, so only their folder and full path tell them apart. "top.osl"
    // lies in the root and is there as a neighbour; the loop leaves it out.
    const std::vector<String> scripts{"pattern/gradient.osl", "top.osl", "noise/gradient.osl"};
    const std::vector<String> folders{"/", "pattern", "noise"};
    const std::vector<NodeCatalogEntry> catalog = makeNodeCatalog(scripts, folders);
    for (const String& script : {scripts[0], scripts[2]}) {
        const std::size_t folder = placeOf(catalog, String("OSL[" + folderOf(script.ToUtf8()) + "]"), 1039813);
        // Covers two failures at once: a missing header, where the folder equals the size, and a
        // header that is the last entry and has no script after it.
        ASSERT_LT(folder + 1, catalog.size());
        // The script has to follow its header directly. That works as a check because each of the
        // two folders holds a single script.
        const NodeCatalogEntry& entry = catalog[folder + 1];
        EXPECT_EQ(entry.name, "gradient.osl");
        EXPECT_EQ(entry.parentIndex, Int32(folder));
        EXPECT_EQ(entry.scriptPath, script);
    }
}

// ---- Boxes

TEST(BoxRows, HaveWhatTheNodeLetsTheUserConnectAndSet) {
    using nodes::BoxRow;
    using Control = BoxRow::Control;
    // The count is that of all rows in the box, and the place is the index of the one row that is
    // compared. A link of -1 means that nothing can be connected, a value of -1 that nothing can
    // be set beside it. An empty section means that the row stands under no header.
    const struct {
        Int32 host;
        std::size_t count, place;
        const char* label;
        BoxRow::Kind kind;
        Int32 link, value;
        Control control;
        Int32 pin;
        UInt32 accepts;
        const char* section;
    } kRows[] = {
        {1029501, 35, 0, "Diffuse", BoxRow::Kind::input, 2517, 2515, Control::color, 409, 0x110207, ""},
        {1029501, 35, 8, "Sheen layer", BoxRow::Kind::section, -1, -1, Control::none, 0, 0, ""},
        {1029501, 35, 16, "Coating IOR", BoxRow::Kind::control, -1, 2617, Control::slider, 0, 0, "Coating layer"},
        {1029523, 7, 3, "Variance", BoxRow::Kind::input, 1125, 1134, Control::slider, 251, 0x110207, ""},
        {1029523, 7, 6, "Projection", BoxRow::Kind::input, 1135, -1, Control::none, 0, 0x10, ""},
        {1029622, 4, 1, "Material1", BoxRow::Kind::input, 1271, -1, Control::none, 0, 0x20, ""},
        {1031605, 1, 0, "Link", BoxRow::Kind::input, 1400, -1, Control::none, 0, 0xFFFFFFFF, ""},
        {1052932, 23, 22, "Layer8", BoxRow::Kind::input, 2057, -1, Control::none, 0, 0x1000, ""},
        {1053031, 8, 2, "Displacement2", BoxRow::Kind::input, 2201, -1, Control::none, 0, 0x100, ""},
        {1053031, 8, 3, "Blend weight2", BoxRow::Kind::input, 2101, 2301, Control::slider, 0, 0xFFFFFFFF, ""},
        {1029526, 4, 3, "Toon texture", BoxRow::Kind::input, 1173, -1, Control::none, 0, 0x110207, ""},
        {1029754, 7, 6, "Medium", BoxRow::Kind::input, 1240, -1, Control::none, 0, 0x80, ""},
        {5703, 9, 3, "Transparency", BoxRow::Kind::input, 8003, -1, Control::none, 0, 0x110207, ""},
        {1011116, 2, 0, "Transform", BoxRow::Kind::input, 2211, -1, Control::none, 0, 0x8, ""},
        {1035961, 4, 1, "Position", BoxRow::Kind::input, 10045, -1, Control::none, 0, 0x110207, ""},
    };
    for (const auto& each : kRows) {
        SCOPED_TRACE(each.label);
        const nodes::Node* table = nodes::findForBox(each.host);
        ASSERT_TRUE(table);
        const std::vector<BoxRow> rows = nodes::boxRows(*table);
        // Has to stop the test on a difference, because the place is used as an index right after.
        // It also means that a row added to one of these nodes needs a new count here, even if the
        // compared row stays the same.
        ASSERT_EQ(rows.size(), each.count);
        const BoxRow& row = rows[each.place];
        EXPECT_EQ(row.label, each.label);
        EXPECT_EQ(row.kind, each.kind);
        EXPECT_EQ(row.link, each.link);
        EXPECT_EQ(row.value, each.value);
        EXPECT_EQ(row.control, each.control);
        // A pin of 0 in the table means that the pin is not compared.
        if (each.pin) {
            EXPECT_EQ(Int32(row.pin), each.pin);
        }
        EXPECT_EQ(row.accepts, each.accepts);
        // The section is an index into the same list of rows, negative for none. For "Coating IOR"
        // at place 16 it must lead to the row labelled "Coating layer".
        EXPECT_EQ(row.section < 0 ? String() : rows[std::size_t(row.section)].label, each.section);
    }
    EXPECT_EQ(nodes::findForBox(5832), nullptr); // the host's colour shader has a plain box
}

// Also where there is nothing to connect: their picture is all that such boxes have to show.
TEST(BoxRows, StandBelowAPictureOfWhatIsWorthLookingAt) {
    // The names serve the failure message only; the lookup goes by host number. The last two boxes
    // are the counterexamples, without which a flag set on each node would pass.
    const struct {
        const char* node;
        Int32 host;
        Bool hasPicture;
    } kBoxes[] = {
        {"Marble", 1029523, true},        {"W coordinate", 1038090, true},       {"Attribute", 1056908, true},
        {"Clipping", 1056989, true},      {"Shadow catcher", 1057003, true},     {"Portal", 1029623, true},
        {"Spotlight", 1056196, true},     {"Instance highlight", 1060155, true}, {"Object layer color", 1060175, true},
        {"Rgb spectrum", 1029504, false}, {"Transform", 1030961, false},
    };
    // The mask keeps other flags of the box out of the comparison.
    for (const auto& [node, host, hasPicture] : kBoxes)
        EXPECT_EQ(Bool(nodes::findForBox(host)->boxFlags & nodes::preview), hasPicture) << node;
}

} // namespace
