// What each tool shows of the recording's notes, and what it does to them as long as it is chosen.

#include "Common/Application/Definition/SXDefEditorViewScopes.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

namespace {

using Types = ZTRepresentationTypes;

// Part of what is shown with each tool, see getTypesOfTool().
constexpr ZTRepresentationType separators[] = {SXEditorNoteSeparatorRepType, SXEditorSegmStartSepaRepType,
                                               SXEditorSegmEndSepaRepType};

// Collected in a fixed order: the notes, the separators, then the details of the tool. For
// SXAssignScoreNoteTool the list starts with the separators.
Types getTypesOfTool(SXNoteTool tool) {
    Types types;
    if (tool != SXAssignScoreNoteTool)
        types.push_back(SXEditorNoteRepType);
    types.insert(types.end(), std::begin(separators), std::end(separators));
    const Types& details = SXNoteTools::get(tool).inDefinition.details;
    types.insert(types.end(), details.begin(), details.end());
    return types;
}

} // namespace

// -- What there is

void SXDefEditorView::createToolBox() {
    static constexpr ToolBoxEntry tools[] = {
        {SXSelectTool, "Define Pitch Detection and Note Separation"},
        {SXCorrectDetectedPitchTool, "Correct Pitch Detection"},
        {SXNoteSeparationTool, "Note Separation"},
        {SXDefineScoreTimeTool, "Define Score Time"},
        {SXAssignScoreNoteTool, "Define Beat Assignment"},
        {SXEditPitchAssignmentTool, "Define Pitch Assignment"},
        {SXEditPitchTransitionTool, "Define Pitch Transition"},
    };
    fillToolBox(tools, "DefinitionWindow");
}

int32_t SXDefEditorView::getInspectorKind() const {
    const int32_t kind = SXNoteTools::get(_tool).inDefinition.inspectorKind;
    // A tool without an inspector of its own gets the one for the tone scale.
    return kind == SXInspector::NoKind ? int32_t(SXInspector::DefinitionToneScaleKind) : kind;
}

void SXDefEditorView::updateRepresentationTypes() {
    // Cleared before the test, so without a representation no types are left from the last tool
    // and _showsDetailRepresentations becomes false. The selectable types follow the tool in
    // either case.
    _displayedRepresentationTypes.clear();
    if (_currentRepresentation) {
        _displayedRepresentationTypes = getTypesOfTool(_tool);
        _currentRepresentation->setRepTypes(_displayedRepresentationTypes);
        for (const ZTRepresentationType type :
             {SXEditorNoteAssignmentRepType, SXEditorNoteOrigRepType, SXEditorNoteQuantRepType})
            _currentRepresentation->sendRepTypeToBack(type);
    }
    _selectableRepresentationTypes = SXNoteTools::get(_tool).inDefinition.selectable;
    _showsDetailRepresentations = std::ranges::any_of(_displayedRepresentationTypes, [](ZTRepresentationType type) {
        return type == SXEditorNoteAssignmentRepType || type == SXEditorNoteTimeHandleRepType;
    });
}

void SXDefEditorView::setEditsTimeTrack(bool editsTimeTrack) {
    if (_tool == SXDefineScoreTimeTool && !editsTimeTrack)
        setTool(SXSelectTool, "SXSetSelectToolAction"_zk);
    else
        setTool(SXDefineScoreTimeTool, "SXSetDefineScoreTimeToolAction"_zk);
}

void SXDefEditorView::timeTrackWillChange() {
    // Under a tool that assigns beats, the time track is the one with constant tempo from
    // showNotesOnBeats(). SXDefineScoreTimeTool is therefore chosen before the track changes.
    if (assignsBeats(_tool))
        setEditsTimeTrack(true);
}

