// What a document renders with, and the colours of its pictures.
#pragma once

#include "c4d.h"
#include "catalogues/pluginIds.h"

#include <fstream>
#include <string>

// The active render settings from now on. Without a size they have that of new ones.
inline RenderData* addRenderData(BaseDocument* document, Int32 width = 0, Int32 height = 0) {
    RenderData* data = RenderData::Alloc();
    document->InsertRenderData(data);
    document->SetActiveRenderData(data);
    if (width > 0) data->GetDataInstance()->SetFloat(renderDataParam::width, width);
    if (height > 0) data->GetDataInstance()->SetFloat(renderDataParam::height, height);
    return data;
}

// ... with the module's renderer.
inline BaseVideoPost* addRenderer(BaseDocument* document) {
    BaseVideoPost* videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
    addRenderData(document)->InsertVideoPost(videoPost);
    return videoPost;
}

// A configuration of colour management with the space "linear" and the look "dark", which leaves a quarter of the
// light.
inline std::string writeOcioConfig(const std::string& folder) {
    const std::string file = folder + "/config.ocio";
    std::ofstream(file) << R"(ocio_profile_version: 2
roles: {default: raw, scene_linear: linear}
displays:
  Screen:
    - !<View> {name: Film, colorspace: raw}
looks:
  - !<Look> {name: dark, process_space: linear, transform: !<CDLTransform> {slope: [0.25, 0.25, 0.25]}}
colorspaces:
  - !<ColorSpace> {name: linear, family: Input}
  - !<ColorSpace> {name: raw, isdata: true}
)";
    return file;
}
