/*
 * Shows the default audio device with its sample rate, buffer size and underrun switch, and
 * applies what the user changes there. An action enters through performAction, which halts the
 * transport, lets the handler change the device, and then brings device and transport back to what
 * they did before. Handlers therefore stop the device but leave restarting it to performAction.
 * updateControls reads everything back from the device, after a choice as well as when the device
 * reports a new configuration. The rows below the first exist only while the device is open.
 */
#include "ZKAudio/UserInterface/ZKAudioDevicePrefCtrl.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

ZK_DESCRIBE(ZKAudioDevicePrefCtrl)
    .method<&ZKAudioDevicePrefCtrl::chooseDevice>("ZKChooseDefaultAudioDeviceAction")
    .method<&ZKAudioDevicePrefCtrl::selectSampleRate>("ZKSelectSampleRateAction")
    .method<&ZKAudioDevicePrefCtrl::selectBufferSize>("ZKSelectBufferSizeAction")
    .method<&ZKAudioDevicePrefCtrl::showControlPanel>("ZKShowAsioPanelAction")
    .method<&ZKAudioDevicePrefCtrl::changeIgnoreBufferUnderruns>("ZKChangeIgnoreBufferUnderrunsAction");

namespace {

constexpr float gap = 6;
constexpr float rowHeight = 20;
// Rows count from 0, so there are four of them, and the height comes to 3 * 26 + 20 = 98.
constexpr int32_t lastRow = 3;
constexpr float driverButtonWidth = 84;

ZKRef<ZKNumberFormatter> makeFormatter(const char* unit, int32_t precision) {
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setUnit(unit);
    formatter->setPrecision(precision);
    return formatter;
}

/// Shows the numbers, and the one that holds now. What the device does not offer any more is shown as the first.
void fill(ZKPopUpButton* button, ZKList* numbers, double current, ZKFormatter* formatter, double unit,
          const char* what) {
    button->removeAllItems();
    int32_t selected = 0;
    for (ZKNumber* number : ZKEach<ZKNumber>(numbers)) {
        // The count is taken before the item is added, so it is the index the item is about to
        // get. With 44100 and 48000 offered and 48000 current, it is 1 when 48000 comes up, and
        // that item reads 48000 / 1000 = 48.
        if (number->getDoubleValue() == current)
            selected = button->getNumberOfItems();
        button->addItemWithTitle(
            formatter->getStringForFloatValue(static_cast<float>(number->getDoubleValue() / unit)));
    }
    if (button->getNumberOfItems() == 0)
        ZKLog("ZKAudioDevicePrefCtrl: No %s available", what);
    // An empty button gets -1, as there is no first item to fall back on.
    button->selectItemAtIndex(button->getNumberOfItems() > 0 ? selected : -1);
}

// Relies on fill having added one item for each number in the same order. The list is fetched anew
// by the caller and may have become shorter, hence the check against its count. Null means that
// nothing usable is chosen, and the callers then leave the device as it is.
ZKNumber* getChosenNumber(ZKPopUpButton* button, ZKList* numbers) {
    const int32_t index = button ? button->getIntValue() : -1;
    return index >= 0 && index < numbers->getCount() ? numbers->getObjectAtIndex<ZKNumber>(index) : nullptr;
}

// Who sets it up anew need not be asked to do so.
void stop(ZKAudioDevice* device) {
    device->forgetUnderrun();
    if (device->isRunning())
        device->stop();
}

void post(ZKString* name, ZKObject* sender) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(name, sender, nullptr, ZKPostNow);
}

} // namespace

// -- Its rows

ZKSize ZKAudioDevicePrefCtrl::getSizeForWidth(float width, float) {
    return {width, lastRow * (rowHeight + gap) + rowHeight};
}

ZKRect ZKAudioDevicePrefCtrl::getRect(int32_t row) const {
    // Once the first button exists its present frame counts, because it may have been resized with
    // the panel since it was created. Only row 0 itself is placed from _firstRow. Row 2 lies 2 *
    // (20 + 6) = 52 below it.
    ZKRect rect = _defaultDevicePopUpButton ? _defaultDevicePopUpButton->getFrame() : _firstRow;
    rect.y += static_cast<float>(row) * (rect.height + gap);
    return rect;
}

