#include "c4d/mograph.h"

#include "c4d/customData.h"
#include "c4d/nodeData.h"
#include "c4d/object.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/objects/clones.h"

#include <algorithm>
#include <variant>

// ---- The arrays

struct MoArrays {
    using Values = std::variant<std::vector<Int32>, std::vector<Float>, std::vector<Vector>, std::vector<Matrix>>;
    struct Array {
        Int32 id, flags;
        String name;
        Values values;
        friend Bool operator==(const Array&, const Array&) = default;
    };
    friend Bool operator==(const MoArrays&, const MoArrays&) = default;
    Int32 count = 0;
    std::vector<Array> arrays;

    Array* find(Int32 id) {
        auto found = std::find_if(arrays.begin(), arrays.end(), [&](const Array& array) { return array.id == id; });
        return found == arrays.end() ? nullptr : &*found;
    }
};

namespace {

constexpr Int32 arrayTypes[] = {dataType::typeInt32, dataType::typeFloat, dataType::typeVector, dataType::typeMatrix};

// Effectors count for the whole of a clone until somebody weighs it.
void resize(MoArrays::Array& array, Int32 count) {
    if (auto* numbers = std::get_if<std::vector<Float>>(&array.values); numbers && array.id == moChannel::moWeight)
        numbers->resize(count, 1);
    else
        std::visit([&](auto& values) { values.resize(count); }, array.values);
}

constexpr std::string_view arrayWords[] = {"whole", "numbers", "vectors", "matrices"}; // in scene files

} // namespace

MoData::MoData() : arrays(std::make_unique<MoArrays>()) {}
MoData::~MoData() = default;

MoData* MoData::Alloc() {
    return new MoData;
}
void MoData::Free(MoData*& data) {
    delete std::exchange(data, nullptr);
}

Int32 MoData::GetCount() const {
    return arrays->count;
}
Int32 MoData::GetArrayCount() const {
    return Int32(arrays->arrays.size());
}

Bool MoData::SetCount(Int32 count) {
    if (count < 0) return false;
    if (count == arrays->count) return true;
    for (MoArrays::Array& array : arrays->arrays) resize(array, count);
    arrays->count = count;
    return true;
}

Int32 MoData::AddArray(Int32 id, Int32 type, const String& name, Int32 flags) {
    std::vector<MoArrays::Array>& all = arrays->arrays;
    const Int32 kind = Int32(std::find(std::begin(arrayTypes), std::end(arrayTypes), type) - std::begin(arrayTypes));
    if (kind == Int32(std::size(arrayTypes))) return -1;
    if (MoArrays::Array* present = arrays->find(id))
        return present->values.index() == std::size_t(kind) ? Int32(present - all.data()) : -1;
    MoArrays::Values values;
    if (kind == 1)
        values = std::vector<Float>();
    else if (kind == 2)
        values = std::vector<Vector>();
    else if (kind == 3)
        values = std::vector<Matrix>();
    all.push_back({id, flags, name, std::move(values)});
    resize(all.back(), arrays->count);
    return Int32(all.size()) - 1;
}

template <class T>
T* MoData::FindArray(Int32 id) {
    MoArrays::Array* found = arrays->find(id);
    auto* values = found ? std::get_if<std::vector<T>>(&found->values) : nullptr;
    return values ? values->data() : nullptr;
}
template Int32* MoData::FindArray(Int32);
template Float* MoData::FindArray(Int32);
template Vector* MoData::FindArray(Int32);
template Matrix* MoData::FindArray(Int32);

// ---- The tag

MoDataTag::MoDataTag(Int32 type) : BaseTag(type), data(MoData::Alloc()) {}
MoDataTag::~MoDataTag() {
    MoData::Free(data);
}

Bool MoDataTag::HandleMessage(Int32 type, void* message) {
    if (type != nodeMessage::MSG_GET_MODATA || !message) return false;
    auto& answer = *static_cast<GetMoDataMessage*>(message);
    answer = {data, GetDataInstance()->GetBool(moDataParam::handsOver)};
    if (answer.callerOwns) {
        answer.data = MoData::Alloc();
        *answer.data->arrays = *data->arrays;
    }
    return true;
}

void MoDataTag::CopyMembers(const BaseList2D& source) {
    *data->arrays = static_cast<const MoDataTag&>(source).WithoutEffects();
}

// Effectors work in place. Each time they begin with what was there before them, unless somebody has changed it since.
void MoDataTag::Affect(const std::function<void()>& effectors) {
    given = std::make_unique<MoArrays>(WithoutEffects());
    *data->arrays = *given;
    effectors();
    affected = std::make_unique<MoArrays>(*data->arrays);
}

const MoArrays& MoDataTag::WithoutEffects() const {
    return affected && *data->arrays == *affected ? *given : *data->arrays;
}

