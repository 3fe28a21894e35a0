// Copies of engine nodes by the file that they were made from, so that an image need not be read again.
#pragma once

#include "c4d.h"
#include "lumora.h"

// `skip`: the file changes with time.
void cacheNodeGraph(Lumora::ApiItem* item, const Filename& file, Bool skip);
Lumora::ApiItem* findCachedNodeGraph(const Filename& file, Bool skip);
void clearGraphCache();