// Over a note's middle its pitch is corrected, above and below it the note is separated.
SXNoteTool SXDefEditorView::getContextTool(SXNoteTool tool, ZTDisplayRep* hit, ZKPoint point, int32_t keyFlags) {
    constexpr float edge = 11;
    constexpr float smallestBand = 10;
    // Only the select tool depends on the place of the mouse. Any other tool, and a point outside
    // the hit item, gives back the tool that was passed in.
    if (tool != SXSelectTool || !hit || !ZKPointInRect(point, hit->getBounds()))
        return tool;
    const SXMelody* melody = getCurrentMelody();
    ZKRect band = hit->getBounds();
    // A note 40 high has a middle band of 18, with 11 above and below. At a height of 24 only 2
    // would be left, so the band is raised to 10 and 7 remain on either side.
    const float height = std::max(band.height - 2 * edge, smallestBand);
    band.y += (band.height - height) / 2;
    band.height = height;
    // Where the notes of a melody have no tonal meaning there is no pitch to correct, so the whole
    // note is for separation.
    const bool isOnPitch = melody && melody->notesHaveTonalMeaning() && hit->getRepType() == SXEditorNoteRepType &&
                           ZKPointInRect(point, band);
    return isOnPitch ? SXCorrectDetectedPitchTool : SXNoteSeparationTool;
}

// -- When the tool changes

void SXDefEditorView::toolWillChange(ZTDisplayRep* representation, SXNoteTool oldTool, SXNoteTool newTool) {
    // Set to true only at the very end. toolDidChange() does its part only after this method has
    // run through, and not when there was no representation.
    _toolChangePrepared = false;
    if (!representation)
        return;
    // Saved before anything below changes the notes on display. restoreSelection() in
    // toolDidChange() is the counterpart.
    saveSelection(representation);
    if (oldTool == SXEditPitchAssignmentTool) {
        _melody->setDetectedPitchPlayback(false);
        redrawLanes();
    }
    // A change between two tools that both assign beats leaves the timing alone. The notes go back
    // to their recorded places only when the new tool no longer needs the beats.
    if (assignsBeats(oldTool) && !assignsBeats(newTool))
        changeTimingAroundCenter([this] { showNotesAsRecorded(); });
    if (oldTool == SXCorrectPitchCenterTool) {
        showPitchCenters(false);
        invalidateRepresentations(ZTDisplayRep::Geometry, ZTDisplayRep::SilentlyAll);
    } else if (oldTool == SXEditPitchTransitionTool)
        resetPitches();
    // For SXEditPitchAssignmentTool, too, this is switched off here. toolDidChange() then finds it
    // off, switches it on and synchronizes the selection with whole notes.
    if (newTool != SXEditTimeHandleTool && newTool != SXEditPitchTransitionTool)
        representation->setSelectsWholeItems(false);
    _toolChangePrepared = true;
}

void SXDefEditorView::toolDidChange(SXNoteTool newTool, SXNoteTool oldTool) {
    // Reading the flag also clears it, so one preparation serves one change of tool.
    if (!_currentRepresentation || !std::exchange(_toolChangePrepared, false))
        return;
    if (newTool == SXEditPitchAssignmentTool) {
        _melody->setDetectedPitchPlayback(true);
        redrawLanes();
    }
    if (newTool != SXDefineScoreTimeTool)
        SXTransportServices::get()->stopRecordingExternalTempo();
    if (assignsBeats(newTool) && !assignsBeats(oldTool))
        changeTimingAroundCenter([this] { showNotesOnBeats(); });
    if (newTool == SXCorrectPitchCenterTool)
        showPitchCenters(true);
    const bool selectsWholeNotes =
        newTool == SXEditTimeHandleTool || newTool == SXEditPitchTransitionTool || newTool == SXEditPitchAssignmentTool;
    if (selectsWholeNotes && !_currentRepresentation->selectsWholeItems()) {
        _currentRepresentation->setSelectsWholeItems(true);
        _currentRepresentation->synchronizeWholeItemSelection();
    }
    // Comes after the timing and the whole-item mode are settled, so the selection is restored in
    // the state that the new tool works with.
    restoreSelection();
    updateToolInspector();
    _editsTimeTrack = newTool == SXDefineScoreTimeTool;
    updateNoteGroupsForTool(newTool, oldTool);
}

void SXDefEditorView::redrawLanes() {
    discardDrawing();
    redrawVerticalRuler();
}

void SXDefEditorView::showPitchCenters(bool shows) {
    // Showing the centers belongs to the tool and is no edit, so it must not become an undo step.
    const WithoutUndo withoutUndo(getArrangement());
    _melody->resetAllNotesPitch(shows);
    redrawAllLater();
}

void SXDefEditorView::resetPitches() {
    const WithoutUndo withoutUndo(getArrangement());
    _melody->resetNotesPitch(ZKList::createWithList(_melody->getMelodyNotes()), 0);
    redrawAllLater();
}

