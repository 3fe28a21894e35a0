// The name of a file, folder or library address. "/" and the backslash part folders; a name comes back as it was given.
#pragma once

#include "c4d/string.h"

class Filename {
public:
    Filename() = default;
    Filename(const char* path) : path_(path) {}
    Filename(const std::string& path) : path_(path) {}
    Filename(String path) : path_(std::move(path)) {}

    const String& GetString() const { return path_; }
    Bool IsEmpty() const { return path_.IsEmpty(); }

    String GetFileString() const; // the last part
    String GetFileStringNoSuffix() const;
    Filename GetDirectory() const;
    void SetFile(const String& name); // keeps the folder
    void SetDirectory(const Filename& folder);

    String GetSuffix() const;                     // behind the last dot of the last part, without the dot
    Bool CheckSuffix(const String& suffix) const; // whatever the case
    void SetSuffix(const String& suffix);         // replaces the one that is there
    void ClearSuffix();

    friend Filename operator+(const Filename& folder, const Filename& name);
    Filename& operator+=(const Filename& name) { return *this = *this + name; }
    friend Bool operator==(const Filename& left, const Filename& right) { return left.path_ == right.path_; }

private:
    String path_;
};
