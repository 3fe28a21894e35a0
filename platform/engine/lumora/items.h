// The node store: items, nodes and graphs.
//
// An item keeps its address while it lives, and no other item gets that address later. Calls on a dead item do nothing.
// A pin, attribute, name or index that an item lacks is harmless too: writing does nothing, reading gives 0 or nothing.
#pragma once

#include "ids.h"
#include "vectors.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace Lumora {

class ApiNode;
class ApiNodeGraph;
class ApiItemArray;

// One value, made from what the caller has. The store turns it into the kind that the pin or attribute keeps.
class Value {
public:
    Value(bool v) : data(std::int32_t(v)) {}
    Value(std::int32_t v) : data(v) {}
    Value(std::uint32_t v) : data(std::int32_t(v)) {}
    Value(float v) : data(v) {}
    Value(double v) : data(float(v)) {}
    Value(Int2 v) : data(v) {}
    Value(Float2 v) : data(v) {}
    Value(Float3 v) : data(v) {}
    Value(const Matrix& v) : data(v) {}
    Value(const char* text) : data(std::string_view(text ? text : "")) {}
    Value(std::string_view text) : data(text) {}
    Value(const std::string& text) : data(std::string_view(text)) {}

    std::variant<std::int32_t, float, Int2, Float2, Float3, Matrix, std::string_view> data;
};

// The elements of an array attribute: a view of the caller's numbers or texts, from a vector or a pointer and a count.
class Elements {
public:
    using Data = std::variant<std::span<const std::uint8_t>, std::span<const bool>, std::span<const std::int32_t>,
                              std::span<const float>, std::span<const Float2>, std::span<const Float3>,
                              std::span<const Matrix>, std::span<const std::string>>;

    template <class T>
    requires std::constructible_from<Data, std::span<const T>> Elements(const T* items, std::size_t count)
        : data(std::span<const T>(items, items ? count : 0)) {}
    template <class T>
    requires std::constructible_from<Data, std::span<const T>> Elements(const std::vector<T>& items)
        : data(std::span<const T>(items)) {}

    Data data;
};

// When the samples of an animated attribute are taken: at the times (seconds) when there are some, else `count` samples
// a period apart that end at `endTime`.
class ApiTimeSampling {
public:
    ApiTimeSampling(const float* times, std::uint32_t count, float period, float endTime, std::int32_t animationType)
        : times(times ? std::vector<float>(times, times + count) : std::vector<float>()), count(count), period(period),
          endTime(endTime), animationType(animationType) {}
    static constexpr float endTimeAuto() { return -1e30F; }

    std::vector<float> times;
    std::uint32_t count;
    float period, endTime;
    std::int32_t animationType;
};

class ApiItem {
public:
    ApiItem(const ApiItem&) = delete;
    ApiItem& operator=(const ApiItem&) = delete;

    // Attributes. With `evaluate` false the value is stored, readable at once, and takes effect at the next `evaluate`.
    void set(Attribute attribute, const Value& value, bool evaluate);
    void set(Attribute attribute, const Elements& elements, bool evaluate);
    // Values over time: element after element, each with all its samples. A plain `set` ends the animation.
    void setAnim(Attribute attribute, const Elements& elements, const ApiTimeSampling& sampling);
    void get(Attribute attribute, Float3& value) const { value = getFloat3(attribute); }
    bool getBool(Attribute attribute) const;
    std::int32_t getInt(Attribute attribute) const;
    Int2 getInt2(Attribute attribute) const;
    float getFloat(Attribute attribute) const;
    Float2 getFloat2(Attribute attribute) const;
    Float3 getFloat3(Attribute attribute) const;
    std::string getString(Attribute attribute) const;
    std::vector<std::uint8_t> getByteArray(Attribute attribute) const;
    std::vector<std::int32_t> getIntArray(Attribute attribute) const;
    std::vector<float> getFloatArray(Attribute attribute) const;
    std::vector<Float2> getFloat2Array(Attribute attribute) const;
    std::vector<Float3> getFloat3Array(Attribute attribute) const;
    std::vector<Matrix> getMatrixArray(Attribute attribute) const;
    std::vector<std::string> getStringArray(Attribute attribute) const;

