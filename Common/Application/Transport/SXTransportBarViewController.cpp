/*
 * Keeps a bar of time, tempo, button and level controls in step with the transport, the song
 * recorder and the current arrangement. Control mostly enters through handleNotification: a static
 * table maps a notification to a method, which reads the models anew and writes what it finds into
 * the controls. updateFromArrangement is the broad refresh, and narrower methods redo parts of it.
 * Two repeating timers cover what changes without a notification: the position while the song
 * plays, and the meter. startObserving has to come before this works, and releaseObjects cuts the
 * ties again.
 */
#include "Common/Application/Transport/SXTransportBarViewController.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Transport/SXSongRecorder.h"
#include "Common/Model/CommonModel.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Formatters/SXBeatPosFormatter.h"
#include "Common/UserInterface/Formatters/SXSecondsFormatter.h"
#include "Common/UserInterface/Formatters/SXSmpteFormatter.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMeterView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <algorithm>

// The compiler checks the member pointers but not the strings, so a name misspelt in quotes still
// builds.
ZK_DESCRIBE(SXTransportBarViewController)
    .field<&SXTransportBarViewController::_playStartField>("_playStartField")
    .field<&SXTransportBarViewController::_playEndField>("_playEndField")
    .field<&SXTransportBarViewController::_playPositionField>("_playPositionField")
    .field<&SXTransportBarViewController::_playButton>("_playButton")
    .field<&SXTransportBarViewController::_stopButton>("_stopButton")
    .field<&SXTransportBarViewController::_cycleButton>("_cycleButton")
    .field<&SXTransportBarViewController::_rewindButton>("_rewindButton")
    .field<&SXTransportBarViewController::_forewindButton>("_forewindButton")
    .field<&SXTransportBarViewController::_recordButton>("_recordButton")
    .field<&SXTransportBarViewController::_goToLeftLocatorButton>("_goToLeftLocatorButton")
    .field<&SXTransportBarViewController::_goToRightLocatorButton>("_goToRightLocatorButton")
    .field<&SXTransportBarViewController::_punchInButton>("_punchInButton")
    .field<&SXTransportBarViewController::_punchOutButton>("_punchOutButton")
    .field<&SXTransportBarViewController::_syncMasterButton>("_syncMasterButton")
    .field<&SXTransportBarViewController::_syncSlaveButton>("_syncSlaveButton")
    .field<&SXTransportBarViewController::_clickButton>("_clickButton")
    .field<&SXTransportBarViewController::_clickSlider>("_clickSlider")
    .field<&SXTransportBarViewController::_volumeSlider>("_volumeSlider")
    .field<&SXTransportBarViewController::_tempoField>("_tempoField")
    .field<&SXTransportBarViewController::_numeratorField>("_numeratorField")
    .field<&SXTransportBarViewController::_denominatorField>("_denominatorField")
    .field<&SXTransportBarViewController::_info1Field>("_info1Field")
    .field<&SXTransportBarViewController::_info2Field>("_info2Field")
    .field<&SXTransportBarViewController::_stretchButton>("_stretchButton")
    .field<&SXTransportBarViewController::_syncPullDown>("_syncPullDown")
    .field<&SXTransportBarViewController::_meterView>("_meterView");

