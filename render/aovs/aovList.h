// The render AOVs of a video post: shaders in its list, linked from numbered places. A place may be empty.
// Callers open the undo step, so that several changes can be one.
#pragma once

#include "render/aovs/aov.h"

Int32 getAovCount(const BaseVideoPost* videoPost);               // places in use
BaseList2D* getAov(const BaseVideoPost* videoPost, Int32 place); // null: an empty place

// Into the first empty place or at the end; with an index it goes there, and the others move on.
BaseShader* addRenderAov(BaseVideoPost* videoPost, Lumora::NodeType type, Int32 index = -1);
BaseShader* addRenderAovFromInfo(BaseVideoPost* videoPost, const AovInfo& info);
void insertRenderAov(BaseVideoPost* videoPost, BaseShader* aov, Int32 index); // one that is in no list, as above
// To the place of another, in this order; those between make room. Where the node editor draws the AOVs stays as it is.
void moveRenderAovs(BaseVideoPost* videoPost, const std::vector<BaseList2D*>& moved, const BaseList2D* target);
void removeRenderAov(BaseVideoPost* videoPost, const BaseList2D* aov); // and closes the gaps
void clearRenderAovs(BaseVideoPost* videoPost);

void noteAovChange(BaseVideoPost* videoPost); // after the last change of a step

// The whole list in a file of the user's, for other scenes, which keeps the last three. Loading asks which one, and
// replaces the list in one step.
Bool saveRenderAovs(const BaseVideoPost* videoPost);
Bool loadRenderAovs(BaseVideoPost* videoPost); // false, and nothing changed: none was chosen
