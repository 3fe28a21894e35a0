// The node editor's window: the canvas, and beside it the parameters of the selected node.
#pragma once

#include "c4d.h"
#include "core/kept.h"
#include "core/nodes/linkTo.h"

#include <memory>
#include <vector>

class GuiBox;
class NodeGraphArea;
class NodeSearchDialog;

class NodeEditorDialog : public GeDialog {
public:
    NodeEditorDialog();
    ~NodeEditorDialog() override;

    // ---- Called by the live render and the scene hook
    // A material, tag, object or shader; `reset` builds its graph anew, `arrange` also places its boxes.
    void showObjectGraph(BaseList2D* node, Bool reset, Bool arrange = false);
    void updateControls();   // shows the parameters of the selected boxes' nodes
    void checkConnections(); // after edits in the document
    void applySettings();    // after a change of the application options
    void disableSolo();
    void suspend(); // until `resume` it answers nothing and draws no previews
    void resume();

    const std::unique_ptr<NodeGraphArea> canvas; // nodeEditor/canvas/nodeGraphArea.h

    Bool CreateLayout() override;
    Bool Command(Int32 id, const BaseContainer& message) override; // menus/commands.cpp
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;
    Bool AskClose() override;
    void Timer(const BaseContainer& message) override;
    void DestroyWindow() override;

private:
    // menus/commands.cpp
    void buildMenus();
    void buildControlsPanel();
    void updateMenuChecks(); // and the tool buttons

    Int32 receiveDrag(const BaseContainer& message, BaseContainer& result);
    void showContextMenu(GuiBox* box); // none: of the empty canvas. menus/contextMenu.cpp
    std::vector<LinkTo<BaseList2D>> findEditedNodes() const;
    Bool followActiveDocument();
    void followActiveMaterial();
    void openNodeSearch();
    void closeNodeSearch();

    std::unique_ptr<NodeSearchDialog> nodeSearch; // keeps its text; none: it was never used
    DescriptionGui* attributePanel = nullptr;     // the host's
    std::vector<LinkTo<BaseList2D>> editedNodes;  // that it shows
    Bool suspended = false;
    Float previewZoom = 1; // for which the previews are sharp
};

inline Kept<LinkTo<BaseMaterial>> pendingMaterial; // dragged out of the editor: the viewer takes it
