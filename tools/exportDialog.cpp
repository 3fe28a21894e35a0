/*
 * Builds the window that exports a scene as a package or saves it as images, and runs the job
 * behind it. The options in the job and the live settings are what count: fillColorSpaces copies
 * them into the gadgets, and Command carries each user change back. The export advances in small
 * steps from Timer, so the window stays usable and the start button or Escape can end it. The
 * openers at the end claim the engine, put the target path into the live settings and then replace
 * the dialog, in that order. One last function runs a job without a window and blocks until it
 * ends.
 */
#include "tools/exportDialog.h"

#include "core/dialogs.h"
#include "core/exportWish.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/ocioLabel.h"
#include "settings/colorManagement.h"
#include "settings/settings.h"

namespace {

// Entries without a number count up from the last explicit one, so chooseImage is 1016 and
// compression is 10230. An entry inserted in a run shifts those after it, and one too many reaches
// the next explicit number and shares its id.
enum Gadget : Int32 {
    frameText = 1005,
    messageText,
    showsResult,
    openInStandalone,
    sendToCloud,
    startButton,
    showNodeGraph,
    useRenderSettings,
    packageFile,
    choosePackage,
    imageFile,
    chooseImage,
    savePasses = 1018,
    halfFloats,
    imageGroup,
    mainGroup,
    compressionGroup,
    delay,
    fileType = 10225,
    colorSpace = 10227,
    look,
    forceToneMapping,
    compression,
    alphaType,
};
// Ids in the look box. Named looks count on from firstLook, which is 2, so the look at index 3 has
// id 5.
enum LookChoice : Int32 { viewLook, noLook, firstLook };

// Shared by the titled rows, so that their second columns line up.
constexpr Int32 kTitleWidth = 180;
// Also the mark of the idle state: showState compares captions with it.
constexpr const char* kStart = "Start export";

} // namespace

// ---- Layout

void ExportDialog::addChoice(Int32 id, const char* title, const std::vector<std::pair<Int32, String>>& choices,
                             Int32 group) {
    // One row of two columns, title and box. The group id matters only where the whole row is
    // enabled or disabled later, as for compression.
    GroupBegin(group, layoutFlag::fillWidth, 2);
    AddStaticText(0, layoutFlag::fitWidth, kTitleWidth, 0, title);
    AddComboBox(id, layoutFlag::fillWidth, 50);
    for (const auto& [value, name] : choices) AddChild(id, value, name);
    GroupEnd();
}

void ExportDialog::addPackageOptions() {
    AddCheckBox(openInStandalone, layoutFlag::fillWidth, 0, 0, "Open in Standalone");
    AddCheckBox(sendToCloud, layoutFlag::fillWidth, 0, 0, "Send to QRC");
    GroupBegin(0, layoutFlag::fillWidth, 3);
    AddButton(showNodeGraph, layoutFlag::fillWidth, 160, 16, "Show nodegraph");
    AddStaticText(0, layoutFlag::fitWidth, 0, 0, "Delay(ms.)");
    AddNumberField(delay, 0, 70);
    GroupEnd();
    AddSeparator(0);
    GroupBegin(0, layoutFlag::fillWidth, 3);
    AddStaticText(0, layoutFlag::fitWidth, kTitleWidth, 0, "Export to filename");
    AddEditText(packageFile, layoutFlag::fillWidth, 120);
    AddButton(choosePackage, layoutFlag::fitWidth, 30, 0, "...");
    GroupEnd();
}

