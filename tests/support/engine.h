// The module with the engine running, as after the first look into the live viewer.
#pragma once

#include "c4d.h"
#include "lumora.h"
#include "tests/support/host.h"

class EngineTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        ASSERT_TRUE(Lumora::apiMode_Shared_start());
        Lumora::ApiProjectManager::resetProject();
    }
};
