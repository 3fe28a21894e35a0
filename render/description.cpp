// What the video post shows in the attribute view beyond its resource: choices that depend on others, its AOVs, and the
// settings of its own kernel.
#include "core/nodes/description.h"
#include "catalogues/choices.h"
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/nodes/dynamicGui.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/ocioLabel.h"
#include "core/updates.h"
#include "plugins/pictureButtons.h"
#include "render/videoPost.h"
#include "res/description/VPrenderer.h"
#include "settings/colorManagement.h"
#include "settings/tables/tables.h"

#include <algorithm>
#include <cctype>

using namespace videoPostParam;
using choices::toContainer, table::Choice;

namespace {

constexpr Choice kMotionBlur[] = {{0, "Disabled"}, {1, "Camera motion blur"}, {2, "Full motion blur"}};
constexpr Choice kBufferTypes[] = {{0, "LDR (8-bit)"}, {1, "HDR (Float 32-bit)"}};
constexpr Choice kAlphaTypes[] = {{0, "None"}, {1, "Linearized"}, {2, "Encoded"}};
constexpr Choice kColorSpaces[] = {{0, "sRGB"}, {1, "Linear sRGB"}, {2, "ACES2065-1"}, {3, "ACEScg"}};
constexpr Choice kDepths[] = {{0, "8 Bit/Channel"}, {1, "16 Bit/Channel"}, {2, "32 Bit/Channel"}};
constexpr Choice kFormats[] = {{1, "TIF"}, {2, "PSD"}, {3, "EXR"}, {4, "JPG"},
                               {5, "TGA"}, {6, "PNG"}, {7, "PSB"}, {byEngine, "EXR(Lumora)"}};
constexpr Choice kCompressions[] = {{0, "None"},  {1, "RLE"}, {2, "ZIPS"}, {3, "ZIP"},  {4, "PIZ"},
                                    {5, "PXR24"}, {6, "B44"}, {7, "B44A"}, {8, "DWAA"}, {9, "DWAB"}};
constexpr Choice kKernels[] = {
    {0, "Info channels"}, {1, "Direct lighting"}, {2, "Path tracing"}, {4, "Photon tracing"}, {3, "PMC"}};

// The depths that a format has.
table::Choices getDepths(Int32 format) {
    const table::Choices all = kDepths;
    switch (format) {
    case 3:
    case byEngine:
        return all.subspan(1);
    case 4:
    case 5:
        return all.first(1);
    case 6:
        return all.first(2);
    default:
        return all;
    }
}

void setHelp(Description& description, Int32 id, const String& help) {
    if (BaseContainer* element = description.GetParameterI(DescID(id)))
        element->SetString(buttonSetting::toolTip, help);
}

// A switch for each of ten lights; the settings window's number for them is free here.
void addLights(DynamicGui& gui, const setting::Row<Settings>& row, const String& label) {
    gui.addGroup(row.gadget, ownKernelGroup, label, Int32(setting::kMaskLetters.size()), true);
    for (std::size_t i = 0; i < setting::kMaskLetters.size(); ++i)
        gui.addBool(row.id + Int32(i), row.gadget, std::string(1, char(std::tolower(setting::kMaskLetters[i]))), 1);
}

// A value that the list lacks stays, and has the text of the entry that it renders like.
BaseContainer getEntries(const setting::Row<Settings>& row, Int32 value) {
    const Int32 shown = setting::findShownChoice(row.look, value, row.reset);
    BaseContainer entries;
    for (const Choice& choice : row.look.choices)
        entries.SetString(choice.id == shown ? value : choice.id, String(choice.text));
    return entries;
}

void addSetting(DynamicGui& gui, Description& description, BaseContainer& options, Settings& own,
                const setting::Row<Settings>& row) {
    const String label(row.look.label);
    const table::Range& range = row.look.range;
    const setting::Field field = row.field(own);
    if (!options.Has(row.id)) setting::store(options, row.id, field, row.stored); // it renders so, and shows it
    if (!row.look.choices.empty())
        gui.addCycle(row.id, ownKernelGroup, label, getEntries(row, options.GetInt32(row.id)), true);
    else if (std::holds_alternative<Bool*>(field))
        gui.addBool(row.id, ownKernelGroup, label, 1);
    else if (std::holds_alternative<Int32*>(field))
        gui.addInt(row.id, ownKernelGroup, label, Int32(range.min), Int32(range.max), std::max(Int32(range.step), 1));
    else if (std::holds_alternative<Float32*>(field))
        gui.addReal(row.id, ownKernelGroup, label, range.min, range.max, range.step);
    else if (std::holds_alternative<Vector*>(field))
        gui.addColor(row.id, ownKernelGroup, label);
    else if (std::holds_alternative<Mask*>(field))
        addLights(gui, row, label);
    const Int32 switches = std::holds_alternative<Mask*>(field) ? Int32(setting::kMaskLetters.size()) : 1;
    for (Int32 i = 0; i < switches; ++i) setHelp(description, row.id + i, String(row.look.help));
}

// In the order of the settings window.
void addKernel(DynamicGui& gui, Description& description, BaseContainer& options) {
    const Int32 type = options.GetInt32(kernelType);
    const setting::Rows<Settings> kernels[] = {setting::infoChannels, setting::directLight, setting::pathTracing,
                                               setting::pmc, setting::photonTracing};
    if (type < 0 || type >= Int32(std::size(kernels))) return;
    Settings own;
    own.readPrmsBC(options, kernelPart);
    const table::Text title = std::ranges::find(kKernels, type, &Choice::id)->text;
    gui.addGroup(ownKernelGroup, kernelGroup, String(title), 1, true);
    for (const auto& item :
         setting::itemsOf(*std::ranges::find(setting::pages(), title, &setting::Page::title), kernels[type]))
        if (item.row && item.row->id) addSetting(gui, description, options, own, *item.row);
}

void addLinks(DynamicGui& gui, Int32 first, Int32 count, Int32 group, Int32 type) {
    BaseContainer accepted;
    accepted.SetString(type, "Layer");
    for (Int32 i = 0; i < count; ++i) gui.addInputLink(first + i, group, "Input" + numberText(i + 1), accepted);
}

// The host keeps the layers of the passes for a multi-pass entry of its own. That one follows the switch of the passes,
// also through undo and redo, and so is no undo step itself.
void syncHostMultipass(const BaseList2D* videoPost, Bool on) {
    const BaseDocument* document = videoPost->GetDocument();
    if (!document || findRenderVideoPost(document) != videoPost) return; // that of other render settings
    RenderData* renderData = document->GetActiveRenderData();
    MultipassObject* entry = renderData->GetFirstMultipass();
    while (entry && entry->GetDataInstance()->GetInt32(multipassObject::type) != multipassObject::keptType)
        entry = entry->GetNext();
    renderData->SetParameter(renderDataParam::multipass, Int32(on));
    if (on == (entry != nullptr)) return;
    if (on) {
        entry = MultipassObject::Alloc();
        if (!entry) return;
        entry->GetDataInstance()->SetInt32(multipassObject::type, multipassObject::keptType);
        renderData->InsertMultipass(entry);
    } else {
        BaseList2D* old = entry;
        BaseList2D::Free(old);
    }
    renderData->Message(nodeMessage::MSG_UPDATE);
    EventAdd();
}

} // namespace

