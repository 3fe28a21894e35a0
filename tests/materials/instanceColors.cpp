// Clones with colours of their own.
#include "catalogues/nodes/ids.h"
#include "core/nodes/shaderLink.h"
#include "tests/scene/renderedScene.h"

namespace {

class InstanceColors : public RenderedScene {
protected:
    // Three squares side by side in front of the camera.
    void SetUp() override {
        RenderedScene::SetUp();
        cloner = add(BaseObject::Alloc(objectType::cloner), nullptr, "cloner");
        cloner->SetRelPos({-100, 0, 400});
        cloner->SetParameter(clonerParam::count, 3);
        cloner->SetParameter(clonerParam::step, Vector(100, 0, 0));
        BaseObject* square = add(BaseObject::Alloc(objectType::plane), cloner, "square");
        square->SetParameter(primitiveParam::planeWidth, 80.0);
        square->SetParameter(primitiveParam::planeHeight, 80.0);
        square->SetParameter(primitiveParam::axis, 5);
        BaseMaterial* material = BaseMaterial::Alloc(materialType::LumoraMaterial);
        document->InsertMaterial(material);
        static_cast<TextureTag*>(square->MakeTag(tagType::texture))->SetMaterial(material);
        shader = addShaderToLink(material, nodes::universalMaterial::albedoLink, shaderType::InstanceColor);
        shader->SetParameter(1115, 1); // from an object
    }
    void takeFrom(BaseList2D* source) { shader->SetParameter(1116, GeData(BaseLink(source))); }

    BaseObject* addEffector() {
        BaseObject* effector = add(BaseObject::Alloc(objectType::Obaseeffector), nullptr, "effector");
        effector->SetParameter(effectorParam::effectorColors, 1);
        InExcludeData effectors;
        effectors.InsertObject(effector);
        cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
        return effector;
    }

    // By their strongest part; w where all are alike.
    std::string colors(Bool merged = true) {
        SentScene::send(merged);
        const EnginePicture picture = render();
        std::string found;
        for (const std::uint32_t x : {8U, 16U, 24U}) {
            const Lumora::Float3& c = picture.at(x, 16);
            const Float32 most = std::max({c.x, c.y, c.z}), least = std::min({c.x, c.y, c.z});
            found += most < 0.01F ? '-' : least > 0.7F * most ? 'w' : c.x == most ? 'r' : c.y == most ? 'g' : 'b';
        }
        return found;
    }
    BaseObject* cloner = nullptr;
    BaseShader* shader = nullptr;
};

} // namespace

// Instances that no cloner numbers count from 1.
TEST_F(InstanceColors, StandInTheOrderOfTheirSource) {
    BaseObject* square = cloner->GetDown();
    square->Remove();
    add(square, nullptr, "square")->SetRelPos({0, 900, 400});
    for (const Int32 i : {2, 1, 0}) addInstance(square, {i * 100.0 - 100, 0, 400});
    EXPECT_EQ(colors(), "www"); // no source yet: as they are
    PolygonObject* palette = PolygonObject::Alloc(4, 0);
    add(palette, nullptr, "palette");
    VertexColorTag* tag = VertexColorTag::Alloc(4);
    palette->InsertTag(tag);
    takeFrom(tag);
    tag->Set(1, {1, 0, 0}), tag->Set(2, {0, 1, 0}), tag->Set(3, {0, 0, 1});
    EXPECT_EQ(colors(), "rgb");
    tag->Set(1, {0, 0, 1});
    EXPECT_EQ(colors(), "bgb");
}

TEST_F(InstanceColors, OfClonersFollowTheirEffectors) {
    BaseObject* effector = addEffector();
    takeFrom(cloner);
    for (const auto& [color, shown] : {std::pair(Vector(1, 0, 0), "rrr"), {Vector(0, 0, 1), "bbb"}}) {
        effector->SetParameter(effectorParam::color, color);
        EXPECT_EQ(colors(), shown);
    }
}
