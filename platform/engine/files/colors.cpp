#include "files/colors.h"

#include "platform/regularFile.h"
#include "store/store.h"
#include "store/values.h"

#include <OpenColorIO/OpenColorIO.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <mutex>
#include <utility>

namespace OCIO = OCIO_NAMESPACE;

namespace Lumora {

struct OcioHandle {
    std::string path;
    std::filesystem::file_time_type time;
    OCIO::ConstConfigRcPtr config;
};

namespace {

using Handle = std::shared_ptr<const OcioHandle>;

std::mutex lastMutex;
Handle lastLoaded; // serves callers who name no configuration

Handle load(const std::string& path) {
    const auto time = colorFileTime(path);
    {
        std::lock_guard guard(lastMutex);
        if (lastLoaded && lastLoaded->path == path && lastLoaded->time == time) return lastLoaded;
    }
    if (!openRegular(path)) return nullptr;
    try {
        OCIO::SetLoggingLevel(OCIO::LOGGING_LEVEL_NONE);
        auto handle = std::make_shared<OcioHandle>();
        handle->path = path;
        handle->time = time;
        handle->config = OCIO::Config::CreateFromFile(path.c_str());
        handle->config->validate();
        std::lock_guard guard(lastMutex);
        lastLoaded = handle;
        return handle;
    } catch (const std::exception&) { // the library's own and the parser's
        return nullptr;
    }
}

std::string preference(Attribute attribute) {
    Lock lock;
    const AttributeRef* found = lock->preferences ? lock->preferences->find(attribute) : nullptr;
    return found ? readText(found->get()) : std::string();
}

// The preferences' file, else that of the variable OCIO, else the one loaded last.
Handle configurationInForce() {
    const ApiItem* preferences = ApiProjectManager::applicationPreferences();
    if (preferences && preferences->getBool(Attribute::useOtherOcioConfiguration))
        if (Handle handle = load(preference(Attribute::ocioConfigurationFile))) return handle;
    if (const char* path = std::getenv("OCIO"))
        if (Handle handle = load(path)) return handle;
    std::lock_guard guard(lastMutex);
    return lastLoaded;
}

Handle configurationAt(const std::string& path) {
    Handle handle = load(path);
    return handle ? handle : configurationInForce();
}

using RgbMatrix = float[9];
constexpr RgbMatrix kSRgbToAces = {0.4396330F, 0.3829887F, 0.1773783F, 0.0897764F, 0.8134394F,
                                   0.0967842F, 0.0175412F, 0.1115466F, 0.8709122F};
constexpr RgbMatrix kSRgbToAcesCg = {0.6130974F, 0.3395231F, 0.0473795F, 0.0701937F, 0.9163539F,
                                     0.0134524F, 0.0206156F, 0.1095697F, 0.8698147F};

void multiply(const RgbMatrix& m, float* pixels, std::size_t count) {
    for (float* p = pixels; p != pixels + 4 * count; p += 4) {
        const float r = p[0], g = p[1], b = p[2];
        for (int i = 0; i < 3; i++) p[i] = m[3 * i] * r + m[3 * i + 1] * g + m[3 * i + 2] * b;
    }
}

// The name under which a configuration knows linear sRGB (2) or ACES2065-1 (3).
bool guessIntermediate(const OCIO::ConstConfigRcPtr& config, std::int32_t& named, std::string& name) {
    const auto find = [&](std::initializer_list<const char*> names) {
        for (const char* candidate : names)
            if (const OCIO::ConstColorSpaceRcPtr space = config->getColorSpace(candidate)) {
                name = space->getName();
                return true;
            }
        return false;
    };
    named = namedColorSpace::linearSRgb;
    if (find({"Linear Rec.709 (sRGB)", "lin_rec709_srgb", "lin_srgb", "Linear sRGB", "Utility - Linear - sRGB",
              "lin_rec709", "Linear BT.709", "Linear Rec.709", "Linear"}))
        return true;
    named = namedColorSpace::aces20651;
    return find({"aces_interchange", "ACES2065-1", "ACES - ACES2065-1", "aces2065_1", "lin_ap0"});
}

ColorOutput through(const OCIO::ConstConfigRcPtr& config, const OCIO::ConstTransformRcPtr& transform, bool aces) {
    const OCIO::ConstCPUProcessorRcPtr processor = config->getProcessor(transform)->getDefaultCPUProcessor();
    ColorOutput output;
    output.convert = [processor, aces](float* pixels, std::size_t count) {
        if (aces) multiply(kSRgbToAces, pixels, count);
        OCIO::PackedImageDesc image(pixels, long(count), 1, 4);
        processor->apply(image);
    };
    return output;
}

} // namespace

std::filesystem::file_time_type colorFileTime(const std::string& path) {
    static std::mutex mutex;
    static std::map<std::string, std::filesystem::file_time_type> known;
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error);
    std::lock_guard guard(mutex);
    const auto [before, isNew] = known.try_emplace(path, time);
    if (!isNew && std::exchange(before->second, time) != time) OCIO::ClearAllCaches();
    return time;
}

