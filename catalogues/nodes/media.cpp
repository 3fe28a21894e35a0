// What fills a volume.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kAbsorptionMedium = rows({
    {.kind = link, .label = "Absorption", .link = absorptionMedium::absorption, .pin = Pin::absorption, .box = 4},
    {.kind = link, .label = "Displacement", .link = 2007, .pin = Pin::displacement, .box = 3},
    {.kind = value, .label = "Density", .value = absorptionMedium::density, .pin = Pin::scale, .init = 100.0, .flags = freeRange, .box = 1},
    {.kind = value, .label = "Invert absorption", .value = 2003, .pin = Pin::invertAbsorption, .init = true, .missing = false},
    {.kind = value, .label = "Step length", .value = 2004, .pin = inner(Pin::stepLength), .init = 4.0, .flags = freeRange, .range = kStepLength, .box = 2},
    {.kind = value, .label = "Lock step lengths", .value = 2006, .pin = Pin::lockStepLengths, .init = true, .missing = false},
    {.kind = value, .label = "Shadow step length", .value = 2005, .pin = Pin::shadowStepLength, .init = 4.0, .range = kStepLength},
    {.kind = stored, .value = 2002, .init = 0.0001},
});

constexpr auto kScatteringMedium = rows({
    {.kind = link, .label = "Absorption", .link = scatteringMedium::absorption, .pin = Pin::absorption, .flags = insideWhenInside, .box = 4},
    {.kind = link, .label = "Scattering", .link = scatteringMedium::scattering, .pin = Pin::scattering, .flags = insideWhenInside, .box = 6},
    {.kind = link, .label = "Emission", .link = 2023, .pin = Pin::emission, .flags = insideWhenInside, .accepts = Accepts::emission, .box = 7},
    {.kind = link, .label = "Displacement", .link = 2030, .pin = Pin::displacement, .flags = insideWhenInside, .box = 3},
    {.kind = value, .label = "Density", .value = scatteringMedium::density, .pin = Pin::scale, .init = 100.0, .missing = 0.0, .flags = freeRange, .box = 1},
    {.kind = special, .label = "Phase", .value = scatteringMedium::phase, .pin = inner(Pin::phase), .init = 0.0, .flags = ifPin, .range = kDirectedness},
    {.kind = value, .label = "Invert Absorption", .value = 2026, .pin = Pin::invertAbsorption, .init = true, .missing = false, .box = 5},
    {.kind = value, .label = "Step length", .value = scatteringMedium::stepLength, .pin = inner(Pin::stepLength), .init = 4.0, .flags = freeRange, .range = kStepLength, .box = 2},
    {.kind = value, .label = "Lock step lengths", .value = scatteringMedium::lockSteps, .pin = Pin::lockStepLengths, .init = true, .missing = false},
    {.kind = value, .label = "Shadow step length", .value = scatteringMedium::shadowStep, .pin = Pin::shadowStepLength, .init = 4.0, .range = kStepLength},
});

constexpr Int32 kVolumeMediumOrder[] = {2320, 2324, 2327, 2321, 2325, 2328, 2326, 2323, 2322, 2329, 2331, 2330, 2336, 2332};
constexpr auto kVolumeMedium = rows({
    {.kind = link, .label = "Absorption", .link = volumeMedium::absorption, .pin = Pin::absorption, .flags = insideWhenInside, .accepts = Accepts::any, .box = 3},
    {.kind = link, .label = "Scattering", .link = volumeMedium::scattering, .pin = Pin::scattering, .flags = insideWhenInside, .accepts = Accepts::any, .box = 5},
    {.kind = link, .label = "Displacement", .hostLabel = "Sample position displacement", .link = volumeMedium::displacement, .pin = Pin::displacement, .flags = insideWhenInside, .accepts = Accepts::any, .add = {volumeMedium::oslButton, Fill::What::special, "Osl displacement"}, .group = 2336, .box = 2},
    {.kind = link, .label = "Emission", .link = volumeMedium::emission, .pin = Pin::emission, .flags = insideWhenInside, .accepts = Accepts::emission, .box = 7},
    {.kind = link, .label = "Absorption ramp", .link = 2321, .pin = Pin::absorptionRamp, .flags = insideWhenInside, .accepts = Accepts::volumeRamp, .box = 4},
    {.kind = link, .label = "Scattering ramp", .link = 2325, .pin = Pin::scatteringRamp, .flags = insideWhenInside, .accepts = Accepts::volumeRamp, .box = 6},
    {.kind = link, .label = "Emission ramp", .link = volumeMedium::emissionRamp, .pin = Pin::emissionRamp, .flags = insideWhenInside, .accepts = Accepts::any, .box = 8},
    {.kind = special, .label = "Phase", .value = 2326, .pin = inner(Pin::phase), .init = 0.0, .flags = ifPin, .range = kDirectedness},
    {.kind = value, .label = "Invert absorption", .value = 2323, .pin = Pin::invertAbsorption, .init = true, .missing = false},
    {.kind = value, .label = "Density", .value = volumeMedium::density, .pin = inner(Pin::scale), .init = 100.0, .missing = 1.0, .flags = freeRange, .box = 1},
    {.kind = value, .label = "Step length", .value = volumeMedium::step, .pin = inner(Pin::stepLength), .init = 4.0, .range = kStepLength},
    {.kind = value, .label = "Lock step lengths", .value = volumeMedium::lockSteps, .pin = Pin::lockStepLengths, .init = true, .missing = false},
    {.kind = value, .label = "Shadow step length", .value = volumeMedium::shadowStep, .pin = Pin::shadowStepLength, .init = 4.0, .range = kStepLength},
    {.kind = group, .label = "Displacement", .element = 2336},
});

