// Tempo, pitch and formant of all tracks of the current arrangement. Until a take is in the song, that keeps its tempo
// and pitch: else the take would fit at none.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

namespace {

/// While the user drags, only what is quick is done.
bool isPointerAtWork() {
    // Any other event, such as a key or the release of the button, counts as the end of the drag,
    // and the callers then do the slow part as well.
    const int32_t type = ZKEvent::getCurrentEventType();
    return type == ZKEvent::MouseDown || type == ZKEvent::MouseMoved;
}

} // namespace

// The arrangement takes the new pitch at once, but its melodies follow only when no drag is going
// on. A drag therefore needs one more call at its end.
void SXSonopticApplication::setArrangementPitch(float pitch) {
    SXArrangement* arrangement = getCurrentArrangement();
    if (!arrangement || awaitsTake())
        return;
    arrangement->_setArrPitch(pitch);
    if (!isPointerAtWork())
        arrangement->applyGlobalOffsetsToMelodies();
}

// A pitch of 1 is the neutral factor. A reset is a single step and not a drag, so the melodies
// follow in any case.
void SXSonopticApplication::resetArrangementPitch() {
    SXArrangement* arrangement = getCurrentArrangement();
    if (!arrangement || awaitsTake())
        return;
    arrangement->_setArrPitch(1);
    arrangement->applyGlobalOffsetsToMelodies();
}

// The formant may change while a take is awaited, as it does not affect whether the take fits.
void SXSonopticApplication::setArrangementFormant(float formant) {
    if (SXArrangement* arrangement = getCurrentArrangement())
        arrangement->_setArrFormant(formant);
}

// Returns the factor that was set, or 0 if nothing was changed. With a first bar at 120 BPM, a
// wish for 90 gives 90 / 120 = 0.75.
double SXSonopticApplication::setPlayTempoFromBPM(double tempo) {
    SXArrangement* arrangement = getCurrentArrangement();
    // A missing arrangement gives 0 here, so the test below catches it together with a tempo that
    // could not be divided by.
    const double ownTempo = arrangement ? arrangement->getTimeTrack()->getFirstBarPosition()->getTempo() : 0;
    if (ownTempo <= 0 || tempo <= 0 || awaitsTake())
        return 0;
    const double factor = tempo / ownTempo;
    arrangement->setPlayTempo(factor);
    if (!isPointerAtWork())
        arrangement->updateTempoAdaptedMelodies();
    return factor;
}

void SXSonopticApplication::resetPlayTempo() {
    SXArrangement* arrangement = getCurrentArrangement();
    if (!arrangement || awaitsTake())
        return;
    arrangement->setPlayTempo(1);
    arrangement->updateTempoAdaptedMelodies();
}

// Applying the changes to the notes can shift the time at which a note stands. The position is
// therefore carried across in quanta: converted before the change, and turned back into seconds by
// the same time track after it.
void SXSonopticApplication::resetTimeScaleKeepingPosition(bool inPlayRangeOnly) {
    SXArrangement* arrangement = getCurrentArrangement();
    // A play range shorter than this counts as none. It matters only if the change is limited to
    // the range.
    constexpr double shortestRange = 0.1;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const bool wasPlaying = timeManager->isPlaying();
    if (!arrangement || (inPlayRangeOnly && getPlayRangeEnd() - getPlayRangeStart() < shortestRange) ||
        (wasPlaying && !timeManager->isIdle()))
        return;
    // The view is told only after the tests above, so it does not prepare for a change that is
    // then refused.
    if (SXZoroView* view = getCurrentZoroView())
        view->timeTrackWillChange();
    // This has to be read before stopForChange(), because wasPlaying describes the state before
    // the stop.
    const double position = wasPlaying ? getNextSongTime() : arrangement->getArrCurrentPos();
    const bool goesOn = timeManager->stopForChange();
    const SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    const int32_t quanta = timeTrack->getQuantaForTime(position);
    arrangement->applyGlobalChangesToNotes(inPlayRangeOnly);
    setCurrentPosition(timeTrack->getTimeForQuanta(quanta));
    // Playing goes on only after the new position is set, so that it starts from there.
    if (goesOn)
        timeManager->goOnPlaying();
}

void SXSonopticApplication::setTestParameter(int32_t index, float value) {
    if (SXArrangement* arrangement = getCurrentArrangement())
        arrangement->setTestValue(index, value);
}

float SXSonopticApplication::getTestParameter(int32_t index) {
    SXArrangement* arrangement = getCurrentArrangement();
    return arrangement ? arrangement->getTestValue(index) : 0;
}