namespace {

// In seconds. A meter that stands still is only looked at now and then, so that an idle machine can sleep.
constexpr double meterInterval = 0.03;
// About 4 looks a second instead of some 33. The price is that a sound after silence may show up
// to a quarter of a second late.
constexpr double restingMeterInterval = 0.25;
constexpr float lowestTempo = 15;
constexpr float lowestTempoOfOthers = -960; ///< another machine may run backwards

SXSongRecorder* getRecorder() { return SXSongRecorder::get(); }

ZKAudioTimeManager* getTransport() { return ZKAudioTimeManager::getDefaultTimeManager(); }

// Null is accepted here and in the show helpers below, so callers can pass a control that the UI
// document left out without checking it first.
void setEnabled(ZKControl* control, bool isEnabled) {
    if (control)
        control->setIsEnabled(isEnabled);
}

void show(ZKControl* control, int32_t value) {
    if (control)
        control->setIntValue(value);
}

// The narrowing costs precision at large values: near 100,000, neighbouring floats lie 1/128
// apart.
void showFloat(ZKControl* control, double value) {
    if (control)
        control->setFloatValue(static_cast<float>(value));
}

/// While the song stands still, a field that was only clicked shows what has changed meanwhile.
bool isUsed(ZKTextField* field) { return field->isTypedInto() || (field->isEditing() && getTransport()->isPlaying()); }

// The null test has to come first, because isUsed dereferences the field.
void showUnlessUsed(ZKTextField* field, double value) {
    if (field && !isUsed(field))
        showFloat(field, value);
}

void showText(ZKControl* control, ZKString* text) {
    if (control)
        control->setTitle(text);
}

// Turns a method into the plain function with a void pointer that the timers call. The cast back
// is unchecked, so the context handed to the timer must be a pointer of exactly this class.
template <auto Operation>
void perform(void* controller) {
    (static_cast<SXTransportBarViewController*>(controller)->*Operation)();
}

} // namespace

// -- Its life

void SXTransportBarViewController::releaseObjects() {
    // Whatever could still call into this object is cut off before the base class releases its
    // own: the notifications, both timers and the mixer.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    stopTimer(_positionTimer);
    stopTimer(_meterTimer);
    // The mixer is reached through _arrangement, so this must happen while that reference is still
    // set.
    if (_arrangement)
        _arrangement->getAudioMixer()->removeObserverForChangeNotifications(this);
    Inherited::releaseObjects();
}

// The meter stays off after this even if the song starts again: stopTimer leaves _meterTimer null,
// and setMeterInterval then returns at once. The position timer is not touched, as it belongs to
// the playing, not to the view.
void SXTransportBarViewController::removeViewFromSuperview() {
    stopTimer(_meterTimer);
    Inherited::removeViewFromSuperview();
}

// Takes the member by reference so that it can be cleared. Null carries meaning elsewhere:
// transportDidStartPlaying creates a position timer when there is none, and setMeterInterval does
// nothing without a meter timer. Stopping a timer that is already null is harmless.
void SXTransportBarViewController::stopTimer(ZKRef<ZKTimer>& timer) {
    if (timer)
        timer->invalidate();
    timer = nullptr;
}

void SXTransportBarViewController::startObserving() {
    getNotifications().observe(this);
    if (_meterView) {
        // The timer is stored without invalidating an earlier one, so this relies on
        // startObserving being called once. It is created unscheduled; setMeterInterval gets it
        // going.
        _meterTimer = ZKNew<ZKTimer>();
        setMeterInterval(meterInterval);
    }
    // Without an arrangement, updateFromArrangement returns before its own call of
    // updateButtonStates, so this call is what disables the buttons in that case.
    updateButtonStates();
    update();
}

