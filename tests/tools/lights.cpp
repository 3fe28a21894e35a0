// The light manager: what it lists, edits in place, light passes, and the selection that it shares with the host.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "res/description/LumoraObjectTag.h"
#include "tests/support/document.h"
#include "tools/lightList.h"

#include <chrono>

namespace {

class LightManagerTest : public DocumentTest {
protected:
    enum : Int32 { window = 11984, tree = 13065, includeList = 13067, excludeList, selectedText = 13074 };
    enum : Int32 { rowHeight = 24, header = 24 };

    BaseObject* add(Int32 type, const char* name) const {
        BaseObject* object = BaseObject::Alloc(type);
        object->SetName(name);
        document->InsertObject(object);
        return object;
    }
    BaseTag* addLight(const char* name) const {
        BaseObject* light = add(objectType::light, name);
        light->SetParameter(lightParam::type, Int32(lightType::area));
        return light->MakeTag(pluginId::LumoraLightTag);
    }
    void open() {
        SpecialEventAdd(18040);
        turn();
        manager = bench::findWindow(window);
        ASSERT_TRUE(manager);
        bench::resizeWindow(*manager, 1200, 700);
        area = bench::findArea(*manager, tree);
        ASSERT_TRUE(area);
    }
    static void turn() {
        bench::settle();
        bench::runFor(2000);
    }
    // The middle of a row, counted with the ten passes.
    static Int32 yOf(Int32 row) { return header + row * rowHeight + rowHeight / 2; }

    GeDialog* manager = nullptr;
    GeUserArea* area = nullptr;
};

} // namespace

TEST_F(LightManagerTest, LightsMoveToOtherPassesInOneStep) {
    BaseTag* lamp = addLight("lamp");
    open();
    constexpr Int32 kLamp = 3, kPass3 = 5; // below e, s and 1
    ASSERT_TRUE(bench::drag(*area, {{60, yOf(kLamp)}, {60, yOf(kLamp + 1)}, {60, yOf(kPass3)}}));
    turn();
    EXPECT_EQ(getPrmInt(lamp, 1165, 0), 3);
    ASSERT_TRUE(bench::drag(*area, {{60, yOf(5)}, {60, yOf(1)}, {60, yOf(0)}})); // skies only
    turn();
    EXPECT_EQ(getPrmInt(lamp, 1165, 0), 3);
    document->DoUndo();
    EXPECT_EQ(getPrmInt(lamp, 1165, 0), 1);
}

TEST_F(LightManagerTest, SelectedLightsMoveTogether) {
    BaseTag *lamp = addLight("lamp"), *other = addLight("other");
    open();
    constexpr Int32 kFirst = 3, kSecond = 4, kPass3 = 6;
    ASSERT_TRUE(bench::click(*area, {60, yOf(kFirst)}));
    ASSERT_TRUE(bench::click(*area, {60, yOf(kSecond)}, {.qualifier = qualifier::qualifierShift}));
    ASSERT_TRUE(bench::drag(*area, {{60, yOf(kFirst)}, {60, yOf(kPass3)}}));
    turn();
    EXPECT_EQ(getPrmInt(lamp, 1165, 0), 3);
    EXPECT_EQ(getPrmInt(other, 1165, 0), 3);
}

TEST_F(LightManagerTest, ValuesAreDraggedAndTypedInPlace) {
    constexpr Int32 kPower = 1151, kPowerColumn = 200;
    BaseTag *lamp = addLight("lamp"), *other = addLight("other");
    lamp->SetParameter(kPower, 10.0);
    open();
    const Int32 x = kPowerColumn, y = yOf(4); // new objects stand before older ones
    ASSERT_TRUE(bench::drag(*area, {{x, y}, {x + 10, y}, {x + 30, y}}));
    EXPECT_GT(getPrmFloat(lamp, kPower, 0), 10);
    document->DoUndo();
    EXPECT_EQ(getPrmFloat(lamp, kPower, 0), 10);
    turn();

    const Float before = getPrmFloat(other, kPower, 0);
    ASSERT_TRUE(bench::click(*area, {x, yOf(3)}));
    for (const Int32 key : {'2', '5'}) ASSERT_TRUE(bench::pressKey(*manager, key));
    EXPECT_EQ(getPrmFloat(other, kPower, 0), 25);
    document->DoUndo();
    turn();
    bench::pressKey(*manager, '7'); // the field has closed
    EXPECT_EQ(getPrmFloat(other, kPower, 0), before);
}

