// Clones of MoGraph generators, and instance objects with many instances.
#pragma once

#include "c4d/container.h"
#include "c4d/string.h"
#include "c4d/vector.h"

#include <memory>
#include <span>

class BaseObject;

// View of one channel. Past its end, and without the channel, the default is read, and writes are lost.
template <typename T>
class MoChannel {
public:
    MoChannel(T* data, Int32 count, const T& standard) : data(data), count(data ? count : 0), standard(standard) {}

    T* GetData() const { return data; }
    Int32 GetCount() const { return count; }
    const T& GetDefault() const { return standard; }
    const T& operator[](Int32 index) const { return index >= 0 && index < count ? data[index] : standard; }
    T& operator[](Int32 index) { return index >= 0 && index < count ? data[index] : (lost = standard); }

private:
    T* data;
    Int32 count;
    T standard, lost{};
};

// Arrays of equal length, found by the ids of `moChannel`.
class MoData {
public:
    static MoData* Alloc();
    static void Free(MoData*& data);

    Int32 GetCount() const;
    Bool SetCount(Int32 count); // an unchanged count keeps contents and channel views

    // Index of the array; an id that is there already keeps its array. -1: failed.
    Int32 AddArray(Int32 id, Int32 type, const String& name, Int32 flags = 0);
    Int32 GetArrayCount() const;

    // T: Int32, Float, Vector or Matrix, as the array's type says.
    template <typename T>
    MoChannel<T> GetChannel(Int32 id, const T& standard = T()) {
        return MoChannel<T>(static_cast<T*>(FindArray(id, TypeOf(standard))), GetCount(), standard);
    }

    MoData(const MoData&) = delete;
    MoData& operator=(const MoData&) = delete;

private:
    MoData();
    ~MoData();
    void* FindArray(Int32 id, Int32 type);
    static Int32 TypeOf(Int32) { return dataType::typeInt32; }
    static Int32 TypeOf(Float) { return dataType::typeFloat; }
    static Int32 TypeOf(const Vector&) { return dataType::typeVector; }
    static Int32 TypeOf(const Matrix&) { return dataType::typeMatrix; }
    std::unique_ptr<struct MoArrays> arrays;
};

// `nodeMessage::MSG_GET_MODATA`
struct GetMoDataMessage {
    MoData* data = nullptr;
    Bool callerOwns = false; // then the caller frees the data
};

// `nodeMessage::MSG_EXECUTE_EFFECTOR`: the effector changes the data in place.
struct ExecuteEffectorMessage {
    BaseObject* object = nullptr; // a temporary null object
    MoData* data = nullptr;
    Float strength = 1.0;
    Int64 reserved = 0;
};

// `hostLibrary::instanceLibrary`
struct InstanceLibrary {
    Int32 (*getCount)(const BaseObject* instance);
    BaseObject* (*getReference)(const BaseObject* instance);
    Matrix (*getMatrix)(const BaseObject* instance, Int32 index); // -1: the one used without a reference object
};