const ZKNotificationTable<SXTransportBarViewController>& SXTransportBarViewController::getNotifications() {
    using Self = SXTransportBarViewController;
    // Built on the first call and shared by all instances, hence the handlers get the controller
    // as an argument and capture nothing. Where update is wanted, a lambda calls it: that supplies
    // the default sender and still reaches an override in a subclass.
    static const ZKNotificationTable<Self> notifications = {
        {"SXCurrentArrangmentChangedNotification"_zk,
         [](Self& self) {
             self.setArrangement(SXCurrentWork::get()->getCurrentArrangement());
             // Still needed after setArrangement, which refreshes no buttons when the arrangement
             // is the same as before or null.
             self.updateButtonStates();
         }},
        {"ArrangementLoopStateDidChangeNotification"_zk, &Self::updateFromArrangement},
        {"SXNoteAdaptionToTempoActiveChangedNotification"_zk, &Self::updateFromArrangement},
        {"ZKAudioTimeCycleChangedNotification"_zk, &Self::updateFromArrangement},
        {"SXExportDidEndNotification"_zk, &Self::updateFromArrangement},
        {"ZKAudioTimeManagerDidStartPlayingNotification"_zk, &Self::transportDidStartPlaying},
        {"ZKAudioTimeManagerDidStopPlayingNotification"_zk, &Self::transportDidStopPlaying},
        {"ZKAudioTimePlayRangeChangedNotification"_zk, &Self::updatePositionAndTempo},
        {"SXSyncMasterChangedNotification"_zk, &Self::updateSynchronisation},
        {"SXSyncSlaveChangedNotification"_zk, &Self::updateSynchronisation},
        {"SXPunchInOutChangedNotification"_zk, &Self::updatePunchButtons},
        {"ArrangementClickStateDidChangeNotification"_zk,
         [](Self& self) { show(self._clickButton, self.isClickActive()); }},
        {"ZKUndoManagerDidPerformNotification"_zk, [](Self& self) { self.update(); }},
        {"ZKUndoManagerStackFrameDidChangeNotification"_zk, [](Self& self) { self.update(); }},
        {SXSettings::tempoPrecision,
         [](Self& self) {
             // The precision has to be set before the update, which writes the tempo through this
             // formatter.
             self._tempoFormatter->setPrecision(SXSettings::tempoPrecision.get());
             self.update();
         }},
        {"ZKReWire2AudioDeviceLoadedNotification"_zk, &Self::updateHostTransportItem},
    };
    return notifications;
}

void SXTransportBarViewController::handleNotification(ZKNotification* notification) {
    // What the table answers goes no further; the base class sees just the notifications that are
    // neither in the table nor a change of a model object.
    if (getNotifications().answer(this, notification))
        return;
    if (!notification->getName()->isEqual(ZKModelObject::getDidChangeNotificationName()))
        return Inherited::handleNotification(notification);
    ZKDictionary* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    ZKAssert(userInfo);
    // Of the changes that a model object reports, a new recording mode is the one that matters
    // here.
    if (userInfo->getObjectForKey(ZKModelObject::getChangeKindKey()) != ZKAudioMixer::getRecordingModeChangeKind())
        return;
    updateRecordButton();
    updateTempoField();
    updateInfo();
}

// -- The arrangement

ZKAudioMixer* SXTransportBarViewController::getMixer() {
    return _arrangement ? _arrangement->getAudioMixer() : nullptr;
}

ZKAudioMixerTrack* SXTransportBarViewController::getFirstTrack() {
    const ZKAudioMixer* mixer = getMixer();
    // Null stands both for no arrangement and for a mixer without visible tracks, so callers need
    // a single test.
    return mixer && mixer->getNumberOfVisibleTracks() > 0 ? mixer->getVisibleTrackAtIndex(0) : nullptr;
}

bool SXTransportBarViewController::isClickActive() {
    return _arrangement && _arrangement->getTimeTrack()->getClickPlaySegment()->get().isEnabled;
}

void SXTransportBarViewController::setArrangement(SXArrangement* arrangement) {
    // Keeps the same mixer from being observed twice. To show changes within the same arrangement,
    // call updateFromArrangement instead.
    if (arrangement == _arrangement)
        return;
    // Must precede the assignment, after which the old mixer can't be reached through the member
    // any more.
    if (_arrangement)
        _arrangement->getAudioMixer()->removeObserverForChangeNotifications(this);
    _arrangement = arrangement;
    if (_arrangement)
        _arrangement->getAudioMixer()->addObserverForChangeNotifications(this);
    updateFromArrangement();
}

void SXTransportBarViewController::updateFromArrangement() {
    // Comes before the null test so that the formatters also drop the time track of an arrangement
    // that is gone, and before the fields are filled, since their values are formatted with it.
    setTimeTrackOfFormatters();
    if (!_arrangement)
        return showNoArrangement();
    _smpteFormatter->setSmpteFormat(getRecorder()->getSmpteType());
    updatePlayRange();
    showUnlessUsed(_playPositionField, _arrangement->getArrCurrentPos());
    show(_cycleButton, _arrangement->getArrLoopMode());
    updateClick();
    updateRecordButton();
    updateLevels();
    SXArrangementDocument* document = SXCurrentWork::get()->getCurrentDocument();
    show(_stretchButton, document && document->isNoteAdaptionToTempoActive());
    updateInfo();
    updatePositionAndTempo();
    updateButtonStates();
}

