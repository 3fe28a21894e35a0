// Whole text files, in UTF-8. A file that cannot be opened is told on the host's console.
#pragma once

#include "c4d.h"

Bool readTextFile(const Filename& file, String& text); // on false the text stays as it was
Bool writeTextFile(const Filename& file, const String& text);

// The text between "<name>" and "</name>"; `end` becomes the place behind it, when it is there.
String getTagValue(const String& text, const String& name, Int32& end);
