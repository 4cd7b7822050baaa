#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Transport/SXSongRecorder.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKAudio/Midi/ZKMidiDeviceInput.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXRemoteMixerCtrl)
    .field<&SXRemoteMixerCtrl::_userActions>("_userActions")
    .field<&SXRemoteMixerCtrl::_midiChannel>("_midiChannel");

namespace {

ZKNotificationCenter* getNotificationCenter() { return ZKNotificationCenter::getDefaultCenter(); }

/// What stands in archives for a key without an action.
ZKString* getNoActionName() { return "SXNoUserActionAssigned"_zk; }

} // namespace

// -- Its life

void SXRemoteMixerCtrl::initObject() {
    Inherited::initObject();
    setDefaults();
    _userActions = ZKNew<ZKList>();
    completeUserActions();
    _faders.resize(_faderCount);
    _encoders.resize(_encoderCount);
    _ledStates.resize(_ledCount);
    _display.setSize(_displayRowCount * _displayColumnCount, _displayCellWidth);
    resetSurfaceState();
}

void SXRemoteMixerCtrl::releaseObjects() {
    for (ZKRef<ZKTimer>* timer : {&_temporaryTextTimer, &_faderTimer, &_timeDisplayTimer})
        stopTimer(*timer);
    if (ZKAudioMixer* mixer = getMixer())
        mixer->removeObserverForChangeNotifications(this);
    _arrangement = nullptr;
    Inherited::releaseObjects();
}

void SXRemoteMixerCtrl::start() {
    disconnect();
    if (!getMidiSourceIdentifier() || !getMidiDestinationIdentifier())
        return;
    for (SXRemoteMixerCtrl* other : findOthersForDesk())
        other->disconnect();
    _isRunning = true;
    getNotifications().observe(this);
    readTimeDisplayMode();
    connect();
    followApplication();
    if (ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        playingStarted();
}

void SXRemoteMixerCtrl::connect() {
    openPorts();
    _werePortsThere = arePortsThere();
    _sourceQueue->setPostsNotification(true);
    getNotificationCenter()->addObserver(this, ZKMidiQueue::getDidReceiveEventsNotificationName(), _sourceQueue);
    sendConnectionQuery();
    resetSurfaceState();
}

void SXRemoteMixerCtrl::stop() {
    if (!isRunning())
        return;
    disconnect();
    if (const std::vector<SXRemoteMixerCtrl*> others = findOthersForDesk(); !others.empty())
        others.back()->start();
}

void SXRemoteMixerCtrl::disconnect() {
    if (!isRunning())
        return;
    releaseTransportButtons();
    setArrangement(nullptr);
    _isRunning = false;
    getNotificationCenter()->removeObserver(this);
    stopTimer(_timeDisplayTimer);
    closePorts();
}

// Several desks of a kind may share a port, if each has a channel of its own.
bool SXRemoteMixerCtrl::isForSameDesk(const SXRemoteMixerCtrl* other) const {
    return getMidiSourceIdentifier()->isEqual(other->getMidiSourceIdentifier()) &&
           (&getClassTable() != &other->getClassTable() || _midiChannel == other->_midiChannel);
}

std::vector<SXRemoteMixerCtrl*> SXRemoteMixerCtrl::findOthersForDesk() const {
    std::vector<SXRemoteMixerCtrl*> others;
    for (ZKMidiDevice* device : ZKEach<ZKMidiDevice>(getLoadedDevices()))
        if (auto* other = ZKCast<SXRemoteMixerCtrl>(device); other && other != this && isDeviceEnabled(other) &&
                                                             other->getMidiDestinationIdentifier() &&
                                                             isForSameDesk(other))
            others.push_back(other);
    return others;
}

// -- What it is connected with

void SXRemoteMixerCtrl::setArrangement(SXArrangement* arrangement) {
    if (arrangement == _arrangement)
        return;
    applyFaderValuesDueBy(INFINITY); // they are for the tracks that were there
    if (ZKAudioMixer* mixer = getMixer())
        mixer->removeObserverForChangeNotifications(this);
    _arrangement = arrangement;
    if (ZKAudioMixer* mixer = getMixer())
        mixer->addObserverForChangeNotifications(this);
    _selectedTrack = nullptr;
    sendWholeState();
}

void SXRemoteMixerCtrl::followApplication() { setArrangement(SXCurrentWork::get()->getCurrentArrangement()); }

ZKAudioMixer* SXRemoteMixerCtrl::getMixer() const { return _arrangement ? _arrangement->getAudioMixer() : nullptr; }

bool SXRemoteMixerCtrl::isMixerRecording() const {
    return getMixer() && getMixer()->getRecordingMode() == ZKAudioMixer::PunchRecording;
}

ZKAudioMixerTrack* SXRemoteMixerCtrl::getTrackForStrip(int32_t strip) const {
    const int32_t index = _bankOffset + strip;
    const bool isThere =
        strip >= 0 && strip < _stripCount && getMixer() && index < getMixer()->getNumberOfVisibleTracks();
    return isThere ? getMixer()->getVisibleTrackAtIndex(index) : nullptr;
}

ZKAudioMixerTrack* SXRemoteMixerCtrl::getSelectedTrack() {
    if (!getMixer() || !getMixer()->getVisibleTracks()->containsObjectIdenticalTo(_selectedTrack))
        _selectedTrack = nullptr;
    return _selectedTrack;
}

// -- Notifications

const ZKNotificationTable<SXRemoteMixerCtrl>& SXRemoteMixerCtrl::getNotifications() {
    static const ZKNotificationTable<SXRemoteMixerCtrl> notifications = {
        {"ZKAudioTimeManagerDidStartPlayingNotification"_zk, &SXRemoteMixerCtrl::playingStarted},
        {"ZKAudioTimeManagerDidStopPlayingNotification"_zk, &SXRemoteMixerCtrl::playingStopped},
        {"ZKAudioTimePlayRangeChangedNotification"_zk, &SXRemoteMixerCtrl::updateTimeDisplay},
        {"SXCurrentArrangmentChangedNotification"_zk, &SXRemoteMixerCtrl::followApplication},
        {"SXTimeDisplayModeChangedNotification"_zk, &SXRemoteMixerCtrl::timeDisplayModeChanged},
        {"ZKApplicationWillTerminateNotification"_zk, &SXRemoteMixerCtrl::applicationWillTerminate},
        {"ZKMidiPortConfigurationDidChangeNotification"_zk, &SXRemoteMixerCtrl::portsDidChange},
    };
    return notifications;
}

void SXRemoteMixerCtrl::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(ZKMidiQueue::getDidReceiveEventsNotificationName()))
        return processQueuedEvents();
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

