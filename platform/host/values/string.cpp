/*
 * Holds text as whole code points, so indexes and lengths count characters and not bytes; UTF-8 is
 * decoded on the way in and encoded on the way out. Positions out of range are clamped or ignored
 * instead of failing. Edits go through text_.Write(), and most cutting and joining rests on SubStr
 * and Replace. Number parsing and printing don't depend on the locale.
 */
#include "c4d/string.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace {

constexpr char32_t kReplacement = 0xfffd; // stands for bytes that are no UTF-8

std::u32string decode(std::string_view utf8) {
    std::u32string out;
    out.reserve(utf8.size());
    for (std::size_t i = 0; i < utf8.size();) {
        const UInt8 lead = UInt8(utf8[i++]);
        if (lead < 0x80) {
            out += char32_t(lead);
            continue;
        }
        // The number of bytes that must follow the lead. Stray following bytes and the leads 0xc0
        // and 0xc1, which can only begin overlong forms, get 0 and so become the replacement.
        const int more = lead >= 0xf0 && lead < 0xf5 ? 3 : lead >= 0xe0 ? 2 : lead >= 0xc2 ? 1 : 0;
        // The mask keeps the lead's payload: five bits with one byte to follow, four with two,
        // three with three. For C3 A9 that is 3, then 3 << 6 | 0x29 = 0xe9.
        char32_t code = more ? lead & (0x3f >> more) : kReplacement;
        if (lead >= 0xf5)
            code = kReplacement;
        else
            for (int k = 0; k < more; ++k) {
                // The offending byte isn't consumed, so it is read again as a lead. C3 41 gives
                // the replacement and then "A", and a cut sequence can't swallow what follows it.
                if (i == utf8.size() || (UInt8(utf8[i]) & 0xc0) != 0x80) {
                    code = kReplacement;
                    break;
                }
                code = code << 6 | (UInt8(utf8[i++]) & 0x3f);
            }
        out += code;
    }
    return out;
}

void encode(std::string& out, char32_t code) {
    if (code < 0x80)
        out += char(code);
    else if (code < 0x800)
        out += {char(0xc0 | code >> 6), char(0x80 | (code & 0x3f))};
    else if (code < 0x10000)
        out += {char(0xe0 | code >> 12), char(0x80 | (code >> 6 & 0x3f)), char(0x80 | (code & 0x3f))};
    else
        out += {char(0xf0 | code >> 18), char(0x80 | (code >> 12 & 0x3f)), char(0x80 | (code >> 6 & 0x3f)),
                char(0x80 | (code & 0x3f))};
}

// Latin, Greek and Cyrillic letters, without regard to the machine's language.
char32_t lower(char32_t c) {
    if (c < 0x80) return c >= 'A' && c <= 'Z' ? c + 32 : c;
    // 0xd7 is the multiplication sign, which sits among the capitals but has no small form.
    if (c >= 0xc0 && c <= 0xde && c != 0xd7) return c + 32;
    // Capitals have even codes here and small letters odd ones, so setting the lowest bit changes
    // 0x100 to 0x101 and leaves 0x101 alone.
    if ((c >= 0x100 && c <= 0x137) || (c >= 0x14a && c <= 0x177)) return c | 1;
    if (c >= 0x391 && c <= 0x3a9) return c + 32;
    if (c >= 0x410 && c <= 0x42f) return c + 32;
    if (c >= 0x400 && c <= 0x40f) return c + 80;
    return c;
}

// Reads the number at the start of a text, behind blanks and a plus sign.
template <class T>
T parse(const String& text) {
    const std::string utf8 = text.ToUtf8();
    const char *at = utf8.data(), *end = at + utf8.size();
    while (at != end && (*at == ' ' || *at == '\t' || *at == '\n' || *at == '\r')) ++at;
    // from_chars accepts neither leading blanks nor a plus sign, so both are stepped over by hand.
    if (at != end && *at == '+') ++at;
    T value = 0;
    // Text behind the number is ignored, so "12 cm" gives 12. No number, or one too large for T,
    // gives 0.
    const auto result = std::from_chars(at, end, value);
    return result.ec == std::errc() ? value : 0;
}

} // namespace

String::String(const char* utf8) : String(std::string_view(utf8 ? utf8 : "")) {}
String::String(std::string_view utf8) {
    if (!utf8.empty()) text_ = decode(utf8);
}
String::String(Int32 count, char32_t character) : text_(std::u32string(std::max(count, 0), character)) {}

// Out of range gives 0, so callers can look at a neighbour without testing the length.
char32_t String::operator[](Int32 index) const {
    return index >= 0 && index < GetLength() ? (*text_)[index] : 0;
}

void String::SetChar(Int32 index, char32_t character) {
    if (index >= 0 && index < GetLength()) text_.Write()[index] = character;
}

String String::Left(Int32 count) const {
    return SubStr(0, count);
}

String String::Right(Int32 count) const {
    return SubStr(GetLength() - std::clamp(count, 0, GetLength()));
}

String String::SubStr(Int32 start, Int32 count) const {
    // A negative start moves to 0 without shortening the count: SubStr(-2, 3) gives the first
    // three characters.
    const Int32 first = std::clamp(start, 0, GetLength());
    if (first == 0 && count >= GetLength()) return *this;
    return String(text_->substr(first, std::max(count, 0)));
}

void String::Insert(Int32 position, const String& part) {
    Replace(position, 0, part);
}

void String::Delete(Int32 position, Int32 count) {
    Replace(position, count, {});
}

