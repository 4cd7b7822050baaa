// New tempos and signatures, as they are typed.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "Common/UserInterface/Views/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

namespace {

ZKString* getText(const char* key) { return ZKLocalizedString(key, "Melody"); }

void tellThatTimeCannotChange() {
    // Where no application runs, nobody can be told and the failure passes silently.
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(getText("Time Change"), getText("This Time Change could not be Performed!"),
                                   getText("OK"));
}

} // namespace

void SXZoroView::changeTempo(float tempo, SXBarTimeDefinition* barPosition, bool changesAll, bool tellsFailure) {
    // Both references hold until the end, as an alert panel may run in between.
    const ZKRef<SXArrangement> arrangement = getArrangement();
    // Written with a negation so that NaN is turned away too, which a plain "less than" would let
    // through.
    if (!arrangement || !(tempo >= SXLowestTempo))
        return;
    const ZKRef<SXTimeTrack> timeTrack = arrangement->getTimeTrack();
    const double position = getCurrentPosition();
    if (!barPosition)
        barPosition = timeTrack->getBarPositionForTime(position);
    // Musical places are noted before the tempo changes, since their times in seconds move with
    // it. At 120, quarter note 4 lies at 2 seconds; at 60, it lies at 4.
    const double playedQuarterNotes = timeTrack->getQuarterNotesForTime(position);
    const double startQuarterNotes = timeTrack->getQuarterNotesForTime(arrangement->getSoundStartTime());
    const double endQuarterNotes = timeTrack->getQuarterNotesForTime(arrangement->getSoundEndTime());
    const bool movesNotes = adaptsNotesToTempo();
    if (movesNotes)
        arrangement->saveTimeScale();
    // Scaling keeps the proportions between the bars: from 120 to 90 the factor is 0.75, so
    // another bar at 80 gets 60. All bar positions count as changed then. With a single one there
    // is nothing to scale along, and it is set directly.
    ZKList* changed = timeTrack->getBarPositions();
    if (changesAll && changed->getCount() > 1)
        timeTrack->scaleTempo(tempo / barPosition->getTempo(), 0, 0);
    else
        changed = timeTrack->setTempoOfBarPosition(barPosition, tempo, true);
    collectChangedBarPositions(changed);
    if (!applyChangedBarPositions()) {
        arrangement->restoreTimeScale();
        if (tellsFailure)
            tellThatTimeCannotChange();
    } else if (movesNotes) {
        // The sound keeps its first and last quarter note, whose times are now others.
        arrangement->_setSoundStartTime(timeTrack->getTimeForQuarterNotes(startQuarterNotes));
        arrangement->_setSoundEndTime(timeTrack->getTimeForQuarterNotes(endQuarterNotes));
    }
    SXTransportServices* transport = SXTransportServices::get();
    const bool wasPlaying = transport->isPlaying();
    // Playing stops before the position is moved and starts again from there, so the same quarter
    // note goes on at the new tempo.
    if (wasPlaying)
        transport->stopPlaying();
    setCurrentPosition(timeTrack->getTimeForQuarterNotes(playedQuarterNotes));
    if (wasPlaying)
        transport->startPlaying();
    setUndoActionName(getText("Changing Tempo"), true);
    selectionDidChange(false);
}

void SXZoroView::setSignatureNumerator(SXBarTimeDefinition* barPosition, int32_t numerator) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    // Null means the bar at the current position of the arrangement.
    if (!barPosition)
        barPosition = arrangement->getTimeTrack()->getBarPositionForTime(arrangement->getArrCurrentPos());
    finishSignatureChange(arrangement, arrangement->getTimeTrack()->setSignatureNumeratorAt(barPosition, numerator));
}

void SXZoroView::setSignatureDenominator(SXBarTimeDefinition* barPosition, int32_t denominator) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    if (!barPosition)
        barPosition = arrangement->getTimeTrack()->getBarPositionForTime(arrangement->getArrCurrentPos());
    // The numerator is passed on as it was: 3/4 with the denominator 8 becomes 3/8.
    finishSignatureChange(arrangement, arrangement->getTimeTrack()->setSignatureAt(
                                           barPosition, barPosition->getSignatureNum(), denominator));
}

void SXZoroView::finishSignatureChange(SXArrangement* arrangement, ZKList* barPositions) {
    // Both signature setters end here with the bar positions that the time track returned. The
    // score positions in those bars are looked for before the view learns of the changed time
    // track.
    findScorePositionsInBars(arrangement, barPositions);
    timeTrackDidChange();
    setUndoActionName(getText("Changing Signature"), true);
    selectionDidChange(false);
}
