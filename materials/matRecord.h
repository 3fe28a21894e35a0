// What the module keeps of one translated material: its engine nodes, and the state that tells whether it changed.
#pragma once

#include "core/nodes/linkTo.h"
#include "lumora.h"

#include <vector>

// An engine node that was made for a shader, or for a value of the material.
struct NodeCacheEntry {
    Lumora::ApiItem* item = nullptr;
    LinkTo<BaseList2D> shader; // or the material itself
    Int32 slot = 0;            // tells several nodes of one shader apart
    Bool displaces = false;    // moves the surface: has nodes of its own, whose pictures may be finer
    UInt64 shaderChanges = 0;  // that a picture was made from
    Bool used = false;         // by the present conversion
    Bool translated = false;   // so far in the present conversion: it need not be done twice
    Bool baked = false;        // a picture rendered from the host's shader, with its size and bits a pixel:
    Float64 bakeWidth = 0, bakeHeight = 0, bakeDepth = 0;
    Float64 lastFrame = 0; // of the document, when the picture was last compared with the shader
    UInt64 lastLook = 0;   // of the shader then
};

// What holds while one material is converted. Materials convert side by side, each with its own.
struct RunningConversion {
    Int32 colorTransform = colorCode::colorUnchanged; // for the colours of the host's standard material
    Float64 imageGamma = 0;                           // of image files, instead of their own; 0: none
    Bool alphaImages = false;                         // files become alpha images
    Bool displaces = false;                           // what is translated moves the surface
    std::vector<const BaseShader*> path;              // from the material down to the shader being translated
};

struct MatRecord {
    enum Flag : Int32 {
        animatedImage = 1, // or another texture that changes with time
        tracksObjects = 2,
        bakedImage = 4, // each frame has to be looked at
        maybeAnimated = animatedImage | bakedImage,
    };

    String name;
    Int32 flags = 0;
    Bool hasInstanceColor = false;
    Bool trackChecksum = false;
    UInt64 hostShaderWay = 0; // how shaders of the host were translated; 0: there are none
    Bool stacked = false;     // copies of it lie in stacks
    Int64 dirtySum = 0;       // -1: converted again by the next pass
    UInt64 linkedSum = 0;     // of the objects that the material depends on
    Int32 bakeSize = 0;       // edge of baked textures in pixels; below 3 the settings say it
    Int64 linkID = 0;         // the key that also stands in the material
    Lumora::NodeType matType = Lumora::NodeType::anyType; // of apiMat

    BaseMaterial* material = nullptr; // its address when the record was made
    Lumora::ApiNode* apiMat = nullptr;
    std::vector<Lumora::Pin> filledPins; // of it, where not all are written each time
    BaseLink baseLink;
    Lumora::ApiNodeGraph* graph = nullptr; // null: the project's root graph
    Lumora::ApiNode* outputNode = nullptr; // of the record's own graph
    Lumora::ApiNode* shownNode() const { return outputNode ? outputNode : apiMat; }

    UInt64 checksum = 0;                 // of the parameters
    std::vector<BaseLink> linkedObjects; // their changes convert the material again
    std::vector<NodeCacheEntry> nodes;
    RunningConversion running;
    std::vector<String> told; // to the user, about what is wrong with the material

    // `stamp`: draws a new key and writes it into the material; otherwise the key is read from it.
    void init(BaseMaterial* material, Lumora::ApiNode* apiMat, Lumora::NodeType matType, Bool stamp);

    NodeCacheEntry& addNode(BaseList2D* shader, Int32 slot, Lumora::ApiItem* item);
    NodeCacheEntry* findNode(Lumora::NodeType type, const BaseList2D* shader, Int32 slot); // anyType: whatever it is
    NodeCacheEntry* findEntryByItem(const Lumora::ApiItem* item);

    // Around a conversion: the second destroys what was not used again, and answers whether there was something.
    void resetUsed();
    Bool purgeUnused();
    void beginConversion();

    void tellOnce(const String& line); // edits convert a material again and again
    String dumpNodes() const;
};

// The key travels with a material and its copies.
Int64 getLinkID(const BaseList2D* material);
void setLinkID(BaseList2D* material, Int64 key);
void restartLinkIDs(); // the next record has the key 1 again
