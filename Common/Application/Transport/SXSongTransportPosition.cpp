// Where the song stands, and which part of it is played.

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/Mixer/ZKAudioMixerPicture.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <limits>

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

ZKAudioTimeStamp* stampOf(double seconds) { return ZKAudioTimeStamp::createWithSongTime(seconds); }

} // namespace

// -- Position

double SXSongTransport::getCurrentPosition() const {
    // A standing song is where the arrangement says. While it plays, or without an arrangement,
    // the heard time of the song clock counts instead, so a position set during playing is stored
    // but not returned from here.
    const SXArrangement* arrangement = getArrangement();
    if (arrangement && !getTimeManager()->isPlaying())
        return arrangement->getArrCurrentPos();
    return _songClock.getHeardTime();
}

void SXSongTransport::setCurrentPosition(double time) { setCurrentPositionAndScroll(time, false); }

void SXSongTransport::setCurrentPositionAndScroll(double time, bool scrolls) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    // Stored before the view is refreshed, so that the view can draw the new position. It is
    // stored without a view as well, and the time is not limited to any range.
    arrangement->_setArrCurrentPos(time);
    SXZoroView* view = _work.getCurrentZoroView();
    if (!view)
        return;
    view->refreshPlayPosition();
    if (scrolls)
        view->scrollToShowTime(time);
}

// Counts from the stored position even while the song plays, when getCurrentPosition would give
// the heard time.
void SXSongTransport::moveCurrentPosition(double difference) {
    if (const SXArrangement* arrangement = getArrangement())
        setCurrentPosition(arrangement->getArrCurrentPos() + difference);
}

void SXSongTransport::setPositionFromTimeTrackStart(double offset) {
    const SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    // As the song plays at this point, stopPlaying only stops it and does not send the position
    // back. With a first bar at 2 seconds, an offset of 3 then leads to 5.
    if (getTimeManager()->isPlaying() && getTimeManager()->isIdle())
        stopPlaying();
    setCurrentPositionAndScroll(arrangement->getTimeTrack()->getFirstBarPosition()->getExternalTime() + offset, true);
}

// locateToTime does not ask this itself, so its callers have to.
bool SXSongTransport::canLocate() {
    return getTimeManager()->applicationCanControlTransport() && !isRecordingSound() &&
           (!isPlaying() || getTimeManager()->isIdle());
}

void SXSongTransport::locateToTime(double seconds) { setCurrentPositionAndScroll(seconds, true); }

double SXSongTransport::getTransportTime() { return _songClock.getHeardTime(); }

double SXSongTransport::getNextSongTime() { return _songClock.getNextSongTime(); }

// Makes a new stamp with each call. The null answer also serves stopAfterWinding as its test for
// playing.
ZKAudioTimeStamp* SXSongTransport::getPlayingTimeStamp() {
    return getTimeManager()->isPlaying() ? ZKAudioTimeStamp::createWithSongTime(getPlayingSongTime()) : nullptr;
}

double SXSongTransport::getPlayingSongTime() { return _songClock.getSongTime(); }

// -- Play range and loop. The transport does not hear of its own changes of the time manager's cycle.

double SXSongTransport::getPlayRangeStart() {
    const SXArrangement* arrangement = getArrangement();
    return arrangement ? arrangement->getArrPlayRangeStartPos() : 0;
}

double SXSongTransport::getPlayRangeEnd() {
    const SXArrangement* arrangement = getArrangement();
    return arrangement ? arrangement->getArrPlayRangeEndPos() : 0;
}

void SXSongTransport::setPlayRange(double start, double end, bool snaps) {
    if (SXArrangement* arrangement = getArrangement())
        arrangement->setPlayRange(snaps ? SXArrangement::SXSnapToBars : SXArrangement::SXDoNotSnap, start, end, true);
}

void SXSongTransport::setPlayRangeStart(double time) {
    if (SXArrangement* arrangement = getArrangement())
        arrangement->setPlayRangeStartTime(time);
}

void SXSongTransport::setPlayRangeEnd(double time) {
    if (SXArrangement* arrangement = getArrangement())
        arrangement->setPlayRangeEndTime(time);
}

bool SXSongTransport::getLoopMode() { return getArrangement() && getArrangement()->getArrLoopMode(); }

void SXSongTransport::setLoopMode(bool loops) {
    if (!getArrangement())
        return;
    getArrangement()->setLoopMode(loops);
    // The arrangement keeps the wish in any case, but during a recording the time manager is told
    // not to cycle. The range goes first, so that the cycle has its new bounds when the mode is
    // switched on.
    if (!_guards.isCycleLocked) {
        giveCycleRangeToTimeManager();
        giveCycleModeToTimeManager(loops && !isRecordingSound());
    }
    resyncPlaybackIfPlaying();
}

void SXSongTransport::giveCycleRangeToTimeManager() {
    // Holds until the end of the scope, and so covers anything that setCycleRange reports back
    // from within the call.
    const ZKScopedValue changing(_guards.isChangingCycle, true);
    getTimeManager()->setCycleRange(stampOf(getPlayRangeStart()), stampOf(getPlayRangeEnd()));
}

void SXSongTransport::giveCycleModeToTimeManager(bool loops) {
    const ZKScopedValue changing(_guards.isChangingCycle, true);
    getTimeManager()->setCycleMode(loops ? 1 : 0);
}