// -- Notes on their beats

void SXDefEditorView::showNotesOnBeats() {
    SXArrangement* arrangement = getArrangement();
    const WithoutUndo withoutUndo(arrangement);
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    // A ratio of 1 puts the notes on their beats, and showNotesAsRecorded() takes this back with
    // 0.
    _melody->applyQuantizeRatio(ZKList::createWithList(_melody->getMelodyNotes()), nullptr, 1);
    // A new list that holds the recording's own bar positions. As long as it is not null it also
    // tells that the notes are on their beats, which undoWillPerform() relies on.
    _recordedBarPositions = ZKList::createWithList(timeTrack->getBarPositions());
    // Copying to the saved track and back leaves the arrangement's track with copies.
    // makeTempoConstant() then works on those, and the positions kept in _recordedBarPositions
    // remain as they were.
    _savedTimeTrack->takeBarPositionsFrom(timeTrack);
    timeTrack->takeBarPositionsFrom(_savedTimeTrack); // copies: undo knows those of the recording
    timeTrack->makeTempoConstant();
    // Has to follow makeTempoConstant(), since the times are taken from the track with its new
    // tempo.
    _melody->updateNoteTimesFromTimeTrack(nullptr);
    invalidateAllRepresentations(); // those of the recorded places, too
    redrawAllLater();
}

void SXDefEditorView::showNotesAsRecorded() {
    // Taken and cleared in one step, so a second call finds null and returns without touching the
    // notes.
    const ZKRef<ZKList> barPositions = std::exchange(_recordedBarPositions, nullptr);
    if (!barPositions)
        return;
    SXArrangement* arrangement = getArrangement();
    const WithoutUndo withoutUndo(arrangement);
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    _melody->applyQuantizeRatio(ZKList::createWithList(_melody->getMelodyNotes()), nullptr, 0);
    // The original positions return to the track, not copies of them. The click table is rebuilt
    // only after that, so that it matches them.
    timeTrack->_setBarPositions(barPositions);
    timeTrack->_setDetectionState(_savedTimeTrack->getDetectionState());
    timeTrack->rebuildClickTable();
    _melody->resetNoteTimesToSourceTimes();
    invalidateAllRepresentations();
    redrawAllLater();
}

/// What the user has in the middle of the view stays there.
void SXDefEditorView::changeTimingAroundCenter(const std::function<void()>& change) {
    SXArrangement* arrangement = getArrangement();
    const SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    const ZKRect visibleRect = getVisibleRect();
    const float center = visibleRect.width / 2;
    // The center is remembered as a musical position, because its time is about to change. If it
    // lies at x 1350 afterwards and the view is 800 wide, the view scrolls to 950.
    const int32_t quanta = timeTrack->getQuantaForTime(getTimeAtX(visibleRect.x + center));
    {
        // Set up before the flag is switched on, so the flag is switched off again however the
        // block is left.
        const ZKScopeExit end([&] { arrangement->setPlayRangeIsMusical(false); });
        arrangement->setPlayRangeIsMusical(true);
        const WithoutUndo withoutUndo(arrangement);
        change();
        arrangement->postTimeScaleChange(0);
    }
    scrollRectToVisible({std::round(getXForTime(timeTrack->getTimeForQuanta(quanta)) - center), visibleRect.y,
                         visibleRect.width, visibleRect.height});
}

// What is undone are changes of the recording's own notes and bars, whatever is shown of them.
void SXDefEditorView::undoWillPerform() {
    // Undo has to find the recording's own bar positions in the track, not the copies with
    // constant tempo.
    if (_recordedBarPositions)
        showNotesAsRecorded();
}

void SXDefEditorView::undoDidPerform() {
    if (!_sourceWave)
        return;
    const WithoutUndo withoutUndo(getArrangement());
    if (SXWaveSegment* waveSegment = _melody->getWaveSegmentOfFirstNote())
        _sourceWave->setEditedWaveSegment(waveSegment); // a new detection has given the melody another one
    _melody->resetNoteTimesToSourceTimes();             // notes that were moved on their beats remember those
    // undoWillPerform() has cleared the recorded positions, so this call collects them anew from
    // the track as undo has left it.
    if (assignsBeats(_tool))
        showNotesOnBeats();
}
