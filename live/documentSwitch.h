// What follows when another document becomes the active one.
#pragma once

#include "c4d.h"

class lumoraLive;

Bool followActiveDocument(lumoraLive& live); // false: nothing can be done yet
