// Values of parameters over time.
#pragma once

#include "c4d/baseTime.h"
#include "c4d/container.h"

#include <optional>

struct AnimationKey {
    BaseTime time;
    GeData value;
    friend Bool operator==(const AnimationKey&, const AnimationKey&) = default;
};

// The keys of one parameter, in the order of time. Numbers, vectors and matrices run evenly from key to key, unless the
// track steps; all other values step.
struct AnimationTrack {
    Int32 parameter = 0; // or a value of animatedMember
    Bool steps = false;
    std::vector<AnimationKey> keys;
    std::optional<AnimationKey> shown; // what it has set last, and when

    AnimationTrack() = default;
    explicit AnimationTrack(Int32 parameter) : parameter(parameter) {}
    void SetKey(const BaseTime& time, const GeData& value);
    GeData GetValue(const BaseTime& time) const;
    friend Bool operator==(const AnimationTrack& a, const AnimationTrack& b) {
        return a.parameter == b.parameter && a.steps == b.steps && a.keys == b.keys;
    }
};

// What is animated beside the parameters of an object.
namespace animatedMember {
enum : Int32 { position = -1, rotation = -2, scale = -3 };
}

struct Animation {
    std::vector<AnimationTrack> tracks;
    friend Bool operator==(const Animation&, const Animation&) = default;
};

const Animation* getAnimation(const BaseList2D* node); // null: the node has no keys
// The track of a parameter, made when there is none.
AnimationTrack& animationTrack(BaseList2D* node, Int32 parameter);
void removeTrack(BaseList2D* node, Int32 parameter);
// The node does not have what the keys say for that time: somebody has edited it since.
Bool isEdited(const BaseList2D* node, const AnimationTrack& track, const BaseTime& time);
