// The canvas of the node editor: boxes for a material, tag or object and for the shaders below it, joined by wires. The
// document is the model: an edit changes its nodes, and the canvas follows them, also after undo.
//
// Each edit is one undo step: whoever starts one holds an `UndoStep` (core/nodes/undo.h) for its length, and what it
// calls joins in. Everything here runs on the GUI thread.
#pragma once

#include "core/files/carriedFiles.h"
#include "nodeEditor/canvas/boxGraph.h"
#include "nodeEditor/canvas/toolStrip.h"
#include "nodeEditor/drawing/canvasPainter.h"

class GuiComboBox;
class IconPreviewThread;

struct SnapGuide { // a line that flashes up where boxes snap; canvas units
    Float x = 0, y = 0, angle = 0, length = 0;
    Float intensity = 0; // 0: not drawn
    Vector color{1, 0.4, 0.5};
};

// Holds the place of a node that is being searched for, with the wire that it will join.
struct InsertPopup {
    Bool shown = false;
    BLRect rect{0, 0, 1, 48};
    Int32 fromBoxId = -1, fromPin = -1, toBoxId = -1, toPin = -1;
};

struct WireDrag {
    Int32 fromBoxId = -1, fromPin = -1; // -1: it began at an input
    Int32 toBoxId = -1, toPin = -1;
    BLPoint start{}, end{}; // pixels
    Vector color{1, 1, 1};
};

struct ClipboardBox {
    BLRect rect{};       // relative to the place by which all are held
    Bool isShown = true; // else within a closed group
    Int32 hostPluginId = 0, oldBoxId = -1, oldGroupId = 0;
    String title;
    BaseContainer data;         // of the node, with the layout and without links to what can have a box
    Animation animation;        // of the node
    std::vector<Int32> outputs; // of a group: the members that they stand for
};

class NodeGraphArea : public GeUserArea, public BoxGraph {
public:
    enum Gesture : Int32 {
        noGesture = 0,
        rubberBand = 1,
        newWire = 6,
        moveWire,
        pan = 9,
        zoomDrag,
        dragCopy = 12,
        materialToViewer,
        clickWire,
        beginCopy, // Ctrl is down, but the pointer is still near
    };

    NodeGraphArea();
    ~NodeGraphArea() override;

    // ---- What is shown
    CanvasView view;

    // canvas/canvasArea.cpp
    void removeBox(GuiBox* box);        // with its wires; the node stays
    void resetNodes();                  // removes all
    void frameBoxes(Bool onlySelected); // moves the view
    void setZoom(Float zoom);

    // ---- Wires between nodes of the document: host/wires.cpp
    // Refused: into itself, from or to what does not exist. What fed the row before goes. `applyToHost` false: the
    // nodes are linked already.
    Bool connectBoxes(Int32 fromBoxId, Int32 fromPin, Int32 toBoxId, Int32 toPin, Bool applyToHost = true);
    void disconnectBoxes(Int32 toBoxId, Int32 toPin); // takes the wire away too
    void checkConnections();                          // wires follow the links of the nodes

    // ---- The document and its nodes: host/hostBinding.cpp
    BaseDocument* getOpenDocument() const { return document; } // none: it was closed
    // Each material keeps its layout for itself; beside others, the whole of it is moved.
    struct Part {
        LinkTo<BaseList2D> owner;
        BLPoint origin{}; // of its layout
    };
    struct LeftGraph { // of an open document that is not the active one
        LinkTo<BaseDocument> document;
        LinkTo<BaseList2D> shownNode;
        std::vector<LinkTo<BaseList2D>> otherMaterials;
        std::vector<Part> parts;
        LinkTo<BaseMaterial> tempMaterial;
        CanvasView view;
    };
    // A material, tag, object, video post or shader with all that feeds it, and other materials beside it.
    void showGraph(BaseList2D* node, Bool reset, const LeftGraph* known = nullptr);
    Bool returnToDocument(BaseDocument& left);                 // as it was seen last; false: nothing of that is there
    void addGraph(BaseList2D* material, const BLPoint& place); // beside what is shown
    BaseList2D* getShownNode() const { return shownNode; }
    Bool syncBoxesWithHost();    // after edits elsewhere and undo; true: something has changed
    void bindBoxesToMaterials(); // after materials were translated
    void writeBoxValuesToC4D();  // the layouts
    void storeLayout(GuiBox& box);
    std::vector<BaseList2D*> getMaterials() const; // nodes that own shaders, in the order of the boxes
    void updateC4Dmaterial(); // takes over what was edited in the engine's own editor; host/materialTranslation.cpp
    void previewAllBoxes();
    void assignToPreview(GuiBox* box);

