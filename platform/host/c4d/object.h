// Objects: placement, caches, meshes, curves, and what an evaluation hands to their classes.
#pragma once

#include "c4d/node.h"

#include <span>

class BaseDraw;
class BaseTag;
class BaseThread;
class ObjectData;
class TextureTag;
class UVWTag;

// Given to a generator while its cache is made.
class HierarchyHelp {
public:
    BaseDocument* GetDocument() const { return document_; }
    BaseThread* GetThread() const { return thread_; }
    Float GetDetail() const { return 1; }

private:
    friend struct NodeAccess;
    BaseDocument* document_ = nullptr;
    BaseThread* thread_ = nullptr;
};

// Takes the nodes that want to run in the expressions step; lower priorities run first.
class PriorityList {
public:
    void Add(BaseList2D* node, Int32 priority, Int32 flags = 0) { entries_.push_back({node, priority, flags}); }

private:
    friend struct NodeAccess;
    struct Entry {
        BaseList2D* node;
        Int32 priority, flags;
    };
    std::vector<Entry> entries_;
};

class BaseObject : public NodeOf<BaseObject> {
public:
    Matrix GetMg() const; // global
    void SetMg(const Matrix& matrix);
    const Matrix& GetMl() const { return matrix_; } // in the parent's space
    void SetMl(const Matrix& matrix);
    Vector GetRelPos() const { return matrix_.off; }
    void SetRelPos(const Vector& position);
    Vector GetRelRot() const; // heading, pitch, bank in radians
    void SetRelRot(const Vector& angles);
    Vector GetRelScale() const;
    void SetRelScale(const Vector& scale);

    // The result of a generator, and the deformed form of an object; both lie in its space.
    BaseObject* GetCache(HierarchyHelp* = nullptr) const { return static_cast<BaseObject*>(cache_.GetFirst()); }
    BaseObject* GetDeformCache() const { return static_cast<BaseObject*>(deformCache_.GetFirst()); }
    BaseObject* GetCacheParent() const;                   // the generator, from any depth of its cache
    Bool CheckCache(HierarchyHelp* help = nullptr) const; // due to be built

    Vector GetRad() const; // half size of the bounding box, in the object's space
    Vector GetMp() const;  // its centre

    enum RenderMode : Int32 { renderOn = 0, renderOff = 1, renderUndefined = 2 };
    Int32 GetRenderMode() const { return renderMode_; }
    void SetRenderMode(Int32 mode);
    Bool RendersItself(Int32 mode = 2) const;

    BaseTag* GetFirstTag() const;
    BaseTag* GetLastTag() const;
    BaseTag* GetTag(Int32 type, Int32 number = 0) const;
    BaseTag* MakeTag(Int32 type, BaseTag* predecessor = nullptr);
    void InsertTag(BaseTag* tag, BaseTag* predecessor = nullptr); // none: first
    Int32 GetTagDataCount(Int32 type) const;                      // tagType::points, polygons, segments, uvw, …

    Bool SetPhong(Bool on, Bool limitOn, Float angle); // replaces the phong tag; the angle in radians

    ObjectData* GetObjectData() const;
    Int32 GetHighlightHandle(BaseDraw* view) const; // the handle below the pointer, -1: none

protected:
    explicit BaseObject(Int32 type);
    void CopyMembers(const BaseList2D& source) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;
    // The lowest and highest corner in the object's own space; false when it is empty.
    virtual Bool GetBounds(Vector& low, Vector& high) const;

private:
    friend struct NodeAccess;
    void Place(const Matrix& matrix, const Matrix& turn);
    Matrix matrix_;
    Matrix turn_; // its rotation alone, which mirrored and vanished axes do not tell
    Int32 renderMode_ = renderUndefined;
    NodeList tags_{this, listTags}, cache_{this, listCache}, deformCache_{this, listDeformCache};
};

// Points in one plain array. Asking for write access counts as a change.
class PointObject : public BaseObject {
public:
    Int32 GetPointCount() const { return Int32(points_->size()); }
    const Vector* GetPoints() const { return points_->data(); }
    Vector* GetPointsW();

protected:
    using BaseObject::BaseObject;
    void CopyMembers(const BaseList2D& source) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;
    Bool HandleMessage(Int32 type, void* data) override;
    Bool GetBounds(Vector& low, Vector& high) const override;

    friend struct NodeAccess;
    Shared<std::vector<Vector>> points_;

private:
    Vector low_, high_; // good while boundsAt_ is the data count
    Int32 boundsAt_ = 0;
};

class PolygonObject : public PointObject {
public:
    static PolygonObject* Alloc(Int32 points = 0, Int32 polygons = 0);

    Int32 GetPolygonCount() const { return Int32(polygons_->size()); }
    const Polygon* GetPolygons() const { return polygons_->data(); }
    Polygon* GetPolygonsW();
    Bool ResizeObject(Int32 points, Int32 polygons);

    // Four normals a polygon, by the phong tag's angle; free with FreeMem. None on failure.
    Vector* CreatePhongNormals() const;

private:
    friend struct NodeAccess;
    explicit PolygonObject(Int32 type) : PointObject(type) {}
    void CopyMembers(const BaseList2D& source) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;

    Shared<std::vector<Polygon>> polygons_;
};

// One piece of a curve: how many points in a row belong to it, and whether it is closed.
struct Segment {
    Int32 count = 0;
    Bool closed = false;
    friend Bool operator==(const Segment&, const Segment&) = default;
};

class LineObject : public PointObject {
public:
    static LineObject* Alloc(Int32 points = 0, Int32 segments = 0);

    Int32 GetSegmentCount() const { return Int32(segments_->size()); }
    const Segment* GetSegments() const { return segments_->data(); }
    Segment* GetSegmentsW();
    Bool ResizeObject(Int32 points, Int32 segments);

protected:
    friend struct NodeAccess;
    explicit LineObject(Int32 type) : PointObject(type) {}
    void CopyMembers(const BaseList2D& source) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;

    Shared<std::vector<Segment>> segments_;
};

// A curve through its points. Without segments all points make one, open or closed by its parameter. Its cache is the
// line object that it looks like.
class SplineObject : public LineObject {
public:
    enum Interpolation : Int32 { linear, cubic, akima, bSpline, bezier };
    static SplineObject* Alloc(Int32 points, Int32 interpolation = linear);

    LineObject* GetLineObject(BaseDocument* document, Float detail = 0); // the spline's

private:
    friend struct NodeAccess;
    explicit SplineObject(Int32 type) : LineObject(type) {}
    Bool HandleMessage(Int32 type, void* data) override; // an update brings the line object in step
};

// The polygons around each point.
class Neighbor {
public:
    Bool Init(Int32 points, const Polygon* polygons, Int32 count);
    void Flush();
    void GetPointPolys(Int32 point, const Int32*& polygons, Int32& count) const;

private:
    std::vector<Int32> first_, polygons_;
};

// Texture coordinates for every projection but UVW mapping, as a new tag of the caller's; none on failure.
UVWTag* GenerateUVW(const PolygonObject* object, const Matrix& objectMatrix, const TextureTag* texture,
                    const Matrix& projection, BaseDraw* view = nullptr);
