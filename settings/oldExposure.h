// What cameras and settings of older versions were like.
#pragma once

#include "c4d.h"

Bool hasOldExposure(Int32 version); // made by f-stop and ISO
Float32 convertOldExposure(Float32 exposure, Float32 fstop, Float32 iso);
Bool lacksVideoPost(Int32 version); // final frames had no settings of their own
