#include "c4d/object.h"

#include "c4d/nodeData.h"
#include "c4d/tag.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>

namespace {

constexpr Float kHuge = 1e300;
constexpr Int32 kMaxInstanceDepth = 4;

// The object above: the parent, or the generator of the cache whose root this is.
BaseObject* above(const BaseObject* object) {
    const NodeList* list = object->GetList();
    const Bool isObject = list && (list->GetKind() == listChildren || isCache(list->GetKind()));
    return isObject ? static_cast<BaseObject*>(list->GetOwner()) : nullptr;
}

// The box around a box that is seen in another space.
void extend(const Matrix& matrix, const Vector& low, const Vector& high, Vector& allLow, Vector& allHigh) {
    for (Int32 corner = 0; corner < 8; ++corner) {
        const Vector p =
            matrix * Vector(corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 4 ? high.z : low.z);
        for (Int32 i = 0; i < 3; ++i) {
            allLow[i] = std::min(allLow[i], p[i]);
            allHigh[i] = std::max(allHigh[i], p[i]);
        }
    }
}

// The rotation in a matrix. Axes without length stay as they were; of mirrored ones it is the first that is mirrored.
Matrix turnOf(const Matrix& matrix, const Matrix& former) {
    Matrix turn({}, matrix.v1, matrix.v2, matrix.v3);
    turn.Normalize();
    if (turn.v1 == Vector()) turn.v1 = former.v1;
    if (turn.v2 == Vector()) turn.v2 = former.v2;
    if (turn.v3 == Vector()) turn.v3 = former.v3;
    if (Dot(turn.v1, Cross(turn.v2, turn.v3)) < 0) turn.v1 = -turn.v1;
    return turn;
}

} // namespace

BaseObject::BaseObject(Int32 type) : NodeOf(type) {}

void BaseObject::CopyMembers(const BaseList2D& source) {
    const auto& from = static_cast<const BaseObject&>(source);
    matrix_ = from.matrix_;
    turn_ = from.turn_;
    renderMode_ = from.renderMode_;
}

// ---- Placement

Matrix BaseObject::GetMg() const {
    Matrix global = matrix_;
    for (const BaseObject* each = above(this); each; each = above(each)) global = each->matrix_ * global;
    return global;
}

void BaseObject::SetMg(const Matrix& matrix) {
    const BaseObject* parent = above(this);
    SetMl(parent ? parent->GetMg().GetInverse() * matrix : matrix);
}

void BaseObject::SetMl(const Matrix& matrix) {
    const Bool turns = matrix.v1 != matrix_.v1 || matrix.v2 != matrix_.v2 || matrix.v3 != matrix_.v3;
    Place(matrix, turns ? turnOf(matrix, turn_) : turn_);
}

void BaseObject::Place(const Matrix& matrix, const Matrix& turn) {
    turn_ = turn;
    if (matrix == matrix_) return;
    matrix_ = matrix;
    SetDirty(dirty::dirtyMatrix);
}

void BaseObject::SetRelPos(const Vector& position) {
    Matrix matrix = matrix_;
    matrix.off = position;
    SetMl(matrix);
}

Vector BaseObject::GetRelRot() const {
    return MatrixToHPB(turn_);
}

// Scale and mirroring stay.
void BaseObject::SetRelRot(const Vector& angles) {
    const Matrix change = HPBToMatrix(angles) * HPBToMatrix(GetRelRot()).GetInverse();
    Matrix matrix = change * matrix_;
    matrix.off = matrix_.off;
    Place(matrix, change * turn_);
}

Vector BaseObject::GetRelScale() const {
    return {Dot(matrix_.v1, turn_.v1), Dot(matrix_.v2, turn_.v2), Dot(matrix_.v3, turn_.v3)};
}

void BaseObject::SetRelScale(const Vector& scale) {
    Matrix matrix = turn_;
    matrix.Scale(scale);
    matrix.off = matrix_.off;
    Place(matrix, turn_);
}

// ---- Caches

// What moves an object does not change its cache.
Bool BaseObject::CheckCache(HierarchyHelp*) const {
    return IsDirty(dirty::dirtyData | dirty::dirtyChildren | dirty::dirtyDescription);
}

BaseObject* BaseObject::GetCacheParent() const {
    for (const BaseObject* each = this; each; each = above(each))
        if (each->GetList() && isCache(each->GetList()->GetKind())) return above(each);
    return nullptr;
}

