/*
 * Holds values of changing type and the lists that map ids to them. A GeData keeps one alternative
 * of a variant; matrices, containers and custom data sit behind a pointer and are copied in depth.
 * A BaseContainer keeps ids and values in two parallel vectors, which must change together, and
 * finds an id by searching from the front. Typed setters go through Entry, which creates what is
 * missing; typed getters go through GetData, whose shared empty value makes the caller's preset
 * come back. Ids may occur twice, and then the first one counts.
 */
#include "c4d/container.h"

#include "c4d/customData.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Converting a number outside the range of Int32 is undefined in C++, and clamping does not catch
// NaN, hence the test before it. The fraction is dropped: 3.9 becomes 3.
Int32 cut(Float value) {
    if (std::isnan(value)) return 0;
    return Int32(std::clamp(value, Float(INT32_MIN), Float(INT32_MAX)));
}

template <class T>
std::unique_ptr<T> copyOf(const T& value) {
    return std::make_unique<T>(value);
}

// Chosen over the template when the static type is CustomData itself. Clone leaves the copying to
// the object, where make_unique would build a plain CustomData.
std::unique_ptr<CustomData> copyOf(const CustomData& value) {
    return value.Clone();
}

// In the order of GeData's variant; custom data knows its own.
constexpr Int32 kTypes[] = {dataType::typeNone,    dataType::typeInt32,   dataType::typeInt64,  dataType::typeFloat,
                            dataType::typeVector,  dataType::typePointer, dataType::typeString, dataType::typeFilename,
                            dataType::typeTime,    dataType::typeLink,    dataType::typeMemory, dataType::typeMatrix,
                            dataType::DA_CONTAINER};

} // namespace

// ---- Host memory

void* AllocMem(Int64 bytes) {
    // Zero bytes still yield a block of one byte, so null means a negative size or a failed
    // allocation. The block has to go back through FreeMem.
    return bytes < 0 ? nullptr : std::malloc(std::max<Int64>(bytes, 1));
}

void* AllocMemClear(Int64 bytes) {
    return bytes < 0 ? nullptr : std::calloc(std::max<Int64>(bytes, 1), 1);
}

void FreeMem(void* block) {
    std::free(block);
}

// The length is taken over only once the new block exists, so a failed allocation does not leave a
// length without memory. Nothing reports the failure; the copy simply lacks the bytes.
MemoryBlock::MemoryBlock(const MemoryBlock& other) {
    if (!other.block_ || !(block_ = AllocMem(other.length_))) return;
    length_ = other.length_;
    std::memcpy(block_, other.block_, length_);
}

// Empties the source, so that two objects do not own the same block.
MemoryBlock::MemoryBlock(MemoryBlock&& other) noexcept
    : block_(std::exchange(other.block_, nullptr)), length_(std::exchange(other.length_, 0)) {}

// The parameter is already a copy or a moved value, so swapping is enough: the old block leaves
// with the parameter, and assigning an object to itself does no harm.
MemoryBlock& MemoryBlock::operator=(MemoryBlock other) noexcept {
    std::swap(block_, other.block_);
    std::swap(length_, other.length_);
    return *this;
}

Bool operator==(const MemoryBlock& a, const MemoryBlock& b) {
    // Without bytes the pointers may be null, which memcmp must not be given.
    return a.length_ == b.length_ && (a.length_ == 0 || std::memcmp(a.block_, b.block_, a.length_) == 0);
}

// ---- DescID

const DescLevel& DescID::operator[](Int32 level) const {
    // Static, because a reference to it is returned for levels outside the path.
    static constexpr DescLevel kNone;
    return level >= 0 && level < depth_ ? levels_[level] : kNone;
}

// At full depth the path stays as it was and the caller gets false.
Bool DescID::Push(const DescLevel& level) {
    if (depth_ == kMaxDepth) return false;
    levels_[depth_++] = level;
    return true;
}

// Compares the first level only; deeper levels play no part. A dtype of 0 on either side fits
// every dtype, while an id of 0 matches nothing.
Bool DescID::IsPartOf(const DescID& wanted) const {
    const DescLevel &own = levels_[0], &other = wanted.levels_[0];
    return own.id != 0 && own.id == other.id && (own.dtype == other.dtype || own.dtype == 0 || other.dtype == 0);
}

// ---- GeData