namespace {

/// A take between the locators goes along with them, as far as it is still to come: it has no gaps, and doesn't begin
/// anew once it has ended.
void movePunchRange(ZKAudioMixer* mixer, double start, double end, double now) {
    constexpr double reaction = 0.25; // seconds, for the buffer that is on its way
    // Shortened by the reaction time, so that a take counts as over a little early. If
    // recordedMargin were 1, a take from 10 to 20 would count as begun after 8.75 and as over
    // after 20.75. From then on that bound stays where it was.
    constexpr double margin = ZKAudioPunchRange::recordedMargin - reaction;
    constexpr double shortestRange = 0.1; // for the mixer, which records all where there is none
    if (!mixer->hasPunchRange())
        return;
    const ZKAudioTimeStamp* punchIn = mixer->getPunchInTimeStamp();
    const ZKAudioTimeStamp* punchOut = mixer->getPunchOutTimeStamp();
    // A missing bound becomes infinite, so the comparisons below need no special case. An absent
    // start always counts as begun and an absent end is kept, so neither is ever set in the mixer.
    const double formerStart = punchIn ? punchIn->getSongTime() : -std::numeric_limits<double>::infinity();
    const double formerEnd = punchOut ? punchOut->getSongTime() : std::numeric_limits<double>::infinity();
    const bool isOver = now > formerEnd + margin;
    const bool hasBegun = now > formerStart - ZKAudioPunchRange::recordedMargin - reaction;
    const double newStart = hasBegun ? formerStart : start;
    // The end cannot move into what has already been played: with the song at 15 and the locator
    // dragged to 12, the take ends at 15.
    const double newEnd = isOver || !punchOut ? formerEnd : std::max(end, now);
    if (newEnd - newStart <= shortestRange) // as one that is just being drawn
        return;
    // It is none in between, either.
    if (newEnd > formerEnd)
        mixer->setPunchOutTimeStamp(stampOf(newEnd));
    // A later end is set before the start and an earlier one after it. Moving 10 to 20 onto 30 to
    // 40 passes through 10 to 40; with the start first it would be 30 to 20, which is no range.
    // Moving back from 30 to 40 onto 10 to 20 passes through 10 to 40 as well.
    if (newStart != formerStart)
        mixer->setPunchInTimeStamp(stampOf(newStart));
    if (newEnd < formerEnd)
        mixer->setPunchOutTimeStamp(stampOf(newEnd));
}

} // namespace

void SXSongTransport::updateCycleFromPlayRange() {
    if (getArrangement() && !_guards.isCycleLocked)
        giveCycleRangeToTimeManager();
    // The cycle lock holds back only the cycle; the punch range of a running recording still
    // follows the locators.
    if (getArrangement() && isRecordingSound())
        movePunchRange(getArrangement()->getAudioMixer(), getPlayRangeStart(), getPlayRangeEnd(), getPlayingSongTime());
    resyncPlaybackIfPlaying();
}

void SXSongTransport::giveRangesToTimeManager() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // The handlers are called directly, as though the time manager had just reported changes, so
    // its ranges reach the new arrangement without waiting for the next report.
    if (timeManager->getClientMode() == ZKAudioTimeManager::ReWire2Client) {
        audioTimeManagerDidChangeCycleRange(timeManager);
        audioTimeManagerDidChangeCycleMode(timeManager);
        audioTimeManagerDidChangePlayRange(timeManager);
        return;
    }
    // The arrangement is used without a test, so there must be a current one. The null end leaves
    // the playing open, and only the cycle is bounded.
    setPlayRange(stampOf(getArrangement()->getArrCurrentPos()), nullptr);
    giveCycleRangeToTimeManager();
    giveCycleModeToTimeManager(getArrangement()->getArrLoopMode());
}

void SXSongTransport::resyncPlaybackIfPlaying() {
    SXArrangementDocument* document = _work.getCurrentDocument();
    // The chains are rebuilt only while the song plays; for a standing song nothing is done here.
    if (document && getTimeManager()->isPlaying())
        document->rebuildPlayChains();
}

// -- Click

bool SXSongTransport::isClickActive() {
    return getArrangement() && getArrangement()->getTimeTrack()->getClickPlaySegment()->get().isEnabled;
}

void SXSongTransport::setClickActive(bool isActive) {
    if (SXArrangement* arrangement = getArrangement())
        arrangement->setClickActive(isActive);
}

// -- What the transport plays next

void SXSongTransport::setPlayRange(ZKAudioTimeStamp* start, ZKAudioTimeStamp* end) {
    // locate may report a changed play range before it returns, and a handler that sets the range
    // in turn would come back here; the flag breaks that circle. During an export the range stays
    // as it was set for it.
    if (_guards.isSettingPlayRange || isExporting())
        return;
    if (!getTimeManager()->applicationCanSetPlayRange()) {
        ZKLog("Sonoptic is not allowed to set the play range. %@", getTimeManager()->getStateDescription());
        return;
    }
    const ZKScopedValue setting(_guards.isSettingPlayRange, true);
    getTimeManager()->locate(start, end);
}

// Both ends become stamps, so the range is always bounded here. An open end needs the null of the
// other form, as in setTransportStartToCurrentPosition.
void SXSongTransport::setTransportPlayRangeInSeconds(double start, double end) {
    setPlayRange(stampOf(start), stampOf(end));
}

void SXSongTransport::setPlayRange(double startTime, double endTime) {
    setTransportPlayRangeInSeconds(startTime, endTime);
}

void SXSongTransport::setTransportStartToCurrentPosition() {
    const SXArrangement* arrangement = getArrangement();
    // Left out during playing, since locating would then change the range of the song that sounds.
    if (arrangement && !getTimeManager()->isPlaying())
        setPlayRange(stampOf(arrangement->getArrCurrentPos()), nullptr);
}