ZKRef<ZKPopUpButton> ZKAudioDevicePrefCtrl::addRow(int32_t row, ZKString* title, ZKString* actionName) {
    const ZKRect rect = getRect(row);
    const float labelWidth = getPreferencesPanel()->getLabelWidth();
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(title);
    // The rectangle of a row is that of its button; the label goes to the left of it, into the
    // space that createControls set aside.
    addControl(label, {rect.x - gap - labelWidth, rect.y, labelWidth, rect.height});
    ZKRef<ZKPopUpButton> button = ZKNew<ZKPopUpButton>();
    addControl(button, rect, ZKViewWidthSizable, actionName);
    // Row 0 stays as long as the panel does. The others are remembered, so that
    // removeParameterControls can take them away when the device is not open.
    if (row > 0) {
        _parameterControls.add(label);
        _parameterControls.add(button);
    }
    return button;
}

void ZKAudioDevicePrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    Inherited::createControls(panel, x, y, width, height);
    if (!ZKAudioDevice::getDefaultDevice())
        return;
    const float labelWidth = panel->getLabelWidth() + gap;
    _firstRow = {x + labelWidth, y, width - labelWidth, rowHeight};
    _defaultDevicePopUpButton =
        addRow(0, ZKLocalizedString("Device Driver:", "AudioPreferences"), "ZKChooseDefaultAudioDeviceAction"_zk);
    // chooseDevice uses the index of a title as an index into the registered devices, so names and
    // devices have to come in the same order.
    _defaultDevicePopUpButton->setItemTitles(ZKAudioDevice::getRegisteredDeviceNames());
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAudioDeviceDidChangeConfigurationNotification"_zk);
    updateControls();
}

void ZKAudioDevicePrefCtrl::removeControls() {
    // Observing ends first, so that no notification reaches updateControls while the controls are
    // being taken apart.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    removeParameterControls();
    updateDriverButton(false);
    _defaultDevicePopUpButton = nullptr;
    Inherited::removeControls();
}

void ZKAudioDevicePrefCtrl::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual("ZKAudioDeviceDidChangeConfigurationNotification"_zk))
        updateControls();
    else
        Inherited::handleNotification(notification);
}

void ZKAudioDevicePrefCtrl::updateControls() {
    // Nothing to update before createControls has built the first row, without a device, or after
    // removeControls.
    if (!_defaultDevicePopUpButton)
        return;
    if (_defaultDevicePopUpButton->getNumberOfItems() == 0)
        ZKLog("ZKAudioDevicePrefCtrl: No device available");
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    // Rates and sizes are shown only for an open device, so it is opened here if need be. If that
    // fails, the else branch below removes their rows.
    if (device && !device->isOpen())
        device->open();
    _defaultDevicePopUpButton->selectItemAtIndex(
        device ? ZKAudioDevice::getRegisteredDevices()->getIndexOfObjectIdenticalTo(device) : -1);
    if (device && device->isOpen()) {
        buildParameterControls();
        fillParameterControls(device);
    } else {
        removeParameterControls();
    }
    // Compares the exact class name, so a subclass under another name gets no button.
    updateDriverButton(device && device->getClassDescription()->getClassname()->isEqual("ZKAudioASIODevice"_zk));
}

void ZKAudioDevicePrefCtrl::buildParameterControls() {
    // Rows that are already there are kept and merely filled again, so updateControls can be
    // called any number of times.
    if (_sampleRatePopUpButton)
        return;
    _sampleRatePopUpButton =
        addRow(1, ZKLocalizedString("Sample Rate:", "AudioPreferences"), "ZKSelectSampleRateAction"_zk);
    _bufferSizePopUpButton =
        addRow(2, ZKLocalizedString("Buffer Size:", "AudioPreferences"), "ZKSelectBufferSizeAction"_zk);
    _ignoreBufferUnderrunsSwitch = ZKNew<ZKSwitchButton>();
    _ignoreBufferUnderrunsSwitch->setTitle(ZKLocalizedString("Ignore buffer underruns", "AudioPreferences"));
    ZKRect rect = getRect(lastRow);
    // Leaves 84 + 6 at the right end of the row free for the driver button, whether or not it is
    // shown.
    rect.width -= driverButtonWidth + gap;
    addControl(_ignoreBufferUnderrunsSwitch, rect, ZKViewWidthSizable, "ZKChangeIgnoreBufferUnderrunsAction"_zk);
    _parameterControls.add(_ignoreBufferUnderrunsSwitch);
}

void ZKAudioDevicePrefCtrl::fillParameterControls(ZKAudioDevice* device) {
    fill(_sampleRatePopUpButton, device->getAvailableSampleRates(), device->getSampleRate(), makeFormatter("kHz", 3),
         1000, "sample rate");
    fill(_bufferSizePopUpButton, device->getAvailableBufferSizes(), device->getBufferSize(),
         makeFormatter("Samples", 0), 1, "buffer size");
    _ignoreBufferUnderrunsSwitch->setIntValue(device->ignoresBufferUnderruns());
}

