// A texture that only the engine can compute, as a picture, for the host, which asks for single points.
#pragma once

#include "c4d.h"

#include <mutex>
#include <vector>

// The pixel of a picture that repeats. The end of a repetition still belongs to it: there fog and surfaces end.
Int32 findTexel(Float coordinate, Int32 size);

class EnginePicture {
public:
    static Bool canDraw(); // what was made of the texture before looks otherwise

    void draw(BaseShader* shader);                             // when it has changed; nothing without the engine
    Vector at(const Vector& uvw, const Vector& missing) const; // from any number of threads

private:
    static constexpr Int32 kEdge = 256;

    mutable std::mutex mutex;
    std::vector<Float32> pixels; // four each, the top row first; empty: none
    UInt64 changes = 0;          // of the shader, then
};