void SXRemoteMixerCtrl::processQueuedEvents() {
    ZKEndCommand(); // a fader moves beside what the user does on the screen
    ZKTakeMidiDeviceInput(_sourceQueue, [this](ZKMidiEvent* event, double time) { handleMidiEvent(event, time); });
}

void SXRemoteMixerCtrl::pauseWillEnd() {
    processQueuedEvents();
    releaseTransportButtons();
    for (int32_t fader = 0; fader < _faderCount; ++fader)
        if (_faders[fader].sentPosition >= 0)
            sendFaderPosition(fader, _faders[fader].sentPosition);
}

bool SXRemoteMixerCtrl::arePortsThere() const {
    return ZKMidiPort::getInputPortWithName(getMidiSourceIdentifier()) &&
           ZKMidiPort::getOutputPortWithName(getMidiDestinationIdentifier());
}

// A surface that comes back has forgotten everything.
void SXRemoteMixerCtrl::portsDidChange() {
    const bool areThere = arePortsThere();
    if (!areThere)
        releaseTransportButtons();
    if (std::exchange(_werePortsThere, areThere) == areThere || !areThere)
        return;
    processQueuedEvents(); // which would go with the old queue
    closePorts();
    connect();
    refreshSurface();
}

// The last messages need time to leave.
void SXRemoteMixerCtrl::applicationWillTerminate() {
    setArrangement(nullptr);
    if (!_destinationPort)
        return;
    _destinationPort->flush();
    ZKThread::sleepForSeconds(1);
}

void SXRemoteMixerCtrl::readTimeDisplayMode() {
    _timeDisplayMode = SXCurrentWork::get()->getTimeDisplayMode();
    _smpteType = SXSongRecorder::get()->getSmpteType();
}

void SXRemoteMixerCtrl::timeDisplayModeChanged() {
    readTimeDisplayMode();
    refreshSurface();
}

// -- Changes of the mixer and its tracks

void SXRemoteMixerCtrl::observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) {
    if (kind == ZKAudioMixer::getRecordingModeChangeKind())
        recordingModeChanged();
    else
        mixerChanged(kind);
}