std::function<void(float*, std::size_t)> convertFromSpace(const std::string& name) {
    const Handle handle = name.empty() ? nullptr : configurationInForce();
    if (!handle || !handle->config->getColorSpace(name.c_str())) return {};
    try {
        std::int32_t to = 0;
        std::string linear = OCIO::ROLE_SCENE_LINEAR;
        guessIntermediate(handle->config, to, linear);
        const auto group = OCIO::GroupTransform::Create();
        const auto space = OCIO::ColorSpaceTransform::Create();
        space->setSrc(name.c_str());
        space->setDst(linear.c_str());
        group->appendTransform(space);
        if (to == namedColorSpace::aces20651) {
            double matrix[16] = {};
            matrix[15] = 1;
            for (int i = 0; i < 9; i++) matrix[i / 3 * 4 + i % 3] = double(kSRgbToAces[i]);
            const auto primaries = OCIO::MatrixTransform::Create();
            primaries->setMatrix(matrix);
            primaries->setDirection(OCIO::TRANSFORM_DIR_INVERSE);
            group->appendTransform(primaries);
        }
        return through(handle->config, group, false).convert;
    } catch (const OCIO::Exception&) { // a configuration that lacks a file it names
        return {};
    }
}

float encodeSRgb(float v) {
    if (v <= 0.0031308F) return v > 0 ? 12.92F * v : 0;
    return 1.055F * std::pow(v, 1 / 2.4F) - 0.055F;
}

ApiOutputColorSpaceInfo* ColorOutput::copy(const ApiOutputColorSpaceInfo* info) {
    return info ? new ApiOutputColorSpaceInfo(*info) : nullptr;
}

ColorOutput ColorOutput::make(const OutputColorSpace& space) {
    const ApiOutputColorSpaceInfo* info = space.info;
    const std::int32_t named = info ? info->named : space.named;
    ColorOutput output;
    if (named == namedColorSpace::ocio && info) {
        try {
            const Handle handle = configurationAt(info->configuration);
            if (handle) {
                std::int32_t from = 0;
                std::string source = OCIO::ROLE_SCENE_LINEAR;
                guessIntermediate(handle->config, from, source);
                const bool aces = from == namedColorSpace::aces20651;
                OCIO::GroupTransformRcPtr group = OCIO::GroupTransform::Create();
                if (info->look.empty() && info->display.empty()) {
                    OCIO::ColorSpaceTransformRcPtr plain = OCIO::ColorSpaceTransform::Create();
                    plain->setSrc(source.c_str());
                    plain->setDst(info->name.c_str());
                    group->appendTransform(plain);
                } else if (!info->look.empty()) {
                    OCIO::LookTransformRcPtr look = OCIO::LookTransform::Create();
                    look->setSrc(source.c_str());
                    look->setDst(info->display.empty() ? info->name.c_str() : source.c_str());
                    look->setLooks(info->look.c_str());
                    group->appendTransform(look);
                }
                if (!info->display.empty()) {
                    OCIO::DisplayViewTransformRcPtr view = OCIO::DisplayViewTransform::Create();
                    view->setSrc(source.c_str());
                    view->setDisplay(info->display.c_str());
                    view->setView(info->name.c_str());
                    view->setLooksBypass(!info->useViewLooks);
                    group->appendTransform(view);
                }
                output = through(handle->config, group, aces);
                output.toneMapped = info->forceToneMapping;
                output.exposed = !info->display.empty();
                return output;
            }
        } catch (const OCIO::Exception&) { // a configuration that lacks a file it names
        }
    }
    switch (named) {
    case namedColorSpace::nonColor:
    case namedColorSpace::linearSRgb:
        break;
    case namedColorSpace::aces20651:
        output.convert = [](float* pixels, std::size_t count) { multiply(kSRgbToAces, pixels, count); };
        break;
    case namedColorSpace::acesCg:
        output.convert = [](float* pixels, std::size_t count) { multiply(kSRgbToAcesCg, pixels, count); };
        break;
    default:
        output.toneMapped = true;
        output.convert = [](float* pixels, std::size_t count) {
            for (std::size_t i = 0; i < 4 * count; i++)
                if (i % 4 != 3) pixels[i] = encodeSRgb(pixels[i]);
        };
        return output;
    }
    output.toneMapped = info && info->forceToneMapping;
    return output;
}

// ---- configurations

