// The arrays of an engine mesh, filled from host polygons on all cores.
//
// The host is left-handed and the engine right-handed: z changes its sign, and the points of a polygon come in reverse.
// Normals and texture coordinates stay in the host's order: the engine reads theirs from the last corner to the first.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <memory>
#include <vector>

// Memory that is written once and needs no clearing before.
template <class T>
class MeshBuffer {
public:
    Bool allocate(Int32 size) {
        static_assert(std::is_trivially_copyable_v<T>);
        items.reset(static_cast<T*>(std::malloc(std::max<std::size_t>(std::size_t(size), 1) * sizeof(T))));
        length = items ? size : 0;
        return items != nullptr;
    }
    void free() { items.reset(), length = 0; }
    void shorten(Int32 size) { length = std::min(length, size); }
    explicit operator bool() const { return items != nullptr; }
    T* data() const { return items.get(); }
    Int32 size() const { return length; }
    T& operator[](Int32 i) const { return items[std::size_t(i)]; }
    operator Lumora::Elements() const { return {static_cast<const T*>(items.get()), std::size_t(length)}; }

private:
    struct Free {
        void operator()(T* memory) const { std::free(memory); }
    };
    std::unique_ptr<T[], Free> items;
    Int32 length = 0;
};

// Where each run of polygons begins to write its corners, so that runs can be written side by side.
struct CornerRuns {
    static constexpr Int32 kRun = 8192; // polygons
    explicit CornerRuns(const PolygonObject& mesh);

    std::vector<Int32> first; // corner of each run
    Int32 corners = 0;
};
// body(first polygon, end, first corner)
void forCornerRuns(const CornerRuns& runs, Int32 polygons, const std::function<void(Int32, Int32, Int32)>& body);
void forRuns(Int32 count, const std::function<void(Int32, Int32)>& body);

struct MeshSize {
    Int32 points = 0, polygons = 0, corners = 0;
};

class MeshArrays {
public:
    MeshBuffer<Int32> vertexCounts, materialIndices, objectIndices; // one a polygon
    MeshBuffer<Int32> pointIndices, normalIndices, uvwIndices;      // one a corner
    MeshBuffer<Lumora::Float3> points, normals, uvws;

    Bool allocate(const MeshSize& size);
    void free();

    // One mesh after the other; each adds to `written`. A matrix that mirrors the mesh turns its polygons over.
    void beginMesh(const Matrix* toWorld);
    void addPoints(const PolygonObject& mesh, const Matrix* toWorld, Float32 scale);
    void addPolygons(const PolygonObject& mesh, const CornerRuns& runs, const Matrix* toWorld, Int32 objectIndex);
    template <class UvwOf>
    void addUvws(const PolygonObject& mesh, const CornerRuns& runs, const UvwOf& uvwOf); // (polygon, corner) → Float3
    void finishMesh(const PolygonObject& mesh, const CornerRuns& runs);
    MeshSize written;

    void upload(Lumora::ApiNode& node, const Lumora::Elements* points) const; // null: they are animated

private:
    // Which of the host's corners has its point at the engine's corner k.
    Int32 hostCorner(Int32 k, Int32 last) const { return mirrored ? k : last - k; }
    Bool mirrored = false;
};

template <class UvwOf>
void MeshArrays::addUvws(const PolygonObject& mesh, const CornerRuns& runs, const UvwOf& uvwOf) {
    const Polygon* polygons = mesh.GetPolygons();
    forCornerRuns(runs, mesh.GetPolygonCount(), [&](Int32 begin, Int32 end, Int32 runCorner) {
        Int32 corner = written.corners + runCorner;
        for (Int32 i = begin; i < end; ++i) {
            const Int32 last = polygons[i].IsTriangle() ? 2 : 3;
            for (Int32 k = 0; k <= last; ++k) uvws[corner + k] = uvwOf(i, hostCorner(k, last));
            corner += last + 1;
        }
    });
}
