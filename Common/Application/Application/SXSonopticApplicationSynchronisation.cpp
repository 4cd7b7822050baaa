// Other machines that lead or follow by MIDI, and the tempo map that the user taps or takes from outside.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

#include <array>

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

void post(ZKString* name, ZKObject* sender) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(name, sender, nullptr, ZKPostNow);
}

} // namespace

// -- Leading and following

void SXSonopticApplication::setSyncMaster(bool isMaster) {
    // Setting the same value again ends here, so the MIDI connections are not torn down and
    // rebuilt for nothing.
    if (std::exchange(_synchronisation.isMaster, isMaster) == isMaster)
        return;
    // Runs before the notification, so that observers find the senders already renewed.
    updateSync();
    post("SXSyncMasterChangedNotification"_zk, this);
}

void SXSonopticApplication::setSyncSlave(bool isSlave) {
    // The counterpart of setSyncMaster; both flags may be set at once, and updateSync then builds
    // receivers as well as senders.
    if (std::exchange(_synchronisation.isSlave, isSlave) == isSlave)
        return;
    updateSync();
    post("SXSyncSlaveChangedNotification"_zk, this);
}

namespace {

// Data flows from the first argument to the second: an input port feeds the component, while an
// output port is fed by it.
void connect(ZKMidiComponent* component, ZKMidiPort* port) {
    if (port->isInput())
        ZKMidiConnection::connect(port, component);
    else
        ZKMidiConnection::connect(component, port);
}

/// In place of the old one; null where it is not wanted, or the user has chosen no port for it.
template <class Component>
ZKRef<Component> renew(Component* old, bool isWanted, ZKList* ports) {
    // The old component is disconnected even when no new one follows; this is how switching a flag
    // off ends the traffic.
    if (old)
        old->disconnectAll();
    if (!isWanted || !ports || ports->getCount() == 0)
        return nullptr;
    // A new component is made at each call, so settings given to the old one are lost and must be
    // set again by the caller.
    ZKRef<Component> component = ZKNew<Component>();
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(ports))
        connect(component, port);
    return component;
}

} // namespace

// Rebuilds all four MIDI clock and MTC components from the two flags and the ports in the
// preferences. The ports are read afresh at each run.
void SXSonopticApplication::updateSync() {
    ZKAudioTimeManager* timeManager = getTimeManager();
    // In any other client mode the existing components stay as they are, though the flags have
    // already changed.
    if (timeManager->getClientMode() != ZKAudioTimeManager::StandAlone)
        return;
    const bool leads = _synchronisation.isMaster;
    const bool follows = _synchronisation.isSlave;
    const auto getInputPorts = SXPreferences::getMidiInputPortsForKey;
    const auto getOutputPorts = SXPreferences::getMidiOutputPortsForKey;
    // Receivers depend on following and take input ports, senders depend on leading and take
    // output ports. The key names the other machine's role: the ports of the clock master are
    // those this application listens to.
    timeManager->setMidiClockReceiver(
        renew(timeManager->getMidiClockReceiver(), follows, getInputPorts("SXMidiClockMaster"_zk)));
    timeManager->setMidiClockSender(
        renew(timeManager->getMidiClockSender(), leads, getOutputPorts("SXMidiClockSlave"_zk)));
    timeManager->setMTCReceiver(renew(timeManager->getMTCReceiver(), follows, getInputPorts("SXMTCMaster"_zk)));
    timeManager->setMTCSender(renew(timeManager->getMTCSender(), leads, getOutputPorts("SXMTCSlave"_zk)));
    // The renewed receiver and sender know nothing of the user's choices, so these are handed over
    // again. Either is null when its role is off or no port is chosen.
    if (ZKMTCReceiver* receiver = timeManager->getMTCReceiver())
        receiver->setIgnoresHours(_synchronisation.ignoresHours);
    if (ZKMTCSender* sender = timeManager->getMTCSender())
        sender->setSmpteType(_synchronisation.smpteType);
}

// A product without a menu for it goes by the preferences alone.
int32_t SXSonopticApplication::getSmpteType() {
    return _menuItems.smpteTypes ? _synchronisation.smpteType : SXSettings::timeCodeType.get();
}

// The type is also the index of its menu item: type 2 checks the third item and clears the other
// three. The menu must have at least four items.
void SXSonopticApplication::setSmpteType(int32_t type) {
    _synchronisation.smpteType = type;
    if (ZKMenu* menu = _menuItems.smpteTypes)
        for (int32_t index = 0; index < 4; ++index)
            menu->getItemAtIndex(index)->setChecked(index == type);
    SXSettings::timeCodeType.set(type);
    // A sender already at work takes the type at once; one made later gets it from updateSync.
    if (ZKMTCSender* sender = getTimeManager()->getMTCSender())
        sender->setSmpteType(type);
    post("SXTimeDisplayModeChangedNotification"_zk, this);
}