    // ---- New boxes: host/createBox.cpp
    // Without a node it makes one, in the undo step that is open. The category and rows come from the node's table.
    GuiBox* createGuiBox(BaseList2D* node, Int32 hostPluginId, const BLPoint& position);
    const BLFontFace& getFontFace() const { return painter.context.face; }
    void widenForNames(GuiBox& box); // as far as there is room beside it
    void updateRows(GuiBox& box);    // after a change of the node's kind or its count of inputs

    // Holds the shaders of boxes that feed nothing yet: host/tempMaterial.cpp
    BaseMaterial* getTempMaterial(); // makes it when there is none
    void removeTempMaterial();       // with the boxes' shaders
    static void purgeTempMaterials(BaseDocument* document);

    // ---- Selection and deletion: canvas/selection.cpp
    void showSelected(); // their parameters, in the attribute view
    void selectOnly(GuiBox* box);
    void selectAllBoxes(Bool select);
    void selectHierarchy(GuiBox* box); // and all that feeds it
    void renameSelectedBoxes();
    void deleteBoxes(const std::vector<GuiBox*>& list); // with their nodes

    // ---- One shader alone in the live render: canvas/solo.cpp
    void enableSolo(); // of the selected box, or the one under the pointer; not for materials
    void disableSolo();

    // ---- Copy and paste: canvas/clipboard.cpp
    std::vector<ClipboardBox> clipboardBoxes;
    std::vector<BoxConnection> clipboardLines; // among them
    CarriedFiles clipboardFiles;
    void copySelBoxes(); // held where the pointer is, or by the nearest place of them
    void copySelBoxes(const BLPoint& grip);
    void pasteTempBoxes(); // as new nodes, at the pointer and within the view
    void pasteBoxesAt(const BLPoint& grip);
    void clearClipboard() { clipboardBoxes.clear(), clipboardLines.clear(), clipboardFiles.clear(); }

    // ---- Arrangement: canvas/selection.cpp
    Bool childSelectionOn = false, snapToGridOn = false, snapToNodesOn = false;
    SnapGuide snapGuideX, snapGuideY;
    void alignSelBoxes(Bool inRow); // side by side, or one below the other and equally wide
    void setPreviewOfBoxes(Bool onlySelected, Bool on);
    void slideBox(GuiBox& box, const BLPoint& place, Float width);

    // ---- Groups: canvas/groups.cpp
    void makeGroupFromSelBoxes(GuiBox& group, const std::vector<GuiBox*>& list);
    void UnGroupSelBoxes(const std::vector<GuiBox*>& list);
    void enterGroup(Int32 groupId); // 0: the top level
    void addGroupOutput(GuiBox& member);
    void removeGroupOutput(GuiBox& member); // with its wires

    // Inside a group, its outputs stand at the right edge; a wire dropped there leads to all that the output feeds.
    BLPoint getPortPlace(Int32 port) const;        // pixels
    Int32 portAtPoint(const BLPoint& pixel) const; // -1: none
    Bool setPortSource(Int32 port, GuiBox& source);

    // ---- Mouse and keys: canvas/input.cpp, canvas/wireGestures.cpp
    MouseState mouse;
    BLPoint pointerPos{}, pressPos{}; // pixels
    Gesture gestureMode = noGesture;
    WireDrag wireDrag;
    std::vector<BoxConnection> previewLines; // of a gesture, over the boxes
    GuiBox* menuBox = nullptr;               // under the pointer at the last right click
    GuiWidget* activeWidget = nullptr;       // that takes the keys
    InsertPopup insertPopup;
    Bool connectPinTo(GuiBox& target, Int32 row, Int32 fromBoxId, Int32 fromPin); // when the row takes it
    // Into the row or wire there: canvas/splicing.cpp. False: nothing takes it.
    Bool dropBoxOnTarget(GuiBox& box, Float px, Float py, Float tolerance = reach::kWire);
    void openInsertPopup(const WireDrag& wire = {}); // at the pointer, and the search with it
    void closeInsertPopup();
    GuiComboBox* findOpenList(GuiBox*& owner) const; // of choices; it lies over all else

    ToolStrip toolStrip{*this}; // at the left edge
    Bool applyPrefs();          // after a change of the application options

