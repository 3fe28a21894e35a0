#include "manual/pages.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/setting.h"

namespace manual {

using namespace nodes;
using namespace materialType;
using namespace shaderType;
using namespace pluginId;

constexpr Int32 kKind = universalMaterial::kind;

// clang-format off

static const Page kWindows[] = {
    {.file = "LumoraRenderforCinema4D.html", .title = "First steps", .text = "From a scene to its picture:",
     .steps = {"Choose \"Lumora Live Viewer\" from the Lumora menu.",
               "Press \"Send Scene\", the first button of its toolbar: the scene renders. Without lamps or a sky it lies in even light.",
               "Choose \"Objects > Lights > Lumora Daylight\" in the viewer's menu: a sun and its sky give things their shape.",
               "Choose \"PT\" in place of \"DL\" in the toolbar: light goes from thing to thing as in life. \"DL\" is quicker, and simpler.",
               "Choose a material from \"Materials > Create\", and drag it from the host's materials onto an object in the picture.",
               "Change its colour: the picture follows, as it does whatever you edit.",
               "Press \"Open Settings\" in the toolbar, and set \"Max. samples\" to 500: the 16000 that path tracing starts with can take hours.",
               "For the finished picture choose \"Lumora Renderer\" in the render settings of the document, and render into the picture viewer."},
     .notes = {{"If",
                {{"Lamps should light the scene", "They are in the menu of the daylight, and shine along their Z axis. The even light stays until you choose a dark \"Default environment color\" under \"Settings > Env.\" in the settings window."}}}}},
    {.file = "lmrdlg.html", .title = "Live viewer",
     .text = "The engine's picture of the document that was sent. Its menus save images and passes, store pictures for comparison, make lamps and objects, and export packages.",
     .toolbar = true, .window = "viewer.jpg",
     .notes = {{"Fields beside the buttons",
                {{"HDR/sRGB", "How the picture comes from the engine: with 8 bits, with all its brightness, or in a colour space for other programs. \"OCIO\" shows the view that the settings window names under \"Camera Imager > OCIO\"."},
                 {"PT", "The kernel that renders: direct lighting, path tracing, PMC and photons, or a fact such as depth and normals."},
                 {"Scale", "How large the picture shows, unless it has its own size. While the resolution is locked, another \"Scale\" stands before it: the part of the final size that is rendered."},
                 {"Image1", "The stored pictures, as soon as there are any: the chosen one is that which \"Compare\" lays beside the present one."}}},
               {"Mouse",
                {{"Wheel", "Zooms where the pointer is."},
                 {"Middle button", "Moves the picture in the window."},
                 {"Right button", "A menu for what lies under the pointer: its material, object and focus."},
                 {"Alt and left button", "Turns the camera around the place under the pointer."},
                 {"Alt and middle button", "Moves the camera sideways, up and down."},
                 {"Alt and right button, Alt and wheel", "Moves the camera closer or away."},
                 {"Shift and left button", "Selects the object, and moves it when you drag."},
                 {"Ctrl and left button", "Selects the material and remembers it."},
                 {"Ctrl and right button", "Gives the remembered material to the object."},
                 {"Ctrl and middle button", "Makes this place sharp."},
                 {"Left button, with a region on", "Draws the region anew."},
                 {"Left button, while comparing", "Moves the line between the two pictures; a double click turns it."},
                 {"Drop", "A material, an image, a volume or a package lands on the object or in the scene."}}},
               {"Keys, with the pointer over the picture",
                {{"P", "Shows place and colour of the pixel under the pointer."},
                 {"D", "Holds all updates back, and lets them through again."},
                 {"G, L, C, M", "The same for geometry, lamps, the camera or materials alone."},
                 {"Esc", "Stops while a scene is being sent."}}},
               {"Menu \"Materials\"",
                {{"Material Convert", "Puts Lumora materials in the place of those that are selected, on all objects. The host's former ones stay in its list."},
                 {"Remove Unused Materials", "Takes away all that no object has."},
                 {"Remove duplicated material", "Keeps one of those that are equal."}}},
               {"Menu \"Options\"",
                {{"Hold updates", "The picture stays as it is while you edit, until you switch this off."},
                 {"Check paint textures", setting::kNoEffect}}}}},
    {.file = "LiveViewerSettings.html", .title = "Settings window", .text = "The tabs hold the kernel, the camera imager, post-processing, the environment and the options of the module. Settings belong to the document and are saved with it; presets carry them to others. What you change shows in the running picture at once.",
     .window = "settings.png", .lists = "settings"},
    {.file = "NODEEDITOR.html", .title = "Node editor", .text = "Materials, textures, tags and objects as boxes, joined by wires. Boxes that belong together can be folded into a group.",
     .window = "nodes.png",
     .notes = {{"List at the left edge",
                {{"Drag from the list", "Makes a node where you drop it. On a pin or a wire it is connected at once."},
                 {"Coloured buttons above it", "Hide one kind of nodes, or show it again. The right button shows this kind alone."},
                 {"\"Search\"", "Lists only the nodes whose name holds the text, with its capitals: \"Turb\" finds \"Turbulence\"."},
                 {"Pointer at the left edge", "Brings the list back when it has made room for the boxes."}}},
               {"Boxes",
                {{"Left button", "Selects a box and moves it. With Shift others join in, and all that feeds them comes along."},
                 {"Click on one of several selected boxes", "Keeps them all. To have just this one, click the empty canvas first."},
                 {"Left button on the empty canvas", "Selects what lies in the frame that you pull."},
                 {"Ctrl and left button", "Copies the selected boxes to where you drop them."},
                 {"Alt, while a box moves", "Puts it into the wire below it. Pulled up or down out of its chain, it is deleted."},
                 {"Ctrl, Alt and left button", "Takes a material to an object in the live viewer."},
                 {"Right button", "A menu of what can be done to the boxes; on the empty canvas, of all nodes."},
                 {"\"Group items\" in that menu", "Folds the selected boxes into one. \"Show group content\" opens it: what is wired to the points at the right edge leads outside."}}},
               {"Wires",
                {{"Drag from a pin", "Pulls a wire: drop it on another pin, or on the canvas to search for a node that fits."},
                 {"Drag from an input with a wire", "Moves the end of the wire, or takes it away on the empty canvas."},
                 {"Click in the middle of a wire", "Searches for a node to put into it."},
                 {"Double click on a wire", "Takes it away."}}},
               {"View",
                {{"Wheel, Alt and right button", "Zooms."},
                 {"Middle button", "Moves the canvas."},
                 {"H, S", "Shows all boxes, or the selected ones."}}},
               {"Keys",
                {{"Tab, Space", "Opens the search for nodes."},
                 {"D", "Shows the selected texture alone in the live viewer, and all again."},
                 {"Ctrl+A, Ctrl+C, Ctrl+V", "Selects all, copies and pastes, also into another document."},
                 {"Delete", "Removes what is selected."},
                 {"Ctrl+Z, Ctrl+Y", "Takes back the last edit, and does it again."},
                 {"Ctrl+F1", "Help on the selected box."}}}}},
    {.file = "LightManager.html", .title = "Light manager", .text = "All lamps, skies and glowing materials of the scene, sorted by light pass: e is the environment, s the sun, 1 to 8 hold the lamps. The light of a pass can have an image of its own in final frames.",
     .notes = {{"List",
                {{"Click on a light", "Selects it in the host too; \"Attributes\" shows all its parameters beside the list."},
                 {"Click on a check mark", "Switches it for all selected lights."},
                 {"Drag in a number", "Changes it, and the picture follows. A click lets you type it."},
                 {"Drag onto a pass", "Puts the light there. Lamps of the host need the tag \"Lumora LightTag\" for it: with \"Use light color\" and a \"Power\" of 1 they shine as before."},
                 {"Double click on a title", "Chooses the columns."}}},
               {"Objects of the selected pass",
                {{"Included objects", "Those that its lights reach. Only objects with an object tag are listed; all others are lit by every pass."},
                 {"Excluded objects", "Drop an object with an object tag here, and the pass no longer lights it. It leaves both lists; drop it on \"Included objects\" to light it again."}}}}},
    {.file = "TextureManager.html", .title = "Texture manager", .text = "Every image of the document with its place on the disk and the graphics memory that it takes. A red cross marks a file that is missing or no picture.",
     .notes = {{"Below the list",
                {{"Filter", "Lists only files whose name holds the text, and images above, of or below a size."},
                 {"Replace", "Changes a part of the names of all files in the list, as after a move to another folder. \"New File Path\" shows what they will be."},
                 {"Update List", "Looks for textures, files and edits anew. \"Auto Update\" in the menu does so after each edit."}}}}},
    {.file = "AovManager.html", .title = "AOV manager", .text = "The passes of final frames: images of single facts, such as reflections, depth or masks. \"Render passes\" in the settings of the Lumora Renderer switches them on and says where they are saved.",
     .topic = helpTopic::renderPasses,
     .notes = {{"Mouse",
                {{"Double click on the left", "Adds this pass."},
                 {"Click on the right", "Selects a pass and shows its parameters."},
                 {"Drag on the right", "Changes the order."},
                 {"Right button", "Copies and pastes passes, also into another document."}}},
               {"Presets",
                {{"Load", "Adds the passes of the preset."},
                 {"Save", "Makes a preset of the selected passes, for all documents."}}}}},
    {.file = "Export.html", .title = "Saving and exporting", .text = "From the menu \"File\" of the live viewer.",
     .notes = {{"Pictures",
                {{"Save image as", "The picture as it stands."},
                 {"Save image sequence", "Renders the frames of the animation in the live viewer, and saves each."},
                 {"Save render passes", "The picture and its passes as layers of one file."}}},
               {"Scenes",
                {{"Save project", "The scene in a folder of its own, with all images and other files that it uses: it looks the same on any machine. You work on with the saved scene."},
                 {"Package (ivex)", "The scene in one file, for the engine's own program and for package loaders in other scenes."},
                 {"Animated package (ivex)", "The same with all frames. What moves in it does not blur."},
                 {"Standalone scene (lms)", "The scene for the engine's own program. \"Import standalone scene\" brings materials back."}}}}},
};

static const Page kSettings[] = {
    {.file = "dl.html", .title = "Direct lighting", .text = "Quick pictures: light that comes straight from lamps and sky, with ambient occlusion or a few simple bounces in place of true global illumination.", .settings = {13025}},
    {.file = "pt.html", .title = "Path tracing", .text = "Light as it travels, bounce by bounce. The right choice for final pictures of most scenes.", .settings = {13028}},
    {.file = "ph.html", .title = "Photon tracing", .text = "Path tracing that also sends light out from the lamps, for sharp caustics behind glass and in water.", .settings = {13031}},
    {.file = "pmc.html", .title = "PMC", .text = "Explores the paths around those that brought much light. Slow to begin, strong where light enters through small openings.", .settings = {13032}},
    {.file = "deep.html", .title = "Info channels", .text = "Shows facts instead of light: normals, depth, positions, ids, texture coordinates.", .settings = {13027}},
    {.file = "ci.html", .title = "Camera imager", .text = "From light to a picture: exposure, colour response, white balance, noise removal and colour tables. Nothing is rendered anew when these change.", .settings = {1224, 13038, 13039, 13036, 13034}},
    {.file = "post.html", .title = "Post-processing", .text = "Glow and glare around what is very bright.", .settings = {13037}},
    {.file = "set-env.html", .title = "Environment", .text = "The light that surrounds a scene without a sky of its own. A sky object with an environment tag, or a daylight tag, replaces it.", .settings = {13010}},
    {.file = "set-c4d.html", .title = "C4D shaders", .text = "The host's own shaders that have no counterpart in the engine are baked to images. Here you choose how large these are; a shader can have a size of its own.", .settings = {13116}},
    {.file = "set-dev.html", .title = "Devices", .text = "Which graphics cards render, which ones show their work, and which ones leave time for the rest of the program. Changes hold for all documents.",
     .notes = {{"Of each card",
                {{"Available devices", "It renders."},
                 {"Use priority", "It follows \"Render priority\": when that is low, it leaves time for the rest of the program."},
                 {"Image", "It turns the light into the picture, with exposure and colours."},
                 {"Denoise", "It smooths away noise."}}}}},
    {.file = "set-oth.html", .title = "Options", .text = "These belong to the module and not to a document.", .options = true},
    {.file = "LumoraRenderer.html", .title = "Lumora Renderer", .text = "The settings of final frames in the render settings of a document: how long a frame may take, which passes are made and where they are saved, motion blur, and what happens to the host's own post effects.", .type = pluginId::VPrenderer},
};

static const Page kMaterials[] = {
    {.file = "LumoraMaterial.html", .title = "Lumora material", .text = "One material for most surfaces. \"Material type\" decides which of its channels show.", .type = LumoraMaterial, .gallery = true},
    {.file = "DiffuseMaterial.html", .title = "Diffuse material", .text = "Matt surfaces without a reflection: plaster, chalk, paper.", .type = LumoraMaterial, .parameter = kKind, .value = materialKind::diffuse},
    {.file = "GlossyMaterial.html", .title = "Glossy material", .text = "A matt ground under a shine: painted wood, plastics, leather.", .type = LumoraMaterial, .parameter = kKind, .value = materialKind::glossy},
    {.file = "SpecularMaterial.html", .title = "Specular material", .text = "Clear or tinted glass and liquids. A medium gives it a colour that grows with depth.", .type = LumoraMaterial, .parameter = kKind, .value = materialKind::specular},
    {.file = "MetallicMaterial.html", .title = "Metallic material", .text = "Bare metals, with their true index of refraction where you know it.", .type = LumoraMaterial, .parameter = kKind, .value = materialKind::metallic},
    {.file = "ToonMaterial.html", .title = "Toon material", .text = "Flat steps of tone and drawn outlines. Toon ramps decide where the steps lie.", .type = LumoraMaterial, .parameter = kKind, .value = materialKind::toon},
    {.file = "UniversalMaterial.html", .title = "Universal material", .text = "All that the others can do in one: from matt to metal to glass, with coating, sheen and a thin film.", .type = LumoraMaterial, .parameter = kKind, .value = materialKind::universal},
    {.file = "StandardSurface.html", .title = "Standard surface", .text = "The open standard of the film industry: the same numbers give the same look in other programs.", .type = StandardSurface},
    {.file = "HairMaterial.html", .title = "Hair material", .text = "For hair and fibres: by colour, or by the pigments of real hair.", .type = HairMaterial},
    {.file = "LumoraMixMaterial.html", .title = "Mix material", .text = "Two materials, blended by an amount or a texture.", .type = LumoraMixMaterial},
    {.file = "BlendMaterial.html", .title = "Composite material", .text = "Several materials over each other, each with a mask of its own. What you add shows as soon as its mask is above 0.", .type = LumoraBlendMaterial},
    {.file = "LayeredMaterial.html", .title = "Layered material", .text = "A base with layers of coating, metal, sheen or paint over it.", .type = LumoraLayeredMaterial},
    {.file = "LumoraPortal.html", .title = "Portal material", .text = "Put it on a plane in a window: the engine then looks for daylight there, and rooms become clear sooner.", .type = LumoraPortal},
    {.file = "ClippingMaterial.html", .title = "Clipping material", .text = "Cuts away whatever lies inside the object that bears it.", .type = ClippingMaterial},
    {.file = "ShadowCatcherMaterial.html", .title = "Shadow catcher material", .text = "Shows nothing but the shadows that fall on it, ready to be laid over a photograph. In the settings of the kernel, \"Alpha channel\" must be on for that and \"Keep environment\" off.", .type = ShadowCatcherMaterial},
    {.file = "OtherMaterials.html", .title = "Materials of the host and of other renderers", .text = "They render without being converted. \"Material Convert\" in the viewer's menu \"Materials\" makes Lumora materials of those that you selected: these have more to set.",
     .notes = {{"What is kept",
                {{"Materials of the host", "Colour, glow, transparency, layers of reflection, bump and normals, alpha and displacement, with their textures."},
                 {"Materials of V-Ray", "Colour, transparency, reflection or highlights with their gloss, bump and normals, with their textures. Of the refraction only the image counts: it cuts the surface out. Glass becomes clear glass."},
                 {"Hair material of the host", "Its colour at the root, or its texture. It cannot be converted: create a \"Lumora Hair Material\" for more."},
                 {"All others", "Nothing but their name: they are plain grey."}}}}},
};

static const Page kParts[] = {
    {.file = "LumoraSubMaterial.html", .title = "Sub material", .text = "A material within a composite material.", .type = LumoraSubMaterial},
    {.file = "MaterialLayer.html", .title = "Material layer", .text = "One layer of a layered material: diffuse, specular, metallic or sheen.", .type = MaterialLayer},
    {.file = "RoundEdges.html", .title = "Round edges", .text = "Makes hard edges catch light as if they were rounded, without more polygons.", .type = RoundEdges},
    {.file = "LumoraDisplacement.html", .title = "Displacement", .text = "Moves the surface by a texture: along its normals, or by a vector.", .type = LumoraDisplacement},
    {.file = "DisplacementMixer.html", .title = "Vertex displacement mixer", .text = "Adds up several displacements, each with a weight.", .type = DisplacementMixer},
    {.file = "AbsorptionMedium.html", .title = "Absorption medium", .text = "Takes light away on its path through the object: tinted glass, juice.", .type = AbsorptionMedium},
    {.file = "ScatteringMedium.html", .title = "Scattering medium", .text = "Sends light astray inside the object: milk, wax, fog.", .type = ScatteringMedium},
    {.file = "RandomWalkMedium.html", .title = "Random walk medium", .text = "Light under the surface by colour and depth: skin, marble, fruit.", .type = RandomWalkMedium},
    {.file = "VolumeMedium.html", .title = "Volume medium", .text = "Smoke and fire from the grids of a volume.", .type = VolumeMedium},
    {.file = "StandardVolume.html", .title = "Standard volume medium", .text = "Smoke and fire with the numbers of the open standard.", .type = StandardVolume},
    {.file = "VolumeGradient.html", .title = "Volume ramp", .text = "Turns the values of a volume's grid into colours.", .type = VolumeGradient},
    {.file = "BlackBodyEmission.html", .title = "Blackbody emission", .text = "Light with the colour of a temperature: 2,700 K is a bulb, 6,500 K the day.", .type = BlackBodyEmission},
    {.file = "TextureEmission.html", .title = "Texture emission", .text = "Light with the colour of a texture: screens, signs, lamps.", .type = TextureEmission},
    {.file = "SpotlightDistribution.html", .title = "Spotlight distribution", .text = "Bundles the light of an emission to a cone.", .type = SpotlightDistribution},
};

static const Page kValues[] = {
    {.file = "RgbSpectrum.html", .title = "Rgb spectrum", .text = "One colour.", .type = RgbSpectrum},
    {.file = "GaussianSpectrum.html", .title = "Gaussian spectrum", .text = "A colour by its wavelength, from a pure tone to white.", .type = GaussianSpectrum},
    {.file = "FloatTexture.html", .title = "Float texture", .text = "One number.", .type = FloatTexture},
    {.file = "CustomValue.html", .title = "Custom value", .text = "A number, a vector or a switch that several nodes can share.", .type = CustomValue},
    {.file = "AttributeTex.html", .title = "Attribute", .text = "Reads a vertex map or a vertex colour of the object.", .type = AttributeTex},
    {.file = "RandomColor.html", .title = "Random color", .text = "Another colour for each instance.", .type = RandomColor},
    {.file = "InstanceColor.html", .title = "Instance color", .text = "The colour that a cloner, a scatter object or particles give their copies.", .type = InstanceColor},
    {.file = "InstanceRange.html", .title = "Instance range", .text = "A grey from black to white over the numbers of the copies.", .type = InstanceRange},
    {.file = "InstanceHighlight.html", .title = "Instance highlight", .text = "Marks the copies with one number.", .type = InstanceHighlight},
    {.file = "ObjectLayerColor.html", .title = "Object layer color", .text = "The colour that stands in the object tag.", .type = ObjectLayerColor},
    {.file = "PolygonSide.html", .title = "Side", .text = "White on the front of a polygon, black on its back.", .type = PolygonSide},
    {.file = "Side.html", .title = "Side of a polygon", .text = "White on the front of a polygon, black on its back.", .type = PolygonSide, .twin = true},
    {.file = "WCoordinate.html", .title = "W coordinate", .text = "Along a hair from root to tip.", .type = WCoordinate},
    {.file = "RaySwitch.html", .title = "Ray switch", .text = "Another texture for the camera, for reflections, for shadows and so on.", .type = RaySwitch},
};

static const Page kImages[] = {
    {.file = "ImageTexture.html", .title = "Image texture", .text = "An image or a sequence of images. \"Power\" makes it brighter or darker, the projection lays it on the object. For exactly the colours of the image, set \"Color space\" to \"sRGB\".", .type = ImageTexture},
    {.file = "ImageTiles.html", .title = "Image tiles", .text = "Many images side by side in texture space, one for each tile. For those of colours, set \"Color space\" to \"sRGB\".", .type = ImageTiles},
    {.file = "NoiseTexture.html", .title = "Noise", .text = "Clouds, turbulence and cells in any number of octaves.", .type = NoiseTexture},
    {.file = "C4DNoiseTexture.html", .title = "Noise 4D", .text = "The noises of the host, computed by the engine.", .type = C4DNoiseTexture},
    {.file = "TurbulenceTexture.html", .title = "Turbulence", .text = "Soft or ridged smoke.", .type = TurbulenceTexture},
    {.file = "RidgedFractal.html", .title = "Ridged fractal", .text = "Veins and mountain ridges.", .type = RidgedFractal},
    {.file = "MarbleTexture.html", .title = "Marble", .text = "Bands, bent by noise.", .type = MarbleTexture},
    {.file = "SineWaveTexture.html", .title = "Sine wave", .text = "Even waves from black to white.", .type = SineWaveTexture},
    {.file = "ChecksMixTexture.html", .title = "Checker", .text = "Black and white squares; the transform sets their size.", .type = ChecksMixTexture},
    {.file = "ChaosTexture.html", .title = "Chaos texture", .text = "Repeats an image without visible seams or repetition.", .type = ChaosTexture},
    {.file = "CustomTexture.html", .title = "Custom texture", .text = "Further textures of the engine in one node; its list chooses.", .type = CustomTexture},
    {.file = "CustomPattern.html", .title = "Custom pattern", .text = "Bricks, tiles, scratches, flakes and more patterns in one node.", .type = CustomPattern},
    {.file = "OslTexture.html", .title = "OSL texture", .text = "A script in the open shading language. Its parameters appear as soon as it compiles, and keep their values when you edit it. What a script takes from the surface follows it until you set the parameter. Lengths are in metres, whatever the scene's unit. The z axis runs the other way than that of the scene: of a vector that you set, or that is the script's own start value, the script gets the third number with the other sign.", .type = OslTexture},
    {.file = "BakingTexture.html", .title = "Baking texture", .text = "Computes a texture once and keeps it as an image. Displacement needs this for procedural textures.", .type = BakingTexture},
    {.file = "DirtTexture.html", .title = "Dirt", .text = "Dark where surfaces come close to each other.", .type = DirtTexture},
    {.file = "CurvatureTexture.html", .title = "Curvature", .text = "Tells edges from hollows, for wear and dust.", .type = CurvatureTexture},
    {.file = "lumoraFalloffMap.html", .title = "Falloff", .text = "Changes with the angle at which you look at the surface.", .type = LumoraFalloffMap},
    {.file = "FieldTexture.html", .title = "Field texture", .text = "Changes with the distance from a place in the scene.", .type = FieldTexture},
};

static const Page kColors[] = {
    {.file = "GradientTexture.html", .title = "Gradient", .text = "Turns the brightness of its input into colours.", .type = GradientTexture},
    {.file = "Gradient.html", .title = "Lumora gradient", .text = "Turns the brightness of its input into colours.", .type = GradientTexture, .twin = true},
    {.file = "ToonRampTexture.html", .title = "Toon ramp", .text = "The steps of tone of a toon material.", .type = ToonRampTexture},
    {.file = "ColorCorrectionTexture.html", .title = "Color correction", .text = "Brightness, contrast, hue, saturation and gamma of a texture.", .type = ColorCorrectionTexture},
    {.file = "JitteredColorCorrection.html", .title = "Jittered color correction", .text = "The same, a little different for each copy of an object.", .type = JitteredColorCorrection},
    {.file = "ImageAdjustment.html", .title = "Image adjustment", .text = "Corrects an image as a whole.", .type = ImageAdjustment},
    {.file = "ColorKey.html", .title = "Color key", .text = "Cuts out one colour, such as the green of a studio wall.", .type = ColorKey},
    {.file = "ColorSpaceConv.html", .title = "Color space conversion", .text = "From one colour space to another.", .type = ColorSpaceConv},
    {.file = "InvertTexture.html", .title = "Invert", .text = "Black becomes white.", .type = InvertTexture},
    {.file = "ClampTexture.html", .title = "Clamp texture", .text = "Keeps values between two limits.", .type = ClampTexture},
};

static const Page kMixing[] = {
    {.file = "MixTexture.html", .title = "Mix", .text = "Blends two textures. The amount says how much of the second one shows.", .type = MixTexture},
    {.file = "CosinemixTexture.html", .title = "Cosine mix", .text = "Blends two textures with a soft beginning and end.", .type = CosinemixTexture},
    {.file = "MultiplyTexture.html", .title = "Multiply", .text = "Multiplies two textures: the darker one wins.", .type = MultiplyTexture},
    {.file = "AddTexture.html", .title = "Add", .text = "Adds two textures.", .type = AddTexture},
    {.file = "SubtractTexture.html", .title = "Subtract", .text = "Takes the second texture away from the first.", .type = SubtractTexture},
    {.file = "CompareTexture.html", .title = "Compare", .text = "Compares two values and shows one of two textures.", .type = CompareTexture},
    {.file = "CompositeTexture.html", .title = "Composite texture", .text = "Textures in layers, blended as in a paint program.", .type = CompositeTexture},
    {.file = "CompositeTextureLayer.html", .title = "Composite texture layer", .text = "One layer of a composite texture.", .type = CompositeTextureLayer},
    {.file = "ChannelPick.html", .title = "Channel pick", .text = "One channel of a colour as a grey.", .type = ChannelPick},
    {.file = "ChannelMap.html", .title = "Channel map", .text = "Puts the channels of a colour in another order.", .type = ChannelMap},
    {.file = "ChannelMerge.html", .title = "Channel merge", .text = "Makes a colour of three greys.", .type = ChannelMerge},
    {.file = "ChannelInvert.html", .title = "Channel invert", .text = "Inverts single channels of a colour.", .type = ChannelInvert},
};

static const Page kPlaces[] = {
    {.file = "Transform.html", .title = "Transform", .text = "Moves, turns and scales a texture in space.", .type = Transform},
    {.file = "UvwTransform.html", .title = "Uvw transform", .text = "Moves, turns and scales whatever texture hangs on it.", .type = UvwTransform},
    {.file = "TextureProjection.html", .title = "Projection", .text = "How a texture lies on an object: by its own coordinates, as a box, a ball, a cylinder or from a camera. An object can be its place; it needs the coordinate space \"World\".", .type = TextureProjection},
    {.file = "TriplanarTexture.html", .title = "Triplanar", .text = "A texture for each axis, blended where they meet. With the projection \"Triplanar\" in these textures, objects need no texture coordinates.", .type = TriplanarTexture},
    {.file = "RefShader.html", .title = "RefShader", .text = "Uses a shader of another material, so that one edit serves both.", .type = RefShader},
    {.file = "NodeGraphTexture.html", .title = "Node graph", .text = "A texture out of a package of the engine.", .type = NodeGraphTexture},
    {.file = "CustomNode.html", .title = "Comment", .text = "A note in the node editor, framed around the boxes that it is about. It changes nothing in the picture.", .type = CustomNode},
};

static const Page kPasses[] = {
    {.file = "RenderPassAOV.html", .title = "Render AOV", .text = "One pass of a final frame. Its type says what it holds.", .type = RenderPassAOV,
     .notes = {{"What adds up to the picture",
                {{"Diffuse, Emitters, Environment, Reflection, Refraction, Subsurface scattering, Transmission", "These seven, with \"Color space\" \"Linear sRGB\". \"Beauty surface\" in the AOV manager's presets has them all."},
                 {"Volume, Volume emission", "Join them where there is fog, smoke or fire."},
                 {"Light", "The ten passes of sun, surroundings and lamps add up to the picture too. \"Light passes\" in the presets has them all."}}},
               {"What needs settings elsewhere",
                {{"Custom", "Shows the materials and objects that name it under \"Custom AOV\". All new materials are in the first: for a mask, choose \"Custom 2\" or another one here and there."},
                 {"Motion vector", "Shows what blurs: objects with the tag \"Lumora ObjectTag\", while \"Motion blur\" is on in the tag \"Lumora CameraTag\"."}}},
               {"Numbers of other programs",
                {{"Position", "Is in metres, and its z axis runs the other way than that of the scene: multiply z by -1."}}}}},
    {.file = "AOVNode.html", .title = "Output AOV group", .text = "Pictures that the engine makes from passes: blended, tinted, with images over them.", .type = AOVNode, .topic = helpTopic::aovOutputs},
};

static const Page kObjects[] = {
    {.file = "lumoracameraexp.html", .title = "Camera tag", .text = "What a real camera has more: aperture and focus, motion blur, lens shift, and an imager of its own. Only objects with an object tag blur; it says how they move.", .type = pluginId::LumoraCameraTag, .kindsFirst = true},
    {.file = "LumoraLightTag.html", .title = "Light tag", .text = "Makes a lamp of the host shine in the engine: power, colour or temperature, texture, visibility and light pass.", .type = pluginId::LumoraLightTag, .lamp = lightType::area},
    {.file = "ToonLight.html", .title = "Toon light", .text = "Simple lights, made for toon materials; they light all others too. An omni light shines from a point, a distant one from everywhere in one direction.", .type = pluginId::LumoraLightTag, .lamp = lightType::omni},
    {.file = "SpotLight.html", .title = "Spot light", .text = "A cone of light, with the angles of the lamp.", .type = pluginId::LumoraLightTag, .lamp = lightType::spot},
    {.file = "LumoraDayLightTag.html", .title = "Daylight tag", .text = "Sun and sky, as the light that bears the tag is turned. The host's own tag \"Sun\" beside it turns the light by place, date and time.", .type = pluginId::LumoraDayLightTag},
    {.file = "PlanetaryEnvironment.html", .title = "Planetary environment", .text = "The sky as seen from far above, with the planet below.", .type = pluginId::LumoraDayLightTag, .parameter = daylightTagParam::kind, .value = daylightTagParam::planetary, .topic = helpTopic::planetaryEnvironment},
    {.file = "LumoraEnvironmentTag.html", .title = "Environment tag", .text = "Surrounds the scene with a colour or an image that lights it.", .type = pluginId::LumoraEnvironmentTag},
    {.file = "HDRTextureEnvironment.html", .title = "HDR environment", .text = "Load an image with a wide range of brightness into the environment tag: its bright places become lamps.", .type = pluginId::LumoraEnvironmentTag},
    {.file = "LumoraObjectTag.html", .title = "Object tag", .text = "How the engine treats an object: visibility, subdivision, motion blur, instances, layers, hair and particles.", .type = pluginId::LumoraObjectTag},
    {.file = "Scatter.html", .title = "Scatter object", .text = "Copies of its children on a surface, on points or from a file: millions of them cost little. Hold Escape to stop a scattering that takes too long, and lower its count: it begins anew when the scene is next evaluated.", .type = pluginId::ScatterObject},
    {.file = "Volume.html", .title = "Volume object", .text = "Smoke, clouds and fire, from a file or made here from noise and shapes.", .type = pluginId::VolumeObject},
    {.file = "Geodex.html", .title = "Geodex object", .text = "Solid shapes without polygons, joined and cut out of each other with soft seams.", .type = pluginId::GeodexObject},
    {.file = "GeodexOperator.html", .title = "Geodex operator", .text = "How the shapes below it are joined.", .type = pluginId::GeodexOp},
    {.file = "IvexLoader.html", .title = "Package loader", .text = "Shows a package that was exported from here or from the engine's own program, with its animation. That begins at frame 0, whichever frames were exported.", .type = pluginId::IvexLoader},
};

// clang-format on

std::span<const Section> sections() {
    static const Section list[] = {
        {"windows", "Windows", kWindows},
        {"tasks", "How to make", tasks()},
        {"settings", "Settings", kSettings},
        {"materials", "Materials", kMaterials},
        {"parts", "Parts of materials", kParts},
        {"values", "Values and facts of the scene", kValues},
        {"images", "Images and patterns", kImages},
        {"colours", "Colours", kColors},
        {"mixing", "Mixing", kMixing},
        {"places", "Places and links", kPlaces},
        {"passes", "Passes", kPasses},
        {"objects", "Tags and objects", kObjects},
    };
    return list;
}

std::string pictureOf(Int32 type, Int32 kind) {
    return "pictures/" + std::to_string(type) + "-" + std::to_string(kind) + ".jpg";
}
std::string pictureOf(std::string_view scene) {
    return "pictures/" + std::string(scene) + ".jpg";
}

} // namespace manual