void SXTransportBarViewController::updatePlayRange() {
    // Needed for transportDidStopPlaying, which comes here without having looked for an
    // arrangement.
    if (!_arrangement)
        return;
    showUnlessUsed(_playStartField, _arrangement->getArrPlayRangeStartPos());
    showUnlessUsed(_playEndField, _arrangement->getArrPlayRangeEndPos());
}

void SXTransportBarViewController::setTimeTrackOfFormatters() {
    SXTimeTrack* timeTrack = _arrangement ? _arrangement->getTimeTrack() : nullptr;
    _rangeFormatter->setTimeTrack(timeTrack);
    _positionFormatter->setTimeTrack(timeTrack);
    _smpteFormatter->setTimeTrack(timeTrack);
    _secondsFormatter->setTimeTrack(timeTrack);
}

void SXTransportBarViewController::showNoArrangement() {
    // Uses showFloat and not showUnlessUsed, so a half-typed entry is overwritten too.
    for (ZKTextField* field : {_playStartField.get(), _playEndField.get(), _playPositionField.get()})
        showFloat(field, 0);
    show(_cycleButton, 0);
    show(_clickButton, 0);
    showFloat(_clickSlider, 0);
    showFloat(_volumeSlider, 1);
    // The list's type is spelled out because the members refer to different control classes, from
    // which a bare braced list could not deduce one type.
    for (ZKControl* text :
         std::initializer_list<ZKControl*>{_tempoField, _numeratorField, _denominatorField, _info1Field, _info2Field})
        showText(text, ""_zk);
    nameVolume();
}

// Needs an arrangement; updateFromArrangement has made sure of it before calling.
void SXTransportBarViewController::updateClick() {
    show(_clickButton, isClickActive());
    SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    const float gain = timeTrack->hasMixerTrack() ? timeTrack->getMixerTrack()->getGainFloatValue() : 1;
    // Without a click button the slider has to show on and off as well. With a gain of 1 and the
    // click inactive it then stands at 0; with a button present it shows the position for gain 1,
    // and the button shows that the click is off.
    const bool isOffAtZero = !_clickButton && !isClickActive();
    showFloat(_clickSlider, isOffAtZero ? 0 : ZKAudioGainToFaderPosition(gain));
}

void SXTransportBarViewController::updatePunchButtons() {
    show(_punchInButton, getRecorder()->isPunchIn());
    show(_punchOutButton, getRecorder()->isPunchOut());
}

void SXTransportBarViewController::updateRecordButton() {
    show(_recordButton, getMixer() && getMixer()->getRecordingMode() == ZKAudioMixer::PunchRecording);
}

void SXTransportBarViewController::updateLevels() {
    ZKAudioMixerTrack* track = getFirstTrack();
    // The slider, its name and the meter's channel count then stay as they were.
    if (!track)
        return;
    showFloat(_volumeSlider, ZKAudioGainToFaderPosition(track->getGainFloatValue()));
    setEnabled(_volumeSlider, true);
    nameVolume();
    if (_meterView)
        _meterView->setNumberOfChannels(ZKAudioGetChannelCount(track->getChannelFormat()));
}