void ExportDialog::addImageOptions() {
    using namespace Lumora;
    AddSeparator(0);
    GroupBegin(imageGroup, layoutFlag::fillWidth, 1, 0, "Save image");
    GroupBorderSpace(8, 8, 8, 8);
    GroupBegin(0, layoutFlag::fillWidth, 3);
    AddStaticText(0, layoutFlag::fitWidth, kTitleWidth, 0, "Save image filename");
    AddEditText(imageFile, layoutFlag::fillWidth, 120);
    AddButton(chooseImage, layoutFlag::fitWidth, 30, 0, "...");
    GroupEnd();
    addChoice(fileType, "File type",
              {{saveFormat::png8, "Png (8 bit)"},
               {saveFormat::png16, "Png (16 bit)"},
               {saveFormat::exr16, "EXR (16 bit)"},
               {saveFormat::exr32, "EXR (32 bit)"}});
    addChoice(alphaType, "Premultiplied alpha",
              {{premultipliedAlpha::none, "None"},
               {premultipliedAlpha::linearized, "Linearized"},
               {premultipliedAlpha::encoded, "Encoded"}});
    // Lumora's names are in view here, so the leading colons pick the gadget id of this file.
    addChoice(::compression, "Compression",
              {{exrCompression::none, "Uncompressed"},
               {exrCompression::rle, "RLE(lossless)"},
               {exrCompression::zips, "ZIPS(lossless)"},
               {exrCompression::zip, "ZIP(lossless)(default)"},
               {exrCompression::piz, "PIZ(lossless)"},
               {exrCompression::pxr24, "PXR24(lossy)"},
               {exrCompression::b44, "B44(lossy)"},
               {exrCompression::b44a, "B44A(lossy)"},
               {exrCompression::dwaa, "DWAA(lossy)"},
               {exrCompression::dwab, "DWAB(lossy)"}},
              compressionGroup);
    AddCheckBox(forceToneMapping, layoutFlag::fillWidth, 0, 0, "Force tone mapping");
    // Both lists depend on the colour configuration, so they start empty and are filled by
    // fillColorSpaces.
    addChoice(colorSpace, "Color space", {});
    addChoice(look, "Looks", {});
    AddCheckBox(savePasses, layoutFlag::fillWidth, 0, 0, "Save render passes");
    AddCheckBox(halfFloats, layoutFlag::fillWidth, 0, 0, "EXR half float");
    GroupEnd();
}

Bool ExportDialog::CreateLayout() {
    const ExportOptions& options = job.options;
    SetTitle(options.asksForImages ? "Image sequence saver" : "Ivex exporter");
    GroupBegin(mainGroup, layoutFlag::fillWidth, 1, 0, options.asksForImages ? "Save image" : "Export Ivex");
    GroupBorderSpace(8, 8, 8, 8);
    for (const Int32 id : {frameText, messageText}) AddStaticText(id, layoutFlag::fillWidth, 400, 16);
    AddSeparator(0);
    AddCheckBox(useRenderSettings, layoutFlag::fillWidth, 0, 0, "Use Render Settings");
    AddCheckBox(showsResult, layoutFlag::fillWidth, 0, 0, "Show result in Live Viewer");
    if (options.makesPackage) addPackageOptions();
    if (options.asksForImages) addImageOptions();
    GroupEnd();
    AddButton(startButton, layoutFlag::fillWidth, 80, 16, kStart);

    constexpr Float kDelay = 50;
    SetFloat(delay, kDelay);
    // Has to come last, as it writes into gadgets that must exist by then.
    fillColorSpaces();
    return true;
}

void ExportDialog::fillColorSpaces() {
    using namespace Lumora;
    // Refreshes the whole dialog, not just the colour spaces. It runs once after layout, after
    // each export start and after those changes in Command that end with a break.
    ExportOptions& options = job.options;
    if (options.asksForImages) {
        // The lists are built anew on each refresh; without clearing them first, every entry would
        // appear once more each time.
        RemoveChildren(colorSpace);
        RemoveChildren(look);
        const std::pair<Int32, String> spaces[] = {{namedColorSpace::sRgb, "sRGB"},
                                                   {namedColorSpace::linearSRgb, "Linear sRGB"},
                                                   {namedColorSpace::aces20651, "ACES2065-1"},
                                                   {namedColorSpace::acesCg, "ACEScg"},
                                                   {namedColorSpace::ocio, getOcioLabel(options.ocioSpace)}};
        for (const auto& [space, name] : spaces) AddChild(colorSpace, space, name);
        AddChild(look, viewLook, "Use view look(s)");
        AddChild(look, noLook, "None");
        // Ids follow the order of getLooks, and Command relies on that same order to turn an id
        // back into a name.
        Int32 next = firstLook;
        for (const String& name : liveColors->getLooks()) AddChild(look, next++, name);
        SetInt32(look, chosenLook);
    }
    // The settings win over the options here. A path written to the options alone would be lost on
    // the next refresh, so whoever sets a path must set it in the settings too.
    options.packageFile = liveSettings->exportPackageFile;
    options.imageFile = liveSettings->exportImageFile;
    // These apply to EXR files only, so changing the file type has to lead to a refresh.
    for (const Int32 id : {Int32(savePasses), Int32(halfFloats), Int32(compressionGroup), Int32(compression)})
        Enable(id, options.isExr());
    const std::pair<Int32, Bool> checks[] = {
        {showsResult, options.showsResult},          {openInStandalone, liveSettings->exportOpenStandalone},
        {sendToCloud, options.sendsToCloud},         {useRenderSettings, liveSettings->exportUseRenderSettings},
        {savePasses, options.savesPasses},           {halfFloats, options.halfFloats},
        {forceToneMapping, options.forceToneMapping}};
    for (const auto& [id, on] : checks) SetBool(id, on);
    const std::pair<Int32, Int32> choices[] = {{fileType, options.fileType},
                                               {alphaType, options.alphaType},
                                               {colorSpace, options.colorSpace},
                                               {compression, options.compression}};
    for (const auto& [id, value] : choices) SetInt32(id, value);
    SetString(packageFile, options.packageFile);
    SetString(imageFile, options.imageFile);
}

