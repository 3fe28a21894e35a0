#include "core/files/imageSequence.h"

#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"

#include <algorithm>

using namespace bitmapShaderParam; // image textures of the module keep the same ones

namespace {

enum Timing : Int32 { byDocumentFrame, byOwnRate, overRange };
enum Mode : Int32 { clampMode, loopMode, pingPongMode };

BaseTime getPrmTime(const BaseList2D* node, Int32 id) {
    GeData value;
    return node->GetParameter(id, value) ? value.GetTime() : BaseTime();
}

// Documents may begin before frame 0.
Int64 wrap(Int64 offset, Int64 period) {
    return (offset % period + period) % period;
}

// How many frames the sequence has run at this time, before its mode keeps it within `length`.
Int64 getRawOffset(Int32 documentFrameRate, const BaseList2D* shader, const BaseTime& time, Int64 length, Int32 mode) {
    const Int32 timingKind = getPrmInt(shader, timing, byDocumentFrame);
    if (timingKind == byDocumentFrame) return time.GetFrame(documentFrameRate);
    if (timingKind == byOwnRate) return time.GetFrame(getPrmFloat(shader, frameRate, documentFrameRate));
    if (timingKind != overRange) return 0;

    const BaseTime start = getPrmTime(shader, rangeStart), end = getPrmTime(shader, rangeEnd);
    const Int64 passes = Int64(getPrmInt(shader, extraPasses, 0)) + 1;
    if (time <= start) return 0;
    if (time >= end) return mode == pingPongMode ? passes * length : passes * (length + 1) - 1;
    const BaseTime run(Float(passes * length), documentFrameRate);
    return ((time - start) * run / (end - start)).GetFrame(documentFrameRate);
}

Bool isDigit(char32_t character) {
    return character >= '0' && character <= '9';
}

// The frame number in a file's name. Digits in the names of its folders do not count.
String getFrameDigits(const String& file, Int32& position) {
    const Int32 folderLength = file.GetLength() - Filename(file).GetFileString().GetLength();
    Int32 found = 0;
    const String digits = getTrailingDigits(file.SubStr(folderLength), found);
    if (!digits.IsEmpty()) position = folderLength + found;
    return digits;
}

} // namespace

Bool isMovieFile(const String& file) {
    const String suffix = Filename(file).GetSuffix().ToLower();
    return suffix == "mp4" || suffix == "mov" || suffix == "avi";
}

Bool isBitmapSequence(const BaseList2D* shader) {
    return shader && getPrmInt(shader, firstFrame, 0) != getPrmInt(shader, lastFrame, 0);
}

Int32 getSequenceFrame(Int32 documentFrameRate, const BaseList2D* shader, const BaseTime& time) {
    const Int64 first = getPrmInt(shader, firstFrame, 0), last = getPrmInt(shader, lastFrame, 0);
    if (last <= first) return Int32(std::max<Int64>(first, 0));

    const Int64 length = last - first;
    const Int32 modeKind = getPrmInt(shader, mode, clampMode);
    Int64 offset = getRawOffset(documentFrameRate, shader, time, length, modeKind);
    if (modeKind == clampMode) {
        offset = std::clamp<Int64>(offset, 0, length);
    } else if (modeKind == loopMode) {
        offset = wrap(offset, length + 1);
    } else if (modeKind == pingPongMode) {
        offset = wrap(offset, 2 * length);
        offset = std::min(offset, 2 * length - offset);
    }
    return Int32(std::clamp<Int64>(first + offset, 0, INT32_MAX));
}

String getSequenceFrameFile(const BaseDocument* document, const BaseList2D* shader, const String& file) {
    if (!document || !isBitmapSequence(shader) || isMovieFile(file)) return file;
    Int32 position = 0;
    const String digits = getFrameDigits(file, position);
    if (digits.IsEmpty()) return file;

    const String frame = numberText(getSequenceFrame(document->GetFps(), shader, document->GetTime()));
    const Int32 missing = std::max(0, digits.GetLength() - frame.GetLength());
    return file.Left(position) + String(missing, '0') + frame + file.SubStr(position + digits.GetLength());
}

Int32 getMovieFrame(const BaseDocument* document, const BaseList2D* shader, const String& file) {
    if (!document || !isBitmapSequence(shader) || !isMovieFile(file)) return -1;
    return getSequenceFrame(document->GetFps(), shader, document->GetTime());
}

// The length without a suffix such as "jp2"; but a number behind the last dot is a frame.
static Int32 getNameLength(const String& file) {
    const String suffix = Filename(file).GetSuffix();
    Int32 letters = 0;
    for (Int32 i = 0; i < suffix.GetLength(); ++i) letters += !isDigit(suffix[i]);
    return file.GetLength() - (letters > 0 ? suffix.GetLength() + 1 : 0);
}

String getTrailingDigits(const String& text, Int32& position) {
    Int32 end = getNameLength(text);
    while (end > 0 && !isDigit(text[end - 1])) --end;
    Int32 start = end;
    while (start > 0 && isDigit(text[start - 1])) --start;
    if (start == end) return {};
    position = start;
    return text.SubStr(start, end - start);
}

void getSequenceRange(const Filename& file, Int32& first, Int32& last, Int32& digits) {
    const String name = file.GetFileString();
    Int32 position = 0;
    const String ownNumber = getTrailingDigits(name, position);
    if (ownNumber.IsEmpty()) return;
    const String rest = name.SubStr(position + ownNumber.GetLength());

    digits = 0;
    Bool counted = false;
    for (const Filename& entry : listFolderMatching(file.GetDirectory().GetString(), name.Left(position), false)) {
        Int32 place = -1;
        const String other = entry.GetString(), number = getTrailingDigits(other, place);
        if (other != name.Left(position) + number + rest) continue; // of another sequence
        first = std::min(first, number.ToInt32());
        last = std::max(last, number.ToInt32());
        digits = !counted || digits == number.GetLength() ? number.GetLength() : 0;
        counted = true;
    }
}

String makeSequencePattern(const String& file, Int32& digits, Int32& runs) {
    if (file.IsEmpty()) return {};
    constexpr Int32 kFrameWidth = 4, kMostRuns = 2; // a run of four is taken for the frame number itself
    const String name = Filename(file).GetFileString();
    digits = runs = 0;
    Bool replacing = true;
    const Int32 length = getNameLength(name);
    String pattern = name.SubStr(length);
    pattern.ReplaceAll("%", "%%");
    for (Int32 end = length; end > 0;) {
        Int32 start = end;
        while (start > 0 && isDigit(name[start - 1])) --start;
        String part = name.SubStr(start, end - start);
        if (start == end) {
            part = name.SubStr(--start, 1);
            if (part == "%") part = "%%";
        } else if (replacing) {
            digits = end - start;
            replacing = ++runs < kMostRuns && digits != kFrameWidth;
            part = "%0" + numberText(digits) + "d";
        }
        pattern = part + pattern;
        end = start;
    }
    return pattern;
}
