// The buttons of the viewer's toolbar, for the toolbar itself, the manual, and the build, which draws the icons named
// here: "send1" from res/icons/viewer-send.svg.
#pragma once

#include "viewer/viewerCommand.h"

struct ToolButtonDef {
    Int32 command;
    Int32 maskBit;        // of the preference that shows it
    const char* menuText; // of the entry that shows or hides it; none: one entry is for several
    const char *label, *toolTip;
    const char *offIcon, *onIcon; // one: it does not stay pressed
    const char* help;             // what the manual says
};

inline constexpr Int32 kDisplayBit = 11, kKernelBit = 12, kBufferBit = 13, kCheckBit = 14; // 15 is free, the last

// clang-format off
inline constexpr ToolButtonDef kMainButtons[] = {
    {viewerCommand::sendScene, 0, "Send", "Send Scene", "Send your scene and\nRestart new render", "send1", "send2",
     "Sends the whole scene to the engine and renders it. From then on the picture follows your edits."},
    {viewerCommand::restart, 1, "Restart", "Restart", "Restart new render", "restart1", nullptr,
     "Begins the picture anew, with the scene that was sent."},
    {viewerCommand::pause, 2, "Pause", "Pause render", "Pause your render", "pause1", "pause2",
     "Lets the engine rest and keeps the picture. Pressed again, it goes on."},
    {viewerCommand::stopReset, 3, "Reset", "Stop reset", "Stop and reset render data", "reset1", nullptr,
     "Ends the render and frees the memory that the scene takes in the engine."},
    {viewerCommand::openSettings, 4, "Settings", "Open Settings", "Settings", "set1", "set1",
     "Opens the settings window: kernel, camera imager, post-processing and options."},
    {viewerCommand::lockResolution, 5, "Lock resolution", "Lock resolution", "Lock resolution", "lock1", "lock2",
     "Renders in the size of the final frames, or a part of it, whatever the size of the window is."},
    {viewerCommand::clayModes, 6, "Clay modes", "Clay modes", "Clay modes", "clay1", "clay2",
     "Shows all objects as of clay: first grey, then with the colours of their materials, then as they are."},
    {viewerCommand::renderRegion, 7, "Render region", "Render region", "Render region", "reg1", "reg2",
     "Renders only a part of the picture, which you draw with the mouse. The rest stays as it was."},
    {viewerCommand::filmRegion, 8, "Film region", "Film region", "Film region", "freg1", "freg2",
     "Like the render region, but the engine knows nothing of the rest: less memory for large pictures."},
    {viewerCommand::pickFocus, 9, "Pick focus", "Pick focus", "Pick focus", "pickFcs1", "pickFcs2",
     "A click on the picture makes that place sharp."},
    {viewerCommand::pickMaterial, 10, "Pick material", "Pick material", "Pick material", "pickMat1", "pickMat2",
     "A click on the picture selects the material there, and shows it in the node editor when that is open."},
};
inline constexpr ToolButtonDef kCheckButtons[] = {
    {viewerCommand::checkGeometry, kCheckBit, nullptr, "Check geometry updates", "Check geometry updates", "chkG0",
     "chkG1", "The picture follows edits of objects. Off, they wait until it is on again."},
    {viewerCommand::checkLights, kCheckBit, nullptr, "Check light updates", "Check light updates", "chkL0", "chkL1",
     "The same for lamps and skies."},
    {viewerCommand::checkCamera, kCheckBit, nullptr, "Check camera updates", "Check camera updates", "chkC0", "chkC1",
     "The same for the camera: off, you can look around in the host while the picture stays."},
    {viewerCommand::checkMaterials, kCheckBit, nullptr, "Check material updates", "Check material updates", "chkM0",
     "chkM1", "The same for materials."},
};
// What the menu shows or hides beside the buttons.
inline constexpr struct {
    Int32 maskBit;
    const char* menuText;
} kToolbarLists[] = {
    {kDisplayBit, "Tonemap type"}, {kKernelBit, "Display channel"}, {kBufferBit, "States"},
    {kCheckBit, "Check updates"},
};
// clang-format on
