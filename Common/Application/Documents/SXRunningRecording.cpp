/*
 * Keeps a recording from being ended unnoticed by work that stops the song. The functions build on
 * each other: one asks about a given arrangement, one does so for the current arrangement only
 * while another machine leads, and the last wraps work in that question and afterwards sets the
 * song going again.
 */
#include "Common/Application/Documents/SXRunningRecording.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Platform/CrashedThreads.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <algorithm>

namespace {

// The mode alone is not enough: at least one track has to be capturing as well.
bool isBeingRecorded(SXArrangement* arrangement) {
    ZKAudioMixer* mixer = arrangement ? arrangement->getAudioMixer() : nullptr;
    if (!mixer || mixer->getRecordingMode() != ZKAudioMixer::PunchRecording)
        return false;
    const ZKEach<ZKAudioMixerTrack> tracks(mixer->getTracks());
    return std::ranges::any_of(tracks, [](ZKAudioMixerTrack* track) { return track->isCapturing(); });
}

} // namespace

bool SXEndRunningRecording(SXArrangement* arrangement) {
    constexpr int32_t endRecording = 0;
    if (!isBeingRecorded(arrangement))
        return true;
    const auto translate = [](const char* text) { return ZKLocalizedString(text, "Application"); };
    if (ZKApplication::getApplication()->runAlertPanel(translate("Recording"),
                                                       translate("This arrangement is being recorded."),
                                                       translate("End Recording"), translate("Cancel")) != endRecording)
        return false;
    // Stopping comes first, then the notifications still queued are delivered here, before the
    // caller goes on to close the phrase.
    ZKAudioTimeManager::getDefaultTimeManager()->stop();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); // the user hears what it lacks while he can
    return true;
}

namespace {

bool isLedByMachine() {
    return !ZKAudioTimeManager::getDefaultTimeManager()->applicationCanControlTransport() &&
           !platform::hasThreadCrashed();
}

/// Time code starts the song again by itself, but a clock that runs doesn't.
bool canFollowClock() {
    // A clock receiver has to be there and running, with no time code being followed.
    const ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKMidiClockReceiver* clock = timeManager->getMidiClockReceiver();
    const ZKMTCReceiver* timeCode = timeManager->getMTCReceiver();
    return clock && clock->isRunning() && !(timeCode && timeCode->isFollowing());
}

} // namespace

bool SXEndRecordingAlongMachine() {
    return !isLedByMachine() || SXEndRunningRecording(SXCurrentWork::get()->getCurrentArrangement());
}

bool SXWorkBesideMachine(const std::function<bool()>& work) {
    // Noted before the work, which may stop the song or change the current document. Null means
    // that nothing is to be started again.
    const ZKRef<SXArrangementDocument> song =
        isLedByMachine() && canFollowClock() ? SXCurrentWork::get()->getCurrentDocument() : nullptr;
    if (!SXEndRecordingAlongMachine())
        return false;
    // Set up after the question, so a refusal restarts nothing. It runs however the work ends,
    // even by an exception, and tests anew because the document or the clock may have changed. The
    // call is shielded because an exception leaving a destructor would end the program.
    const ZKScopeExit end([&] {
        if (song && song == SXCurrentWork::get()->getCurrentDocument() && canFollowClock())
            ZKCallWithoutRaising([] { SXSongTransport::get()->goOnAlongMachine(); });
    });
    return work();
}
