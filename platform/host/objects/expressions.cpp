#include "platform/host/objects/expressions.h"

#include "c4d/nodeData.h"

namespace {

// So that its z axis looks there.
void turn(BaseObject& object, const Vector& direction) {
    constexpr Float kNoTurn = 1e-9;
    const BaseObject* parent = object.GetUp();
    const Matrix toParent = parent ? parent->GetMg().GetInverse() : Matrix();
    const Vector angles = VectorToHPB(toParent.TransformVector(direction));
    if ((angles - object.GetRelRot()).GetLength() > kNoTurn) object.SetRelRot(angles);
}

class TargetExpression : public TagData {
    Int32 Execute(BaseTag* tag, BaseDocument* document, BaseObject* object, BaseThread*, Int32, Int32) override {
        const auto* target = static_cast<const BaseObject*>(
            tag->GetDataInstance()->GetLink(targetParam::target, document, baseType::object));
        if (object && target && target != object) turn(*object, target->GetMg().off - object->GetMg().off);
        return renderResult::ok;
    }
};

class SunExpression : public TagData {
    Int32 Execute(BaseTag*, BaseDocument*, BaseObject* object, BaseThread*, Int32, Int32) override {
        const Vector lateMorning(0.5, -0.8, 0.6);
        if (object) turn(*object, lateMorning);
        return renderResult::ok;
    }
};

template <class Expression>
NodeData* make() {
    return new Expression;
}

} // namespace

DataAllocator* findExpression(Int32 tagType) {
    return tagType == tagType::target ? make<TargetExpression>
           : tagType == tagType::sun  ? make<SunExpression>
                                      : nullptr;
}
