// The two regions of an image: the one that the engine renders, and the part of the film that the image shows.
#pragma once

#include "c4d.h"
#include "lumora.h"

void getEngineRenderRegion(Bool& on, Lumora::UInt2& start, Lumora::UInt2& end, UInt32& value);
void setEngineRenderRegion(Bool on, Lumora::UInt2 start, Lumora::UInt2 end, UInt32 value);

// Of the engine's current render target. Without one nothing is written.
void getFilmRegion(Bool& on, Lumora::Int2& start, Lumora::Int2& end, UInt32& value);
void setFilmRegion(Bool on, Lumora::Int2 start, Lumora::Int2 end, UInt32 value);
