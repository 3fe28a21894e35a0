/*
 * Gives the custom data records one common shape: GetContent packs a record into a BaseContainer
 * and SetContent fills it again from one. Cloning copies the record directly, while comparing and
 * writing as text go through that container, so a member left out of GetContent is invisible to
 * both. The two methods of a record must agree on the ids in the content namespace. Gradient also
 * computes colours, from a sorted copy of its knots that InitRender makes, so InitRender has to
 * run before CalcColor and again after the knots change.
 */
#include "c4d/customData.h"

#include "platform/host/values/containerText.h"

#include <algorithm>

// The cast to T is what makes the copy complete: the base knows its record type through the
// template argument, so T's copy constructor runs and no record needs a Clone of its own.
template <class T, Int32 type>
std::unique_ptr<CustomData> CustomDataOf<T, type>::Clone() const {
    return std::make_unique<T>(static_cast<const T&>(*this));
}
// Clone's body stands in this source file, so a record type needs its instantiation here to link
// elsewhere. A new type also needs a case in CustomData::Make.
template class CustomDataOf<Gradient, dataType::typeGradient>;
template class CustomDataOf<InExcludeData, dataType::typeInExclude>;
template class CustomDataOf<BitmapButtonStruct, dataType::CUSTOMDATATYPE_BITMAPBUTTON>;
template class CustomDataOf<PriorityData, dataType::typePriority>;
template class CustomDataOf<MaterialPreviewData, dataType::typeMaterialPreview>;
template class CustomDataOf<LayerSelection, dataType::typeLayerSelection>;
template class CustomDataOf<UnitScaleData, dataType::typeUnitScale>;

namespace {

// The entries under which the records keep their members.
namespace content {
// Readers and writers share these numbers. Renumbering one makes content stored earlier read as
// missing, and defaults take its place. Ids need to differ just within one record, which is why
// several lists start at 1.
enum : Int32 { knots = 1, interpolation = gradientEntry::interpolation };
enum : Int32 { knotColor = 1, knotBrightness, knotPosition, knotBias, knotIndex, knotInterpolation };
enum : Int32 { entryNode = 1, entryFlags };
enum : Int32 { buttonNode = 1, buttonId, buttonDirty };
enum : Int32 { previewSettings = 1, previewCounter };
enum : Int32 { layerKind = 1, layerName };
enum : Int32 { metres = 1 };
} // namespace content

// An entry that holds no link gives an empty BaseLink, so SetContent methods can assign the result
// without a check.
BaseLink linkOf(const BaseContainer& data, Int32 id) {
    const BaseLink* link = data.GetData(id).GetBaseLink();
    return link ? *link : BaseLink();
}

} // namespace

// Makes a record in its default state, to be filled by SetContent. An unknown type gives null,
// which the caller has to test for.
std::unique_ptr<CustomData> CustomData::Make(Int32 type) {
    switch (type) {
    case Gradient::kType:
        return std::make_unique<Gradient>();
    case InExcludeData::kType:
        return std::make_unique<InExcludeData>();
    case BitmapButtonStruct::kType:
        return std::make_unique<BitmapButtonStruct>();
    case PriorityData::kType:
        return std::make_unique<PriorityData>();
    case MaterialPreviewData::kType:
        return std::make_unique<MaterialPreviewData>();
    case LayerSelection::kType:
        return std::make_unique<LayerSelection>();
    case UnitScaleData::kType:
        return std::make_unique<UnitScaleData>();
    default:
        return nullptr;
    }
}

// Links come out as empty ones in this text, so records that differ just in their links give the
// same text. Use operator== to tell them apart.
String CustomData::GetText() const {
    std::string text;
    writeContainer(GetContent(), text);
    return text;
}

// The type has to match first because the ids overlap: entry 1 is a knot list in a gradient but a
// link in a button. It also spares building two containers when the types differ.
Bool operator==(const CustomData& a, const CustomData& b) {
    return a.GetType() == b.GetType() && a.GetContent() == b.GetContent();
}

// ---- Gradient

Gradient::Gradient() {
    // A new gradient runs from black at 0 to white at 1. Code that wants its own knots has to
    // flush these two first, as SetContent does.
    InsertKnot({.color = Vector(0), .position = 0});
    InsertKnot({.color = Vector(1), .position = 1});
}

// An index out of range gives a default knot, not an error; SetKnot and RemoveKnot ignore such an
// index.
GradientKnot Gradient::GetKnot(Int32 index) const {
    return index >= 0 && index < GetKnotCount() ? knots_[index] : GradientKnot();
}

void Gradient::SetKnot(Int32 index, const GradientKnot& knot) {
    if (index >= 0 && index < GetKnotCount()) knots_[index] = knot;
}

