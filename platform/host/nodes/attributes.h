// The attribute view without a screen: asks nodes for their description, edits values and presses buttons as the user
// does.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/description.h"
#include "c4d/node.h"

#include <vector>

// Asks the node's class for its description, whole or for one element. False: there is none.
Bool describeNode(BaseList2D* node, Description& description, const DescID* single = nullptr);

struct DescriptionAccess {
    static void setSingle(Description& description, const DescID* single) { description.single = single; }
};

// What an edit sets off after the value is stored; several nodes can be shown at once.
class AttributeView {
public:
    explicit AttributeView(std::vector<BaseList2D*> nodes) : nodes(std::move(nodes)) {}

    const Description& describe(); // of the first node, asked anew
    Bool isEnabled(const DescriptionElement& element) const;
    GeData read(const DescID& id) const;     // of the first node
    Bool hasSeveral(const DescID& id) const; // the nodes hold different values

    Bool edit(const DescID& id, const GeData& value); // false: no node took the value
    void press(const DescID& id);
    // The picture of a bitmap button, none when the class has none.
    AutoFree<BaseBitmap> picture(const DescID& id) const;

private:
    void changed(); // tells the host, after which the view is drawn anew

    std::vector<BaseList2D*> nodes;
    AutoFree<Description> description;
};