// The value is kept in the member for updateSync, shown in the menu if there is one, stored in the
// settings and given to the receiver now in use.
void SXSonopticApplication::setSmpteIgnoresHours(bool ignoresHours) {
    _synchronisation.ignoresHours = ignoresHours;
    if (_menuItems.ignoreHours)
        _menuItems.ignoreHours->setChecked(ignoresHours);
    SXSettings::ignoresHoursOfTimeCode.set(ignoresHours);
    if (ZKMTCReceiver* receiver = getTimeManager()->getMTCReceiver())
        receiver->setIgnoresHours(ignoresHours);
}

// -- The play range

void SXSonopticApplication::setPlayRange(ZKAudioTimeStamp* start, ZKAudioTimeStamp* end) {
    // A call that comes in while locate is still at work is dropped, so a reaction to the new
    // range cannot set it again from within.
    if (_guards.isSettingPlayRange || isExporting())
        return;
    if (!getTimeManager()->applicationCanSetPlayRange()) {
        ZKLog("Sonoptic is not allowed to set the play range. %@", getTimeManager()->getStateDescription());
        return;
    }
    _guards.isSettingPlayRange = true;
    // Clears the guard however the function is left; if it stayed set, every later play range
    // would be ignored.
    const ZKScopeExit leave([this] { _guards.isSettingPlayRange = false; });
    getTimeManager()->locate(start, end);
}

// -- The tempo map from outside

bool SXSonopticApplication::isExternalTempoActive() {
    // Tapping is a flag kept here, while recording from a clock or host is known only by the time
    // manager's exclusive processing. Either one counts.
    return _tempoRecording.isTapping || getTimeManager()->isExclusiveProcessing();
}

bool SXSonopticApplication::isExternalTempoRecording() { return isExternalTempoActive(); }

void SXSonopticApplication::stopExternalTempo() {
    getTimeManager()->setExclusiveProcessing(false);
    _tempoRecording.isTapping = false;
    // Gives the cycle mode back to the transport. The returned beats are dropped, so whoever wants
    // them must call endTapping before this.
    endTapping();
    uncheckTempoRecordingItems();
    post("SXRecordingExternalTempoEnabledChangedNotification"_zk, this);
}

void SXSonopticApplication::toggleTempoRecording(ZKMenuItem* item, bool stretches) {
    // The time manager's state is what gets toggled; the menu item merely shows the result and may
    // be null.
    const bool records = !getTimeManager()->isExclusiveProcessing();
    getTimeManager()->setExclusiveProcessing(records);
    setAutostretchRecording(stretches);
    if (item)
        item->setChecked(records);
    post("SXRecordingExternalTempoEnabledChangedNotification"_zk, this);
}

void SXSonopticApplication::toggleTempoTapping() {
    _tempoRecording.isTapping = !_tempoRecording.isTapping;
    // Switched on during playback, listening begins at once; otherwise startTempoRecording begins
    // it with the next playback. Switching off drops the taps and restores the cycle mode.
    if (!_tempoRecording.isTapping)
        endTapping();
    else if (getTimeManager()->isPlaying())
        beginTapping();
    setAutostretchRecording(false);
    if (_menuItems.tempoFromTapping)
        _menuItems.tempoFromTapping->setChecked(_tempoRecording.isTapping);
    setTempoEditingByMovingBackground(true);
    post("SXRecordingExternalTempoEnabledChangedNotification"_zk, this);
}

// What is tapped goes straight through the song.
void SXSonopticApplication::beginTapping() {
    // A non-null list is the sign that taps are being listened to; handleTempoTapping and
    // endTapping both go by it.
    _tempoRecording.tappedBeats = ZKNew<ZKList>();
    _tempoRecording.tapQuanta = 0;
    // Must be read before the next line switches the cycle off, since endTapping restores from it.
    _tempoRecording.savedCycleMode = getTimeManager()->getCycleMode();
    giveCycleModeToTransport(false);
}

/// What was tapped; null when nobody has listened.
ZKRef<ZKList> SXSonopticApplication::endTapping() {
    // Taking the list out also ends listening. A second call finds null and leaves the cycle mode
    // alone, so callers need not check first.
    ZKRef<ZKList> beats = std::exchange(_tempoRecording.tappedBeats, nullptr);
    if (beats)
        giveCycleModeToTransport(_tempoRecording.savedCycleMode == 1);
    return beats;
}