// ---- What the user sets

void ExportDialog::takeColorSpace(Int32 space) {
    // The OCIO entry needs a concrete space, so it opens a menu. An empty answer keeps the space
    // chosen before; if there was none either, the old colorSpace stays and the refresh in Command
    // sets the box back to it.
    if (space == Lumora::namedColorSpace::ocio) {
        String label;
        const String name = liveColors->showColorSpaceMenu(label);
        if (!name.IsEmpty()) job.options.ocioSpace = name;
        if (job.options.ocioSpace.IsEmpty()) return; // there is none to save in
    }
    job.options.colorSpace = space;
}

// A case that returns leaves the other gadgets alone; a case that breaks goes on to the refresh at
// the end, because its change may show elsewhere or has to be corrected in the box.
Bool ExportDialog::Command(Int32 id, const BaseContainer& message) {
    ExportOptions& options = job.options;
    const Int32 value = message.GetInt32(actionEntry::BFM_ACTION_VALUE);
    const Bool on = value != 0;
    const auto store = [] { liveSettings->writeToDoc(noPart); };
    switch (id) {
    case startButton:
        // One button both starts and stops, depending on the job's state.
        if (job.isRunning())
            callOff();
        else
            startExport(-1, -1);
        return true;
    case showNodeGraph:
        if (auto* root = Lumora::ApiProjectManager::rootNodeGraph()) root->showWindow(true, nullptr, false);
        return true;
    case showsResult:
        options.showsResult = on;
        return true;
    case sendToCloud:
        options.sendsToCloud = on;
        return true;
    case openInStandalone:
        liveSettings->exportOpenStandalone = on;
        store();
        return true;
    case useRenderSettings:
        liveSettings->exportUseRenderSettings = on;
        store();
        return true;
    case packageFile:
        // Goes to both the options and the settings, since a refresh copies the settings back.
        // Returning here keeps the field from being rewritten while the user types.
        GetString(id, options.packageFile);
        liveSettings->exportPackageFile = options.packageFile;
        store();
        return true;
    case imageFile:
        GetString(id, options.imageFile);
        liveSettings->exportImageFile = options.imageFile;
        store();
        return true;
    case choosePackage:
        job.chooseIvexFile();
        break;
    case chooseImage:
        job.chooseImageFile();
        break;
    case savePasses:
        options.savesPasses = on;
        return true;
    case halfFloats:
        options.halfFloats = on;
        return true;
    case fileType:
        options.fileType = value;
        break;
    case alphaType:
        options.alphaType = value;
        break;
    case compression:
        options.compression = value;
        break;
    case forceToneMapping:
        options.forceToneMapping = on;
        break;
    case colorSpace:
        takeColorSpace(value);
        break;
    case look: {
        const auto& looks = liveColors->getLooks();
        // Id 4 gives place 2, the third look. For viewLook and noLook the subtraction goes below
        // zero and wraps to a huge index, so the test against firstLook must come first. The size
        // test covers a list that has become shorter since the box was filled.
        const auto place = std::size_t(value - firstLook);
        chosenLook = value;
        options.ocioLook = value >= firstLook && place < looks.size() ? looks[place] : String();
        break;
    }
    default:
        return true;
    }
    fillColorSpaces();
    return true;
}

// ---- The job

void ExportDialog::startExport(Int32 from, Int32 to) {
    // The timer is set only if the job accepts the start, as Timer is what calls step. On refusal
    // the button gets its idle caption back at once.
    constexpr Int32 kTurn = 5;
    showState("Export is starting");
    if (job.start(from, to))
        SetTimer(kTurn);
    else
        showState(kStart);
    fillColorSpaces();
}

void ExportDialog::callOff() {
    // The timer is left running; it drops to its slow pace once step returns false.
    job.finish();
    showState(kStart);
}

Int32 ExportDialog::Message(const BaseContainer& message, BaseContainer& result) {
    const Bool isEscape = message.GetId() == windowMessage::input &&
                          message.GetInt32(inputEntry::BFM_INPUT_DEVICE) == inputDevice::keyboard &&
                          message.GetInt32(inputEntry::BFM_INPUT_CHANNEL) == key::keyEscape;
    // Escape is taken only while a job runs. Otherwise it goes to the base class and keeps its
    // usual meaning for the window.
    if (!isEscape || !job.isRunning()) return GeDialog::Message(message, result);
    callOff();
    return true;
}

