// The camera tag as the user meets it.
#include "catalogues/pluginIds.h"
#include "platform/engine/testing.h"
#include "settings/lutFile.h"
#include "tests/plugins/tagTest.h"

namespace {

struct CameraTag : TagTest {
    void SetUp() override {
        TagTest::SetUp();
        put(objectType::camera, pluginId::LumoraCameraTag);
    }
};

} // namespace

TEST_F(CameraTag, ShowsWhatItsTypeNeeds) {
    const struct {
        std::vector<std::pair<Int32, Int32>> settings;
        std::vector<Int32> shown, hidden;
    } kCases[] = {
        {{}, {1437, 1445, 1457, 1412, 1530, 1423, 1448}, {1701, 1713, 1418, 1492, 1414, 1718, 1721, 1432}},
        {{{1419, 0}, {1530, 4}}, {1418, 1529, 1414, 1415, 1416}, {1455, 1456}},
        {{{1439, 1}, {1530, 1}}, {1440, 1441, 1414, 1455, 1456}, {1529, 1445, 1701, 1713}},
        {{{1439, 2}}, {1701, 1461, 1463, 1467}, {1437, 1457, 1713, 1491}},
        {{{1439, 3}}, {1713, 1710, 1901}, {1437, 1457, 1701}},
        {{{1439, 4}}, {1713, 1701, 1491}, {1463, 1467, 1457}},
        {{{1439, 5}}, {1492, 1559, 1493, 1515, 1498}, {1507, 1530, 1701, 1713}},
        {{{1439, 5}, {1515, 4}}, {1507}, {}},
        {{{1439, 0}, {1423, 1}, {1520, 1}}, {1718, 1424, 1489, 1721, 1521}, {1432, 1538}},
    };
    for (const auto& each : kCases) {
        for (const auto& [id, value] : each.settings) set(id, value);
        for (const Int32 id : each.shown) EXPECT_TRUE(isShown(id)) << id;
        for (const Int32 id : each.hidden) EXPECT_FALSE(isShown(id)) << id;
    }
}

TEST_F(CameraTag, KeepsOpeningAndFStopTogether) {
    edit(1457, 5.0);
    EXPECT_DOUBLE_EQ(get(1412).GetFloat(), 0.5);
    edit(1412, 0.25);
    EXPECT_DOUBLE_EQ(get(1457).GetFloat(), 10);
    edit(1412, 0.0);
    EXPECT_DOUBLE_EQ(get(1457).GetFloat(), 10);
}

TEST_F(CameraTag, FollowsKeysOfFStopAndLutPreset) {
    customLuts->files = {"first.cube", "second.cube"};
    const BaseTime start(0, 25), end(10, 25);
    AnimationTrack& stop = animationTrack(tag, 1457);
    stop.SetKey(start, 5.0), stop.SetKey(end, 10.0);
    AnimationTrack& preset = animationTrack(tag, 1489);
    preset.steps = true;
    preset.SetKey(start, 1), preset.SetKey(end, 2);
    const struct {
        BaseTime time;
        Float opening;
        const char* lut;
    } kCases[] = {{start, 0.5, "first.cube"}, {end, 0.25, "second.cube"}, {start, 0.5, "first.cube"}};
    for (const auto& each : kCases) {
        object->GetDocument()->SetTime(each.time);
        evaluate();
        EXPECT_DOUBLE_EQ(get(1412).GetFloat(), each.opening);
        EXPECT_EQ(get(1490).GetFilename().GetString(), String(each.lut));
    }
}

TEST_F(CameraTag, PutsItsFocusIntoTheCamera) {
    const auto focus = [&] { return getPrmFloat(object, cameraParam::focusDistance, -1); };
    object->SetParameter(cameraParam::focusDistance, 100.0);
    set(1418, 250.0);
    evaluate();
    EXPECT_EQ(focus(), 100);
    set(1419, false);
    evaluate();
    EXPECT_EQ(focus(), 250);
}

TEST_F(CameraTag, NamesTheFileOfALutPreset) {
    customLuts->files = {"first.cube", "second.cube", "third.cube"};
    const auto choose = [&](Int32 preset) {
        edit(1489, preset);
        return get(1490).GetFilename().GetString();
    };
    EXPECT_EQ(choose(2), String("second.cube"));
    EXPECT_EQ(choose(7), String("second.cube"));
    EXPECT_EQ(choose(0), String());
    EXPECT_EQ(choose(3), String("third.cube"));
    set(1423, true);
    EXPECT_FALSE(isShown(1478));

    AutoFree<BaseList2D> copy(tag->GetClone());
    copy->GetDataInstance()->SetFilename(1490, Filename("kept"));
    copy->Message(nodeMessage::parameterCheck, this);
    EXPECT_EQ(copy->GetDataInstance()->GetFilename(1490).GetString(), String("kept"));
}

TEST_F(CameraTag, FindsItsLutBesideAPackedProject) {
    constexpr Int32 kLutFile = 1478;
    tag->GetDataInstance()->SetFilename(kLutFile, Filename("/elsewhere/film.cube"));
    tag->Message(nodeMessage::dropFolders);
    EXPECT_EQ(get(kLutFile).GetFilename().GetString(), String("film.cube"));
}

TEST_F(CameraTag, ShowsTheInputsOfItsScript) {
    set(1439, 3);
    set(1901, "shader lens(float bend = 2, output point pos = 0, output vector dir = 0, output float tMax = 1) "
              "{ pos = P; dir = vector(u * bend, v, 1); tMax = 1e9; }");
    tag->GetDataInstance()->SetBool(1900, true);
    EXPECT_TRUE(isShown(3300));
    EXPECT_DOUBLE_EQ(get(3300).GetFloat(), 2);

    Lumora::Testing::setDevices({}); // inputs that are known need none
    EXPECT_TRUE(isShown(3300));
    press(1711); // compile: they may be others
    EXPECT_FALSE(isShown(3300));
}
