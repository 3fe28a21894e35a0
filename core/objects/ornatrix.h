// Hair of the Ornatrix plug-in, which its objects hand out where it is installed.
#pragma once

#include "c4d.h"

#include <memory>

// The plug-in's own interface: the order of the operations counts. Each False leaves what it would have written.
class OrnatrixHair {
public:
    virtual Int32 GetStrandCount() const = 0;
    virtual Int32 GetVertexCount() const = 0; // of all strands
    virtual Bool GetPointCount(Int32 strand, Int32& count) const = 0;
    virtual Bool GetPoints(Int32 strand, Int32 count,
                           Float32* points) const = 0; // three numbers each, in the object's space
    virtual Bool GetWidths(Int32 firstVertex, Int32 count, Float32* widths) const = 0;
    virtual Int32 GetCoordinateKind(Int32 channel) const = 0;
    virtual Bool GetCoordinates(Int32 channel, Int32 count, Float32* uvws) const = 0; // three numbers each

    enum CoordinateKind : Int32 { ofStrands = 0, ofVertices = 1 };

protected:
    ~OrnatrixHair() = default;
};

class OrnatrixProvider {
public:
    virtual Int32 GetVersion() const = 0;
    virtual std::shared_ptr<void> GetInterface(const char* name, Int32 version) = 0;

protected:
    ~OrnatrixProvider() = default;
};

struct OrnatrixAnswer {
    std::shared_ptr<const OrnatrixHair> hair;
    const char* error = nullptr; // why there is none
};
OrnatrixAnswer getOrnatrixHair(BaseObject* object);
