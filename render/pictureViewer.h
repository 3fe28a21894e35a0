// Final frames: begin, each frame, more samples, end. On the host's render thread.
#pragma once

#include "c4d.h"

class Settings;

// Waits for a send of the live render, unless the thread is broken off. False: there is no engine for it.
Bool initVpRender(BaseDocument* document, const BaseContainer* videoPost, Int32 width, Int32 height, Int32 mode,
                  BaseThread* thread = nullptr);
Bool startVpRender(BaseDocument* document, const BaseContainer* videoPost, VideoPostStruct* call, Settings& settings,
                   Int32 mode, Float64 frame, Float64 motionFactor, Bool skipEngineUpdate);
Bool stepVpSamples(const BaseContainer* videoPost, Settings& settings, Bool reset);
void VpRenderFinished();
