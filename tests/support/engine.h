// The module with the engine running, as after the first look into the live viewer.
#pragma once

#include "c4d.h"
#include "lumora.h"
#include "tests/support/host.h"

// A node with all that feeds it and every value, as text.
inline std::string describe(const Lumora::ApiNode* node, int depth = 0) {
    if (!node || depth > 200) return "-";
    std::string text = std::to_string(Int32(node->type())) + "[" + node->getString(Lumora::Attribute::fileName) + " " +
                       std::to_string(node->getFloat3(Lumora::Attribute::value).x);
    for (Int32 i = 0; i < node->pinCount(); ++i) {
        const Lumora::ApiNode* input = node->connectedNodeIx(i);
        text += "," + (input ? describe(input, depth + 1) : std::to_string(node->getFloat3Ix(i).x));
    }
    return text + "]";
}

class EngineTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        ASSERT_TRUE(Lumora::apiMode_Shared_start());
        Lumora::ApiProjectManager::resetProject();
    }
};