template <class T>
GeData::Boxed<T>::Boxed(const Boxed& other) : value(copyOf(*other.value)) {}
template <class T>
GeData::Boxed<T>::~Boxed() = default;
// The members of Boxed are defined in this file alone, so the three kinds in use have to be
// instantiated here for other files to link.
template struct GeData::Boxed<Matrix>;
template struct GeData::Boxed<BaseContainer>;
template struct GeData::Boxed<CustomData>;

GeData::GeData() = default;
// Stored as Int32, so GetType later reports typeInt32 and the value equals a GeData made from 0 or
// 1.
GeData::GeData(Bool value) : value_(Int32(value)) {}
GeData::GeData(Int32 value) : value_(value) {}
GeData::GeData(Int64 value) : value_(value) {}
GeData::GeData(Float value) : value_(value) {}
GeData::GeData(const Vector& value) : value_(value) {}
GeData::GeData(const char* value) : value_(String(value)) {}
GeData::GeData(const String& value) : value_(value) {}
GeData::GeData(const Filename& value) : value_(value) {}
GeData::GeData(const BaseTime& value) : value_(value) {}
GeData::GeData(const BaseLink& value) : value_(value) {}
GeData::GeData(MemoryBlock value) : value_(std::move(value)) {}
// Keeps the bare address; what it points to is neither copied nor owned.
GeData::GeData(void* value) : value_(value) {}
GeData::GeData(const Matrix& value) : value_(Boxed<Matrix>(copyOf(value))) {}
GeData::GeData(const BaseContainer& value) : value_(Boxed<BaseContainer>(copyOf(value))) {}
GeData::GeData(const CustomData& value) : value_(Boxed<CustomData>(copyOf(value))) {}
GeData::GeData(const GeData& other) = default;
GeData::GeData(GeData&& other) noexcept = default;
GeData& GeData::operator=(const GeData& other) = default;
GeData& GeData::operator=(GeData&& other) noexcept = default;
GeData::~GeData() = default;

const MemoryBlock* GeData::GetMemory() const {
    return std::get_if<MemoryBlock>(&value_);
}
BaseLink* GeData::GetBaseLink() {
    return std::get_if<BaseLink>(&value_);
}
const BaseLink* GeData::GetBaseLink() const {
    return std::get_if<BaseLink>(&value_);
}

// Types that share a storage give the same default: typeBool yields an Int32, typeColor a Vector
// and typeStaticText a String, so GetType of the result can differ from the type asked for.
GeData GeData::GetDefault(Int32 type) {
    switch (type) {
    case dataType::typeInt32:
    case dataType::typeBool:
        return Int32(0);
    case dataType::typeInt64:
        return Int64(0);
    case dataType::typeFloat:
        return Float(0);
    case dataType::typeVector:
    case dataType::typeColor:
        return Vector();
    case dataType::typeMatrix:
        return Matrix();
    case dataType::typePointer:
        // The cast selects the constructor for void*, as a bare nullptr would fit several others.
        return GeData(static_cast<void*>(nullptr));
    case dataType::typeString:
    case dataType::typeStaticText:
        return String();
    case dataType::typeFilename:
        return Filename();
    case dataType::typeTime:
        return BaseTime();
    case dataType::typeLink:
        return BaseLink();
    case dataType::typeMemory:
        return MemoryBlock();
    case dataType::DA_CONTAINER:
        return BaseContainer();
    default:
        // Other types are tried as custom data; if Make returns nothing, the result is an empty
        // value.
        const std::unique_ptr<CustomData> custom = CustomData::Make(type);
        return custom ? GeData(*custom) : GeData();
    }
}

Int32 GeData::GetType() const {
    // Must come before the table, which has no entry for custom data. The other alternatives are
    // looked up by index, so their order in the variant and in kTypes has to stay the same.
    if (const auto* custom = std::get_if<Boxed<CustomData>>(&value_)) return custom->value->GetType();
    return kTypes[value_.index()];
}

// Int32 and Float stand in for each other in GetBool, GetInt32 and GetFloat. An Int64 does not
// take part and gives the preset.
Bool GeData::GetBool(Bool preset) const {
    if (const auto* i = std::get_if<Int32>(&value_)) return *i != 0;
    if (const auto* f = std::get_if<Float>(&value_)) return *f != 0;
    return preset;
}

Int32 GeData::GetInt32(Int32 preset) const {
    if (const auto* i = std::get_if<Int32>(&value_)) return *i;
    if (const auto* f = std::get_if<Float>(&value_)) return cut(*f);
    return preset;
}

