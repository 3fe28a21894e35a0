// Whatever is done on the canvas, in whatever order: document, canvas and render agree, and each edit can be undone.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/menus/insertNode.h"
#include "nodeEditor/nodeEditorDialog.h"

#include "gui/nodeChoice.h"
#include "tests/live/liveScene.h"
#include "tests/nodeEditor/translated.h"
#include "tests/support/module.h"

#include <random>

namespace {

// Drives the node editor through long random sequences of edits on a live scene and compares text
// descriptions of the canvas, the stored layout and the engine's material after them. SetUp builds
// three materials, one mixing the other two, and opens the editor. The test then loops:
// editAtRandom runs one action inside one undo step, the editor settles, and the expect methods
// rebuild the canvas, undo, redo and switch materials or documents, expecting the same text again.
// Choices come from one seeded generator, so adding or removing a call of pick changes the rest of
// a sequence.
class RandomEdits : public LiveScene, public testing::WithParamInterface<Int32> {
protected:
    // The scene is complete and a material is active before the window opens, so the editor has
    // something to show. The canvas pointer comes last because it exists only with the dialog, and
    // the helpers below rely on it.
    void SetUp() override {
        LiveScene::SetUp();
        startLive();
        pluginPrefs->nodePreviews = false;
        BaseMaterial* other = addMaterial("green", {0, 1, 0});
        BaseMaterial* mix = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMixMaterial));
        mix->SetName("mix");
        mix->SetParameter(1271, GeData(BaseLink(material)));
        mix->SetParameter(1272, GeData(BaseLink(other)));
        document->InsertMaterial(mix);
        BaseObject* ball = BaseObject::Alloc(objectType::sphere);
        static_cast<TextureTag*>(ball->MakeTag(tagType::texture))->SetMaterial(mix);
        document->InsertObject(ball);
        materials = {material, other, mix};
        document->SetActiveMaterial(material);
        openWindow(nodeEditorWindow);
        bench::resizeWindow(*g_nodeEditorDialog, 1400, 900);
        bench::settle();
        canvas = g_nodeEditorDialog->canvas.get();
    }

    // Gives 0 to count - 1, so count must not be 0: the remainder would divide by zero. A plain
    // remainder is used because std::uniform_int_distribution may give other numbers with another
    // standard library.
    std::size_t pick(std::size_t count) { return random() % count; }
    GuiBox& pickBox() { return *canvas->boxes[pick(canvas->boxes.size())]; }
    // Takes about one box in three and may return none. Hidden boxes and those that own shaders
    // are skipped before pick runs, so they use up no random number.
    std::vector<GuiBox*> pickBoxes() {
        std::vector<GuiBox*> list;
        for (const auto& box : canvas->boxes)
            if (box->visible && !box->ownsShaders && pick(3) == 0) list.push_back(box.get());
        return list;
    }
    void select(const std::vector<GuiBox*>& list) const {
        canvas->selectAllBoxes(false);
        for (GuiBox* box : list) box->selected = true;
    }

    // ---- What a person does; the canvas opens the undo step of a gesture, a menu or a key

    void add() {
        // Checked before the insertion, so that random adding doesn't let the canvas grow without
        // end over a long run.
        constexpr std::size_t kMost = 25;
        constexpr Int32 kTypes[] = {pluginId::MixTexture,    pluginId::MarbleTexture,    pluginId::FloatTexture,
                                    pluginId::InvertTexture, pluginId::CompositeTexture, pluginId::Transform};
        if (canvas->boxes.size() >= kMost) return;
        const Int32 type = kTypes[pick(std::size(kTypes))];
        const auto& catalog = *nodeCatalog;
        // The result of the search is used without a check for the end, so a type added to kTypes
        // must also be in the catalogue.
        insertNode(*canvas, *std::ranges::find(catalog, type, &NodeCatalogEntry::pluginId),
                   {Float(pick(900)), Float(pick(600))});
    }
    void connect() {
        GuiBox& target = pickBox();
        // A box without rows is left alone, as pick can't choose from nothing. The source is drawn
        // without regard to the target: it may be the same box or one further down the chain, so
        // connectPinTo also gets requests that would close a loop.
        if (!target.rows.empty()) canvas->connectPinTo(target, Int32(pick(target.rows.size())), pickBox().boxId, 0);
    }
    void disconnect() {
        if (canvas->lines.empty()) return;
        // A copy rather than a reference, so that it stays valid while disconnecting changes the
        // list of wires.
        const BoxConnection wire = canvas->lines[pick(canvas->lines.size())];
        canvas->disconnectBoxes(wire.toBoxId, wire.toPin);
    }
    void remove() { canvas->deleteBoxes(pickBoxes()); }
    void move() {
        GuiBox& box = pickBox();
        box.setPosition(Float(pick(900)), Float(pick(600)));
        canvas->writeBoxValuesToC4D();
    }
    void group() {
        if (const std::vector<GuiBox*> list = pickBoxes(); !list.empty()) groupBoxes(*canvas, list);
    }
    void ungroup() { canvas->UnGroupSelBoxes(pickBoxes()); }
    void copyAndPaste() {
        // Lower than the limit in add, since one paste can bring in several boxes. The count can
        // still pass it: with 19 boxes and 6 selected, the paste may lead to 25.
        constexpr std::size_t kMost = 20;
        if (canvas->boxes.size() >= kMost) return;
        select(pickBoxes());
        canvas->copySelBoxes();
        canvas->pasteTempBoxes();
    }
    void editNode() { // in the attribute view
        constexpr Int32 kAmount = 1133;
        BaseList2D* node = pickBox().getObject();
        // Must come before the change, as undo needs the old state. The message at the end comes
        // after it, so that listeners read the new values.
        recordChange(node);
        // The amount runs from 0.00 to 0.99. It doesn't appear in describeCanvas, while a changed
        // name does, through addressOf.
        if (node->GetType() == pluginId::MixTexture)
            node->SetParameter(kAmount, Float(pick(100)) / 100);
        else
            node->SetName(node->GetName() + "'");
        node->Message(nodeMessage::changed);
    }
    void changeKind() { // other rows, and other inputs of the engine's node
        constexpr Int32 kKind = 2509, kLayers = 1900;
        for (const auto& box : canvas->boxes) {
            BaseList2D* node = box->getObject();
            const Bool isMaterial = node->GetType() == pluginId::LumoraMaterial;
            if (!isMaterial && node->GetType() != pluginId::CompositeTexture) continue;
            recordChange(node);
            // Materials get a kind from 2510 to 2516, composites a layer value from 0 to 3. The
            // loop has no break, so one edit can change several nodes, and a single undo has to
            // bring them all back.
            node->SetParameter(isMaterial ? kKind : kLayers, Int32(isMaterial ? 2510 + pick(7) : pick(4)));
            node->Message(nodeMessage::changed);
        }
    }
    void arrange() { canvas->autoArrange(canvas->findBox(canvas->getShownNode())); }
    void align() {
        select(pickBoxes());
        canvas->alignSelBoxes(pick(2) != 0);
        bench::runFor(300); // until the boxes are there
    }
    void insertComposite() {
        constexpr std::size_t kMost = 25;
        if (canvas->boxes.size() >= kMost) return;
        select(pickBoxes());
        insertCompositeTexture(*canvas);
    }
    void convert() { // into a layer of a composite material
        constexpr std::size_t kMost = 20;
        GuiBox& box = pickBox();
        // For other kinds of box, or on a full canvas, this edit does nothing; the test then sees
        // the same description and skips its undo check.
        if (canvas->boxes.size() < kMost && box.hostPluginId == pluginId::LumoraMaterial)
            convertToSubMaterial(*canvas, box);
    }
    void addWired() {
        constexpr std::size_t kMost = 25;
        if (canvas->boxes.size() >= kMost) return;
        select(pickBoxes());
        insertWiredNode(*canvas, pluginId::Transform);
    }
    void enterGroup() {
        const GuiBox& box = pickBox();
        canvas->enterGroup(box.isGroup() ? box.boxId : 0);
    }

    bench::Point pickPlace() { // a pin of a box, or a corner
        const GuiBox& box = pickBox();
        // With 3 rows this gives 0 to 4: 4 means the corner, 0 to 2 are rows, and 3 is the
        // position one past the last row, which pinPosition must accept as well.
        const Int32 row = Int32(pick(box.rows.size() + 2));
        const BLPoint place = row > Int32(box.rows.size()) ? BLPoint(box.x + box.w - 3, box.y + box.h - 3)
                                                           : box.pinPosition(row, pick(3) == 0);
        // Boxes lie in canvas coordinates, but the simulated mouse needs those of the window,
        // which depend on the current view.
        const BLPoint at = canvas->view.toScreen(place);
        return {Int32(at.x), Int32(at.y)};
    }
    void drag() {
        // The zero stands here twice, so half of the drags are made without a key.
        constexpr Int32 kKeys[] = {0, 0, qualifier::qualifierShift, qualifier::qualifierAlt};
        canvas->snapToNodesOn = pick(2) != 0;
        // Both places are fixed before the mouse moves, so the end point doesn't follow a box that
        // the drag itself shifts.
        const bench::Point from = pickPlace(), to = pickPlace();
        bench::drag(*canvas, {from, to}, {.qualifier = kKeys[pick(std::size(kKeys))]});
        bench::runFor(300);
        // A drag can leave the search window open; it is closed so that it doesn't stay around for
        // the next edit.
        if (GeDialog* search = bench::findWindow(nodeSearchWindow)) bench::pressKey(*search, key::keyEscape);
    }

    const char* editAtRandom() {
        struct Edit {
            const char* name;
            void (RandomEdits::*run)();
        };
        // Repeated entries are weights: of 23 entries, connect has 4 and drag 3, so a connection
        // is made by this route in about 4 of 23 edits.
        constexpr Edit kEdits[] = {
            {"add", &RandomEdits::add},
            {"add", &RandomEdits::add},
            {"connect", &RandomEdits::connect},
            {"connect", &RandomEdits::connect},
            {"connect", &RandomEdits::connect},
            {"connect", &RandomEdits::connect},
            {"disconnect", &RandomEdits::disconnect},
            {"remove", &RandomEdits::remove},
            {"move", &RandomEdits::move},
            {"group", &RandomEdits::group},
            {"ungroup", &RandomEdits::ungroup},
            {"copy and paste", &RandomEdits::copyAndPaste},
            {"edit a node", &RandomEdits::editNode},
            {"enter a group", &RandomEdits::enterGroup},
            {"change kinds", &RandomEdits::changeKind},
            {"arrange", &RandomEdits::arrange},
            {"align", &RandomEdits::align},
            {"insert a composite", &RandomEdits::insertComposite},
            {"convert", &RandomEdits::convert},
            {"add wired", &RandomEdits::addWired},
            {"drag", &RandomEdits::drag},
            {"drag", &RandomEdits::drag},
            {"drag", &RandomEdits::drag},
        };
        const Edit& edit = kEdits[pick(std::size(kEdits))];
        // Lives until the function returns, so the edit and the final write of the box values
        // belong to the same step, and the test's single DoUndo has to take back both.
        const UndoStep step(document);
        (this->*edit.run)();
        canvas->writeBoxValuesToC4D(); // as at the end of a gesture
        return edit.name;
    }

    // ---- What holds after each edit

    static std::string addressOf(const BaseList2D* node) {
        // Names can repeat, so the address tells nodes apart. It also makes the comparisons
        // strict: after undo and redo the same objects must be back, not equal copies.
        return node->GetName().ToUtf8() + "@" + String::PointerToString(node).ToUtf8();
    }

    // Boxes with their places and rows, and the wires; sorted.
    std::string describeCanvas() const {
        std::vector<std::string> lines;
        for (const auto& box : canvas->boxes) {
            // Null for a box outside any group; the text then has nothing after "in".
            const GuiBox* group = canvas->findBoxById(box->groupId);
            // Places and sizes are cut to whole numbers, so 120.2 and 120.9 count as the same
            // place.
            lines.push_back(addressOf(box->getObject()) + " " + std::to_string(Int32(box->x)) + "," +
                            std::to_string(Int32(box->y)) + " " + std::to_string(Int32(box->w)) + "x" +
                            std::to_string(Int32(box->h)) + " in " + (group ? addressOf(group->getObject()) : "") +
                            " outputs " + std::to_string(box->outputs.size()));
        }
        // Both ends are used without a check: a wire must always have a box at each end.
        for (const BoxConnection& wire : canvas->lines)
            lines.push_back(addressOf(canvas->findBoxById(wire.fromBoxId)->getObject()) + " > " +
                            addressOf(canvas->findBoxById(wire.toBoxId)->getObject()) + "." +
                            std::to_string(wire.toPin));
        // The order of boxes and wires may differ after a rebuild without meaning anything, so it
        // is taken out of the comparison.
        std::ranges::sort(lines);
        std::string text;
        for (const std::string& line : lines) text += line + "\n";
        return text;
    }

    // Where the nodes of all materials lie, and in which groups; whatever the canvas shows.
    std::string describeStored() const {
        std::string text;
        for (BaseMaterial* owner : materials) {
            std::vector<BaseList2D*> nodes{owner};
            collectShaderTree(nodes, owner, true);
            for (const BaseList2D* node : nodes) {
                // Read from the node's own data, not from a box, so it also covers materials that
                // the canvas isn't showing. A node with no stored place reads as 0,0.
                const BaseContainer layout = node->GetDataInstance()->GetContainer(99000);
                const Vector place = layout.GetVector(700);
                text += addressOf(node) + " " + std::to_string(place.x) + "," + std::to_string(place.y);
                if (const BaseList2D* group = layout.GetLink(715, document)) text += " in " + addressOf(group);
                text += "\n";
            }
        }
        return text;
    }

    void lookAt(BaseMaterial* owner) const {
        // The editor follows the active material only once events are handled, hence the event and
        // the wait before the check.
        document->SetActiveMaterial(owner);
        EventAdd();
        bench::settle();
        EXPECT_EQ(canvas->getShownNode(), owner);
    }

    // A look at another material moves nothing, and undo of what was done on its canvas reaches the right nodes.
    void expectSameAfterOtherMaterials() {
        BaseMaterial* before = document->GetActiveMaterial();
        for (BaseMaterial* each : materials) lookAt(each); // new nodes get their places
        // Taken after the first round, since that round may still store places for new nodes. The
        // second round has nothing left to place and must leave the text unchanged.
        const std::string stored = describeStored();
        for (BaseMaterial* each : materials) lookAt(each);
        EXPECT_EQ(describeStored(), stored);

        // Goes back 0 to 3 steps. Only undos that succeeded are counted, because the history can
        // be shorter, and exactly as many are redone below.
        const std::size_t steps = pick(4);
        std::size_t undone = 0;
        while (undone < steps && document->DoUndo()) ++undone;
        SCOPED_TRACE(std::to_string(undone) + " steps back");
        EventAdd();
        bench::settle();
        expectNoLostShader();
        expectSameWhenOpenedAnew();
        // Nothing between the undos and the redos may record a step of its own: a new step would
        // discard those waiting to be redone. Looking at a material and reopening the canvas must
        // therefore leave the history alone.
        lookAt(materials[pick(materials.size())]);
        expectSameWhenOpenedAnew();
        for (; undone > 0; --undone) document->DoRedo();
        EventAdd();
        bench::settle();
        EXPECT_EQ(describeStored(), stored) << "after redo";
        if (canvas->getShownNode() != before) lookAt(before);
    }

    // Every input leads to a node that is still there.
    void expectNoLostShader() const {
        for (const auto& box : canvas->boxes)
            for (const BoxPin& row : box->rows) {
                const BaseList2D* node = box->getObject();
                const BaseLink* link = node->GetDataInstance()->GetData(row.linkParamId).GetBaseLink();
                // The link is followed without naming a document, so a node taken out of the scene
                // can still turn up here and is then noticed by its document. An empty input
                // passes.
                const BaseList2D* target = link ? link->ForceGetLink() : nullptr;
                EXPECT_TRUE(!target || target->GetDocument() == document)
                    << addressOf(node) << " has lost " << addressOf(target);
            }
    }

    void expectSameWhenOpenedAnew() const {
        const std::string before = describeCanvas();
        // Kept as a node, since the box has to be looked up again once the canvas is reopened. The
        // description lists the boxes of all groups, so it can be compared before the group is
        // entered again.
        const BaseList2D* open = getOpenGroup();
        canvas->returnToDocument(*document);
        EXPECT_EQ(describeCanvas(), before);
        if (const GuiBox* group = canvas->findBox(open)) canvas->enterGroup(group->boxId);
    }
    const BaseList2D* getOpenGroup() const {
        const GuiBox* group = canvas->findBoxById(canvas->currentGroup);
        return group ? group->getObject() : nullptr;
    }

    void expectSameAfterOtherDocument() const {
        const std::string before = describeCanvas();
        const BaseList2D* open = getOpenGroup();
        BaseDocument* other = BaseDocument::Alloc();
        // From here the application's document list holds the new document, and CloseDocument
        // below frees it. By then the test's own document is active again.
        InsertDocument(other);
        for (BaseDocument* next : {other, document}) {
            SetActiveDocument(next);
            EventAdd();
            bench::settle();
        }
        CloseDocument(other);
        EXPECT_EQ(describeCanvas(), before);
        if (const GuiBox* group = canvas->findBox(open)) canvas->enterGroup(group->boxId);
    }

    // Boxes keep pictures of themselves; these are of today.
    void expectSameWhenDrawnAnew() const {
        const auto draw = [&] {
            const std::string path = home.path + "/canvas.png";
            canvas->Redraw();
            EXPECT_TRUE(bench::savePicture(*canvas, path));
            return readFile(path);
        };
        const std::string before = draw();
        // Without this the second drawing could reuse the kept pictures, and an outdated one would
        // go unnoticed.
        for (const auto& box : canvas->boxes) box->forgetPicture();
        // Compares the bytes of the two files. EXPECT_EQ would print the binary content on
        // failure.
        EXPECT_TRUE(draw() == before);
    }

    // In the scene each part of a mix has a graph of its own, with one output.
    static std::string withoutGraphs(std::string text) {
        const std::string graph = "30007[ 0.000000,";
        for (std::size_t start = text.find(graph); start != std::string::npos; start = text.find(graph)) {
            std::size_t end = start + graph.size();
            // Looks for the bracket that closes the graph, counting nested ones: "30007[
            // 0.000000,7[1]]" becomes "7[1]". If none closes it, end reaches the length of the
            // text, where erase removes nothing.
            for (Int32 depth = 1; end < text.size(); ++end)
                if ((depth += text[end] == '[' ? 1 : text[end] == ']' ? -1 : 0) == 0) break;
            // The later place is erased first, so start remains valid. The content stays, and the
            // next search finds graphs nested in it.
            text.erase(end, 1).erase(start, graph.size());
        }
        return text;
    }

    void expectSameInEngine() const {
        for (BaseMaterial* each : materials) {
            const std::string expected = describeTranslated(each);
            const auto sent = [&] { return withoutGraphs(describe(matMngr->getApiMat(each))); };
            // The engine receives changes with a delay, so its description is read again until it
            // matches or the wait runs out; the expected text is computed once from the scene.
            EXPECT_TRUE(bench::waitUntil([&] { return sent() == expected; })) << sent() << "\n" << expected;
        }
    }

    // Seeded by the test parameter, so a failing sequence can be run again by its number.
    std::mt19937 random{UInt32(GetParam())};
    std::vector<BaseMaterial*> materials; // the last one mixes the others
    // Owned by the dialog, not by the test.
    NodeGraphArea* canvas = nullptr;
};

