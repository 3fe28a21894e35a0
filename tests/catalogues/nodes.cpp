// The lists that menus, catalogue and translation share.
#include "catalogues/choices.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"

#include "c4d.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// A table that is found must carry the number it was asked for, and an unknown number must give
// null instead of some default table.
TEST(NodeTables, AreFoundByTheHostsNumber) {
    for (const Int32 host : {pluginId::MarbleTexture, pluginId::FieldTexture, pluginId::CustomPattern}) {
        const nodes::Node* table = nodes::findByHost(host);
        ASSERT_TRUE(table) << host;
        EXPECT_EQ(table->host, host);
    }
    EXPECT_EQ(nodes::findByHost(12345), nullptr);
}

// Several rows may read one parameter; a new node has one value for it.
TEST(NodeTables, HoldEachDefaultOnce) {
    // The map starts empty for each node, so two nodes may give the same parameter number
    // different defaults.
    for (const nodes::Node* table : nodes::all()) {
        std::map<Int32, table::Val> values;
        for (const nodes::Row& row : table->rows)
            if (row.init) {
                // emplace keeps an existing entry and returns it. The first row with a parameter
                // is compared with itself, each later one with the first: after 0.5, a 0.7 for the
                // same number fails.
                EXPECT_EQ(values.emplace(row.value, row.init).first->second, row.init)
                    << table->className << ": " << row.value;
            }
    }
}

// What stands at which place of a menu, and what a new node of that kind is called.
TEST(Choices, KeepMenuAndMeaningApart) {
    // The place is the index in the menu and the id is what the entry stands for. They can differ:
    // place 5 of the binary operations has id 11.
    const struct {
        choices::Choices list;
        Int32 place, id;
        const char* text;
    } kEntries[] = {
        {choices::kCustomTextureMenu, 0, 5, "Capture to custom AOV"},
        {choices::kCustomTextureMenu, 13, 16, "Screen coordinate"},
        {choices::kPatternMenu, 4, 4, "Glowing circles"},
        {choices::kBinaryOperations, 5, 11, "Exponential [a^b]"},
        {choices::kUnaryOperations, 24, 4, "Round up"},
        {choices::kComparisons, 4, 4, "Less or equal  [A <= B]"},
        {choices::kCustomAovs, 0, 32, "None"},
        {choices::kCustomAovs, 20, 19, "Custom AOV 20"},
        {choices::kValueNodeMenu, 9, 9, "Int Value"},
        {choices::kTextureCompressions, 4, 4, "RGB -> 4bit(BC1)(No alpha)"},
    };
    for (const auto& [list, place, id, text] : kEntries) {
        EXPECT_EQ(list[place].id, id) << text;
        EXPECT_EQ(list[place].text, text);
    }
    // This list is indexed by id, not by place: the capture entry stands at place 0 of the menu,
    // but its id 5 finds the name here.
    EXPECT_EQ(choices::kCustomTextures[16].name, "Sample position");
    EXPECT_EQ(choices::kCustomTextures[5].name, "Capture AOV");
    EXPECT_EQ(choices::kValueNodes[9], "Int value");

    // The container keeps the order of the menu and uses the ids as keys, so index 23 gives id 11,
    // and 11 gives the text.
    const BaseContainer menu = choices::toContainer(choices::kUnaryOperations);
    EXPECT_EQ(menu.GetCount(), 30);
    EXPECT_EQ(menu.GetIndexId(23), 11);
    EXPECT_EQ(menu.GetString(11), "Round down");
}

} // namespace