    // By index: on a value node index 0 is its value, on other nodes the value of the pin at that index.
    bool getBoolIx(std::int32_t index) const;
    std::int32_t getIntIx(std::int32_t index) const;
    float getFloatIx(std::int32_t index) const;
    Float3 getFloat3Ix(std::int32_t index) const;
    std::string getStringIx(std::int32_t index) const;

    // Applies what is stored: reads files, takes pixels, makes the dynamic pins, compiles OSL.
    void evaluate();
    void clearAllAttr(bool evaluate); // clears all but the file name
    void destroy();                   // with all it owns

    std::string name() const;
    void setName(std::string_view name);
    bool graphOwned() const;          // false for an internal node: it belongs to a pin
    ApiNodeGraph* graphOwner() const; // null for an internal node
    bool isGraph() const;
    ApiNodeGraph* toGraph();
    ApiNode* toNode();

    std::uintptr_t pluginData() const; // any value of pointer size; neither copied nor saved
    void setPluginData(std::uintptr_t data);
    void setPluginData(const void* data) { setPluginData(reinterpret_cast<std::uintptr_t>(data)); }
    std::string pluginDataStr() const;
    void setPluginDataStr(std::string_view text);

    // The item and everything on its inputs, internal nodes included, each once.
    void collectItemTree(ApiItemArray& items);
    void expandOutOfPin();         // an internal node becomes a node of the graph, still on its pin
    void deleteUnconnectedItems(); // destroys what a graph owns and nothing uses: no output, no render target
    float time() const;            // of the root graph, seconds

protected:
    friend struct Store;
    explicit ApiItem(struct Record* record) : record(record) {}
    ~ApiItem() = default;

private:
    Record* record; // null once the item is dead
};

struct PinChoice {
    std::int32_t value = 0;
    std::string label;
};

// What the editor of a pin needs to know. Fields that the pin's type has no use for stay empty.
struct PinInfo {
    PinType type = PinType::none;
    bool valid = false;
    std::int32_t components = 0; // 1 to 3
    double minimum = 0, maximum = 0, sliderMinimum = 0, sliderMaximum = 0, step = 0;
    double defaultValue[3] = {}; // numbers, Bool and choices
    std::string defaultText;
    std::vector<PinChoice> choices;
};

class ApiNode : public ApiItem {
public:
    // With `configure` the empty value pins get their value nodes. Null for an unknown type.
    static ApiNode* create(NodeType type, ApiNodeGraph* owner, bool configure);
    // A node that belongs to the pin, in place of what was there; null, with nothing changed, without the pin.
    ApiNode* createInternal(Pin pin, NodeType type, bool configure = true, bool evaluate = true);
    ApiNode* createInternalIx(std::int32_t index, NodeType type, bool configure = true, bool evaluate = true);
    void configureEmptyPins();

    NodeType type() const;
    bool hasPin(Pin pin) const;
    std::int32_t pinCount() const;
    std::int32_t staticPinCount() const;
    std::int32_t dynPinCount() const;
    std::int32_t findPin(const char* name) const; // input index, 0 when there is none
    PinType pinType(Pin pin) const;
    PinType pinTypeIx(std::int32_t index) const;
    std::string pinNameIx(std::int32_t index) const;
    PinInfo pinInfo(Pin pin) const;
    PinInfo pinInfoIx(std::int32_t index) const;

    // Null disconnects. An internal node that was on the pin is destroyed.
    void connectTo(Pin pin, ApiNode* node, bool evaluate = true, bool flag = false);
    void connectToIx(std::int32_t index, ApiNode* node, bool evaluate = true, bool flag = false);
    // The node on a pin, internal ones too, or null; `enterWrappers` looks through link nodes.
    ApiNode* connectedNode(Pin pin, bool enterWrappers = false) const;
    ApiNode* connectedNodeIx(std::int32_t index, bool enterWrappers = false) const;
    ApiNode* inputNode(Pin pin, bool enterWrappers = false) const { return connectedNode(pin, enterWrappers); }

