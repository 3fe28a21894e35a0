/*
 * Splits and joins paths as plain text, without touching the disk. Two positions carry it: the
 * start of the last part, behind the last slash of either kind, and the dot of its suffix.
 */
#include "c4d/filename.h"

namespace {

// Where the last part begins.
Int32 fileStart(const String& path) {
    for (Int32 i = path.GetLength(); i > 0; --i)
        if (path[i - 1] == '/' || path[i - 1] == '\\') return i;
    return 0;
}

// The place of the last part's dot; the length when it has none. A leading dot belongs to the name.
Int32 suffixDot(const String& path) {
    // Stops before the start itself, so ".cfg" has no suffix, while "a.tar.gz" has "gz".
    for (Int32 i = path.GetLength(), start = fileStart(path); --i > start;)
        if (path[i] == '.') return i;
    return path.GetLength();
}

} // namespace

String Filename::GetFileString() const {
    return path_.SubStr(fileStart(path_));
}

String Filename::GetFileStringNoSuffix() const {
    const Int32 start = fileStart(path_);
    return path_.SubStr(start, suffixDot(path_) - start);
}

Filename Filename::GetDirectory() const {
    const Int32 start = fileStart(path_);
    // "dir/a" gives "dir", and "/a" gives "/".
    return path_.Left(start > 1 ? start - 1 : start); // the root keeps its slash
}

void Filename::SetFile(const String& name) {
    *this = GetDirectory() + Filename(name);
}

void Filename::SetDirectory(const Filename& folder) {
    *this = folder + Filename(GetFileString());
}

String Filename::GetSuffix() const {
    // Without a dot the start lies past the end, which SubStr clamps to an empty text.
    return path_.SubStr(suffixDot(path_) + 1);
}

Bool Filename::CheckSuffix(const String& suffix) const {
    return GetSuffix().ToLower() == suffix.ToLower();
}

void Filename::SetSuffix(const String& suffix) {
    ClearSuffix();
    path_ += "." + suffix;
}

void Filename::ClearSuffix() {
    path_ = path_.Left(suffixDot(path_));
}

Filename operator+(const Filename& folder, const Filename& name) {
    // An empty side must add no slash, or a bare name would turn into a path from the root.
    if (folder.IsEmpty()) return name;
    if (name.IsEmpty()) return folder;
    const char32_t last = folder.path_[folder.path_.GetLength() - 1], first = name.path_[0];
    // Keeps one slash at the joint: "a/" and "/b" give "a/b".
    if (last == '/' || last == '\\') return folder.path_ + (first == '/' ? name.path_.SubStr(1) : name.path_);
    return folder.path_ + (first == '/' ? "" : "/") + name.path_;
}
