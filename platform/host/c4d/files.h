// Files, folders and what the host keeps for plug-ins between two runs. No call shows an error; the result tells.
#pragma once

#include <memory>

#include "c4d/filename.h"

class BaseContainer;

// ---- Folders of the host

Filename GeGetPluginPath();          // the folder of the module
Filename GeGetC4DPath(Int32 folder); // a hostFolder
Filename GetApplicationPath();

// ---- Files and folders

Bool GeFExist(const Filename& path, Bool folder = false);                // only files, or only folders
Bool GeFCreateDir(const Filename& path);                                 // one level
Bool GeFCreateDirRec(const Filename& path);                              // with all parents
Bool GeFCopyFile(const Filename& from, const Filename& to, Int32 flags); // never overwrites
Bool GeFDelete(const Filename& path);                                    // a file, or a folder with its contents
struct DateTime;
Bool GetFileTime(const Filename& path, DateTime& modified);
Int64 GetFreeSpace(const String& drive);

// Entries of one folder, ordered by name.
class BrowseFiles {
public:
    explicit BrowseFiles(const Filename& folder);
    ~BrowseFiles();
    Bool GetNext();               // goes to the next entry, the first time to the first
    Filename GetFilename() const; // the bare name
    Bool IsDir() const;

private:
    struct State;
    std::unique_ptr<State> state;
};

// Looks for a texture in the suggested folder, then in the document's folder and its "tex" folder.
Bool SearchTexture(const Filename& documentFolder, const Filename& name, const Filename& suggestedFolder,
                   Filename& found);
Bool IsInSearchPath(const Filename& file, const Filename& documentFolder);

// ---- Reading and writing

enum class FILEOPEN { READ, WRITE, APPEND };
constexpr FILEOPEN FILEOPEN_READ = FILEOPEN::READ, FILEOPEN_WRITE = FILEOPEN::WRITE, FILEOPEN_APPEND = FILEOPEN::APPEND;

// Bytes. One object can be opened again and again.
class BaseFile {
public:
    BaseFile();
    ~BaseFile();
    Bool Open(const Filename& path, FILEOPEN mode = FILEOPEN::READ);
    void Close();
    Int64 GetLength();
    Int64 ReadBytes(void* data, Int64 length); // the number really read
    Bool WriteBytes(const void* data, Int64 length);

private:
    struct State;
    std::unique_ptr<State> state;
};

// Values with their types, in order. Reading fails at the end, at a damaged place and at a value of another type.
class HyperFile {
public:
    HyperFile();
    ~HyperFile();
    Bool Open(Int32 ident, const Filename& path, FILEOPEN mode, Int32 dialogMode);
    Bool Close(); // false: what was written is not complete

    Bool WriteString(const String& value);
    Bool WriteInt32(Int32 value);
    Bool WriteContainer(const BaseContainer& value);
    Bool ReadString(String& value);
    Bool ReadInt32(Int32& value);
    Bool ReadContainer(BaseContainer& value); // replaces the container

private:
    struct State;
    std::unique_ptr<State> state;
};

// ---- World plug-in data: one container for each id, kept for the user from run to run

Bool GetWorldPluginData(Int32 id, BaseContainer& data);                         // a copy; false when there is none
Bool SetWorldPluginData(Int32 id, const BaseContainer& data, Bool add = false); // replaces, or adds to what is there
