/*
 * Packs blocks of bytes with zlib and writes zip archives. Compress and Uncompress share a format
 * of their own: the original length, then a zlib stream. ZipFile writes each added file at once,
 * header, name and data, and keeps an Entry for it; Close turns these entries into the directory
 * and the end record, without which the archive is incomplete. Open closes an earlier archive
 * first, and the destructor closes the last one.
 */
#include <zlib.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "c4d/library.h"
#include "c4d/system.h"

namespace {

// Little-endian fields, as zip files have them.
class Writer {
public:
    void u16(UInt32 value) {
        // Only the low 16 bits are kept, low byte first: 0x0800 becomes the bytes 00 08.
        bytes.push_back(char(value));
        bytes.push_back(char(value >> 8));
    }
    void u32(UInt32 value) {
        u16(value);
        u16(value >> 16);
    }
    std::string bytes;
};

struct Entry {
    std::string name;
    UInt32 crc = 0, packed = 0, length = 0, place = 0, date = 0, time = 0;
    Bool deflated = false;
};

constexpr UInt32 kVersion = 20, kUtf8Names = 0x800;

// The fields that the entry's own header and the directory share.
void writeCommon(Writer& out, const Entry& entry) {
    out.u16(kVersion);
    out.u16(kUtf8Names);
    // Method 8 is deflate, and 0 means that the data lies there unpacked.
    out.u16(entry.deflated ? 8 : 0);
    out.u16(entry.time);
    out.u16(entry.date);
    out.u32(entry.crc);
    out.u32(entry.packed);
    out.u32(entry.length);
    out.u16(UInt32(entry.name.size()));
    out.u16(0);
}

// Raw deflate, as zip files want it.
std::string deflated(const std::string& data) {
    z_stream stream{};
    // The negative window size makes zlib leave out its own header and checksum; the entry's CRC
    // field does that work here.
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK) return {};
    // Large enough for the whole result, so a single deflate call can finish. Any other outcome
    // returns an empty string, which AddFile takes as a reason to store the data unpacked.
    std::string result(deflateBound(&stream, uLong(data.size())), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = uInt(data.size());
    stream.next_out = reinterpret_cast<Bytef*>(result.data());
    stream.avail_out = uInt(result.size());
    const Bool done = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    result.resize(done ? stream.total_out : 0);
    deflateEnd(&stream);
    return result;
}

} // namespace

// The length of the original comes first, in eight bytes.
Bytes Compress(const void* data, Int64 length, Int32) {
    if (!data || length < 0) return {};
    uLongf packed = compressBound(uLong(length));
    Bytes result(sizeof length + packed);
    std::memcpy(result.data(), &length, sizeof length);
    if (compress(result.data() + sizeof length, &packed, static_cast<const Bytef*>(data), uLong(length)) != Z_OK)
        return {};
    result.resize(sizeof length + packed);
    return result;
}

Bool Uncompress(const void* data, Int64 length, Bytes& result) {
    constexpr Int64 kBestRatio = 1032; // deflate packs no better; a larger claim is damage
    Int64 full = -1;
    if (!data || length <= Int64(sizeof full)) return false;
    std::memcpy(&full, data, sizeof full);
    const Int64 packed = length - Int64(sizeof full);
    // Checked before the memory is taken, so a damaged length cannot ask for a huge block. With 10
    // packed bytes, a claim of 11351 still passes and 11352 does not.
    if (full < 0 || full / kBestRatio > packed) return false;
    Bytes bytes(full);
    uLongf written = uLongf(full);
    UInt8 none;
    const Bytef* source = static_cast<const Bytef*>(data) + sizeof full;
    // An empty original leaves the vector without storage, so zlib gets the address of a spare
    // byte instead.
    if (uncompress(full ? bytes.data() : &none, &written, source, uLong(packed)) != Z_OK || Int64(written) != full)
        return false;
    // The caller's result is touched only here, so a failure leaves it as it was.
    result = std::move(bytes);
    return true;
}

struct ZipFile::State {
    std::ofstream file;
    std::vector<Entry> entries;
};

ZipFile::ZipFile() : state(std::make_unique<State>()) {}
ZipFile::~ZipFile() {
    Close();
}

Bool ZipFile::Open(const Filename& path) {
    Close();
    state->file.open(path.GetString().ToUtf8(), std::ios::binary | std::ios::trunc);
    return state->file.is_open();
}

Bool ZipFile::AddFile(const Filename& file, const String& nameInside) {
    if (!state->file.is_open()) return false;
    const std::filesystem::path path = file.GetString().ToUtf8();
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return false;
    std::ifstream source(path, std::ios::binary);
    std::string data(std::istreambuf_iterator<char>(source), {});
    // The size fields of an entry have 32 bits, so a longer file is refused before anything is
    // written.
    if (!source || data.size() > UINT32_MAX) return false;

    const DateTime now = DateTime::Now();
    Entry entry{nameInside.ToUtf8()};
    // Packs the date into 16 bits, with years counted from 1980: 15 March 2024 is 44 << 9 | 3 << 5
    // | 15, or 22639.
    entry.date = UInt32((now.year - 1980) << 9 | now.month << 5 | now.day);
    // Seconds are halved to fit five bits, so times are exact to two seconds.
    entry.time = UInt32(now.hour << 11 | now.minute << 5 | now.second / 2);
    entry.length = UInt32(data.size());
    entry.crc = UInt32(crc32(0, reinterpret_cast<const Bytef*>(data.data()), uInt(data.size())));
    // Taken before the header is written, since the directory must point to the header's first
    // byte.
    entry.place = UInt32(state->file.tellp());
    // Length and CRC above describe the original, so they must be set before data is replaced.
    // Data that would not shrink stays as it is.
    if (std::string packed = deflated(data); !packed.empty() && packed.size() < data.size()) {
        data = std::move(packed);
        entry.deflated = true;
    }
    entry.packed = UInt32(data.size());

    Writer head;
    head.u32(0x04034b50);
    writeCommon(head, entry);
    state->file << head.bytes << entry.name << data;
    state->entries.push_back(std::move(entry));
    return Bool(state->file);
}

Bool ZipFile::Close() {
    if (!state->file.is_open()) return false;
    // Where the directory will start; it must be read before the directory is written.
    const UInt32 place = UInt32(state->file.tellp());
    Writer directory;
    for (const Entry& entry : state->entries) {
        directory.u32(0x02014b50);
        directory.u16(kVersion);
        writeCommon(directory, entry);
        for (int i = 0; i < 3; ++i) directory.u16(0); // no comment, first disk, no attributes
        directory.u32(0);
        directory.u32(entry.place);
        directory.bytes += entry.name;
    }
    Writer end;
    end.u32(0x06054b50);
    // Two 16-bit disk numbers in one, both zero.
    end.u32(0);
    end.u16(UInt32(state->entries.size()));
    end.u16(UInt32(state->entries.size()));
    end.u32(UInt32(directory.bytes.size()));
    end.u32(place);
    end.u16(0);
    state->file << directory.bytes << end.bytes;
    const Bool complete = Bool(state->file);
    state->file.close();
    state->entries.clear();
    return complete;
}