void SXRemoteMixerCtrl::mixerChanged(ZKModelObjectChangeKind* kind) {
    using Mixer = ZKAudioMixer;
    using Track = ZKAudioMixerTrack;
    const auto isOneOf = [kind](auto... kinds) { return ((kind == kinds) || ...); };
    if (isOneOf(Mixer::getInputChannelCountChangeKind(), Mixer::getOutputChannelCountChangeKind(),
                Mixer::getTracksChangeKind(), Mixer::getInsertsChangeKind(), Mixer::getEqualizersChangeKind(),
                Mixer::getAuxsChangeKind()))
        setBankOffset(_bankOffset); // there may be fewer tracks
    else if (isOneOf(Track::getGainChangeKind(), Mixer::getGainChangeKind()))
        updateFaders();
    else if (isOneOf(Track::getPanoramaChangeKind(), Track::getAuxGainChangeKind()))
        updatePans();
    else if (isOneOf(Track::getSoloChangeKind(), Track::getMuteChangeKind()))
        updateMuteSoloLeds();
    else if (isOneOf(Track::getRecordingChangeKind()))
        updateRecordArmLeds();
    else if (isOneOf(Track::getTitleChangeKind()))
        updateNames();
}

// -- What the user sets up

void SXRemoteMixerCtrl::setMidiChannel(int32_t channel) { _midiChannel = std::clamp(channel, 0, 15); }

void SXRemoteMixerCtrl::setUserAction(ZKString* name, int32_t index) {
    if (index >= 0 && index < _userActions->getCount())
        _userActions->setObjectAtIndex(name ? name : getNoActionName(), index);
}

ZKString* SXRemoteMixerCtrl::getUserAction(int32_t index) const {
    if (index < 0 || index >= _userActions->getCount())
        return nullptr;
    auto* name = _userActions->getObjectAtIndex<ZKString>(index);
    return name->isEqual(getNoActionName()) ? nullptr : name;
}

void SXRemoteMixerCtrl::performUserAction(int32_t index) {
    if (ZKString* name = getUserAction(index))
        sendAction(name);
}

void SXRemoteMixerCtrl::sendAction(ZKString* name) {
    beginButtonStep();
    ZKAction* action = ZKAction::actionWithName(name);
    action->getUserInfo()->setObjectForKey(ZKNumber::createWithDouble(ZKAudioTimeManager::getCurrentSystemTime()),
                                           "ZKAudioSystemTimeKey"_zk);
    ZKApplication::getApplication()->sendAction(action);
}

// -- Archives

void SXRemoteMixerCtrl::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("SXRemoteMixerCtrl"_zk, 2);
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_userActions);
    coder->encodeInt(_midiChannel);
}

void SXRemoteMixerCtrl::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXRemoteMixerCtrl"_zk);
    Inherited::initWithCoder(coder);
    _userActions = coder->decodeObjectOfKind<ZKList>();
    if (version > 1)
        _midiChannel = coder->decodeInt();
}

void SXRemoteMixerCtrl::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    _midiChannel = std::clamp(_midiChannel, 0, 15);
    completeUserActions();
}

// Files may lack some, or hold something else.
void SXRemoteMixerCtrl::completeUserActions() {
    const ZKRef<ZKList> complete = ZKNew<ZKList>();
    for (int32_t index = 0; index < _userActionCount; ++index) {
        const bool isThere = _userActions && index < _userActions->getCount();
        auto* name = isThere ? ZKCast<ZKString>(_userActions->getObjectAtIndex(index)) : nullptr;
        complete->addObject(name ? name : getNoActionName());
    }
    _userActions = complete;
}

// -- Messages

void SXRemoteMixerCtrl::send(ZKMidiEvent* event) {
    if (_destinationPort)
        _destinationPort->receivePacket(ZKMidiEventPacket::createWithEvent(event, 0));
}

void SXRemoteMixerCtrl::sendControlChange(int32_t controller, int32_t value) {
    const ZKRef<ZKMidiEvent> event = ZKNew<ZKMidiEvent>();
    event->setMessage(ZKMidiEvent::ControlChange, _midiChannel, controller, value);
    send(event);
}

void SXRemoteMixerCtrl::sendMidiMessage(int32_t status, int32_t data1, int32_t data2) {
    send(ZKMidiEvent::createWithBytes(static_cast<uint8_t>(status), static_cast<uint8_t>(data1),
                                      static_cast<uint8_t>(data2)));
}

void SXRemoteMixerCtrl::sendSystemExclusive(std::span<const uint8_t> bytes) {
    const ZKRef<ZKMidiSystemExclusiveEvent> event = ZKNew<ZKMidiSystemExclusiveEvent>();
    event->setData(bytes.data(), static_cast<int32_t>(bytes.size()));
    send(event);
}
