// Scene packages that are in use: each is read once, into an engine graph of its own.
#pragma once

#include "lumora.h"

#include <mutex>
#include <string>

extern std::recursive_mutex packageLock; // held while they are read: others move them in time, or drop them

Lumora::ApiRootNodeGraph* findPackage(const std::string& path); // null: not read yet
void keepPackage(Lumora::ApiRootNodeGraph* package, const std::string& path);
void dropPackages();

// What a package hands out. One without an output of its own shows what it renders; null: nothing.
Lumora::ApiNode* getPackageOutput(Lumora::ApiRootNodeGraph& package);
