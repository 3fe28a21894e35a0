// The classes behind plug-in nodes. Behind every node of a registered type stands one object of its class.
#pragma once

#include "c4d/types.h"

class AliasTrans;
class BaseBitmap;
class BaseContainer;
class BaseDocument;
class BaseDraw;
class BaseDrawHelp;
class BaseList2D;
class BaseObject;
class BaseTag;
class BaseThread;
class DescID;
class Description;
class GeData;
class HierarchyHelp;
class HyperFile;
class PriorityList;
class SplineObject;
struct HandleInfo;
struct Vector;

// What every node class can answer. A new node gets Init; a copied or loaded one gets Init, then the container, name,
// tags and shaders of its source, then CopyTo or Read. Free comes before the destructor. Overriding operations may call
// those of the base at any place.
class NodeData {
public:
    NodeData() = default;
    NodeData(const NodeData&) = delete;
    NodeData& operator=(const NodeData&) = delete;
    virtual ~NodeData() = default;

    virtual Bool Init(BaseList2D* node); // false: the node is refused
    virtual void Free(BaseList2D* node);
    virtual Bool Read(BaseList2D* node, HyperFile* file, Int32 level);
    virtual Bool Write(BaseList2D* node, HyperFile* file);
    // Called on the source's object; carries members only.
    virtual Bool CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32 flags, AliasTrans* alias);

    virtual Bool Message(BaseList2D* node, Int32 type, void* data);

    // A class that has done the work itself sets the handled flag, which the base operations respect.
    virtual Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags);
    virtual Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags);
    virtual Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags);
    virtual Bool GetDEnabling(BaseList2D* node, const DescID& id, const GeData& value, Int32 flags,
                              const BaseContainer* element); // false greys the element

    BaseList2D* Get() const { return node_; } // the node that this object belongs to

private:
    friend void attachNodeData(NodeData* data, BaseList2D* node);
    BaseList2D* node_ = nullptr;
};

class ObjectData : public NodeData {
public:
    // Evaluation, in this order.
    virtual Bool AddToExecution(BaseObject* object, PriorityList* list);
    virtual Int32 Execute(BaseObject* object, BaseDocument* document, BaseThread* thread, Int32 priority, Int32 flags);
    // The present cache keeps it, null is "no cache", anything else becomes the new cache and the host's.
    virtual BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp* help);

    virtual Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp* help); // a drawResult
    virtual Int32 GetHandleCount(BaseObject* object);
    virtual void GetHandle(BaseObject* object, Int32 index, HandleInfo& info);
    virtual void SetHandle(BaseObject* object, Int32 index, const Vector& point, const HandleInfo& info);
    virtual SplineObject* GetContour(BaseObject* object, BaseDocument* document, Float detail, BaseThread* thread);
};

class TagData : public NodeData {
public:
    virtual Int32 Execute(BaseTag* tag, BaseDocument* document, BaseObject* object, BaseThread* thread, Int32 priority,
                          Int32 flags);
};