constexpr Int32 kRandomWalkMediumOrder[] = {2350, 2356, 2357, 2358, 2359, 2363, 2352, 2364, 2354, 2355};
constexpr auto kRandomWalkMedium = rows({
    {.kind = group, .label = "Albedo", .columns = kByLink, .open = true, .element = 2363, .group = 2362},
    {.kind = colorPair, .label = "Albedo", .value = 2352, .link = 2351, .pin = Pin::albedo, .flags = insideWhenInside | anyNode, .add = {2360, Fill::What::shaderMenu, "tex"}, .box = 3},
    {.kind = group, .label = "radius", .columns = kByLink, .open = true, .element = 2364, .group = 2362},
    {.kind = floatPair, .label = "Radius", .linkLabel = "radius", .value = 2354, .link = randomWalk::radiusLink, .pin = Pin::radius, .init = 1.0, .missing = 0.0, .flags = insideWhenInside, .failed = Failed::clears, .range = {0, 10000, 0.01, 0.00001, 1000}, .unit = unit::unitLength, .add = {2361, Fill::What::shaderMenu, "tex"}, .box = 4},
    {.kind = link, .label = "Displacement", .hostLabel = "Sample position displacement", .link = 2359, .pin = Pin::displacement, .flags = insideWhenInside, .group = 2362, .box = 2},
    {.kind = value, .label = "Bias", .value = 2355, .pin = Pin::bias, .init = 0.5, .missing = 0.0, .range = {0, 1, 0.001, 0, 1}, .group = 2362},
    {.kind = value, .label = "Density", .value = randomWalk::density, .pin = inner(Pin::scale), .init = 100.0, .missing = 1.0, .flags = freeRange, .range = {0.00001, 10000, 0.001, 0.00001, 100, true}, .group = 2362, .box = 1},
    {.kind = value, .label = "Volume step length", .value = randomWalk::step, .pin = Pin::stepLength, .init = 4.0, .range = {0.01, 10000, 0.01, 0.00001, 1000, true}, .group = 2362},
    {.kind = value, .label = "Lock step length pins", .value = randomWalk::lockSteps, .pin = Pin::lockStepLengths, .init = true, .missing = false, .group = 2362},
    {.kind = value, .label = "Vol. shadow ray step length", .value = randomWalk::shadowStep, .pin = Pin::shadowStepLength, .init = 4.0, .range = {0.01, 10000, 0.01, 0.00001, 1000, true}, .group = 2362},
});

