// Where the current arrangement stands, which part of it is played, and how.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

// The arrangement keeps its times as plain seconds while the transport takes time stamps, so times
// on their way to the transport pass through here.
ZKAudioTimeStamp* stampOf(double seconds) { return ZKAudioTimeStamp::createWithSongTime(seconds); }

/// While the user drags, only what is quick is done.
bool isPointerAtWork() {
    // Judged by the event being handled right now. The release of the button is neither of the two
    // types, so a setter called from it does the slow part as well.
    const int32_t type = ZKEvent::getCurrentEventType();
    return type == ZKEvent::MouseDown || type == ZKEvent::MouseMoved;
}

} // namespace

// -- Position

double SXSonopticApplication::getCurrentPosition() const {
    // A stopped song stands where the arrangement has stored it, a playing one where the song
    // clock says it is heard. Without an arrangement the clock is asked in both cases.
    if (_currentArrangement && !getTimeManager()->isPlaying())
        return _currentArrangement->getArrCurrentPos();
    return _songClock.getHeardTime();
}

void SXSonopticApplication::setCurrentPosition(double time) { setCurrentPositionAndScroll(time, false); }

void SXSonopticApplication::setCurrentPositionAndScroll(double time, bool scrolls) {
    if (!_currentArrangement)
        return;
    // Stored before the view is looked for, so the position also changes where no view is open,
    // and the refresh below comes after the new value is in place.
    _currentArrangement->_setArrCurrentPos(time);
    SXZoroView* view = getCurrentZoroView();
    if (!view)
        return;
    view->refreshPlayPosition();
    if (scrolls)
        view->scrollToShowTime(time);
}

void SXSonopticApplication::moveCurrentPosition(double difference) {
    // Counts from the stored position and not from the heard time, which getCurrentPosition would
    // give during playback. A negative difference moves back, and no limit is applied here.
    if (_currentArrangement)
        setCurrentPosition(_currentArrangement->getArrCurrentPos() + difference);
}

void SXSonopticApplication::setPositionFromTimeTrackStart(double offset) {
    if (!_currentArrangement)
        return;
    // Playback is stopped only if the transport is playing and idle at once. In the other cases
    // the position is set without touching it.
    if (getTimeManager()->isPlaying() && getTimeManager()->isIdle())
        stopPlaying();
    // The offset counts from the first bar and not from zero: with the first bar at 2 s, an offset
    // of 0.5 leads to 2.5 s.
    setCurrentPositionAndScroll(_currentArrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime() + offset,
                                true);
}

// -- Play range and loop. The application does not hear of its own changes of the transport's cycle.

double SXSonopticApplication::getPlayRangeStart() {
    return _currentArrangement ? _currentArrangement->getArrPlayRangeStartPos() : 0;
}

double SXSonopticApplication::getPlayRangeEnd() {
    return _currentArrangement ? _currentArrangement->getArrPlayRangeEndPos() : 0;
}

void SXSonopticApplication::setPlayRange(double start, double end, bool snaps) {
    if (_currentArrangement)
        _currentArrangement->setPlayRange(snaps ? SXArrangement::SXSnapToBars : SXArrangement::SXDoNotSnap, start, end,
                                          true);
}

void SXSonopticApplication::setPlayRangeStart(double time) {
    if (_currentArrangement)
        _currentArrangement->setPlayRangeStartTime(time);
}

void SXSonopticApplication::setPlayRangeEnd(double time) {
    if (_currentArrangement)
        _currentArrangement->setPlayRangeEndTime(time);
}

bool SXSonopticApplication::getLoopMode() { return _currentArrangement && _currentArrangement->getArrLoopMode(); }

void SXSonopticApplication::setLoopMode(bool loops) {
    if (!_currentArrangement)
        return;
    // The arrangement gets the mode first, even while the cycle is locked, because getLoopMode
    // reads it from there. The lock only keeps the change from the transport.
    _currentArrangement->setLoopMode(loops);
    if (!_guards.isCycleLocked) {
        // The range goes first, so that the transport already has the present range when looping
        // is switched on.
        giveCycleRangeToTransport();
        giveCycleModeToTransport(loops);
    }
    resyncPlaybackIfPlaying();
}

