// Other machines that lead or follow by MIDI, and the tempo map that the user taps or takes from outside.

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Transport/SXSongRecorder.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXLocatorHold.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerDevice.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

#include <algorithm>

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

// Sent at once unless a style is given; at the end of a playback the caller waits until the
// application is idle.
void post(ZKString* name, int32_t style = ZKPostNow) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(name, ZKApplication::getApplication(), nullptr, style);
}

void postTempoRecordingDidChange(int32_t style = ZKPostNow) {
    post("SXRecordingExternalTempoEnabledChangedNotification"_zk, style);
}

} // namespace

// -- Leading and following

void SXSongRecorder::setSyncMaster(bool isMaster) {
    // The exchange returns the former value, so setting the same one again neither cuts the
    // connections nor tells anybody.
    if (std::exchange(_isSyncMaster, isMaster) == isMaster)
        return;
    // The connections are changed before the notification, so that whoever listens finds them as
    // they are now.
    updateLeading();
    post("SXSyncMasterChangedNotification"_zk);
}

void SXSongRecorder::setSyncSlave(bool isSlave) {
    if (std::exchange(_isSyncSlave, isSlave) == isSlave)
        return;
    updateFollowing();
    post("SXSyncSlaveChangedNotification"_zk);
}

namespace {

// The direction follows from the port: an input port feeds the component, which in turn feeds an
// output port. Asking first whether the one already reaches the other lets connectSyncPorts be
// called again without doubling a connection.
void connect(ZKMidiComponent* component, ZKMidiPort* port) {
    ZKMidiComponent* source = port->isInput() ? port : component;
    ZKMidiComponent* destination = port->isInput() ? component : port;
    if (!source->reachesComponent(destination))
        ZKMidiConnection::connect(source, destination);
}

/// The present one with the ports that it lacks, or a new one; null where the user has chosen no port for it.
template <class Component>
ZKRef<Component> complete(Component* present, ZKList* ports) {
    // A component is created only for a list with ports in it, so connect never gets null: where
    // nothing was created, the loop has nothing to go through.
    ZKRef<Component> component = present;
    if (!component && ports && ports->getCount() > 0)
        component = ZKNew<Component>();
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(ports))
        connect(component, port);
    return component;
}

void disconnect(ZKMidiComponent* component) {
    if (component)
        component->disconnectAll();
}

} // namespace

void SXSongRecorder::updateFollowing() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // Under a host, the host leads, and MIDI connections are left alone; updateLeading and
    // connectSyncPorts keep to the same rule.
    if (timeManager->getClientMode() != ZKAudioTimeManager::StandAlone)
        return;
    if (timeManager->isPlaying() && timeManager->getSyncMode() == ZKAudioTimeManager::Synchronous)
        timeManager->stop(); // nobody would hear any more how the song goes on, nor when it ends
    // connectSyncPorts only adds. Ports that are no longer chosen go away because the old
    // receivers are cut off and dropped here, and new ones are built from the present choice.
    disconnect(timeManager->getMidiClockReceiver());
    disconnect(timeManager->getMTCReceiver());
    timeManager->setMidiClockReceiver(nullptr);
    timeManager->setMTCReceiver(nullptr);
    connectSyncPorts();
}

void SXSongRecorder::updateLeading() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    if (timeManager->getClientMode() != ZKAudioTimeManager::StandAlone)
        return;
    // As in updateFollowing, but the song need not stop: it does not depend on those that follow
    // it. The receivers stay and keep what they are connected to.
    disconnect(timeManager->getMidiClockSender());
    disconnect(timeManager->getMTCSender());
    timeManager->setMidiClockSender(nullptr);
    timeManager->setMTCSender(nullptr);
    connectSyncPorts();
}

void SXSongRecorder::connectSyncPorts() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    if (timeManager->getClientMode() != ZKAudioTimeManager::StandAlone)
        return;
    // With the switch off there are no ports, so nothing new is created. A component that is still
    // there is kept all the same; removing it is left to updateFollowing and updateLeading.
    const auto getInputPorts = [this](ZKString* key) {
        return _isSyncSlave ? SXPreferences::getMidiInputPortsForKey(key) : nullptr;
    };
    const auto getOutputPorts = [this](ZKString* key) {
        return _isSyncMaster ? SXPreferences::getMidiOutputPortsForKey(key) : nullptr;
    };
    timeManager->setMidiClockReceiver(
        complete(timeManager->getMidiClockReceiver(), getInputPorts("SXMidiClockMaster"_zk)));
    timeManager->setMidiClockSender(complete(timeManager->getMidiClockSender(), getOutputPorts("SXMidiClockSlave"_zk)));
    timeManager->setMTCReceiver(complete(timeManager->getMTCReceiver(), getInputPorts("SXMTCMaster"_zk)));
    timeManager->setMTCSender(complete(timeManager->getMTCSender(), getOutputPorts("SXMTCSlave"_zk)));
    // Handed over at every call, since the receiver or the sender may just have been created and
    // would not know the user's settings.
    if (ZKMTCReceiver* receiver = timeManager->getMTCReceiver())
        receiver->setIgnoresHours(smpteIgnoresHours());
    if (ZKMTCSender* sender = timeManager->getMTCSender())
        sender->setSmpteType(getSmpteType());
}

