// Numbered image files and movies in image textures.
#pragma once

#include "c4d.h"

Bool isMovieFile(const String& file);
Bool isBitmapSequence(const BaseList2D* shader);

// The frame that the shader shows at a time of the document, by its timing parameters.
Int32 getSequenceFrame(Int32 documentFrameRate, const BaseList2D* shader, const BaseTime& time);
// The file with that frame; a movie holds all of them.
String getSequenceFrameFile(const BaseDocument* document, const BaseList2D* shader, const String& file);

// The frame to load from the file at the document's time; -1 where it holds one picture.
Int32 getMovieFrame(const BaseDocument* document, const BaseList2D* shader, const String& file);

// The last run of digits before the suffix. Without one the position is not written.
String getTrailingDigits(const String& text, Int32& position);
// Widens the caller's range by the frames on the disk. `digits` is their common width, 0 when it varies.
void getSequenceRange(const Filename& file, Int32& first, Int32& last, Int32& digits);
// The file's bare name as a printf pattern, with its last number or two replaced.
String makeSequencePattern(const String& file, Int32& digits, Int32& runs);
