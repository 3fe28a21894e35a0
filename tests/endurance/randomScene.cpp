/*
 * Makes a test scene from nothing but its name, writes it into a folder along with its images, and
 * loads it. The constructor splits the name into a kind and a seed; open must come after it, since
 * the text and all later draws depend on both. For the dealt kinds, writeText fills templates with
 * random places, colours and materials. For "mixed" and "hosts", open then walks the loaded
 * document and deals values and shader trees straight into its nodes, guided by their descriptions
 * and the node tables. A name of no known kind is taken as the path of a scene file, which is
 * copied and loaded as it is.
 */
#include "tests/endurance/randomScene.h"

#include "catalogues/category.h"
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "platform/host/testing.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace {

// clang-format off

constexpr const char* kHead = R"(scene 1
1100 = @camera
1029499 = container 1029499 { 3001 = 2 3045 = 401 3060 = 3 3069 = 8 3062 = 0.0001 3070 = 1.0 3190 = (0.45 0.47 0.5) }
object plane "Floor" { 1230 = 1400.0 1231 = 1400.0 tag texture { 1010 = @floor 1004 = 6 1014 = 6.0 1015 = 6.0 } }
material "Lumora material" "Floor" @floor { 2509 = 2510 2517 = @oak shader "Image texture" @oak { 1100 = "oak.jpg" } }
material "Lumora material" "Fur" @fur { 2509 = 2510 2515 = (0.5 0.3 0.15) 3009 = 1.0 3010 = 0.3 }
)";

// One of these is dealt to each scene. The tags named "Light" are those that open looks for by
// name, so the name here and the one there must stay the same; a light without such a tag keeps
// what is written here.
constexpr const char* kLights[] = {
    R"(object light "Window" { 90003 = 1 position (-300 420 -260) rotation (-49 -46 0) 90002 = 8 90001 = 25.0 100010 = 160.0 100011 = 160.0 100021 = 0 })",
    R"(object light "Lamp" { 90003 = 1 position (-300 420 -260) rotation (-49 -46 0) 90002 = 8 90001 = 12.0 100010 = 160.0 100011 = 90.0 tag 1029526 "Light" { } })",
    R"(object light "Spot" { 90003 = 1 position (-260 420 -260) rotation (-45 -50 0) 90002 = 1 90010 = 20.0 90011 = 70.0 90025 = 10.0 tag 1029526 "Light" { } })",
    R"(object light "Bulb" { 90003 = 1 position (0 160 -40) 90002 = 0 tag 1029526 "Light" { } })",
    R"(object light "Tube" { 90003 = 1 position (-100 330 -200) rotation (-20 -60 0) 90002 = 8 100010 = 20.0 100011 = 300.0 tag 1029526 "Light" { } })",
    R"(object light "Sun" { 90003 = 1 rotation (-58 -35 0) 90002 = 3 tag 1029754 "Light" { } })",
    R"(object sky "Sky" { rotation (40 0 0) tag 1029643 "Light" { 1150 = @sky shader "Image texture" @sky { 1100 = "hills.jpg" } } })",
};

