// Undo brings back nodes themselves, with all that their entries recorded.
#include "platform/host/documents/undo.h"
#include "c4d.h"

#include <gtest/gtest.h>

namespace {

// Changes a small document, takes the changes back and applies them again, comparing the object
// tree as text along with parameters, tags and links. Each test starts with a single cube called
// "object". An entry for a change, move or deletion is added before the node is touched, because
// it has to record the former state. Entries between StartUndo and EndUndo form one step, which
// DoUndo and DoRedo carry out as a whole. Nodes are often compared by address, since the same node
// has to return and not a copy.
struct HostUndo : testing::Test {
    AutoFree<BaseDocument> document{BaseDocument::Alloc()};
    // Its initialiser calls add, which uses the document, so it must stay declared after it.
    BaseObject* object = add("object");

    BaseObject* add(const char* name, BaseObject* parent = nullptr) {
        BaseObject* added = BaseObject::Alloc(objectType::cube);
        added->SetName(name);
        // New objects go in front of their siblings: after add("group") the tree reads "group
        // object".
        document->InsertObject(added, parent);
        return added;
    }
    // Top-level objects and, in brackets, their children.
    std::string tree() const { return tree(document->GetFirstObject()); }
    static std::string tree(const BaseObject* first) {
        std::string names;
        for (const BaseObject* each = first; each; each = each->GetNext()) {
            names += each->GetName().ToUtf8();
            if (each->GetDown()) names += "(" + tree(each->GetDown()) + ")";
            if (each->GetNext()) names += " ";
        }
        return names;
    }
};

TEST_F(HostUndo, AChangeBringsBackContainerNameShadersTagsAndChildren) {
    BaseObject* child = add("child", object);
    BaseTag* tag = object->MakeTag(tagType::phong);
    BaseShader* shader = BaseShader::Alloc(shaderType::colorShader);
    object->InsertShader(shader);
    object->SetParameter(1, 10);

    document->StartUndo();
    // This single entry has to cover everything up to EndUndo, including the child, the tags and
    // the shader, which get none of their own.
    document->AddUndo(undo::UNDOTYPE_CHANGE, object);
    object->SetParameter(1, 11);
    object->GetDataInstance()->SetInt32(2, 2);
    object->SetName("changed");
    object->SetRelPos({1, 2, 3});
    BaseShader::Free(shader);
    BaseTag* removedTag = tag;
    // Only detached, not freed, so its address can be compared after the undo.
    removedTag->Remove();
    object->MakeTag(tagType::uvw);
    child->SetName("changed child");
    child->InsertAfter(object);
    add("new", object);
    document->EndUndo();

    const Int32 count = object->GetDirty(dirty::dirtyData);
    EXPECT_TRUE(document->DoUndo());
    // Undo raises the change count instead of setting it back, so whoever compares counts notices
    // that the data differ.
    EXPECT_GT(object->GetDirty(dirty::dirtyData), count);
    EXPECT_EQ(tree(), "object(child)");
    EXPECT_EQ(object->GetDown(), child);
    EXPECT_EQ(object->GetDataInstance()->GetInt32(1), 10);
    EXPECT_FALSE(object->GetDataInstance()->Has(2));
    EXPECT_EQ(object->GetRelPos(), Vector());
    EXPECT_EQ(object->GetFirstTag(), tag);
    EXPECT_EQ(tag->GetNext(), nullptr);
    ASSERT_NE(object->GetFirstShader(), nullptr);
    EXPECT_TRUE(document->DoRedo());
    EXPECT_EQ(tree(), "changed(new) changed child");
    EXPECT_EQ(object->GetDataInstance()->GetInt32(2), 2);
    EXPECT_EQ(object->GetFirstShader(), nullptr);
    EXPECT_EQ(object->GetFirstTag()->GetType(), tagType::uvw);
    EXPECT_TRUE(document->DoUndo());
    EXPECT_EQ(tree(), "object(child)");
    // The only step has been taken back. The objects that add made were not recorded and so form
    // no steps.
    EXPECT_FALSE(document->DoUndo());
}

TEST_F(HostUndo, ASmallChangeLeavesTheChildrenAlone) {
    // Without StartUndo the entry makes a step by itself.
    document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, object);
    object->SetParameter(1, 5);
    add("child", object);
    object->MakeTag(tagType::texture);
    document->DoUndo();
    EXPECT_EQ(tree(), "object(child)");
    EXPECT_FALSE(object->GetDataInstance()->Has(1));
    // The tag goes while the new child stays: a small change covers tags and parameters but not
    // children.
    EXPECT_EQ(object->GetFirstTag(), nullptr);
}

