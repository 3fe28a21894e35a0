// Whole text files, in UTF-8. A file that cannot be opened, or is senselessly large, is told on the host's console.
#pragma once

#include "c4d.h"

constexpr Int64 kLargestText = Int64(64) << 20, kLargestList = Int64(1) << 30; // bytes

// On false the text stays as it was.
Bool readTextFile(const Filename& file, String& text, Int64 largest = kLargestText);
Bool writeTextFile(const Filename& file, const String& text);

// The text between "<name>" and "</name>"; `end` becomes the place behind it, when it is there.
String getTagValue(const String& text, const String& name, Int32& end);
