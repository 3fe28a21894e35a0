// The tree of nodes: lists, links, copies, change counts.
#include "c4d.h"
#include "platform/host/documents/clipboard.h"
#include "platform/host/nodes/registry.h"

#include <gtest/gtest.h>

namespace {

// Builds small documents and checks the rules of the node tree: order, placement, links, copies,
// change counts, selection and reading from several threads. The other fixture names are aliases
// of this struct, so each test starts with a fresh document of its own. Nodes put into the
// document belong to it and go when it goes, while AutoFree holds copies and further documents
// that a test has to free itself. The position of nodes matters throughout, because many checks
// walk from one neighbour to the next instead of searching by name.
struct SceneTest : testing::Test {
    AutoFree<BaseDocument> document{BaseDocument::Alloc()};

    BaseObject* add(Int32 type, const char* name, BaseObject* parent = nullptr) {
        BaseObject* object = BaseObject::Alloc(type);
        object->SetName(name);
        // With no predecessor given, the object goes to the front of its siblings. Adding "a" and
        // then "b" gives the order b, a, which the tests count on when they call GetNext() or
        // GetDown().
        document->InsertObject(object, parent);
        return object;
    }
};

using HostTree = SceneTest;

TEST_F(HostTree, ObjectsStandWhereTheyAreInserted) {
    BaseObject* a = add(objectType::null, "a");
    BaseObject* b = add(objectType::cube, "b");
    BaseObject* child = add(objectType::cube, "child", a);
    BaseObject* last = BaseObject::Alloc(objectType::sphere);
    // Goes behind the children already there, whereas add() would put it in front of "child".
    last->InsertUnderLast(a);
    BaseObject* after = BaseObject::Alloc(objectType::sphere);
    // The third argument is the predecessor, so the order at the top becomes b, after, a.
    document->InsertObject(after, nullptr, b);

    EXPECT_EQ(document->GetFirstObject(), b);
    EXPECT_EQ(b->GetNext(), after);
    EXPECT_EQ(after->GetNext(), a);
    EXPECT_EQ(a->GetDown(), child);
    EXPECT_EQ(a->GetDownLast(), last);
    EXPECT_EQ(last->GetPred(), child);
    EXPECT_EQ(child->GetUp(), a);
    EXPECT_EQ(child->GetDocument(), document.get());
    EXPECT_EQ(document->SearchObject("child"), child);

    a->InsertUnder(child); // below itself: nothing happens
    EXPECT_EQ(child->GetUp(), a);
    child->Remove();
    // Removing a node that stands in no list must do nothing.
    child->Remove();
    EXPECT_EQ(child->GetDocument(), nullptr);
    EXPECT_EQ(a->GetDown(), last);
    EXPECT_EQ(BaseObject::Alloc(987654), nullptr);
    // The type exists but belongs to an object, so asking the tag class for it gives null just
    // like an unknown number does.
    EXPECT_EQ(BaseTag::Alloc(objectType::cube), nullptr);
}

TEST_F(HostTree, TypesKnowTheirFamilies) {
    BaseObject* effector = add(objectType::cube, "cube");
    EXPECT_TRUE(effector->IsInstanceOf(baseType::object));
    EXPECT_TRUE(effector->IsInstanceOf(baseType::node));
    EXPECT_FALSE(effector->IsInstanceOf(baseType::tag));
    // The entry gives the type number, the type it descends from and the default name.
    // IsInstanceOf() follows the descent upwards, so the new type is both an effector and an
    // object.
    addNodeClass({990001, objectType::Obaseeffector, "Family member"});
    AutoFree<BaseObject> member(BaseObject::Alloc(990001));
    EXPECT_TRUE(member->IsInstanceOf(objectType::Obaseeffector));
    EXPECT_TRUE(member->IsInstanceOf(baseType::object));
    EXPECT_EQ(member->GetName(), String("Family member"));
}

TEST_F(HostTree, PlacementFollowsTheParents) {
    BaseObject* parent = add(objectType::null, "parent");
    BaseObject* child = add(objectType::null, "child", parent);
    parent->SetMl(MatrixMove({100, 0, 0}) * MatrixRotY(1) * MatrixScale({2, 2, 2}));
    child->SetRelPos({1, 2, 3});
    // A global matrix is the parent's global matrix times the local one, so the child's origin is
    // its relative position taken through the parent.
    EXPECT_EQ(child->GetMg().off, parent->GetMg() * Vector(1, 2, 3));
    // Setting a global matrix has to work out the local one. The parent scales by 2 and the child
    // should end with scale 1, so its relative scale becomes 0.5, and the later change of rotation
    // must leave that alone.
    child->SetMg(MatrixMove({5, 6, 7}));
    EXPECT_NEAR((child->GetMg().off - Vector(5, 6, 7)).GetLength(), 0, 1e-9);
    child->SetRelRot({0.1, 0.2, 0.3});
    EXPECT_NEAR((child->GetRelRot() - Vector(0.1, 0.2, 0.3)).GetLength(), 0, 1e-9);
    EXPECT_NEAR(child->GetRelScale().x, 0.5, 1e-9);

    child->SetMl(MatrixRotY(0.4) * MatrixScale({-1, 2, 1}));
    const Matrix mirrored = child->GetMl();
    // Writing back the rotation just read must change nothing, even though a mirrored matrix is
    // not a pure rotation and the mirroring has to be kept in the scale.
    child->SetRelRot(child->GetRelRot());
    EXPECT_NEAR((child->GetMl().v1 - mirrored.v1).GetLength(), 0, 1e-9);
    child->SetRelRot({1, 0, 0});
    const Matrix turned = child->GetMl();
    // The triple product of the axes is 1 for a plain rotation and -2 for scale (-1, 2, 1),
    // however the object is turned. A positive value would mean that the new rotation had dropped
    // the mirroring.
    EXPECT_LT(Dot(Cross(turned.v1, turned.v2), turned.v3), 0); // still mirrored
}

TEST_F(HostTree, RenderModeLayerAndSwitchDecideWhetherAnObjectRenders) {
    BaseObject* parent = add(objectType::null, "parent");
    BaseObject* child = add(objectType::cube, "child", parent);
    EXPECT_TRUE(child->RendersItself());
    // A child with no mode of its own follows its parent. Its own renderOn beats the parent's
    // renderOff, but neither beats the object's switch or its layer: either of those being off is
    // enough.
    parent->SetRenderMode(BaseObject::renderOff);
    EXPECT_FALSE(child->RendersItself());
    child->SetRenderMode(BaseObject::renderOn);
    EXPECT_TRUE(child->RendersItself());
    child->SetParameter(objectParam::enabled, false);
    EXPECT_FALSE(child->RendersItself());
    child->SetParameter(objectParam::enabled, true);

    LayerObject* layer = LayerObject::Alloc();
    document->InsertLayer(layer);
    child->SetLayerObject(layer);
    EXPECT_TRUE(child->RendersItself());
    LayerData data = layer->GetLayerData();
    data.render = false;
    // The data was changed in a local copy, so it takes effect only when it is set again.
    layer->SetLayerData(data);
    EXPECT_FALSE(child->RendersItself());

    document->ExecutePasses(nullptr, true, true, true, 0);
    ASSERT_TRUE(child->GetCache()); // what it generates lies there too
    EXPECT_EQ(child->GetCache()->GetLayerObject(), layer);
    child->SetLayerObject(nullptr);
    // The cache is made during the passes, so the change of layer shows in the generated object
    // only after another run.
    document->ExecutePasses(nullptr, true, true, true, 0);
    EXPECT_EQ(child->GetCache()->GetLayerObject(), nullptr);
}

// ---- Links

using HostLinks = SceneTest;

TEST_F(HostLinks, LeadToLivingNodesOfTheirDocument) {
    BaseObject* target = add(objectType::cube, "target");
    const BaseLink link(target);
    EXPECT_EQ(link.GetLink(document.get()), target);
    // The type given acts as a filter: a cube is no tag, so the living target is not returned.
    EXPECT_EQ(link.GetLink(document.get(), baseType::tag), nullptr);
    AutoFree<BaseDocument> other(BaseDocument::Alloc());
    EXPECT_EQ(link.GetLink(other.get()), nullptr);
    // Without a document the check for membership is left out.
    EXPECT_EQ(link.GetLink(nullptr), target);
    // A link to a document itself resolves whichever document is asked.
    EXPECT_EQ(BaseLink(other.get()).GetLink(document.get()), other.get());

    target->SetName("renamed");
    target->Remove();
    // A removed node is in no document and so fails the membership check, yet it still exists and
    // ForceGetLink() finds it. Once inserted again it is found both ways.
    EXPECT_EQ(link.GetLink(document.get()), nullptr);
    EXPECT_EQ(link.ForceGetLink(), target);
    document->InsertObject(target);
    EXPECT_EQ(link.GetLink(document.get()), target);
    // Free() also clears the pointer passed to it, and links to the node turn null instead of
    // dangling.
    BaseObject::Free(target);
    EXPECT_EQ(target, nullptr);
    EXPECT_EQ(link.ForceGetLink(), nullptr);
}

TEST_F(HostLinks, EndWithTheirDocument) {
    BaseLink link(add(objectType::cube, "target")), toDocument(document.get());
    // Frees the document with its nodes while both links live on; they have to notice without
    // being asked to.
    document.reset();
    EXPECT_EQ(link.ForceGetLink(), nullptr);
    EXPECT_EQ(toDocument.ForceGetLink(), nullptr);
}

// ---- Copies

using HostCopies = SceneTest;

TEST_F(HostCopies, LinksAmongTheCopiedNodesLeadToTheCopies) {
    BaseObject* group = add(objectType::null, "group");
    BaseObject* inside = add(objectType::cube, "inside", group);
    BaseObject* outside = add(objectType::cube, "outside");
    BaseObject* instance = add(objectType::instance, "instance", group);
    // The same kind of link is stored in three places, a nested container, a list in custom data
    // and a plain parameter, because a copy has to translate each of them.
    BaseContainer nested;
    nested.SetLink(1, inside);
    InExcludeData list;
    list.InsertObject(inside);
    list.InsertObject(outside);
    instance->GetDataInstance()->SetContainer(5, nested);
    instance->GetDataInstance()->SetCustomData(6, list);
    instance->SetParameter(instanceParam::reference, BaseLink(inside));
    group->GetDataInstance()->SetPointer(7, this);
    group->AddUniqueID(42, "bytes", 5);

    const auto check = [&](BaseObject* copy, BaseObject* expectedOutside) {
        // The instance was added after "inside" and so stands before it: first child is the
        // instance, its neighbour the cube.
        BaseObject* copiedInstance = copy->GetDown();
        BaseObject* copiedInside = copiedInstance->GetNext();
        const BaseContainer& data = *copiedInstance->GetDataInstance();
        EXPECT_EQ(copiedInside->GetName(), String("inside"));
        EXPECT_NE(copiedInside, inside);
        // Null is passed as document because the loose copies stand in none, and a check for
        // membership would hide their targets.
        EXPECT_EQ(data.GetLink(instanceParam::reference, nullptr), copiedInside);
        EXPECT_EQ(data.GetContainerInstance(5)->GetLink(1, nullptr), copiedInside);
        EXPECT_EQ(data.GetCustomData<InExcludeData>(6)->ObjectFromIndex(nullptr, 0), copiedInside);
        // "outside" is not under the group. A copy of the group alone keeps pointing to the
        // original, while a copy of the whole document points to its own "outside".
        EXPECT_EQ(data.GetCustomData<InExcludeData>(6)->ObjectFromIndex(nullptr, 1), expectedOutside);
        // A raw pointer is carried over unchanged, unlike a link.
        EXPECT_EQ(copy->GetDataInstance()->GetPointer(7), this);
        EXPECT_EQ(copy->GetGUID(), group->GetGUID());
        const Char* block = nullptr;
        Int64 length = 0;
        ASSERT_TRUE(copy->FindUniqueID(42, block, length));
        EXPECT_EQ(std::string(block, length), "bytes");
    };
    AutoFree<BaseObject> plain(static_cast<BaseObject*>(group->GetClone()));
    check(plain.get(), outside);

    AutoFree<AliasTrans> alias(AliasTrans::Alloc());
    ASSERT_TRUE(alias->Init(nullptr));
    AutoFree<BaseObject> translated(static_cast<BaseObject*>(group->GetClone(copyFlag::copyNode, alias.get())));
    // With a translator passed in, the links still lead to the originals until TranslateLinks() is
    // called. The plain GetClone() above did that step itself.
    EXPECT_EQ(translated->GetDown()->GetDataInstance()->GetLink(instanceParam::reference, nullptr), inside);
    alias->TranslateLinks();
    check(translated.get(), outside);

    document->SetActiveObject(inside);
    AutoFree<BaseDocument> twin(static_cast<BaseDocument*>(document->GetClone(copyFlag::copyDocument)));
    check(twin->SearchObject("group"), twin->SearchObject("outside"));
    // The selection is copied too and means the copied node, not the original.
    EXPECT_EQ(twin->GetActiveObject(), twin->SearchObject("inside"));
    EXPECT_EQ(document->GetActiveObject(), inside);
}

TEST_F(HostCopies, MeshesAreTheirOwnOnceTheyAreWritten) {
    PolygonObject* mesh = PolygonObject::Alloc(4, 1);
    document->InsertObject(mesh);
    mesh->GetPolygonsW()[0] = {0, 1, 2, 3};
    AutoFree<PolygonObject> copy(static_cast<PolygonObject*>(mesh->GetClone()));
    EXPECT_EQ(copy->GetPoints(), mesh->GetPoints()); // shared so far
    // Asking for writable points separates the two meshes, so the original keeps its zero point.
    // The polygons were not written and still compare equal.
    copy->GetPointsW()[0] = Vector(1);
    EXPECT_EQ(mesh->GetPoints()[0], Vector());
    EXPECT_EQ(copy->GetPolygons()[0], mesh->GetPolygons()[0]);
    EXPECT_TRUE(mesh->CopyTo(copy.get()));
    EXPECT_EQ(copy->GetPoints()[0], Vector());
}

TEST_F(HostCopies, PastingIntoAnotherDocumentBringsTheMaterials) {
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    document->InsertMaterial(material);
    BaseObject* second = add(objectType::cube, "second");
    BaseObject* first = add(objectType::cube, "first");
    static_cast<TextureTag*>(first->MakeTag(tagType::texture))->SetMaterial(material);
    // Gives the copy a link between two selected objects, which must lead to the pasted "second"
    // and not to the original.
    first->SetParameter(1, BaseLink(second));
    AtomArray selection;
    selection.Append(first);
    selection.Append(second);
    BaseObject* child = BaseObject::Alloc(objectType::cube);
    document->InsertObject(child, second);
    selection.Append(child); // comes along anyway
    copyNodes(document.get(), selection);

    ASSERT_TRUE(pasteNodes(document.get()));
    BaseObject* pasted = document->GetFirstObject();
    EXPECT_EQ(pasted->GetName(), String("first"));
    EXPECT_EQ(pasted->GetDataInstance()->GetLink(1, document.get()), pasted->GetNext());
    EXPECT_EQ(static_cast<TextureTag*>(pasted->GetFirstTag())->GetMaterial(), material);
    // In the same document the pasted tag uses the existing material, so no second one appears in
    // the list.
    EXPECT_EQ(material->GetNext(), nullptr);

    AutoFree<BaseDocument> other(BaseDocument::Alloc());
    AtomArray made;
    // The clipboard still holds the nodes after the first paste. Here the material is unknown to
    // the document, so it is brought along and the tag is pointed at the new one.
    ASSERT_TRUE(pasteNodes(other.get(), &made));
    EXPECT_EQ(made.GetCount(), 3);
    ASSERT_NE(other->GetFirstMaterial(), nullptr);
    EXPECT_EQ(static_cast<TextureTag*>(other->GetFirstObject()->GetFirstTag())->GetMaterial(),
              other->GetFirstMaterial());
    // A single undo step takes back the whole paste, objects and material together.
    other->DoUndo();
    EXPECT_EQ(other->GetFirstObject(), nullptr);
    EXPECT_EQ(other->GetFirstMaterial(), nullptr);
    clearClipboard();
    EXPECT_FALSE(pasteNodes(other.get()));
}

// ---- Change counts

using HostChanges = SceneTest;

// A snapshot of a node's change counts, compared later with a second one. The first four come from
// GetDirty() and concern the node, while the two tree counts from GetHDirty() also rise with
// changes below it. The numbers are copied, so a snapshot does not need the node afterwards.
struct Counts {
    Int32 data, matrix, cache, children, treeData, treeTags;
    explicit Counts(const BaseList2D* node)
        : data(node->GetDirty(dirty::dirtyData)), matrix(node->GetDirty(dirty::dirtyMatrix)),
          cache(node->GetDirty(dirty::dirtyCache)), children(node->GetDirty(dirty::dirtyChildren)),
          treeData(node->GetHDirty(dirty::dirtyData)), treeTags(node->GetHDirty(dirty::dirtyTags)) {}
    // One letter for each count that has grown; "!" when one has shrunk.
    std::string since(const Counts& before) const {
        std::string grown;
        const auto look = [&](Int32 now, Int32 then, char letter) {
            // Equal counts add nothing, and the size of a rise does not matter: data going from 3
            // to 5 and treeData from 7 to 8 gives "dD". Letters follow the order of the calls
            // below, so expected texts must keep to d, m, c, k, D, T.
            if (now != then) grown += now > then ? letter : '!';
        };
        look(data, before.data, 'd');
        look(matrix, before.matrix, 'm');
        look(cache, before.cache, 'c');
        look(children, before.children, 'k');
        look(treeData, before.treeData, 'D');
        look(treeTags, before.treeTags, 'T');
        return grown;
    }
};

TEST_F(HostChanges, EachKindOfChangeRaisesItsCounts) {
    BaseObject* parent = add(objectType::null, "parent");
    PolygonObject* object = PolygonObject::Alloc(3, 1);
    document->InsertObject(object, parent);
    BaseTag* tag = object->MakeTag(tagType::texture);
    LayerObject* layer = LayerObject::Alloc();
    document->InsertLayer(layer);
    BaseObject* other = add(objectType::null, "other");

    // The cases share one object and run from top to bottom, so their order matters: "equal
    // parameter" and "same name" repeat the value set just before, and "child gone" removes what
    // "child moved in" inserted.
    const struct {
        const char* what;
        std::function<void()> change;
        // The expected letters for the object itself and for its parent. With "dD" and "kD", a new
        // parameter raises the object's own data count, and the parent notes a changed child and
        // changed data in its tree.
        std::string own, above;
    } cases[] = {
        {"parameter", [&] { object->SetParameter(5000, 1.0); }, "dD", "kD"},
        {"equal parameter", [&] { object->SetParameter(5000, 1.0); }, "dD", "kD"},
        {"name", [&] { object->SetName("new"); }, "dD", "kD"},
        {"same name", [&] { object->SetName("new"); }, "", ""},
        {"layer", [&] { object->SetLayerObject(layer); }, "dD", "kD"},
        {"points", [&] { object->GetPointsW()[0] = Vector(1); }, "dD", "kD"},
        {"matrix",
         [&] {
             object->SetRelPos({1, 0, 0});
         },
         "m", "k"},
        {"same matrix",
         [&] {
             // Setting an equal matrix raises nothing, whereas setting an equal parameter counts
             // as a change.
             object->SetRelPos({1, 0, 0});
         },
         "", ""},
        {"tag", [&] { tag->SetParameter(textureTagParam::tilesX, 2.0); }, "DT", "kDT"},
        {"new tag", [&] { object->MakeTag(tagType::phong); }, "DT", "kDT"},
        {"child moved in", [&] { other->InsertUnder(object); }, "k", "k"},
        {"child gone", [&] { other->Remove(); }, "k", "k"},
        {"asked for data", [&] { object->SetDirty(dirty::dirtyData); }, "dD", "kD"},
        {"asked for children", [&] { object->SetDirty(dirty::dirtyChildren); }, "dkD", "kD"},
        {"container", [&] { object->GetDataInstance()->SetFloat(5000, 2); }, "", ""},
        {"bits", [&] { object->ChangeNBit(nodeBit::hidden, 1); }, "", ""},
        {"unique id", [&] { object->AddUniqueID(1, "x", 1); }, "", ""},
        {"update message", [&] { object->Message(nodeMessage::MSG_UPDATE); }, "", ""},
        {"selecting", [&] { document->SetActiveObject(object); }, "", ""},
    };
    for (const auto& each : cases) {
        // Both snapshots are taken anew for each case, so a rise caused by one change is not
        // charged to the next.
        const Counts own(object), above(parent);
        each.change();
        EXPECT_EQ(Counts(object).since(own), each.own) << each.what;
        EXPECT_EQ(Counts(parent).since(above), each.above) << each.what;
    }
    const Counts before(tag);
    tag->SetParameter(textureTagParam::tilesX, 3.0);
    // Seen from the tag itself, the change raises its own data and cache counts as well as the
    // tree counts; the object carrying it showed only "DT".
    EXPECT_EQ(Counts(tag).since(before), "dcDT");
}

TEST_F(HostChanges, AShaderChangesAllThatHangsAboveIt) {
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    document->InsertMaterial(material);
    BaseShader* outer = BaseShader::Alloc(shaderType::colorShader);
    BaseShader* inner = BaseShader::Alloc(shaderType::colorShader);
    Counts before(material);
    material->InsertShader(outer);
    EXPECT_EQ(Counts(material).since(before), "dD");
    inner->InsertUnder(outer);
    // Inserting the inner shader may itself raise counts, so the snapshot is renewed before the
    // change that matters.
    before = Counts(material);
    const Int32 sum = material->GetDirty(dirty::dirtyAll) + material->GetHDirty(dirty::dirtyAll);
    inner->SetParameter(colorShaderParam::color, Vector(1));
    EXPECT_NE(Counts(material).since(before).find('D'), std::string::npos);
    // The change lies two levels down, yet the sum of the material's counts must grow by at least
    // 3.
    EXPECT_GT(material->GetDirty(dirty::dirtyAll) + material->GetHDirty(dirty::dirtyAll), sum + 2);
}

TEST_F(HostChanges, NewNodesAreNotTakenForOldOnes) {
    BaseObject* first = add(objectType::cube, "first");
    // Kept as a number because the node is freed before the comparison.
    const Int32 old = first->GetDirty(dirty::dirtyAll) + first->GetHDirty(dirty::dirtyAll);
    AutoFree<BaseList2D> copy(first->GetClone());
    EXPECT_NE(copy->GetDirty(dirty::dirtyAll), first->GetDirty(dirty::dirtyAll));
    BaseObject::Free(first);
    BaseObject* second = add(objectType::cube, "first");
    // The new node has the same type and name and may even get the freed one's address. Its counts
    // must still differ, or someone who remembers address and counts would take it for the old
    // node.
    EXPECT_NE(second->GetDirty(dirty::dirtyAll) + second->GetHDirty(dirty::dirtyAll), old);
}

// ---- Selection

TEST_F(HostTree, AStoredObjectAnswersAsATestWants) {
    BaseObject* vendor = add(objectType::type1041085, "vendor");
    DataRequest request{7};
    EXPECT_FALSE(vendor->Message(nodeMessage::dataRequest, &request));
    // The function's result becomes the result of Message(). With no function set, before this
    // line or after passing null, the request is answered with false.
    answerDataRequests(vendor, [](DataRequest& asked) { return asked.key == 7; });
    EXPECT_TRUE(vendor->Message(nodeMessage::dataRequest, &request));
    answerDataRequests(vendor, nullptr);
    EXPECT_FALSE(vendor->Message(nodeMessage::dataRequest, &request));
}

TEST_F(HostTree, SelectionsAreIndependentAndKeepTheirOrder) {
    BaseObject* a = add(objectType::null, "a");
    BaseObject* b = add(objectType::null, "b");
    BaseTag* tag = a->MakeTag(tagType::phong);
    document->SetActiveObject(b);
    document->SetActiveTag(tag);
    // Adds to the selection instead of replacing it, so b, selected first, stays at index 0. The
    // tag chosen in between is kept apart from the objects.
    document->SetActiveObject(a, BaseDocument::selectionAdd);
    AtomArray selection;
    document->GetActiveObjects(selection);
    ASSERT_EQ(selection.GetCount(), 2);
    EXPECT_EQ(selection.GetIndex(0), b);
    EXPECT_EQ(document->GetActiveTag(), tag);
    b->Remove();
    // The array is filled anew, not added to: it held 2 entries and now has 1, because removing b
    // from the document also took it out of the selection.
    document->GetActiveObjects(selection);
    EXPECT_EQ(selection.GetCount(), 1);
    document->SetActiveObject(nullptr);
    EXPECT_EQ(document->GetActiveObject(), nullptr);
    EXPECT_EQ(document->GetActiveTag(), tag);
}

TEST_F(HostTree, ClosedDocumentsLeaveTheListAtOnce) {
    BaseDocument* first = BaseDocument::Alloc();
    BaseDocument* second = BaseDocument::Alloc();
    InsertDocument(first);
    // A document not yet in the list is put there by being made active, behind the first one.
    SetActiveDocument(second);
    EXPECT_EQ(GetFirstDocument(), first);
    EXPECT_EQ(first->GetNext(), second);
    CloseDocument(second);
    EXPECT_EQ(first->GetNext(), nullptr);
    EXPECT_EQ(GetActiveDocument(), first);
    BaseDocument::Free(first);
    // Freeing a listed document also takes it out of the list and leaves no active one.
    EXPECT_EQ(GetActiveDocument(), nullptr);
    EXPECT_EQ(GetFirstDocument(), nullptr);
}

using HostReadingThreads = SceneTest;

TEST_F(HostReadingThreads, SeeTheSameAllAtOnce) {
    BaseObject* target = add(objectType::cube, "target");
    std::vector<BaseObject*> objects;
    for (Int32 i = 0; i < 200; ++i) {
        objects.push_back(add(objectType::instance, "instance"));
        objects.back()->SetParameter(instanceParam::reference, BaseLink(target));
    }
    std::atomic<Int32> found = 0;
    // Both bounds are included, which makes 2000 rounds over 200 objects: each is read 10 times,
    // index 1234 for example reading object 34. The scene is complete before this starts, and the
    // rounds only read it.
    ParallelFor(0, 1999, [&](Int32 i) {
        BaseObject* object = objects[i % 200];
        GeData value;
        // The whole condition counts as 0 or 1, so found reaches 2000 only if every round saw the
        // right link, matrix and name. The sum is atomic because the rounds add to it side by
        // side.
        found += object->GetParameter(instanceParam::reference, value) &&
                 value.GetLink(object->GetDocument()) == target && object->GetMg() == Matrix() &&
                 object->GetName() == "instance";
    });
    EXPECT_EQ(found, 2000);
}

} // namespace
