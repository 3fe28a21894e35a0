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

// The part of the record that has the members of `Owner`.
template <class Owner, class Part, class... Others>
Owner& partOf(Part& part, Others&... others) {
    if constexpr (std::is_base_of_v<Owner, Part>)
        return part;
    else
        return partOf<Owner>(others...);
}
template <class T, class Owner>
T& valueOf(Settings& s, T Owner::*member) {
    return partOf<Owner>(s, s.DL, s.Pt, s.Ph, s.Pmc, s.Ci, s.Post, s.Ic, s.pass).*member;
}

// For the rows: a member of the record or of one of its blocks, or a setting of the whole module.
template <auto Target>
constexpr auto field = [](Settings& settings) -> Field {
    if constexpr (std::is_member_pointer_v<decltype(Target)>)
        return &valueOf(settings, Target);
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
