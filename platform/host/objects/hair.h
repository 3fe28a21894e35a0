// The host's hair objects: straight strands over a square.
#pragma once

class NodeData;

NodeData* allocateHair();
void installHairLibrary();
