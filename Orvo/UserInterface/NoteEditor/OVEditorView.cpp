#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"

#include "Orvo/Engine/OVKeyMapping.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKUserInterface/Controls/ZKControl.h"

void OVEditorView::initObject() { Inherited::initObject(); }
void OVEditorView::releaseObjects() { Inherited::releaseObjects(); }
void OVEditorView::breakResponderChain() { Inherited::breakResponderChain(); }
void OVEditorView::handleNotification(ZKNotification*) {}
void OVEditorView::setKeyMapping(OVKeyMapping*) {}
SXArrangement* OVEditorView::getArrangement() { return {}; }
void OVEditorView::setArrangement(SXArrangement*) {}
SXMelody* OVEditorView::getFirstShownMelody() const { return {}; }
ZKList* OVEditorView::getSelectedNotes() { return {}; }
bool OVEditorView::shouldSelectNoteGroups() { return {}; }
void OVEditorView::updateToneScaleControls() {}
void OVEditorView::updateUndoButton() {}
void OVEditorView::takeCycleMode(bool) {}
void OVEditorView::takeKey() {}
void OVEditorView::takeScale() {}
void OVEditorView::takeGrid() {}
void OVEditorView::takeQuant() {}
void OVEditorView::play() {}
void OVEditorView::stop() {}
void OVEditorView::showPlayPosition() {}
float OVEditorView::getPlayPositionX() { return {}; }
void OVEditorView::performAction(ZKAction*) {}
void OVEditorView::handleEvent(ZKEvent*) {}
void OVEditorView::mouseDown(ZKPoint, int32_t, int32_t) {}
void OVEditorView::mouseDragged(ZKPoint, ZKPoint, int32_t) {}
void OVEditorView::mouseUp(ZKPoint, int32_t) {}
void OVEditorView::updateFrameToContent() {}
float OVEditorView::getLeadInWidth() { return {}; }
void OVEditorView::zoomBy(float, float, int32_t) {}
void OVEditorView::updateAmplitudeScale() {}
int32_t OVEditorView::getNumberOfDrawingPasses() { return 1; }
void OVEditorView::drawRect(ZKRect) {}
void OVEditorView::invalidateFrameRect(ZKRect) {}
void OVEditorView::drawFrameRect(ZKRect) {}
void OVEditorView::drawPlayPosition(float) {}
void OVEditorView::redrawRect(ZKRect) {}
void OVEditorView::updateRepresentationTypes() {}
void OVEditorView::performPlay(ZKAction*) {}
void OVEditorView::performStop(ZKAction*) {}
void OVEditorView::performTakeCycleMode(ZKAction*) {}
void OVEditorView::performTakeKey(ZKAction*) {}
void OVEditorView::performTakeScale(ZKAction*) {}
void OVEditorView::performTakeGrid(ZKAction*) {}
void OVEditorView::performTakeQuant(ZKAction*) {}
void OVEditorView::performTakeSnapMode(ZKAction*) {}

ZK_DESCRIBE(OVEditorView);
