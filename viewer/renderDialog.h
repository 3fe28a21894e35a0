// The two windows of the live render: the viewer, and the toolbar alone. Both have the same toolbar, menus and
// commands.
#pragma once

#include "gui/dropDownArea.h"
#include "viewer/renderView.h"
#include "viewer/saveImageDialog.h"

// Fields of the toolbar that come and go.
struct ToolbarFields {
    Bool resolution = false, zoom = false, images = false;
    bool operator==(const ToolbarFields&) const = default;
};

// What stands before a gadget of the toolbar: true, it begins a further line; else a separator.
using ToolbarBreaks = std::map<Int32, Bool>;

class ViewerWindow : public GeDialog {
public:
    DropDownArea displayArea, kernelArea, bufferArea; // of the toolbar
    Int32 toolbarRoom = 0;                            // points; 0: one line, whatever its length
    ToolbarBreaks toolbarBreaks;
    ToolbarFields toolbarFields; // that are shown
    SaveImageDialog saveDialog;

    Bool Command(Int32 id, const BaseContainer& message) override;
    // Every command of the toolbar and the menus. False: refused, or nothing to act on.
    Bool commandDispatch(Int32 id, const BaseContainer& message);
};

class RenderDialog : public ViewerWindow {
public:
    enum Gadget : Int32 { stateText = 10609 };

    RenderView view;
    Bool redrawPending = false;   // a new image is to be shown at the next turn of the timer
    Float64 lastAutosaveTime = 0; // host clock
    Bool menuLineStatus = true;   // has menus with the state beside them, and a toolbar

    RenderDialog();
    void showStateName(const String& name); // beside the menus
    void setStatusText(const String& text); // the line above the image
    void setExportProgress(const String& text, Bool busy);
    void setResolution(Int32 width, Int32 height);
    void redrawView(Bool threaded = false);

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;
    void Timer(const BaseContainer& message) override;
    Bool AskClose() override;

private:
    void showProgress();
    Bool followSend();
    void autosaveCheck();
    Int32 receiveDrag(const BaseContainer& message, BaseContainer& result);
    void assignMaterial(BaseMaterial* material, Int32 x, Int32 y);

    Int32 resolutionWidth = 0, resolutionHeight = 0;
    Float64 lastProgressTime = 0;
    Bool autosaveArmed = false;
};

class ToolbarDialog : public ViewerWindow {
public:
    ToolbarDialog();
    void setExportingState(Bool on);

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;
    Bool AskClose() override;

private:
    // Below the toolbar, and as wide as the window.
    class Edge : public GeUserArea {
    public:
        explicit Edge(ToolbarDialog& window) : window(window) {}
        Bool GetMinSize(Int32& width, Int32& height) override;
        void Sized(Int32 width, Int32 height) override;

    private:
        ToolbarDialog& window;
    };
    Edge edge{*this};
};

// ---- The toolbar; without a window nothing happens

void buildViewerToolbar(ViewerWindow& window);
void setToolbarRoom(ViewerWindow& window, Int32 width); // points; a toolbar that is too long gets more lines soon
void breakToolbar(ViewerWindow& window);                // makes it anew if need be: not while a gadget of it acts
void updateViewerToolbar(ViewerWindow* window);
void setKernelButtonState(ViewerWindow* window, Int32 kernelType, Int32 infoChannel);
void applyToolbarVisibility(ViewerWindow& window);
void reloadToolbarIcons(ViewerWindow& window);
void loadClayButtonIcons(ViewerWindow& window);
void setViewerTimers(Int32 milliseconds);

// ---- The menus

void buildViewerMenus(ViewerWindow& window); // all of them, or what switches them on again
void updateMenuStates(ViewerWindow* window);
