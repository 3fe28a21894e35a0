// Descriptors of render AOVs, and presets made of them.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <vector>

// One render AOV: a row of the table, an entry of a preset, or what a node says.
struct AovInfo {
    Int32 category = 0;
    Lumora::NodeType aovType = Lumora::NodeType::anyType;
    Int32 subValue = 0; // light, cryptomatte, custom or global-texture index
    String name;
    Bool showOptions = false;
    Float64 option1 = 0, option2 = 0, option3 = 0; // by type; switches as 0 and 1
    Int32 count = 0, maxCount = 1;                 // in the document, and how many there may be

    void fromContainer(const String& name, const BaseContainer& container); // of a node or a preset
    void toContainer(BaseContainer& container) const;
    void writeOptions(BaseContainer& container) const; // only what the type has
};

struct AovPreset {
    String name;
    Bool userPreset = false;
    std::vector<AovInfo> infos;

    void fromContainer(const BaseContainer& container);
    BaseContainer toContainer() const;
};

AovInfo findAovInfo(Lumora::NodeType aovType);              // an empty one when there is none
String getIndexName(Lumora::NodeType aovType, Int32 index); // of a light or a kind of matte; else empty
void convertOldRenderPasses(BaseVideoPost* videoPost);
