// The exposure of cameras and settings from older versions.
#pragma once

#include "c4d.h"

Bool hasOldExposure(Int32 version); // made by f-stop and ISO
Float32 convertOldExposure(Float32 exposure, Float32 fstop, Float32 iso);
