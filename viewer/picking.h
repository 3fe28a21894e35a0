// What a hit of the engine's pick is to the user. GUI thread.
#pragma once

#include "c4d.h"
#include "lumora.h"

void showObjectsAgain();                                   // after an edit that the live render does not look for
void tellNothingThere();                                   // after a pick that the user made on purpose
BaseObject* findPickedObject(const Lumora::ApiNode* node); // as the object manager shows it; null: of no object
