// How lists name a colour space of the OCIO configuration.
#pragma once

#include "c4d.h"

inline String getOcioLabel(const String& space) {
    return "OCIO:<" + space + ">";
}
