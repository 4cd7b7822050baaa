/*
 * Carries out a double click in one go, as the tool and the thing under the pointer decide. Empty
 * space leads to the key or the tempo, a note to its values or to splitting and combining. Edits
 * that can fail name their undo step only after success. Failures are just noted in two flags
 * while the melody or the time track is being changed, and tellFailure() turns them into messages
 * afterwards.
 */
#include "Common/UserInterface/Views/Gestures/SXDoubleClick.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Gestures/SXTempoGesture.h"
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

namespace {

// Rates are floats and may miss 0 or 1 by a rounding error, so they are not compared exactly.
bool isNear(float value, float other) {
    constexpr float tolerance = 0.001F;
    return std::abs(value - other) <= tolerance;
}

} // namespace

// Needs the representation under the pointer to be set already, since that chooses between empty
// space and a note. A representation without a note, or a view without a melody, leaves everything
// as it is.
void SXDoubleClick::perform(ZKPoint point, int32_t keyFlags) {
    const double time = _view->getTimeAtX(point.x);
    if (!getGrabbedRep()) {
        // The vertical axis points down, so a point above the origin gives positive cents.
        if (_tool == SXEditPitchAssignmentTool)
            makeKeyOfPitch((_view->getOriginY() - point.y) / _view->getPixelsPerCent());
        else if (SXNoteTools::has(_tool, SXNoteTools::ChangesTempo))
            toggleTempoChange(time, !_view->isAltKeyDown(keyFlags));
    } else if (getMelody() && getGrabbedNote()) {
        if (SXNoteTools::has(_tool, SXNoteTools::SeparatesNotes))
            separate(time);
        else
            changeNotes(getGrabbedNote());
    }
}

// -- Values. The note that was hit tells which way they go.

void SXDoubleClick::changeNotes(SXMelodyNote* note) {
    // The melody of the current track serves as the reference for quantizing, while the edits
    // themselves change the current melody.
    SXMelody* master = _view->getCurrentTrackMelody();
    switch (_tool) {
    case SXEditPitchTool: return snapNotesToScale();
    case SXCorrectDetectedPitchTool: return redetectNotes();
    case SXPitchAlignTool: {
        // Only a full rate is switched off; 0.5 goes to 1. All selected notes get the same rate,
        // whatever theirs was.
        const float rate = isNear(note->getNoteCurveAlignRate(), 1) ? 0 : 1;
        return edit("Changing Pitch Modulation", [=](SXMelody* melody) { melody->setSelectedNotesModulation(rate); });
    }
    case SXPitchWideAlignTool: {
        // The other way round than for modulation: only a rate of 0 is switched on, and 0.5 goes
        // to 0.
        const float rate = isNear(note->getNoteCurveWideAlignRate(), 0) ? 1 : 0;
        return edit("Changing Pitch Drift", [=](SXMelody* melody) { melody->setSelectedNotesDrift(rate); });
    }
    case SXEditPitchTransitionTool: {
        // Read from the grabbed note before the edit, so that a mixed selection ends up with one
        // setting instead of each note being toggled.
        const bool wants = !note->wantsPitchTransition();
        return edit("Changing Transition Mode",
                    [=](SXMelody* melody) { melody->setSelectedNotesWantPitchTransition(wants); });
    }
    case SXEditFormantTool:
        return edit("Resetting Notes Formants", [](SXMelody* melody) { melody->resetNotesFormant(); });
    case SXEditAmplitudeTool: return edit("Muting Note", [](SXMelody* melody) { melody->toggleSelectedNotesMute(); });
    case SXEditTimeTool:
        return edit("Changing Note Quantize",
                    [=](SXMelody* melody) { melody->quantizeSelectedNotesPermanently(master); });
    case SXEditQuantizeTool:
        return edit("Changing Note Quantize",
                    [=](SXMelody* melody) { melody->changeSelectedNotesQuantize(master, 0); });
    case SXAssignScoreNoteTool:
        edit("Changing Note Assignment",
             [this](SXMelody* melody) { _view->reassignScorePositions(melody, _view->getSelectedNotes()); });
        // The new score positions also show in the marks and in the secondary view, which are
        // redrawn here explicitly.
        redrawQuantizeMarks();
        return _view->redrawSecondaryView();
    default: return;
    }
}