void SXSonopticApplication::giveCycleRangeToTransport() {
    // The former value is put back, not simply false. If one change runs inside another, the inner
    // one finds true and restores true, and the flag falls only when the outer one ends. This also
    // holds when an exception passes through.
    const ZKScopeExit end(
        [this, was = std::exchange(_guards.isChangingCycle, true)] { _guards.isChangingCycle = was; });
    // Both ends are 0 without an arrangement, so callers check for one before they come here.
    getTimeManager()->setCycleRange(stampOf(getPlayRangeStart()), stampOf(getPlayRangeEnd()));
}

void SXSonopticApplication::giveCycleModeToTransport(bool loops) {
    const ZKScopeExit end(
        [this, was = std::exchange(_guards.isChangingCycle, true)] { _guards.isChangingCycle = was; });
    getTimeManager()->setCycleMode(loops ? 1 : 0);
}

void SXSonopticApplication::updateCycleFromPlayRange() {
    // A locked cycle keeps the range the transport has, but a playing document is still brought up
    // to date below.
    if (_currentArrangement && !_guards.isCycleLocked)
        giveCycleRangeToTransport();
    resyncPlaybackIfPlaying();
}

void SXSonopticApplication::resyncPlaybackIfPlaying() {
    SXArrangementDocument* document = getCurrentDocument();
    // Play chains are rebuilt here only during playback, so changing the loop or range of a
    // stopped song costs nothing at this point.
    if (document && getTimeManager()->isPlaying())
        document->rebuildPlayChains();
}

// -- Click

bool SXSonopticApplication::isClickActive() {
    return _currentArrangement && _currentArrangement->getTimeTrack()->getClickPlaySegment()->get().isEnabled;
}

void SXSonopticApplication::setClickActive(bool isActive) {
    if (_currentArrangement)
        _currentArrangement->setClickActive(isActive);
}

// -- What the transport plays next

void SXSonopticApplication::setTransportPlayRangeInSeconds(double start, double end) {
    // The stamps select the overload that speaks to the transport. With plain seconds the call
    // would reach setPlayRange(double, double), which calls this method again without end.
    setPlayRange(stampOf(start), stampOf(end));
}

void SXSonopticApplication::setTransportStartToCurrentPosition() {
    if (!_currentArrangement || getTimeManager()->isPlaying())
        return;
    // Only a start is given, and null stands in place of an end.
    setPlayRange(stampOf(_currentArrangement->getArrCurrentPos()), nullptr);
}

// -- Tempo, pitch and formant of all tracks

void SXSonopticApplication::setArrangementPitch(float pitch) {
    if (!_currentArrangement)
        return;
    _currentArrangement->_setArrPitch(pitch);
    // During a drag only the value is stored and the melodies keep their former offset. Whoever
    // drags has to call once more from another event, such as the release, for the melodies to
    // follow.
    if (!isPointerAtWork())
        _currentArrangement->applyGlobalOffsetsToMelodies();
}

void SXSonopticApplication::resetArrangementPitch() {
    if (!_currentArrangement)
        return;
    // The pitch is a factor, so 1 means unchanged. Unlike setArrangementPitch, this updates the
    // melodies even from a mouse click, and no second call is needed.
    _currentArrangement->_setArrPitch(1);
    _currentArrangement->applyGlobalOffsetsToMelodies();
}

void SXSonopticApplication::setArrangementFormant(float formant) {
    if (_currentArrangement)
        _currentArrangement->_setArrFormant(formant);
}

double SXSonopticApplication::setPlayTempoFromBPM(double tempo) {
    const double ownTempo =
        _currentArrangement ? _currentArrangement->getTimeTrack()->getFirstBarPosition()->getTempo() : 0;
    // An absent arrangement gives an own tempo of 0 and also ends here, which protects both the
    // division and the calls below. The answer 0 tells the caller that nothing was set.
    if (ownTempo <= 0 || tempo <= 0)
        return 0;
    // The arrangement takes a factor of its own tempo, read from the first bar: 90 BPM asked of a
    // song at 120 gives 0.75.
    const double factor = tempo / ownTempo;
    _currentArrangement->setPlayTempo(factor);
    if (!isPointerAtWork())
        _currentArrangement->updateTempoAdaptedMelodies();
    return factor;
}

