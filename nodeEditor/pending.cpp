// Services that are declared but not built yet: each answers so that its callers go on.
#include "nodeEditor/host/iconPreviewThread.h"
#include "nodeEditor/nodeEditorDialog.h"

// clang-format off

// ---- canvas/selection.cpp
GuiBox* NodeGraphArea::firstSelectedBox() const { return nullptr; }
std::vector<GuiBox*> NodeGraphArea::collectSelectedBoxes() const { return {}; }
std::vector<BaseList2D*> NodeGraphArea::getSelectedObjects() const { return {}; }
GuiBox* NodeGraphArea::boxAtPoint(Float, Float, Float) const { return nullptr; }
void NodeGraphArea::selectBox(GuiBox*) {}
void NodeGraphArea::selectOnly(GuiBox*) {}
void NodeGraphArea::selectAllBoxes(Bool) {}
void NodeGraphArea::selectHierarchy(GuiBox*) {}
void NodeGraphArea::renameSelectedBoxes() {}
void NodeGraphArea::deleteBoxes(const std::vector<GuiBox*>&) {}
void NodeGraphArea::enableSolo() {}
void NodeGraphArea::disableSolo() {}

// ---- canvas/clipboard.cpp
void NodeGraphArea::copySelBoxes() {}
void NodeGraphArea::pasteTempBoxes() {}

// ---- canvas/arrange.cpp
void NodeGraphArea::alignSelBoxes() {}
void NodeGraphArea::autoArrange(GuiBox*) {}
void NodeGraphArea::setPreviewOfBoxes(Bool, Bool) {}
void NodeGraphArea::snapBox(GuiBox&) {}
void NodeGraphArea::snapAndMoveSelection(GuiBox&) {}

// ---- canvas/groups.cpp
void NodeGraphArea::makeGroupFromSelBoxes(GuiBox&, const std::vector<GuiBox*>&) {}
void NodeGraphArea::UnGroupSelBoxes(const std::vector<GuiBox*>&) {}
void NodeGraphArea::enterGroup(Int32) {}
void NodeGraphArea::updateGroupVisibility() {}
Bool NodeGraphArea::groupPortMouse(const MouseState&) { return false; }
void NodeGraphArea::drawGroupPorts(blHelper&, Float, Float) {}

// ---- canvas/input.cpp, canvas/gestures.cpp, canvas/wireGestures.cpp
Bool NodeGraphArea::InputEvent(const BaseContainer&) { return false; }
Bool NodeGraphArea::mouseStep(MouseState&, const BaseContainer&) { return false; }
Bool NodeGraphArea::connectPinTo(GuiBox&, Int32, Int32, Int32) { return false; }
Bool NodeGraphArea::dropBoxOnTarget(GuiBox&, Float, Float, Float) { return false; }
Int32 NodeGraphArea::Message(const BaseContainer& message, BaseContainer& result) { return GeUserArea::Message(message, result); }

// ---- canvas/toolStrip.cpp
void NodeGraphArea::buildToolStrip() {}
void NodeGraphArea::layoutToolStrip(Bool) {}
void NodeGraphArea::scrollToolStrip(Float) {}

// ---- host/iconPreviewThread.cpp
void IconPreviewThread::addToPQ(const GuiBox&) {}
Int32 IconPreviewThread::queueCount() const { return 0; }
void IconPreviewThread::clearQueue() {}
void IconPreviewThread::wait() {}
void IconPreviewThread::stop() {}
void GuiBox::setObject(BaseList2D*) {}
BaseMaterial* GuiBox::getMaterial() const { return nullptr; }
GuiWidget* GuiBox::widgetAt(Float, Float, const CanvasView&) { return nullptr; }
BoxPin* GuiBox::rowOfWidget(const GuiWidget*) { return nullptr; }
GuiWidget* GuiBox::nextWidget(const GuiWidget*, Bool) { return nullptr; }
void GuiBox::setActiveWidget(const GuiWidget*) {}
void GuiBox::createRowWidgets() {}
void GuiBox::readRowValues() {}
Bool GuiBox::writeRowValue(BoxPin&) { return false; }
void GuiBox::readShaderMode() {}
void GuiBox::readCommentData() {}
Bool GuiBox::mouseInput(const MouseState&, const CanvasView&, Bool, Bool, Int32) { return false; }
Bool GuiBox::keyInput(GuiWidget*, Int32) { return false; }
void GuiBox::writeLayout(const CanvasView&) {}
Bool GuiBox::readLayout() { return false; }
Bool GuiBox::readView(CanvasView&) const { return false; }
void GuiBox::drawBL(blHelper&, const CanvasView&, Bool) {}
WireCurve::WireCurve(const BLPoint&, const BLPoint&) {}
BLPoint WireCurve::at(Float) const { return {}; }
Float WireCurve::distance(const BLPoint&, Float) const { return -1; }

NodeGraphArea::NodeGraphArea() {}
NodeGraphArea::~NodeGraphArea() {}
Bool NodeGraphArea::connectBoxes(Int32, Int32, Int32, Int32, Bool) { return false; }
void NodeGraphArea::disconnectBoxes(Int32, Int32) {}
void NodeGraphArea::checkConnections() {}
void NodeGraphArea::showGraph(BaseList2D*, Bool) {}
Bool NodeGraphArea::syncBoxesWithHost() { return false; }
void NodeGraphArea::bindBoxesToMaterials() {}
void NodeGraphArea::writeBoxValuesToC4D() {}
std::vector<BaseList2D*> NodeGraphArea::getMaterials() const { return {}; }
void NodeGraphArea::previewAllBoxes() {}
void NodeGraphArea::assignToPreview(GuiBox*) {}
GuiBox* NodeGraphArea::createGuiBox(BaseList2D*, Int32, const BLPoint&) { return nullptr; }
void NodeGraphArea::updateRows(GuiBox&) {}
BaseMaterial* NodeGraphArea::getTempMaterial() { return nullptr; }
void NodeGraphArea::removeTempMaterial() {}
void NodeGraphArea::purgeTempMaterials(BaseDocument*) {}
Bool NodeGraphArea::applyPrefs() { return true; }
Bool NodeGraphArea::Init() { return true; }
Bool NodeGraphArea::GetMinSize(Int32& width, Int32& height) { return width = height = 200, true; }
void NodeGraphArea::DrawMsg(Int32, Int32, Int32, Int32, const BaseContainer&) {}
void NodeGraphArea::closeInsertPopup() {}
NodeEditorDialog::NodeEditorDialog() : canvas(std::make_unique<NodeGraphArea>()) {}
NodeEditorDialog::~NodeEditorDialog() = default;
void NodeEditorDialog::setDocument(BaseDocument*) {}
void NodeEditorDialog::showObjectGraph(BaseList2D*, Bool, Bool) {}
void NodeEditorDialog::updateControls() {}
void NodeEditorDialog::checkConnections() {}
void NodeEditorDialog::writeBoxValues() {}
void NodeEditorDialog::applySettings() {}
void NodeEditorDialog::disableSolo() {}
void NodeEditorDialog::suspend() {}
void NodeEditorDialog::resume() {}
void NodeEditorDialog::stopPreviews() {}
Bool NodeEditorDialog::CreateLayout() { return true; }
Bool NodeEditorDialog::CoreMessage(Int32, const BaseContainer&) { return false; }
void NodeEditorDialog::Timer(const BaseContainer&) {}
void NodeEditorDialog::DestroyWindow() {}
