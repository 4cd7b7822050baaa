// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Common/UserInterface/Views/SXEditorView.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

void SXZoroView::setArrangement(SXArrangement*) {}
void SXZoroView::scrollToShowTime(double) {}
void SXZoroView::centerOnNote(SXMelodyNote*) {}
void SXZoroView::saveVisibleRect() {}
void SXZoroView::restoreSavedVisibleBottom() {}
bool SXZoroView::isNoteAdaptionToTempoActive() { return {}; }
bool SXZoroView::isBeatSnapActive() { return {}; }
void SXZoroView::setBeatSnapActive(bool) {}
bool SXZoroView::isBeatSnapActiveForModifiers(int32_t) { return {}; }
bool SXZoroView::shouldAdaptPastedNotesToScale() { return {}; }
ZKToolBox* SXZoroView::getToolBox() { return {}; }
void SXZoroView::setShowsInspector(bool) {}
bool SXZoroView::shouldSelectNoteGroups() { return {}; }
bool SXZoroView::wantsNoteGroupSelection() { return {}; }
bool SXZoroView::toolShowsNoteGroups(SXNoteTool) { return {}; }
void SXZoroView::setWantsNoteGroupSelection(bool) {}
void SXZoroView::setSelectionFrame(ZKRect) {}
void SXZoroView::setUndoActionName(ZKString*, bool) {}
void SXZoroView::closeUndoStep() {}
void SXZoroView::pasteNotePitches() {}
void SXZoroView::quantizeCurrentMelody(ZKList*, float, int32_t) {}
void SXZoroView::performAction(ZKAction*) {}
bool SXZoroView::validateAction(ZKString*) { return {}; }
void SXZoroView::drawRect(ZKRect) {}
void SXZoroView::drawBackground(ZKRect) {}
void SXZoroView::setGridColor(ZKGraphicsContext*, float) {}
void SXZoroView::invalidateFrameRect(ZKRect) {}
void SXZoroView::drawFrameRect(ZKRect) {}
void SXZoroView::updateNoteGroupDisplay() {}
void SXZoroView::drawSubdivisions(ZKGraphicsContext*, ZKRect, const SXTimeTrackClient&) {}

void SXEditorView::initObject() {}
void SXEditorView::releaseObjects() {}
void SXEditorView::handleNotification(ZKNotification*) {}
void SXEditorView::setArrangement(SXArrangement*) {}
void SXEditorView::createRepresentationsForMelodies(ZKList*) {}
void SXEditorView::addRepresentationForMelody(SXMelody*) {}
void SXEditorView::removeRepresentationsOfMelodies(ZKList*) {}
void SXEditorView::removeAllRepresentations() {}
ZKList* SXEditorView::getShownMelodies() const { return {}; }
void SXEditorView::showMelodyOfTrack(int32_t) {}
bool SXEditorView::isShowingMelody(SXMelody*) { return {}; }
void SXEditorView::selectNextTrack() {}
void SXEditorView::selectPreviousTrack() {}
void SXEditorView::updateAudibleTracks() {}
bool SXEditorView::setCurrentRepresentation(ZTDisplayRep*) { return {}; }
float SXEditorView::getCentsAtY(float) const { return {}; }
void SXEditorView::alignPitchScale() {}
void SXEditorView::updateAmplitudeScale() {}
void SXEditorView::zoomBy(float, float, int32_t) {}
void SXEditorView::zoomToRect(ZKRect, bool) {}
void SXEditorView::restoreFittedZoom() {}
void SXEditorView::updateFrameToContent() {}
bool SXEditorView::updateFrameForContent(ZKRect) { return {}; }
void SXEditorView::growFrameToFitRepresentations() {}
void SXEditorView::redrawSecondaryView() {}
ZTToneScale* SXEditorView::getToneScale() { return {}; }
void SXEditorView::toneScaleDidChange() {}
void SXEditorView::toneScaleTuningDidChange() {}
void SXEditorView::toneScaleKeyStepsDidChange() {}
void SXEditorView::timeScaleDidChange(bool) {}
void SXEditorView::takeKeyFromRuler(int32_t, bool) {}
void SXEditorView::setPitchSnapMode(int32_t) {}
bool SXEditorView::isBlackKeyLane(int32_t) { return {}; }
bool SXEditorView::showsPitchCurves() { return {}; }
bool SXEditorView::showsPitchCenters() { return {}; }
void SXEditorView::performAction(ZKAction*) {}
bool SXEditorView::validateAction(ZKString*) { return {}; }
void SXEditorView::selectSameNotes() {}
void SXEditorView::selectEqualNotes() {}
void SXEditorView::selectAllNotes() {}
void SXEditorView::changeSelectedNotesPitch(bool) {}
void SXEditorView::stepSelectedNotesPitch(int32_t) {}
void SXEditorView::assignSelectedNotesToScale(int32_t) {}
void SXEditorView::separateOrCombineNotes(bool) {}
ZKList* SXEditorView::copySelectionToParallelTrack(bool, int32_t, bool, bool) { return {}; }
void SXEditorView::deleteSelectedNotes() {}
void SXEditorView::cutSelectedNotes() {}
void SXEditorView::copySelectedNotes() {}
void SXEditorView::pasteNotes() {}
void SXEditorView::prepareForDrawing() {}
void SXEditorView::drawBackground(ZKRect) {}
void SXEditorView::fitPitchRangeToView() {}
void SXEditorView::resnapNotesToToneScale(ZTToneScale*) {}

ZK_DESCRIBE(SXEditorView);
