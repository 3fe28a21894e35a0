#include "documents/projectSave.h"

#include "catalogues/nodes/ids.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/objects/objectSettings.h"
#include "core/objects/objectWalk.h"

#include <algorithm>
#include <map>

namespace {

// Reads both files; false also when one of them cannot be read.
Bool haveSameContent(const Filename& first, const Filename& second) {
    BaseFile files[2];
    if (!files[0].Open(first) || !files[1].Open(second) || files[0].GetLength() != files[1].GetLength()) return false;
    constexpr Int64 kPart = 1 << 20;
    std::vector<Char> parts[2] = {std::vector<Char>(kPart), std::vector<Char>(kPart)};
    for (Int64 left = files[0].GetLength(); left > 0; left -= kPart) {
        const Int64 length = std::min(left, kPart);
        if (files[0].ReadBytes(parts[0].data(), length) != length) return false;
        if (files[1].ReadBytes(parts[1].data(), length) != length) return false;
        if (!std::equal(parts[0].begin(), parts[0].begin() + length, parts[1].begin())) return false;
    }
    return true;
}

// "wood.png" and 2 give "wood_2.png", "tex.0001.png" gives "tex_2.0001.png". 1 leaves the name as it is.
String getNumberedName(const String& name, Int32 number, Bool sequence) {
    if (number == 1) return name;
    Int32 place = Filename(name).GetFileStringNoSuffix().GetLength();
    if (sequence) getTrailingDigits(name, place);
    while (place > 1 && String("._- ").Contains(name.SubStr(place - 1, 1))) --place;
    return name.Left(place) + "_" + String::IntToString(number) + name.SubStr(place);
}

Bool copyFile(const Filename& from, const Filename& to) {
    const Bool copied = GeFCopyFile(from, to, fileFlag::copyFlag1);
    if (!copied && GeFExist(to)) GeFDelete(to); // a full disk leaves half a file
    logPrint((copied ? "File copied " : "Failed to copy ") + from.GetString() + " to " + to.GetString());
    return copied;
}

// The folder that gets the images. A file is copied once, and never over another one: where a name is taken by another
// picture, the copy gets a number, with all frames of its sequence.
class TextureFolder {
public:
    explicit TextureFolder(const Filename& folder) : folder(folder) {}

    // The copy's bare name; empty when the file or a frame of its sequence could not be copied.
    String add(const Filename& source, const BaseList2D* shader) {
        const auto [entry, isNew] = copies.try_emplace({source.GetString(), isBitmapSequence(shader)});
        if (isNew) entry->second = copy(source.GetDirectory(), getSequenceFiles(shader, source));
        return entry->second;
    }

private:
    const Filename folder;
    std::map<std::pair<String, Bool>, String> copies; // by source, alone or with its sequence

    Filename getTarget(const String& file, Int32 number, Bool sequence) const {
        return folder + getNumberedName(file, number, sequence);
    }

    String copy(const Filename& from, const std::vector<String>& files) const {
        const Bool sequence = files.size() > 1;
        Int32 number = 1;
        const auto isTaken = [&](const String& file) {
            const Filename target = getTarget(file, number, sequence);
            return GeFExist(target) && GeFExist(from + file) && !haveSameContent(from + file, target);
        };
        while (std::any_of(files.begin(), files.end(), isTaken)) ++number;

        Bool complete = true;
        for (const String& file : files) {
            if (sequence && !GeFExist(from + file)) continue; // the name may be that of a missing frame
            const Filename target = getTarget(file, number, sequence);
            complete = (GeFExist(target) || copyFile(from + file, target)) && complete;
        }
        return complete ? getNumberedName(files.front(), number, sequence) : String();
    }
};

// Points shaders at other files, and back again unless the change is kept.
class FileNames {
public:
    FileNames() = default;
    FileNames(const FileNames&) = delete;
    FileNames& operator=(const FileNames&) = delete;
    ~FileNames() {
        for (auto change = changes.rbegin(); change != changes.rend(); ++change) {
            change->shader->SetParameter(change->parameter, change->before);
        }
    }

    static Filename get(const BaseList2D* shader) {
        if (shader->GetType() == shaderType::ImageTexture) return getPrmString(shader, nodes::imageTexture::fileText);
        return getPrmFilename(shader, bitmapShaderParam::file, {});
    }

