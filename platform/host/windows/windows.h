// The open windows, for the turns of the GUI thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "c4d/container.h"

class BaseList2D;
class GeDialog;
struct Window;

std::vector<std::shared_ptr<Window>> openWindows();    // in the order of opening
std::vector<std::shared_ptr<Window>> stackedWindows(); // the front one is the last
void sendToWindows(Int32 id, const BaseContainer& message);
Bool tickWindows();
Float64 nextWindowTick(); // on the host's clock

void bringToFront(GeDialog& dialog); // the window that was there loses the focus
void loseFocus(GeDialog& dialog);
Bool closeByUser(GeDialog& dialog); // asks first; false: it stays open
void askWindowsToClose();
void closeWindows(); // without asking

// Pixels of the screen for one point, in each direction: 2 on a fine screen. Sizes and places count in points.
Float screenRatio();
void setScreenRatio(Float ratio);

// What the user does in the next modal window. Without anything prepared the window is closed at once.
void prepareModal(std::function<void(GeDialog&)> actions);
void answerModal(std::function<void(GeDialog&)> actions); // in every modal window for which nothing is prepared

BaseList2D* shownInAttributeManager(); // by ShowInAttributeManager