// Who would sing in vain learns it while there is still time. Of one sound the user wants to know what it is; of
// several there would be too much to say.
void SXTransportBarViewController::updateInfo() {
    if (getRecorder()->awaitsArmedTrack()) {
        showText(_info1Field, ZKLocalizedString("No track is armed yet:", "TransportBar"));
        showText(_info2Field, ZKLocalizedString("press its record button.", "TransportBar"));
        return;
    }
    // Needs an arrangement. updateFromArrangement has checked for one, and the mixer whose changes
    // lead here is observed only while there is one.
    ZKList* sourceWaves = _arrangement->getSourceWaves();
    ZKSoundFile* file = nullptr;
    // With no source wave, or with two or more, file stays null and both lines are emptied. A
    // single one of 12.34 seconds gives "12.3 secs" and its format below.
    if (sourceWaves->getCount() == 1)
        file = sourceWaves->getObjectAtIndex<SXSourceWave>(0)->getSoundFile();
    showText(_info1Field, file ? ZKString::createWithFormat("%0.1f secs", file->getDuration()) : ""_zk);
    showText(_info2Field, file ? file->getFormatDescription() : ""_zk);
}

// -- Time

void SXTransportBarViewController::setTimeDisplay(int32_t mode, int32_t smpteType) {
    // Both members start at 0, so a first call with 0 and 0 ends here without setting a formatter.
    // applyTimeDisplayMode applies the current mode regardless.
    if (mode == _displayMode && smpteType == _smpteType)
        return;
    _displayMode = mode;
    _smpteType = smpteType;
    applyTimeDisplayMode();
}

void SXTransportBarViewController::applyTimeDisplayMode() {
    constexpr int32_t barsAndBeats = 0;
    constexpr int32_t seconds = 1;
    // The beat formatter is a parameter because the range fields and the position field each have
    // their own, while seconds and SMPTE are shared. A mode other than 0 or 1 ends up as SMPTE.
    const auto choose = [this](ZKFormatter* beatFormatter) -> ZKFormatter* {
        if (_displayMode == barsAndBeats)
            return beatFormatter;
        // One branch is cast because the two formatter classes have no common type that the
        // conditional could find by itself.
        return _displayMode == seconds ? static_cast<ZKFormatter*>(_secondsFormatter) : _smpteFormatter;
    };
    for (ZKTextField* field : {_playStartField.get(), _playEndField.get()})
        if (field)
            field->setFormatter(choose(_rangeFormatter));
    _playPositionField->setFormatter(choose(_positionFormatter));
    _smpteFormatter->setSmpteFormat(_smpteType);
    // Writes the values again so that they pass through the formatters just chosen.
    updateFromArrangement();
}

// What the user is changing stays as it is, and so does the place that it is meant for.
void SXTransportBarViewController::updatePositionAndTempo() {
    const double position = getRecorder()->getCurrentPosition();
    showUnlessUsed(_playPositionField, position);
    SXBarTimeDefinition* bar =
        _arrangement ? _arrangement->getTimeTrack()->getShownBarPositionForTime(position) : nullptr;
    // With no arrangement, or no bar for this position, the tempo and signature fields keep what
    // they show.
    if (!bar)
        return;
    bool isEditing = false;
    // Has a side effect: it also notes in isEditing that some field is in use. It must therefore
    // run for all three fields before isEditing is read below. A missing field counts as not
    // edited.
    const auto isEdited = [&isEditing](ZKTextField* field) {
        const bool isOwnEdited = field && (isUsed(field) || field->isDraggingValue());
        isEditing = isEditing || isOwnEdited;
        return isOwnEdited;
    };
    // While another machine leads, the bar's written tempo isn't what is heard, so the transport's
    // tempo is shown.
    if (!isEdited(_tempoField))
        showFloat(_tempoField, isLedByOthers() ? getTransport()->getTempo() : bar->getTempo());
    if (!isEdited(_numeratorField))
        show(_numeratorField, bar->getSignatureNum());
    if (!isEdited(_denominatorField))
        show(_denominatorField, bar->getSignatureDenom());
    // One field in use is enough to hold the place. If the user types a numerator in bar 5 while
    // the song runs on into bar 6, the tempo and denominator move on to bar 6, but
    // _barLookupPosition stays in bar 5.
    if (!isEditing)
        _barLookupPosition = position;
}