TEST_P(RandomEdits, LeaveDocumentCanvasAndRenderAgreeing) {
    constexpr Int32 kSteps = 60, kBetweenRenders = 15, kBetweenLooks = 5;
    std::string done;
    // Stops at the first failing step, so the last name in the trace is the edit after which
    // something broke.
    for (Int32 i = 0; i < kSteps && !HasFailure(); ++i) {
        const std::string before = describeCanvas();
        done += std::string(done.empty() ? "" : ", ") + editAtRandom();
        SCOPED_TRACE(done);
        EventAdd();
        bench::settle();
        const std::string after = describeCanvas();
        expectNoLostShader();
        expectSameWhenOpenedAnew();
        // An edit may have done nothing, and undoing then would take back an earlier one.
        if (after != before) {
            document->DoUndo();
            EventAdd();
            bench::settle();
            EXPECT_EQ(describeCanvas(), before) << "after undo";
            document->DoRedo();
            EventAdd();
            bench::settle();
            EXPECT_EQ(describeCanvas(), after) << "after redo";
        }
        if (i % kBetweenLooks == 0) expectSameAfterOtherMaterials();
        // At steps 1, 6, 11 and so on the canvas moves to a random material, so the following
        // edits and their undo steps spread over several materials.
        if (i % kBetweenLooks == 1) lookAt(materials[pick(materials.size())]);
        // The slower checks run at steps 0, 15, 30 and 45 only.
        if (i % kBetweenRenders != 0) continue;
        expectSameInEngine();
        expectSameWhenDrawnAnew();
        expectSameAfterOtherDocument();
    }
}

INSTANTIATE_TEST_SUITE_P(Sequences, RandomEdits, testing::Values(2, 7, 34));

} // namespace