// Knots stay in the order of insertion, whatever their position, so the returned index holds until
// a knot before it is removed.
Int32 Gradient::InsertKnot(const GradientKnot& knot) {
    knots_.push_back(knot);
    return GetKnotCount() - 1;
}

// Later knots move down by one, so a loop that removes several should run from the end.
void Gradient::RemoveKnot(Int32 index) {
    if (index >= 0 && index < GetKnotCount()) knots_.erase(knots_.begin() + index);
}

GeData Gradient::GetData(Int32 id) const {
    return id == gradientEntry::interpolation ? GeData(interpolation_) : GeData();
}

void Gradient::SetData(Int32 id, const GeData& value) {
    if (id == gradientEntry::interpolation) interpolation_ = value.GetInt32();
}

// Sorts a copy, so the indexes callers hold into knots_ stay valid. The stable sort keeps knots at
// the same position in insertion order, which makes two of them a hard step from the first colour
// to the last.
Bool Gradient::InitRender() {
    sorted_ = knots_;
    std::stable_sort(sorted_.begin(), sorted_.end(),
                     [](const GradientKnot& a, const GradientKnot& b) { return a.position < b.position; });
    return true;
}

// Finds the knots on both sides of the position and mixes their colours, each multiplied by its
// brightness. Before the first knot and from the last one on, the colour is constant. Without a
// sorted copy the result is black.
Vector Gradient::CalcColor(Float position) const {
    if (sorted_.empty()) return {};
    const auto shown = [](const GradientKnot& knot) { return knot.color * knot.brightness; };
    // Finds the first knot strictly behind the position; a position exactly on a knot therefore
    // counts as past it.
    const auto after = std::upper_bound(sorted_.begin(), sorted_.end(), position,
                                        [](Float at, const GradientKnot& knot) { return at < knot.position; });
    if (after == sorted_.begin()) return shown(*after);
    const GradientKnot& before = after[-1];
    if (after == sorted_.end()) return shown(before);
    // The divisor can't be zero: before.position <= position < after->position follows from the
    // search above.
    Float t = (position - before.position) / (after->position - before.position);
    // The bias is the place, between the knots, of the middle colour.
    const Float bias = std::clamp(before.bias, 0.001, 0.999);
    // Two straight pieces that meet at 0.5 where t equals the bias. With a bias of 0.25, t = 0.25
    // gives 0.5 and t = 0.625 gives 0.5 + 0.5 * 0.375 / 0.75 = 0.75. The clamp keeps both divisors
    // above zero.
    t = t < bias ? 0.5 * t / bias : 0.5 + 0.5 * (t - bias) / (1 - bias);
    constexpr Int32 kLinear = 3, kNone = 5; // the others are smooth
    // With kNone, t = 0 holds the earlier knot's colour up to the next knot. The smooth curve is
    // flat at both ends: 0.25 becomes 0.0625 * 2.5 = 0.15625, and 0.5 stays.
    if (interpolation_ != kLinear) t = interpolation_ == kNone ? 0 : t * t * (3 - 2 * t);
    return shown(before) * (1 - t) + shown(*after) * t;
}

BaseContainer Gradient::GetContent() const {
    BaseContainer data, knots;
    for (const GradientKnot& knot : knots_) {
        BaseContainer entry;
        entry.SetVector(content::knotColor, knot.color);
        entry.SetFloat(content::knotBrightness, knot.brightness);
        entry.SetFloat(content::knotPosition, knot.position);
        entry.SetFloat(content::knotBias, knot.bias);
        entry.SetInt32(content::knotIndex, knot.index);
        entry.SetInt32(content::knotInterpolation, knot.interpolation);
        // The running count serves as the id, so the knots get 0, 1, 2 and so on. SetContent goes
        // by place and doesn't look at these ids.
        knots.InsData(knots.GetCount(), entry);
    }
    data.SetContainer(content::knots, knots);
    data.SetInt32(content::interpolation, interpolation_);
    return data;
}

void Gradient::SetContent(const BaseContainer& data) {
    // Old knots must go first, or the content would be added behind them, in a new gradient behind
    // black and white. The sorted copy isn't renewed here, so InitRender is needed before the next
    // CalcColor.
    FlushKnots();
    interpolation_ = data.GetInt32(content::interpolation);
    const BaseContainer knots = data.GetContainer(content::knots);
    for (Int32 i = 0; i < knots.GetCount(); ++i)
        if (const BaseContainer* entry = knots.GetIndexData(i)->GetContainer())
            InsertKnot({.color = entry->GetVector(content::knotColor),
                        .brightness = entry->GetFloat(content::knotBrightness, 1),
                        .position = entry->GetFloat(content::knotPosition),
                        .bias = entry->GetFloat(content::knotBias, 0.5),
                        .index = entry->GetInt32(content::knotIndex),
                        .interpolation = entry->GetInt32(content::knotInterpolation, knot::knotDefault)});
}

