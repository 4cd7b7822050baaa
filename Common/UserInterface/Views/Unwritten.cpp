// Bodies that are still to be written. Each leaves this file when it gets its own.
#include "Common/UserInterface/Views/SXEditorView.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

void SXZoroView::setArrangement(SXArrangement*) {}
void SXZoroView::scrollToShowTime(double) {}
void SXZoroView::centerOnNote(SXMelodyNote*) {}
void SXZoroView::saveVisibleRect() {}
void SXZoroView::restoreSavedVisibleBottom() {}
// Empty braces stand for the zero value of the return type: false here and in the other questions,
// a null pointer in getToolBox. Callers of getToolBox must allow for null.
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
// changeTempo and finishSignatureChange both call this after their change is made, so a body here
// can count on the new tempo or signature being in place.
void SXZoroView::setUndoActionName(ZKString*, bool) {}
void SXZoroView::closeUndoStep() {}
void SXZoroView::pasteNotePitches() {}
void SXZoroView::quantizeCurrentMelody(ZKList*, float, int32_t) {}
// An action arrives as an object, while validateAction gets only a string.
void SXZoroView::performAction(ZKAction*) {}
bool SXZoroView::validateAction(ZKString*) { return {}; }
