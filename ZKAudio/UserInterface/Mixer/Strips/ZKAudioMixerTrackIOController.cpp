/*
 * Connects the lower part of a strip with its track: level, panorama, switches, title, input or
 * instrument, output and channel format. update copies the track's state into whichever controls
 * exist. performAction finds the edit that belongs to the sending control, runs it and calls
 * update again, so that the controls end up showing what the track really took. Because a strip
 * serves different tracks in turn, updateSource exchanges the input menu and the instrument button
 * as the type of track requires, and at most one of the two is in use after that. updateMeter
 * works apart from update and touches just the meter.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackIOController.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMeterView.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

ZK_DESCRIBE(ZKAudioMixerTrackIOController)
    .toOne<&ZKAudioMixerTrackIOController::_meterView>("_meterView", "ZKAudioMeterView")
    .toOne<&ZKAudioMixerTrackIOController::_gainControl>("_gainControl", "ZKControl")
    .toOne<&ZKAudioMixerTrackIOController::_panoramaControl>("_panoramaControl", "ZKControl")
    .toOne<&ZKAudioMixerTrackIOController::_muteButton>("_muteButton", "ZKButton")
    .toOne<&ZKAudioMixerTrackIOController::_soloButton>("_soloButton", "ZKButton")
    .toOne<&ZKAudioMixerTrackIOController::_recordButton>("_recordButton", "ZKButton")
    .toOne<&ZKAudioMixerTrackIOController::_inputPopUp>("_inputPopUp", "ZKPopUpButton")
    .toOne<&ZKAudioMixerTrackIOController::_outputPopUp>("_outputPopUp", "ZKPopUpButton")
    .toOne<&ZKAudioMixerTrackIOController::_formatPopUp>("_formatPopUp", "ZKPopUpButton")
    .toOne<&ZKAudioMixerTrackIOController::_panoramaLabel>("_panoramaLabel", "ZKLabel")
    .toOne<&ZKAudioMixerTrackIOController::_gainLabel>("_gainLabel", "ZKLabel")
    .toOne<&ZKAudioMixerTrackIOController::_trackTitleTextField>("_trackTitleTextField", "ZKTextField");

namespace {

// In this mode the input and output menus are disabled and show "<->" in place of a channel.
bool isInBridge() {
    return ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::BridgeClient;
}

/// For a choice that there isn't.
void disable(ZKPopUpButton* button, const char* sign) {
    button->setStringValue(ZKString::createStaticWithConstCString(sign));
    button->setIsEnabled(false);
}

// There is room for a unit only where nothing is changed.
ZKString* getShortTextOfGain(float gain) {
    // Reads the number back from the text, so a gain that merely rounds to 0 dB gets the unit as
    // well. A gain of 0 is silence and keeps its own text, even if that reads as 0 too.
    ZKString* text = ZKAudioMixerController::getTextOfGain(gain);
    return gain > 0 && text->getFloatValue() == 0 ? "0 db"_zk : text;
}

ZKString* getTextOfPanorama(float pan) {
    // The arrow tells the side: -0.5 becomes "<50" and 0.5 becomes "50>". Just an exact 0 gives
    // "<0>"; a pan of 0.004 is cut to 0 percent but still shows its side, as "0>".
    const int32_t percent = ZKTruncate(100 * std::abs(pan));
    return pan == 0 ? "<0>"_zk : ZKString::createWithFormat(pan < 0 ? "<%i" : "%i>", percent);
}

} // namespace

ZKString* ZKAudioMixerTrackIOController::getUIDocumentName() { return "AudioMixerTrackIO"_zk; }

void ZKAudioMixerTrackIOController::loadComponent() {
    Inherited::loadComponent();
    // As toggles the buttons hold a state of their own, which editMute and editRecording read back
    // after a click.
    for (ZKButton* button : {_muteButton.get(), _recordButton.get(), _soloButton.get()})
        if (button)
            button->setButtonType(ZKButton::Toggle);
    for (ZKLabel* label : {_gainLabel.get(), _panoramaLabel.get()})
        if (label)
            label->setTextAlignment(ZKGraphicsContext::AlignCenter);
    // This is a position on the fader's scale, like the control's value, and not a gain.
    if (_gainControl)
        _gainControl->setDefaultObjectValue(ZKNumber::createWithFloat(1));
    if (_panoramaControl)
        _panoramaControl->setDefaultObjectValue(ZKNumber::createWithFloat(0));
}

// -- From the track to the controls

void ZKAudioMixerTrackIOController::update() {
    if (!getTrack() || !getMixer())
        return;
    updateLevels();
    updateSwitches();
    updateSource();
    updateOutput();
    updateFormat();
    // While the user types, the field is left alone; setting the title then would overwrite the
    // unfinished name.
    if (_trackTitleTextField && !_trackTitleTextField->isTypedInto()) {
        setNameFont(_trackTitleTextField);
        _trackTitleTextField->setStringValue(getTrack()->getTitle());
    }
}

void ZKAudioMixerTrackIOController::updateLevels() {
    const float gain = getTrack()->getGainFloatValue();
    const float pan = getTrack()->getPanFloatValue();
    // The track holds a gain and the fader a position, so the value is converted here and
    // converted back in editGain. The label is made from the gain itself.
    if (_gainControl)
        _gainControl->setFloatValue(ZKAudioGainToFaderPosition(gain));
    if (_panoramaControl)
        _panoramaControl->setFloatValue(pan);
    if (_gainLabel)
        _gainLabel->setTitle(getShortTextOfGain(gain));
    if (_panoramaLabel)
        _panoramaLabel->setTitle(getTextOfPanorama(pan));
}

void ZKAudioMixerTrackIOController::updateSwitches() {
    const ZKAudioMixerTrack* track = getTrack();
    if (_muteButton)
        _muteButton->setIntValue(track->isMuted());
    if (_soloButton)
        _soloButton->setIntValue(track->isSolo());
    if (_recordButton) {
        _recordButton->setIntValue(track->isRecording());
        _recordButton->setIsEnabled(track->getType() != ZKAudioMixerReWireTrack);
    }
}

// -- Where the sound comes from

template <class Button, class OtherButton>
void ZKAudioMixerTrackIOController::replaceButton(ZKRef<OtherButton>& present, ZKRef<Button>& next) {
    // Does nothing if the wanted button is already there or if there is none to take the place of,
    // so it can run on every update.
    if (!present || next)
        return;
    // The new button does not come from the UI document. Place, tool tip, cropping and action name
    // are taken from the old one, and the responder is set by hand so that its actions arrive
    // here.
    next = ZKNew<Button>();
    next->setFrame(present->getFrame());
    next->setToolTip(present->getToolTip());
    next->setTextCropping(present->getTextCropping());
    next->setResponder(this);
    next->setActionName(present->getActionName());
    // The new button goes in first, as the old one is needed to find the view that holds them
    // both.
    present->getSuperview()->addSubview(next);
    present->removeFromSuperview();
    // Clearing the old reference allows the way back: for a later track of the other type the two
    // change roles, and next has to be null then.
    present = nullptr;
}

void ZKAudioMixerTrackIOController::updateSource() {
    // If an instrument track is followed by an audio track in this strip, the first branch has put
    // the pull-down in and the second brings the pop-up back.
    if (getTrack()->getType() == ZKAudioMixerInstrumentTrack)
        replaceButton(_inputPopUp, _instrumentPullDown);
    else
        replaceButton(_instrumentPullDown, _inputPopUp);
    if (_instrumentPullDown)
        updateInstrument();
    if (_inputPopUp)
        updateInput();
}

void ZKAudioMixerTrackIOController::updateInstrument() {
    ZKAudioProcessor* instrument = getTrack()->getOutProcessor();
    _instrumentPullDown->setTitle(instrument ? instrument->getName() : ""_zk);
    _instrumentPullDown->setMenu(getMixerController()->getInstrumentMenu(getTrack()->getChannelFormat()));
    // Without an instrument the button is still of use if its menu has plug-ins to choose from,
    // which is why the menu is set before this line.
    _instrumentPullDown->setIsEnabled(instrument || offersPlugIns(_instrumentPullDown->getMenu()));
    // With an editor to show, a click sends the button's action, which performAction passes on to
    // openInstrument.
    _instrumentPullDown->setSendsActionOnClick(hasEditor(instrument));
}

void ZKAudioMixerTrackIOController::updateInput() {
    ZKAudioDevice* device = getMixer()->getDevice();
    // Without a device the inputs count as present, so the menu stays available.
    const bool hasInputs = !device || device->getDeviceInputChannelCount() > 0;
    // Checked before the type of track, so that every track with this menu shows the same sign in
    // this mode.
    if (isInBridge())
        return disable(_inputPopUp, "<->");
    if (getTrack()->getType() != ZKAudioMixerAudioTrack || !hasInputs)
        return disable(_inputPopUp, "-");
    _inputPopUp->setMenu(getMixerController()->getInputMenu());
    _inputPopUp->setStringValue(getTrack()->getInChannelStringValue());
    // Needed because disable may have switched the menu off for an earlier track or device.
    _inputPopUp->setIsEnabled(true);
}

// -- Where it goes

void ZKAudioMixerTrackIOController::updateOutput() {
    if (!_outputPopUp)
        return;
    if (isInBridge())
        return disable(_outputPopUp, "<->");
    const bool isGroup = getTrack()->getType() == ZKAudioMixerGroupTrack;
    // Built anew on each update, since which groups can be offered depends on how they are
    // connected at the moment. The member keeps the menu of this strip; other tracks use the one
    // from the mixer's controller.
    _groupOutputMenu = isGroup ? createGroupOutputMenu() : nullptr;
    _outputPopUp->setMenu(isGroup ? _groupOutputMenu.get() : getMixerController()->getOutputMenu());
    _outputPopUp->setStringValue(getTrack()->getOutChannelStringValue());
    _outputPopUp->setIsEnabled(true);
}

ZKRef<ZKMenu> ZKAudioMixerTrackIOController::createGroupOutputMenu() {
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(getMixerController()->getOutputMenu()->getItems())) {
        const ZKAudioMixerTrack* group = getMixer()->getGroupTrackWithTitle(item->getTitle());
        // Leaves out groups whose sound already arrives at this track, as choosing one would close
        // a loop. If group A goes to group B, A is missing from B's menu. Entries that are not the
        // title of a group are kept.
        if (!group || !group->reaches(getTrack()))
            menu->addItemWithTitle(item->getTitle(), item->getActionName());
    }
    return menu;
}

void ZKAudioMixerTrackIOController::updateFormat() {
    if (!_formatPopUp)
        return;
    // The images are set once, and just when both were found, because they are matched to the
    // menu's entries by their order.
    if (!_formatPopUp->getItemImages()) {
        constexpr int32_t monoImage = 164;
        constexpr int32_t stereoImage = 163;
        ZKImage* mono = ZKImage::imageWithLegacyResourceId(monoImage);
        ZKImage* stereo = ZKImage::imageWithLegacyResourceId(stereoImage);
        if (mono && stereo)
            _formatPopUp->setItemImages(ZKList::createWithObjects(mono, stereo));
    }
    _formatPopUp->setMenu(getMixerController()->getFormatMenu());
    // Formats count from 1 and entries from 0, so format 2 selects entry 1. selectFormat adds the
    // 1 again.
    _formatPopUp->selectItemAtIndex(getTrack()->getChannelFormat() - 1);
    _formatPopUp->setIsEnabled(getTrack()->canChangeChannelFormat());
}

// -- Level

void ZKAudioMixerTrackIOController::updateMeter() {
    constexpr float loudestRecording = 0.8f; // on the fader's scale, about -6 dB
    if (!_meterView)
        return;
    // A strip that is not installed, or has no track, shows 0 and does not take the track's peak.
    const float level = isInstalled() && getTrack() ? ZKAudioGainToFaderPosition(getTrack()->takePeakLevel()) : 0;
    _meterView->setLevel(level, 0);
    // The order of the conditions matters: without a track the level is 0, so getTrack() is not
    // used to ask about recording.
    _meterView->setOverloaded(level > loudestRecording && getTrack()->isRecording());
}

// -- From the controls to the track

void ZKAudioMixerTrackIOController::performAction(ZKAction* action) {
    // Comes first because this action is known by its name and not by a control of this strip, so
    // the table below could not find it.
    if (getTrack() && isNamed(action, "ZKAudioMixerChooseInstrumentPlugIn"))
        return chooseInstrument(action);
    if (!getTrack() || !isSentByControl(action))
        return Inherited::performAction(action);

    using Edit = void (ZKAudioMixerTrackIOController::*)();
    // Controls are compared by pointer, and the first match ends the search. An edit can use its
    // control without a check, since it runs just when that control has sent the action.
    const std::pair<ZKControl*, Edit> edits[] = {
        {_gainControl, &ZKAudioMixerTrackIOController::editGain},
        {_panoramaControl, &ZKAudioMixerTrackIOController::editPanorama},
        {_muteButton, &ZKAudioMixerTrackIOController::editMute},
        {_soloButton, &ZKAudioMixerTrackIOController::editSolo},
        {_recordButton, &ZKAudioMixerTrackIOController::editRecording},
        {_instrumentPullDown, &ZKAudioMixerTrackIOController::openInstrument},
        {_inputPopUp, &ZKAudioMixerTrackIOController::selectInput},
        {_outputPopUp, &ZKAudioMixerTrackIOController::selectOutput},
        {_formatPopUp, &ZKAudioMixerTrackIOController::selectFormat},
        {_trackTitleTextField, &ZKAudioMixerTrackIOController::editTitle},
    };
    for (const auto& [control, edit] : edits)
        if (control == action->getControl()) {
            (this->*edit)();
            return update(); // the track may have refused it
        }
}

void ZKAudioMixerTrackIOController::editGain() {
    getTrack()->setGainFloatValue(ZKAudioFaderPositionToGain(_gainControl->getFloatValue()));
    nameEdit("Edit Track Level");
}

void ZKAudioMixerTrackIOController::editPanorama() {
    getTrack()->setPanFloatValue(_panoramaControl->getFloatValue());
    nameEdit("Edit Track Panorama");
}

void ZKAudioMixerTrackIOController::editMute() {
    // The button has already changed when the action arrives, so its value is the state the user
    // wants.
    const bool isMuted = _muteButton->getIntValue();
    getTrack()->changeIsMuted(isMuted);
    nameEdit(isMuted ? "Mute Track" : "Unmute Track");
}

// Only one track, unless the user holds the Shift key.
void ZKAudioMixerTrackIOController::editSolo() {
    // Read before clearSolo, which may reset this very track. Otherwise a click on a track that is
    // solo would find it off and switch it on again, and solo could not be ended by its own
    // button.
    const bool wasSolo = getTrack()->isSolo();
    const ZKEvent* event = ZKEvent::getCurrentEvent();
    // Without a current event there is no telling about the key, and the other tracks keep their
    // solo.
    if (event && !(event->getKeyFlags() & ZKEvent::ShiftKey))
        getMixer()->clearSolo();
    getTrack()->changeIsSolo(!wasSolo);
    nameEdit(wasSolo ? "Switch Solo Off" : "Switch Solo On");
}

void ZKAudioMixerTrackIOController::editRecording() {
    const bool isRecording = _recordButton->getIntValue();
    getTrack()->setIsRecording(isRecording);
    nameEdit(isRecording ? "Enable Track Recording" : "Disable Track Recording");
}

void ZKAudioMixerTrackIOController::finishNaming() {
    if (_trackTitleTextField)
        _trackTitleTextField->finishEditing();
}

void ZKAudioMixerTrackIOController::editTitle() {
    getTrack()->setTitle(_trackTitleTextField->getStringValue());
    nameEdit("Edit Track Title");
    // Instrument tracks are announced by title too, so a new name counts as a change to them;
    // other types of track are not announced.
    if (getTrack()->getType() == ZKAudioMixerInstrumentTrack)
        postInstrumentsDidChange();
}

void ZKAudioMixerTrackIOController::selectInput() {
    getTrack()->setInChannelStringValue(_inputPopUp->getStringValue());
    nameEdit("Select Track Input");
}

void ZKAudioMixerTrackIOController::selectOutput() {
    getTrack()->setOutChannelStringValue(_outputPopUp->getStringValue());
    updateFreeSlots();
    nameEdit("Select Track Output");
}

// An instrument that doesn't know the format leaves the track.
void ZKAudioMixerTrackIOController::selectFormat() {
    const int32_t format = _formatPopUp->getIntValue() + 1;
    ZKAudioProcessor* instrument =
        getTrack()->getType() == ZKAudioMixerInstrumentTrack ? getTrack()->getOutProcessor() : nullptr;
    // An instrument fits if it can make the format from no input or from an input of the same
    // format. For format 2 that is nothing to 2, or 2 to 2; one of them is enough.
    if (instrument && !instrument->supportsChannelFormats(ZKAudioNoChannels, format) &&
        !instrument->supportsChannelFormats(format, format))
        getMixerController()->closeProcessorPanel(instrument);
    // Comes after the panel is closed, while the instrument is still in the track and the pointer
    // to it can be used.
    getTrack()->setChannelFormat(format);
    nameEdit("Select Track Format");
}

// -- Instruments

void ZKAudioMixerTrackIOController::openInstrument() {
    getMixerController()->openProcessorPanel(getTrack()->getOutProcessor());
}

void ZKAudioMixerTrackIOController::chooseInstrument(ZKAction* action) {
    // Keeps the track that was meant, even if the strip moves on to another one during the choice.
    // The lambda captures this variable by reference, so it must be called before choosePlugIn
    // returns.
    const ZKRef<ZKAudioMixerTrack> track = getTrack();
    choosePlugIn(
        action, track->getOutProcessor(), [&](ZKAudioProcessor* processor) { track->setOutProcessor(processor); },
        "Choose Instrument");
    postInstrumentsDidChange();
}

void ZKAudioMixerTrackIOController::postInstrumentsDidChange() {
    // Carries no user info, just this controller as the sender, so observers have to look up the
    // instrument tracks themselves.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioMixerInstrumentTracksDidChangedNotification"_zk,
                                                               this);
}
