// What the node editor and the "Tex" buttons offer, and the rows of the editor's boxes.
#include "catalogues/nodeCatalog.h"
#include "c4d.h"
#include "catalogues/nodes/boxRows.h"

#include <gtest/gtest.h>

namespace {

std::string folderOf(const std::string& path) {
    return path.substr(0, path.rfind('/'));
}

TEST(NodeCatalog, ListsEveryNodeUnderItsHeader) {
    const std::vector<String> root{"/"};
    const std::vector<NodeCatalogEntry> catalog = makeNodeCatalog({}, root);
    ASSERT_EQ(catalog.size(), 172u);
    const struct {
        std::size_t place;
        const char* name;
        Int32 plugin, subType, parent;
        UInt32 category;
        Int32 text, icon;
    } kEntries[] = {
        {0, "Materials", 0, 0, 0, 0x20, 0, 0},
        {4, "Composite material", 1040075, 0, 0, 0x20, 10263, 1055061},
        {20, "Comment", 1058775, 0, 0, 0x2, 0, 1055066},
        {21, "Transform/Projection", 0, 0, 0, 0x18, 0, 0},
        {42, "Color space conversion", 1060156, 0, 0, 0x100000, 0, 1055066},
        {57, "Uvw transform", 1039678, 0, 0, 0x4, 0, 1055075},
        {72, "Round edges", 1053013, 0, 0, 0x2000, 0, 0},
        {75, "Custom texture", 1057005, 0, 0, 0x2, 10323, 1055066},
        {76, "Capture AOV", 1057005, 5, 75, 0x2, 10341, 1055066},
        {94, "UV coordinate", 1057005, 18, 75, 0x2, 10342, 1055066},
        {100, "Glowing circles", 1057007, 4, 95, 0x1, 0, 1055066},
        {134, "Rotate", 1059719, 14, 119, 0x800000, 10341, 1059760},
        {139, "Spherical field", 1059470, 3, 135, 0x2, 0, 1055066},
        {150, "OSL texture", 1039813, 0, 0, 0x10000, 10274, 1055062},
        {151, "OSL[/]", 1039813, 0, 0, 0x10000, 10274, 1055062},
        {152, "C4D shaders", 0, 0, 0, 0x200, 0, 0},
        {162, "AOV output group", 1056125, 2, 0, 0x80000, 0, 1057008},
        {170, "Light mixer", 1056125, 11, 0, 0x80000, 0, 1057008},
        {171, "Render AOV", 1057006, 0, 0, 0x400000, 0, 1057008},
    };
    for (const auto& [place, name, plugin, subType, parent, category, text, icon] : kEntries) {
        const NodeCatalogEntry& entry = catalog[place];
        EXPECT_EQ(entry.name, name) << place;
        EXPECT_EQ(entry.pluginId, plugin) << name;
        EXPECT_EQ(entry.subType, subType) << name;
        EXPECT_EQ(entry.parentIndex, parent) << name;
        EXPECT_EQ(entry.category, category) << name;
        EXPECT_EQ(entry.textId, text) << name;
        EXPECT_EQ(entry.iconId, icon) << name;
    }
    for (const std::size_t group : {75, 95, 119, 135, 151}) EXPECT_TRUE(catalog[group].hasVariants) << group;
}

TEST(NodeCatalog, GroupsScriptsByTheirFolder) {
    const std::vector<String> scripts{"pattern/gradient.osl", "top.osl", "noise/gradient.osl"};
    const std::vector<String> folders{"/", "pattern", "noise"};
    const std::vector<NodeCatalogEntry> catalog = makeNodeCatalog(scripts, folders);
    ASSERT_EQ(catalog.size(), 176u);
    EXPECT_EQ(catalog[152].name, "OSL[pattern]");
    for (const auto& [place, script] : {std::pair(153, scripts[0]), std::pair(155, scripts[2])}) {
        EXPECT_EQ(catalog[std::size_t(place)].name, "gradient.osl");
        EXPECT_EQ(catalog[std::size_t(place)].parentIndex, place - 1);
        EXPECT_EQ(catalog[std::size_t(place)].scriptPath, script);
        EXPECT_EQ(catalog[std::size_t(place) - 1].name, String("OSL[" + folderOf(script.ToUtf8()) + "]"));
    }
}

// ---- Boxes

TEST(BoxRows, HaveWhatTheNodeLetsTheUserConnectAndSet) {
    using nodes::BoxRow;
    using Control = BoxRow::Control;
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
        ASSERT_EQ(rows.size(), each.count);
        const BoxRow& row = rows[each.place];
        EXPECT_EQ(row.label, each.label);
        EXPECT_EQ(row.kind, each.kind);
        EXPECT_EQ(row.link, each.link);
        EXPECT_EQ(row.value, each.value);
        EXPECT_EQ(row.control, each.control);
        if (each.pin) {
            EXPECT_EQ(Int32(row.pin), each.pin);
        }
        EXPECT_EQ(row.accepts, each.accepts);
        EXPECT_EQ(row.section < 0 ? String() : rows[std::size_t(row.section)].label, each.section);
    }
    EXPECT_EQ(nodes::findForBox(5832), nullptr); // the host's colour shader has a plain box
}

} // namespace