// @m label of the material, $c a colour, $r a number from 0 to 1.
constexpr const char* kMaterials[] = {
    R"(1029501 @m { 2509 = 2510 2515 = $c })",
    R"(1029501 @m { 2509 = 2511 2517 = @ma 2523 = 0.6 2532 = $r shader "Image texture" @ma { 1100 = "label.jpg" } })",
    R"(1029501 @m { 2509 = 2514 2522 = $c 2532 = $r })",
    R"(1029501 @m { 2509 = 2513 2554 = $c 2551 = 1.4 })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Checker" @ma { 1033 = @mt shader "Transform" @mt { 1269 = 0.3 } } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Turbulence" @ma { 1228 = @mt shader "Transform" @mt { 1269 = 0.3 } } })",
    R"(1029501 @m { 2509 = 2510 2515 = $c 2539 = @ma shader "Image texture" @ma { 1100 = "hills.jpg" } })",
    R"(1029501 @m { 2509 = 2510 2515 = $c 2545 = @ma shader "Checker" @ma { 1033 = @mt shader "Transform" @mt { 1269 = 0.3 } } })",
    R"(1029501 @m { 2509 = 2510 2515 = $c 2580 = @ma shader "Displacement" @ma { 2050 = @mi 2051 = 6 2052 = 12.0 shader "Image texture" @mi { 1100 = "hills.jpg" } } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Falloff" @ma { } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Dirt" @ma { 1242 = 30.0 } })",
    R"(1029501 @m { 2509 = 2510 2515 = $c 2557 = @ma shader "Texture emission" @ma { 2170 = @mc 2171 = 1.0 shader "Rgb spectrum" @mc { 1200 = $c } } })",
    R"(1029501 @m { 2509 = 2513 2554 = (1 1 1) 2551 = 1.2 2560 = @ma shader "Scattering medium" @ma { 2020 = @mb 2021 = @mc 2024 = 4.0 shader 1029504 @mb { 1200 = $c } shader 1029504 @mc { 1200 = (0.5 0.5 0.5) } } })",
    R"(1029501 @m { 2509 = 2510 2515 = $c 2582 = @ma shader "Round edges" @ma { 2600 = 8.0 } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Curvature" @ma { 1242 = 10.0 } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Triplanar" @ma { 1131 = @mi shader "Image texture" @mi { 1100 = "label.jpg" } } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Image texture" @ma { 1100 = "label.jpg" 1111 = @mp shader "Projection" @mp { 1360 = 5 } } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Marble" @ma { } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Noise4D" @ma { } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader 1039813 @ma { 1901 = "shader A(output color c = 0) { c = color(0.5 + 0.4 * sin(u * 20), 0.5 + 0.4 * sin(v * 20), 0.3); }" } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader 1039813 @ma { 1901 = "shader A(output color c = 0) { point p = transform(\"object\", P); c = 0.5 + 0.4 * color(sin(p[0] * 30), sin(p[1] * 30), sin(p[2] * 30)); }" } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader 1059470 @ma { 1200 = 3 1205 = 0.1 1203 = 0.5 } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader 1051204 @ma { 1100 = "wall_1.jpg" 1114 = 2 1115 = 2 1110 = @mt shader "Transform" @mt { 1269 = 0.5 } } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader "Image texture" @ma { 1100 = "wall_1.jpg" 2000 = 1 2001 = 4 } })",
    R"(1029501 @m { 2509 = 2510 2517 = @ma shader 1011123 @ma { 1000 = { 0 = { -1 = "Below" -2 = 2 2002 = @mi } 1 = { -1 = "Above" -2 = 2 2002 = @mc } } shader 5833 @mi { 1000 = file "label.jpg" } shader 5832 @mc { 1000 = $c } } })",
    R"("Standard surface" @m { 2517 = $c })",
    R"("Lumora Composite" @m { 1200 = 1 1300 = @ma shader "Sub material" @ma { 1400 = 1 1437 = $c } })",
    R"(mat @m { 8100 = 0 8101 = 1 8002 = @ma 8103 = 0 shader 1025614 @ma { 9120 = $c 9143 = 0.1 9140 = 1.0 9141 = 0.4 9142 = 0.2 } })",
    R"(mat @m { 8000 = @ma 8103 = 0 shader 1011100 @ma { } })",
    R"(mat @m { 2100 = $c 8103 = 0 })",
    R"(mat @m { 8000 = @ma 8103 = 0 shader 5833 @ma { 1000 = file "label.jpg" } })",
    R"(mat @m { 8000 = @ma 8103 = 0 shader 1011116 @ma { 1002 = 2.0 } })",
    R"(mat @m { 8100 = 0 8101 = 1 2300 = $c 2301 = 0.6 8103 = 0 })",
    R"(mat @m { 8102 = 1 2400 = $c 1005 = 1.4 8103 = 0 2405 = $c 2406 = 40.0 })",
    R"(mat @m { 2100 = $c 8107 = 1 8103 = 0 8007 = @ma shader "Checker" @ma { 1033 = @mt shader "Transform" @mt { 1269 = 0.25 } } })",
};
// Those that get their values later.
constexpr const char* kMixedMaterials[] = {
    "1029501 @m { 2509 = 2510 }", "1029501 @m { 2509 = 2511 }", "1029501 @m { 2509 = 2511 }", "1029501 @m { 2509 = 2513 }",
    "1029501 @m { 2509 = 2514 }", "1029501 @m { 2509 = 2616 }", "1058763 @m { }",
};
// A bare material that dealHostMaterial fills after loading. It is an array so that it reads like
// the other lists; writeText copies the one entry once for each thing.
constexpr const char* kHostMaterial[] = {"mat @m { }"};

// A macro, since only adjacent literals can be joined into the raw strings below. It is a 3 by 3
// grid of points under four quads, with eight uv numbers for each quad, a pair for each corner in
// the order of the quad's points: quad 0 3 4 1 starts with 0 1 for point 0, 0 .5 for point 3 and
// .5 .5 for point 4. Changing the polygons means changing the uv list in step.
#define BENT "points 9 { -40 0 -40 5 30 -40 40 0 -40 -40 20 3 4 8 2 40 20 0 -40 0 40 3 30 40 40 0 40 } " \
    "polygons 4 { 0 3 4 1 1 4 5 2 3 6 7 4 4 7 8 5 } " \
    "tag uvw { uv 4 { 0 1 0 .5 .5 .5 .5 1 .5 1 .5 .5 1 .5 1 1 0 .5 0 0 .5 0 .5 .5 .5 .5 .5 0 1 0 1 .5 } } "
