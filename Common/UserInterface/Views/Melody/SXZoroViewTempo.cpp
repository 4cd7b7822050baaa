// New tempos and signatures, as they are typed.

#include "Common/Model/Arrangements/SXSoundInMemory.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"

#include <cmath>
#include <optional>

// A musician who records knows why, and nothing may stand between him and the transport.
void SXZoroView::tellThatTimeCannotChange(const char* table) {
    if (!SXTransportServices::get()->isRecordingSound())
        tellUser("Time Change", "This Time Change could not be Performed!", table);
}

namespace {

/// That of the position where none is named, or one of a map that has gone.
SXBarTimeDefinition* getBarPosition(const SXTimeTrack* timeTrack, SXBarTimeDefinition* named, double position) {
    const bool isThere = named && timeTrack->getBarPositions()->containsObjectIdenticalTo(named);
    return isThere ? named : timeTrack->getShownBarPositionForTime(position);
}

} // namespace

/// Changes the map and lets the notes follow. When they can't, both are as they were. A null list of what has changed
/// stands for all.
bool SXZoroView::changeTimeTrackWithNotes(const std::function<ZKList*()>& change) {
    const ZKRef<SXArrangement> arrangement = getArrangement();
    arrangement->saveTimeScale();
    const ZKRef<ZKList> changed = change();
    if (applyTimeChangesToNotes(changed))
        return true;
    if (ZKUndoManager* undoManager = arrangement->getUndoManager())
        undoManager->enableUndoRegistration(); // else undoing would bring back one half
    arrangement->restoreTimeScale();
    return false;
}

void SXZoroView::changeTempo(float tempo, SXBarTimeDefinition* barPosition, bool changesAll, bool tellsFailure) {
    const ZKRef<SXArrangement> arrangement = getArrangement();
    if (!arrangement || !(tempo >= SXLowestTempo) || !std::isfinite(tempo))
        return;
    timeTrackWillChange();
    const ZKRef<SXTimeTrack> timeTrack = arrangement->getTimeTrack();
    const SXLocatorHold hold(arrangement, !adaptsNotesToTempo(), isMusicalTime());
    const PlayedPlace playedPlace = getPlayedPlace();
    barPosition = getBarPosition(timeTrack, barPosition, getCurrentPosition());
    const auto change = [&]() -> ZKList* {
        if (!changesAll || timeTrack->getBarPositions()->getCount() < 2)
            return timeTrack->setTempoOfBarPosition(barPosition, tempo, true);
        timeTrack->scaleTempo(tempo / barPosition->getTempo(), 0, 0);
        return nullptr;
    };
    const double firstSeenQuarterNotes = timeTrack->getQuarterNotesForTime(getTimeAtX(getVisibleRect().x));
    if (adaptsNotesToTempo()) {
        const double startQuarterNotes = timeTrack->getQuarterNotesForTime(arrangement->getSoundStartTime());
        const double endQuarterNotes = timeTrack->getQuarterNotesForTime(arrangement->getSoundEndTime());
        if (changeTimeTrackWithNotes(change)) {
            arrangement->_setSoundStartTime(timeTrack->getTimeForQuarterNotes(startQuarterNotes));
            arrangement->_setSoundEndTime(timeTrack->getTimeForQuarterNotes(endQuarterNotes));
        } else if (tellsFailure)
            tellThatTimeCannotChange();
    } else
        retimeNotesForTimeChanges(change());
    setUndoActionName(ZKLocalizedString("Changing Tempo", "Melody"), false);
    ZKUndoManager* undoManager = arrangement->getUndoManager();
    if (undoManager && undoManager->hasUncommittedChanges()) { // the step may end here
        arrangement->_keepPlayRange(arrangement->playRangeIsMusical());
        arrangement->_keepPlaceInBars();
    }
    continueFrom(playedPlace);
    finishTimeTrackChange("Changing Tempo");
    if (adaptsNotesToTempo())
        scrollToQuarterNotes(firstSeenQuarterNotes);
}

