// New nodes on the canvas. Each call is one undo step.
#pragma once

#include "catalogues/nodeCatalog.h"

struct BLPoint;
class Filename;
class GuiBox;
class NodeGraphArea;

GuiBox* insertNode(NodeGraphArea& canvas, const NodeCatalogEntry& entry, const BLPoint& position); // null: none
void insertFromMenu(NodeGraphArea& canvas, const NodeCatalogEntry& entry);    // in sight, beside what it may feed
void insertFoundNode(NodeGraphArea& canvas, const NodeCatalogEntry& entry);   // at the marker, and into its wire
void insertDraggedNode(NodeGraphArea& canvas, const NodeCatalogEntry& entry); // at the pointer, or into what lies there
void insertImages(NodeGraphArea& canvas, const std::vector<Filename>& files,
                  const BLPoint& place);                     // one: into what lies there
void insertWiredNode(NodeGraphArea& canvas, Int32 pluginId); // feeds all inputs of the selected boxes that take it
void insertCompositeTexture(NodeGraphArea& canvas);          // with the selected boxes as its layers
void groupBoxes(NodeGraphArea& canvas, const std::vector<GuiBox*>& list);
void convertToSubMaterial(NodeGraphArea& canvas, GuiBox& box); // a copy, as a layer of the composite material