// $p its place, $a an angle, $t its texture tag, $i its number. The box of smoke is made of whole cells, for it cuts off
// what is none.
constexpr const char* kThings[] = {
    R"(object cube "Cube $i" { position ($p) rotation ($a 0 0) 1100 = (70 70 70) $t })",
    R"(object sphere "Sphere $i" { position ($p) rotation ($a 20 0) 1110 = 38.0 1111 = 40 $t tag phong { } })",
    R"(object cylinder "Cylinder $i" { position ($p) rotation ($a 0 15) 5000 = 30.0 5005 = 75.0 $t tag phong { 1002 = 0.7 } })",
    R"(object disc "Disc $i" { position ($p) rotation (20 -40 0) 1160 = 10.0 1161 = 42.0 1300 = 5 $t })",
    R"(object polygon "Bent $i" { position ($p) rotation ($a 0 20) $t )" BENT "}",
    R"(object null "Pair $i" { position ($p) rotation ($a 0 0) $t object cube "Low $i" { 1100 = (60 20 60) position (0 -15 0) } object sphere "High $i" { 1110 = 22.0 1111 = 32 position (0 18 0) tag phong { } } })",
    R"(object cloner "Cloner $i" { position ($p) 3000 = 3 3001 = (0 24 0) object cube "Clone $i" { 1100 = (50 12 50) $t } })",
    R"(object 1050417 "Solid $i" { position ($p) rotation ($a 0 0) 1914 = 296 4100 = 60.0 4101 = 60.0 4102 = 60.0 4104 = 12.0 $t })",
    R"(object 1017305 "Hair $i" { position ($p) rotation ($a 0 0) 1100 = 3000 1103 = 40.0 1104 = 70.0 tag 1017729 { 1000 = @fur } })",
    R"(object "Lumora Scatter" "Scatter $i" { 10000 = @ground$i 10002 = 1 10004 = 60 object cube "Stone $i" { 1100 = (9 18 9) $t } } )"
    R"(object polygon "Hill $i" @ground$i { position ($p) rotation ($a 0 0) tag texture { 1010 = @floor 1004 = 6 } )" BENT "}",
    R"(object spline "Line $i" { position ($p) rotation ($a 0 0) points 4 { -40 -20 0 -10 40 20 20 -30 -20 40 30 0 } tag 1029603 { 1303 = 1 1305 = 6.0 1306 = 2.0 } $t })",
    R"(object emitter "Dust $i" { position ($p) tag 5630 { particles 3 { 3 -25 0 0 0 4 3 0 20 0 0 4 3 25 0 10 0 4 } } tag 1029603 { 1295 = 1 1300 = 14.0 } $t })",
    R"(object 1035792 "Smoke $i" { position ($p) 10031 = 1 10000 = (70 70 70) 10001 = 10.0 10024 = @smoke$i shader "Volume medium" @smoke$i { 2320 = @dark$i 2324 = @grey$i 2322 = 4.0 shader 1029504 @dark$i { 1200 = (0.8 0.6 0.4) } shader 1029504 @grey$i { 1200 = (0.5 0.5 0.5) } } })",
};

// ---- What is dealt of the nodes

constexpr Int32 kLeftOut[] = { // they need what a random tree does not give, or other things decide on them
    pluginId::RefShader, pluginId::CustomNode, pluginId::RenderPassAOV, pluginId::AOVNode, pluginId::NodeGraphTexture,
    pluginId::ImageTiles, pluginId::OslTexture, pluginId::CustomTexture, pluginId::SubtractTexture, pluginId::CustomValue,
    pluginId::ImageTexture, pluginId::CompositeTextureLayer, pluginId::ToonRampTexture, pluginId::InstanceHighlight, shaderType::vertexMapShader,
    shaderType::moGraphMultiShader, shaderType::moGraphColorShader, shaderType::layerShader,
};
// Dealt only in scenes whose seed is a multiple of four, see instances.
constexpr Int32 kCountInstances[] = {pluginId::RandomColor, pluginId::InstanceRange, pluginId::InstanceColor, pluginId::JitteredColorCorrection};
// dealValues leaves these ids alone in every node, whatever its type, for it compares nothing but
// the id.
constexpr Int32 kKept[] = {nodeEntry::bakeSize, nodeEntry::storedPreview, 2633, 2635, 2636, 1507, 1512, 1513, 2637};
// These two lists go to dealValues as its "only" argument: for tags, just the ids named here are
// dealt, and an id that the tag does not describe has no effect.
const std::vector<Int32> kOfLights = {1167, 1170, 1153, 1152, 1160, /* daylight: */ 1233, 1230, 1231, 1232, 1236, 1261, 1234, 1235, 1246, 1247, 1248};
const std::vector<Int32> kOfMeshes = {1282, 1283, 1284, 1288, 1290, 1297, 1317, 1318, 1323, 1324, 1296};

