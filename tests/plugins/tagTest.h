// One tag on one object, as the attribute view shows it.
#pragma once

#include "tests/plugins/nodeTest.h"

class TagTest : public NodeTest {
protected:
    void put(Int32 objectType, Int32 tagType) {
        object = BaseObject::Alloc(objectType);
        document->InsertObject(object);
        tag = object->MakeTag(tagType);
        ASSERT_NE(tag, nullptr);
    }
    void set(Int32 id, const GeData& value) { tag->SetParameter(DescID(id), value); }
    const GeData& get(Int32 id) const { return tag->GetDataInstance()->GetData(id); }
    void edit(Int32 id, const GeData& value) {
        AttributeView({tag}).edit(DescID(id), value);
        bench::settle();
    }
    void evaluate() { document->ExecutePasses(nullptr, true, true, true, 0); }
    Bool isShown(Int32 id) const { return shows(tag, id); }
    void press(Int32 id) const { NodeTest::press(tag, id); }

    BaseObject* object = nullptr;
    BaseTag* tag = nullptr;
};
