// The settings as they stand in the document's own container, and their way from older versions.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/edition.h"
#include "core/log.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "res/description/VPrenderer.h"
#include "settings/oldExposure.h"
#include "settings/tables/tables.h"

#include <algorithm>
#include <cmath>

namespace {

enum Entry : Int32 {
    entrySavedKernel = 2999,
    entryFirst = 1000,
    entryLast = 4000,
    entryKernel = 3001,
    entryExposure = 3041,
    entryUnused3040 = 3040,
    entryVersion = 3225,
};
constexpr Int32 kCoherentRatios[] = {3017, 3074, 3916};

// Documents of the first versions kept their settings in an object of this name.
constexpr const char* kLegacyObject = "myLumoraSettings";

template <class Do>
void forLegacyObjects(const BaseDocument* document, Do&& action) {
    for (BaseObject *object = document->GetFirstObject(), *next; object; object = next) {
        next = object->GetNext();
        if (object->GetName() == kLegacyObject) action(object);
    }
}

// The last one; others are freed.
BaseObject* findLegacyObject(const BaseDocument* document) {
    BaseObject* last = nullptr;
    forLegacyObjects(document, [&](BaseObject* object) {
        BaseObject::Free(last);
        last = object;
    });
    return last;
}

void deleteLegacyObjects(const BaseDocument* document) {
    forLegacyObjects(document, [](BaseObject* object) { BaseObject::Free(object); });
    EventAdd();
}

// Tells apart the AOVs of one type: a light, a kind of cryptomatte, a custom pass.
Int32 getAovSubIndex(const BaseList2D* shader, Int32 type) {
    for (const nodes::Row& row : nodes::findByHost(shader->GetType())->rows)
        if (row.pin == Lumora::Pin::subIndex && row.when.sent.has(type))
            return getPrmInt(shader, row.value, row.missing.toInt());
    return 0;
}

} // namespace

// ---- The container

// Somebody wrote a few settings by hand: the others are as in a new document.
void Settings::completeSettings(BaseContainer& container) {
    BaseContainer whole;
    writeDefaults(whole);
    whole.SetInt32(entryVersion, kModuleVersion);
    copyContainerRange(&container, &whole, 0, INT32_MAX);
    container = whole;
}

BaseContainer* Settings::getContainer() {
    if (!doc) return nullptr;
    BaseContainer* container = doc->GetDataInstance()->GetContainerInstance(documentParam::renderSettings);
    if (container && !container->Has(entryKernel)) completeSettings(*container);
    convertVersion(container);
    return container;
}

void Settings::ensureContainer() {
    if (!doc || doc->GetDataInstance()->GetContainerInstance(documentParam::renderSettings)) return;
    BaseContainer container;
    if (BaseObject* legacy = findLegacyObject(doc)) {
        copyContainerRange(legacy->GetDataInstance(), &container, entryFirst, entryLast);
        convertVersion(&container);
    } else {
        writeDefaults(container);
    }
    container.SetInt32(entryVersion, kModuleVersion);
    doc->GetDataInstance()->SetContainer(documentParam::renderSettings, container);
}

void Settings::readPrmsFrScn(Bool create) {
    if (!getContainer() && create) ensureContainer();
    if (const BaseContainer* container = getContainer()) readPrmsBC(*container, allParts);
}

void Settings::reset() {
    if (!doc) return;
    deleteLegacyObjects(doc);
    ensureContainer();
    if (BaseContainer* container = getContainer()) writeDefaults(*container);
    readPrmsFrScn(true);
}

void Settings::writeToDoc(Int32 parts) {
    if (!doc) return;
    ensureContainer();
    BaseContainer* container = getContainer();
    if (!container) return;
    writePrmsBC(*container, parts);
}

void Settings::setKernelType(Int32 type) {
    if (BaseContainer* container = getContainer()) container->SetInt32(entryKernel, type);
    kernelType = type;
}

void Settings::setSavedKernelType(Int32 type) {
    savedKernelType = type;
    if (BaseContainer* container = getContainer()) container->SetInt32(entrySavedKernel, type);
}

void Settings::showFact(Int32 channel) {
    if (!std::ranges::count(documentsWithFacts, doc)) documentsWithFacts.push_back(doc);
    // An information channel that was chosen as the kernel stays one.
    if (getOwnKernel() != kernelInfoChannels) setSavedKernelType(getOwnKernel());
    setKernelType(kernelInfoChannels);
    setByName("Ic", "type", false, channel);
}

void Settings::showPictureAgain() {
    const Int32 own = getOwnKernel();
    setSavedKernelType(-1);
    setKernelType(own);
}

BaseContainer Settings::getOwnValues() {
    const BaseContainer* stored = getContainer();
    BaseContainer values = stored ? *stored : BaseContainer();
    values.SetInt32(entryKernel, getOwnKernel());
    values.SetInt32(entrySavedKernel, -1);
    return values;
}

// ---- Reading

