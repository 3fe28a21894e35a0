#include "core/liveRender.h"

lumoraLive* liveController = nullptr;

lumoraLive::~lumoraLive() {
    if (liveController == this) liveController = nullptr;
}

Int32 lumoraLive::GetState() {
    return pluginFlag::commandEnabled;
}
