// What the module's objects share in the view: handles, outline, and the parameters that go with it.
#include "plugins/objects/sceneObject.h"
#include "tests/support/host.h"

namespace {

constexpr Int32 kSize = 10000;

class Box : public SceneObject {
public:
    Box() : SceneObject({{7, kHelp, kLarge}}, kSize) {}

private:
    Bool press(BaseObject&, Int32 button) override { return button != 0; }
};

struct SceneObjects : ModuleTest {
    Box box;
    AutoFree<BaseObject> object{BaseObject::Alloc(objectType::null)};
    BaseContainer& values = *object->GetDataInstance();
};

} // namespace

TEST_F(SceneObjects, HandlesStandOnTheBoxAndChangeIt) {
    values.SetVector(kSize, {20, 40, 60});
    struct Case {
        Int32 turn, index;
        Vector position;
    };
    for (const Case& each : {Case{0, 0, {10, 0, 0}},
                             {0, 1, {0, 20, 0}},
                             {0, 2, {0, 0, 30}},
                             {1, 0, {0, 0, 10}},
                             {1, 2, {-30, 0, 0}},
                             {2, 1, {0, 0, 20}},
                             {2, 2, {0, -30, 0}}}) {
        SCOPED_TRACE(std::to_string(each.turn) + " " + std::to_string(each.index));
        values.SetInt32(primitiveParam::axis, each.turn);
        HandleInfo info;
        box.GetHandle(object.get(), each.index, info);
        EXPECT_EQ(info.position, each.position);
        // It stays below the pointer.
        box.SetHandle(object.get(), each.index, info.position * 1.5, info);
        HandleInfo moved;
        box.GetHandle(object.get(), each.index, moved);
        EXPECT_EQ(moved.position, info.position * 1.5);
        box.SetHandle(object.get(), each.index, info.position * -1, info);
        box.GetHandle(object.get(), each.index, moved);
        EXPECT_EQ(moved.position, Vector());
        values.SetVector(kSize, {20, 40, 60});
    }
}

TEST_F(SceneObjects, TheOutlineHasTheTwelveEdgesOfTheBox) {
    values.SetVector(kSize, {20, 40, 60});
    values.SetInt32(splineParam::points, 5);
    const AutoFree<SplineObject> outline(box.GetContour(object.get(), nullptr, 1, nullptr));
    ASSERT_TRUE(outline);
    EXPECT_EQ(outline->GetDataInstance()->GetInt32(splineParam::points), 5);
    Float length = 0;
    const Vector* point = outline->GetPoints();
    for (Int32 i = 0; i < outline->GetSegmentCount(); ++i) {
        const Segment& segment = outline->GetSegments()[i];
        for (Int32 k = 0; k + 1 < segment.count; ++k) length += (point[k + 1] - point[k]).GetLength();
        if (segment.closed) length += (point[segment.count - 1] - point[0]).GetLength();
        point += segment.count;
    }
    EXPECT_EQ(length, 4 * (20 + 40 + 60));
}

TEST_F(SceneObjects, InterpolationSaysWhichOfItsValuesCount) {
    const Int32 ids[] = {splineParam::points, splineParam::angle, splineParam::maxLength, kSize};
    const std::string kEnabled[] = {"0001", "1001", "1001", "0101", "0111"};
    for (Int32 chosen = 0; chosen < 5; ++chosen) {
        values.SetInt32(splineParam::interpolation, chosen);
        std::string enabled;
        for (const Int32 id : ids) enabled += box.GetDEnabling(object.get(), id, {}, 0, nullptr) ? '1' : '0';
        EXPECT_EQ(enabled, kEnabled[chosen]) << chosen;
    }
}
