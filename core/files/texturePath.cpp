#include "core/files/texturePath.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/graphCache.h"
#include "core/kept.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"

#include <algorithm>

namespace {

const char* const kTextureFolder = "tex";

Filename getDocumentFolder(const BaseDocument* document) {
    return document->GetDocumentPath();
}

// Files of the host's libraries have no place on the disk: a copy beside the scene stands for them.
String copyBesideScene(const BaseDocument* document, const Filename& name, const String& subfolder) {
    Filename folder = getDocumentFolder(document);
    if (folder.IsEmpty()) folder = GeGetC4DPath(hostFolder::startupWriteFolder);
    folder += kTextureFolder;
    if (subfolder.IsEmpty()) {
        GeFCreateDir(folder);
    } else {
        folder += subfolder;
        if (!GeFExist(folder, true)) {
            GeFCreateDirRec(folder);
            logPrint("create Dir");
        }
    }
    const Filename copy = folder + name.GetFileString();
    if (!GeFExist(copy)) GeFCopyFile(name, copy, 0);
    return copy.GetString();
}

// Such as "asset:/wood" and "preset://woods.lib4d"; other folders may begin with these words too.
Bool isInLibrary(const String& folder, const char* library) {
    const Int32 colon = folder.FindFirst(":");
    return colon > 0 && folder.StartsWith(library) && !folder.Left(colon).Contains("/") && !folder.Contains("..");
}

Kept<std::vector<String>> searchFolders;

// In the first of them that has it; empty: none does.
String findInSearchFolders(const String& file) {
    for (const String& folder : *searchFolders)
        if (const Filename path = Filename(folder) + file; GeFExist(path)) return path.GetString();
    return {};
}

} // namespace

void setTextureFolders(std::span<const String> chosen) {
    constexpr std::size_t kMost = 1000; // somebody chose a whole disk
    searchFolders->clear();
    for (const String& folder : chosen)
        if (!folder.IsEmpty() && GeFExist(folder, true)) searchFolders->push_back(folder);
    for (std::size_t i = 0; i < searchFolders->size() && searchFolders->size() < kMost; ++i)
        for (const Filename& below : listFolder((*searchFolders)[i], true))
            searchFolders->push_back((Filename((*searchFolders)[i]) + below).GetString());
}

String resolveTexturePath(const BaseDocument* document, const Filename& name, const Filename& suggestedFolder,
                          Bool search) {
    const BaseDocument* scene = document ? document : GetActiveDocument();
    if (!scene || name.IsEmpty()) return name.GetString();

    const Filename file = document ? makeAbsolutePath(document, name) : name;
    const String folder = file.GetDirectory().GetString();
    if (isInLibrary(folder, "preset")) return copyBesideScene(scene, file, {});
    if (isInLibrary(folder, "asset")) return copyBesideScene(scene, file, "assetdb");
    if (!folder.IsEmpty()) {
        // The scene's own folder comes before the one that the host was started in.
        const Filename home = getDocumentFolder(scene);
        String relative = file.GetString();
        relative.ReplaceAll("\\", "/"); // as Windows wrote it; the engine opens only what has slashes
        if (!folder.StartsWith("/"))
            for (const Filename& place : {home, home + kTextureFolder}) // "wood/oak.jpg" may lie in either
                if (const Filename below = place + Filename(relative); GeFExist(below)) return below.GetString();
        if (GeFExist(file)) return file.GetString();
        // Chosen on another machine: the scene may have brought it along.
        const String moved = resolveTexturePath(document, file.GetFileString(), suggestedFolder, search);
        return moved.IsEmpty() ? file.GetString() : moved;
    }

    Filename found;
    if (!search && suggestedFolder.IsEmpty()) return {};
    if (SearchTexture(getDocumentFolder(scene), file, suggestedFolder, found)) return found.GetString();
    return search ? findInSearchFolders(file.GetFileString()) : String();
}

