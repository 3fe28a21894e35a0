// The translation of one document's materials into the engine. A send calls setDocument, addMaterial for each, then
// convertMat for each; after edits checkAndUpdate does it all.
#pragma once

#include "core/kept.h"
#include "materials/matRecord.h"

#include <atomic>
#include <cmath>
#include <memory>

class MatManager {
public:
    // ---- State. The switches steer every conversion; the flags are polled by other threads.
    Int32 linearWorkflow = 0;
    LinkTo<BaseDocument> document;         // whose materials are recorded
    Lumora::ApiNode* defaultMat = nullptr; // for objects without a material
    BaseLink soloLink, previewLink;

    std::atomic<Bool> cloneTexturesPending = false;
    Bool soloMode = false; // of the GUI thread, as the links are
    Bool isPreviewManager = false;
    std::atomic<Bool> previewBusy = false;
    std::atomic<Bool> busy = false; // a check pass runs, or the records are cleared

    Float64 lastFrame = 0;
    Float64 recentTime = 0;
    std::vector<std::unique_ptr<MatRecord>> records; // each keeps its address while it lives
    std::vector<BaseMaterial*> newMaterials;         // for the next check pass
    std::vector<BaseMaterial*> recentMaterials;      // made by the converter
    std::vector<BaseMaterial*> unusedMaterials;
    const PaintTexture* paintTexture = nullptr;
    BaseTime time;
    Float64 frame = 0;
    Int32 fps = 0;
    Float unitScale = 0.01; // metres in a unit of the document
    Filename documentPath;
    BaseMaterial* updateChannelMaterial = nullptr; // named by another plug-in

    MatManager() = default;
    MatManager(const MatManager&) = delete;
    MatManager& operator=(const MatManager&) = delete;
    ~MatManager();

    void clear(); // also unbinds the document
    void setDocument(BaseDocument* document);
    void readDocument(); // its time, unit and colour settings, as they are now

    // ---- Records
    Int32 getCount() const { return Int32(records.size()); }
    MatRecord* getRecord(Int32 index) const;
    MatRecord* addMaterial(BaseMaterial* material);
    MatRecord* addMaterialToGraph(Lumora::ApiNodeGraph* graph, BaseMaterial* material); // null: the root graph
    // For pictures of it alone, with all its parts. What the scene's records know of them stays as it is.
    Lumora::ApiNode* convertWithParts(Lumora::ApiNodeGraph* graph, BaseMaterial* material);
    Lumora::ApiNode* createMaterialNode(Lumora::ApiNodeGraph* graph, BaseMaterial* material, Lumora::NodeType& type);
    Lumora::NodeType getApiMatType(BaseMaterial* material) const;

    MatRecord* findRecord(const BaseMaterial* material) const;
    Int32 indexOfRecord(const BaseMaterial* material) const;
    Lumora::ApiNode* getApiMat(const BaseMaterial* material) const;
    Lumora::ApiNode* getShownNode(const BaseMaterial* material) const; // for geometry; without one the default
    MatRecord* findRecordByPtr(const BaseMaterial* material) const;
    MatRecord* findRecordByNode(const Lumora::ApiItem* node) const;

    // ---- What the viewer shows alone; null for final frames, which show all
    void setPreviewMaterial(BaseMaterial* material);
    BaseMaterial* getPreviewMaterial() const;
    void setSoloObject(BaseList2D* object);
    BaseList2D* getSoloObject() const;

    // ---- Lists of materials
    Bool addNewMaterial(BaseMaterial* material); // false: known already
    void addRecentMaterial(BaseMaterial* material);
    Bool isRecentMaterial(const BaseMaterial* material);
    Bool stampMaterialAddresses(); // lets copies of a material be told from it

    // ---- Nodes of a record
    Lumora::ApiNode* getOrCreateNode(MatRecord& record, BaseList2D* shader, Int32 slot, Lumora::NodeType type);
    Lumora::ApiNode* getFloatValueNode(MatRecord& record, Int32 slot, Float32 value);

    // ---- Inputs of engine nodes, in toEngine/pins.cpp. A shader in the link wins; else the value stands in a node
    // inside the pin. `source` holds the parameters. Without an engine node nothing happens.
    void setFloatPinOrLink(Lumora::ApiNode* node, Lumora::Pin pin, Int32 value, Int32 link, BaseList2D* source,
                           MatRecord& record);
    Lumora::ApiNode* setPinLink(Lumora::ApiNode* node, Lumora::Pin pin, Int32 link, BaseList2D* source,
                                MatRecord& record);                                          // what the pin holds then
    void setProjectionPin(Lumora::ApiNode* node, BaseShader* projection, MatRecord& record); // none: the mesh's own UVs
    static void setColorPin(Lumora::ApiNode* node, Lumora::Pin pin, const Vector& color);    // into any node on the pin

    // A mix with a colour or a number; an amount of 1 leaves the input as it is.
    Lumora::ApiNode* mixColorOver(BaseList2D* source, MatRecord& record, Int32 color, Int32 amount,
                                  Lumora::ApiNode* input);
    Lumora::ApiNode* mixValueOver(BaseList2D* source, MatRecord& record, Int32 slot, Lumora::ApiNode* input,
                                  Float amount, Float value);

    Vector toLinear(const Vector& color) const;

    // The material is converted again when this object changes.
    void addLinkedObject(MatRecord& record, BaseList2D* object);

    // ---- Conversion and change detection, in materialUpdate.cpp
    void convertMat(BaseMaterial* material, MatRecord& record); // in toEngine/materialConversion.cpp
    // Of all parameters, also of linked shaders. True: it is another one.
    Bool updateChecksum(const BaseMaterial& material, MatRecord& record) const;
    // Changes with what the material shows without an edit: the time, other objects, settings.
    UInt64 getLook(const MatRecord& record) const;
    Int32 sumInstanceColorSources(const BaseMaterial* material) const;
    Bool changeMaterialType(BaseMaterial* material, MatRecord& record); // true: geometry was connected anew
};

extern Kept<MatManager> matMngr;     // the scene
extern Kept<MatManager> prevMatMngr; // previews
extern Kept<MatManager> lghtMatMngr; // textures of lights

constexpr const char* kLightMaterialGraph = "lghMatNG"; // what area lights are made of

// The check pass, in materialUpdate.cpp: brings the engine's materials in step with the document. False: none was
// converted. After `longest` milliseconds the rest of the new materials waits for the next pass, which is then due.
Bool checkAndUpdate(MatManager& manager, Float64 longest = INFINITY);