int32_t SXSongRecorder::getSmpteType() { return SXSettings::timeCodeType.get(); }

void SXSongRecorder::setSmpteType(int32_t type) {
    // Stored for senders that are created later, then given to the one that is running, which
    // needs no new connection for it.
    SXSettings::timeCodeType.set(type);
    synchronisationDidChange();
    if (ZKMTCSender* sender = getTimeManager()->getMTCSender())
        sender->setSmpteType(type);
    post("SXTimeDisplayModeChangedNotification"_zk);
}

bool SXSongRecorder::smpteIgnoresHours() const { return SXSettings::ignoresHoursOfTimeCode.get(); }

void SXSongRecorder::setSmpteIgnoresHours(bool ignoresHours) {
    SXSettings::ignoresHoursOfTimeCode.set(ignoresHours);
    synchronisationDidChange();
    if (ZKMTCReceiver* receiver = getTimeManager()->getMTCReceiver())
        receiver->setIgnoresHours(ignoresHours);
}

// -- The tempo map from outside

bool SXSongRecorder::isExternalTempoActive() {
    // Taps are kept track of here, while recording from a clock is a state of the time manager.
    // Either one makes the tempo count as coming from outside.
    return _tempoRecording.isTapping || getTimeManager()->isExclusiveProcessing();
}

bool SXSongRecorder::isExternalTempoRecording() { return isExternalTempoActive(); }

void SXSongRecorder::stopExternalTempo() {
    getTimeManager()->setExclusiveProcessing(false);
    _tempoRecording.isTapping = false;
    // Its result is dropped, so beats tapped so far are thrown away. The call is still needed, as
    // it gives the cycle back.
    endTapping();
    uncheckTempoRecordingItems();
    postTempoRecordingDidChange();
}

void SXSongRecorder::toggleTempoRecording(ZKMenuItem* item, bool stretches) {
    // The state of the time manager decides, not that of the menu item, which may be missing.
    const bool records = !getTimeManager()->isExclusiveProcessing();
    if (SXZoroView* view = records ? _work.getCurrentZoroView() : nullptr)
        view->timeTrackWillChange(); // what is recorded belongs to the times that are heard
    getTimeManager()->setExclusiveProcessing(records);
    setAutostretchRecording(stretches);
    if (item)
        item->setChecked(records);
    postTempoRecordingDidChange();
}

void SXSongRecorder::toggleTempoTapping() {
    _tempoRecording.isTapping = !_tempoRecording.isTapping;
    // Switched off while the song plays, the taps are discarded; those of a playback that runs to
    // its end are taken by finishTempoTapping.
    if (!_tempoRecording.isTapping)
        endTapping();
    else if (getTimeManager()->isPlaying())
        beginTapping();
    setAutostretchRecording(false);
    synchronisationDidChange();
    setTempoEditingByMovingBackground(true);
    postTempoRecordingDidChange();
}

// What is tapped goes straight through the song.
void SXSongRecorder::beginTapping() {
    // The presence of this list means that somebody is listening: handleTempoTapping ignores taps
    // without it, and endTapping then leaves the cycle alone.
    _tempoRecording.tappedBeats = ZKNew<ZKList>();
    _tempoRecording.tapQuanta = 0;
    // Remembered before the cycle is switched off. A cycle would lead the song time back while the
    // beats go on rising, and the two would no longer make a tempo map.
    _tempoRecording.savedCycleMode = getTimeManager()->getCycleMode();
    giveCycleModeToTimeManager(false);
}

/// What was tapped; null when nobody has listened.
ZKRef<ZKList> SXSongRecorder::endTapping() {
    // Emptying the member in the same step makes a second call harmless: it returns null and does
    // not touch the cycle mode.
    ZKRef<ZKList> beats = std::exchange(_tempoRecording.tappedBeats, nullptr);
    if (beats)
        giveCycleModeToTimeManager(_tempoRecording.savedCycleMode == 1);
    return beats;
}

