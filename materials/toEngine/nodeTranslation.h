// Carries the parameters of one host node into its engine node, as the node's table says.
#pragma once

#include "catalogues/nodes/node.h"
#include "materials/matManager.h"

// Whether the part of the host node is sent that this switch is for.
Bool isPartOn(const nodes::Node& table, const BaseList2D& node, Int32 toggle);

struct NodeTranslation {
    MatManager& manager;
    MatRecord& record;
    const nodes::Node& table;
    BaseList2D& source;
    Lumora::ApiNode& node;
    Int32 kind; // the selector's value

    // Does a row by hand. False: the table's way.
    using RowHook = Bool (*)(const NodeTranslation& translation, const nodes::Row& row);
    RowHook hook = nullptr;

    void writeRows() const;
    void writeRow(const nodes::Row& row) const;

    BaseShader* getLinkedShader(const nodes::Row& row) const;
    Lumora::ApiNode* translate(BaseShader* shader, const nodes::Row& row) const;

private:
    Bool switchOff(const nodes::Row& row, Lumora::Pin pin) const;
    void writeValue(const nodes::Row& row) const;
    void writePair(const nodes::Row& first, const nodes::Row& second) const;
    void writeInput(const nodes::Row& row, Lumora::Pin pin) const;
    void writeConstant(const nodes::Row& row, Lumora::Pin pin) const;
    void writeMaterial(const nodes::Row& row, Lumora::Pin pin) const;
    void writeChannel(const nodes::Row& row, Lumora::Pin pin) const;
    template <class T>
    void send(const nodes::Row& row, const T& value) const;
};