    void set(BaseList2D* shader, const String& name) {
        if (shader->GetType() != shaderType::ImageTexture) return set(shader, bitmapShaderParam::file, Filename(name));
        // The file chooser beside the name follows it; what was found under the old name no longer counts.
        set(shader, nodes::imageTexture::fileText, name);
        if (!getPrmFilename(shader, nodes::imageTexture::file, {}).IsEmpty()) {
            set(shader, nodes::imageTexture::file, Filename(name));
        }
        set(shader, nodes::imageTexture::cachedPath, String());
        set(shader, nodes::imageTexture::cachedName, String());
    }

    void keep() { changes.clear(); }

private:
    struct Change {
        BaseList2D* shader;
        Int32 parameter;
        GeData before;
    };
    std::vector<Change> changes;

    void set(BaseList2D* shader, Int32 parameter, const GeData& value) {
        GeData before;
        shader->GetParameter(parameter, before);
        changes.push_back({shader, parameter, before});
        shader->SetParameter(parameter, value);
    }
};

void copyTextureFile(const BaseDocument* document, BaseList2D* shader, TextureFolder& folder, FileNames& names) {
    const Filename name = FileNames::get(shader);
    if (name.IsEmpty()) return;
    const Filename source = findTextureFile(document, makeAbsolutePath(document, name));
    logPrint("FULLNAME " + name.GetString() + " correctedNAME:" + source.GetString());

    const String copy = folder.add(source, shader);
    if (!copy.IsEmpty()) {
        names.set(shader, copy);
    } else if (GeFExist(source)) {
        names.set(shader, source.GetString()); // names that lead there from the old folder would not from the new one
    }
}

// Image textures and bitmap shaders of all materials, objects and tags.
std::vector<BaseList2D*> collectImageShaders(const BaseDocument* document) {
    std::vector<BaseList2D*> shaders;
    std::vector<ObjectSettings> objects;
    collectObjectSettings(document, objects, -1);
    for (const ObjectSettings& record : objects) {
        collectShaderTree(shaders, record.object, true);
        for (BaseTag* tag = record.object->GetFirstTag(); tag; tag = tag->GetNext()) {
            collectShaderTree(shaders, tag, true);
        }
    }
    for (BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext()) {
        collectShaderTree(shaders, material, true);
    }
    std::erase_if(shaders, [](const BaseList2D* shader) {
        return shader->GetType() != shaderType::ImageTexture && shader->GetType() != shaderType::bitmapShader;
    });
    return shaders;
}

// Another scene that lies where this one goes stays, under a number.
Bool keepOtherScene(const BaseDocument* document, const Filename& scene) {
    if (!GeFExist(scene) || scene == document->GetFilePath()) return true;
    Int32 number = 2;
    Filename other;
    do other = scene.GetDirectory() + getNumberedName(scene.GetFileString(), number++, false);
    while (GeFExist(other));
    return copyFile(scene, other);
}

} // namespace

Bool saveProjectWithTextures(BaseDocument* document, const Filename& folderPath) {
    if (!document || folderPath.IsEmpty()) return false;
    const Filename path =
        folderPath.GetFileString().IsEmpty() ? folderPath.GetDirectory() : folderPath; // ends with "/"
    const Filename scene = path + (path.GetFileString() + ".c4d"), textures = path + "tex";
    GeFCreateDirRec(path);
    if (!GeFExist(textures, true)) {
        GeFCreateDir(textures);
        logPrint("create path");
    }

    FileNames names;
    TextureFolder folder(textures);
    for (BaseList2D* shader : collectImageShaders(document)) copyTextureFile(document, shader, folder, names);

    if (!keepOtherScene(document, scene) || !SaveDocument(document, scene)) {
        logPrint("not saved " + scene.GetString());
        return false;
    }
    // The scene that is open goes only when the saved one has proved readable.
    BaseDocument* saved = LoadDocument(scene);
    if (!saved) {
        logPrint("not loaded " + scene.GetString());
        return false;
    }
    names.keep();
    InsertDocument(saved);
    SetActiveDocument(saved);
    CloseDocument(document);
    return true;
}
