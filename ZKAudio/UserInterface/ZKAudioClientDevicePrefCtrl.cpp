/*
 * Puts the buffer settings of the default audio device and a button to reconnect it into a
 * preferences panel. Each pop-up button shows a number kept in the preferences under its own key,
 * and a choice is read back from the button's text and stored under the same key. Building the
 * rows ends with updateControls, which fills them from the preferences. Without a default device
 * no rows are built, and the null buttons tell updateControls to do nothing.
 */
#include "ZKAudio/UserInterface/ZKAudioClientDevicePrefCtrl.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

// The names have to match those handed to addControl and addRow below, letter for letter.
ZK_DESCRIBE(ZKAudioClientDevicePrefCtrl)
    .method<&ZKAudioClientDevicePrefCtrl::selectBufferSize>("ZKSelectBufferSizeAction")
    .method<&ZKAudioClientDevicePrefCtrl::selectBufferCount>("ZKSelectBufferCountAction")
    .method<&ZKAudioClientDevicePrefCtrl::selectBufferPreload>("ZKSelectBufferPreloadAction")
    .method<&ZKAudioClientDevicePrefCtrl::reconnect>("ZReconnectClickedAction");

namespace {

constexpr float gap = 6;
constexpr float rowHeight = 20;

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Audio"); }

ZKString* getSizeKey() { return "ZKAudioClientDeviceBufferSize"_zk; }
ZKString* getCountKey() { return "ZKAudioClientDeviceBufferCount"_zk; }
ZKString* getPreloadKey() { return "ZKAudioClientDeviceBufferPreload"_zk; }

// Tests the device by class name, so the headers of those classes aren't needed here.
ZKString* getConnectionTitle(ZKAudioDevice* device) {
    if (device->isKindOfClassWithName("ZKVstPipeAudioDevice"_zk))
        return textOf("Bridge I/O:");
    if (device->isKindOfClassWithName("ZKReWireAudioDevice"_zk))
        return textOf("ReWire Client I/O:");
    return "Connection I/O:"_zk;
}

// A value that the button does not offer stands there unselected.
void show(ZKPopUpButton* button, ZKString* key, int32_t defaultValue) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // A stored 0 counts as no choice, like missing preferences: for the buffer size, 0 shows 1024
    // and 4096 shows 4096.
    const int32_t value = preferences ? preferences->getIntForKey(key) : 0;
    button->setStringValue(ZKString::createWithFormat("%i", value != 0 ? value : defaultValue));
}

// Works because the titles are bare numbers: "2048" gives 2048. The number is returned even when
// there are no preferences to keep it, so the caller can still use it.
int32_t store(ZKPopUpButton* button, ZKString* key) {
    const int32_t value = button->getStringValue()->getIntValue();
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(ZKNumber::createWithInt(value), key);
    return value;
}

} // namespace

// -- Its rows

ZKRef<ZKPopUpButton> ZKAudioClientDevicePrefCtrl::addRow(ZKRect row, ZKString* title,
                                                         std::initializer_list<int32_t> values, ZKString* actionName) {
    const float labelWidth = getPreferencesPanel()->getLabelWidth();
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(title);
    addControl(label, {row.x, row.y, labelWidth, row.height});
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    for (const int32_t value : values)
        titles->addObject(ZKString::createWithFormat("%i", value));
    ZKRef<ZKPopUpButton> button = ZKNew<ZKPopUpButton>();
    button->setItemTitles(titles);
    // With row.x 10, a row width of 400 and labels 100 wide, the button starts at 116 and is 294
    // wide, so it ends with the row at 410.
    addControl(button, {row.x + labelWidth + gap, row.y, row.width - labelWidth - gap, row.height}, ZKViewWidthSizable,
               actionName);
    return button;
}

void ZKAudioClientDevicePrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width,
                                                 float height) {
    constexpr int32_t pushButtonStyle = 5;
    Inherited::createControls(panel, x, y, width, height);
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    if (!device)
        return;
    const float labelWidth = panel->getLabelWidth();
    const ZKRef<ZKButton> reconnectButton = ZKNew<ZKButton>();
    reconnectButton->setTitle("Reconnect"_zk);
    reconnectButton->setBorderStyle(pushButtonStyle);
    addControl(reconnectButton, {x + width - labelWidth, y, labelWidth, rowHeight}, ZKViewWidthSizable,
               "ZReconnectClickedAction"_zk);
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(getConnectionTitle(device));
    label->setTextAlignment(1);
    addControl(label, {x, y, labelWidth, rowHeight});

    ZKRect row = {x, y, width, rowHeight};
    // The first line holds the label and the reconnect button. The rows follow at y + 26, y + 52
    // and y + 78, and the last ends at y + 98, the height that getSizeForWidth reports.
    row.y += rowHeight + gap;
    _bufferSizePopUpButton =
        addRow(row, textOf("Buffer Size:"), {512, 1024, 2048, 4096, 8192}, "ZKSelectBufferSizeAction"_zk);
    row.y += rowHeight + gap;
    _bufferCountPopUpButton = addRow(row, textOf("Buffer Count:"), {8, 12, 16, 24}, "ZKSelectBufferCountAction"_zk);
    row.y += rowHeight + gap;
    _bufferPreloadPopUpButton =
        addRow(row, textOf("Buffer Preload:"), {2, 3, 4, 5, 6}, "ZKSelectBufferPreloadAction"_zk);
    // Comes last, since updateControls checks only the first button and then uses all three.
    updateControls();
}

// Once the buttons are null, a later updateControls returns at once.
void ZKAudioClientDevicePrefCtrl::removeControls() {
    _bufferSizePopUpButton = nullptr;
    _bufferCountPopUpButton = nullptr;
    _bufferPreloadPopUpButton = nullptr;
    Inherited::removeControls();
}

void ZKAudioClientDevicePrefCtrl::updateControls() {
    if (!_bufferSizePopUpButton)
        return;
    // Each default is one of the values its button offers.
    show(_bufferSizePopUpButton, getSizeKey(), 1024);
    show(_bufferCountPopUpButton, getCountKey(), 8);
    show(_bufferPreloadPopUpButton, getPreloadKey(), 2);
}

// -- What the user chooses

void ZKAudioClientDevicePrefCtrl::selectBufferSize(ZKAction*) {
    // The size goes to the device as well as to the preferences; the two handlers below only store
    // their number.
    const int32_t frames = store(_bufferSizePopUpButton, getSizeKey());
    if (ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice())
        device->setBufferSize(frames);
}

void ZKAudioClientDevicePrefCtrl::selectBufferCount(ZKAction*) { store(_bufferCountPopUpButton, getCountKey()); }

void ZKAudioClientDevicePrefCtrl::selectBufferPreload(ZKAction*) { store(_bufferPreloadPopUpButton, getPreloadKey()); }

void ZKAudioClientDevicePrefCtrl::reconnect(ZKAction*) {
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    if (!device)
        return;
    // Both states are read before anything is stopped, as stopping and closing change them. A
    // device that was closed stays closed.
    const bool wasRunning = device->isRunning();
    const bool wasOpen = device->isOpen();
    if (wasRunning)
        device->stop();
    if (wasOpen) {
        device->close();
        device->open();
    }
    // Opening may fail, so the device is asked again before it runs.
    if (wasRunning && device->isOpen())
        device->run();
}