void SXTransportBarViewController::transportDidStartPlaying() {
    constexpr double shortestInterval = 0.05;
    constexpr double updatesInBeat = 4;
    show(_playButton, 1);
    // The meter may be at its resting pace; this spares it the wait for the next slow tick.
    setMeterInterval(meterInterval);
    updateButtonStates();
    // A second start notification without a stop between them must not add a second timer.
    if (!_positionTimer) {
        // Four updates a beat, but none closer than 0.05 seconds. At 120 beats a minute a beat
        // lasts 0.5 seconds, which gives 0.125; above 300 the lower limit takes over, as it does
        // without an arrangement, where beat is 0. The interval is fixed here and doesn't follow
        // later tempo changes.
        const double beat = _arrangement ? _arrangement->getTimeTrack()->getAverageSecondsPerBeat() : 0;
        _positionTimer =
            ZKTimer::scheduledTimerWithFunction(perform<&SXTransportBarViewController::updatePositionAndTempo>, this,
                                                std::max(beat / updatesInBeat, shortestInterval), true);
    }
    if (getTransport()->getSyncMode() == ZKAudioTimeManager::Asynchronous)
        return;
    // The field now shows the leader's tempo, which may lie below the lowest that the user can
    // enter.
    _tempoFormatter->setMinValue(lowestTempoOfOthers);
}

void SXTransportBarViewController::transportDidStopPlaying() {
    stopTimer(_positionTimer);
    show(_playButton, 0);
    show(_recordButton, getRecorder()->isRecording());
    updateButtonStates();
    updatePlayRange(); // with its ticks again
    // The last tick of the timer may lie almost a whole interval before the stop, so the final
    // position is read once more.
    updatePositionAndTempo();
    // Puts back the limit that transportDidStartPlaying lowers under the same condition.
    if (getTransport()->getSyncMode() != ZKAudioTimeManager::Asynchronous)
        _tempoFormatter->setMinValue(lowestTempo);
}

// -- What can be done just now

void SXTransportBarViewController::updateButtonStates() {
    ZKAudioTimeManager* transport = getTransport();
    // Asks for the current arrangement itself rather than _arrangement, so the buttons are right
    // even if setArrangement has not been called yet.
    const bool hasArrangement = SXCurrentWork::get()->getCurrentArrangement() != nullptr;
    setEnabled(_recordButton, hasArrangement && getRecorder()->canRecord());
    for (ZKButton* button : {_playButton.get(), _stopButton.get()})
        setEnabled(button, hasArrangement && transport->isIdle());
    for (ZKButton* button : {_forewindButton.get(), _rewindButton.get()})
        setEnabled(button, hasArrangement && transport->applicationCanControlTransport());
    for (ZKButton* button : {_goToLeftLocatorButton.get(), _goToRightLocatorButton.get(), _cycleButton.get()})
        setEnabled(button, hasArrangement && transport->applicationCanSetPlayRange());
    // Going to play counts as playing, so the punch buttons are already locked between the command
    // to start and the start itself.
    const bool standsStill = transport->getClientMode() == ZKAudioTimeManager::StandAlone && !transport->isPlaying() &&
                             !transport->isGoingToPlay();
    for (ZKButton* button : {_punchInButton.get(), _punchOutButton.get()})
        setEnabled(button, hasArrangement && standsStill);
    updateTempoField();
    updateSynchronisation();
}

// Others may lead the song. A take can't follow a new tempo as the notes do.
void SXTransportBarViewController::updateTempoField() {
    SXArrangementDocument* document = SXCurrentWork::get()->getCurrentDocument();
    const bool notesFollow = document && document->isNoteAdaptionToTempoActive();
    // Each half of the second condition alone leaves the field enabled: a take may be awaited as
    // long as the notes keep their timing, and the notes may follow as long as no take is awaited.
    // Without a document they count as not following.
    setEnabled(_tempoField, !isLedByOthers() && !(notesFollow && getRecorder()->awaitsTake()));
}

// Both parts matter: while the song stands still, a synchronised transport still leaves the tempo
// to the user.
bool SXTransportBarViewController::isLedByOthers() {
    return getTransport()->isPlaying() && getTransport()->getSyncMode() != ZKAudioTimeManager::Asynchronous;
}

