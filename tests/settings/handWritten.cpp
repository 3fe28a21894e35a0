// Render settings that somebody wrote into a scene file by hand.
#include "settings/settings.h"
#include "tests/support/host.h"

using HandWrittenSettingsTest = ModuleTest;

TEST_F(HandWrittenSettingsTest, WhatIsNotNamedIsAsInANewDocument) {
    enum : Int32 { renderSettings = 1029499, samples = 3003 };
    const auto read = [](BaseDocument* document) {
        auto settings = std::make_unique<Settings>();
        settings->setDoc(document, false);
        settings->readPrmsFrScn(true);
        BaseContainer values;
        settings->writePrmsBC(values, allParts);
        return values;
    };
    const AutoFree<BaseDocument> plain(BaseDocument::Alloc()), written(BaseDocument::Alloc());
    BaseContainer few;
    few.SetInt32(samples, 77);
    written->GetDataInstance()->SetContainer(renderSettings, few);
    BaseContainer expected = read(plain.get());
    expected.SetInt32(samples, 77);
    EXPECT_EQ(read(written.get()), expected);
}
