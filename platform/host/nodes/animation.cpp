#include "c4d/animation.h"

#include "c4d/object.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>

namespace {

GeData blend(const GeData& a, const GeData& b, Float t) {
    switch (a.GetType()) {
    case dataType::typeFloat:
        return a.GetFloat() * (1 - t) + b.GetFloat(a.GetFloat()) * t;
    case dataType::typeInt32:
        return Int32(std::lround(a.GetFloat() * (1 - t) + b.GetFloat(a.GetFloat()) * t));
    case dataType::typeVector:
        return a.GetVector() * (1 - t) + b.GetVector(a.GetVector()) * t;
    case dataType::typeMatrix: {
        const Matrix from = a.GetMatrix(), to = b.GetMatrix(from);
        return Matrix(from.off * (1 - t) + to.off * t, from.v1 * (1 - t) + to.v1 * t, from.v2 * (1 - t) + to.v2 * t,
                      from.v3 * (1 - t) + to.v3 * t);
    }
    default:
        return a;
    }
}

// Matrices made from angles and lengths differ from them in their last digits.
Bool isNear(const Vector& a, const Vector& b) {
    constexpr Float kRounding = 1e-9;
    return (a - b).GetLength() <= kRounding * std::max(a.GetLength(), 1.0);
}

Bool isNear(const Matrix& a, const Matrix& b) {
    return isNear(a.v1, b.v1) && isNear(a.v2, b.v2) && isNear(a.v3, b.v3);
}

} // namespace

void AnimationTrack::SetKey(const BaseTime& time, const GeData& value) {
    const auto place =
        std::find_if(keys.begin(), keys.end(), [&](const AnimationKey& key) { return !(key.time < time); });
    if (place != keys.end() && place->time == time)
        place->value = value;
    else
        keys.insert(place, {time, value});
}

GeData AnimationTrack::GetValue(const BaseTime& time) const {
    if (keys.empty()) return {};
    const auto after = std::find_if(keys.begin(), keys.end(), [&](const AnimationKey& key) { return time < key.time; });
    if (after == keys.begin()) return after->value;
    const AnimationKey& before = after[-1];
    if (after == keys.end() || steps) return before.value;
    return blend(before.value, after->value, (time - before.time).Get() / (after->time - before.time).Get());
}

const Animation* getAnimation(const BaseList2D* node) {
    return NodeAccess::animation(const_cast<BaseList2D*>(node)).get();
}

AnimationTrack& animationTrack(BaseList2D* node, Int32 parameter) {
    auto& animation = NodeAccess::animation(node);
    if (!animation) {
        animation = std::make_unique<Animation>();
        node->SetDirty(dirty::dirtyData); // it does not rest any more
    }
    for (AnimationTrack& track : animation->tracks)
        if (track.parameter == parameter) return track;
    return animation->tracks.emplace_back(parameter);
}

void removeTrack(BaseList2D* node, Int32 parameter) {
    auto& animation = NodeAccess::animation(node);
    if (!animation) return;
    std::erase_if(animation->tracks, [&](const AnimationTrack& track) { return track.parameter == parameter; });
    if (animation->tracks.empty()) animation.reset();
}

Bool isEdited(const BaseList2D* node, const AnimationTrack& track, const BaseTime& time) {
    const GeData value = track.GetValue(time);
    if (value.IsEmpty()) return false;
    if (track.parameter >= 0) {
        GeData present;
        return !node->GetParameter(track.parameter, present) || !(present == value);
    }
    const auto* object = dynamic_cast<const BaseObject*>(node);
    if (!object) return false;
    switch (track.parameter) {
    case animatedMember::position:
        return !(object->GetRelPos() == value.GetVector());
    case animatedMember::rotation:
        return !isNear(HPBToMatrix(object->GetRelRot()), HPBToMatrix(value.GetVector()));
    case animatedMember::scale:
        return !isNear(object->GetRelScale(), value.GetVector(Vector(1)));
    default:
        return false;
    }
}