void SXSongRecorder::handleTempoTapping(int32_t quanta, double systemTime, int32_t kind) {
    const ZKAudioTimeManager* timeManager = getTimeManager();
    // A tap counts only while the song plays by its own clock and somebody listens. One without a
    // length would put the next tap on the same beat.
    if (!getArrangement() || !_tempoRecording.tappedBeats || quanta == 0 || !timeManager->isPlaying() ||
        timeManager->getSyncMode() != ZKAudioTimeManager::Asynchronous)
        return;
    // The moment of the tap itself is looked up, as the event may be handled some time later.
    // Before a buffer has told its time there is no answer, and the arrangement's current position
    // stands in.
    const std::optional<double> songTime = getSongClock().getSongTimeForSystemTime(systemTime);
    if (!songTime)
        ZKLog("handleTempoTapping: no valid time stamp!");
    const ZKRef<ZKAudioTimeStamp> tap = ZKNew<ZKAudioTimeStamp>();
    tap->setSongTime(songTime.value_or(getArrangement()->getArrCurrentPos()));
    // The beat is set before the length is added, since the length reaches from this tap to the
    // next. Tapping quarter notes gives the beats 0, 1 and 2.
    tap->setBeat(SXGetQuarterNotesOfQuanta(_tempoRecording.tapQuanta));
    _tempoRecording.tappedBeats->addObject(tap);
    _tempoRecording.tapQuanta += quanta;
}

double SXSongRecorder::getActionSystemTime(ZKAction* action) {
    // An action that carries its own time is more exact than the present moment, which includes
    // the delay until it is handled.
    auto* time = action->getUserInfo()->getObjectForKey<ZKNumber>("ZKAudioSystemTimeKey"_zk);
    return time ? time->getDoubleValue() : ZKAudioTimeManager::getCurrentSystemTime();
}

void SXSongRecorder::setTempoEditingByMovingBackground(bool edits) {
    SXZoroView* view = _work.getCurrentZoroView();
    if (!view)
        return;
    view->setEditsTimeTrack(edits);
    view->updateTimeGridDisplay();
}

// -- Before the song plays, and when it has stopped

// With each playback begins a new recording.
void SXSongRecorder::startTempoRecording(ZKAudioTimeManager* timeManager) {
    // Set both ways, so that a receiver does not go on collecting from an earlier playback when
    // nothing is to be recorded now.
    if (ZKMidiClockReceiver* receiver = timeManager->getMidiClockReceiver())
        receiver->setRecordsTimeStamps(timeManager->isExclusiveProcessing());
    if (_tempoRecording.isTapping)
        beginTapping();
}

void SXSongRecorder::finishTempoRecording(ZKAudioTimeManager* timeManager) {
    // Comes before the early return, because following time code ends with the playback whether or
    // not a clock was recorded.
    if (ZKMTCReceiver* receiver = timeManager->getMTCReceiver())
        receiver->stopFollowing();
    ZKMidiClockReceiver* receiver = timeManager->getMidiClockReceiver();
    if (!receiver || !timeManager->isExclusiveProcessing())
        return;
    // The time manager keeps the beats until finishRecordingFromClock fetches them, after the song
    // has stopped. They are handed over before the receiver is told to stop recording.
    timeManager->setExclusiveProcessor(receiver->getRecordedTimeStamps());
    receiver->setRecordsTimeStamps(false);
}

void SXSongRecorder::finishRecordingFromClock() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // Read before the processing is switched off below, as it decides on both the stretching and
    // the notification.
    const bool wasRecording = timeManager->isExclusiveProcessing();
    const bool hasHost = timeManager->getClientMode() != ZKAudioTimeManager::StandAlone;
    if (const ZKRef<ZKList> beats = timeManager->getExclusiveProcessor(); beats && getArrangement()) {
        ZKBeginDeviceStep(); // the machine may have stopped the song, and then no event of the user ends the step
        // Beats from a host for which nobody had switched on recording stretch the notes in any
        // case. Otherwise the choice made in toggleTempoRecording holds.
        takeTempoFromBeats(beats, hasHost ? SXTimingFromBeatStamps : SXTimingFromClockTicks,
                           hasHost && !wasRecording ? true : _tempoRecording.stretches);
    }
    // Also switched off when no beats came, so that each recording of the tempo lasts for one
    // playback.
    timeManager->setExclusiveProcessing(false);
    if (wasRecording && getArrangement())
        postTempoRecordingDidChange(ZKPostWhenIdle);
}