void ExportDialog::Timer(const BaseContainer&) {
    // Turns are 5 ms apart while step reports more work and 500 ms apart when idle. The slow turns
    // are still needed, as they bring a passing caption back to the idle one.
    constexpr Int32 kTurn = 5, kRest = 500;
    if (restTime > 0 && GeGetMilliSeconds() > restTime) {
        restTime = 0;
        SetString(startButton, kStart);
    }
    SetTimer(job.step() ? kTurn : kRest);
}

// What was exported so far is whole.
Bool ExportDialog::AskClose() {
    // The job ends before the event is sent, so listeners find no export in progress.
    job.finish();
    SpecialEventAdd(privateMessage::exportClosed);
    // For the host, false means that the window may close.
    return false;
}

void ExportDialog::showProgress(const String& frame, const String& message) {
    SetString(frameText, frame);
    SetString(messageText, message);
}

void ExportDialog::showState(const String& caption) {
    // A restTime of 0 means nothing is due. While a job runs, or with the idle caption, the text
    // stays until replaced; any other caption lasts 2000 ms, so one set at 10000 is replaced on
    // the first timer turn after 12000.
    constexpr Float64 kShown = 2000;
    SetString(startButton, caption);
    restTime = job.isRunning() || caption == kStart ? 0 : GeGetMilliSeconds() + kShown;
}

// ---- Its openers

namespace {

// An export follows the settings of the active document, and keeps them there.
void readDocumentSettings() {
    // The document must be set first, as the read takes its values from it.
    liveSettings->setDoc(GetActiveDocument(), engineStarted);
    liveSettings->readPrmsFrScn(false);
}

// In place of the one that may be open. False: somebody else has the engine.
Bool openExporter(const ExportOptions& options, Int32 width = 0, Int32 height = 0) {
    if (!liveController->claimForUser()) return false;
    // The old window closes while exportDlg still holds its dialog; only then is the pointer given
    // a new one.
    closeWindow(exportWindow);
    exportDlg = std::make_shared<ExportDialog>(options);
    return openWindow(exportWindow, width, height) != nullptr;
}

} // namespace

Bool openIvexExportDialog() {
    // Claimed before the file is asked for, so that the user does not choose one in vain.
    if (!liveController->claimForUser()) {
        logPrint("cancel...");
        return false;
    }
    const BaseDocument* document = GetActiveDocument();
    // Proposes the document's name without its suffix, or nothing when no document is open.
    const String name = document ? document->GetDocumentName().GetFileStringNoSuffix() : String();
    Filename file;
    if (!FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save", file, "ivex", {}, name)) return false;
    // Set before the window opens, because the refresh during layout takes the path from the
    // settings. The result true means a file was chosen, not that the export succeeded.
    liveSettings->exportPackageFile = file.GetString();
    if (openExporter({.sendsToCloud = true, .packageFile = file.GetString()}, 500, 240)) exportDlg->startExport(-1, -1);
    return true;
}

Bool openImageSaverDialog() {
    if (!liveController->claimForUser()) return false;
    readDocumentSettings();
    // Follows the read of the document's settings, which could otherwise replace it. This opener
    // leaves the start to the user.
    liveSettings->exportImageFile = "output.png";
    return openExporter({.makesPackage = false, .asksForImages = true, .showsResult = true});
}

Bool openAnimatedIvexExport(const String& path) {
    if (!liveController->claimForUser()) return false;
    readDocumentSettings();
    liveSettings->exportPackageFile = path;
    // Starts at once with the wished frame range, but only if the window opened, since exportDlg
    // is used right away.
    if (openExporter({.packageFile = path})) exportDlg->startExport(exportWish->firstFrame, exportWish->lastFrame);
    return true;
}

Bool exportAnimatedIVEX(const String& path) {
    if (!liveController->claimForUser()) return false;
    readDocumentSettings();
    liveSettings->exportPackageFile = path;
    constexpr Int32 kTurn = 10;
    logMask = LOG_RENDER;
    logPrint("<< exportAnimatedIVEX >>");
    // No dialog is attached, so the loop below does the work of Timer, sleeping 10 ms between
    // steps and returning only when step reports no more work.
    ExportJob job(nullptr);
    job.options.packageFile = path;
    job.start(exportWish->firstFrame, exportWish->lastFrame);
    while (job.step()) GeSleep(kTurn);
    // Asks the host to quit once the export is over, unless it runs without a GUI.
    if (!noGui) CallCommand(hostCommand::quit);
    return true;
}