String getNameToStore(const BaseDocument* document, const Filename& file) {
    const String bare = file.GetFileString();
    return resolveTexturePath(document, bare, {}, true) == file.GetString() ? bare : file.GetString();
}

String getImageTexturePath(const BaseDocument* document, BaseList2D* imageTexture) {
    if (!imageTexture) return {};
    if (!document) document = GetActiveDocument();
    String file = getPrmString(imageTexture, nodes::imageTexture::fileText);
    if (file.IsEmpty()) file = getPrmFilename(imageTexture, nodes::imageTexture::fileText, {}).GetString(); // volumes
    const String resolvedFor = getPrmString(imageTexture, nodes::imageTexture::cachedName);
    const String kept = getPrmString(imageTexture, nodes::imageTexture::cachedPath);

    // The host's search runs after the name has changed, and until it finds something: the file may arrive later.
    const Bool search = file != resolvedFor || !GeFExist(kept);
    // Another file may be called like the one before: that one's folder then comes last.
    String path = file != resolvedFor ? resolveTexturePath(document, file, {}, true) : String();
    if (path.IsEmpty() && !kept.IsEmpty()) {
        const Filename folder = GeFExist(kept) ? Filename(kept).GetDirectory() : Filename();
        path = resolveTexturePath(document, file, folder, search);
    }
    if (path.IsEmpty()) path = resolveTexturePath(document, file, Filename(file).GetDirectory(), search);

    BaseContainer* data = imageTexture->GetDataInstance();
    if (path != kept) data->SetString(nodes::imageTexture::cachedPath, path);
    if (file != resolvedFor) data->SetString(nodes::imageTexture::cachedName, file);
    return path;
}

Filename makeAbsolutePath(const BaseDocument* document, const Filename& name) {
    const String& text = name.GetString();
    if (!document || !(text.StartsWith("./") || text.StartsWith("../"))) return name;
    if (getDocumentFolder(document).IsEmpty()) return name; // not saved yet
    const String folder = getDocumentFolder(document).GetString() + "/";
    if (text.StartsWith("./")) return folder + text.SubStr(2);

    const std::vector<String> steps = splitPathFolders(name.GetDirectory());
    const std::vector<String> home = splitPathFolders(getDocumentFolder(document));
    const auto down = std::find_if(steps.begin(), steps.end(), [](const String& step) { return step != ".."; });
    const std::size_t up = std::size_t(down - steps.begin());

    String path;
    if (up > home.size()) { // further up than there are folders
        path = folder;
    } else {
        for (std::size_t i = 0; i + up < home.size(); ++i) path += home[i] + "/";
    }
    for (auto step = down; step != steps.end(); ++step) path += *step + "/";
    return path + name.GetFileString();
}

String resolvePathTokens(BaseDocument* document, const String& path, Int32 frame) {
    RenderData* renderData = document ? document->GetActiveRenderData() : nullptr;
    const BaseTakeData* takes = document ? document->GetTakeData() : nullptr;
    BaseTake* take = takes ? takes->GetCurrentTake() : nullptr;
    if (!renderData || !take) return path;
    String name =
        ReplacePathTokens(path, {document, renderData, renderData->GetDataInstance(), take, frame, {}}).GetString();
    const Bool hasRoot = name.StartsWith("/") || name.StartsWith("\\") || name.FindFirst(":") >= 0;
    if (!name.IsEmpty() && !hasRoot && !name.StartsWith(".")) name = "./" + name; // the host may run anywhere
    return makeAbsolutePath(document, name).GetString();
}

Filename withoutFormat(const Filename& name) {
    constexpr const char* kFormats[] = {"exr", "ivex", "jpeg", "jpg", "png", "psb", "psd", "tga", "tif", "tiff"};
    Filename stem = name;
    if (std::ranges::any_of(kFormats, [&](const char* format) { return name.CheckSuffix(format); })) stem.ClearSuffix();
    return stem;
}

