/*
 * Lists the output channels of a ReWire device with a switch for each, and keeps these switches in
 * step with the mixer tracks of the current arrangement. The pop-up selects the device, and the
 * table asks this object for its rows. A click runs through performAction to toggleChannel, which
 * adds or removes a track and then switches the channel in the device. When another arrangement
 * becomes current, a notification leads to takeCurrentArrangement, which derives the switches anew
 * from its tracks.
 */
#include "Common/Application/ReWire/SXReWireDevicesController.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/ReWire/ZKReWireAudioProcessor.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Tables/ZKTableColumn.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXReWireDevicesController).toOne<&SXReWireDevicesController::_devicePopUp>("_devicePopUp", "ZKPopUpButton");

namespace {

constexpr char arrangementDidChange[] = "SXCurrentArrangmentChangedNotification";

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "ReWire"); }

// Pairs begin at even channels, counted from 0: 4 gives 5, and 5 gives 4.
int32_t partnerOf(int32_t channel) { return channel ^ 1; }

} // namespace

SXReWireDevicesController* SXReWireDevicesController::getSharedController() {
    // Detached from its reference, so the one controller lives until the process ends.
    static SXReWireDevicesController* const controller = ZKNew<SXReWireDevicesController>().detach();
    return controller;
}

void SXReWireDevicesController::initObject() {
    // Observes from its creation on, not just while the window is open. releaseObjects takes the
    // observer back, so that no notification reaches a dead object.
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKString::createWithCString(arrangementDidChange));
    Inherited::initObject();
}

void SXReWireDevicesController::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

// -- The window

void SXReWireDevicesController::openWindow() {
    openWindowFromUserInterface("ReWireDevices"_zk);
    // The rows of the pop-up follow the order of getProcessors, as takeSelectedDevice uses the row
    // as an index into that list.
    for (ZKReWireAudioProcessor* device : ZKEach<ZKReWireAudioProcessor>(ZKReWireAudioProcessor::getProcessors()))
        _devicePopUp->addItemWithTitle(device->getName());
    _devicePopUp->selectItemAtIndex(0);
    createTable();
    // Reads the pop-up, so it has to be filled and selected by now.
    takeSelectedDevice();
    takeCurrentArrangement();
}

void SXReWireDevicesController::createTable() {
    _tableView = ZKNew<ZKTableView>();
    _tableView->setFrame({0, 0, 252, 130});
    _tableView->setDrawsHorizontalGrid(false);
    _tableView->setFillsScrollView(true);
    const float rowHeight = _tableView->getRowHeight();

    const ZKRef<ZKSwitchButton> box = ZKNew<ZKSwitchButton>();
    box->setTitle(""_zk);
    box->setActionName("SXToggleReWireDeviceChannelActive"_zk);
    // The switches in the table send their action here, where performAction turns it into
    // toggleChannel.
    box->setResponder(this);
    _activeColumn = ZKNew<ZKTableColumn>();
    _activeColumn->setTitle("X"_zk);
    _activeColumn->setWidth(rowHeight);
    _activeColumn->setMaxWidth(rowHeight);
    _activeColumn->setDataPrototype(box);
    // Lets a press of the mouse reach the switch in the cell.
    _activeColumn->setDataPrototypeTracksMouseDown(true);
    _tableView->addColumn(_activeColumn);
    _titleColumn = ZKNew<ZKTableColumn>();
    _titleColumn->setTitle(textOf("Title"));
    // Both columns together fill the width of 252: with a row height of 18, the title would get
    // 234.
    _titleColumn->setWidth(252 - rowHeight);
    _tableView->addColumn(_titleColumn);
    _tableView->setDataSource(this);

    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({24, 46, 252, 130});
    scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    scrollView->setHasHorizontalScroller(false);
    scrollView->setHasVerticalScroller(true);
    scrollView->setHasBorder(true);
    scrollView->setBorderStyle(2);
    scrollView->setDocumentView(_tableView);
    getWindow()->addSubview(scrollView);
}

void SXReWireDevicesController::reloadChannels() {
    if (_tableView)
        _tableView->reloadData();
}

int32_t SXReWireDevicesController::getNumberOfRows(ZKTableView* tableView) {
    // Without a device the table is empty, and reloading it is still allowed.
    return _device ? _device->getOutputChannelCount() : 0;
}

ZKObject* SXReWireDevicesController::getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) {
    if (_device && column == _titleColumn)
        return _device->getChannelNameAtIndex(row);
    if (_device && column == _activeColumn)
        return ZKNumber::createWithBool(_device->isChannelEnabled(row));
    return ""_zk;
}

// -- What the user does

