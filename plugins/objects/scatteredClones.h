// What a scatter object makes. It comes by the million, so each clone takes as little memory as it can.
#pragma once

#include "c4d.h"

#include <algorithm>
#include <array>
#include <vector>

// A matrix in half the memory; the engine knows places no better.
class ClonePlace {
public:
    ClonePlace(const Matrix& place) {
        auto number = numbers.begin();
        for (const Vector* v : {&place.off, &place.v1, &place.v2, &place.v3})
            for (const Float value : {v->x, v->y, v->z}) *number++ = Float32(value);
    }
    operator Matrix() const {
        const auto vector = [&](std::size_t i) { return Vector(numbers[i], numbers[i + 1], numbers[i + 2]); };
        Matrix place;
        place.off = vector(0), place.v1 = vector(3), place.v2 = vector(6), place.v3 = vector(9);
        return place;
    }
    friend Bool operator==(const ClonePlace&, const ClonePlace&) = default;

private:
    std::array<Float32, 12> numbers;
};

// The copies of one object.
struct ClonePlaces {
    std::vector<ClonePlace> matrices; // in the world
    std::vector<Int32> sampleIds;     // their numbers among the copies of all
    friend Bool operator==(const ClonePlaces&, const ClonePlaces&) = default;
};

struct ScatterSample {
    ClonePlace place;
    Int32 clone = 0;
    Vector uvw;
};

class ScatteredClones {
public:
    ScatteredClones(Int32 kinds, Bool keepsUvws) : places(std::size_t(kinds)), keepsUvws(keepsUvws) {}

    // All kinds are about as frequent, unless a texture chooses them.
    void reserve(Int32 expected) {
        const std::size_t even = std::size_t(expected) / places.size(), each = even + even / 64 + 1;
        for (ClonePlaces& kind : places) kind.matrices.reserve(each), kind.sampleIds.reserve(each);
    }
    void add(const ScatterSample& sample) {
        ClonePlaces& kind = places[UInt8(sample.clone)]; // what follows the first 256 gets none
        kind.matrices.push_back(sample.place);
        kind.sampleIds.push_back(count++);
        if (keepsUvws) uvws.push_back(sample.uvw);
    }

    std::vector<ClonePlaces> places; // of each kind
    std::vector<Vector> uvws;        // of all, for effectors
    Int32 count = 0;

private:
    Bool keepsUvws;
};