void SXDoubleClick::snapNotesToScale() {
    // Free mode has no steps to snap to. The view's own tool is asked too, as _tool stays what it
    // was when the gesture was made.
    const int32_t snapMode = _view->getPitchSnapMode();
    if (snapMode == SXPitchModeFree || _view->getTool() != SXEditPitchTool || !getMelody()->notesHaveTonalMeaning())
        return;
    // Both note modes count as plain notes here; every other mode that gets this far counts as the
    // scale.
    const bool takesAnyNote = snapMode == SXPitchModeNotes || snapMode == SXPitchModeRelativeNotes;
    edit("Changing Note Pitch", [&](SXMelody* melody) {
        melody->moveNotesToScaleNotes(_view->getSnapToneScale(), _view->getSelectedNotes(),
                                      takesAnyNote ? SXPitchModeNotes : SXPitchModeScale, 0);
    });
}

void SXDoubleClick::redetectNotes() {
    nameStep("Redetecting Note Pitch");
    _view->redetectSelectedNotePitches();
}

// -- Notes and segments: what is one becomes two, and what is two becomes one

void SXDoubleClick::separate(double time) {
    // The note tool tries notes first and goes on to segments only if nothing was done. The
    // segment tool starts with segments at once.
    if (_tool == SXNoteSeparationTool) {
        if (getGrabbedType() == SXEditorNoteSeparatorRepType && combineAtSeparator())
            return;
        if (getGrabbedType() == SXEditorNoteRepType && splitOrCombineNotes(time))
            return;
    }
    if (_view->allowsNoteSplitting())
        splitOrCombineSegments();
}

bool SXDoubleClick::combineAtSeparator() {
    const int32_t grid = _view->getEffectiveQuantizeQuanta();
    // The melody's answer decides: if nothing was combined, no step is named and the caller may
    // try segments.
    if (!changeMelody([=](SXMelody* melody) { return melody->combineWithPreviousNote(grid); }))
        return false;
    // From here on getGrabbedRep() answers null, so nothing later in the gesture reaches for a
    // note that was merged.
    letNoteGo();
    nameStep("Combining Notes");
    return true;
}

bool SXDoubleClick::splitOrCombineNotes(double time) {
    constexpr double pixelsToBestPlace = 10;
    const int32_t grid = _view->getEffectiveQuantizeQuanta();
    const ZKRef<ZKList> notes = _view->getSelectedNotes();
    const int32_t count = notes->getCount();
    // Two selected notes still count as one to split if the last of them is non-tonal. Any other
    // count is a request to combine.
    if (count == 1 || (count == 2 && notes->getLastObject<SXMelodyNote>()->isNonTonal())) {
        // The distance is fixed on the screen, so it shrinks in time as the view zooms in: at 200
        // pixels per second, 10 pixels are 0.05 seconds.
        const double reach = pixelsToBestPlace / _view->getPixelsPerSecond();
        const ZKRef<ZKList> pieces =
            changeMelody([=](SXMelody* melody) { return melody->splitSelectedNote(grid, time, reach); });
        if (pieces) {
            _view->didSplitNotes(pieces);
            nameStep("Splitting Note");
        }
        // Answers true even without pieces, so that a failed split doesn't turn into an edit of
        // segments.
        return true;
    }
    if (!changeMelody([=](SXMelody* melody) { return melody->combineSelectedNotes(grid); }))
        return false;
    letNoteGo();
    nameStep("Combining Notes");
    return true;
}

void SXDoubleClick::splitOrCombineSegments() {
    const bool worksOnSegments = _tool == SXSegmentSeparationTool;
    // The separators at a segment's ends combine with either tool. Splitting at a note separator
    // and combining a selection need the segment tool.
    switch (getGrabbedType()) {
    case SXEditorSegmEndSepaRepType: combineWithNeighbour(true); break;
    case SXEditorSegmStartSepaRepType: combineWithNeighbour(false); break;
    case SXEditorNoteSeparatorRepType:
        if (worksOnSegments)
            splitSegment();
        break;
    default:
        if (worksOnSegments && _view->getSelectedNotes()->getCount() > 1)
            combineSegments();
    }
    letNoteGo();
}