void Settings::readPrmsBC(const BaseContainer& container, Int32 parts) {
    using namespace setting;
    if (parts & generalPart) {
        read(general, *this, container);
        read(display, *this, container);
        pluginVersion = container.GetInt32(entryVersion);
    }
    if (parts & kernelPart) {
        kernelType = container.GetInt32(entryKernel, kernelInfoChannels);
        savedKernelType = container.GetInt32(entrySavedKernel, -1);
        if (showsFact() && !std::ranges::count(documentsWithFacts, doc)) {
            kernelType = savedKernelType;
            savedKernelType = -1;
        }
        for (const Rows<Settings>& rows : {directLight, pathTracing, photonTracing, pmc, infoChannels})
            read(rows, *this, container);
    }
    if (parts & imagerPart) read(cameraImager, *this, container);
    if (parts & postPart) read(postProcessing, *this, container);
    if (parts & passPart) readPasses();
}

// Without a video post they are off.
void Settings::readPasses() {
    readPassShaders();
    const BaseVideoPost* videoPost = findRenderVideoPost(doc);
    read(setting::passOptions, *this, videoPost ? *videoPost->GetDataInstance() : BaseContainer());
}

// Passes are switched on by the AOV shaders that the render video post links.
void Settings::readPassShaders() {
    for (RenderPassEntry& entry : passes) {
        if (entry.shader && !entry.enabled) {
            entry.converter.resetUsed();
            entry.converter.purgeUnused();
            entry.converter.dirtySum = -1;
        }
        entry.shader = nullptr;
        entry.enabled = false;
    }
    BaseVideoPost* videoPost = findRenderVideoPost(doc);
    const Int32 count = getPrmInt(videoPost, videoPostParam::aovCount, 0);
    for (Int32 i = 0; i < count; ++i) {
        BaseList2D* shader = getPrmLinkOfType(videoPost, videoPostParam::firstAov + i, pluginId::RenderPassAOV);
        if (!shader) continue;
        const Int32 type = getPrmInt(shader, nodes::renderAovParam::type, 0), subIndex = getAovSubIndex(shader, type);
        for (RenderPassEntry& entry : passes)
            if (Int32(entry.aovNodeType) == type && entry.subIndex == subIndex && !entry.enabled) { // one is enough
                entry.shader = static_cast<BaseShader*>(shader);
                entry.enabled = getPrmBool(shader, nodes::renderAovParam::enabled, true);
            }
    }
}

// ---- Writing

void Settings::writePrmsBC(BaseContainer& container, Int32 parts) {
    using namespace setting;
    if (parts & kernelPart) {
        container.SetInt32(entryKernel, kernelType);
        container.SetInt32(entrySavedKernel, savedKernelType);
        for (const Rows<Settings>& rows : {general, directLight, pathTracing, photonTracing, pmc, infoChannels})
            write(rows, *this, container);
    }
    if (parts & imagerPart) write(cameraImager, *this, container);
    if (parts & postPart) write(postProcessing, *this, container);
    write(display, *this, container);
}

void Settings::writeDefaults(BaseContainer& container) {
    container.SetInt32(entrySavedKernel, -1);
    container.SetInt32(entryKernel, kernelDirectLight);
    container.SetBool(entryUnused3040, false);
    for (const setting::Section& section : setting::sections())
        if (section.rows.data() != setting::passOptions.data()) setting::writeInit(section.rows, *this, container);
}

// ---- Older versions

void convertOldDocument(BaseDocument* document) {
    BaseContainer* container =
        document ? document->GetDataInstance()->GetContainerInstance(documentParam::renderSettings) : nullptr;
    const Int32 version = container ? container->GetInt32(entryVersion) : 0;
    if (version < 1 || version >= kModuleVersion) return;
    // The conversion would add a video post, and the host would render with it. That waits until the module is used.
    if (lacksVideoPost(version) && !findRenderVideoPost(document)) return;
    Settings settings;
    settings.setDoc(document, false);
    settings.getContainer();
}

void Settings::convertVersion(BaseContainer* container) {
    const Int32 version = container ? container->GetInt32(entryVersion, -1) : kModuleVersion;
    if (version >= kModuleVersion) return;
    const Bool isOld = version >= 1;
    if (isOld) {
        logPrint("Scene created in plugin version " + numberText(version));
        if (hasOldExposure(version))
            logPrint(
                "Scene plugin version is older than 2.16.\n Plugin will convert the some parameters of "
                "Daylight/Camera tags to keep compatibility.\n Animated attributes should be changed by manually!");
        else
            logPrint("Scene plugin version is older than version:" + String(kModuleVersionText) +
                     "\n Plugin will convert the parameters "
                     "of displacement texture.\n Animated attributes should be changed by manually!");
    }
    readPrmsBC(*container, allParts);
    if (isOld) {
        for (const Int32 id : kCoherentRatios)
            if (container->Has(id)) container->SetFloat(id, std::pow(Float32(container->GetFloat(id)), 0.33333334F));
        if (hasOldExposure(version)) {
            Ci.exposure = convertOldExposure(Ci.exposure, Ci.fStop, Ci.iso);
            container->SetFloat(entryExposure, Ci.exposure);
        }
    }
    container->SetInt32(entryVersion, kModuleVersion);
    pluginVersion = kModuleVersion;
    if (isOld) doVersionConvertion(doc, version, *container);
}
