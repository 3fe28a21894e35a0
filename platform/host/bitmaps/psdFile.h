// Layered files of image editors.
#pragma once

#include "platform/host/bitmaps/bitmapData.h"

// `large`: the variant for files above two gigabytes. 16 bits a channel where the flags ask for 16 or 32.
Int32 writePsdFile(std::span<const NamedImage> images, const std::string& path, Bool large, Int32 flags);
