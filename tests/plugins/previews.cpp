// Colours that the host's own previews get from the module's shaders.
#include "catalogues/pluginIds.h"
#include "tests/plugins/nodeTest.h"

namespace {

class Previews : public NodeTest {
protected:
    Vector sample(BaseList2D* node) {
        auto* shader = static_cast<BaseShader*>(node);
        EXPECT_EQ(shader->InitRender(InitRenderStruct(document)), 0);
        ChannelData data;
        data.point = Vector(0.5, 0.5, 0);
        const Vector color = shader->Sample(data);
        shader->FreeRender();
        return color;
    }
};

TEST_F(Previews, ShowWhatSimpleShadersCompute) {
    const Vector white(1), grey(0.7), red(1, 0, 0);
    const struct {
        Int32 type;
        Vector color; // of a new node
        std::vector<std::pair<Int32, Vector>> inputs;
        Vector result;
    } kShaders[] = {
        {pluginId::RgbSpectrum, Vector(0.9), {}, Vector(0.9)},
        {pluginId::FloatTexture, Vector(0.5), {}, Vector(0.5)},
        {pluginId::RandomColor, Vector(1), {}, Vector(1)},
        {pluginId::MixTexture, white, {{1131, red}}, Vector(1, 0.5, 0.5)},
        {pluginId::MixTexture, white, {{1131, red}, {1130, Vector(0)}}, red},
        {pluginId::CosinemixTexture, white, {{1061, red}, {1062, Vector(0, 0, 1)}}, Vector(0.5, 0, 0.5)},
        {pluginId::MultiplyTexture, white, {{1140, Vector(0.5)}, {1141, red}}, Vector(0.5, 0, 0)},
        {pluginId::AddTexture, Vector(2), {{1140, red}, {1141, red}}, Vector(2, 0, 0)},
        {pluginId::SubtractTexture, Vector(0), {{1141, red}}, Vector(0, 1, 1)},
        {pluginId::CompareTexture, white, {{1130, red}}, white},
        {pluginId::ClampTexture, Vector(0.5), {{1040, Vector(2)}, {1042, Vector(0.8)}}, Vector(0.8)},
        {pluginId::ClampTexture, Vector(0.5), {{1041, Vector(0.9)}, {1042, Vector(0.2)}}, Vector(0.2)},
        {pluginId::InvertTexture, grey, {{1110, white}}, Vector(0)},
        {pluginId::ChannelMerge, white, {{1230, red}, {1231, white}}, red},
        {pluginId::ColorCorrectionTexture, grey, {{1050, red}}, red},
        {pluginId::ColorKey, red, {{1500, white}}, red},
        {pluginId::ChecksMixTexture, grey, {}, grey},
        {pluginId::C4DNoiseTexture, red, {}, red},
        {pluginId::StandardVolume, white, {}, white},
        {pluginId::RaySwitch, Vector(0), {}, Vector(0)},
        {pluginId::RefShader, Vector(0), {{1100, white}}, Vector(0)},
    };
    for (const auto& each : kShaders) {
        BaseList2D* node = make(each.type);
        EXPECT_LT((sample(node) - each.color).GetLength(), 1e-9) << each.type;
        for (const auto& [id, color] : each.inputs)
            link(node, id, pluginId::RgbSpectrum)->SetParameter(DescID(1200), color);
        EXPECT_LT((sample(node) - each.result).GetLength(), 1e-9) << each.type;
    }
}

} // namespace