String getFrameFile(BaseDocument* document, const Filename& name, Int32 frame, const String& suffix,
                    const String& separator) {
    if (name.GetFileString().IsEmpty()) return {};
    const Filename stem = withoutFormat(name);
    const String number = stem.GetFileString().Contains("$frame") ? String() : separator + getFrameText(frame);
    const String path = resolvePathTokens(document, stem.GetString() + number + suffix, frame);
    const Filename folder = Filename(path).GetDirectory();
    if (!folder.IsEmpty() && !GeFExist(folder, true)) GeFCreateDirRec(folder);
    return path;
}

std::vector<String> splitString(const String& text, const String& separator) {
    std::vector<String> parts;
    Int32 start = 0;
    for (Int32 end; start < text.GetLength(); start = end + 1) {
        end = text.FindFirst(separator, start);
        if (end < 0) end = text.GetLength();
        parts.push_back(text.SubStr(start, end - start));
    }
    return parts;
}

std::vector<String> splitPathFolders(const Filename& name) {
    String text = name.GetString() + "/";
    text.ReplaceAll("\\", "/");
    return splitString(text, "/");
}

std::vector<Filename> listFolder(const String& folder, Bool folders) {
    return listFolderMatching(folder, {}, folders);
}

static void addFilesBelow(const String& folder, const String& prefix, std::vector<String>& list) {
    constexpr std::size_t kMost = 1000; // somebody chose a whole disk
    for (const Filename& file : listFolder(folder, false))
        if (list.size() <= kMost) list.push_back(prefix + file.GetString());
    for (const Filename& below : listFolder(folder, true))
        if (list.size() <= kMost)
            addFilesBelow(folder + "/" + below.GetString(), prefix + below.GetString() + "/", list);
}

std::vector<String> listFilesBelow(const String& folder) {
    std::vector<String> list;
    addFilesBelow(folder, {}, list);
    return list;
}

Filename getResourceFolder() {
    return GeGetPluginPath() + "res";
}

void showFolder(const Filename& folder) {
    if (GeFExist(folder, true) && !folder.CheckSuffix("app")) GeExecuteFile(folder);
}

std::vector<Filename> listFolderMatching(const String& folder, const String& part, Bool folders) {
    std::vector<Filename> names;
    BrowseFiles entries{Filename(folder)};
    while (entries.GetNext()) {
        const Filename name = entries.GetFilename();
        if (entries.IsDir() == folders && name.GetString().Contains(part)) names.push_back(name);
    }
    return names;
}

void syncSameFileTextures(const BaseList2D* imageTexture, const String& file, Int32 imageType) {
    const BaseDocument* document = imageTexture ? imageTexture->GetDocument() : nullptr;
    std::vector<BaseList2D*> shaders;
    for (BaseMaterial* material = document ? document->GetFirstMaterial() : nullptr; material;
         material = material->GetNext()) {
        collectShaderTree(shaders, material, true);
    }
    for (BaseList2D* shader : shaders) {
        if (shader->GetType() == pluginId::ImageTexture &&
            getPrmString(shader, nodes::imageTexture::fileText) == file &&
            getPrmInt(shader, nodes::imageTexture::compression, 0) != imageType) {
            recordChange(shader);
            setPrmInt(shader, nodes::imageTexture::compression, imageType);
        }
    }
}

Bool deleteTextureCache() {
    const Filename folder = String(Lumora::ApiInfo::texCacheFolder());
    const Bool isCache = !folder.GetDirectory().IsEmpty() && folder.GetFileString().ToLower().Contains("cache");
    if (!isCache) return false;
    if (!GeFExist(folder, true)) return true;
    GePrint("Deleting texCache folder... " + folder.GetString());
    return GeFDelete(folder);
}

void askToDeleteTextureCache() {
    const Filename folder = String(Lumora::ApiInfo::texCacheFolder());
    if (folder.IsEmpty()) return;
    if (!QuestionDialog("Do you want to delete texture cache folder?")) {
        showFolder(folder);
        return;
    }
    if (!deleteTextureCache()) MessageDialog("The folder " + folder.GetString() + " could not be deleted.");
    clearGraphCache();
}
