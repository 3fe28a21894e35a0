// The page of the manual that belongs to what the user is looking at.
#pragma once

#include "c4d.h"

void openHelpPage(const String& page); // GUI thread only
