// Values with their type, the ordered containers in which every node keeps its parameters, links between nodes, and
// the ids by which parameters are addressed.
#pragma once

#include "c4d/baseTime.h"
#include "c4d/filename.h"
#include "c4d/ids.h"
#include "c4d/vector.h"

#include <memory>
#include <variant>
#include <vector>

class BaseDocument;
class BaseList2D;
class CustomData;
class GeData;
struct NodeAnchor;

// One step of a parameter's address; 0 stands for "any" in the data type.
struct DescLevel {
    Int32 id = 0, dtype = 0, creator = 0;
    friend Bool operator==(const DescLevel&, const DescLevel&) = default;
};

class DescID {
public:
    static constexpr Int32 kMaxDepth = 4;

    DescID() = default;
    DescID(Int32 id, Int32 dtype = 0, Int32 creator = 0) : levels_{{id, dtype, creator}}, depth_(1) {}
    DescID(const DescLevel& first) : levels_{first}, depth_(1) {}
    DescID(const DescLevel& first, const DescLevel& second) : levels_{first, second}, depth_(2) {}

    Int32 GetDepth() const { return depth_; }
    const DescLevel& operator[](Int32 level) const; // an empty level past the end
    Int32 GetId() const { return levels_[0].id; }
    Bool Push(const DescLevel& level);
    Bool IsEmpty() const { return depth_ == 0; }

    // Whether this element answers a request for `wanted`: same first id and data type, where 0 on either side fits
    // any. An element with id 0 never does.
    Bool IsPartOf(const DescID& wanted) const;

    friend Bool operator==(const DescID&, const DescID&) = default;

private:
    DescLevel levels_[kMaxDepth];
    Int32 depth_ = 0;
};

// Leads to a node or document and reads as none once that has gone.
class BaseLink {
public:
    BaseLink() = default;
    BaseLink(const BaseList2D* target) { SetLink(target); }
    static BaseLink* Alloc() { return new BaseLink; }
    static void Free(BaseLink*& link) { delete std::exchange(link, nullptr); }

    void SetLink(const BaseList2D* target);
    void Clear() { anchor_.reset(); }

    // The target when it lives in that document; wherever it lives when there is no document, or its owner is a
    // document.
    BaseList2D* GetLink(const BaseDocument* document, Int32 instanceOf = 0) const;
    BaseList2D* ForceGetLink() const;

    friend Bool operator==(const BaseLink& a, const BaseLink& b) { return a.anchor_ == b.anchor_; }

private:
    friend struct NodeAccess;
    std::shared_ptr<NodeAnchor> anchor_;
};

// A list of (id, value) in the order of insertion. Setting an id again replaces its value in place, whatever its type.
// Writing raises no change count and sends nothing. Pointers that are handed out end with their entry.
class BaseContainer {
public:
    static const BaseContainer kEmpty;

    BaseContainer();
    explicit BaseContainer(Int32 id);
    BaseContainer(const BaseContainer& other);
    BaseContainer(BaseContainer&& other) noexcept;
    BaseContainer& operator=(const BaseContainer& other);
    BaseContainer& operator=(BaseContainer&& other) noexcept;
    ~BaseContainer();

    Int32 GetId() const { return id_; }
    void SetId(Int32 id) { id_ = id; }
    void Clear();

    void SetBool(Int32 id, Bool value);
    void SetInt32(Int32 id, Int32 value);
    void SetInt64(Int32 id, Int64 value);
    void SetFloat(Int32 id, Float value);
    void SetVector(Int32 id, const Vector& value);
    void SetMatrix(Int32 id, const Matrix& value);
    void SetString(Int32 id, const String& value);
    void SetFilename(Int32 id, const Filename& value);
    void SetTime(Int32 id, const BaseTime& value);
    void SetPointer(Int32 id, const void* value);
    void SetMemory(Int32 id, void* block, Int64 length); // takes the block over
    void SetLink(Int32 id, const BaseList2D* target);
    void SetContainer(Int32 id, const BaseContainer& value);
    void SetCustomData(Int32 id, const CustomData& value);
    void SetData(Int32 id, const GeData& value);
    void SetData(Int32 id, GeData&& value);
    Bool SetParameter(const DescID& id, const GeData& value); // ids of one level
    void InsData(Int32 id, GeData value);                     // appends without looking for the id

    // Numbers convert into each other; a missing entry or one of another type gives the default.
    Bool GetBool(Int32 id, Bool preset = false) const;
    Int32 GetInt32(Int32 id, Int32 preset = 0) const;
    Int64 GetInt64(Int32 id, Int64 preset = 0) const;
    Float GetFloat(Int32 id, Float preset = 0) const;
    Vector GetVector(Int32 id, const Vector& preset = {}) const;
    Matrix GetMatrix(Int32 id, const Matrix& preset = {}) const;
    String GetString(Int32 id, const String& preset = {}) const;
    Filename GetFilename(Int32 id, const Filename& preset = {}) const;
    BaseTime GetTime(Int32 id, const BaseTime& preset = {}) const;
    void* GetPointer(Int32 id, void* preset = nullptr) const;
    void* GetMemory(Int32 id, Int64& length) const; // stays in the container
    BaseList2D* GetLink(Int32 id, const BaseDocument* document, Int32 instanceOf = 0) const;
    BaseContainer GetContainer(Int32 id) const;
    BaseContainer* GetContainerInstance(Int32 id);
    const BaseContainer* GetContainerInstance(Int32 id) const;
    CustomData* GetCustomData(Int32 id, Int32 type);
    const CustomData* GetCustomData(Int32 id, Int32 type) const;
    template <class T>
    T* GetCustomData(Int32 id) {
        return static_cast<T*>(GetCustomData(id, T::kType));
    }
    template <class T>
    const T* GetCustomData(Int32 id) const {
        return static_cast<const T*>(GetCustomData(id, T::kType));
    }