// Behind them, the song goes on in the bars that it has.
void SXSongRecorder::tellThatTapsDoNotFit() {
    ZKString* message = ZKLocalizedString("The tempo that you tapped was not taken, as the last beat lies too far from "
                                          "where the following bars have it. Please tap every beat, or go on beyond "
                                          "the last change of tempo.",
                                          "Application");
    ZKRecordingProblem{message}.post(getArrangement());
}

void SXSongRecorder::tellThatTapsHaveNoKey() {
    ZKString* message = ZKLocalizedString("Nothing was tapped, as there is no key for it. Please choose one for \"Tap "
                                          "Quarter Note\" in the preferences, under \"Short Cuts\".",
                                          "Application");
    ZKRecordingProblem{message}.post(getArrangement());
}

namespace {

/// On the keyboard, or on a controller that is in use.
bool hasKeyForAction(ZKString* name) {
    // A key on the computer is enough; the controllers are searched only if there is none. One
    // that is loaded but disabled does not count.
    return ZKShortCutHandler::getSharedShortCutHandler()->getKeyForAction(name) ||
           std::ranges::any_of(ZKEach<ZKMidiDevice>(ZKMidiDevice::getLoadedDevices()), [name](ZKMidiDevice* device) {
               const auto* controller = ZKCast<ZKMidiControllerDevice>(device);
               return controller && ZKMidiDevice::isDeviceEnabled(device) && controller->hasRowForAction(name);
           });
}

// One of the four note lengths will do, as taps of each of them can give a tempo.
bool hasKeyForTapping() {
    return std::ranges::any_of(
        std::initializer_list<ZKString*>{"SXTempoTappingHalfBeatAction"_zk, "SXTempoTappingQuarterBeatAction"_zk,
                                         "SXTempoTappingEighthBeatAction"_zk, "SXTempoTappingSixteenthBeatAction"_zk},
        hasKeyForAction);
}

} // namespace

void SXSongRecorder::finishTempoTapping() {
    // Ends the listening in every case, also without an arrangement, so that the cycle comes back.
    const ZKRef<ZKList> beats = endTapping();
    if (!beats || !getArrangement())
        return;
    const bool followsScrubbing = getTimeManager()->getSyncMode() == ZKAudioTimeManager::Scrubbing;
    if (beats->getCount() > 0) {
        ZKBeginDeviceStep();
        // After scrubbing, the notes stretch with the taps; otherwise they keep their times and
        // get new places in the bars.
        const bool isTaken = takeTempoFromBeats(
            beats, followsScrubbing ? SXTimingFromTappedBeats : SXTimingFromBeatSequence, followsScrubbing);
        // A single tap has no distance to another and so gives no tempo. It is passed over without
        // a message.
        if (!isTaken && beats->getCount() > 1)
            tellThatTapsDoNotFit();
        // Kept for getTimeMap, which hands out this list. Taps from scrubbing leave the former one
        // in place.
        if (!followsScrubbing)
            _tempoRecording.lastAppliedBeats = beats;
    } else if (!followsScrubbing && !hasKeyForTapping()) {
        tellThatTapsHaveNoKey();
    }
    // Tapping lasts for one playback and has to be switched on again for the next.
    _tempoRecording.isTapping = false;
    postTempoRecordingDidChange(ZKPostWhenIdle);
}

// There must be a current arrangement, which the callers here check. The beats pass from here to
// the arrangement whether they were tapped, recorded from a clock or given by a host.
bool SXSongRecorder::takeTempoFromBeats(ZKList* beats, int32_t source, bool stretches) {
    bool isTaken = false;
    SXEditAssistantPanel::workWithoutPreview([&, this] {
        if (SXZoroView* view = _work.getCurrentZoroView())
            view->timeTrackWillChange();
        // Lives until the end of the block, so it spans the rebuilding and the notice to the
        // document.
        const SXLocatorHold hold(getArrangement(), !stretches, _work.getTimeDisplayMode() == SXZoroView::BarsAndBeats);
        // The choice of the last argument is what stretching means here: either the notes move
        // with the new tempo map, or their places in the score are found anew.
        isTaken = getArrangement()->rebuildTimeScaleFromTimingEvents(
            beats, source, 1, 1, stretches ? SXArrangement::MoveNotes : SXArrangement::FindScorePositions);
        // A refusal changes no tempo, so the document is not told and no undo step gets a name.
        // The caller learns of it by the result.
        if (!isTaken)
            return;
        if (SXArrangementDocument* document = _work.getCurrentDocument())
            document->postTimeScaleChange();
        _work.nameUndoStep("Changing Tempo");
    });
    return isTaken;
}
