// Edits of single settings. Each is stored, written back to the document and, on request, handed to the engine.
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/updates.h"
#include "settings/colorManagement.h"
#include "settings/tables/tables.h"

#include <cmath>

namespace {

using setting::findSection, setting::kMaskLetters, setting::Row, setting::Section, setting::Text;

constexpr std::pair<Text, LogCategory> kLogSwitches[] = {
    {"LOG_RENDER", LOG_RENDER}, {"LOG_ENV", LOG_ENV},     {"LOG_MAT", LOG_MAT},   {"LOG_GEO", LOG_GEO},
    {"LOG_LGHT", LOG_LGHT},     {"LOG_NODES", LOG_NODES}, {"LOG_PART", LOG_PART}, {"LOG_MOT", LOG_MOT},
};

struct ColorEdit {
    Text section, key;
    Vector Settings::*general;
    Vector CameraImagerSettings::*imager;
};
constexpr ColorEdit kColorEdits[] = {
    {"Ci", "wBalance", nullptr, &CameraImagerSettings::whitePoint},
    {"Krn", "tShdAmb", &Settings::toonShadowAmbient, nullptr},
    {"Other", "envClr", &Settings::envClr, nullptr},
};

void setBit(auto& mask, UInt32 bit, Float64 value) {
    const Float64 whole = std::trunc(value);
    if (whole == 1) mask |= bit;
    if (whole == 0) mask &= ~bit;
}

void storeNumber(const setting::Field& field, Float64 value) {
    setting::assign(field, Float(Float32(value)));
}

Bool storeByCode(const Row<Settings>& row, Settings& settings, const std::string& code, Float64 value) {
    if (row.shared || row.code.empty()) return false;
    const setting::Field field = row.field(settings);
    if (auto* mask = std::get_if<Mask*>(&field)) {
        const std::size_t bit = kMaskLetters.find(code.back());
        if (code.substr(0, 3) != row.code || bit == Text::npos) return false;
        setBit(**mask, 1U << bit, value);
        return true;
    }
    if (code != row.code) return false;
    storeNumber(field, value);
    return true;
}

std::string codeText(Int32 code) {
    return {char(code >> 24), char(code >> 16 & 0xFF), char(code >> 8 & 0xFF), char(code & 0xFF)};
}

} // namespace

void Settings::setByName(const String& section, const String& key, Bool apply, Float64 value) {
    const std::string name = key.ToUtf8();
    if (section == "Ci" && cameraImagerOverride) return;
    if (section == "Post" && name == "enable") Post.enabled = value != 0;
    if (section == "Post" && cameraPostOverride) return;

    if (section == "Krn") storeNumber(&kernelType, value);
    if (const Section* found = findSection(section); found && found->byName)
        for (const Row<Settings>& row : found->rows)
            if (!row.shared && !row.key.empty() && row.key == name) {
                storeNumber(row.field(*this), value);
                break;
            }
    if (section.IsEmpty())
        for (const auto& [logKey, category] : kLogSwitches)
            if (logKey == name) {
                Int32 mask = logMask;
                setBit(mask, UInt32(category), value);
                logMask = mask;
            }
    writeBack(apply, section);
}

void Settings::setByCode(const String& section, Int32 code, Bool apply, Float64 value) {
    if (section == "Krn") storeNumber(&kernelType, value);
    const std::string text = codeText(code);
    if (const Section* found = findSection(section); found && found->byCode)
        for (const Row<Settings>& row : found->rows)
            if (storeByCode(row, *this, text, value)) break;
    if (section.IsEmpty() && text == "SMPL") applySubSampleMode();
    writeBack(apply, section);
}

void Settings::setVectorByName(const String& section, const String& key, Bool apply, const Vector& color) {
    const Bool finite = std::isfinite(color.x) && std::isfinite(color.y) && std::isfinite(color.z);
    for (const ColorEdit& edit : kColorEdits)
        if (finite && section == String(edit.section) && key == String(edit.key))
            (edit.general ? this->*edit.general : Ci.*edit.imager) = color;
    writeBack(apply, section == "Ci" ? section : String());
}

void Settings::writeBack(Bool apply, const String& section) {
    writeToDoc(allParts);
    const EngineClaim claim(EngineOwner::liveRender);
    if (!apply || !claim) return; // the next start takes it
    if (section == "Ci")
        ApplyCImager();
    else if (section == "Post")
        applyPostProcessing();
    else if (section == "pass")
        applyRenderPasses(false);
    else
        applyKernelParams();
}

void Settings::setOcioViewLook(const String& view, const String& look, Bool forceToneMapping) {
    ocioViewName = view;
    ocioLookName = look;
    Ci.forceToneMapping = forceToneMapping;
    writeToDoc(imagerPart);
    const EngineClaim claim(EngineOwner::liveRender);
    if (!claim) return;
    liveColors->updateOcioView();
    ApplyCImager();
    if (cameraImagerOverride) updateCamera(*this, false); // its own imager keeps the rest
}
