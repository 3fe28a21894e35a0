#include "viewer/exportStatus.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/updates.h"
#include "viewer/renderDialog.h"

#include <mutex>

SharedInt exportStatus = 0, exportFlags = 0;

namespace {

struct FlagLetter {
    Int32 flag;
    char letter;
};
constexpr FlagLetter kLetters[] = {
    {cameraMoved, 'C'},       {materialsConverted, 'M'}, {othersChanged, 'O'},
    {objectsChanged, 'G'},    {lightsChanged, 'L'},      {environmentChanged, 'E'},
    {instancesReplaced, 'I'}, {instancesMoved, 'i'},     {imagesReloaded, 'B'},
};

Int32 dots = 0;

String textOf() {
    constexpr Int32 kMostDots = 5;
    switch (exportStatus) {
    case exportChecking:
        dots = 0;
        return "Checking....";
    case exportChecked:
        return "Checked.";
    case exportCopying:
        return "Copying document...";
    case exportCollecting:
        return "Collect";
    case exportMaterials:
        return "Export Materials";
    case exportLights:
        return "Lights/Env.";
    case exportGeometry:
        return "Creating geometry....";
    case exportUpdating:
        dots = dots % kMostDots + 1;
        return "Updating" + String(dots, U'.');
    case exportUpdated:
        return "Updated: " + String::FloatToString(updateTimer.elapsed) + " ms.";
    default:
        return {};
    }
}

} // namespace

String exportFlagsText(Int32 flags) {
    std::string letters;
    for (const FlagLetter& row : kLetters)
        if (flags & row.flag) letters += row.letter;
    return String(letters);
}

void showExportText(const String& text) {
    if (const std::shared_ptr<RenderDialog> viewer = std::atomic_load(&renderDlg)) viewer->setStatusText(text);
}

void setExportStatus(Int32 status, Int32 flags, Bool threaded) {
    const std::shared_ptr<RenderDialog> viewer = std::atomic_load(&renderDlg); // it may be closed meanwhile
    String letters, text;
    Bool isNew = false;
    {
        static std::mutex texts; // the thread that paces engine updates tells of them too
        const std::lock_guard lock(texts);
        isNew = status != exportStatus;
        if (status != 0) exportStatus = status;
        if (flags != 0) exportFlags = flags;
        if (viewer) { // else the status line is empty
            if (flags != 0) letters = "[" + exportFlagsText(flags) + "] ";
            text = textOf();
        }
    }
    if (viewer && isNew) viewer->setStatusText({});
    if (viewer) viewer->setExportProgress(letters + text, threaded);

    const String line = letters + " " + text;
    const VideoPostStruct* call = vpCallRecord;
    if (call && call->volumeData)
        call->volumeData->StatusSetText(line);
    else
        StatusSetText(line);
}