// An array is a line with its id, name and flags, and the word for its type with the values below.
void MoDataTag::WriteMembers(SceneWriter& writer) const {
    for (const MoArrays::Array& array : WithoutEffects().arrays) {
        writer.Line("clones").Number(Int64(array.id)).Text(array.name).Number(Int64(array.flags));
        auto write = [&]<class T>(const std::vector<T>& values) {
            using Number = std::conditional_t<std::is_same_v<T, Int32>, Int32, Float>;
            writer.Array(arrayWords[array.values.index()], reinterpret_cast<const Number*>(values.data()),
                         Int64(values.size()), sizeof(T) / sizeof(Number));
        };
        std::visit(write, array.values);
    }
}

Bool MoDataTag::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword != "clones") return false;
    const Int32 id = reader.Integer();
    const String name = reader.Text();
    const Int32 flags = reader.Integer();
    const std::string_view word = reader.Word();
    const auto found = std::find(std::begin(arrayWords), std::end(arrayWords), word);
    if (found == std::end(arrayWords)) reader.Fail("unknown values of clones: " + std::string(word));
    const Int32 place = data->AddArray(id, arrayTypes[found - std::begin(arrayWords)], name, flags);
    if (place < 0) reader.Fail("the same array twice");
    auto read = [&]<class T>(std::vector<T>& values) {
        std::vector<T> stored;
        reader.Array<std::conditional_t<std::is_same_v<T, Int32>, Int32, Float>>(stored);
        if (place > 0 && Int32(stored.size()) != data->GetCount()) reader.Fail("arrays of different length");
        data->SetCount(Int32(stored.size()));
        values = std::move(stored);
    };
    std::visit(read, data->arrays->arrays[place].values);
    return true;
}

// ---- Generators and effectors

namespace {

MoDataTag* findMoData(const BaseObject* object) {
    return dynamic_cast<MoDataTag*>(object->GetTag(tagType::ID_MOTAGDATA));
}

// Cloners in cloners double their copies, at least, with each level.
constexpr Int32 kMostLevels = 6;

// How many cloners, the object among them, stand above what it clones.
Int32 countLevels(const BaseObject* object) {
    Int32 levels = 0;
    for (; object; object = object->GetUp() ? object->GetUp() : object->GetCacheParent())
        levels += object->GetType() == objectType::cloner;
    return levels;
}

// A row of clones, changed by the effectors in the list. Without a number of clones in its parameters the object keeps
// the data that its tag holds.
class ClonerData : public ObjectData {
public:
    Bool Message(BaseList2D*, Int32, void*) override { return false; }

    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp* help) override {
        const BaseContainer& settings = *object->GetDataInstance();
        if (!settings.GetBool(objectParam::enabled, true)) return nullptr;
        const Int32 listId =
            object->GetType() == objectType::type1019268 ? clonerParam::otherEffectors : clonerParam::clonerEffectors;
        const auto* list = settings.GetCustomData<InExcludeData>(listId);
        UInt32 state = UInt32(object->GetDirty(dirty::dirtyData)) + UInt32(object->GetHDirty(dirty::dirtyAll));
        std::vector<BaseObject*> effectors;
        for (Int32 i = 0; list && i < list->GetObjectCount(); ++i) {
            auto* effector = dynamic_cast<BaseObject*>(list->ObjectFromIndex(help->GetDocument(), i));
            if (!effector || !list->GetFlags(i)) continue;
            state += UInt32(effector->GetDirty(dirty::dirtyAll));
            if (effector->GetDataInstance()->GetBool(objectParam::enabled, true)) effectors.push_back(effector);
        }
        if (state == lastState && object->GetCache()) return object->GetCache();

        MoDataTag* tag = findMoData(object);
        if (!tag) tag = static_cast<MoDataTag*>(object->MakeTag(tagType::ID_MOTAGDATA));
        if (settings.Has(clonerParam::count)) layOut(settings, tag->GetMoData());
        AutoFree<BaseObject> helper(BaseObject::Alloc(objectType::null));
        CloneAccess::affect(*tag, [&] {
            for (BaseObject* effector : effectors) {
                ExecuteEffectorMessage message{helper.get(), &tag->GetMoData()};
                effector->Message(nodeMessage::MSG_EXECUTE_EFFECTOR, &message);
            }
        });
        BaseObject* cache =
            object->GetType() == objectType::matrixObject ? nullptr : makeClones(object, tag->GetMoData());
        lastState = UInt32(object->GetDirty(dirty::dirtyData)) + UInt32(object->GetHDirty(dirty::dirtyAll));
        for (BaseObject* effector : effectors) lastState += UInt32(effector->GetDirty(dirty::dirtyAll));
        return cache;
    }

private:
    static void layOut(const BaseContainer& settings, MoData& data) {
        const Vector step = settings.GetVector(clonerParam::step, Vector(100, 0, 0));
        constexpr Int32 kMost = 100000; // each clone is a copy
        data.SetCount(std::clamp(settings.GetInt32(clonerParam::count), 0, kMost));
        data.AddArray(moChannel::moMatrix, dataType::typeMatrix, "Matrix");
        data.AddArray(moChannel::moColor, dataType::typeVector, "Color");
        data.AddArray(moChannel::moFlags, dataType::typeInt32, "Flags", 1);
        data.AddArray(moChannel::moWeight, dataType::typeFloat, "Weight");
        auto matrices = data.GetChannel<Matrix>(moChannel::moMatrix);
        auto colors = data.GetChannel<Vector>(moChannel::moColor);
        auto flags = data.GetChannel<Int32>(moChannel::moFlags);
        for (Int32 i = 0; i < data.GetCount(); ++i) {
            matrices[i] = MatrixMove(step * Float(i));
            colors[i] = Vector(1);
            flags[i] = cloneFlag::cloneOn;
        }
    }