ObjectData* BaseObject::GetObjectData() const {
    return GetNodeData<ObjectData>();
}

// ---- Size

// What an object shows: its cache, and for an instance the object that it repeats.
Bool BaseObject::GetBounds(Vector& low, Vector& high) const {
    low = Vector(kHuge);
    high = Vector(-kHuge);
    const auto add = [&](const auto& self, const BaseObject* object, const Matrix& matrix) -> void {
        Vector objectLow, objectHigh;
        if (object->GetBounds(objectLow, objectHigh)) extend(matrix, objectLow, objectHigh, low, high);
        for (const BaseObject* child = object->GetDown(); child; child = child->GetNext())
            self(self, child, matrix * child->matrix_);
    };
    const BaseObject* shown = GetDeformCache() ? GetDeformCache() : GetCache();
    if (shown)
        add(add, shown, shown->matrix_);
    else if (GetType() == objectType::instance) {
        const BaseList2D* reference =
            GetDataInstance()->GetLink(instanceParam::reference, GetDocument(), baseType::object);
        static thread_local Int32 depth = 0; // instances may lead to each other
        if (reference && depth < kMaxInstanceDepth) {
            ++depth;
            add(add, static_cast<const BaseObject*>(reference), {});
            --depth;
        }
    }
    return low.x <= high.x;
}

Vector BaseObject::GetRad() const {
    Vector low, high;
    return GetBounds(low, high) ? (high - low) * 0.5 : Vector();
}

Vector BaseObject::GetMp() const {
    Vector low, high;
    return GetBounds(low, high) ? (high + low) * 0.5 : Vector();
}

// ---- Visibility

void BaseObject::SetRenderMode(Int32 mode) {
    if (mode == renderMode_) return;
    renderMode_ = mode;
    SetDirty(dirty::dirtyData);
}

Bool BaseObject::RendersItself(Int32) const {
    if (!GetDataInstance()->GetBool(objectParam::enabled, true)) return false;
    const LayerObject* layer = GetLayerObject();
    if (layer && !layer->GetLayerData().render) return false;
    const BaseObject* decides = this;
    while (decides && decides->renderMode_ == renderUndefined) decides = above(decides);
    return !decides || decides->renderMode_ == renderOn;
}

// ---- Tags

BaseTag* BaseObject::GetFirstTag() const {
    return static_cast<BaseTag*>(tags_.GetFirst());
}

BaseTag* BaseObject::GetLastTag() const {
    return static_cast<BaseTag*>(tags_.GetLast());
}

BaseTag* BaseObject::GetTag(Int32 type, Int32 number) const {
    for (BaseTag* tag = GetFirstTag(); tag; tag = tag->GetNext())
        if (tag->IsInstanceOf(type) && number-- == 0) return tag;
    return nullptr;
}

BaseTag* BaseObject::MakeTag(Int32 type, BaseTag* predecessor) {
    BaseTag* tag = BaseTag::Alloc(type);
    InsertTag(tag, predecessor);
    return tag;
}

void BaseObject::InsertTag(BaseTag* tag, BaseTag* predecessor) {
    tags_.Insert(tag, predecessor);
}

Int32 BaseObject::GetTagDataCount(Int32 type) const {
    if (const auto* points = dynamic_cast<const PointObject*>(this); points && type == tagType::points)
        return points->GetPointCount();
    if (const auto* mesh = dynamic_cast<const PolygonObject*>(this); mesh && type == tagType::polygons)
        return mesh->GetPolygonCount();
    if (const auto* line = dynamic_cast<const LineObject*>(this); line && type == tagType::segments)
        return line->GetSegmentCount();
    return 0;
}

// In a cache nothing of this counts as a change: the tag is the caller's way to ask for normals.
Bool BaseObject::SetPhong(Bool on, Bool limitOn, Float angle) {
    const Bool silent = NodeAccess::inCache(this);
    while (BaseTag* old = GetTag(tagType::phong)) {
        if (!silent)
            old->Remove();
        else
            NodeAccess::unlink(old);
        BaseList2D::Free(old);
    }
    if (!on) return true;
    BaseTag* tag = BaseTag::Alloc(tagType::phong);
    if (!tag) return false;
    tag->GetDataInstance()->SetBool(phongParam::limitOn, limitOn);
    tag->GetDataInstance()->SetFloat(phongParam::angle, angle);
    if (silent)
        NodeAccess::link(tags_, tag, nullptr);
    else
        InsertTag(tag);
    return true;
}
