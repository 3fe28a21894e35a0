// What the classes of materials do alike at their registration, and with their descriptions and buttons.
#pragma once

#include "c4d.h"

#include <span>

// Under the names in the node's table; with another name for the user when one is given.
Bool registerMaterial(Int32 type, Int32 info, DataAllocator* allocator, const String& name = {});
Int32 viewportTextureFlags(); // for classes that draw the texture themselves

template <class Data>
NodeData* makeNode() {
    return new Data;
}

// What an element is called for one type of material.
struct ElementName {
    Int32 type, element;
    const char* name;
};
void nameElements(Description* description, std::span<const ElementName> names, Int32 type, Int32 key);

void removeChoice(Description* description, Int32 element, Int32 choice);

// The toon ramp starts with one knot less than a gradient, and without interpolation. A filled link stays.
void addToonRamp(BaseList2D* node, Int32 link);

void shrinkPreviewObject(const PreviewSceneMessage& scene); // of classes that ask for a scene of their own

const char* getMaterialHelpPage(Int32 kind); // of the universal material

void showInNodeEditor(BaseList2D* node); // which it opens