// clang-format on

template <std::size_t N>
Bool isIn(const Int32 (&list)[N], Int32 id) {
    // std::end stands for "not found", so the list needs no order.
    return std::ranges::find(list, id) != std::end(list);
}

// makeNew is called anew for each place found, so two "$c" in one text get two different colours.
// The searched text must not be empty.
void replaceAll(std::string& text, std::string_view from, const auto& makeNew) {
    for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos;) {
        const std::string made = makeNew();
        text.replace(at, from.size(), made);
        // Goes on behind the inserted text. "@m" becomes "@m3", which holds "@m" again, so
        // searching from the same place would never end.
        at += made.size();
    }
}

// Images of all kinds, also as tiles and sequence.
void copyImages(const std::filesystem::path& folder) {
    // LUMORA_EXAMPLES must be a string literal given by the build, since it is joined with "/tex"
    // at compile time.
    const std::filesystem::path images = LUMORA_EXAMPLES "/tex";
    // Without an option for existing files, copy throws when an image is already there, so each
    // scene needs a folder that holds none yet.
    std::filesystem::copy(images, folder, std::filesystem::copy_options::recursive);
    // Become wall_1.jpg to wall_4.jpg, the names that the tiled and the sequence materials count
    // on. The pictures differ from one number to the next, so that a wrong tile or frame can be
    // seen.
    const char* const kTiles[] = {"hills.jpg", "oak.jpg", "label.jpg", "hills.jpg"};
    for (std::size_t i = 0; i < std::size(kTiles); ++i)
        std::filesystem::copy(images / kTiles[i], folder / ("wall_" + std::to_string(i + 1) + ".jpg"));
}

} // namespace

// "mixed12" gives the word "mixed", the seed 12 and, as 12 is a multiple of 4, instances. A path
// such as "dir/scene.c4d" does not end in a digit and returns early with the members as they were
// initialised; a path that does end in digits gets the kind "file" from the last branch.
RandomScene::RandomScene(const std::string& name) : name(name) {
    // For a name made of digits alone, find_last_not_of returns npos, and adding 1 wraps to 0: the
    // word is then empty and the kind is "file".
    const std::size_t digits = name.find_last_not_of("0123456789") + 1;
    const std::string_view word = std::string_view(name).substr(0, digits);
    if (digits == name.size()) return;
    kind = word == "plain" ? plain : word == "mixed" ? mixed : word == "hosts" ? hosts : file;
    const int seed = std::atoi(name.c_str() + digits);
    // Seeded once, so the scene hangs on the order of the draws: one more or one fewer anywhere
    // shifts what all later ones yield, and a known seed then stands for another scene.
    random.seed(UInt32(seed));
    instances = seed % 4 == 0;
}

// Throws if the files cannot be copied or the scene cannot be loaded. The folder is made first,
// since copyImages creates just the last level, "tex".
void RandomScene::open(const std::string& folder) {
    std::filesystem::create_directories(folder);
    copyImages(folder + "/tex");
    const std::string path = folder + "/scene.c4d";
    // The images beside the scene are added to the examples; where both have a file of the same
    // name, skip_existing keeps the example.
    if (kind == file) {
        std::filesystem::copy(name, path);
        const std::filesystem::path images = std::filesystem::path(name).parent_path() / "tex";
        if (std::filesystem::exists(images))
            std::filesystem::copy(images, folder + "/tex",
                                  std::filesystem::copy_options::recursive |
                                      std::filesystem::copy_options::skip_existing);
    } else {
        // The stream is a temporary that closes at the end of the statement, so the whole text is
        // on disk before LoadFile reads it.
        std::ofstream(path) << writeText();
    }
    String error;
    if (!LoadFile(Filename(path), &error)) throw std::runtime_error(error.ToUtf8());
    // Plain scenes and files are complete as loaded; only the two other kinds get values
    // afterwards.
    if (kind != mixed && kind != hosts) return;
    BaseDocument& document = *GetActiveDocument();
    for (BaseObject* object = document.GetFirstObject(); object; object = object->GetNext())
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
            // The loop visits top-level objects and not their children. That is enough, as the
            // lights stand at the top and writeText puts "Look" on the outermost object of a
            // thing.
            if (tag->GetName() == "Light") dealValues(*tag, 0.4, kOfLights);
            if (tag->GetName() == "Look") dealValues(*tag, 0.4, kOfMeshes);
        }
    for (BaseMaterial* material = document.GetFirstMaterial(); material; material = material->GetNext()) {
        // writeText names the dealt materials "Material 0", "Material 1" and so on; this leaves
        // "Floor" and "Fur" as they are written in the head.
        if (!material->GetName().ToUtf8().starts_with("Material")) continue;
        if (material->GetType() == materialType::standardMaterial) {
            dealHostMaterial(*material);
        } else {
            // Values come before inputs, so the shaders linked by dealInputs are not part of what
            // dealValues goes through. Depth 2 allows three levels of shaders below the material.
            dealValues(*material, 0.3);
            dealInputs(*material, 0.25, 2);
        }
    }
}

