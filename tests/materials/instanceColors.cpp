// Clones with colours of their own.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderLink.h"
#include "tests/scene/renderedScene.h"

namespace {

Matrix vendorMatrices[4];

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
        BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        document->InsertMaterial(material);
        static_cast<TextureTag*>(square->MakeTag(tagType::texture))->SetMaterial(material);
        shader = addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::InstanceColor);
        shader->SetParameter(1115, 1); // from an object
    }
    void takeFrom(BaseList2D* source) { shader->SetParameter(1116, GeData(BaseLink(source))); }

    BaseObject* addEffector(Int32 type = objectType::Obaseeffector) {
        BaseObject* effector = add(BaseObject::Alloc(type), nullptr, "effector");
        effector->SetParameter(effectorParam::effectorColors, 1);
        InExcludeData effectors;
        effectors.InsertObject(effector);
        cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
        return effector;
    }

    // By their only part; w where all are alike, ? for mixtures.
    std::string colors(Bool merged = true) {
        SentScene::send(merged);
        const EnginePicture picture = render();
        std::string found;
        for (const std::uint32_t x : {8U, 16U, 24U}) {
            const Lumora::Float3& c = picture.at(x, 16);
            const Float32 most = std::max({c.x, c.y, c.z}), least = std::min({c.x, c.y, c.z});
            const Bool isPure = c.x + c.y + c.z < 1.05F * most;
            found += most < 0.01F          ? '-'
                     : least > 0.7F * most ? 'w'
                     : !isPure             ? '?'
                     : c.x == most         ? 'r'
                     : c.y == most         ? 'g'
                                           : 'b';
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

// Each clone in its own colour, also behind the clones of another cloner.
TEST_F(InstanceColors, OfClonersStandInTheirOrder) {
    addEffector(objectType::null);                             // changes nothing
    cloner->GetDataInstance()->RemoveData(clonerParam::count); // the tag says where they are and how they look
    MoData& data = dynamic_cast<MoDataTag&>(*cloner->MakeTag(tagType::ID_MOTAGDATA)).GetMoData();
    data.SetCount(3);
    data.AddArray(moChannel::moMatrix, dataType::typeMatrix, "Matrix");
    data.AddArray(moChannel::moColor, dataType::typeVector, "Color");
    data.AddArray(moChannel::moFlags, dataType::typeInt32, "Flags");
    for (Int32 i = 0; i < 3; ++i) {
        data.GetChannel<Matrix>(moChannel::moMatrix)[i] = MatrixMove({i * 100.0, 0, 0});
        data.GetChannel<Vector>(moChannel::moColor)[i] = Vector(i == 0, i == 1, i == 2);
        data.GetChannel<Int32>(moChannel::moFlags)[i] = cloneFlag::cloneOn;
    }
    takeFrom(cloner);
    const auto expectOrder = [&](const char* name) {
        SCOPED_TRACE(name);
        EXPECT_EQ(colors(true), "rgb");
        for (const Bool merged : {false, true}) EXPECT_EQ(colors(merged), "rgb") << merged;
    };
    expectOrder("module");

    BaseObject* other = BaseObject::Alloc(objectType::cloner);
    document->InsertObject(other); // before it
    other->SetRelPos({0, 900, 400});
    other->GetDataInstance()->SetData(clonerParam::clonerEffectors,
                                      *cloner->GetDataInstance()->GetDataPointer(clonerParam::clonerEffectors));
    add(BaseObject::Alloc(objectType::null), other, "nothing");
    for (const Int32 count : {5, 150}) {
        other->SetParameter(clonerParam::count, count);
        expectOrder(count == 5 ? "behind a few" : "behind many");
    }
    BaseMaterial* material = document->GetFirstMaterial();
    BaseShader* host = BaseShader::Alloc(shaderType::moGraphColorShader);
    material->InsertShader(host);
    material->SetParameter(DescID(nodes::universalMaterial::albedoLink), GeData(BaseLink(host)));
    expectOrder("host");
}

// The colours of a palette stand in a square, whatever the number of clones is.
TEST_F(InstanceColors, OfAPaletteReachBeyondTheHundredthClone) {
    constexpr Int32 kBefore = 100;
    cloner->SetParameter(clonerParam::count, kBefore + 3);
    cloner->SetRelPos({-100 - 100.0 * kBefore, 0, 400});
    PolygonObject* palette = PolygonObject::Alloc(kBefore + 3, 0);
    add(palette, nullptr, "palette");
    VertexColorTag* tag = VertexColorTag::Alloc(kBefore + 3);
    palette->InsertTag(tag);
    for (Int32 i = 0; i < kBefore; ++i) tag->Set(i, {1, 1, 1, 1});
    tag->Set(kBefore, {1, 0, 0, 1});
    tag->Set(kBefore + 1, {0, 1, 0, 1});
    tag->Set(kBefore + 2, {0, 0, 1, 1});
    takeFrom(tag);
    for (const Bool merged : {false, true}) EXPECT_EQ(colors(merged), "rgb") << merged;
}

// Also where nothing colours the clones.
TEST_F(InstanceColors, OfPlainClonersDifferToo) {
    BaseMaterial* material = static_cast<TextureTag*>(cloner->GetDown()->GetTag(tagType::texture))->GetMaterial();
    const auto show = [&](Int32 type) { return addShaderToLink(material, nodes::universalMaterial::albedoLink, type); };
    for (const Bool merged : {true, false}) {
        SCOPED_TRACE(merged);
        const auto expectRandom = [&] {
            SentScene::send(merged);
            const EnginePicture random = render();
            EXPECT_GT(std::abs(random.at(8, 16).x - random.at(16, 16).x) +
                          std::abs(random.at(8, 16).y - random.at(16, 16).y),
                      0.02);
        };
        show(pluginId::RandomColor);
        expectRandom();
        BaseShader* jitter = show(pluginId::JitteredColorCorrection);
        addFloatTextureToLink(jitter, 0, 1.0);
        jitter->SetParameter(2, 0.0); // from black to white
        expectRandom();
        show(pluginId::InstanceRange)->SetParameter(1160, 3); // the largest number
        expectRandom();

        BaseShader* choice = show(shaderType::moGraphMultiShader);
        choice->SetParameter(moGraphMultiShaderParam::count, 3);
        Int32 link = moGraphMultiShaderParam::firstLink;
        for (const Vector& color : {Vector(1, 0, 0), Vector(0, 1, 0), Vector(0, 0, 1)}) {
            BaseShader* plain = addShaderToLink(choice, link++, shaderType::colorShader);
            plain->SetParameter(colorShaderParam::color, color);
        }
        EXPECT_EQ(colors(merged), "rgb");
    }
}

// What other plug-ins know of their instances.
TEST_F(InstanceColors, ComeFromObjectsThatAnswerForThem) {
    BaseObject* square = cloner->GetDown();
    square->Remove();
    add(square, nullptr, "square")->SetRelPos({0, 900, 400});
    for (const Int32 i : {2, 1, 0}) addInstance(square, {i * 100.0 - 100, 0, 400});
    BaseObject* vendor = add(BaseObject::Alloc(objectType::type1041085), nullptr, "vendor");
    answerDataRequests(vendor, [](DataRequest& request) {
        const Vector colors[] = {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
        auto* given = static_cast<Vector*>(AllocMem(sizeof colors));
        std::ranges::copy(colors, given);
        static auto& all = *new std::vector<Vector*>; // who asks for matrices alone leaves the colours lying
        all.push_back(given);
        auto& answer = *static_cast<BaseContainer*>(request.value);
        answer.SetPointer(3, vendorMatrices);
        answer.SetPointer(5, given);
        answer.SetInt32(6, 4);
        return true;
    });
    takeFrom(vendor);
    EXPECT_EQ(colors(), "rgb");
}
