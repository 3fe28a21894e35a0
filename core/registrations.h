// The operations that register the module's plug-ins with the host. Each is defined with its class; false stops the
// start.
#pragma once

#include "c4d.h"

Bool registerPlugins(); // all of them, in their order

Bool registerLumoraLive(); // the live render and everything that belongs to it
void closeLumoraLive();
Bool registerSceneHook();
Bool installConnectLibrary();

Bool registerNodeShader(Int32 id); // by its node table

// Materials
Bool RegisterLumoraMixMaterial();
Bool RegisterLumoraPortal();
Bool RegisterClippingMaterial();
Bool RegisterShadowCatcherMaterial();
Bool RegisterStandardSurface();
Bool RegisterHairMaterial();
Bool RegisterLumoraMaterial();
Bool RegisterLumoraBlendMaterial(Int32 id, const String& name);

// Tags and objects
Bool RegisterLumoraLightTag();
Bool RegisterLumoraCameraTag();
Bool RegisterLumoraEnvironmentTag();
Bool RegisterLumoraDayLightTag();
Bool RegisterLumoraObjectTag();
Bool RegisterVolumeObject();
Bool RegisterScatterObject();
Bool RegisterIvexLoader();
Bool RegisterGeodexObject();
Bool RegisterGeodexOp();

// Rendering and controls
Bool RegisterVPrenderer();
Bool RegisterLumoraFloatSlider();
Bool RegisterLumoraColorGui();
Bool RegisterLumoraFloat3Slider();