constexpr auto kStandardVolume = rows({
    {.kind = group, .label = "Volume", .flags = boxOpen, .open = true, .element = 2100, .box = 1},
    {.kind = group, .label = "Scatter", .open = true, .element = 2101, .box = 5},
    {.kind = group, .label = "Transparent", .open = true, .element = 2102, .box = 9},
    {.kind = group, .label = "Emission", .open = true, .element = 2103, .box = 12},
    {.kind = floatPair, .label = "Density", .value = 2020, .link = 2021, .pin = Pin::density, .init = 1.0, .group = 2100, .box = 2},
    {.kind = choice, .label = "Interpolation", .value = 2023, .pin = Pin::interpolation, .init = 1, .choices = choices::kInterpolations, .group = 2100},
    {.kind = value, .label = "Density grid", .value = 2022, .pin = Pin::densityGrid, .init = "density", .missing = "", .group = 2100},
    {.kind = value, .label = "Step length", .value = 2024, .pin = Pin::stepLength, .init = 4.0, .missing = 0.0, .range = kStepLength, .group = 2100, .box = 3},
    {.kind = value, .label = "Shadow step length", .value = 2025, .pin = Pin::shadowStepLength, .init = 4.0, .missing = 0.0, .range = kStepLength, .group = 2100},
    {.kind = value, .label = "Lock step lengths", .value = 2026, .pin = Pin::lockStepLengths, .init = true, .group = 2100},
    {.kind = link, .label = "Displacement", .link = 2027, .pin = Pin::displacement, .group = 2100, .box = 4},
    {.kind = floatPair, .label = "Weight", .value = 2028, .link = 2029, .pin = Pin::scatterWeight, .init = 1.0, .group = 2101, .box = 6},
    {.kind = colorPair, .label = "Color", .value = 2030, .link = 2031, .pin = Pin::scatterColor, .init = Vector(0.735357), .group = 2101, .box = 7},
    {.kind = value, .label = "Scatter grid", .value = 2032, .pin = Pin::scatterGrid, .missing = "", .group = 2101},
    {.kind = floatPair, .label = "Anisotropy", .value = 2033, .link = 2034, .pin = Pin::anisotropy, .init = 0.0, .range = kDirectedness, .group = 2101, .box = 8},
    {.kind = colorPair, .label = "Weight", .value = 2035, .link = 2036, .pin = Pin::transparentWeight, .init = Vector(0.735357), .group = 2102, .box = 10},
    {.kind = floatPair, .label = "Depth", .value = 2037, .link = 2038, .pin = Pin::transparentDepth, .init = 1.0, .group = 2102, .box = 11},
    {.kind = value, .label = "Transparent grid", .value = 2039, .pin = Pin::transparentGrid, .missing = "", .group = 2102},
    {.kind = value, .label = "Emission mode", .value = 2040, .pin = Pin::emissionMode, .init = 3, .missing = 1},
    {.kind = floatPair, .label = "Weight", .value = 2041, .link = 2042, .pin = Pin::emissionWeight, .init = 1.0, .box = 13},
    {.kind = colorPair, .label = "Color", .value = 2043, .link = 2044, .pin = Pin::emissionColor, .init = kWhite, .box = 14},
    {.kind = value, .label = "Emission grid", .value = 2045, .pin = Pin::emissionGrid, .init = "heat", .missing = ""},
    {.kind = value, .label = "Light pass ID", .value = 2046, .pin = Pin::lightPassId, .init = 1},
    {.kind = floatPair, .label = "Temperature scale", .value = 2047, .link = 2048, .pin = Pin::temperatureScale, .init = 1.0},
    {.kind = value, .label = "Temperature grid", .value = 2049, .pin = Pin::temperatureGrid, .init = "temperature", .missing = ""},
    {.kind = value, .label = "Temperature", .value = 2050, .pin = Pin::temperature, .init = 5000.0, .missing = 0.0},
    {.kind = value, .label = "Blackbody intensity", .value = 2051, .pin = Pin::blackbodyIntensity, .init = 1.0, .missing = 0.0},
    {.kind = value, .value = 2052, .pin = Pin::volumeFlag757, .init = false},
});

constexpr Node kNodes[] = {
    {.host = pluginId::AbsorptionMedium, .className = "AbsorptionMedium", .nameString = 10036,
     .catalogueName = "Absorption medium", .helpButton = 2008, .type = NodeType::absorptionMedium,
     .trace = " MEDIUM_ABSORPTION ", .preview = kWhite, .needsData = true, .category = NODECAT_MEDIUM,
     .icon = iconId::medium, .rows = kAbsorptionMedium},
    {.host = pluginId::ScatteringMedium, .className = "ScatteringMedium", .nameString = 10037,
     .catalogueName = "Scattering medium", .helpButton = 2031, .type = NodeType::scatteringMedium,
     .place = Place::ownersPin, .trace = " MEDIUM_SCATTERING ", .preview = kWhite, .category = NODECAT_MEDIUM,
     .icon = iconId::medium, .rows = kScatteringMedium},
    {.host = pluginId::VolumeMedium, .className = "VolumeMedium", .nameString = 10068,
     .catalogueName = "Volume medium", .type = NodeType::volumeMedium, .place = Place::ownersPin,
     .trace = " MEDIUM_VOLUME ", .preview = kWhite, .needsData = true, .order = kVolumeMediumOrder,
     .category = NODECAT_MEDIUM, .icon = iconId::medium, .rows = kVolumeMedium},
    {.host = pluginId::RandomWalkMedium, .className = "RandomWalkMedium", .name = "RandomWalkMedium",
     .catalogueName = "Randomwalk medium", .type = NodeType::randomWalkMedium, .place = Place::ownersPin,
     .trace = " randomwalk ", .preview = kWhite, .needsData = true, .order = kRandomWalkMediumOrder,
     .category = NODECAT_MEDIUM, .icon = iconId::medium, .rows = kRandomWalkMedium},
    {.host = pluginId::StandardVolume, .className = "StandardVolume", .name = "StandardVolume",
     .catalogueName = "Standard volume medium", .helpButton = 2058, .type = NodeType::standardVolume,
     .place = Place::ownersPin, .preview = kWhite, .needsData = true, .category = NODECAT_MEDIUM,
     .icon = iconId::medium, .rows = kStandardVolume},
};

// clang-format on

constinit const std::span<const Node> family::media = kNodes;

} // namespace nodes
