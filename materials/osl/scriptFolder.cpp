#include "materials/osl/scriptFolder.h"

#include "core/files/textFile.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "materials/osl/osl.h"

#include <algorithm>

Kept<OslScripts> oslScripts;

// A text whose file cannot be read stays.
static Bool readCode(const Filename& file, String& code) {
    String text;
    if (!readTextFile(file, text)) return false;
    const std::lock_guard lock(oslCodeMutex);
    code = text;
    return true;
}

void LoadOslScripts() {
    constexpr char kGradient[] = "pattern/gradient.osl";
    writeLog(LOG_RENDER, true, "LoadOslScripts()\n");
    const Bool isFirst = oslScripts->files.empty();
    const Filename own = getResourceFolder() + "osl_scripts";
    const Filename chosen = pluginPrefs->oslScriptPath;
    oslScripts->folder = (!chosen.IsEmpty() && GeFExist(chosen, true) ? chosen : own).GetString();

    oslScripts->files = listFilesBelow(oslScripts->folder);
    oslScripts->categories = {"/"};
    for (const String& script : oslScripts->files) {
        const String category = script.Left(std::max(0, script.FindLast("/")));
        if (!category.IsEmpty() && std::ranges::find(oslScripts->categories, category) == oslScripts->categories.end())
            oslScripts->categories.push_back(category);
    }
    if (isFirst)
        logPrint("Loaded " + numberText(oslScripts->files.size()) + " osl scripts from dir:" + oslScripts->folder);

    const Filename gradient = Filename(oslScripts->folder) + kGradient;
    readCode(GeFExist(gradient) ? gradient : own + kGradient, oslScripts->gradientCode);
    if (readCode(getResourceFolder() + "Cinema4Dnoises.osl", oslScripts->noiseCode)) return;
    pluginPrefs->oslHostShaders = false;
    writePluginPrefs(*pluginPrefs);
}
