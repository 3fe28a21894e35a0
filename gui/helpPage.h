// The page of the manual that belongs to what the user is looking at. GUI thread only.
//
// Messages carry the address of a page's name, and those of other plug-ins may carry anything: only names that were
// sent from here are read.
#pragma once

#include "c4d.h"

void openHelpPage(const String& page); // in the help window, if that is open
void askForHelp(const String& page);   // opens the window too
String getHelpPage(UInt64 address);    // of a message; empty: no page
