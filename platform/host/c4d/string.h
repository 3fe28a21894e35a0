// Unicode text. Copies share their characters until one of them is written.
#pragma once

#include "c4d/shared.h"
#include "c4d/types.h"

#include <functional>
#include <string>
#include <string_view>

class String {
public:
    String() = default;
    String(const char* utf8);
    String(std::string_view utf8);
    String(const std::string& utf8) : String(std::string_view(utf8)) {}
    explicit String(std::u32string characters) : text_(std::move(characters)) {}
    String(Int32 count, char32_t character);

    Int32 GetLength() const { return Int32(text_->size()); }
    Bool IsEmpty() const { return GetLength() == 0; }

    // A place outside the text reads as 0 and takes no character.
    char32_t operator[](Int32 index) const;
    void SetChar(Int32 index, char32_t character);

    // Ranges that reach beyond the text are cut.
    String Left(Int32 count) const;
    String Right(Int32 count) const;
    String SubStr(Int32 start, Int32 count = INT32_MAX) const;
    void Insert(Int32 position, const String& part);
    void Delete(Int32 position, Int32 count);
    void Replace(Int32 position, Int32 count, const String& part);

    // The place of a part, or -1.
    Int32 FindFirst(const String& part, Int32 start = 0) const;
    Int32 FindLast(const String& part) const;
    Bool Contains(const String& part) const { return FindFirst(part) >= 0; }
    Bool StartsWith(const String& part) const;
    Bool EndsWith(const String& part) const;
    Bool ReplaceFirst(const String& part, const String& with);
    Int32 ReplaceAll(const String& part, const String& with); // the number of hits
    String ToLower() const;

    std::string ToUtf8() const;
    // Writes at most `size` bytes with the closing zero, whole characters only; returns the length written.
    Int32 GetCString(char* buffer, Int32 size) const;
    char* GetCStringCopy(Int32 encoding = 4) const; // free with FreeMem

    static String IntToString(Int32 value) { return IntToString(Int64(value)); }
    static String IntToString(Int64 value);
    static String HexToString(UInt64 value);
    // Without a number of decimals at most three are written, and no trailing zeros. Never an exponent.
    static String FloatToString(Float value, Int32 decimals = -1);
    static String PointerToString(const void* value);
    // Text that is no number gives 0.
    Int32 ToInt32() const;
    Int64 ToInt64() const;
    Float ToFloat() const;

    UInt32 GetHash() const; // the same for the same text in every run

    String& operator+=(const String& other);
    friend String operator+(String left, const String& right) {
        left += right;
        return left;
    }
    friend Bool operator==(const String& left, const String& right) { return left.Characters() == right.Characters(); }
    friend Bool operator<(const String& left, const String& right) { return left.Characters() < right.Characters(); }

    const std::u32string& Characters() const { return *text_; }

private:
    Shared<std::u32string> text_;
};

template <>
struct std::hash<String> {
    std::size_t operator()(const String& text) const noexcept { return text.GetHash(); }
};