    GeData* GetDataPointer(Int32 id);
    const GeData* GetDataPointer(Int32 id) const;
    const GeData& GetData(Int32 id) const; // an empty value when missing
    Int32 GetType(Int32 id) const;         // dataType; typeNone when missing
    Bool Has(Int32 id) const { return GetDataPointer(id) != nullptr; }

    Int32 GetCount() const { return Int32(ids_.size()); }
    Int32 GetIndexId(Int32 index) const; // -1 past the end
    GeData* GetIndexData(Int32 index);
    const GeData* GetIndexData(Int32 index) const;

    Bool RemoveData(Int32 id);
    Bool RemoveIndex(Int32 index);
    void Merge(const BaseContainer& other);

    friend Bool operator==(const BaseContainer& a, const BaseContainer& b);

private:
    Int32 id_ = 0;
    std::vector<Int32> ids_; // apart from the values: a search reads one short row of numbers
    std::vector<std::unique_ptr<GeData>> values_;

    Int32 Find(Int32 id) const;
    GeData& Entry(Int32 id);
};

// A block of host memory with its length; copies are deep.
class MemoryBlock {
public:
    MemoryBlock() = default;
    MemoryBlock(void* block, Int64 length) : block_(block), length_(block ? length : 0) {}
    MemoryBlock(const MemoryBlock& other);
    MemoryBlock(MemoryBlock&& other) noexcept;
    MemoryBlock& operator=(MemoryBlock other) noexcept;
    ~MemoryBlock() { FreeMem(block_); }

    void* GetData() const { return block_; }
    Int64 GetLength() const { return length_; }
    friend Bool operator==(const MemoryBlock& a, const MemoryBlock& b);

private:
    void* block_ = nullptr;
    Int64 length_ = 0;
};

// One value of any type. No function body touches the variant here: every unit would have to compile it.
class GeData {
public:
    GeData();
    GeData(Bool value);
    GeData(Int32 value);
    GeData(Int64 value);
    GeData(Float value);
    GeData(const Vector& value);
    GeData(const Matrix& value);
    GeData(const char* value);
    GeData(const String& value);
    GeData(const Filename& value);
    GeData(const BaseTime& value);
    GeData(const BaseLink& value);
    GeData(const BaseContainer& value);
    GeData(const CustomData& value);
    GeData(MemoryBlock value);
    explicit GeData(void* value);
    template <class T>
    GeData(T*) = delete; // say which: a link (BaseLink) or an address (void*)

    GeData(const GeData& other);
    GeData(GeData&& other) noexcept;
    GeData& operator=(const GeData& other);
    GeData& operator=(GeData&& other) noexcept;
    ~GeData();

    // The value that a parameter of this type starts with; custom data included.
    static GeData GetDefault(Int32 type);

    Int32 GetType() const; // dataType
    Bool IsEmpty() const { return value_.index() == 0; }

    Bool GetBool(Bool preset = false) const;
    Int32 GetInt32(Int32 preset = 0) const;
    Int64 GetInt64(Int64 preset = 0) const;
    Float GetFloat(Float preset = 0) const;
    Vector GetVector(const Vector& preset = {}) const;
    Matrix GetMatrix(const Matrix& preset = {}) const;
    String GetString(const String& preset = {}) const;
    Filename GetFilename(const Filename& preset = {}) const;
    BaseTime GetTime(const BaseTime& preset = {}) const;
    void* GetPointer(void* preset = nullptr) const;
    const MemoryBlock* GetMemory() const;
    BaseLink* GetBaseLink();
    const BaseLink* GetBaseLink() const;
    BaseList2D* GetLink(const BaseDocument* document, Int32 instanceOf = 0) const;
    BaseContainer* GetContainer();
    const BaseContainer* GetContainer() const;
    CustomData* GetCustomData(Int32 type = 0); // 0: of any type
    const CustomData* GetCustomData(Int32 type = 0) const;
    template <class T>
    T* GetCustomData() {
        return static_cast<T*>(GetCustomData(T::kType));
    }
    template <class T>
    const T* GetCustomData() const {
        return static_cast<const T*>(GetCustomData(T::kType));
    }

    friend Bool operator==(const GeData& a, const GeData& b);

private:
    // Owns a value that is too large to lie in place.
    template <class T>
    struct Boxed {
        std::unique_ptr<T> value;
        Boxed(std::unique_ptr<T> value) : value(std::move(value)) {}
        Boxed(const Boxed& other);
        Boxed(Boxed&&) noexcept = default;
        Boxed& operator=(const Boxed& other) { return *this = Boxed(other); }
        Boxed& operator=(Boxed&&) noexcept = default;
        ~Boxed();
    };
    using Value = std::variant<std::monostate, Int32, Int64, Float, Vector, void*, String, Filename, BaseTime, BaseLink,
                               MemoryBlock, Boxed<Matrix>, Boxed<BaseContainer>, Boxed<CustomData>>;
    Value value_;
};
