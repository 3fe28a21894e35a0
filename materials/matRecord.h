// What the module keeps of one translated material: its engine nodes, and the state that tells whether it changed.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <vector>

// An engine node that was made for a shader, or for a value of the material.
struct NodeCacheEntry {
    Lumora::ApiItem* item = nullptr;
    BaseShader* shader = nullptr;
    Int32 slot = 0; // tells several nodes of one shader apart
    Int32 shaderDirty = 0;
    Int32 generation = 0;
    Bool used = false;     // by the present conversion
    Bool animated = false; // shows an image sequence
    Bool baked = false;    // a picture rendered from the host's shader, with its size and bits a pixel:
    Float64 bakeWidth = 0, bakeHeight = 0, bakeDepth = 0;
};

struct MatRecord {
    enum Flag : Int32 { animatedImage = 1, tracksObjects = 2 };

    String name;
    Int32 flags = 0;
    Bool lock = false; // true once converted in the present pass
    Bool hasInstanceColor = false;
    Bool trackChecksum = false;
    Bool stacked = false;
    Bool useImageTextures = true;
    Int32 dirtySum = 0; // -1: converted again by the next pass
    Int32 linkedSum = 0;
    Int32 generation = 0;
    Int32 bakeSize = 0;                                   // pixels; below 3 the baking takes its own
    Int64 linkID = 0;                                     // the key that also stands in the material
    Lumora::NodeType matType = Lumora::NodeType::anyType; // of apiMat

    BaseMaterial* material = nullptr;   // as it was when the record was made
    BaseMaterial* activeTwin = nullptr; // the same material in the other document of a send
    Lumora::ApiNode* apiMat = nullptr;
    BaseLink baseLink;
    Lumora::ApiNodeGraph* graph = nullptr; // null: the project's root graph
    Lumora::ApiNode* outputNode = nullptr; // of the record's own graph

    Vector checksum;
    std::vector<BaseLink> linkedObjects; // their changes convert the material again
    std::vector<Int32> linkedCounts;     // marks of the checksum walk, one for each linked object
    std::vector<NodeCacheEntry> nodes;

    // `stamp`: draws a new key and writes it into the material; otherwise the key is read from it.
    void init(BaseMaterial* material, Lumora::ApiNode* apiMat, Lumora::NodeType matType, Bool stamp);

    NodeCacheEntry& addNode(BaseShader* shader, Int32 slot, Lumora::ApiItem* item);
    NodeCacheEntry* findNode(Lumora::NodeType type, const BaseShader* shader, Int32 slot); // anyType: whatever it is
    NodeCacheEntry* findEntryByItem(const Lumora::ApiItem* item);
    Lumora::ApiItem* getNodeOfShader(const BaseShader* shader) const;

    // A conversion begins with the first and ends with the second, which destroys what was not used again.
    void resetUsed();
    Bool purgeUnused(Bool keep); // true: something was destroyed

    String dumpNodes() const;
};

// Eight words that travel with a material and its copies.
enum UniqueIdWord : Int32 { wordBaseMat = 0, wordLinkID = 1 };
Int64 getUniqueIdWord(const BaseList2D* node, Int32 word);
void setUniqueIdWord(BaseList2D* node, Int32 word, Int64 value);