// Int64 pairs with pointers, not with Int32: a stored Int32 of 5 read with the preset -1 gives -1.
Int64 GeData::GetInt64(Int64 preset) const {
    if (const auto* i = std::get_if<Int64>(&value_)) return *i;
    if (const auto* p = std::get_if<void*>(&value_)) return Int64(reinterpret_cast<std::intptr_t>(*p));
    return preset;
}

Float GeData::GetFloat(Float preset) const {
    if (const auto* f = std::get_if<Float>(&value_)) return *f;
    if (const auto* i = std::get_if<Int32>(&value_)) return *i;
    return preset;
}

void* GeData::GetPointer(void* preset) const {
    if (const auto* p = std::get_if<void*>(&value_)) return *p;
    if (const auto* i = std::get_if<Int64>(&value_)) return reinterpret_cast<void*>(std::intptr_t(*i));
    return preset;
}

Vector GeData::GetVector(const Vector& preset) const {
    const auto* v = std::get_if<Vector>(&value_);
    return v ? *v : preset;
}

Matrix GeData::GetMatrix(const Matrix& preset) const {
    const auto* m = std::get_if<Boxed<Matrix>>(&value_);
    return m ? *m->value : preset;
}

String GeData::GetString(const String& preset) const {
    const auto* s = std::get_if<String>(&value_);
    return s ? *s : preset;
}

Filename GeData::GetFilename(const Filename& preset) const {
    const auto* f = std::get_if<Filename>(&value_);
    return f ? *f : preset;
}

BaseTime GeData::GetTime(const BaseTime& preset) const {
    const auto* t = std::get_if<BaseTime>(&value_);
    return t ? *t : preset;
}

// Null when the value is no link; otherwise the link itself looks up its target in the document.
BaseList2D* GeData::GetLink(const BaseDocument* document, Int32 instanceOf) const {
    const BaseLink* link = GetBaseLink();
    return link ? link->GetLink(document, instanceOf) : nullptr;
}

// Points into this value, not to a copy, and so must not be used after the value is replaced or
// destroyed.
const BaseContainer* GeData::GetContainer() const {
    const auto* c = std::get_if<Boxed<BaseContainer>>(&value_);
    return c ? c->value.get() : nullptr;
}

// Casting const away is allowed here, since this object itself is not const.
BaseContainer* GeData::GetContainer() {
    return const_cast<BaseContainer*>(std::as_const(*this).GetContainer());
}

// Type 0 accepts custom data of whatever type; another number must match exactly, or the result is
// null.
const CustomData* GeData::GetCustomData(Int32 type) const {
    const auto* c = std::get_if<Boxed<CustomData>>(&value_);
    return c && (type == 0 || c->value->GetType() == type) ? c->value.get() : nullptr;
}

CustomData* GeData::GetCustomData(Int32 type) {
    return const_cast<CustomData*>(std::as_const(*this).GetCustomData(type));
}

Bool operator==(const GeData& a, const GeData& b) {
    // Values of different alternatives are unequal even when the numbers agree: Int32 1 is not
    // Float 1.0.
    if (a.value_.index() != b.value_.index()) return false;
    return std::visit(
        [&]<class T>(const T& left) {
            const T& right = std::get<T>(b.value_);
            // Picks out the boxed kinds, whose contents have to be compared; comparing their
            // pointers would make equal copies differ.
            if constexpr (requires { *left.value == *right.value; })
                return Bool(*left.value == *right.value);
            else
                return Bool(left == right);
        },
        a.value_);
}

// ---- BaseContainer

const BaseContainer BaseContainer::kEmpty;

BaseContainer::BaseContainer() = default;
BaseContainer::BaseContainer(Int32 id) : id_(id) {}
BaseContainer::BaseContainer(BaseContainer&& other) noexcept = default;
BaseContainer& BaseContainer::operator=(BaseContainer&& other) noexcept = default;
BaseContainer::~BaseContainer() = default;

// Each value is copied into a GeData of its own, so later changes to one container do not reach
// the other.
BaseContainer::BaseContainer(const BaseContainer& other) : id_(other.id_), ids_(other.ids_) {
    values_.reserve(other.values_.size());
    for (const auto& value : other.values_) values_.push_back(std::make_unique<GeData>(*value));
}

BaseContainer& BaseContainer::operator=(const BaseContainer& other) {
    // Builds the full copy first and then moves it in, so the old contents stay untouched until
    // the copy is complete.
    return this == &other ? *this : *this = BaseContainer(other);
}

// Drops the entries but keeps the container's own id.
void BaseContainer::Clear() {
    ids_.clear();
    values_.clear();
}