// Setting the sample rate button to null is what lets buildParameterControls build the rows again
// later.
void ZKAudioDevicePrefCtrl::removeParameterControls() {
    for (ZKControl* control : _parameterControls)
        removeControl(control);
    _parameterControls.removeAll();
    _sampleRatePopUpButton = nullptr;
    _bufferSizePopUpButton = nullptr;
    _ignoreBufferUnderrunsSwitch = nullptr;
}

void ZKAudioDevicePrefCtrl::updateDriverButton(bool isShown) {
    if (isShown == static_cast<bool>(_driverButton))
        return;
    // The member is null before the control is removed, so it never refers to a removed button.
    if (!isShown)
        return removeControl(std::exchange(_driverButton, nullptr));
    _driverButton = ZKNew<ZKButton>();
    _driverButton->setTitle("Control panel"_zk);
    ZKRect rect = getRect(lastRow);
    // Takes the last 84 of the row, the part that the switch leaves free, and stays at the right
    // edge when the width changes.
    rect.x += rect.width - driverButtonWidth;
    rect.width = driverButtonWidth;
    addControl(_driverButton, rect, ZKViewMinXMargin, "ZKShowAsioPanelAction"_zk);
}

// -- What the user chooses

// The device may be another one afterwards: what played plays on there.
void ZKAudioDevicePrefCtrl::performAction(ZKAction* action) {
    post("ZKAudioDevicePrefCtrlWillChangeDefaultDevice"_zk, this);
    ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    // What played, what was open and what ran has to be noted before the action, because the
    // handlers stop and close the device.
    const bool wasPlaying = transport->isPlaying();
    if (wasPlaying)
        transport->stop();
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    const bool wasOpen = device && device->isOpen();
    const bool wouldRun = device && (device->isRunning() || !wasOpen); // one that can't be opened stands still

    Inherited::performAction(action);

    // Asked for again, since chooseDevice may have made another device the default. From here on
    // the old pointer must not be used.
    device = ZKAudioDevice::getDefaultDevice();
    if (device && wasOpen && !device->isOpen())
        device->open();
    // If the device can't be opened, neither it nor the transport goes on. The notification below
    // is sent all the same, so each announcement of a change has its counterpart.
    if (device && device->isOpen()) {
        if (wouldRun && !device->isRunning())
            device->run();
        if (wasPlaying)
            transport->goOnPlaying();
    }
    post("ZKAudioDevicePrefCtrlDidChangeDefaultDevice"_zk, this);
}

void ZKAudioDevicePrefCtrl::chooseDevice(ZKAction*) {
    ZKList* devices = ZKAudioDevice::getRegisteredDevices();
    const int32_t index = _defaultDevicePopUpButton->getIntValue();
    if (index < 0 || index >= devices->getCount())
        return;
    // The old device is stopped before it is closed. Choosing the present default again thus
    // closes it, and updateControls opens it anew.
    if (ZKAudioDevice* device = ZKAudioDevice::getCurrentDefaultDevice()) {
        stop(device);
        if (device->isOpen())
            device->close();
    }
    ZKAudioDevice* device = devices->getObjectAtIndex<ZKAudioDevice>(index);
    stop(device);
    ZKAudioDevice::setDefaultDevice(device);
    updateControls();
}

void ZKAudioDevicePrefCtrl::selectSampleRate(ZKAction*) {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    if (ZKNumber* rate = getChosenNumber(_sampleRatePopUpButton, device->getAvailableSampleRates())) {
        // The device stands still before its rate changes; performAction runs it again.
        stop(device);
        device->setSampleRate(rate->getDoubleValue());
        device->saveSampleRate();
    }
    // Read back even when nothing was chosen, so the buttons show what the device really uses and
    // not what was asked for.
    updateControls();
}

void ZKAudioDevicePrefCtrl::selectBufferSize(ZKAction*) {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    if (ZKNumber* size = getChosenNumber(_bufferSizePopUpButton, device->getAvailableBufferSizes())) {
        stop(device);
        device->setBufferSize(size->getIntValue());
        device->saveBufferSize();
    }
    updateControls();
}

void ZKAudioDevicePrefCtrl::showControlPanel(ZKAction*) {
    ZKAudioDevice::getDefaultDevice()->showControlPanel();
    // The driver's own window may have changed rate or size, so they are read again.
    updateControls();
}

void ZKAudioDevicePrefCtrl::changeIgnoreBufferUnderruns(ZKAction*) {
    // Belongs to the class and not to one device, so no device is stopped for it here.
    ZKAudioDevice::setIgnoresBufferUnderrunsPreference(_ignoreBufferUnderrunsSwitch->getIntValue() != 0);
}