    // ---- Called by the host
    Bool Init() override;
    Bool GetMinSize(Int32& width, Int32& height) override;
    void Sized(Int32, Int32) override { toolStrip.fit(); }
    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) override;
    Bool InputEvent(const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override; // pointer and bubble help
    void Timer(const BaseContainer& message) override;

    std::unique_ptr<IconPreviewThread> iconThread;

private:
    Bool previewsOn = true; // as the options said last

    // canvas/pointerHelp.cpp
    Bool markHovered(); // what lies below the pointer; true: another thing than before
    Bool isNearMiddle(const BoxConnection& wire) const;
    void helpForBox(GuiBox& box, BaseContainer& result);
    void helpForWire(const BoxConnection& wire, BaseContainer& result) const;

    // canvas/groups.cpp
    BaseContainer packWires(const GuiBox& group) const;
    void storeGroup(const GuiBox& group);
    void followMembers(const GuiBox& group);

    // canvas/input.cpp
    Bool keyEvent(Int32 code, Int32 qualifiers);
    void readPointer(const BaseContainer& message);
    void releaseButtons();
    Bool updatePreviewsInDrag();
    void zoomAround(const BLPoint& pixel, Float zoom);
    void moveView();
    void beginGesture();
    void pressEmptyCanvas();
    void continueGesture();
    void dragInToolStrip();
    void endGesture();
    void moveBoxes();
    void selectInBand();
    Bool giveToOpenList();
    CanvasView viewAtPress;
    Int32 pressedBoxId = -1;
    Float64 wireClickEnd = 0;        // until then a second click may follow; 0: there was none
    std::vector<Int32> carriedBoxes; // that move with the pressed one
    Bool deselectsOnRelease = false; // a click with Shift, unless it becomes a drag
    void carryBoxes(GuiBox& pressed);
    void beginDragCopy();
    void dragMaterial(const GuiBox& box);
    void activateWidget(GuiWidget* widget); // what was typed into the last one holds

    // canvas/solo.cpp
    Int32 kernelBeforeSolo = 0, channelBeforeSolo = 0;

    // canvas/splicing.cpp
    enum class Splice { none, putIn, pullOut } splice = Splice::none; // what a release would do
    void previewSplice(const GuiBox& box);
    void forgetSplice();
    void finishSplice();

    // canvas/snapping.cpp
    void snapBox(GuiBox& box, Bool resizing); // to the wires and boxes beside it
    Bool snapToPin(GuiBox& box);
    void fadeGuide(SnapGuide& guide, Float intensity, Float seconds);

    // canvas/wireGestures.cpp
    BoxConnection* wireAtPoint(const BLPoint& pixel, Float limit = reach::kWire); // the nearest
    Bool canConnect(GuiBox& target, Int32 row, const GuiBox& source) const;
    void beginWire(GuiBox& box, BoxPin& pin);
    void dragWire();
    void dropWire();
    void expandBelowWire(GuiBox* box);
    Int32 expandedBoxId = -1;

    // canvas/canvasArea.cpp
    Bool fitView(Bool onlySelected, CanvasView& fitting) const;
    void showNewGraph(); // as soon as the canvas has its size
    void uncoverBoxes();
    Bool isNewGraph = false;

    // host/hostBinding.cpp
    void leaveDocument(); // remembers what is shown
    void buildGraph();    // keeps the boxes that are there
    void readNode(GuiBox& box);
    using BoxesOfNodes = std::unordered_map<const BaseList2D*, GuiBox*>;
    void addTree(BaseList2D* node, BoxesOfNodes& known, std::vector<GuiBox*>& added, Int32 depth = 0);
    Bool isGuest(BaseList2D* node) const; // used here, and owned by a material that has no box

    // host/placing.cpp
    std::vector<Part> parts;                    // all owners of boxes, but the node whose graph is shown
    BLPoint findOrigin(BaseList2D* node) const; // of the layout that it belongs to
    void noteParts();                           // of the boxes that are there
    void readParts();
    void storeParts();
    void moveTogether(const std::vector<GuiBox*>& list, const BLPoint& way); // all boxes of their owners
    void placeNewBoxes(const std::vector<GuiBox*>& added);
    void placePart(GuiBox& first, const std::vector<GuiBox*>& added);

    LinkTo<BaseDocument> document;
    LinkTo<BaseList2D> shownNode;
    std::vector<LinkTo<BaseList2D>> otherMaterials; // that got a box too; undo may take them away and bring them back
    void noteOtherMaterials();
    std::vector<BaseList2D*> getRoots() const; // those that are in the document
    LinkTo<BaseMaterial> tempMaterial;
    std::vector<LeftGraph> leftGraphs;
    Int32 lastBoxId = 99;  // that was given
    Int64 passCounter = 0; // walks over the graph
    CanvasPainter painter{*this};
};
