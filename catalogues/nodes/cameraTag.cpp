// The camera tag. Its lens parameters fill the camera node; the others go over the document's imager and
// post-processing.
#include "catalogues/nodes/families.h"
#include "catalogues/nodes/tags.h"

namespace nodes {

namespace {

using namespace cameraTagParam;
using namespace cameraKind;
using Lumora::NodeType, Lumora::Pin;

// clang-format off

constexpr Choice kCameras[] = {
    {thinLens, "Thinlens"}, {panoramic, "Panoramic"}, {baking, "Baking"}, {osl, "OSL"}, {oslBaking, "OSL baking"},
    {universal, "Universal"},
};
// Gives the engine node type for each value of the camera type parameter: panoramic, for example,
// leads to NodeType::panoramicCamera. The kinds match kCameras one for one, so a new camera needs
// an entry in both lists, and its kind has to join the when lists of the rows it should have. The
// table of the camera tag names no fixed type, so its types come from here.
constexpr Variant kCameraTypes[] = {
    {thinLens, NodeType::thinLensCamera}, {panoramic, NodeType::panoramicCamera}, {baking, NodeType::bakingCamera},
    {osl, NodeType::oslCamera}, {oslBaking, NodeType::oslBakingCamera}, {universal, NodeType::universalCamera},
};
// For parameter 1492, which belongs to Pin::mode and has 1, Thinlens, as its init. These numbers
// are separate from the camera kinds in kCameras: choosing Thinlens here sets a mode and leaves
// the node's type as it is. The number is what a scene keeps, so a new mode takes a new number and
// does not shift the others.
constexpr Choice kModes[] = {{1, "Thinlens"}, {2, "Orthographic"}, {3, "Fisheye"}, {4, "Equirectangular"}, {5, "Cubemap"}};
// Counts from 0, so 0 is a real projection, Spherical, and the init of its row; it must not be
// taken for an unset value. Values 3 to 8 each pick one face of the cube that value 2 gives whole:
// 5, for instance, is the +Y face alone. The row is for the panoramic camera only.
constexpr Choice kProjectionsOfSphere[] = {
    {0, "Spherical"}, {1, "Cylindrical"}, {2, "Cube map(+X,-X,+Y,-Y,+Z,-Z)"}, {3, "Cube map +X"}, {4, "Cube map -X"},
    {5, "Cube map +Y"}, {6, "Cube map -Y"}, {7, "Cube map +Z"}, {8, "Cube map -Z"},
};
// Offered for the universal camera only, with 1, Circular, as the init. The notch rows 1513 and
// 1514 and the aperture texture are limited to universal in the same way, so a shape and the rows
// that go with it belong to the same camera. Widening one of them to another kind means looking at
// the others too.
constexpr Choice kShapes[] = {{1, "Circular"}, {2, "Polygonal"}, {3, "Notched"}, {4, "Custom"}};
// Type and projection of a fisheye are two parameters, 1494 and 1496, each with a pin of its own.
// Nothing in the table ties them together, so the two types and four projections allow eight
// pairs.
constexpr Choice kFisheyes[] = {{1, "Circular"}, {2, "Full frame"}};
// Value 4, Orthographic, is a projection within the fisheye section. It is unrelated to value 2 of
// kModes and to the orthographic switch of the thin lens camera, which share the label but are
// parameters of their own.
constexpr Choice kFisheyeProjections[] = {{1, "Stereographic"}, {2, "Equidistant"}, {3, "Equisolid"}, {4, "Orthographic"}};
// Each layout multiplies out to the six faces of a cube. The list serves parameter 1510 in a
// universal section; the panoramic camera chooses its cube map through kProjectionsOfSphere, with
// another pin and other numbers, so a value from one list means nothing in the other.
constexpr Choice kCubemaps[] = {{1, "6x1"}, {2, "3x2"}, {3, "2x3"}, {4, "1x6"}};
// Here 0 is Disabled and also the init, so stereo has to be switched on by choosing another entry.
// The row stands under the Stereo header, which kStereo limits to the thin lens and panoramic
// cameras.
constexpr Choice kStereoOutputs[] = {
    {0, "Disabled"}, {1, "Left"}, {2, "Right"}, {3, "Side-by-side"}, {4, "Anaglyphic"}, {5, "Over-under"},
};
// The row narrows the kStereo of its header to thinLens, so the panoramic camera has a stereo
// output but no stereo mode. Unlike the outputs, the modes count from 1, and 1, Off axis, is the
// init.
constexpr Choice kStereoModes[] = {{1, "Off axis"}, {2, "Parallel"}};
// Used by a stored row, which has no pin. The numbers are therefore an agreement with whatever
// reads shutterAlignment: 1 is Before and the init, 2 is Symmetric, 3 is After. Renumbering them
// changes the meaning of scenes already saved.
constexpr Choice kAlignments[] = {{1, "Before"}, {2, "Symmetric"}, {3, "After"}};
// The numbers follow the factor per side and are no running count, hence 1, 2 and 4 without a 3. A
// place in the list cannot stand in for the value: 4x4 is at index 2 but has the value 4.
constexpr Choice kUpSampling[] = {{1, "None"}, {2, "2x2"}, {4, "4x4"}};

// Sets of camera kinds for the when of rows and headers. kLens holds the kinds that have a
// lensGroup header, and a row below may narrow it, as the fov rows under Viewing angle do with
// {panoramic}. kFlat leaves out panoramic, which so gets no lens shift or pixel aspect ratio, and
// kStereo leaves out universal. A new kind with a lens has to be added here to get the shared
// sections.
constexpr When kLens{thinLens, panoramic, universal}, kFlat{thinLens, universal}, kStereo{thinLens, panoramic};
// For the Baking header, which both kinds share. What only one of them has names that kind itself:
// revert baking is parameter 1463 for baking and 1491 for oslBaking, and the position and UV box
// sections are for baking alone.
constexpr When kBaking{baking, oslBaking};
// The upper limit for lengths without a natural end. It lies above the largest 32-bit float, about
// 3.4e38, so a range that holds it must stay in the 64-bit Float and not pass through Float32.
// Such rows mostly add a smaller span behind the step, as the clip depths do with 0 to 1000; the
// diopter's focal depth does without one.
constexpr Float kFar = 1e39;

// Element numbers of section headers, which rows and nested headers refer to by group. Counting on
// from 1724, viewing is 1725 and aberration 1733, so the 1734 written for motion is the next
// number anyway. It also holds motion in place: a name added just before it would get 1734 too,
// and C++ accepts two equal enumerators without an error. New names belong after motion or need a
// free number of their own. The enum is unscoped, so its names convert to integers without a cast.
enum Group : Int32 {
    physical = 1724, viewing, clipping, depthOfField, sphere, vignetting, diopter, fisheye, distortions, aberration,
    motion = 1734,
};

// Three headers share the element lensGroup but name different kinds, so a camera meets at most
// one of them and the sections below can all point to the same group. In the same way two
// parameters can serve one pin: horizontal fov is 1441 for panoramic and 1508 in a universal
// section. The diopter's translation instead joins 1549 as x and 1550 as y in one pin. Stored and
// special rows have no pin, so the table alone does not say where their values go. Saved scenes
// keep values under the parameter numbers, so these must not change.
constexpr auto kLensRows = rows({
    {.kind = selector, .label = "Camera type", .value = cameraType, .init = thinLens, .choices = kCameras},
    {.kind = group, .hostLabel = "Thinlens", .open = true, .element = lensGroup, .when = {thinLens}},
    {.kind = group, .hostLabel = "Panoramic", .open = true, .element = lensGroup, .when = {panoramic}},
    {.kind = group, .hostLabel = "Universal", .open = true, .element = lensGroup, .when = {universal}},

    {.kind = choice, .label = "Camera mode", .value = 1492, .pin = Pin::mode, .init = 1, .choices = kModes},
    {.kind = choice, .label = "Projection", .value = 1440, .pin = Pin::panoramicProjection, .init = 0, .choices = kProjectionsOfSphere, .when = {panoramic}},
    {.kind = special, .label = "Orthographic", .value = orthographic, .init = false, .when = {thinLens}},
    {.kind = value, .label = "Keep up-right", .value = 1559, .pin = Pin::keepUpright, .init = false},

    {.kind = group, .hostLabel = "Physical camera parameters", .open = true, .element = physical, .group = lensGroup, .when = kLens},
    {.kind = stored, .label = "F-stop", .value = apertureRatio, .init = 2.8, .range = {0.5, 1000, 0.001, 0.5, 64, true}},

    {.kind = group, .hostLabel = "Viewing angle", .open = true, .element = viewing, .group = lensGroup, .when = kLens},
    {.kind = value, .label = "Horizontal fov", .value = 1441, .pin = Pin::horizontalFieldOfView, .init = 360.0, .range = {1, 360, 0.001}, .when = {panoramic}},
    {.kind = value, .label = "Vertical fov", .value = 1442, .pin = Pin::verticalFieldOfView, .init = 180.0, .range = {1, 180, 0.001}, .when = {panoramic}},
    {.kind = value, .label = "Keep upright", .value = 1472, .pin = Pin::keepUpright, .init = false, .when = {panoramic}},
    {.kind = value, .label = "Distortion", .value = 1443, .pin = Pin::distortion, .init = 0.0, .range = {0, 1, 0.001}, .when = {thinLens}},
    {.kind = special, .label = "Lens shift", .value = lensShift, .init = kBlack, .range = {0, 0, 0.001}, .when = kFlat},
    {.kind = value, .label = "Perspective correction", .value = 1528, .pin = Pin::perspectiveCorrection, .init = false, .when = {thinLens}},
    {.kind = value, .label = "Pixel aspect ratio", .value = 1458, .pin = Pin::pixelAspectRatio, .init = 1.0, .range = {0.1, 10, 0.001, 0.1, 4}, .when = kFlat},
    {.kind = separator, .element = 10000, .group = lensGroup, .when = kLens},

    {.kind = group, .hostLabel = "Clipping", .element = clipping, .group = lensGroup, .when = kLens},
    {.kind = special, .label = "Near clip depth", .value = nearClip, .init = 0.0, .range = {0, kFar, 0.001, 0, 1000}, .unit = unit::unitLength},
    {.kind = special, .label = "Far clip depth", .value = farClip, .init = 1e10, .range = {0, kFar, 0.001, 0, 1000}, .unit = unit::unitLength},

    {.kind = group, .hostLabel = "Depth of field", .element = depthOfField, .group = lensGroup, .when = kLens},
    {.kind = value, .label = "Auto focus", .value = autoFocus, .pin = Pin::autoFocus, .init = true},
    {.kind = special, .label = "Focal depth", .value = focalDepth, .init = 0.0, .range = {0, kFar, 0.001, 0, 100}, .unit = unit::unitLength},
    {.kind = value, .label = "Aperture", .value = aperture, .pin = Pin::aperture, .init = 0.0, .missing = 0.01, .range = {0, kFar, 0.001, 0, 4}, .unit = unit::unitLength},
    {.kind = value, .label = "Aperture aspect ratio", .value = 1459, .pin = Pin::apertureAspectRatio, .init = 1.0, .range = {0.1, 10, 0.001, 0.1, 4}},
    {.kind = choice, .label = "Aperture shape", .value = cameraTagParam::apertureShape, .pin = Pin::apertureShape, .init = 1, .choices = kShapes, .when = {universal}},
    {.kind = value, .label = "Aperture edge", .value = 1444, .pin = Pin::apertureEdge, .init = 1.0, .range = {0, 3, 0.001}},
    {.kind = value, .label = "Blade count", .value = 1474, .pin = Pin::bladeCount, .init = 6, .range = {1, 100, 1}},
    {.kind = value, .label = "Aperture rotation", .value = 1475, .pin = Pin::apertureRotation, .init = 0.0, .range = {-360, 360, 0.01}},
    {.kind = value, .label = "Aperture roundedness", .value = 1476, .pin = Pin::apertureRoundedness, .init = 1.0, .range = {0, 1, 0.01}},
    {.kind = value, .label = "Central obstruction", .value = 1512, .pin = Pin::centralObstruction, .init = 0.0, .range = {0, 1, 0.01}, .when = {universal}},
    {.kind = value, .label = "Notch position", .value = 1513, .pin = Pin::notchPosition, .init = -1.0, .range = {-1, 1, 0.01}, .when = {universal}},
    {.kind = value, .label = "Notch scale", .value = 1514, .pin = Pin::notchScale, .init = 0.5, .range = {0, 1, 0.01}, .when = {universal}},
    {.kind = link, .label = "Aperture texture", .link = apertureTexture, .pin = Pin::apertureTexture, .when = {universal}},

    {.kind = group, .hostLabel = "Optical vignetting", .element = vignetting, .group = lensGroup, .when = {universal}},
    {.kind = value, .label = "Distance", .value = 1544, .pin = Pin::vignettingDistance, .init = 0.0, .range = {-0.5, 0.5, 0.01}},
    {.kind = value, .label = "Scale", .value = 1545, .pin = Pin::vignettingScale, .init = 1.0, .range = {1, 4, 0.01}},

    {.kind = group, .hostLabel = "Split-focus diopter", .element = diopter, .group = lensGroup, .when = {universal}},
    {.kind = value, .label = "Enable", .value = 1546, .pin = Pin::splitFocusDiopter, .init = false},
    {.kind = value, .label = "Diopter focal depth", .value = 1547, .pin = Pin::diopterFocalDepth, .init = 1.1, .range = {0.01, kFar, 0.01}},
    {.kind = value, .label = "Rotation", .value = 1548, .pin = Pin::diopterRotation, .init = 0.0, .range = {-360, 360, 0.01}},
    {.kind = component, .label = "Translation.x", .value = 1549, .pin = Pin::diopterTranslation, .init = 0.0, .conversion = x, .range = {-1, 1, 0.01}},
    {.kind = component, .label = "Translation.y", .value = 1550, .pin = Pin::diopterTranslation, .init = 0.0, .conversion = y, .range = {-1, 1, 0.01}},
    {.kind = value, .label = "Boundary width", .value = 1551, .pin = Pin::diopterBoundaryWidth, .init = 0.5, .range = {0, 1, 0.01}},
    {.kind = value, .label = "Boundary falloff", .value = 1552, .pin = Pin::diopterBoundaryFalloff, .init = 1.0, .range = {0, 1, 0.01}},
    {.kind = value, .label = "Show guide", .value = 1553, .pin = Pin::diopterShowGuide, .init = false},

    {.kind = group, .hostLabel = "Fisheye", .open = true, .element = fisheye, .group = lensGroup, .when = {universal}},
    {.kind = choice, .label = "Fisheye type", .value = 1494, .pin = Pin::fisheyeType, .init = 1, .choices = kFisheyes},
    {.kind = value, .label = "Fisheye angle", .value = 1493, .pin = Pin::fisheyeAngle, .init = 240.0, .range = {0.01, 360, 0.001}},
    {.kind = value, .label = "Hard vignette", .value = 1495, .pin = Pin::hardVignette, .init = true},
    {.kind = choice, .label = "Fisheye projection", .value = 1496, .pin = Pin::fisheyeProjection, .init = 1, .choices = kFisheyeProjections},

    {.kind = group, .hostLabel = "Panoramic", .element = sphere, .group = lensGroup, .when = {universal}},
    {.kind = value, .label = "Horizontal fov", .value = 1508, .pin = Pin::horizontalFieldOfView, .init = 360.0, .range = {0, 360, 0.001}},
    {.kind = value, .label = "Vertical fov", .value = 1509, .pin = Pin::verticalFieldOfView, .init = 180.0, .range = {0, 360, 0.001}},
    {.kind = choice, .label = "Cubemap layout", .value = 1510, .pin = Pin::cubemapLayout, .init = 1, .choices = kCubemaps},
    {.kind = value, .label = "Equi-angular cubemap", .value = 1511, .pin = Pin::equiAngularCubemap, .init = false},

    {.kind = group, .hostLabel = "Distortion", .open = true, .element = distortions, .group = lensGroup, .when = {universal}},
    {.kind = value, .label = "Use distortion texture", .value = 1497, .pin = Pin::useDistortionTexture, .init = false},
    {.kind = link, .label = "Distortion texture", .link = 1498, .pin = Pin::distortionTexture},
    {.kind = value, .label = "Spherical distortion", .value = 1499, .pin = Pin::sphericalDistortion, .init = 0.0, .range = {0, 1, 0.001}},
    {.kind = value, .label = "Barrel", .value = 1500, .pin = Pin::barrelDistortion, .init = 0.0, .range = {-1, 1, 0.001, -0.5, 0.5}},
    {.kind = value, .label = "Barrel (corners)", .value = 1501, .pin = Pin::barrelCorners, .init = 0.0, .range = {-1, 1, 0.001, -0.5, 0.5}},

    {.kind = group, .hostLabel = "Aberration", .open = true, .element = aberration, .group = lensGroup, .when = {universal}},
    {.kind = value, .label = "Spherical aberration", .value = 1502, .pin = Pin::sphericalAberration, .init = 0.0, .range = {-1, 1, 0.001, -0.2, 0.2}},
    {.kind = value, .label = "Coma", .value = 1503, .pin = Pin::coma, .init = 0.0, .range = {-1, 10, 0.001, -0.25, 0.25}},
    {.kind = value, .label = "Astigmatism", .value = 1504, .pin = Pin::astigmatism, .init = 0.0, .range = {-1, 1, 0.001}},
    {.kind = value, .label = "Field curvature", .value = 1505, .pin = Pin::fieldCurvature, .init = 0.0, .range = {-1, 1, 0.001, -0.5, 0.5}},

    {.kind = group, .hostLabel = "Stereo", .element = stereoGroup, .group = lensGroup, .when = kStereo},
    {.kind = choice, .label = "Stereo output", .value = stereoOutput, .pin = Pin::stereoOutput, .init = 0, .choices = kStereoOutputs},
    {.kind = choice, .label = "Stereo mode", .value = stereoMode, .pin = Pin::stereoMode, .init = 1, .choices = kStereoModes, .when = {thinLens}},
    {.kind = value, .label = "Eye distance", .value = 1414, .pin = Pin::eyeDistance, .init = 0.065, .range = {-1, 1, 0.001}},
    {.kind = value, .label = "Eye distance falloff", .value = 1455, .pin = Pin::eyeDistanceFalloff, .init = 1.0, .missing = 0.3, .range = {0.001, 1, 0.001}, .when = {panoramic}},
    {.kind = value, .label = "Pano blackout latitude", .value = 1456, .pin = Pin::blackoutLatitude, .init = 90.0, .range = {1, 90, 0.001}, .when = {panoramic}},
    {.kind = value, .label = "Auto focus", .value = 1533, .pin = Pin::stereoAutoFocus, .init = false},
    {.kind = linearPair, .label = "Left stereo filter", .value = 1415, .pin = Pin::leftStereoFilter, .init = Vector(1, 0, 0.812)},
    {.kind = linearPair, .label = "Right stereo filter", .value = 1416, .pin = Pin::rightStereoFilter, .init = Vector(0, 1, 0.188)},

    {.kind = group, .hostLabel = "Baking", .open = true, .element = bakingGroup, .when = kBaking},
    {.kind = value, .label = "Baking group ID", .value = 1461, .pin = Pin::bakingGroupId, .init = 1, .range = {1, 65535, 1}},
    {.kind = value, .label = "UV set", .value = 1462, .pin = Pin::uvSet, .init = 1, .range = {1, 3, 1}},
    {.kind = value, .label = "Padding size", .value = 1464, .pin = Pin::paddingSize, .init = 4, .range = {0, 16, 1}},
    {.kind = value, .label = "Edge noise tolerance", .value = 1465, .pin = Pin::tolerance, .init = 0.5, .missing = 0.0, .range = {0, 1, 0.001}},
    {.kind = value, .label = "Revert baking", .value = 1463, .pin = Pin::revertBaking, .init = false, .when = {baking}},
    {.kind = value, .label = "Revert baking", .value = 1491, .pin = Pin::revertBaking, .init = false, .when = {oslBaking}},
    {.kind = group, .hostLabel = "Baking position", .open = true, .element = bakingCubeGroup, .group = bakingGroup, .when = {baking}},
    {.kind = value, .label = "Use baking position", .value = 1466, .pin = Pin::useBakingPosition, .init = false, .missing = true},
    {.kind = special, .label = "Position", .value = bakingPosition, .init = kBlack, .range = {0, 0, 0.01}, .unit = unit::unitLength},
    {.kind = value, .label = "Backface culling", .value = 1468, .pin = Pin::backfaceCulling, .init = true},
    {.kind = group, .hostLabel = "UV box", .element = bakingSpaceGroup, .group = bakingGroup, .when = {baking}},
    {.kind = value, .label = "Lowest corner", .value = 1531, .pin = Pin::lowestCorner, .init = kBlack, .conversion = negateZ, .range = {0, 0, 0.001}},
    {.kind = value, .label = "Size", .value = 1532, .pin = Pin::regionSize, .init = Vector(1, 1, 0), .missing = kWhite, .conversion = negateZ, .range = {0, 0, 0.001}},

    {.kind = group, .hostLabel = "OSL camera", .open = true, .element = oslGroup, .when = {osl, oslBaking}},
    {.kind = group, .hostLabel = "Scripts", .open = true, .element = scriptGroup, .group = oslGroup, .when = {osl, oslBaking}},
    {.kind = button, .label = "Edit code", .add = {editCode}, .group = oslGroup},
    {.kind = button, .label = "Compile", .add = {compile}, .group = oslGroup},
    {.kind = button, .label = "Compile and reset", .add = {compileAndReset}, .group = oslGroup},
    {.kind = stored, .label = "Compile when sent", .value = 1905, .init = true, .group = oslGroup},
    {.kind = stored, .label = "Code", .value = 1901, .init = "", .group = oslGroup},
    {.kind = stored, .label = "Messages", .value = 1903, .missing = "", .group = oslGroup},
    {.kind = group, .hostLabel = "Inputs", .open = true, .element = oslInputGroup, .group = oslGroup, .when = {osl, oslBaking}},
    {.kind = stored, .value = 1900, .init = true},

    {.kind = group, .hostLabel = "Motion blur", .element = motion},
    {.kind = stored, .label = "Motion blur", .value = blurOn, .init = false},
    {.kind = stored, .label = "Shutter time [sec.]", .value = shutter, .init = 0.0, .range = {0, 1000, 0.001, 0, 1}},
    {.kind = stored, .label = "Shutter alignment", .value = shutterAlignment, .init = 1, .choices = kAlignments},
    {.kind = stored, .label = "Shutter offset [frames]", .value = shutterOffset, .init = 0.0, .range = {-1000, 1000, 0.001, -1, 1}},
    {.kind = stored, .label = "Kept frames", .value = keepWindow, .init = 25, .range = {0, 1000, 1, 0, 100}},
    {.kind = stored, .label = "Camera stands still", .value = cameraStands, .init = false},
    {.kind = stored, .value = blurMode, .init = 1},

    {.kind = stored, .value = 1410, .init = true},
    {.kind = stored, .value = 1411, .init = 45.0},
    {.kind = stored, .value = 1413, .init = false},
    {.kind = stored, .value = 1471, .init = true},
    {.kind = stored, .value = 1557, .init = false},
    {.kind = stored, .value = 1555, .init = 0},
    {.kind = stored, .value = 1556, .init = 0},
});

// White balance and the labelled rows after it name imagerGroup themselves, because the nearest
// header above them is Custom LUT. Five denoiser rows have denoise as their toggle and so depend
// on that switch, while exposure and response are set to kNoToggle. Those two and the LUT
// parameters are special rows without a pin. Several rows have a missing value unlike their init,
// such as vignetting with 0.3 against 0.0, so changing one of the two leaves the other as it was.
constexpr auto kImagerRows = rows({
    {.kind = toggle, .label = "Enable camera imager", .value = imagerOn, .init = false},
    {.kind = group, .hostLabel = "Camera imager", .open = true, .element = imagerGroup},
    {.kind = special, .label = "Exposure", .value = exposure, .init = 1.0, .range = {-10, 4096, 0.01, 0, 10}, .toggle = kNoToggle},
    {.kind = value, .label = "Highlight compression", .value = 1454, .pin = Pin::highlightCompression, .init = 0.0, .range = {0, 1, 0.001}},
    {.kind = special, .label = "Response", .value = response, .init = 5401, .toggle = kNoToggle},
    {.kind = value, .label = "Neutral response", .value = 1469, .pin = Pin::naturalResponse, .init = false},
    {.kind = value, .label = "ACES tone mapping", .value = 1558, .pin = Pin::acesToneMapping, .init = false},
    {.kind = value, .label = "Gamma", .value = 1427, .pin = Pin::gamma, .init = 1.0, .range = {0.1, 32, 0.001, 0.1, 4}},
    {.kind = group, .hostLabel = "Custom LUT", .open = true, .element = lutGroup, .group = imagerGroup},
    {.kind = special, .label = "Custom LUT", .value = lutFile, .init = table::Val::emptyFile()},
    {.kind = button, .label = "Reload LUT presets", .add = {reloadLuts}},
    {.kind = special, .label = "LUT strength", .value = lutStrength, .init = 1.0, .range = {0, 1, 0.001}},
    {.kind = value, .label = "Order", .value = 1477, .pin = Pin::imagerOrder, .missing = 0, .range = {0, 5, 1}},
    {.kind = value, .label = "White balance", .value = 1436, .pin = Pin::whitePoint, .init = kWhite, .missing = kBlack, .group = imagerGroup},
    {.kind = value, .label = "Vignetting", .value = 1429, .pin = Pin::vignetting, .init = 0.0, .missing = 0.3, .range = {0, 1, 0.001}, .group = imagerGroup},
    {.kind = value, .label = "Saturation", .value = 1430, .pin = Pin::saturation, .init = 1.0, .range = {0, 4, 0.001}, .group = imagerGroup},
    {.kind = value, .label = "Hot pixel removal", .value = 1431, .pin = Pin::hotPixelRemoval, .init = 1.0, .range = {0, 1, 0.001}, .group = imagerGroup},
    {.kind = stored, .value = 1432, .init = false},
    {.kind = value, .label = "Disable partial alpha", .value = 1460, .pin = Pin::disablePartialAlpha, .init = false, .group = imagerGroup},
    {.kind = value, .label = "Dithering", .value = 1434, .pin = Pin::dithering, .init = true, .group = imagerGroup},
    {.kind = value, .label = "Saturate to white", .value = 1435, .pin = Pin::saturateToWhite, .init = 0.0, .range = {0, 1, 0.001}, .group = imagerGroup},
    {.kind = value, .label = "Min. display samples", .value = 1433, .pin = Pin::minDisplaySamples, .init = 1, .range = {1, 32, 1}, .group = imagerGroup},
    {.kind = value, .label = "Max. tonemap interval", .value = 1481, .pin = Pin::maxTonemapInterval, .init = 10, .range = {0, 120, 1}, .group = imagerGroup},
    {.kind = value, .label = "Enable denoising", .value = denoise, .pin = Pin::denoise, .init = false, .group = imagerGroup},
    {.kind = value, .label = "Denoise volumes", .value = 1488, .pin = Pin::denoiseVolumes, .init = false, .group = imagerGroup, .toggle = denoise},
    {.kind = value, .label = "Denoise on completion", .value = 1485, .pin = Pin::denoiseOnCompletion, .init = true, .missing = false, .group = imagerGroup, .toggle = denoise},
    {.kind = value, .label = "Min. denoiser samples", .value = 1483, .pin = Pin::minDenoiserSamples, .init = 10, .range = {1, 1000, 1}, .group = imagerGroup, .toggle = denoise},
    {.kind = value, .label = "Max. denoiser interval", .value = 1484, .pin = Pin::maxDenoiserInterval, .init = 20, .range = {0, 120, 1}, .group = imagerGroup, .toggle = denoise},
    {.kind = value, .label = "Denoiser blend", .value = 1486, .pin = Pin::denoiserBlend, .init = 0.0, .range = {0, 1, 0.001}, .group = imagerGroup, .toggle = denoise},
    {.kind = choice, .label = "AI up-sampler", .value = 1534, .pin = Pin::upSamplingMode, .init = 1, .missing = 10, .choices = kUpSampling, .group = imagerGroup},
    {.kind = value, .label = "Enable AI up-sampling", .value = 1535, .pin = Pin::upSampling, .init = true, .missing = false, .group = imagerGroup},
    {.kind = value, .label = "Up-sampling on completion", .value = 1536, .pin = Pin::upSamplingOnCompletion, .init = true, .missing = false, .group = imagerGroup},
    {.kind = value, .label = "Min. up-sampler samples", .value = 1537, .pin = Pin::minUpSamplerSamples, .init = 10, .range = {1, 1000, 1}, .group = imagerGroup},
    {.kind = stored, .value = 1538, .init = 10},
    {.kind = special, .value = lutPreset, .init = 0},
    {.kind = special, .value = lutPresetFile, .init = table::Val::emptyFile()},
});

// Each row below the header is a value row with a pin of its own. The ranges of both power rows
// begin at 0.0001, so neither reaches zero; postOn, false at first, is the switch for the whole.
// Ray amount is a count and has the init 3, while the others are written with a decimal point, as
// 15.0. Keep that difference when editing, since Val records a type along with the value. Glare
// blur starts at the lower end of its range, 0.001, but has 0.01 as its missing value.
constexpr auto kPostRows = rows({
    {.kind = toggle, .label = "Enable post processing", .value = postOn, .init = false},
    {.kind = group, .hostLabel = "Post processing", .open = true, .element = postGroup},
    {.kind = value, .label = "Bloom power", .value = 1521, .pin = Pin::bloomPower, .init = 1.0, .range = {0.0001, 1e5, 0.1, 0.0001, 1000, true}},
    {.kind = value, .label = "Cutoff", .value = 1539, .pin = Pin::cutoff, .init = 0.0, .range = {0, 4096, 0.01, 0, 1}},
    {.kind = value, .label = "Glare power", .value = 1522, .pin = Pin::glarePower, .init = 0.1, .range = {0.0001, 1e5, 0.1, 0.0001, 1000, true}},
    {.kind = value, .label = "Ray amount", .value = 1523, .pin = Pin::rayAmount, .init = 3, .range = {1, 8, 1}},
    {.kind = value, .label = "Glare angle", .value = 1524, .pin = Pin::glareAngle, .init = 15.0, .range = {-90, 90, 0.01}},
    {.kind = value, .label = "Glare blur", .value = 1525, .pin = Pin::glareBlur, .init = 0.001, .missing = 0.01, .range = {0.001, 0.2, 0.01}},
    {.kind = value, .label = "Spectral intensity", .value = 1526, .pin = Pin::spectralIntensity, .init = 0.0, .range = {0, 1, 0.01}},
    {.kind = value, .label = "Spectral shift", .value = 1527, .pin = Pin::spectralShift, .init = 2.0, .range = {0, 6, 0.01}},
});

// clang-format on

} // namespace

// The only one of the tag's three tables with a class name, name string and help button. It gives
// variants where the other two give a type, because the engine node changes with the camera type.
// C++20 wants designated initialisers in the order in which Node declares its fields, so a new one
// has to go in its proper place; a field left out gets its default. The arrays are private to this
// file but have static storage, so pointers to their rows stay valid while the program runs.
const Node tags::camera = {.host = pluginId::LumoraCameraTag,
                           .className = "lumoracameraexp",
                           .nameString = 10002,
                           .helpButton = help,
                           .variants = kCameraTypes,
                           .rows = kLensRows};
// Has the host id of the camera table, as one tag holds the parameters of several engine nodes. A
// lookup by host alone cannot tell these tables apart, so code that wants the imager has to name
// this one. The type is fixed, and there are no variants to choose from.
const Node tags::cameraImager = {
    .host = pluginId::LumoraCameraTag, .type = NodeType::cameraImager, .rows = kImagerRows};
// The third table over the same tag, so its parameter numbers must not meet those of the other
// two, or two rows would share one value. It uses 1521 to 1527 and 1539; the number in between
// that follows next, 1528, already belongs to perspective correction in kLensRows.
const Node tags::cameraPostProcessing = {
    .host = pluginId::LumoraCameraTag, .type = NodeType::postProcessing, .rows = kPostRows};

} // namespace nodes
