// The scripts that come with the module: each runs, and has the inputs that the module sets by name.

#include "platform/engine/osl/compiler.h"
#include "platform/engine/osl/machine.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

using namespace Lumora;

namespace {

const std::filesystem::path kResources = LUMORA_RESOURCES;

OslResult compiled(const std::filesystem::path& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    OslSource source;
    source.text = text.str();
    return compileOsl(source);
}

TEST(OslScripts, AllOfThemCompileWithoutAComplaint) {
    int count = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(kResources)) {
        if (entry.path().extension() != ".osl") continue;
        const OslResult result = compiled(entry.path());
        EXPECT_TRUE(result.ok && result.messages.empty()) << entry.path() << '\n' << result.messages;
        count++;
    }
    EXPECT_GE(count, 3);
}

TEST(OslScripts, HaveTheInputsThatTheModuleSets) {
    const struct {
        const char* file;
        std::vector<std::pair<const char*, Kind>> inputs;
    } cases[] = {
        {"osl_scripts/pattern/gradient.osl",
         {{"type", Kind::choice},
          {"space", Kind::choice},
          {"seed", Kind::integer},
          {"cycle", Kind::boolean},
          {"absolute", Kind::boolean},
          {"angle", Kind::real},
          {"turbulence", Kind::real},
          {"radius", Kind::real},
          {"t", Kind::real},
          {"octaves", Kind::real},
          {"scale", Kind::real},
          {"start", Kind::real3},
          {"end", Kind::real3}}},
        {"Cinema4Dnoises.osl",
         {{"octaves", Kind::real},
          {"type", Kind::integer},
          {"seed", Kind::integer},
          {"absolute", Kind::boolean},
          {"space", Kind::choice},
          {"is4d", Kind::boolean},
          {"repeat", Kind::real3},
          {"noiseOffset", Kind::real3},
          {"color1", Kind::texture},
          {"color2", Kind::texture},
          {"loClip", Kind::real},
          {"hiClip", Kind::real},
          {"brigh", Kind::real},
          {"contrast", Kind::real},
          {"cycles", Kind::real},
          {"sceneScale", Kind::real},
          {"t", Kind::real}}},
    };
    for (const auto& [file, inputs] : cases) {
        const OslResult result = compiled(kResources / file);
        ASSERT_TRUE(result.ok) << result.messages;
        for (const auto& [name, kind] : inputs) {
            const auto& pins = result.script->pins;
            const auto pin = std::find_if(pins.begin(), pins.end(), [&](const auto& p) { return p.name == name; });
            ASSERT_NE(pin, pins.end()) << name;
            EXPECT_EQ(pin->kind, kind) << name;
        }
    }
}

} // namespace