// ---- The text

std::string RandomScene::fill(std::string text, const std::string& place, Int32 number, const std::string& tag) {
    const std::string digits = std::to_string(number);
    char word[80];
    // Must come first: the tag text itself holds "@m", which is only filled in further down.
    replaceAll(text, "$t", [&] { return tag; });
    replaceAll(text, "$p", [&] { return place; });
    replaceAll(text, "$i", [&] { return digits; });
    // Also hits the longer labels that begin the same way: for number 3, "@m" becomes "@m3" and
    // "@ma" becomes "@m3a". This keeps the inner shaders of different materials apart.
    replaceAll(text, "@m", [&] { return "@m" + digits; });
    replaceAll(text, "$a", [&] { return std::to_string(pick(90)); });
    replaceAll(text, "$r", [&] { return std::to_string(between(0.05, 0.5)); });
    replaceAll(text, "$c", [&] {
        const Vector color = dealColor();
        std::snprintf(word, sizeof word, "(%.3f %.3f %.3f)", color.x, color.y, color.z);
        return std::string(word);
    });
    return text;
}

// Gives an animation track with two keys, either turning or moving the thing. A move starts at the
// thing's own place and ends up to 150 to either side and less than 100 higher, with z unchanged:
// from (0 60 50) it may go to (-150 60 50) or (149 159 50).
std::string RandomScene::writeMotion(Int32 x, Int32 y, Int32 z) {
    const auto place = [](Int32 x, Int32 y, Int32 z) {
        return "(" + std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z) + ") ";
    };
    if (chance(0.5)) return "animate rotation { at 0 30 = (0 0 0) at 4 30 = " + place(Int32(pick(5)) - 2, 0, 1) + "} ";
    return "animate position { at 0 30 = " + place(x, y, z) +
           "at 4 30 = " + place(x + Int32(pick(300)) - 150, y + Int32(pick(100)), z) + "} ";
}

std::string RandomScene::writeText() {
    // 6 stands here three times among eight entries and so is dealt in three of eight cases.
    constexpr Int32 kProjections[] = {6, 6, 6, 0, 1, 2, 3, 5};
    constexpr Int32 kCount = 6;
    // Decided once for the scene, as the camera tag and the motion of the things belong together.
    // As && stops early, a plain scene makes no draw here.
    const Bool blurred = kind != plain && chance(0.3);
    std::string text = kHead;
    text += R"(object camera "Camera" @camera { position (0 190 -560) rotation (0 -18 0) 500 = 44.0 )";
    text += blurred ? "tag 1029524 { 1448 = 1 1449 = 0.05 1451 = 2 } }\n" : "}\n";
    text += std::string(kLights[pick(std::size(kLights))]) + "\n";
    // Copies, because entries are taken out as they are dealt: no template turns up twice in a
    // scene. Each list therefore needs at least kCount entries; the mixed materials have seven for
    // six places, and the host's single one is repeated.
    std::vector<std::string> things(std::begin(kThings), std::end(kThings)), materials;
    if (kind == plain) materials.assign(std::begin(kMaterials), std::end(kMaterials));
    if (kind == mixed) materials.assign(std::begin(kMixedMaterials), std::end(kMixedMaterials));
    if (kind == hosts) materials.assign(kCount, kHostMaterial[0]);
    for (Int32 i = 0; i < kCount; ++i) {
        const auto deal = [&](std::vector<std::string>& from) {
            const std::size_t at = pick(from.size());
            std::string dealt = from[at];
            from.erase(from.begin() + std::ptrdiff_t(at));
            return dealt;
        };
        const std::string number = std::to_string(i);
        std::string material = deal(materials);
        // The name goes between type and label, as in 1029501 "Material 2" @m. The first " @m" is
        // the label of the material itself, since those of its shaders come later in the text.
        material.insert(material.find(" @m"), " \"Material " + number + "\"");
        text += "material " + fill(material, "", i) + "\n";

        // Two rows of three: x is -130, 0 or 130, and z is -100 for the first row and 50 for the
        // second. Number 4 stands at (0 60 50).
        const Int32 x = -130 + i % 3 * 130, y = 60, z = i / 3 * 150 - 100;
        std::string thing = deal(things);
        const std::string motion = blurred && chance(0.6) ? writeMotion(x, y, z) : "";
        // The last brace closes the last top-level object of the template, so a track lands on the
        // whole "Pair" and not on a child, and for the scatter on its "Hill".
        thing.insert(thing.rfind('}'), motion);
        // A thing that moves has a 1029603 tag in any case, either from its template or added
        // here; one that stands still gets it in three of ten cases. Templates that bring their
        // own are left out, so that no thing has two.
        if (kind != plain && thing.find("tag 1029603") == std::string::npos && (!motion.empty() || chance(0.3)))
            thing.insert(thing.rfind('}'), "tag 1029603 \"Look\" { } ");
        const std::string place = std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z);
        const std::string projection = std::to_string(kProjections[pick(std::size(kProjections))]);
        // "@m" is replaced together with the thing's text under the same number, so thing i wears
        // material i. Hair and smoke have no "$t" and take no notice of it.
        std::string tag = "tag texture { 1010 = @m 1004 = " + projection;
        if (kind != plain) tag += " 1014 = " + std::to_string(between(0.5, 3)) + " 1013 = 0.2";
        text += fill(thing, place, i, tag + " }") + "\n";
    }
    return text;
}