void SXDoubleClick::combineWithNeighbour(bool isAfter) {
    const ZKRef<ZKList> notes = _view->getSelectedNotes();
    if (notes->getCount() == 0)
        return;
    // Relies on the selected notes being in order of time: the neighbour comes after the last one
    // or before the first.
    SXMelodyNote* neighbour = isAfter ? notes->getLastObject<SXMelodyNote>()->getNextNote()
                                      : notes->getFirstObject<SXMelodyNote>()->getPreviousNote();
    if (!neighbour)
        return;
    notes->insertObjectAtIndex(neighbour, isAfter ? notes->getCount() : 0);
    // The segments are combined by selection, so the neighbour has to be selected first.
    _view->selectOnlyNotes(notes);
    combineSegments();
}

void SXDoubleClick::splitSegment() {
    if (changeMelody([](SXMelody* melody) { return melody->splitSegmentAtSelectedNote(); }))
        nameStep("Splitting Segment");
}

void SXDoubleClick::combineSegments() {
    const int32_t result = changeMelody([](SXMelody* melody) { return melody->combineSelectedSegments(); });
    // SomeCombined counts twice: the melody has changed and needs a named step, yet the user must
    // also hear that something didn't fit.
    if (result == SXMelody::AllCombined || result == SXMelody::SomeCombined)
        nameStep("Combining Segments");
    _segmentsDontFit = result == SXMelody::SomeCombined || result == SXMelody::NothingFits;
    if (_segmentsDontFit)
        _view->abortMouseTracking();
}

// -- On empty space

void SXDoubleClick::makeKeyOfPitch(float cents) {
    ZTToneScale* toneScale = _view->getEditorToneScale();
    const int32_t note = toneScale->getNearestKeyNote(cents);
    // The nearest note can still lie outside the key. It can't become the base note then, and
    // nothing changes.
    if (!toneScale->isNoteInKey(note))
        return;
    toneScale->moveKeyBaseNoteWithinKey(note);
    // Marks the scale as the user's choice, after the base note has moved.
    toneScale->_setDefinitionState(ZTToneScaleIsFromUser);
    nameStep("Changing Tone Scale");
    SXTransportServices::get()->refreshToneScaleControls();
}

void SXDoubleClick::toggleTempoChange(double time, bool shiftsFollowing) {
    const ZKRef<SXArrangement> arrangement = _view->getArrangement();
    if (!arrangement)
        return;
    // Must come before the toggle, or the changed time scale would be the one that is saved.
    arrangement->saveTimeScale();
    const ZKRef<ZKList> changed = arrangement->getTimeTrack()->toggleBarPositionAtTime(shiftsFollowing, time);
    nameStep("Setting Tempo Change");
    // An empty list means there is nothing for the notes to follow, but the view is told below in
    // any case.
    if (changed->getCount() > 0)
        followTempoChange(changed);
    _view->timeScaleDidChange(true);
}

void SXDoubleClick::followTempoChange(ZKList* barPositions) {
    // Lives until the function returns, so it spans the change of the notes, a possible way back
    // and the notice to the view.
    const SXLocatorHold hold(_view->getArrangement(), _tool == SXDefineScoreTimeTool, true);
    if (_tool == SXDefineScoreTimeTool) {
        // When the score time is defined, the notes are retimed for the new bars. With other tools
        // they have to follow the change, and that may fail.
        _view->retimeNotesForTimeChanges(barPositions);
    } else if (!_view->applyTimeChangesToNotes(barPositions)) {
        // The tempo change goes back as a whole if the notes can't follow it. The view is still
        // told below, since the time track has changed twice.
        SXTempoGesture::takeChangeBack(_view->getArrangement());
        _notesCannotFollow = true;
        _view->abortMouseTracking();
    }
    _view->timeTrackDidChange();
}

// One double click sets at most one of the flags, as segments need a grabbed note and tempo
// changes need empty space.
void SXDoubleClick::tellFailure() {
    if (_segmentsDontFit)
        tellUser("Combine Segments", "Segments don't fit for combining!");
    if (_notesCannotFollow)
        tellThatTimeCannotChange();
}
