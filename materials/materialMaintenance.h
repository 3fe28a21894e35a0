// Which materials a document uses, and what is done with the others.
#pragma once

#include "c4d.h"

Bool isMaterialInDocument(const BaseDocument* document, const BaseMaterial* material);

// Takes used materials, and what they blend or clip with, out of the candidates.
void dropUsedMaterials(const std::vector<BaseMaterial*>& used, std::vector<BaseMaterial*>& candidates);
void collectUnusedMaterials(BaseDocument* document, std::vector<BaseMaterial*>& unused, Bool renderableOnly,
                            Bool skipHidden);

// From the document, as part of the undo step that is open. Of their shaders stay those that others need.
void removeMaterials(std::span<BaseMaterial* const> materials);

// In the active document.
void removeUnusedMaterials();
void removeDuplicateMaterials(); // blind to the module's own stamps

// In the document, with all that it is made of. The material itself when it lies there already.
BaseMaterial* bringMaterialInto(BaseDocument* document, BaseMaterial* material);

// On the texture tag of the old material; without one on the last tag for the whole object, else on a new one.
void assignMaterialToObject(BaseDocument* document, BaseObject* object, const BaseMaterial* oldMaterial,
                            BaseMaterial* material);
void assignMaterialToTag(BaseDocument* document, BaseObject* object, TextureTag* tag,
                         BaseMaterial* material); // null: new