/// The notes have moved with the bars: the user goes on seeing the same ones.
void SXZoroView::scrollToQuarterNotes(double quarterNotes) {
    updateFrameToContent();
    const double time = getArrangement()->getTimeTrack()->getTimeForQuarterNotes(quarterNotes);
    scrollToNewContent({std::round(getXForTime(time)), getVisibleRect().y});
}

void SXZoroView::finishTimeTrackChange(const char* undoTitle) {
    timeTrackDidChange();
    finishUndoStep(undoTitle);
    selectionDidChange(false);
}

SXZoroView::PlayedPlace SXZoroView::getPlayedPlace() {
    const SXTimeTrack* timeTrack = getArrangement()->getTimeTrack();
    SXTransportServices* transport = SXTransportServices::get();
    const double time = transport->isPlaying() ? transport->getNextSongTime() : getCurrentPosition();
    return {time, timeTrack->getQuarterNotesForTime(time), timeTrack->getTempoAtTime(time)};
}

/// The same place in the bars, whether it plays or not. Nothing is heard between the stop and the start: what takes
/// long comes before or afterwards.
void SXZoroView::continueFrom(const PlayedPlace& place) {
    SXTransportServices* transport = SXTransportServices::get();
    if (transport->isRecordingSound())
        return;
    SXArrangement* arrangement = getArrangement();
    const auto getTime = [&] {
        constexpr double minute = 60;
        // Less than nothing where the cycle has begun anew meanwhile.
        const double played = transport->isPlaying() ? std::max(transport->getNextSongTime() - place.time, 0.0) : 0;
        return arrangement->getTimeTrack()->getTimeForQuarterNotes(place.quarterNotes + played * place.tempo / minute);
    };
    if (!transport->isPlaying())
        return setCurrentPosition(getTime());
    if (!ZKIsDragging()) // the stop would end the step, too, while nothing is heard
        transport->closePendingEdits();
    std::optional<SXSonopticProcessor::Hold> hold(std::in_place);
    SXWaveSegment::flushPendingTableUpdates();
    const SXSoundInMemory sound(arrangement, getTime());
    const double time = getTime();
    transport->stopPlaying();
    hold.reset();
    arrangement->_setArrCurrentPos(static_cast<float>(time));
    transport->goOnPlaying();
    refreshPlayPosition();
}

void SXZoroView::setSignatureNumerator(SXBarTimeDefinition* barPosition, int32_t numerator) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    timeTrackWillChange();
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    barPosition = getBarPosition(timeTrack, barPosition, arrangement->getArrCurrentPos());
    finishSignatureChange(timeTrack->setSignatureNumeratorAt(barPosition, numerator));
}

void SXZoroView::setSignatureDenominator(SXBarTimeDefinition* barPosition, int32_t denominator) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    timeTrackWillChange();
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    barPosition = getBarPosition(timeTrack, barPosition, arrangement->getArrCurrentPos());
    finishSignatureChange(timeTrack->setSignatureAt(barPosition, barPosition->getSignatureNum(), denominator));
}

void SXZoroView::finishSignatureChange(ZKList* barPositions) {
    const SXLocatorHold hold(getArrangement(), true, isMusicalTime());
    retimeNotesForTimeChanges(barPositions);
    finishTimeTrackChange("Changing Signature");
}

// -- Whether notes follow

void SXZoroView::toggleNoteAdaptionToTempo() {
    if (SXMelodyViewHost* host = getWindowController())
        setNoteAdaptionToTempoActive(!host->isNoteAdaptionToTempoActive());
}

void SXZoroView::setNoteAdaptionToTempoActive(bool isActive) {
    SXMelodyViewHost* host = getWindowController();
    SXArrangement* arrangement = getArrangement();
    if (!host || !arrangement)
        return;
    host->setNoteAdaptionToTempoActive(isActive);
    arrangement->setPlayRangeIsMusical(isActive);
    redrawHorizontalRuler();
    selectionDidChange(false);
}
