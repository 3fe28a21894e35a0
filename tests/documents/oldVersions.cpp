// Documents that older versions of the module have saved.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/objects/document.h"
#include "settings/settings.h"
#include "tests/support/host.h"

namespace {

class OldDocumentTest : public ModuleTest {
protected:
    BaseDocument* open(Int32 version, Float metres) { // with a camera and a sun
        BaseDocument* document = BaseDocument::Alloc();
        UnitScaleData unit;
        unit.metres = metres;
        document->GetDataInstance()->SetCustomData(documentParam::unitScale, unit);
        document->InsertRenderData(RenderData::Alloc());
        document->SetActiveRenderData(document->GetFirstRenderData());
        camera = BaseObject::Alloc(objectType::camera)->MakeTag(pluginId::LumoraCameraTag);
        BaseObject* light = BaseObject::Alloc(objectType::light);
        light->SetParameter(90002, 3);
        daylight = light->MakeTag(pluginId::LumoraDayLightTag);
        document->InsertObject(camera->GetObject());
        document->InsertObject(light);
        for (const auto& [id, value] : {std::pair(1424, 1.0), {1425, 2.8}, {1426, 100.0}})
            camera->SetParameter(id, value);
        for (const auto& [id, value] : {std::pair(1231, 1.2), {1241, 2.0}}) daylight->SetParameter(id, value);
        daylight->SetParameter(1233, true);
        BaseContainer settings;
        settings.SetInt32(3225, version);
        document->GetDataInstance()->SetContainer(1029499, settings);
        InsertDocument(document);
        SetActiveDocument(document);
        return document;
    }
    BaseTag *camera = nullptr, *daylight = nullptr;
};

} // namespace

TEST_F(OldDocumentTest, AreConvertedOnceWhereverTheyAre) {
    const struct {
        Int32 version;
        Float exposure, power, thickness;
        Bool videoPost;
        Float metres = 0.01; // the unit of the document
    } cases[] = {
        {2159999, 0.5902, 2, 200, true}, {2160000, 1, 1.2, 200, true}, {3070005, 1, 1.2, 200, false},
        {3070006, 1, 1.2, 2, false},     {12000007, 1, 1.2, 2, false}, {3070005, 1, 1.2, 2, false, 1},
    };
    for (const auto& [version, exposure, power, thickness, videoPost, metres] : cases) {
        BaseDocument* document = open(version, metres);
        const BaseDocument* other = BaseDocument::Alloc();
        InsertDocument(const_cast<BaseDocument*>(other));
        SetActiveDocument(const_cast<BaseDocument*>(other)); // it is not the active one that counts
        for (Int32 look = 0; look < 2; ++look) {
            Settings settings;
            settings.setDoc(document, false);
            settings.readPrmsFrScn(true);
        }
        EXPECT_NEAR(getPrmFloat(camera, 1424, 0), exposure, 1e-4) << version;
        EXPECT_NEAR(getPrmFloat(daylight, 1231, 0), power, 1e-9) << version;
        EXPECT_EQ(getPrmFloat(daylight, 1241, 0), thickness) << version;
        EXPECT_EQ(findRenderVideoPost(document) != nullptr, videoPost) << version;
    }
}

TEST_F(OldDocumentTest, IsConvertedBeforeSomebodyEditsIt) {
    BaseDocument* document = open(3070005, 0.01);
    bench::settle();
    daylight->SetParameter(1241, 5.0);
    Settings settings; // as the viewer does when it opens
    settings.setDoc(document, false);
    settings.readPrmsFrScn(true);
    EXPECT_EQ(getPrmFloat(daylight, 1241, 0), 5);
}
