// What the attribute view shows of a node: elements with id, data type, group and settings.
#pragma once

#include "c4d/container.h"
#include "c4d/string.h"
#include "c4d/types.h"

#include <list>
#include <vector>

struct DescriptionElement {
    DescID id;
    DescID parent; // group; 0: top level
    BaseContainer settings;
    Bool fromCode = false; // false: from the static resource
};

// Filled anew for each request.
class Description {
public:
    static Description* Alloc();
    static void Free(Description*& description);

    // False when there is no such resource. A second load adds only what is missing.
    Bool LoadDescription(Int32 type);
    Bool LoadDescription(const String& name);

    const DescID* GetSingleDescID() const { return single; } // the one element asked for, none: all
    BaseContainer* GetParameterI(const DescID& id);          // its live settings, found by the first-level id

    // Adds an element at the end, or redefines the one with this id: it keeps its place unless another group is given,
    // and a group keeps its members. Separators and a second button are always added.
    Bool SetParameter(const DescID& id, const BaseContainer& settings, const DescID& parent);

    const std::list<DescriptionElement>& GetElements() const { return elements; }
    // Elements of a group in their order. 0: the top level, together with elements whose group is missing.
    std::vector<const DescriptionElement*> GetMembers(Int32 group) const;

private:
    friend struct DescriptionAccess;
    Description() = default;
    ~Description() = default;
    DescriptionElement* Find(Int32 id);
    std::list<DescriptionElement> elements; // addresses stay
    const DescID* single = nullptr;
};

// Settings that an element of this data type starts with; empty for an unknown type.
BaseContainer GetCustomDataTypeDefault(Int32 type);
