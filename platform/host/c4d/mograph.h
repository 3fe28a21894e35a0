// Clones: the arrays that generators and effectors share, and instance objects with many instances.
#pragma once

#include "c4d/tag.h"

#include <functional>
#include <memory>

// View of one channel. Past its end, and without the channel, the default is read, and writes are lost.
template <class T>
class MoChannel {
public:
    MoChannel(T* data, Int32 count, const T& preset) : data(data), count(data ? count : 0), preset(preset) {}

    T* GetData() const { return data; }
    Int32 GetCount() const { return count; }
    const T& GetDefault() const { return preset; }
    const T& operator[](Int32 index) const { return index >= 0 && index < count ? data[index] : preset; }
    T& operator[](Int32 index) { return index >= 0 && index < count ? data[index] : (lost = preset); }

private:
    T* data;
    Int32 count;
    T preset, lost{};
};

// Arrays of equal length, found by the ids of `moChannel`.
class MoData {
public:
    static MoData* Alloc();
    static void Free(MoData*& data);

    Int32 GetCount() const;
    Bool SetCount(Int32 count); // an unchanged count keeps contents and channel views

    // Index of the array; an id that is there already keeps its array. -1: no array of this type.
    Int32 AddArray(Int32 id, Int32 type, const String& name, Int32 flags = 0);
    Int32 GetArrayCount() const;

    // T: Int32, Float, Vector or Matrix, as the array's type says.
    template <class T>
    MoChannel<T> GetChannel(Int32 id, const T& preset = T()) {
        return MoChannel<T>(FindArray<T>(id), GetCount(), preset);
    }

    MoData(const MoData&) = delete;
    MoData& operator=(const MoData&) = delete;

private:
    friend class MoDataTag;
    MoData();
    ~MoData();
    template <class T>
    T* FindArray(Int32 id);
    std::unique_ptr<struct MoArrays> arrays;
};

// A MoGraph data tag (`ID_MOTAGDATA`). It answers MSG_GET_MODATA with its data, which stays its own unless
// `moDataParam::handsOver` is set.
class MoDataTag : public BaseTag {
public:
    MoData& GetMoData() const { return *data; }

private:
    friend struct CloneAccess;
    explicit MoDataTag(Int32 type);
    ~MoDataTag() override;
    Bool HandleMessage(Int32 type, void* message) override;
    void CopyMembers(const BaseList2D& source) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;
    void Affect(const std::function<void()>& effectors);
    const MoArrays& WithoutEffects() const;
    MoData* data;
    std::unique_ptr<MoArrays> given, affected; // what effectors found, and what they made of it
};

struct GetMoDataMessage { // MSG_GET_MODATA
    MoData* data = nullptr;
    Bool callerOwns = false; // then the caller frees the data
};

struct ExecuteEffectorMessage {   // MSG_EXECUTE_EFFECTOR: the effector changes the data in place
    BaseObject* object = nullptr; // a temporary null object
    MoData* data = nullptr;
    Float strength = 1;
    Int64 reserved = 0;
};

// `hostLibrary::instanceLibrary`: the instances of a multi-instance object.
struct InstanceLibrary {
    Int32 version, size;
    Int32 (*getCount)(const BaseObject* instance);
    BaseObject* (*getReference)(const BaseObject* instance);
    Matrix (*getMatrix)(const BaseObject* instance, Int32 index); // -1: the one used without a reference object
};