// With each playback begins a new recording.
void SXSonopticApplication::startTempoRecording(ZKAudioTimeManager* timeManager) {
    // Set at each start, to true or false, so that the clock receiver keeps time stamps only for a
    // playback that records the tempo.
    if (ZKMidiClockReceiver* receiver = timeManager->getMidiClockReceiver())
        receiver->setRecordsTimeStamps(timeManager->isExclusiveProcessing());
    if (_tempoRecording.isTapping)
        beginTapping();
}

void SXSonopticApplication::finishTempoRecording(ZKAudioTimeManager* timeManager) {
    // The MTC receiver stops following in any case; what comes below concerns only a tempo
    // recorded from the MIDI clock.
    if (ZKMTCReceiver* receiver = timeManager->getMTCReceiver())
        receiver->stopFollowing();
    ZKMidiClockReceiver* receiver = timeManager->getMidiClockReceiver();
    if (!receiver || !timeManager->isExclusiveProcessing())
        return;
    // The stamps are taken while the receiver still records, and only then is recording switched
    // off. Keep this order.
    timeManager->setExclusiveProcessor(receiver->getRecordedTimeStamps());
    receiver->setRecordsTimeStamps(false);
}

void SXSonopticApplication::handleTempoTapping(int32_t quanta, double systemTime, int32_t kind) {
    const ZKAudioTimeManager* timeManager = getTimeManager();
    // Taps count only with an arrangement, a list begun by beginTapping and a running transport
    // that no other source synchronises. A tap of zero quanta would not advance the beat and is
    // ignored.
    if (!_currentArrangement || !_tempoRecording.tappedBeats || quanta == 0 || !timeManager->isPlaying() ||
        timeManager->getSyncMode() != ZKAudioTimeManager::Asynchronous)
        return;
    // The moment of the tap itself is converted, as handling may come later. If the clock has no
    // answer, the arrangement's current position stands in.
    const std::optional<double> songTime = _songClock.getSongTimeForSystemTime(systemTime);
    if (!songTime)
        ZKLog("handleTempoTapping: no valid time stamp!");
    const ZKRef<ZKAudioTimeStamp> tap = ZKNew<ZKAudioTimeStamp>();
    tap->setSongTime(songTime.value_or(_currentArrangement->getArrCurrentPos()));
    // The beat is the sum before this tap is added, so the first tap lies at the start. Three taps
    // of q quanta are placed at 0, q and 2q.
    tap->setBeat(SXGetQuarterNotesOfQuanta(_tempoRecording.tapQuanta));
    _tempoRecording.tappedBeats->addObject(tap);
    _tempoRecording.tapQuanta += quanta;
}

double SXSonopticApplication::getActionSystemTime(ZKAction* action) {
    // The time carried by the action is preferred, being nearer to the event; without one, the
    // present moment is used.
    auto* time = action->getUserInfo()->getObjectForKey<ZKNumber>("ZKAudioSystemTimeKey"_zk);
    return time ? time->getDoubleValue() : ZKAudioTimeManager::getCurrentSystemTime();
}

void SXSonopticApplication::setTempoEditingByMovingBackground(bool edits) {
    SXZoroView* view = getCurrentZoroView();
    if (!view)
        return;
    view->setEditsTimeTrack(edits);
    view->setNeedsDisplay();
}

// -- The menu items by which the user chooses where the tempo comes from

namespace {

// Entries may be null where the menu lacks an item, so both users of the list test each one. A new
// tempo source belongs here too, or stopExternalTempo would leave its item checked.
std::array<ZKMenuItem*, 5> getTempoItems(const SXMainMenuItems& items) {
    return {items.tempoFromClock, items.tempoFromClockWithStretch, items.tempoFromHost, items.tempoFromHostWithStretch,
            items.tempoFromTapping};
}

} // namespace

bool SXSonopticApplication::isOtherTempoRecordingItemChecked(ZKMenuItem* item) {
    // The given item is left out of the search, so its own check mark never counts as another
    // recording.
    return std::ranges::any_of(getTempoItems(_menuItems),
                               [item](ZKMenuItem* other) { return other && other != item && other->isChecked(); });
}

void SXSonopticApplication::uncheckTempoRecordingItems() {
    for (ZKMenuItem* item : getTempoItems(_menuItems))
        if (item)
            item->setChecked(false);
}
