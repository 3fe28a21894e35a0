#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderTree.h"

#include "tests/support/document.h"

namespace {

using Nodes = std::vector<BaseList2D*>;

class ShadersTest : public DocumentTest {
protected:
    void SetUp() override {
        DocumentTest::SetUp();
        material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        ASSERT_TRUE(material);
        document->InsertMaterial(material);
    }

    BaseMaterial* material = nullptr;
    static constexpr Int32 kLink = 7001, kOtherLink = 7002;
};

TEST_F(ShadersTest, AnInputIsReplacedWithItsTreeOnly) {
    BaseShader* image = addImageTextureToLink(material, kLink, "wood.png");
    BaseShader* projection = addProjectionToLink(image, nodes::imageTexture::projectionLink);
    BaseShader* other = addShaderToLink(material, kOtherLink, pluginId::ImageTexture);
    ASSERT_TRUE(image && projection && other);
    EXPECT_EQ(projection->GetUp(), image); // texture nodes keep theirs as children
    EXPECT_EQ(getPrmString(image, nodes::imageTexture::fileText), "wood.png");

    // What a shader links to besides shaders belongs to others.
    BaseMaterial* linked = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(linked);
    BaseShader* ofLinked = addShaderToLink(linked, kLink, pluginId::ImageTexture);
    image->SetParameter(7003, BaseLink(linked));

    addFloatTextureToLink(material, kLink, 0.25);
    BaseList2D* value = getPrmLink(material, kLink);
    ASSERT_TRUE(value);
    EXPECT_EQ(getPrmFloat(value, nodes::floatTexture::value, 0), 0.25);
    EXPECT_EQ(image->GetDocument(), nullptr);
    EXPECT_EQ(projection->GetUp(), image); // goes as it was, for undo
    EXPECT_EQ(getPrmLink(material, kOtherLink), other);
    EXPECT_EQ(linked->GetDocument(), document);
    EXPECT_TRUE(ownsShader(linked, ofLinked));

    Nodes tree;
    collectShaderTree(tree, material, true);
    EXPECT_EQ(tree, (Nodes{other, value}));

    BaseShader* transform = addTransformToLink(material, kOtherLink, true);
    EXPECT_EQ(getPrmLink(material, kOtherLink), transform);
    EXPECT_TRUE(ownsShader(material, value)); // the input beside it
    EXPECT_FALSE(ownsShader(material, other));
}

TEST_F(ShadersTest, AnOwnerOutsideDocumentsKeepsItsLink) {
    const AutoFree<BaseMaterial> loose(BaseMaterial::Alloc(pluginId::LumoraMaterial));
    BaseShader* shader = addShaderToLink(loose.get(), kLink, pluginId::ImageTexture);
    ASSERT_TRUE(shader);
    EXPECT_EQ(loose->GetFirstShader(), shader);
    EXPECT_EQ(getPrmLink(loose.get(), kLink), nullptr);
    EXPECT_EQ(addShaderToLink(nullptr, kLink, pluginId::ImageTexture), nullptr);
    EXPECT_EQ(addShaderToLink(material, kLink, 12345), nullptr);
}

TEST_F(ShadersTest, LinksAreFollowedWithoutEnd) {
    BaseObject *a = BaseObject::Alloc(objectType::null), *b = BaseObject::Alloc(objectType::null);
    document->InsertObject(a);
    document->InsertObject(b);
    a->SetParameter(kLink, BaseLink(b));
    a->SetParameter(kOtherLink, BaseLink(a));
    b->SetParameter(kLink, BaseLink(a));
    Nodes nodes;
    collectLinkedNodes(nodes, a, 0);
    EXPECT_EQ(nodes, (Nodes{a, b}));
    nodes.clear();
    collectLinkedNodes(nodes, a, objectType::cube);
    EXPECT_TRUE(nodes.empty());

    constexpr std::size_t kRow = 40; // two ways from each to the next one
    for (std::size_t i = 0; i < kRow; ++i) {
        BaseObject* next = BaseObject::Alloc(objectType::null);
        document->InsertObject(next);
        for (const Int32 link : {kLink, kOtherLink}) b->SetParameter(link, BaseLink(next));
        b = next;
    }
    nodes.clear();
    collectLinkedNodes(nodes, a, 0);
    EXPECT_EQ(nodes.size(), kRow + 2);
}

TEST_F(ShadersTest, OwnersKeepTheirShadersInAList) {
    const AutoFree<BaseMaterial> standard(BaseMaterial::Alloc(materialType::standardMaterial));
    const AutoFree<BaseObject> object(BaseObject::Alloc(objectType::null));
    EXPECT_TRUE(canOwnShaders(material));
    EXPECT_TRUE(canOwnShaders(object.get()));
    EXPECT_FALSE(canOwnShaders(standard.get()));
    EXPECT_FALSE(canOwnShaders(nullptr));

    BaseShader *first = addShaderToLink(material, kLink, pluginId::ImageTexture),
               *second = addShaderToLink(material, kOtherLink, pluginId::FloatTexture);
    EXPECT_TRUE(ownsShaderOfType(material, pluginId::FloatTexture));
    EXPECT_TRUE(ownsShader(material, first));
    EXPECT_TRUE(ownsShader(material, second));
}

TEST_F(ShadersTest, LightProfileIsProjectedAroundTheLight) {
    BaseObject* light = BaseObject::Alloc(objectType::light);
    document->InsertObject(light);
    BaseTag* tag = light->MakeTag(pluginId::LumoraLightTag);
    ASSERT_TRUE(tag);
    addIesLightTexture(tag, 1154);
    const BaseList2D* image = getPrmLink(tag, 1154);
    ASSERT_TRUE(image);
    EXPECT_EQ(getPrmString(image, 1100), "filename.ies");
    const BaseList2D* projection = getPrmLink(image, 1111);
    ASSERT_TRUE(projection);
    EXPECT_EQ(projection->GetType(), 1031460);
    EXPECT_EQ(getPrmInt(projection, 1360, -1), 4);
    EXPECT_EQ(getPrmInt(projection, 1361, -1), 2);
    for (const Int32 id : {1372, 1373, 1374}) EXPECT_EQ(getPrmFloat(projection, id, -1), 1);
    for (const Int32 id : {1375, 1376, 1377, 1369, 1370, 1371}) EXPECT_EQ(getPrmFloat(projection, id, -1), 0);
}

} // namespace