    void setPinValue(Pin pin, const Value& value, bool evaluate = true);
    void setPinValue(const char* name, const Value& value, bool evaluate = true);
    void setPinValueIx(std::int32_t index, const Value& value, bool evaluate = true);

    bool getPinBool(Pin pin) const;
    std::int32_t getPinInt(Pin pin) const;
    Int2 getPinInt2(Pin pin) const;
    float getPinFloat(Pin pin) const;
    Float2 getPinFloat2(Pin pin) const;
    Float3 getPinFloat3(Pin pin) const;
    std::string getPinString(Pin pin) const;

    bool getPinBool(const char* name) const;
    std::int32_t getPinInt(const char* name) const;
    float getPinFloat(const char* name) const;
    Float2 getPinFloat2(const char* name) const;
    Float3 getPinFloat3(const char* name) const;
    std::string getPinString(const char* name) const;

    bool getPinBoolIx(std::int32_t index) const;
    std::int32_t getPinIntIx(std::int32_t index) const;
    float getPinFloatIx(std::int32_t index) const;
    Float2 getPinFloat2Ix(std::int32_t index) const;
    Float3 getPinFloat3Ix(std::int32_t index) const;

protected:
    friend struct Store;
    using ApiItem::ApiItem;
};

// A caller's list of items: pointers only.
template <class Item>
class ApiArray {
public:
    std::uint32_t size() const { return std::uint32_t(list.size()); }
    Item* get(std::uint32_t index) const { return index < list.size() ? list[index] : nullptr; }
    Item* const* items() const { return list.data(); }
    auto begin() const { return list.begin(); }
    auto end() const { return list.end(); }
    void append(Item* item) { list.push_back(item); }
    void clear() { list.clear(); }
    bool contains(const Item* item) const { return indexOf(item) >= 0; }
    std::int32_t indexOf(const Item* item) const {
        const auto found = std::find(list.begin(), list.end(), item);
        return found == list.end() ? -1 : std::int32_t(found - list.begin());
    }

private:
    std::vector<Item*> list;
};
class ApiItemArray : public ApiArray<ApiItem> {};
class ApiNodeArray : public ApiArray<ApiNode> {};

class ApiNodeGraph : public ApiItem {
public:
    static ApiNodeGraph* create(std::int32_t graphType, ApiNodeGraph* owner);
    void clear(); // destroys everything owned

    void getOwnedItems(ApiItemArray& items) const; // in the order of creation, no internal nodes
    // Type `anyType` finds all.
    void findNodes(NodeType type, ApiNodeArray& nodes, bool nestedGraphs) const;
    // The first owned node of the type, else the first internal one.
    ApiNode* findFirstNode(NodeType type) const;
    ApiNode* findFirstOutputNode(PinType type) const;
    void findItemsByName(std::string_view name, ApiItemArray& items, bool nestedGraphs) const;

    // Copies the item with everything on its inputs into this graph.
    ApiItem* copyItemTree(ApiItem* item);
    ApiItem* copyFrom(ApiItem* item) { return copyItemTree(item); }

    void unfold(bool on);
    void showWindow(bool show, const char* title, bool modal); // the engine's own editor
    void selectItem(ApiItem* item);

protected:
    friend struct Store;
    using ApiItem::ApiItem;
};

class ApiRootNodeGraph : public ApiNodeGraph {
public:
    static ApiRootNodeGraph* create(std::int32_t version); // outside the project; destroyed by the caller
    bool importFromFile(const char* path, std::int32_t version, const void* assetCallback = nullptr,
                        void* user = nullptr);
    void convertAndEvaluate(); // completes an import
    bool exportToFile(const char* path, bool packAssets);

    // Seconds; the start lies below the end when something in the graph is animated.
    void animationTimeSpan(float& start, float& end) const;
    void updateTime(float seconds, bool evaluate = false);

protected:
    friend struct Store;
    using ApiNodeGraph::ApiNodeGraph;
};

} // namespace Lumora
