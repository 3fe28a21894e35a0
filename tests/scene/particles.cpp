// Particles show copies of the objects that their tag lists, or small spheres.
#include "res/description/LumoraObjectTag.h"
#include "tests/scene/sentScene.h"

namespace {

class Particles : public SentScene {
protected:
    void SetUp() override {
        SentScene::SetUp();
        emitter = add(BaseObject::Alloc(objectType::emitter), nullptr, "emitter");
        particles = ParticleTag::Alloc(3);
        particles->GetDataW()[0].position = {10, 0, 0};
        particles->GetDataW()[1] = {particleFlag::particleVisible, Vector(20, 0, 0)}; // dead
        particles->GetDataW()[2].position = {0, 30, 0};
        emitter->InsertTag(particles);
        tag = addObjectTag(emitter, objectTagParam::particleMode, 1);
    }
    // The highest and lowest place that the engine shows, in hundredths.
    static std::array<Int32, 2> range(std::size_t axis) {
        const Points points = shownPoints();
        const auto [low, high] = std::ranges::minmax_element(points, {}, [&](const auto& p) { return p[axis]; });
        return {(*low)[axis], (*high)[axis]};
    }
    BaseObject* emitter = nullptr;
    ParticleTag* particles = nullptr;
    BaseTag* tag = nullptr;
};

} // namespace

TEST_F(Particles, LivingOnesShowTheListedObjects) {
    PolygonObject* quad = addQuad();
    quad->SetRelPos({0, 0, 500}); // where it stands does not count
    InExcludeData list;
    list.InsertObject(quad, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    send();
    const auto copies = [&] {
        Points points = pointsOf({quad});
        for (Int32 i = 0; i < particles->GetDataCount(); ++i) {
            if (particles->GetData()[i].flags != 3) continue;
            const Points each = pointsOf({quad}, MatrixMove(particles->GetData()[i].position) * quad->GetMg().GetInverse());
            points.insert(points.end(), each.begin(), each.end());
        }
        std::ranges::sort(points);
        return points;
    };
    EXPECT_EQ(copies().size(), 12U);
    EXPECT_EQ(shownPoints(), copies());

    particles->GetDataW()[1].flags = 3;
    update();
    EXPECT_EQ(shownPoints(), copies());
    EXPECT_EQ(update(), 0);
}

TEST_F(Particles, WithoutAnObjectTheyAreSpheres) {
    send();
    EXPECT_EQ(range(0), (std::array{-200, 1200}));
    EXPECT_EQ(range(1), (std::array{-200, 3200}));
    PolygonObject* quad = addQuad();
    InExcludeData list;
    list.InsertObject(quad, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    update();
    EXPECT_EQ(shownPoints().size(), 12U);
    tag->SetParameter(objectTagParam::particleObjects, GeData(InExcludeData()));
    update();
    EXPECT_EQ(range(1), (std::array{-200, 3200}));
}
