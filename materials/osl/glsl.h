// Turns scripts in a notation close to GLSL into OSL, and the text scanning that this takes.
#pragma once

#include "c4d.h"

// A shader with the code's "uniform" values as inputs: a shape by its distances, or else a colour.
String convertGlslToOsl(const String& source, Bool geometry);

// Positions are character indices. At the end of the text the results are empty.
String extractEnclosed(const String& text, Int32 start, char32_t open, char32_t close, Int32& end); // at the last one
String nextToken(const String& text, Int32 start, Int32& next); // a word, a number, or one of < = >
String nextLine(const String& text, Int32 start, Int32& next);  // with the empty lines behind it

// The first occurrence counts, unless a letter or digit follows; then there is none (-1), and no more is replaced.
Int32 findWholeWord(const String& text, const String& word, Int32 start);
String replaceWholeWords(const String& text, const String& word, const String& replacement);
