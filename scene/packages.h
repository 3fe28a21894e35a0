// Scene packages that the document shows: each is read once, into an engine graph of its own.
#pragma once

#include "c4d.h"
#include "lumora.h"

// What a package shows; null: nothing.
Lumora::ApiNode* getPackageOutput(Lumora::ApiRootNodeGraph& package);