TEST_F(HostUndo, ADeletedNodeComesBackItselfWithItsLinks) {
    BaseObject* before = add("before");
    BaseObject* child = add("child", object);
    const BaseLink link(object);
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_DELETE, object);
    child->InsertAfter(before); // moved away without an entry of its own
    // Serves only for comparing addresses later and is not followed after the object is freed.
    BaseObject* address = object;
    BaseObject::Free(object);
    document->EndUndo();
    EXPECT_EQ(link.ForceGetLink(), nullptr);
    EXPECT_EQ(tree(), "before child");

    document->DoUndo();
    // The deletion recorded the children as well, so the child is taken back from the top level.
    EXPECT_EQ(tree(), "before object(child)");
    EXPECT_EQ(link.GetLink(document.get()), address);
    document->DoRedo();
    EXPECT_EQ(link.ForceGetLink(), nullptr);
    document->DoUndo();
    EXPECT_EQ(tree(), "before object(child)");
}

TEST_F(HostUndo, ANewNodeGoesAndReturns) {
    BaseObject* made = BaseObject::Alloc(objectType::sphere);
    made->SetName("made");
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_NEW, made); // before it is inserted
    document->InsertObject(made, object);
    document->EndUndo();
    document->DoUndo();
    // Undoing takes the object out although its entry was added before it had a place in the tree.
    EXPECT_EQ(tree(), "object");
    document->DoRedo();
    EXPECT_EQ(tree(), "object(made)");
    EXPECT_EQ(object->GetDown(), made);
}

TEST_F(HostUndo, AMoveGoesBackToAParentMadeInTheSameStep) {
    BaseObject* child = add("child", object);
    document->StartUndo();
    BaseObject* group = add("group");
    document->AddUndo(undo::UNDOTYPE_NEW, group);
    // Added before the child moves, so that it records the old parent.
    document->AddUndo(undo::move, child);
    child->InsertUnder(group);
    document->EndUndo();
    EXPECT_EQ(tree(), "group(child) object");
    document->DoUndo();
    // The child has to leave the group before the group itself goes, so the entries are taken back
    // last first.
    EXPECT_EQ(tree(), "object(child)");
    document->DoRedo();
    EXPECT_EQ(tree(), "group(child) object");
}

TEST_F(HostUndo, EntriesJoinTheirStep) {
    const auto change = [&](Int32 value) {
        document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, object);
        object->SetParameter(1, value);
    };
    const auto value = [&] { return object->GetDataInstance()->GetInt32(1); };

    document->StartUndo(); // a helper opens and closes the step inside
    document->StartUndo();
    change(1);
    document->EndUndo();
    change(2);
    document->EndUndo();
    document->EndUndo(); // one too many
    {
        // While this lives, later entries join the command's step even after its EndUndo, so 3 and
        // 4 are undone together.
        HostCall command;
        document->StartUndo();
        change(3);
        document->EndUndo();
        change(4); // late, but of the same command
    }
    change(5);             // alone
    document->StartUndo(); // nothing follows
    document->EndUndo();

    EXPECT_EQ(value(), 5);
    // 5 was set alone and falls back to 4; the command's 4 falls back to 2; the nested step's 2
    // falls back to 0, where the parameter is not set. The empty step adds no round.
    for (const Int32 expected : {4, 2, 0}) {
        EXPECT_TRUE(document->DoUndo());
        EXPECT_EQ(value(), expected);
    }
    EXPECT_FALSE(document->HasUndo());
    EXPECT_TRUE(document->DoRedo());
    change(6);
    // A new change after an undo or redo drops whatever could still have been redone.
    EXPECT_FALSE(document->HasRedo());
}

TEST_F(HostUndo, TheFormerStateCanBeAskedFor) {
    object->SetParameter(1, 1);
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, object);
    object->SetParameter(1, 2);
    document->EndUndo();
    BaseList2D* former = document->FindUndoCopy(object, undo::UNDOTYPE_CHANGE_SMALL);
    ASSERT_NE(former, nullptr);
    EXPECT_EQ(former->GetDataInstance()->GetInt32(1), 1);
    // The type has to match as well: the object has an entry, but not one of this type.
    EXPECT_EQ(document->FindUndoCopy(object, undo::UNDOTYPE_CHANGE), nullptr);
    AutoFree<BaseObject> stranger(BaseObject::Alloc(objectType::cube));
    // An object that is in no document gets no entry.
    EXPECT_FALSE(document->AddUndo(undo::UNDOTYPE_CHANGE, stranger.get()));
}

} // namespace