// ---- Values and shaders

const char* RandomScene::dealImage() {
    // Bare names of files that copyImages has put into the "tex" folder of the scene.
    constexpr const char* kImages[] = {"label.jpg", "hills.jpg", "oak.jpg"};
    return kImages[pick(std::size(kImages))];
}

// Returns an empty GeData for types it does not deal, which dealValues takes as "leave as it is".
// A vector is scaled by a single factor: it keeps its direction, and a zero vector stays zero.
GeData RandomScene::dealValue(const DescriptionElement& element, const GeData& old) {
    const BaseContainer& settings = element.settings;
    switch (element.id[0].dtype) {
    case dataType::typeBool:
        return GeData(Bool(pick(2)));
    case dataType::typeColor:
        return GeData(dealColor());
    case dataType::typeVector:
        return GeData(old.GetVector() * between(0.5, 1.5));
    case dataType::typeInt32:
        // An integer with a list of choices gets one of their ids, since numbers between them may
        // mean nothing. Without choices it falls through to the range below.
        if (const BaseContainer* choices = settings.GetContainerInstance(descKey::choices);
            choices && choices->GetCount())
            return GeData(choices->GetIndexId(Int32(pick(std::size_t(choices->GetCount())))));
        [[fallthrough]];
    case dataType::typeFloat:
        break;
    default:
        return {};
    }
    // Each bound comes from the slider, else from the field, else it is the old value. With no
    // bounds at all, low equals high, which the next test catches.
    const Float start = old.GetFloat();
    const auto limit = [&](Int32 slider, Int32 field) {
        return settings.GetFloat(slider, settings.GetFloat(field, start));
    };
    Float low = limit(descKey::sliderMinimum, descKey::minimum), high = limit(descKey::sliderMaximum, descKey::maximum);
    constexpr Float kWidest = 1000;
    // Without a usable range the old value sets one: 10 gives 4 to 18, and 0 gives 0 to 1. The
    // same goes for ranges wider than 1000, where an even draw would mostly give extreme values.
    if (low >= high || high - low > kWidest) low = start * 0.4, high = start != 0 ? start * 1.8 : 1;
    // The added 1 makes the upper end reachable: for 4 to 18 this is 4 + pick(15).
    if (element.id[0].dtype == dataType::typeInt32)
        return GeData(Int32(low) + Int32(pick(std::size_t(high - low) + 1)));
    // With an old value of 10 and a range of 0 to 100, this narrows it to 5 to 16. The outer max
    // keeps high from falling below low.
    if (start != 0 && chance(0.6)) // near the start value, which mostly is a sane one
        low = std::max(low, start * 0.5), high = std::max(low, std::min(high, start * 1.6));
    return GeData(between(low, high));
}

