// Layers of composite textures in every way that they can be blended.

#include "platform/engine/render/colorMath.h"

#include <gtest/gtest.h>

namespace Lumora::Render {
namespace {

void expectColor(int mode, Vec3 below, Vec3 above, Vec3 wanted) {
    const Vec3 found = blend(mode, below, above);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(found[i], wanted[i], 1e-4F) << "mode " << mode << ", channel " << i;
}

TEST(BlendModes, WhiteStaysUnderABurnAndBlackUnderADodge) {
    expectColor(2, Vec3{1}, Vec3{0}, Vec3{1});
    expectColor(3, Vec3{0}, Vec3{1}, Vec3{0});
}

TEST(BlendModes, FollowTheirFormulas) {
    const Vec3 below{0.2F, 0.5F, 0.8F}, above{0.6F, 0.25F, 0.5F};
    // clang-format off
    const struct {
        int mode;
        Vec3 color;
    } cases[] = {
        {0, {0.8F, 0.75F, 1.3F}},             // add
        {1, {0.4F, 0.375F, 0.65F}},           // average
        {2, {0, 0, 0.6F}},                    // color burn
        {3, {0.5F, 0.66667F, 1}},             // color dodge
        {4, {0.2F, 0.25F, 0.5F}},             // darken
        {5, {0.4F, 0.25F, 0.3F}},             // difference
        {6, {0.56F, 0.5F, 0.5F}},             // exclude
        {7, {0.45F, 0.125F, 1}},              // glow
        {8, {0.36F, 0.25F, 0.8F}},            // hard light
        {9, {0, 0, 1}},                       // hard mix
        {10, {0.6F, 0.5F, 0.8F}},             // lighten
        {11, {0, 0, 0.3F}},                   // linear burn
        {12, {0.8F, 0.75F, 1}},               // linear dodge
        {13, {0.4F, 0, 0.8F}},                // linear light
        {14, {0.12F, 0.125F, 0.4F}},          // multiply
        {15, {0.8F, 0.75F, 0.7F}},            // negate
        {16, {0.6F, 0.25F, 0.5F}},            // normal
        {17, {0.24F, 0.25F, 0.8F}},           // overlay
        {18, {0.6F, 0.75F, 0.7F}},            // phoenix
        {19, {0.2F, 0.5F, 0.8F}},             // pin light
        {20, {0.1F, 0.33333F, 1}},            // reflect
        {21, {0.68F, 0.625F, 0.9F}},          // screen
        {22, {0.232F, 0.375F, 0.8F}},         // soft light
        {23, {0, 0.25F, 0.3F}},               // subtract
        {24, {0.25F, 0, 0.8F}},               // vivid light
        {25, {0.34641F, 0.35355F, 0.63246F}}, // geometric
        {26, {0.63246F, 0.55902F, 0.9434F}},  // hypotenuse
        {27, {0.24F, 0.25F, 0.8F}},           // spotlight
        {28, {0.32F, 0.625F, 1.2F}},          // spotlight blend
        {29, {0.4F, 0, 0}},                   // inverse subtract
        {30, {0.33333F, 2, 1.6F}},            // divide
        {31, {3, 0.5F, 0.625F}},              // inverse divide
        {32, {0.8994F, 0.2994F, 0.7279F}},    // hue
        {33, {0.3075F, 0.4824F, 0.6574F}},    // saturation
        {34, {0.7154F, 0.3654F, 0.6154F}},    // color
        {35, {0.0846F, 0.3846F, 0.6846F}},    // luminosity
        {40, {0.15F, 0.375F, 0.6F}},          // value
        {41, {0.8022F, 0.3343F, 0.6685F}},    // chromaticity
        {42, {0.6F, 0.5F, 0.8F}},             // red
        {43, {0.2F, 0.25F, 0.8F}},            // green
        {44, {0.2F, 0.5F, 0.5F}},             // blue
        {45, {0, 0, 0.92F}},                  // freeze
        {51, {0.6443F, 0.0345F, 0.6117F}},    // reoriented normal
        {52, {0.33333F, 0.5F, 0.625F}},       // ratio
        {1003, {0.6F, 0.25F, 0.5F}},          // unknown: normal
    };
    // clang-format on
    for (const auto& [mode, color] : cases) expectColor(mode, below, above, color);
}

TEST(BlendModes, ChooseOneOfTwoColors) {
    const Vec3 green{0, 0.4F, 0}, red{0.6F, 0, 0}; // green looks brighter, red has more light
    expectColor(36, green, red, green);            // darker and lighter color
    expectColor(37, green, red, red);
    expectColor(38, green, red, red); // darker and lighter luminance
    expectColor(39, green, red, green);
}

TEST(BlendModes, GiveNumbersForBlackAndWhite) {
    for (int mode = 0; mode <= 52; ++mode)
        for (const Vec3 below : {Vec3{0}, Vec3{1}, Vec3{1, 0, 0}, Vec3{4}})
            for (const Vec3 above : {Vec3{0}, Vec3{1}, Vec3{0, 0, 1}, Vec3{4}})
                EXPECT_TRUE(finite(blend(mode, below, above))) << mode;
}

} // namespace
} // namespace Lumora::Render