Bool LumoraVpRenderer::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!node || !description->LoadDescription(node->GetType())) return false;
    BaseContainer& options = *node->GetDataInstance();
    syncHostMultipass(node, options.GetBool(passesOn));
    const DescID* singleId = description->GetSingleDescID();
    DynamicGui gui(description, singleId);
    addDescBitmapButton(helpButton, description, ButtonPictures::kLarge);
    const auto addCycle = [&](Int32 id, Int32 group, const char* label, const BaseContainer& choices,
                              const char* help) {
        gui.addCycle(id, group, label, choices, true);
        setHelp(*description, id, help);
    };
    const Bool updates = options.GetInt32(sendMode) == updateFrames;
    hideDescElement(description, singleId, analysisMode, !updates);
    addCycle(motionBlurMode, renderGroup, "Motion blur",
             toContainer(table::Choices(kMotionBlur).first(updates ? 3 : 2)),
             "Of the camera alone, or also of objects that have an object tag, or stand below one that has. The "
             "camera's tag says how long the shutter is open.");

    const Bool hasFloats = options.GetInt32(videoPostParam::bufferType) != 0;
    addCycle(videoPostParam::bufferType, outputGroup, "Buffer type", toContainer(kBufferTypes),
             "HDR keeps what is brighter than white, for compositing.");
    BaseContainer spaces = toContainer(table::Choices(kColorSpaces).first(hasFloats ? 4 : 1));
    const String space = options.GetString(ocioSpace);
    spaces.SetString(colorOcio,
                     space.IsEmpty() ? getOcioLabel({}) : "OCIO:" + options.GetString(ocioLabel) + "(" + space + ")");
    hideDescElement(description, singleId, ocioSpaceButton, options.GetInt32(colorChoice) != colorOcio);
    addCycle(colorChoice, outputGroup, "Color space", spaces,
             "Of the picture and its passes: sRGB is for screens, the others are for compositing.");
    if (liveController && !engineStarted && options.GetInt32(colorChoice) == colorOcio)
        initLumoraLive(); // which knows the looks
    BaseContainer looks;
    looks.SetString(1, "None");
    for (std::size_t i = 0; i < liveColors->getLooks().size(); ++i)
        looks.SetString(Int32(i) + 2, liveColors->getLooks()[i]);
    options.SetInt32(ocioLook, std::max(options.GetInt32(ocioLook), 1));
    addCycle(ocioLook, outputGroup, "OCIO look", looks,
             "A look of the colour configuration, for an OCIO colour space.");
    addCycle(
        videoPostParam::premultipliedAlpha, outputGroup, "Premultiplied alpha", toContainer(kAlphaTypes),
        "Whether colours are multiplied by the alpha, before or after they are encoded for screens. PNG files need "
        "\"None\": else what is cut out has a dark rim over white. A file of the format EXR(Lumora) with all passes "
        "always has \"Linearized\".");
    hideDescElement(description, singleId, tonemapFlag, !hasFloats);
    hideDescElement(description, singleId, acesGroup, options.GetInt32(outputType) != outputAces);

    const Bool onlyByEngine = options.GetInt32(formatMode) == engineFormats;
    if (onlyByEngine) options.SetInt32(passFormat, byEngine);
    const Int32 format = options.GetInt32(passFormat);
    const Bool isExr = format == 3 || format == byEngine, hasLayers = isExr || format == 1 || format == 2;
    const table::Choices depths = getDepths(format);
    if (std::ranges::find(depths, options.GetInt32(passDepth), &Choice::id) == depths.end())
        options.SetInt32(passDepth, depths.front().id);
    addCycle(passFormat, fileGroup, "Format",
             toContainer(onlyByEngine ? table::Choices(kFormats).last(1) : table::Choices(kFormats)),
             "TIF, PSD, PSB and EXR can hold all passes in one file.");
    addCycle(passDepth, fileGroup, "Depth", toContainer(depths), "Depths and positions need 32 bits.");
    if (isExr)
        addCycle(videoPostParam::exrCompression, fileGroup, "Compression", toContainer(kCompressions),
                 "PXR24, B44, B44A, DWAA and DWAB lose a little of the picture; the others lose nothing.");
    hideDescElement(description, singleId, multiLayerFile, !hasLayers);
    hideDescElement(description, singleId, passSubfolders, hasLayers && options.GetBool(multiLayerFile));

    if (format != byEngine) {
        gui.addGroup(maskGroup, passGroup, "Render layer masks", 6, false);
        for (Int32 i = 0; i < layerMaskCount; ++i) gui.addBool(firstLayerMask + i, maskGroup, numberText(i + 1), 1);
    }
    addLinks(gui, firstAov, options.GetInt32(aovCount), aovGroup, pluginId::RenderPassAOV);
    addLinks(gui, firstAovInput, std::min(options.GetInt32(aovInputCount), Int32(mostAovInputs)), aovOutputGroup,
             pluginId::AOVNode);
    if (options.GetBool(useOwnKernel)) {
        addCycle(kernelType, kernelGroup, "Kernel type", toContainer(kKernels), "How light is computed.");
        addKernel(gui, *description, options);
    }
    flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
    return true;
}
