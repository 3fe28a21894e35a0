// Documents: their time, lists, selection, evaluation and undo; the open ones, loading and saving.
#pragma once

#include "c4d/node.h"

class BaseDraw;
class BaseMaterial;
class BaseObject;
class BaseTag;
class BaseTakeData;
class BaseThread;
class RenderData;
struct DocumentData;

class BaseDocument : public NodeOf<BaseDocument> {
public:
    static BaseDocument* Alloc(); // in no list
    static void Free(BaseDocument*& document) { BaseList2D::Free(document); }

    // The name has the file's suffix; the folder is empty when the document was never saved.
    Filename GetDocumentName() const { return GetName(); }
    void SetDocumentName(const Filename& name) { SetName(name.GetString()); }
    Filename GetDocumentPath() const;
    void SetDocumentPath(const Filename& folder);
    Filename GetFilePath() const; // folder and name

    // Times are kept as they are set.
    BaseTime GetTime() const;
    void SetTime(const BaseTime& time);
    BaseTime GetMinTime() const;
    void SetMinTime(const BaseTime& time);
    BaseTime GetMaxTime() const;
    void SetMaxTime(const BaseTime& time);
    Int32 GetFps() const;
    void SetFps(Int32 framesPerSecond);

    BaseObject* GetFirstObject() const;
    BaseMaterial* GetFirstMaterial() const;
    RenderData* GetFirstRenderData() const;
    LayerObject* GetFirstLayer() const;
    // Without parent and predecessor: first at the top level.
    void InsertObject(BaseObject* object, BaseObject* parent = nullptr, BaseObject* predecessor = nullptr);
    void InsertMaterial(BaseMaterial* material, BaseMaterial* predecessor = nullptr, Bool checkNames = false);
    void InsertRenderData(RenderData* renderData, RenderData* predecessor = nullptr);
    void InsertLayer(LayerObject* layer);
    BaseObject* SearchObject(const String& name) const; // at any depth

    // Selections of objects, materials and tags are independent of each other.
    enum SelectionMode : Int32 { selectionNew, selectionAdd, selectionRemove };
    BaseObject* GetActiveObject() const;
    BaseMaterial* GetActiveMaterial() const;
    BaseTag* GetActiveTag() const;
    void SetActiveObject(BaseObject* object, Int32 mode = selectionNew);
    void SetActiveMaterial(BaseMaterial* material, Int32 mode = selectionNew);
    void SetActiveTag(BaseTag* tag, Int32 mode = selectionNew);
    void GetActiveObjects(AtomArray& selection, Int32 flags = 0) const; // in the order of selecting
    void GetActiveMaterials(AtomArray& selection) const;
    void GetActiveTags(AtomArray& selection) const;

    RenderData* GetActiveRenderData() const;
    void SetActiveRenderData(RenderData* renderData);
    BaseTakeData* GetTakeData() const;
    BaseDraw* GetActiveBaseDraw() const;
    BaseDraw* GetRenderBaseDraw() const;
    BaseList2D* FindSceneHook(Int32 id) const;
    Int32 GetSplinePlane() const;

    // Brings animation, expressions and caches to the document's time, each when asked for.
    Bool ExecutePasses(BaseThread* thread, Bool animation, Bool expressions, Bool caches, Int32 flags);

    // Steps may be nested; an entry names one node and comes before its change, or after it was made.
    Bool StartUndo();
    Bool EndUndo();
    Bool AddUndo(Int32 type, BaseList2D* node);
    BaseList2D* FindUndoCopy(const BaseList2D* node, Int32 type) const; // its former state in the last step
    Bool DoUndo();
    Bool DoRedo();
    Bool HasUndo() const;
    Bool HasRedo() const;

private:
    friend struct NodeAccess;
    explicit BaseDocument(Int32 type);
    ~BaseDocument() override;
    void CopyMembers(const BaseList2D& source) override;
    void ForEachOwnLink(const std::function<void(BaseLink&)>& visit) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;
    Bool SwapState(Bool undo);

    NodeList objects_{this, listObjects}, materials_{this, listMaterials}, renderData_{this, listRenderData},
        layers_{this, listLayers};
    std::unique_ptr<DocumentData> own_;
};

// ---- The open documents, in the order of opening

BaseDocument* GetActiveDocument(); // may be none; from any thread
void SetActiveDocument(BaseDocument* document);
BaseDocument* GetFirstDocument();
void InsertDocument(BaseDocument* document); // opens it; the host owns it from now on
void CloseDocument(BaseDocument* document);  // frees it

// A file that cannot be read changes nothing; `error` then names file, line and reason.
Bool LoadFile(const Filename& file, String* error = nullptr);              // becomes the active document
BaseDocument* LoadDocument(const Filename& file, String* error = nullptr); // in no list
Bool SaveDocument(BaseDocument* document, const Filename& file, Int32 format = sceneFile::sceneFormat, Int32 flags = 0);

BaseContainer* GetWorldPreferences();
