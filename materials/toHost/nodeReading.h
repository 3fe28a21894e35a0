// Brings the parameters of an engine node back into the host's node, as the node's table says: the way of
// `NodeTranslation` in the other direction.
#pragma once

#include "catalogues/nodes/node.h"
#include "lumora.h"
#include "materials/toHost/matConverter.h"

struct NodeReading {
    MatConverter& converter;
    BaseList2D& owner; // of new shaders
    const nodes::Node& table;
    BaseList2D& target;
    const Lumora::ApiNode& node;
    Int32 kind = 0; // the selector's value

    // Does a row by hand. False: the table's way.
    using RowHook = Bool (*)(const NodeReading& reading, const nodes::Row& row);
    RowHook hook = nullptr;

    void readRows();

    void setLink(Int32 link, const Lumora::ApiNode* input) const; // to what stands for the input
    BaseContainer& data() const { return *target.GetDataInstance(); }

private:
    void readSelector();
    Bool isSwitchedOff(const nodes::Row& row, Lumora::Pin pin) const;
    void readRow(const nodes::Row& row) const;
    void readValue(const nodes::Row& row) const;
    void readPair(const nodes::Row& first, const nodes::Row& second) const;
    void readOwnValue(const nodes::Row& row, Lumora::Pin pin) const;
    void readInput(const nodes::Row& row, Lumora::Pin pin) const;
    Bool readConstant(const nodes::Row& row, const Lumora::ApiNode& input) const;
    Bool readMix(const nodes::Row& row, const Lumora::ApiNode& input) const;
    void readChannel(const nodes::Row& row, Lumora::Pin pin) const;
    void readPart(const nodes::Row& row, Lumora::ApiNode* input) const;
    template <class T>
    T receive(const nodes::Row& row) const;
    Vector toHostColor(const Vector& color) const;
};

const Lumora::ApiNode* skipLinks(const Lumora::ApiNode* node); // those between graphs stand for what is on them

// By the type of the host's shader; null: the table tells all.
NodeReading::RowHook findReadingHook(Int32 hostType);

inline Vector toHost(const Lumora::Float3& value) {
    return {value.x, value.y, value.z};
}