ApiOcioConfig* ApiOcioConfig::create(const char* path) {
    const Handle handle = path ? load(path) : nullptr;
    if (!handle) return nullptr;
    try {
        const OCIO::ConstConfigRcPtr& file = handle->config;
        std::unique_ptr<ApiOcioConfig> config(new ApiOcioConfig);
        config->handle = handle;
        for (int d = 0; d < file->getNumDisplays(); d++) {
            OcioDisplay& display = config->displayList.emplace_back(OcioDisplay{file->getDisplay(d), {}});
            for (int v = 0; v < file->getNumViews(display.name.c_str()); v++)
                display.views.emplace_back(file->getView(display.name.c_str(), v));
        }
        for (int i = 0; i < file->getNumLooks(); i++) config->lookList.emplace_back(file->getLookNameByIndex(i));
        for (int i = 0; i < file->getNumRoles(); i++)
            config->roleList.push_back({file->getRoleName(i), file->getRoleColorSpace(i)});
        const char separator = file->getFamilySeparator() ? file->getFamilySeparator() : '/';
        for (int i = 0; i < file->getNumColorSpaces(); i++) {
            OcioColorSpace& space = config->colorSpaceList.emplace_back();
            space.name = file->getColorSpaceNameByIndex(i);
            std::string_view family = file->getColorSpace(space.name.c_str())->getFamily();
            while (!family.empty()) {
                const std::size_t end = std::min(family.find(separator), family.size());
                if (end > 0) space.family.emplace_back(family.substr(0, end));
                family.remove_prefix(std::min(end + 1, family.size()));
            }
        }
        return config.release();
    } catch (const OCIO::Exception&) {
        return nullptr;
    }
}

void ApiOcioConfig::destroy() {
    delete this;
}

ApiOcioConfigLoader* ApiOcioConfigLoader::create() {
    return new ApiOcioConfigLoader;
}
void ApiOcioConfigLoader::destroy() {
    delete this;
}

bool ApiOcioConfigLoader::load(const char* newPath) {
    path.clear();
    if (!newPath || !Lumora::load(newPath)) return false;
    path = newPath;
    return true;
}

ApiOcioConfig* ApiOcioConfigLoader::createConfig(bool) {
    return path.empty() ? nullptr : ApiOcioConfig::create(path.c_str());
}

bool ApiOcioContextManager::guessIntermediateColorSpace(const ApiOcioConfig* config, std::int32_t& namedColorSpace,
                                                        std::string& ocioName) {
    return config && guessIntermediate(config->handle->config, namedColorSpace, ocioName);
}

// ---- output colour spaces

ApiOutputColorSpaceInfo* ApiOutputColorSpaceInfo::createKnownColorSpace(std::int32_t named, bool forceToneMapping) {
    if (named < namedColorSpace::sRgb || named > namedColorSpace::acesCg) return nullptr;
    auto* info = new ApiOutputColorSpaceInfo;
    info->named = named;
    info->forceToneMapping = forceToneMapping;
    return info;
}

ApiOutputColorSpaceInfo* ApiOutputColorSpaceInfo::createOcioColorSpace(const char* name, const char* look,
                                                                       bool forceToneMapping, std::int32_t) {
    const Handle handle = configurationInForce();
    if (!handle || !name || !handle->config->getColorSpace(name)) return nullptr;
    if (look && *look && !handle->config->getLook(look)) return nullptr;
    auto* info = new ApiOutputColorSpaceInfo;
    info->named = namedColorSpace::ocio;
    info->name = name;
    info->look = look ? look : "";
    info->forceToneMapping = forceToneMapping;
    info->configuration = handle->path;
    return info;
}

ApiOutputColorSpaceInfo* ApiOutputColorSpaceInfo::createOcioView(const char* display, const char* view,
                                                                 bool useViewLooks, const char* look,
                                                                 bool forceToneMapping, std::int32_t) {
    const Handle handle = configurationInForce();
    if (!handle || !display || !view) return nullptr;
    const auto& config = *handle->config;
    bool found = false;
    for (int i = 0; i < config.getNumViews(display); i++) found |= std::string_view(config.getView(display, i)) == view;
    if (!found || (look && *look && !config.getLook(look))) return nullptr;
    auto* info = new ApiOutputColorSpaceInfo;
    info->named = namedColorSpace::ocio;
    info->display = display;
    info->name = view;
    info->useViewLooks = useViewLooks;
    info->look = look ? look : "";
    info->forceToneMapping = forceToneMapping;
    info->configuration = handle->path;
    return info;
}

bool ApiOutputColorSpaceInfo::equals(const ApiOutputColorSpaceInfo* a, const ApiOutputColorSpaceInfo* b) {
    return a == b || (a && b && *a == *b);
}

} // namespace Lumora
