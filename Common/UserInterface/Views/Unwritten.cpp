// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Common/UserInterface/Views/SXEditorView.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

void SXZoroView::initObject() {}
void SXZoroView::releaseObjects() {}
void SXZoroView::handleNotification(ZKNotification*) {}
SXArrangement* SXZoroView::getArrangement() { return {}; }
void SXZoroView::setArrangement(SXArrangement*) {}
SXMelodyViewHost* SXZoroView::getWindowController() { return {}; }
SXMelody* SXZoroView::getCurrentMelody() const { return {}; }
bool SXZoroView::setCurrentRepresentation(ZTDisplayRep*) { return {}; }
void SXZoroView::activate() {}
void SXZoroView::deactivate() {}
ZTToneScale* SXZoroView::getToneScale() { return {}; }
void SXZoroView::toneScaleDidChange() {}
void SXZoroView::resnapNotesIfNeeded(ZTToneScale*) {}
void SXZoroView::applyToneScaleToMelodies(ZTToneScale*) {}
void SXZoroView::zoomBy(float, float, int32_t) {}
void SXZoroView::zoomWithWheel(ZKPoint, int32_t) {}
void SXZoroView::zoomToMarker(SXTimeMarker*) {}
void SXZoroView::zoomInVertically() {}
void SXZoroView::zoomOutVertically() {}
void SXZoroView::zoomInHorizontally() {}
void SXZoroView::zoomOutHorizontally() {}
void SXZoroView::scrollToTime(int32_t, double) {}
void SXZoroView::scrollToShowTime(double) {}
void SXZoroView::scrollToMarker(SXTimeMarker*) {}
void SXZoroView::revealPlayPosition() {}
void SXZoroView::centerOnNote(SXMelodyNote*) {}
void SXZoroView::saveVisibleRect() {}
void SXZoroView::restoreSavedVisibleBottom() {}
float SXZoroView::getLeadInWidth() { return {}; }
void SXZoroView::setTimeDisplayMode(int32_t) {}
bool SXZoroView::isClockTimeBackground() const { return {}; }
int32_t SXZoroView::getQuantizeQuanta() { return {}; }
void SXZoroView::setQuantizeQuanta(int32_t) {}
int32_t SXZoroView::getEffectiveQuantizeQuanta() { return {}; }
int32_t SXZoroView::getMouseSnapQuanta(int32_t) { return {}; }
void SXZoroView::updateTimeGridDisplay() {}
bool SXZoroView::isNoteAdaptionToTempoActive() { return {}; }
bool SXZoroView::isBeatSnapActive() { return {}; }
void SXZoroView::setBeatSnapActive(bool) {}
bool SXZoroView::isBeatSnapActiveForModifiers(int32_t) { return {}; }
bool SXZoroView::shouldAdaptPastedNotesToScale() { return {}; }
void SXZoroView::setTool(SXNoteTool, ZKString*) {}
void SXZoroView::refreshToolState() {}
ZKToolBox* SXZoroView::getToolBox() { return {}; }
void SXZoroView::setShowsInspector(bool) {}
void SXZoroView::handleEvent(ZKEvent*) {}
bool SXZoroView::isCommandKeyDown(int32_t) { return {}; }
bool SXZoroView::isAltKeyDown(int32_t) { return {}; }
void SXZoroView::updateCursorAtPoint(ZKPoint, int32_t) {}
SXNoteTool SXZoroView::getContextTool(SXNoteTool, ZTDisplayRep*, ZKPoint, int32_t) { return {}; }
ZKCursor* SXZoroView::getCursorForTool(SXNoteTool) { return {}; }
ZKList* SXZoroView::getSelectedNotes() { return {}; }
bool SXZoroView::areNotesConsecutive(ZKList*) { return {}; }
void SXZoroView::selectNote(SXMelodyNote*) {}
double SXZoroView::selectAdjacentNote(bool, bool, bool) { return {}; }
void SXZoroView::selectionDidChange(bool) {}
bool SXZoroView::shouldSelectNoteGroups() { return {}; }
bool SXZoroView::wantsNoteGroupSelection() { return {}; }
bool SXZoroView::toolShowsNoteGroups(SXNoteTool) { return {}; }
void SXZoroView::setWantsNoteGroupSelection(bool) {}
void SXZoroView::updateSelectionRect(bool) {}
void SXZoroView::setSelectionFrame(ZKRect) {}
double SXZoroView::getCurrentPosition() { return {}; }
void SXZoroView::setCurrentPosition(double) {}
void SXZoroView::setLocatorsToEncloseSelection(bool) {}
void SXZoroView::playSelection() {}
void SXZoroView::playOriginal() {}
void SXZoroView::playDetectedPitch() {}
void SXZoroView::startPlayPositionTimer() {}
bool SXZoroView::stopPlayPositionTimer() { return {}; }
double SXZoroView::getPlayPositionMinimumInterval() { return {}; }
float SXZoroView::getPlayPositionX() { return {}; }
void SXZoroView::updatePlayPosition() {}
void SXZoroView::redrawRect(ZKRect) {}
void SXZoroView::drawPlayPosition(float) {}
void SXZoroView::setShowsPlayPosition(bool) {}
void SXZoroView::refreshPlayPosition() {}
void SXZoroView::movePlayPosition(float, float) {}
void SXZoroView::setFollowsPlayPosition(bool, int32_t) {}
bool SXZoroView::followsPlayPosition() { return {}; }
void SXZoroView::setUndoActionName(ZKString*, bool) {}
void SXZoroView::closeUndoStep() {}
void SXZoroView::pasteNotePitches() {}
void SXZoroView::quantizeCurrentMelody(ZKList*, float, int32_t) {}
void SXZoroView::timeTrackDidChange() {}
bool SXZoroView::editTimeTrack(float, float, int32_t) { return {}; }
bool SXZoroView::addChangedBarPositions(double) { return {}; }
bool SXZoroView::applyChangedBarPositions() { return {}; }
void SXZoroView::performAction(ZKAction*) {}
bool SXZoroView::validateAction(ZKString*) { return {}; }
ZKList* SXZoroView::getIgnoredActionNames() { return {}; }
void SXZoroView::drawRect(ZKRect) {}
void SXZoroView::drawBackground(ZKRect) {}
void SXZoroView::willDrawRect(ZKRect) {}
void SXZoroView::didDrawRect(ZKRect) {}
void SXZoroView::restoreBackgroundInRect(ZKRect) {}
void SXZoroView::editorHookTwo(ZKScroller*) {}
void SXZoroView::setGridColor(ZKGraphicsContext*, float) {}
void SXZoroView::invalidateFrameRect(ZKRect) {}
void SXZoroView::drawFrameRect(ZKRect) {}
void SXZoroView::updateNoteGroupDisplay() {}
bool SXZoroView::isMusicalTime() const { return {}; }
void SXZoroView::redrawHorizontalRuler() {}
void SXZoroView::redrawVerticalRuler() {}
void SXZoroView::forgetPlayPosition() {}
void SXZoroView::trackMouse(ZKEvent*) {}
void SXZoroView::drawSubdivisions(ZKGraphicsContext*, ZKRect, const SXTimeTrackClient&) {}
ZKRect SXZoroView::getPlayPositionRect(float) { return {}; }
void SXZoroView::saveBackgroundUnderPlayPosition(float) {}
void SXZoroView::restoreBackgroundUnderPlayPosition() {}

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

ZK_DESCRIBE(SXZoroView);
ZK_DESCRIBE(SXEditorView);