// Each described value is dealt with the chance given by share; an empty "only" lets all ids
// through. The selector is left out because it decides which inputs a node has, and so is set by
// the text or by dealShader.
void RandomScene::dealValues(BaseList2D& node, Float share, const std::vector<Int32>& only) {
    AttributeView view({&node});
    const nodes::Node* table = nodes::findForBox(node.GetType());
    const nodes::Row* selector = table ? nodes::findSelector(*table) : nullptr;
    std::vector<std::pair<DescID, GeData>> values;
    for (const DescriptionElement& element : view.describe().GetElements()) {
        const Int32 id = element.id.GetId();
        // The chance is drawn last, so values that are left out anyway use up no random number.
        if (isIn(kKept, id) || (selector && selector->value == id) ||
            (!only.empty() && std::ranges::find(only, id) == only.end()) || !chance(share))
            continue;
        GeData value = dealValue(element, view.read(element.id));
        if (!value.IsEmpty()) values.emplace_back(element.id, std::move(value));
    }
    // Set only after all have been read: changing a value while walking the description could
    // alter what is described, and each new value should start from the node as it was.
    for (const auto& [id, value] : values) node.SetParameter(id, value);
}

// Makes a shader that fits one of the wanted categories, hands it to the owner and fills it.
// Linking it to an input is left to the caller. Returns null if no node fits.
BaseShader* RandomScene::dealShader(BaseList2D& owner, UInt32 categories, Int32 depth) {
    const auto add = [&](Int32 type) {
        BaseShader* shader = BaseShader::Alloc(type);
        if (shader) owner.InsertShader(shader);
        return shader;
    };
    // A leaf, which ends the tree: half of them images, a quarter each of the two plain kinds.
    // Textures always end here at depth 0; other categories still get a node from the list below,
    // but one without dealt inputs.
    if ((categories & NODECAT_TEXTURE) && (depth <= 0 || chance(0.25))) {
        const Int32 type = chance(0.5)   ? pluginId::ImageTexture
                           : chance(0.5) ? pluginId::RgbSpectrum
                                         : pluginId::FloatTexture;
        BaseShader* shader = add(type);
        if (type == pluginId::ImageTexture)
            shader->SetParameter(nodes::imageTexture::fileText, String(dealImage()));
        else
            dealValues(*shader, 1);
        return shader;
    }
    std::vector<Int32> types;
    // A type qualifies if it has a node table, shares at least one category bit with those wanted
    // and is not left out. Types that need counted instances join only when the seed allows them.
    for (const NodeClass* each : nodeClasses(baseType::shader)) {
        const nodes::Node* table = nodes::findForBox(each->type);
        if (table && (nodes::boxCategory(*table) & categories) && !isIn(kLeftOut, each->type) &&
            (instances || !isIn(kCountInstances, each->type)))
            types.push_back(each->type);
    }
    BaseShader* shader = types.empty() ? nullptr : add(one(types));
    if (!shader) return nullptr;
    // The table is there for certain, as the list above took only types that have one. The
    // selector is set before dealInputs, which reads it to see which inputs apply.
    if (const nodes::Row* selector = nodes::findSelector(*nodes::findForBox(shader->GetType()));
        selector && !selector->choices.empty())
        shader->SetParameter(selector->value, selector->choices[pick(selector->choices.size())].id);
    dealValues(*shader, 0.5);
    // The depth falls by one with each level, which is what ends the recursion between dealShader
    // and dealInputs.
    if (depth > 0) dealInputs(*shader, 0.9, depth - 1);
    return shader;
}

void RandomScene::dealInputs(BaseList2D& owner, Float share, Int32 depth) {
    const nodes::Node* table = nodes::findForBox(owner.GetType());
    if (!table) return;
    const nodes::Row* selector = nodes::findSelector(*table);
    // Read from the node's container, so it must already be set. A node without a selector counts
    // as 0 in the conditions of its rows.
    const Int32 kindOfNode = selector ? owner.GetDataInstance()->GetInt32(selector->value) : 0;
    for (const nodes::Row& row : table->rows) {
        // Skips rows without a link and inputs that are not both sent and described for the node's
        // present kind.
        if (row.link < 0 || !row.when.sent.has(kindOfNode) || !row.when.described.has(kindOfNode)) continue;
        const UInt32 accepted = nodes::acceptedCategories(row);
        const Bool isTexture = accepted & NODECAT_TEXTURE;
        // Inputs that take no textures are filled a third as often: a share of 0.9 becomes 0.3.
        // Those that accept anything, or nothing but material layers, are passed over.
        if (accepted == kAnyCategory || accepted == NODECAT_MATERIALLAYER || !chance(isTexture ? share : share / 3))
            continue;
        // Without a fitting shader the input stays as it was.
        if (BaseShader* shader = dealShader(owner, accepted, depth)) owner.SetParameter(row.link, BaseLink(shader));
    }
}

// ---- Materials of the host

