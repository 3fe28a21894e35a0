#include "core/files/textFile.h"

#include "core/files/wholeFile.h"

namespace {

Bool fail(const String& reason, const Filename& file) {
    GePrint(reason + ":" + file.GetString());
    return false;
}

} // namespace

Bool readTextFile(const Filename& name, String& text, Int64 largest) {
    BaseFile file;
    if (!GeFExist(name) || !file.Open(name, FILEOPEN_READ)) return fail("File not found", name);
    if (file.GetLength() > largest) return fail("File too large", name);
    std::string bytes(std::size_t(std::max<Int64>(file.GetLength(), 0)), '\0');
    bytes.resize(std::size_t(std::max<Int64>(file.ReadBytes(bytes.data(), Int64(bytes.size())), 0)));
    text = bytes;
    return true;
}

static Int64 getLength(const Filename& name) {
    BaseFile file;
    return file.Open(name, FILEOPEN_READ) ? file.GetLength() : -1;
}

Bool writeTextFile(const Filename& name, const String& text) {
    const std::string bytes = text.ToUtf8();
    const Filename fresh = getFreshFile(name);
    BaseFile file;
    Bool written = file.Open(fresh, FILEOPEN_WRITE) && file.WriteBytes(bytes.data(), Int64(bytes.size()));
    file.Close();
    written = written && getLength(fresh) == Int64(bytes.size()); // a full disk shows only now
    if (written && replaceByFresh(name)) return true;
    GeFDelete(fresh);
    return fail("File not found", name);
}

String getTagValue(const String& text, const String& name, Int32& end) {
    const String opening = "<" + name + ">", closing = "</" + name + ">";
    if (opening.GetLength() + closing.GetLength() >= text.GetLength()) return {};
    const Int32 mark = text.FindFirst(opening);
    const Int32 start = mark + opening.GetLength();
    const Int32 stop = mark < 0 ? -1 : text.FindFirst(closing, start);
    if (stop < 0) return {};
    end = stop + closing.GetLength();
    return text.SubStr(start, stop - start);
}
