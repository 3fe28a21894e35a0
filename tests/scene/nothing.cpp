// Values of 0 all the way from the document to the picture.
#include "catalogues/pluginIds.h"
#include "tests/scene/renderedScene.h"

class Nothing : public RenderedScene {
protected:
    void SetUp() override {
        RenderedScene::SetUp();
        BaseObject* floor = add(BaseObject::Alloc(objectType::plane), nullptr, "floor");
        material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        document->InsertMaterial(material);
        static_cast<TextureTag*>(floor->MakeTag(tagType::texture))->SetMaterial(material);
        camera->SetRelPos({0, 100, 0});
        camera->SetRelRot({0, -std::numbers::pi / 2, 0}); // looks down on it
    }
    template <class T>
    void set(Int32 id, const T& value) {
        material->SetParameter(id, GeData(value));
    }
    Float32 middle() {
        send();
        return render().at(kSize / 2, kSize / 2).x;
    }

    BaseMaterial* material = nullptr;
};

TEST_F(Nothing, BlackIsBlackAndNothingIsNothing) {
    constexpr Int32 kDiffuse = 2515, kSpecular = 2523, kSpecularShare = 2525, kOpacity = 2547;
    EXPECT_GT(middle(), 0.3F);
    set(kDiffuse, Vector());
    set(kSpecular, Vector());
    set(kSpecularShare, 0.0);
    EXPECT_LT(middle(), 0.001F);
    set(kOpacity, 0.0);
    EXPECT_GT(middle(), 0.3F); // the sky below
}

TEST_F(Nothing, LampsThatStayDarkSayWhy) {
    add(BaseObject::Alloc(objectType::light), nullptr, "bulb")->SetParameter(lightParam::type, lightType::omni);
    send();
    EXPECT_TRUE(std::ranges::any_of(consoleLines(), [](const String& line) {
        return line.ToUtf8().find("Light \"bulb\" stays dark") != std::string::npos;
    }));
}
