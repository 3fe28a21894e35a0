// Host libraries: tables of function pointers that plug-ins find by number.
#pragma once

#include <memory>
#include <vector>

#include "c4d/filename.h"

// The table, which lives as long as the host, or null.
void* CheckLib(Int32 id);
// Writes version and size into the first two Int32 of the table and keeps the pointer. False when the id is taken.
Bool InstallLibrary(Int32 id, void* table, Int32 version, Int32 size);

constexpr Int32 kCustomGuiLibrarySize = 520;
// The default entries of a custom GUI's library: `table` is a record of kCustomGuiLibrarySize zero bytes.
void FillCustomGuiLibrary(void* table);

// ---- The zip library

using Bytes = std::vector<UInt8>;
Bytes Compress(const void* data, Int64 length, Int32 mode = 2); // empty: it failed
Bool Uncompress(const void* data, Int64 length, Bytes& result);

class ZipFile {
public:
    ZipFile();
    ~ZipFile();
    Bool Open(const Filename& path);
    Bool AddFile(const Filename& file, const String& nameInside); // a missing file is left out; folders end with "/"
    Bool Close();

private:
    struct State;
    std::unique_ptr<State> state;
};
