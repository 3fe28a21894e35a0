// What the attribute view shows of a node: elements with id, data type, group and settings.
#pragma once

#include "c4d/container.h"
#include "c4d/string.h"
#include "c4d/types.h"

#include <deque>

struct DescriptionElement {
    DescID id;
    DescID parent; // 0: top level
    BaseContainer settings;
};

// Filled anew for each request.
class Description {
public:
    static Description* Alloc();
    static void Free(Description*& description);

    // False when there is no such resource. A second load adds only what is missing.
    Bool LoadDescription(Int32 type);
    Bool LoadDescription(const String& name);

    const DescID* GetSingleDescID() const; // the one element asked for, none: all
    BaseContainer* GetParameterI(const DescID& id);

    // Adds an element at the end, or redefines the one that has this id in its place. Elements with id 0 and
    // separators are always added.
    Bool SetParameter(const DescID& id, const BaseContainer& settings, const DescID& parent);

    const std::deque<DescriptionElement>& GetElements() const { return elements; }

private:
    friend struct DescriptionAccess;
    Description() = default;
    ~Description() = default;
    std::deque<DescriptionElement> elements;
    const DescID* single = nullptr;
};

BaseContainer GetCustomDataTypeDefault(Int32 type);