// ---- InExcludeData

BaseList2D* InExcludeData::ObjectFromIndex(const BaseDocument* document, Int32 index) const {
    // The link is resolved in the given document at each call, so the result may be null for a
    // valid index too, when the link finds nothing.
    return index >= 0 && index < GetObjectCount() ? entries_[index].link.GetLink(document) : nullptr;
}

Int32 InExcludeData::GetFlags(Int32 index) const {
    return index >= 0 && index < GetObjectCount() ? entries_[index].flags : 0;
}

void InExcludeData::SetFlags(Int32 index, Int32 flags) {
    if (index >= 0 && index < GetObjectCount()) entries_[index].flags = flags;
}

// Appends without looking for the same node, so a node can be in the list twice.
void InExcludeData::InsertObject(const BaseList2D* node, Int32 flags) {
    entries_.push_back({BaseLink(node), flags});
}

// False means there was no such index. After a removal the later entries move down by one.
Bool InExcludeData::DeleteObject(Int32 index) {
    if (index < 0 || index >= GetObjectCount()) return false;
    entries_.erase(entries_.begin() + index);
    return true;
}

BaseContainer InExcludeData::GetContent() const {
    BaseContainer data;
    for (const Entry& entry : entries_) {
        BaseContainer one;
        one.SetData(content::entryNode, GeData(entry.link));
        one.SetInt32(content::entryFlags, entry.flags);
        data.InsData(data.GetCount(), one);
    }
    return data;
}

// An entry whose node is missing is still added, with an empty link, so the entries behind it keep
// their index and flags. Elements that aren't containers are skipped.
void InExcludeData::SetContent(const BaseContainer& data) {
    entries_.clear();
    for (Int32 i = 0; i < data.GetCount(); ++i)
        if (const BaseContainer* one = data.GetIndexData(i)->GetContainer())
            entries_.push_back({linkOf(*one, content::entryNode), one->GetInt32(content::entryFlags)});
}

// Passes the stored links by reference, so the visitor can redirect them in place. It must not
// insert or delete objects meanwhile, as that would invalidate the loop over entries_.
void InExcludeData::ForEachLink(const std::function<void(BaseLink&)>& visit) {
    for (Entry& entry : entries_) visit(entry.link);
}

// ---- The small ones

BaseContainer BitmapButtonStruct::GetContent() const {
    BaseContainer data;
    data.SetData(content::buttonNode, GeData(node));
    data.SetInt32(content::buttonId, id.GetId());
    data.SetInt32(content::buttonDirty, dirty);
    return data;
}

void BitmapButtonStruct::SetContent(const BaseContainer& data) {
    node = linkOf(data, content::buttonNode);
    id = data.GetInt32(content::buttonId);
    dirty = data.GetInt32(content::buttonDirty);
}

// Takes any id without checking it, so the result is true in all cases.
Bool PriorityData::SetPriorityValue(Int32 id, const GeData& value) {
    values_.SetData(id, value);
    return true;
}

BaseContainer MaterialPreviewData::GetContent() const {
    BaseContainer data;
    data.SetContainer(content::previewSettings, settings);
    data.SetInt32(content::previewCounter, changeCounter);
    return data;
}

void MaterialPreviewData::SetContent(const BaseContainer& data) {
    settings = data.GetContainer(content::previewSettings);
    changeCounter = data.GetInt32(content::previewCounter);
}

BaseContainer LayerSelection::GetContent() const {
    BaseContainer data;
    data.SetInt32(content::layerKind, kind);
    data.SetString(content::layerName, name);
    return data;
}

void LayerSelection::SetContent(const BaseContainer& data) {
    kind = data.GetInt32(content::layerKind);
    name = data.GetString(content::layerName);
}

BaseContainer UnitScaleData::GetContent() const {
    BaseContainer data;
    data.SetFloat(content::metres, metres);
    return data;
}

void UnitScaleData::SetContent(const BaseContainer& data) {
    // The present value is the fallback, so content without this entry leaves the scale as it was.
    metres = data.GetFloat(content::metres, metres);
}

void AssetData::Add(const Filename& file, BaseList2D* owner, Int32 parameter, Bool onDemand, Int32 channel,
                    const String& nodePath, const String& nodeSpace) {
    assets_.push_back({file, owner, parameter, onDemand, channel, nodePath, nodeSpace});
}
