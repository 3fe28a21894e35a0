// The two lists that a node with an OSL script begins with: a category, and the scripts in it, of which the chosen one
// becomes the node's code. With them the inputs that the present script has.
#pragma once

#include "c4d.h"

class ScriptLists {
public:
    ScriptLists(Int32 category, Int32 script) : categoryId(category), scriptId(script) {} // the parameters

    void describe(const BaseList2D* node, Int32 group, Description* description, const DescID* singleId);

    // A choice is served when the host reads it back, as it is stored by then.
    void noteChoice(BaseList2D* node, const DescID& id);
    void serveChoice(BaseList2D* node, const DescID& id);

private:
    Int32 categoryId, scriptId;
    Bool scriptChosen = false;
};

// The files that the script needs, and its own: a scene that is saved with its assets takes them along.
void serveScriptFiles(BaseList2D* node, Int32 message, void* data);

// A class of the host with such lists.
template <class HostClass, Int32 category, Int32 script>
class WithScriptLists : public HostClass {
public:
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override {
        scripts.serveChoice(node, id);
        return HostClass::GetDParameter(node, id, value, flags);
    }
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override {
        scripts.noteChoice(node, id);
        return HostClass::SetDParameter(node, id, value, flags);
    }
    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (node) serveScriptFiles(node, type, data);
        return HostClass::Message(node, type, data);
    }

protected:
    using HostClass::HostClass;
    ScriptLists scripts{category, script};
};

void addScriptInputs(const BaseList2D* node, Int32 group, Description* description, const DescID* singleId);