// Takes time in proportion to the number of entries and returns the first match, or -1.
Int32 BaseContainer::Find(Int32 id) const {
    const auto place = std::find(ids_.begin(), ids_.end(), id);
    return place == ids_.end() ? -1 : Int32(place - ids_.begin());
}

// Appends an empty value for a new id. Values lie on the heap one by one, so references to them
// stay valid while the vectors grow.
GeData& BaseContainer::Entry(Int32 id) {
    if (const Int32 place = Find(id); place >= 0) return *values_[place];
    ids_.push_back(id);
    return *values_.emplace_back(std::make_unique<GeData>());
}

// Like the setters below, replaces the value together with its type: an id that held a String
// holds an Int32 afterwards. A known id keeps its place in the order.
void BaseContainer::SetBool(Int32 id, Bool value) {
    Entry(id) = value;
}
void BaseContainer::SetInt32(Int32 id, Int32 value) {
    Entry(id) = value;
}
void BaseContainer::SetInt64(Int32 id, Int64 value) {
    Entry(id) = value;
}
void BaseContainer::SetFloat(Int32 id, Float value) {
    Entry(id) = value;
}
void BaseContainer::SetVector(Int32 id, const Vector& value) {
    Entry(id) = value;
}
void BaseContainer::SetMatrix(Int32 id, const Matrix& value) {
    Entry(id) = value;
}
void BaseContainer::SetString(Int32 id, const String& value) {
    Entry(id) = value;
}
void BaseContainer::SetFilename(Int32 id, const Filename& value) {
    Entry(id) = value;
}
void BaseContainer::SetTime(Int32 id, const BaseTime& value) {
    Entry(id) = value;
}
// Stores the address only, so the target must live as long as somebody reads it from here.
void BaseContainer::SetPointer(Int32 id, const void* value) {
    Entry(id) = GeData(const_cast<void*>(value));
}
void BaseContainer::SetMemory(Int32 id, void* block, Int64 length) {
    Entry(id) = MemoryBlock(block, length);
}
void BaseContainer::SetLink(Int32 id, const BaseList2D* target) {
    Entry(id) = BaseLink(target);
}
void BaseContainer::SetContainer(Int32 id, const BaseContainer& value) {
    Entry(id) = GeData(value);
}
void BaseContainer::SetCustomData(Int32 id, const CustomData& value) {
    Entry(id) = GeData(value);
}
void BaseContainer::SetData(Int32 id, const GeData& value) {
    Entry(id) = GeData(value); // a copy first: the value may lie in the entry that it replaces
}
void BaseContainer::SetData(Int32 id, GeData&& value) {
    Entry(id) = std::move(value);
}

Bool BaseContainer::SetParameter(const DescID& id, const GeData& value) {
    // Only a path of exactly one level names an entry of this container; for others nothing is
    // changed.
    if (id.GetDepth() != 1) return false;
    SetData(id.GetId(), value);
    return true;
}

// Appends without searching, so an id can occur twice. Lookups by id then find the earlier entry,
// and the later one is reached by index.
void BaseContainer::InsData(Int32 id, GeData value) {
    ids_.push_back(id);
    values_.push_back(std::make_unique<GeData>(std::move(value)));
}

// Null tells a missing id from an empty value, which GetData cannot. The pointer survives new
// entries and also SetData on the same id, but not the removal of its entry.
const GeData* BaseContainer::GetDataPointer(Int32 id) const {
    const Int32 place = Find(id);
    return place < 0 ? nullptr : values_[place].get();
}

GeData* BaseContainer::GetDataPointer(Int32 id) {
    return const_cast<GeData*>(std::as_const(*this).GetDataPointer(id));
}

const GeData& BaseContainer::GetData(Int32 id) const {
    // One shared value for all missing ids; its type is typeNone, so typed getters fall through to
    // their presets.
    static const GeData kNone;
    const GeData* data = GetDataPointer(id);
    return data ? *data : kNone;
}