void RandomScene::dealHostShader(BaseList2D& owner, Int32 link, Int32 depth) {
    // The first four take no inputs, and a 0 among the inputs means there is none. A new shader
    // without inputs belongs among those four, and the 4 in the pick below must follow.
    constexpr struct {
        Int32 type, inputs[2] = {};
    } kShaders[] = {
        {shaderType::colorShader},
        {shaderType::bitmapShader},
        {shaderType::noiseShader},
        {shaderType::gradientShader},
        {shaderType::filterShader, {filterShaderParam::inputLink}},
        {shaderType::colorizerShader, {colorizerShaderParam::inputLink}},
        {shaderType::fusionShader, {fusionShaderParam::blendLink, fusionShaderParam::baseLink}},
    };
    // At depth 0 just the four without inputs can be dealt, so the recursion ends. From depth 2
    // there are at most three levels.
    const auto& [type, inputs] = kShaders[pick(depth > 0 ? std::size(kShaders) : 4)];
    BaseShader* shader = BaseShader::Alloc(type);
    owner.InsertShader(shader);
    // Linked after it has been inserted, so that the owner already holds the shader the link
    // points to.
    owner.SetParameter(link, BaseLink(shader));
    if (type == shaderType::colorShader) shader->SetParameter(colorShaderParam::color, dealColor());
    if (type == shaderType::noiseShader) shader->SetParameter(noiseShaderParam::globalScale, between(0.5, 4));
    if (type == shaderType::bitmapShader) shader->SetParameter(bitmapShaderParam::file, Filename(dealImage()));
    for (const Int32 input : inputs)
        if (input) dealHostShader(*shader, input, depth - 1);
}

void RandomScene::dealHostMaterial(BaseMaterial& material) {
    using namespace standardParam;
    // A 0 marks a parameter that the channel does not have; alpha, for one, has nothing but its
    // link. The share is the chance that the channel is on.
    constexpr struct {
        Int32 channel;
        Float share;
        Int32 color, brightness, mix, link;
    } kChannels[] = {
        {materialChannel::color, 0.85, color, colorBrightness, colorMix, colorLink},
        {materialChannel::luminance, 0.15, luminance, luminanceBrightness, luminanceMix, luminanceLink},
        {materialChannel::transparency, 0.2, transparency, transparencyBrightness, transparencyMix, transparencyLink},
        {materialChannel::alpha, 0.15, 0, 0, 0, alphaLink},
        {materialChannel::bump, 0.2, 0, bumpStrength, 0, bumpLink},
    };
    for (const auto& each : kChannels) {
        const Bool on = chance(each.share);
        // Also set when off, so that the result does not hang on which channels a new material
        // starts with.
        material.SetChannelState(each.channel, on);
        if (!on) continue;
        if (each.color) material.SetParameter(each.color, dealColor());
        if (each.brightness) // "Material Convert" counts that of the colour twice
            material.SetParameter(each.brightness, each.brightness == colorBrightness ? 1 : 0.8);
        // Half of the channels that are on keep their plain values; the mix matters for those with
        // a shader, so it is dealt after this.
        if (!chance(0.5)) continue;
        dealHostShader(material, each.link, 2);
        if (each.mix) material.SetParameter(each.mix, chance(0.5) ? 1.0 : between(0.2, 0.8));
    }
    // No layers in half of the materials, else one or two. The reflectance channel is on exactly
    // when there are some.
    const std::size_t layers = chance(0.5) ? 0 : 1 + pick(2);
    material.SetChannelState(materialChannel::reflectance, layers > 0);
    for (std::size_t i = 0; i < layers; ++i) {
        using namespace reflectionLayer;
        constexpr Int32 kTypes[] = {0, 1, 2, 3, 5, 6, 7};
        // The layer's id is the base of its parameters: each one below is reached by adding its
        // offset to it, and a material with two layers has two such bases.
        const Int32 at = material.AddReflectionLayer("Layer", chance(0.75) ? layerActive : 0).GetDataID();
        // A braced list is evaluated from left to right, so its draws come in a fixed order. color
        // is written in full because standardParam, also in use here, has one of that name.
        const std::pair<Int32, GeData> values[] = {{reflectionLayer::type, kTypes[pick(std::size(kTypes))]},
                                                   {roughness, between(0, 1)},
                                                   {reflectionLayer::color, dealColor()},
                                                   {brightness, between(0.3, 1)},
                                                   {mix, 1.0},
                                                   {opacityColor, Vector(1)},
                                                   {opacityBrightness, between(0.3, 1)},
                                                   {opacityMix, 1.0},
                                                   {fresnelMode, Int32(pick(3))},
                                                   {fresnelIndex, between(1.2, 2.5)}};
        for (const auto& [id, value] : values) material.SetParameter(at + id, value);
        // Depth 1 gives at most two levels of shaders, one fewer than in the channels.
        if (chance(0.3)) dealHostShader(material, at + reflectionLayer::link, 1);
    }
}