// As a client, the application follows its host whatever the user would like.
void SXTransportBarViewController::updateSynchronisation() {
    const int32_t clientMode = getTransport()->getClientMode();
    const bool isBridgeClient = clientMode == ZKAudioTimeManager::BridgeClient;
    const bool isClient = isBridgeClient || clientMode == ZKAudioTimeManager::ReWireClient;
    const bool isMaster = !isBridgeClient && getRecorder()->isSyncMaster();
    const bool isSlave = isClient || getRecorder()->isSyncSlave();
    const bool hasArrangement = SXCurrentWork::get()->getCurrentArrangement() != nullptr;
    show(_syncMasterButton, isMaster);
    show(_syncSlaveButton, isSlave);
    setEnabled(_syncMasterButton, hasArrangement && !isBridgeClient);
    setEnabled(_syncSlaveButton, hasArrangement && !isClient);
    // One test stands for both menu items, so they have to be set up together: _syncSlaveItem is
    // used below without a check.
    if (!_syncMasterItem)
        return;
    _syncMasterItem->setChecked(isMaster);
    _syncSlaveItem->setChecked(isSlave);
    _syncMasterItem->setEnabled(hasArrangement && !isBridgeClient);
    _syncSlaveItem->setEnabled(hasArrangement && !isClient);
}

void SXTransportBarViewController::updateHostTransportItem() {
    ZKMenu* menu = _syncPullDown ? _syncPullDown->getMenu() : nullptr;
    // The index counts from zero, so a menu needs at least four items to have this one; a shorter
    // menu is left alone.
    if (!menu || menu->getNumberOfItems() <= hostTransportItem)
        return;
    menu->getItemAtIndex(hostTransportItem)->setEnabled(true);
    menu->getItemAtIndex(hostTransportItem)->setChecked(getTransport()->syncsHostTransport());
}

// -- Levels

void SXTransportBarViewController::updateMeter() {
    constexpr float nearlyFull = 0.9f;
    if (!_meterView)
        return;
    // These are fader positions, not gains. Without a mixer they stay 0, so the meter is told of
    // silence.
    float levels[2] = {0, 0};
    ZKAudioMixer* mixer = getMixer();
    // The input is shown only when there is a first track, the mixer is in punch recording and the
    // recorder's level flag is set; otherwise the main output is shown.
    const bool showsInput = mixer && getFirstTrack() && mixer->getRecordingMode() == ZKAudioMixer::PunchRecording &&
                            getRecorder()->getRecordingLevelFlag();
    if (showsInput) {
        levels[0] = levels[1] = ZKAudioGainToFaderPosition(getFirstTrack()->takePeakLevel());
        // Here the warning goes on and off with the level, and already above 0.9. The output
        // branch switches it on above 1 and doesn't switch it off.
        _meterView->setOverloaded(levels[0] > nearlyFull);
    } else if (mixer) {
        for (int32_t side = 0; side < 2; ++side)
            levels[side] =
                ZKAudioGainToFaderPosition(mixer->takePeakLevelOfOutputChannel(mixer->getMainOutChannel() + side));
        if (std::max(levels[0], levels[1]) > 1)
            _meterView->setOverloaded(true);
    }
    _meterView->setLevels(levels, 0, 2);
    // Has to follow setLevels, so that isAtRest judges the levels just passed. A meter that moves
    // again returns to the quick interval.
    setMeterInterval(_meterView->isAtRest() ? restingMeterInterval : meterInterval);
}

void SXTransportBarViewController::setMeterInterval(double seconds) {
    // updateMeter calls this on every tick, and without this test each tick would schedule the
    // timer anew. Comparing doubles exactly works because the same two constants are passed
    // throughout. The isScheduled test lets a fresh timer start even if the interval is unchanged.
    if (!_meterTimer || (_meterTimer->isScheduled() && seconds == _meterInterval))
        return;
    _meterInterval = seconds;
    _meterTimer->scheduleWithFunction(perform<&SXTransportBarViewController::updateMeter>, this, seconds, true);
}
