// Renders into the picture viewer, as its button does.
#pragma once

#include "tests/support/host.h"

inline void beginRender(BaseDocument* document) {
    String error;
    ASSERT_TRUE(startPictureViewerRender(document, &error)) << error.ToUtf8();
}

// Waits for the end, and returns how it ended.
inline Int32 finishRender() {
    EXPECT_TRUE(bench::waitUntil([] { return !pictureViewerBusy(); }));
    bench::settle();
    return viewerStatus().result;
}

inline Int32 renderFrames(BaseDocument* document) {
    beginRender(document);
    return finishRender();
}

// One of the module's settings that go with the document.
inline void setRenderSetting(BaseDocument* document, Int32 id, Int32 value) {
    BaseContainer* data = document->GetDataInstance();
    BaseContainer settings = data->GetContainer(documentParam::renderSettings);
    settings.SetInt32(id, value);
    data->SetContainer(documentParam::renderSettings, settings);
}