void SXSonopticApplication::resetPlayTempo() {
    if (!_currentArrangement)
        return;
    _currentArrangement->setPlayTempo(1);
    _currentArrangement->updateTempoAdaptedMelodies();
}

void SXSonopticApplication::resetTimeScaleKeepingPosition(bool inPlayRangeOnly) {
    constexpr double shortestRange = 0.1;
    ZKAudioTimeManager* timeManager = getTimeManager();
    const bool wasPlaying = timeManager->isPlaying();
    // The shortest range counts only when the change is limited to the play range: 4.00 to 4.05 s
    // is then refused. A transport that plays without being idle is not interrupted either.
    if (!_currentArrangement || (inPlayRangeOnly && getPlayRangeEnd() - getPlayRangeStart() < shortestRange) ||
        (wasPlaying && !timeManager->isIdle()))
        return;
    // Read before playback is stopped, as the heard time is wanted and not the position stored in
    // the arrangement.
    const double position = wasPlaying ? getTransportTime() : _currentArrangement->getArrCurrentPos();
    if (wasPlaying)
        stopPlaying();
    const SXTimeTrack* timeTrack = _currentArrangement->getTimeTrack();
    // The position is remembered in quanta, since the change to the notes may give the same
    // musical place another time. Turned back into seconds afterwards, it keeps the user at the
    // same place in the music.
    const int32_t quanta = timeTrack->getQuantaForTime(position);
    _currentArrangement->applyGlobalChangesToNotes(inPlayRangeOnly);
    setCurrentPosition(timeTrack->getTimeForQuanta(quanta));
    if (wasPlaying)
        timeManager->updateSyncMode();
}

void SXSonopticApplication::setTestParameter(int32_t index, float value) {
    if (_currentArrangement)
        _currentArrangement->setTestValue(index, value);
}

float SXSonopticApplication::getTestParameter(int32_t index) {
    return _currentArrangement ? _currentArrangement->getTestValue(index) : 0;
}

// -- As note views use it

bool SXSonopticApplication::isPlaying() { return getTimeManager()->isPlaying(); }

double SXSonopticApplication::getTransportTime() { return _songClock.getHeardTime(); }

void SXSonopticApplication::togglePlaying() {
    if (isPlaying())
        stopPlaying();
    else
        startPlaying();
}

void SXSonopticApplication::setPlayRange(double startTime, double endTime) {
    setTransportPlayRangeInSeconds(startTime, endTime);
}

bool SXSonopticApplication::canLocate() {
    // A playing transport can be located only while it is idle, the same condition under which
    // setPositionFromTimeTrackStart stops it.
    return getTimeManager()->applicationCanControlTransport() && (!isPlaying() || getTimeManager()->isIdle());
}

void SXSonopticApplication::locateToTime(double seconds) { setCurrentPositionAndScroll(seconds, true); }

void SXSonopticApplication::startScrubbing() { startPlayingWithMode(ZKAudioTimeManager::Scrubbing); }

// A preview is scrubbing under another name: this starts the mode, and setNotePreviewTime then
// moves the scrub target.
void SXSonopticApplication::startNotePreview() { startScrubbing(); }

void SXSonopticApplication::setNotePreviewTime(double seconds) { setScrubTarget(seconds); }

void SXSonopticApplication::closePendingEdits() { processPendingUpdates(); }

ZKList* SXSonopticApplication::getMidiOutputNames() {
    ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(ZKMidiPort::getOutputPorts()))
        names->addObject(port->getName());
    // The local reference ends with this method, so the list is left to the autorelease pool. A
    // caller that keeps it for longer has to retain it.
    return names.autorelease();
}

ZKList* SXSonopticApplication::getMidiReWireDeviceNames() {
    return ZKReWireAudioProcessor::updateAllMidiChannelNames();
}

ZKList* SXSonopticApplication::getTimeMap() { return _tempoRecording.lastAppliedBeats; }