void SXReWireDevicesController::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    const auto is = [name](const char* other) { return name && name->isEqualToCString(other); };
    if (is("SXLaunchPanelApplication")) {
        if (_device)
            _device->launchPanelApplication();
    } else if (is("SXToggleReWireDeviceChannelActive")) {
        // The row is the channel number. With no row selected the number is out of range, and
        // toggleChannel ignores it.
        toggleChannel(_tableView->getSelectedRow());
    } else if (is("SXSelectedReWireDeviceChanged")) {
        takeSelectedDevice();
    } else {
        Inherited::performAction(action);
    }
}

void SXReWireDevicesController::takeSelectedDevice() {
    ZKList* devices = ZKReWireAudioProcessor::getProcessors();
    const int32_t index = _devicePopUp->getIntValue();
    // An empty pop-up or a list that has become shorter gives no device instead of an invalid
    // access.
    _device =
        index >= 0 && index < devices->getCount() ? devices->getObjectAtIndex<ZKReWireAudioProcessor>(index) : nullptr;
    reloadChannels();
}

void SXReWireDevicesController::toggleChannel(int32_t channel) {
    if (!_device || channel < 0 || channel >= _device->getOutputChannelCount())
        return;
    // The new state is the opposite of what the device reports, not of what the table shows.
    const bool isOn = !_device->isChannelEnabled(channel);
    if (isOn)
        _device->launchPanelApplication();
    // Without an arrangement there is no mixer to change, but the channel is still switched in the
    // device.
    if (_arrangement)
        isOn ? addTrack(channel) : removeTrack(channel);
    _device->setChannelEnabled(channel, isOn); // after the mixer, which lets the channels of its tracks sound
    // Both channels of a pair share one track, so the partner has to follow, whichever of the two
    // was clicked.
    if (_device->isChannelInStereoPair(channel))
        _device->setChannelEnabled(partnerOf(channel), isOn);
    reloadChannels();
}

void SXReWireDevicesController::addTrack(int32_t channel) {
    const bool isStereo = _device->isChannelInStereoPair(channel);
    // A pair is always named by its lower channel. Channel 5 of a stereo pair gives first 4 and
    // the title numbers 5+6, since titles count from 1. As a mono channel, 5 stays 5 and is shown
    // as 6.
    const int32_t first = isStereo ? std::min(channel, partnerOf(channel)) : channel;
    const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
    track->setReWireDevice(_device->getName(), first);
    track->setTitle(isStereo ? ZKString::createWithFormat("%@ %i+%i", _device->getName(), first + 1, first + 2)
                             : ZKString::createWithFormat("%@ %i", _device->getName(), first + 1));
    track->setChannelFormat(isStereo ? ZKAudioStereo : ZKAudioMono);
    _arrangement->getAudioMixer()->_addTrack(track);
}

void SXReWireDevicesController::removeTrack(int32_t channel) {
    ZKAudioMixer* mixer = _arrangement->getAudioMixer();
    const bool isStereo = _device->isChannelInStereoPair(channel);
    // Must be worked out as in addTrack, or a click on the upper channel of a pair would not find
    // its track.
    const int32_t first = isStereo ? std::min(channel, partnerOf(channel)) : channel;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixer->getTracks())) {
        if (track->getType() == ZKAudioMixerReWireTrack && track->getReWireFirstChannel() == first &&
            _device->getName()->isEqual(track->getReWireDeviceName())) {
            mixer->_removeTrack(track);
            // Leaves at once, because the list being walked has just changed. At most one track is
            // removed for each click.
            return;
        }
    }
}

// -- The current phrase

void SXReWireDevicesController::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqualToCString(arrangementDidChange))
        takeCurrentArrangement();
}

// The switches tell which channels have a track there.
void SXReWireDevicesController::takeCurrentArrangement() {
    const SXCurrentWork* work = SXCurrentWork::get();
    // Kept up to date even without a window, though the switches wait until openWindow calls this
    // again.
    _arrangement = work ? work->getCurrentArrangement() : nullptr;
    if (!getWindow())
        return;
    // Everything goes off first, so that channels used only by the previous arrangement do not
    // stay on.
    for (ZKReWireAudioProcessor* device : ZKEach<ZKReWireAudioProcessor>(ZKReWireAudioProcessor::getOpenProcessors()))
        device->setAllChannelsEnabled(false);
    ZKAudioMixer* mixer = _arrangement ? _arrangement->getAudioMixer() : nullptr;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixer ? mixer->getTracks() : nullptr)) {
        if (track->getType() != ZKAudioMixerReWireTrack)
            continue;
        // A track may name a device that is not found here. The loop below then does not run, and
        // the track itself stays.
        auto* device = ZKReWireAudioProcessor::getProcessorWithName(track->getReWireDeviceName());
        // The format serves as the number of channels: a format of 2 with first channel 4 switches
        // on 4 and 5.
        for (int32_t channel = 0; device && channel < track->getChannelFormat(); ++channel)
            device->setChannelEnabled(track->getReWireFirstChannel() + channel, true);
    }
    reloadChannels();
}
