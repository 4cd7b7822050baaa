// Edits of the tempo map, which the notes follow when the user lets go.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

void SXZoroView::timeTrackDidChange() {
    if (SXMelodyViewHost* host = getWindowController())
        host->timeScaleDidChange();
}

void SXZoroView::collectChangedBarPositions(ZKList* barPositions) {
    for (SXBarTimeDefinition* barPosition : ZKEach<SXBarTimeDefinition>(barPositions))
        if (!_changedBarPositions.contains(barPosition))
            _changedBarPositions.add(barPosition);
}

// Where notes follow the map, a bar line takes their number of bars along.
bool SXZoroView::editTimeTrack(float startSeconds, float endSeconds, int32_t mode) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return false;
    SXMelodyViewHost* host = getWindowController();
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    const bool shiftsFollowing = mode != 0;
    ZKList* changed = host && host->isNoteAdaptionToTempoActive()
                          ? timeTrack->dragBeatKeepingBarCounts(shiftsFollowing, startSeconds, endSeconds)
                          : timeTrack->dragBeat(shiftsFollowing, startSeconds, endSeconds);
    if (!changed || changed->getCount() == 0)
        return false;
    collectChangedBarPositions(changed);
    if (host)
        host->selectionDidChange(true);
    timeScaleDidChange(false);
    return true;
}

bool SXZoroView::addChangedBarPositions(int32_t quanta) {
    if (SXArrangement* arrangement = getArrangement())
        collectChangedBarPositions(arrangement->getTimeTrack()->nudgeBarPositions(quanta));
    updateFrameToContent();
    return true;
}

bool SXZoroView::applyChangedBarPositions() {
    if (_changedBarPositions.isEmpty())
        return true;
    const ZKRef<ZKList> barPositions = ZKList::createWithList(_changedBarPositions);
    _changedBarPositions.removeAll();
    const ZKRef<SXArrangement> arrangement = getArrangement();
    if (!arrangement)
        return false;
    const bool notesFollow = adaptsNotesToTempo() || _activeTool == SXEditScoreTimeTool;
    const SXLocatorHold hold(arrangement, !notesFollow, isMusicalTime());
    timeTrackDidChange();
    if (notesFollow)
        return applyTimeChangesToNotes(barPositions);
    retimeNotesForTimeChanges(barPositions);
    return true;
}

bool SXZoroView::applyTimeChangesToNotes(ZKList* changedBarPositions) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement || SXTransportServices::get()->awaitsTake())
        return false;
    bool canFollow = true;
    for (SXMelody* melody : ZKEach<SXMelody>(arrangement->getMelodiesWithNotes()))
        canFollow = melody->updateNoteTimesFromTimeTrack(changedBarPositions) && canFollow;
    return canFollow;
}

void SXZoroView::retimeNotesForTimeChanges(ZKList* changedBarPositions) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    const int32_t gridQuanta = SXMelody::limitScoreGrid(getEffectiveQuantizeQuanta());
    for (SXMelody* melody : ZKEach<SXMelody>(arrangement->getMelodiesWithNotes())) {
        ZKList* notes = melody->getNotesAffectedByBarDefinitions(changedBarPositions);
        if (!notes || notes->getCount() == 0)
            continue;
        if (_isDefinitionView)
            melody->reassignScorePositions(notes, gridQuanta);
        else
            melody->findScorePositions(notes, gridQuanta);
    }
    if (_currentRepresentation)
        _currentRepresentation->invalidateRepresentationsOfType(ZTDisplayRep::Everything, SXEditorNoteQuantRepType);
}
