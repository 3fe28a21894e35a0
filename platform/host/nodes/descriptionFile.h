// Static description resources as they lie on disk; README.md describes their form.
#pragma once

#include "c4d/description.h"

#include <map>
#include <string>

struct DescriptionFile {
    std::list<DescriptionElement> elements;
    std::map<std::string, Int32> ids; // of the header, without names that have two values
};

// Read once and kept. Null for a missing or damaged resource; the console names the fault of a damaged one.
const DescriptionFile* findDescriptionFile(const std::string& name);

// Folders searched before the plug-in's own, the last one first.
void addDescriptionFolder(const std::string& folder);

// Texts by the name or number of their id, from a file like X.str. None for a missing or damaged file; the console
// names the fault of a damaged one.
std::map<std::string, String> readTexts(const std::string& path);