void String::Replace(Int32 position, Int32 count, const String& part) {
    const String kept = part; // may be this text itself
    // Clamping the position keeps replace from throwing; past the end, the part is appended. A
    // count of 0 or less removes nothing, and one that is too large stops at the end.
    text_.Write().replace(std::clamp(position, 0, GetLength()), std::max(count, 0), *kept.text_);
}

Int32 String::FindFirst(const String& part, Int32 start) const {
    const auto place = text_->find(*part.text_, std::max(start, 0));
    return place == std::u32string::npos ? -1 : Int32(place);
}

Int32 String::FindLast(const String& part) const {
    const auto place = text_->rfind(*part.text_);
    return place == std::u32string::npos ? -1 : Int32(place);
}

Bool String::StartsWith(const String& part) const {
    return text_->starts_with(*part.text_);
}

Bool String::EndsWith(const String& part) const {
    return text_->ends_with(*part.text_);
}

Bool String::ReplaceFirst(const String& part, const String& with) {
    // An empty part would be found at 0 and turn the call into an insertion, so it counts as not
    // found.
    const Int32 place = part.IsEmpty() ? -1 : FindFirst(part);
    if (place < 0) return false;
    Replace(place, part.GetLength(), with);
    return true;
}

Int32 String::ReplaceAll(const String& part, const String& with) {
    if (part.IsEmpty()) return 0;
    Int32 hits = 0;
    std::u32string out;
    Int32 from = 0;
    // The search goes on behind the hit in the old text, so inserted text isn't searched and
    // replacing "a" with "aa" ends. "aaa" with "aa" to "b" gives "ba" and one hit. Building in out
    // also lets either argument be this text.
    for (Int32 place; (place = FindFirst(part, from)) >= 0; from = place + part.GetLength(), ++hits)
        out.append(*text_, from, place - from).append(*with.text_);
    if (hits) text_ = out.append(*text_, from);
    return hits;
}

String String::ToLower() const {
    String result = *this;
    if (!IsEmpty())
        for (char32_t& c : result.text_.Write()) c = lower(c);
    return result;
}

std::string String::ToUtf8() const {
    std::string out;
    out.reserve(text_->size());
    for (char32_t c : *text_) encode(out, c);
    return out;
}

// Returns the bytes written, without the closing zero. Text that doesn't fit is cut before a whole
// character: "é" takes two bytes, so a buffer of size 2 gets an empty text.
Int32 String::GetCString(char* buffer, Int32 size) const {
    if (!buffer || size <= 0) return 0;
    const std::string utf8 = ToUtf8();
    std::size_t length = std::min(utf8.size(), std::size_t(size - 1));
    while (length < utf8.size() && length && (UInt8(utf8[length]) & 0xc0) == 0x80) --length;
    std::memcpy(buffer, utf8.data(), length);
    buffer[length] = 0;
    return Int32(length);
}

// The caller owns the copy. It is null when the allocation fails.
char* String::GetCStringCopy(Int32) const {
    const std::string utf8 = ToUtf8();
    auto* copy = static_cast<char*>(AllocMem(Int64(utf8.size()) + 1));
    if (copy) std::memcpy(copy, utf8.c_str(), utf8.size() + 1);
    return copy;
}

String String::IntToString(Int64 value) {
    return std::to_string(value);
}

String String::HexToString(UInt64 value) {
    char text[20];
    return std::string_view(text, std::to_chars(text, std::end(text), value, 16).ptr - text);
}

String String::FloatToString(Float value, Int32 decimals) {
    char text[400]; // the largest number has 309 digits
    // At 60 decimals the longest result is a sign, 309 digits, a point and 60 more, 371 in all,
    // which fits the buffer.
    const Int32 wanted = decimals < 0 ? 3 : std::min(decimals, 60);
    std::string_view out(text, std::to_chars(text, std::end(text), value, std::chars_format::fixed, wanted).ptr - text);
    // Negative decimals mean up to three, without closing zeros: 2.5 goes from "2.500" to "2.5",
    // and 2 from "2.000" to "2". The test for a point protects the zeros of whole numbers.
    if (decimals < 0 && out.find('.') != out.npos) {
        out = out.substr(0, out.find_last_not_of('0') + 1);
        if (out.ends_with('.')) out.remove_suffix(1);
    }
    // Small negative numbers round to this: -0.0001 becomes "-0.000", then "-0".
    if (out == "-0") out = "0";
    return out;
}

String String::PointerToString(const void* value) {
    return "0x" + HexToString(UInt64(reinterpret_cast<std::uintptr_t>(value)));
}

Int32 String::ToInt32() const {
    return parse<Int32>(*this);
}

Int64 String::ToInt64() const {
    return parse<Int64>(*this);
}

Float String::ToFloat() const {
    const Float value = parse<Float>(*this);
    // from_chars also reads "inf" and "nan"; these become 0.
    return std::isfinite(value) ? value : 0;
}

UInt32 String::GetHash() const {
    UInt32 hash = 2166136261u;
    for (char32_t c : *text_)
        for (int shift = 0; shift < 32; shift += 8) hash = (hash ^ (c >> shift & 0xff)) * 16777619u;
    return hash;
}

String& String::operator+=(const String& other) {
    if (IsEmpty()) return *this = other;
    // The copy keeps the added text intact while Write() changes this one, as in s += s.
    const String kept = other;
    if (!kept.IsEmpty()) text_.Write() += *kept.text_;
    return *this;
}
