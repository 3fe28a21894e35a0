#include "settings/lutFile.h"

#include "core/files/nodeFiles.h"
#include "core/files/textFile.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/pluginPrefs.h"

#include <cmath>
#include <sstream>

String findLutFault(const Filename& file) {
    if (!GeFExist(file)) return "This file does not exist.";
    if (!file.CheckSuffix("cube")) return {}; // the engine knows other kinds too
    String text;
    if (!readTextFile(file, text)) return "This file cannot be read.";
    std::istringstream lines(text.ToUtf8());
    Float wanted = 0, found = 0; // colours
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string word;
        Float size = 0, green = 0, blue = 0;
        if (!(words >> word)) continue;
        if (word == "LUT_3D_SIZE" || word == "LUT_1D_SIZE")
            wanted += words >> size ? std::pow(size, word == "LUT_3D_SIZE" ? 3 : 1) : 0;
        else if (std::string("+-.0123456789").find(word.front()) != std::string::npos)
            found += words >> green >> blue ? 1 : 0;
    }
    return wanted > 0 && found == wanted ? String() : "This file is damaged, or no LUT.";
}

Kept<CustomLuts> customLuts;

void LoadCustomLuts() {
    writeLog(LOG_RENDER, true, "LoadCustomLuts()\n");
    const String chosen = pluginPrefs->customLutPath;
    customLuts->folder = chosen.IsEmpty() ? (getResourceFolder() + "LUTs").GetString() : chosen;
    customLuts->files = listFilesBelow(customLuts->folder);
}

void collectLuts(const BaseContainer& values, const KeptLut& lut, AssetData& assets) {
    if (const Filename own = values.GetFilename(lut.file); !own.IsEmpty()) assets.Add(own, nullptr);
    if (const Filename offered = values.GetFilename(lut.offered); !offered.IsEmpty())
        assets.Add(Filename(customLuts->folder) + offered, nullptr);
}

Bool renameLut(BaseContainer& values, const KeptLut& lut, const BaseDocument* document, RenameAssetData& request) {
    const Filename offered = values.GetFilename(lut.offered);
    const Bool isOffered = !offered.IsEmpty() && Filename(customLuts->folder) + offered == request.oldName;
    if (!isOffered && !isSameFile(document, values.GetFilename(lut.file), request.oldName)) return false;
    values.SetFilename(lut.file, request.newName);
    if (isOffered) values.SetFilename(lut.offered, {});
    ++request.changes;
    return true;
}
