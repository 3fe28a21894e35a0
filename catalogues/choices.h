// Every list of choices that more than one place shows, and the families of nodes that share one host class. What is
// stored is the engine's value, so the ids bind; the order is the menu's.
#pragma once

#include "catalogues/value.h"

#include "lumora.h"

class BaseContainer;

namespace choices {

using Lumora::NodeType;
using table::Choice, table::Choices, table::Text;

// Into the form that a description takes: id and label, in the list's order.
BaseContainer toContainer(Choices list);
Text getLabel(Choices list, Int32 id); // empty when it is not there

// clang-format off


// ---- Layers and channels

inline constexpr Choice kLayerModes[] = {
    {0, "Blend mode"}, {1, "Alpha compositing"}, {2, "Background"}, {3, "Foreground"}, {4, "One"}, {5, "Zero"},
    {6, "Blend mode legacy"},
};
inline constexpr Choice kBlendModes[] = {
    {16, "Mix / Normal"}, {1, "Mix / Average"}, {0, "Blend / Add"}, {14, "Blend / Multiply"},
    {4, "Photometric / Darken"}, {2, "Photometric / Color burn"}, {11, "Photometric / Linear burn"},
    {10, "Photometric / Lighten"}, {21, "Photometric / Screen"}, {3, "Photometric / Color dodge"},
    {12, "Photometric / Linear dodge"}, {27, "Photometric / Spotlight"}, {28, "Photometric / Spotlight blend"},
    {36, "Photometric / Darker color"}, {38, "Photometric / Darker luminance"}, {37, "Photometric / Lighter color"},
    {39, "Photometric / Lighter luminance"}, {23, "Arithmetic / Subtract"}, {29, "Inverse subtract (From)"},
    {30, "Divide"}, {31, "Inverse divide"}, {25, "Geometric"}, {26, "Hypotenuse"}, {20, "Reflect"}, {7, "Glow"},
    {45, "Freeze"}, {17, "Overlay"}, {18, "Phoenix"}, {22, "Soft light"}, {8, "Hard light"},
    {13, "Linear light (Stamp)"}, {19, "Pin light"}, {24, "Vivid light"}, {9, "Hard mix"}, {5, "Difference"},
    {6, "Exclude"}, {15, "Negate"}, {52, "Ratio"}, {51, "Reoriented normal"}, {32, "Hue"}, {33, "Saturation"},
    {34, "Color"}, {40, "Value"}, {41, "Chromaticity"}, {35, "Luminosity"}, {42, "Red"}, {43, "Green"}, {44, "Blue"},
    {1014, "Dissolve"}, {1012, "Clear"}, {1000, "Source"}, {1001, "Source over"}, {1002, "Source conjoint over"},
    {1003, "Source disjoint over"}, {1004, "Source in"}, {1005, "Source out"}, {1006, "Source atop"},
    {1007, "Destination"}, {1008, "Destination over"}, {1009, "Destination in"}, {1010, "Destination out"},
    {1011, "Destination atop"}, {1015, "Plus"}, {1016, "Matte"}, {1013, "XOR"},
};
inline constexpr Choice kAlphaOperations[] = {
    {14, "Dissolve"}, {12, "Clear"}, {0, "Source"}, {1, "Source over"}, {2, "Source conjoint over"},
    {3, "Source disjoint over"}, {4, "Source in"}, {5, "Source out"}, {6, "Source atop"}, {7, "Destination"},
    {8, "Destination over"}, {9, "Destination in"}, {10, "Destination out"}, {11, "Destination atop"}, {15, "Plus"},
    {16, "Matte"}, {13, "XOR"},
};
inline constexpr Choice kLegacyBlendModes[] = {
    {16, "Normal"}, {0, "Add"}, {4, "Darken"}, {14, "Multiply"}, {2, "Color burn"}, {10, "Lighten"}, {21, "Screen"},
    {3, "Color dodge"}, {12, "Linear dodge"}, {17, "Overlay"}, {22, "Soft light"}, {8, "Hard light"},
    {5, "Difference"}, {6, "Exclude"},
};
inline constexpr Choice kChannels[] = {
    {0, "Red"}, {1, "Green"}, {2, "Blue"}, {3, "Alpha"}, {4, "Inverse red"}, {5, "Inverse green"},
    {6, "Inverse blue"}, {7, "Inverse alpha"},
};
inline constexpr Choice kCustomAovs[] = {
    {32, "None"}, {0, "Custom AOV 1"}, {1, "Custom AOV 2"}, {2, "Custom AOV 3"}, {3, "Custom AOV 4"},
    {4, "Custom AOV 5"}, {5, "Custom AOV 6"}, {6, "Custom AOV 7"}, {7, "Custom AOV 8"}, {8, "Custom AOV 9"},
    {9, "Custom AOV 10"}, {10, "Custom AOV 11"}, {11, "Custom AOV 12"}, {12, "Custom AOV 13"}, {13, "Custom AOV 14"},
    {14, "Custom AOV 15"}, {15, "Custom AOV 16"}, {16, "Custom AOV 17"}, {17, "Custom AOV 18"},
    {18, "Custom AOV 19"}, {19, "Custom AOV 20"},
};
inline constexpr Choice kColorChannels[] = {{0, "All"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}};
inline constexpr Choice kCryptomatteTypes[] = {
    {0, "Material node"}, {1, "Material node name"}, {2, "Material pin name"}, {3, "Object node"},
    {4, "Object node name"}, {5, "Object pin name"}, {6, "Instance"}, {7, "Geometry node name"}, {8, "Render layer"},
    {9, "User instance ID"},
};
inline constexpr Choice kColors[] = {{0, "Red"}, {1, "Green"}, {2, "Blue"}};
inline constexpr Choice kReflectionModes[] = {{0, "Artistic"}, {1, "IOR + color"}, {2, "RGB IOR"}};
inline constexpr Choice kChannelMappings[] = {
    {0, "Red"}, {1, "Green"}, {2, "Blue"}, {3, "Red(Inverse)"}, {4, "Green(Inverse)"}, {5, "Blue(Inverse)"},
    {6, "Luminance"}, {7, "Luminance(inverse)"}, {8, "Zero"}, {9, "One"},
};

// ---- Images

// The last entry shows the name of the OCIO colour space in use.
inline constexpr Choice kColorSpaces[] = {
    {0, "Non-color data"}, {1, "sRGB"}, {2, "Linear sRGB + legacy gamma"}, {3, "ACES2065-1"}, {4, "ACEScg"},
    {1000, "OCIO"},
};
inline constexpr Choices kConversionSpaces = Choices(kColorSpaces).first(5); // of nodes that take no configuration
// The engine's response curves of films and cameras.
inline constexpr Int32 kResponseOffset = 5000; // camera tags keep the ids with this added
inline constexpr Choice kCameraResponses[] = {
    {99, "Agfacolor_Futura_100CD"}, {100, "Agfacolor_Futura_200CD"}, {101, "Agfacolor_Futura_400CD"},
    {102, "Agfacolor_Futura_II_100CD"}, {103, "Agfacolor_Futura_II_200CD"}, {104, "Agfacolor_Futura_II_400CD"},
    {105, "Agfacolor_HDC_100_plusCD"}, {106, "Agfacolor_HDC_200_plusCD"}, {107, "Agfacolor_HDC_400_plusCD"},
    {108, "Agfacolor_Optima_II_100CD"}, {109, "Agfacolor_Optima_II_200CD"}, {110, "Agfacolor_ultra_050_CD"},
    {111, "Agfacolor_Vista_100CD"}, {112, "Agfacolor_Vista_200CD"}, {113, "Agfacolor_Vista_400CD"},
    {114, "Agfacolor_Vista_800CD"}, {115, "Agfachrome_CT_precisa_100CD"}, {116, "Agfachrome_CT_precisa_200CD"},
    {117, "Agfachrome_RSX2_050CD"}, {118, "Agfachrome_RSX2_100CD"}, {119, "Agfachrome_RSX2_200CD"},
    {201, "Advantix_100CD"}, {202, "Advantix_200CD"}, {203, "Advantix_400CD"}, {204, "Gold_100CD"},
    {205, "Gold_200CD"}, {206, "Max_Zoom_800CD"}, {207, "Portra_100TCD"}, {208, "Portra_160NCCD"},
    {209, "Portra_160VCCD"}, {210, "Portra_800CD"}, {211, "Portra_400VCCD"}, {212, "Portra_400NCCD"},
    {213, "Ektachrome_100_plusCD"}, {214, "Ektachrome_320TCD"}, {215, "Ektachrome_400XCD"}, {216, "Ektachrome_64CD"},
    {217, "Ektachrome_64TCD"}, {218, "Ektachrome_E100SCD"}, {219, "Ektachrome_100CD"}, {220, "Kodachrome_200CD"},
    {221, "Kodachrome_25"}, {222, "Kodachrome_64CD"}, {301, "F125CD"}, {302, "F250CD"}, {303, "F400CD"},
    {304, "FCICD"}, {305, "DSCS315_1"}, {306, "DSCS315_2"}, {307, "DSCS315_3"}, {308, "DSCS315_4"},
    {309, "DSCS315_5"}, {310, "DSCS315_6"}, {311, "FP2900Z"}, {400, "Linear"}, {401, "sRGB"}, {402, "Gamma 1.8"},
    {403, "Gamma 2.2"},
};
// The engine's value + 1, 0 for none.
inline constexpr Choice kTextureCompressions[] = {
    {0, "Automatic"}, {3, "16-bit float"}, {2, "32-bit float"}, {9, "RGB floating point -> 8bit(BC6)"},
    {4, "RGB -> 4bit(BC1)(No alpha)"}, {5, "RGBA -> 8bit(BC3)(faster)"}, {10, "RGBA -> 8bit(BC7)(high quality)"},
};

// ---- Operations

inline constexpr Choice kProjections[] = {
    {0, "Box"}, {1, "Cylindrical"}, {2, "Mesh UV"}, {7, "Osl projection"}, {8, "OSL delayed UV"}, {3, "Perspective"},
    {4, "Spherical"}, {6, "Triplanar"}, {5, "XYZ to UVW"}, {9, "Color to UVW"}, {10, "Distorted mesh UV"},
    {11, "Matcap"}, {12, "Sample pos. to UV"}, {13, "Instance position"},
};
inline constexpr Choice kBinaryOperations[] = {
    {0, "Add"}, {1, "Arc tangent"}, {2, "Cross product"}, {3, "Divide"}, {4, "Dot product"},
    {11, "Exponential [a^b]"}, {6, "Logarithm [log_b(a)]"}, {7, "Maximum value"}, {8, "Minimum value"},
    {10, "Multiply"}, {9, "Remainder (always positive)"}, {5, "Remainder (keeps sign of a)"}, {12, "Subtract"},
};
inline constexpr Choice kUnaryOperations[] = {
    {0, "Absolute value"}, {1, "Arc cosine"}, {2, "Arc sine"}, {3, "Arc tangent"}, {5, "Cosine"}, {7, "Degrees"},
    {9, "Exponential [2^x]"}, {8, "Exponential [e^x]"}, {10, "Exponential [e^x - 1]"}, {12, "Fraction"},
    {6, "Hyperbolic cosine"}, {25, "Hyperbolic sine"}, {28, "Hyperbolic tangent"}, {13, "Inverse square root"},
    {14, "Invert"}, {17, "Logarithm base 10"}, {16, "Logarithm base 2"}, {15, "Logarithm base e"},
    {18, "Logarithm base radix"}, {19, "Negate"}, {20, "Radians"}, {21, "Reciprocal"}, {22, "Round"},
    {11, "Round down"}, {4, "Round up"}, {23, "Sign"}, {24, "Sine"}, {26, "Square root"}, {27, "Tangent"},
    {29, "Truncate"},
};
inline constexpr Choice kComponents[] = {{0, "X"}, {1, "Y"}, {2, "Z"}, {3, "Maximum"}, {4, "Median"}, {5, "Minimum"}};
inline constexpr Choice kRotationOrders[] = {{0, "XYZ"}, {1, "XZY"}, {2, "YXZ"}, {3, "YZX"}, {4, "ZXY"}, {5, "ZYX"}};
inline constexpr Choice kRoundings[] = {{0, "Round"}, {1, "Round down"}, {2, "Round up"}, {3, "Truncate"}};
inline constexpr Choice kComparisons[] = {
    {0, "Less than [A < B]"}, {1, "Greater than [A > B]"}, {2, "Equal [A == B]"}, {3, "Not equal [A != B]"},
    {4, "Less or equal  [A <= B]"}, {5, "Greater or equal [A >= B]"},
};
// Of baked textures, as powers of two.
inline constexpr Choice kBakeSizes[] = {
    {0, "Default"}, {7, "128"}, {8, "256"}, {9, "512"}, {10, "1024"}, {11, "2048"}, {12, "4096"}, {13, "8192"},
};
inline constexpr Choice kInterpolations[] = {
    {0, "Linear"}, {1, "Steps"}, {2, "Smoothstep"}, {3, "Smootherstep"}, {4, "Posterize"},
};

// ---- Families: one host class, and a choice that picks the engine's node. Each by its kind, from 0.

struct Variant {
    Text name; // of a new node; the menu may say it differently
    NodeType type;
};

inline constexpr Variant kCustomTextures[] = {
    {"Float to grey", NodeType::floatToGrey}, {"Floats to color", NodeType::floatsToColor},
    {"Float3 to color", NodeType::float3ToColor}, {"Surface tangent dPdu", NodeType::surfaceTangentDpdu},
    {"Surface tangent dPdv", NodeType::surfaceTangentDpdv}, {"Capture AOV", NodeType::captureAov},
    {"Math binary", NodeType::mathBinary}, {"Math unary", NodeType::mathUnary}, {"Range", NodeType::range},
    {"Normal", NodeType::normal}, {"Position", NodeType::position}, {"Z depth", NodeType::zDepth},
    {"Random map", NodeType::randomMap}, {"Ray direction", NodeType::rayDirection},
    {"Volume to texture", NodeType::volumeToTexture}, {"Relative distance", NodeType::relativeDistance},
    {"Sample position", NodeType::samplePosition}, {"Gradient generator", NodeType::gradientGenerator},
    {"UV coordinate", NodeType::uvCoordinate},
};
inline constexpr Choice kCustomTextureMenu[] = {
    {5, "Capture to custom AOV"}, {0, "Float to grey"}, {1, "Floats to color"}, {2, "Float3 to color"},
    {17, "Gradient generator"}, {6, "Math binary"}, {7, "Math unary"}, {9, "Normal"}, {10, "Position"},
    {12, "Random map"}, {8, "Range"}, {13, "Ray direction"}, {15, "Relative distance"}, {16, "Screen coordinate"},
    {3, "Surface tangent dPdu"}, {4, "Surface tangent dPdv"}, {14, "Volume to texture"}, {11, "Z depth"},
    {18, "UV coordinate"},
};
inline constexpr Choice kPatternMenu[] = {
    {0, "Chainmail"}, {1, "Color squares"}, {2, "Flakes"}, {3, "Fractal"}, {4, "Glowing circles"}, {5, "Hagelslag"},
    {6, "Iridescent"}, {7, "Moire mosaic"}, {8, "Procedural effects"}, {9, "Stripes"}, {10, "Tile patterns"},
    {11, "Voronoi smooth contours"}, {12, "Circle spiral"}, {13, "Digits"}, {14, "Star field"}, {15, "Fan spiral"},
    {16, "Fractal flow noise"}, {17, "Fractal noise"}, {18, "Snow effect"}, {19, "Rot fractal"}, {20, "Scratches"},
    {21, "Rain bump"}, {22, "Tripper"},
};
inline constexpr Text kValueNodes[] = {
    "Float value", "Float component picker", "Float component merger", "Float if", "Float to int",
    "Float relational operator", "Range", "Binary math operation", "Unary math operation", "Int value", "Int if",
    "Int component merger", "Int component picker", "Int relational operator", "Rotate",
};
inline constexpr Choice kValueNodeMenu[] = {
    {0, "Float value"}, {3, "Float if"}, {2, "Float component merger"}, {1, "Float component picker"},
    {4, "Float to int"}, {5, "Float relational operator"}, {6, "Range"}, {7, "Binary math operation"},
    {8, "Unary math operation"}, {9, "Int Value"}, {10, "Int if"}, {11, "Int component merger"},
    {12, "Int component picker"}, {13, "Int relational operator"}, {14, "Rotate"},
};
inline constexpr Text kAovOutputs[] = {
    "0", "1", "AOV output group", "Composite AOV output", "Render AOV output", "Image AOV output",
    "Color AOV output", "Composite AOV output layer", "AOV clamp", "AOV map range", "AOV color correction",
};

// clang-format on

} // namespace choices