TEST_F(LightManagerTest, ObjectsAreTakenOutOfAPass) {
    BaseTag* first = add(objectType::cube, "first")->MakeTag(pluginId::LumoraObjectTag);
    BaseTag* second = add(objectType::cube, "second")->MakeTag(pluginId::LumoraObjectTag);
    addLight("lamp")->SetParameter(1165, 3);
    open();
    constexpr Int32 kPass1 = 2, kPass3 = 4, kLamp = 5;
    ASSERT_TRUE(bench::click(*area, {60, yOf(kPass3)}));
    turn();
    ASSERT_TRUE(bench::setNodes(*manager, includeList, {second->GetObject()}));
    turn();
    using namespace objectTagParam;
    EXPECT_EQ(getPrmInt(first, lightPassMode, 0), Int32(lightPassesChosen));
    EXPECT_FALSE(getPrmBool(first, firstLightPass + 4, true));
    EXPECT_TRUE(getPrmBool(first, firstLightPass + 5, false));
    EXPECT_EQ(getPrmInt(second, lightPassMode, 0), Int32(lightPassesAll));
    ASSERT_TRUE(bench::click(*area, {60, yOf(kPass1)}));
    turn();
    ASSERT_TRUE(bench::click(*area, {60, yOf(kLamp)})); // marks its pass
    turn();
    ASSERT_TRUE(bench::setNodes(*manager, excludeList, {second->GetObject()}));
    turn();
    EXPECT_FALSE(getPrmBool(second, firstLightPass + 4, true));
    document->DoUndo();
    document->DoUndo();
    EXPECT_EQ(getPrmInt(first, lightPassMode, 0), Int32(lightPassesAll));
}

TEST_F(LightManagerTest, SelectedRowsAreTheHostsSelection) {
    BaseTag* lamp = addLight("lamp");
    BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(material);
    open();
    ASSERT_TRUE(bench::click(*area, {60, yOf(3)}));
    turn();
    EXPECT_EQ(bench::look(*manager, selectedText).text, "1 objects selected.");
    EXPECT_EQ(document->GetActiveTag(), lamp);
    CloseDocument(document);
    turn();
    EXPECT_TRUE(bench::closeWindow(*manager));
    bench::settle();
    EXPECT_FALSE(bench::findWindow(window));
}

TEST_F(LightManagerTest, OnlyOmniAndSpotLightsHaveTheirPowerInTheObject) {
    const struct {
        Int32 type;
        Bool tagged;
        Int32 parameter; // 0: the column is empty
    } cases[] = {{0, false, 90001}, {1, false, 90001}, {2, false, 0}, {8, false, 0}, {8, true, 1151}};
    for (const auto& [type, tagged, parameter] : cases) {
        BaseObject* light = add(objectType::light, "light");
        light->SetParameter(lightParam::type, type);
        if (tagged) light->MakeTag(pluginId::LumoraLightTag);
        LightItem item;
        item.node = light;
        EXPECT_EQ(LightList::findParameter(item, *LightList::findColumn(LightList::powerColumn)).id, parameter) << type;
    }
}

TEST_F(LightManagerTest, ThousandsOfLightsCostNoTime) {
    for (Int32 i = 0; i < 5000; ++i) addLight("lamp");
    const auto seconds = [](const auto& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    EXPECT_LT(seconds([&] { open(); }), 2); // with a wide margin for busy machines
}