Int32 BaseContainer::GetType(Int32 id) const {
    return GetData(id).GetType();
}
// The preset comes back for a missing id and also for a value of an unsuitable type.
Bool BaseContainer::GetBool(Int32 id, Bool preset) const {
    return GetData(id).GetBool(preset);
}
Int32 BaseContainer::GetInt32(Int32 id, Int32 preset) const {
    return GetData(id).GetInt32(preset);
}
Int64 BaseContainer::GetInt64(Int32 id, Int64 preset) const {
    return GetData(id).GetInt64(preset);
}
Float BaseContainer::GetFloat(Int32 id, Float preset) const {
    return GetData(id).GetFloat(preset);
}
Vector BaseContainer::GetVector(Int32 id, const Vector& preset) const {
    return GetData(id).GetVector(preset);
}
Matrix BaseContainer::GetMatrix(Int32 id, const Matrix& preset) const {
    return GetData(id).GetMatrix(preset);
}
String BaseContainer::GetString(Int32 id, const String& preset) const {
    return GetData(id).GetString(preset);
}
Filename BaseContainer::GetFilename(Int32 id, const Filename& preset) const {
    return GetData(id).GetFilename(preset);
}
BaseTime BaseContainer::GetTime(Int32 id, const BaseTime& preset) const {
    return GetData(id).GetTime(preset);
}
void* BaseContainer::GetPointer(Int32 id, void* preset) const {
    return GetData(id).GetPointer(preset);
}
BaseList2D* BaseContainer::GetLink(Int32 id, const BaseDocument* document, Int32 instanceOf) const {
    return GetData(id).GetLink(document, instanceOf);
}

// The length is set in every case, to 0 if there is no memory. The block still belongs to the
// container and must not be freed by the caller.
void* BaseContainer::GetMemory(Int32 id, Int64& length) const {
    const MemoryBlock* memory = GetData(id).GetMemory();
    length = memory ? memory->GetLength() : 0;
    return memory ? memory->GetData() : nullptr;
}

// Returns a copy, empty when the id is missing or holds something else. Changes to it do not reach
// this container; for that, use GetContainerInstance.
BaseContainer BaseContainer::GetContainer(Int32 id) const {
    const BaseContainer* container = GetContainerInstance(id);
    return container ? *container : BaseContainer();
}

const BaseContainer* BaseContainer::GetContainerInstance(Int32 id) const {
    return GetData(id).GetContainer();
}

BaseContainer* BaseContainer::GetContainerInstance(Int32 id) {
    // Goes past GetData, whose shared empty value is const and must not be handed out for
    // changing.
    GeData* data = GetDataPointer(id);
    return data ? data->GetContainer() : nullptr;
}

const CustomData* BaseContainer::GetCustomData(Int32 id, Int32 type) const {
    return GetData(id).GetCustomData(type);
}

CustomData* BaseContainer::GetCustomData(Int32 id, Int32 type) {
    GeData* data = GetDataPointer(id);
    return data ? data->GetCustomData(type) : nullptr;
}

// Returns -1 outside the range; an entry whose id is itself -1 looks the same.
Int32 BaseContainer::GetIndexId(Int32 index) const {
    return index >= 0 && index < GetCount() ? ids_[index] : -1;
}

const GeData* BaseContainer::GetIndexData(Int32 index) const {
    return index >= 0 && index < GetCount() ? values_[index].get() : nullptr;
}

GeData* BaseContainer::GetIndexData(Int32 index) {
    return const_cast<GeData*>(std::as_const(*this).GetIndexData(index));
}

// Removes the first match only. A second entry with this id then becomes the one that lookups
// find. For a missing id, Find gives -1, which RemoveIndex refuses.
Bool BaseContainer::RemoveData(Int32 id) {
    return RemoveIndex(Find(id));
}

// Later entries move down by one, so a loop that removes while counting upwards skips the entry
// after each removed one.
Bool BaseContainer::RemoveIndex(Int32 index) {
    if (index < 0 || index >= GetCount()) return false;
    ids_.erase(ids_.begin() + index);
    values_.erase(values_.begin() + index);
    return true;
}

void BaseContainer::Merge(const BaseContainer& other) {
    // Merging with itself would not be without effect: with a doubled id, the later value would
    // overwrite the first.
    if (this == &other) return;
    // Replaces known ids in place and appends new ones: 1=a, 2=b merged with 2=c, 3=d gives 1=a,
    // 2=c, 3=d. A container inside is replaced as a whole, not merged.
    for (Int32 i = 0; i < other.GetCount(); ++i) SetData(other.ids_[i], *other.values_[i]);
}

// The order of entries counts, so the same pairs set in another order are unequal. The containers'
// own ids are not compared.
Bool operator==(const BaseContainer& a, const BaseContainer& b) {
    return a.ids_ == b.ids_ && std::equal(a.values_.begin(), a.values_.end(), b.values_.begin(), b.values_.end(),
                                          [](const auto& left, const auto& right) { return *left == *right; });
}
