// The render settings as tables, one for each group. A row is all that the module knows of a setting; the document
// container, the engine's pins, edits by code and by name and the settings window read it.
#pragma once

#include "core/setting.h"
#include "core/settingPage.h"
#include "settings/settings.h"

#include <type_traits>

namespace setting {

using DL = DirectLightSettings;
using Pt = PathTracingSettings;
using Ph = PhotonSettings;
using Pmc = PmcSettings;
using Ci = CameraImagerSettings;
using Post = PostSettings;
using Ic = InfoChannelSettings;
using Pass = PassSettings;

template <class T>
Settings& blockOf(Settings& s, T Settings::*) {
    return s;
}
template <class T>
DL& blockOf(Settings& s, T DL::*) {
    return s.DL;
}
template <class T>
Pt& blockOf(Settings& s, T Pt::*) {
    return s.Pt;
}
template <class T>
Ph& blockOf(Settings& s, T Ph::*) {
    return s.Ph;
}
template <class T>
Pmc& blockOf(Settings& s, T Pmc::*) {
    return s.Pmc;
}
template <class T>
Ci& blockOf(Settings& s, T Ci::*) {
    return s.Ci;
}
template <class T>
Post& blockOf(Settings& s, T Post::*) {
    return s.Post;
}
template <class T>
Ic& blockOf(Settings& s, T Ic::*) {
    return s.Ic;
}
template <class T>
Pass& blockOf(Settings& s, T Pass::*) {
    return s.pass;
}

// For the rows: a member of the record or of one of its blocks, or a setting of the whole module.
template <auto Target>
constexpr auto field = [](Settings& settings) -> Field {
    if constexpr (std::is_member_pointer_v<decltype(Target)>)
        return &(blockOf(settings, Target).*Target);
    else
        return Target;
};

// In the order of the engine calls.
extern const Rows<Settings> directLight, pathTracing, photonTracing, pmc, infoChannels, cameraImager, postProcessing;
extern const Rows<Settings> passOptions, general;
extern const Rows<Settings> display; // written with every part of the settings

// What edits address.
struct Section {
    Text name;
    Rows<Settings> rows;
    Bool byName, byCode;
};
std::span<const Section> sections();
const Section* findSection(const String& name);
Text getEditedSection(const Section& section, const Row<Settings>& row); // where an edit of the row's gadget goes

// The codes of a light mask are its name and one letter: S the sun, E the environment, 1 to 8 a light id.
inline constexpr Text kMaskLetters = "SE12345678";

std::span<const Page> pages();

} // namespace setting