    // Copies of the children in turn, one for each clone that exists and shows.
    static BaseObject* makeClones(BaseObject* object, MoData& data) {
        std::vector<BaseObject*> sources;
        for (BaseObject* child = object->GetDown(); child; child = child->GetNext()) sources.push_back(child);
        BaseObject* root = sources.empty() ? nullptr : BaseObject::Alloc(objectType::null);
        if (!root) return nullptr;
        if (const Int32 levels = countLevels(object); levels > kMostLevels) {
            if (levels == kMostLevels + 1) GePrint("\"" + object->GetName() + "\" is in too many cloners to clone");
            return root;
        }
        auto matrices = data.GetChannel<Matrix>(moChannel::moMatrix);
        auto flags = data.GetChannel<Int32>(moChannel::moFlags, cloneFlag::cloneOn);
        const Bool numbersShown =
            object->GetDataInstance()->GetInt32(clonerParam::clonerMode) == clonerParam::modeHideClones;
        for (Int32 i = 0, shown = 0; i < data.GetCount(); ++i) {
            if ((flags[i] & (cloneFlag::cloneOn | cloneFlag::cloneHidden)) != cloneFlag::cloneOn) continue;
            auto* clone = dynamic_cast<BaseObject*>(sources[i % sources.size()]->GetClone());
            if (!clone) continue;
            clone->SetMl(matrices[i] * clone->GetMl());
            clone->GetDataInstance()->SetInt32(objectParam::objectId, numbersShown ? shown++ : i);
            clone->InsertUnderLast(root);
        }
        return root;
    }

    UInt32 lastState = 0;
};

// Moves and colours all clones by its strength.
class EffectorData : public ObjectData {
public:
    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (type != nodeMessage::MSG_EXECUTE_EFFECTOR || !data) return false;
        const auto& message = *static_cast<ExecuteEffectorMessage*>(data);
        const BaseContainer& settings = *node->GetDataInstance();
        const Vector offset = settings.GetVector(effectorParam::offset) * message.strength;
        const Vector color = settings.GetVector(effectorParam::color, Vector(1));
        const Bool colored = settings.GetInt32(effectorParam::effectorColors) != 0;
        auto matrices = message.data->GetChannel<Matrix>(moChannel::moMatrix);
        auto colors = message.data->GetChannel<Vector>(moChannel::moColor);
        auto weights = message.data->GetChannel<Float>(moChannel::moWeight, 1);
        for (Int32 i = 0; i < message.data->GetCount(); ++i) {
            matrices[i].off += offset * weights[i];
            if (colored) colors[i] = colors[i] + (color - colors[i]) * (message.strength * weights[i]);
        }
        return true;
    }
};

// ---- Instances of a multi-instance object: the clones of its data tag

Int32 instanceCount(const BaseObject* instance) {
    const MoDataTag* tag = instance ? findMoData(instance) : nullptr;
    return tag ? tag->GetMoData().GetCount() : 0;
}

BaseObject* instanceReference(const BaseObject* instance) {
    if (!instance) return nullptr;
    BaseList2D* reference =
        instance->GetDataInstance()->GetLink(instanceParam::reference, instance->GetDocument(), baseType::object);
    return static_cast<BaseObject*>(reference);
}

Matrix instanceMatrix(const BaseObject* instance, Int32 index) {
    if (!instance) return {};
    const Matrix own = instance->GetMg();
    const MoDataTag* tag = findMoData(instance);
    if (index < 0 || !tag) return own;
    return own * tag->GetMoData().GetChannel<Matrix>(moChannel::moMatrix)[index];
}

} // namespace

NodeData* allocateCloner() {
    return new ClonerData;
}
NodeData* allocateEffector() {
    return new EffectorData;
}

void installInstanceLibrary() {
    static InstanceLibrary library{1000, sizeof(InstanceLibrary), instanceCount, instanceReference, instanceMatrix};
    addHostLibrary(hostLibrary::instanceLibrary, &library);
}
