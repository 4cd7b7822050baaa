/*
 * Holds what audio devices have in common: first settings, status text, buffers, and letting go of
 * the hardware when the process ends. A device observes the two exit notifications from initObject
 * until releaseObjects, and either one stops and closes it. Input and output buffers are made
 * together and freed together.
 */
#include "ZKAudio/Devices/ZKAudioDevice.h"

#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioDevice);

namespace {

void letHardwareGo(ZKAudioDevice& device) {
    // The stream stops before the device closes. Each state is tested by itself, so an open device
    // that stands still is just closed.
    if (device.isRunning())
        device.stop();
    if (device.isOpen())
        device.close();
}

const ZKNotificationTable<ZKAudioDevice>& getNotifications() {
    static const ZKNotificationTable<ZKAudioDevice> notifications = {
        {"ZKApplicationWillTerminateNotification"_zk, letHardwareGo},
        {"ZKProcessWillExitOnErrorNotification"_zk, letHardwareGo},
    };
    return notifications;
}

} // namespace

ZKAudioDevice::ZKAudioDevice() {
    // Goes past this class's own setters, which choose among the values a device has: a subclass's
    // overrides cannot be reached during this constructor.
    Inherited::setSampleRate(44100);
    Inherited::setBufferSize(1024);
}

void ZKAudioDevice::initObject() {
    Inherited::initObject();
    getNotifications().observe(this);
    ZKAudioTimeManager::getDefaultTimeManager(); // the device's thread needs it
}

void ZKAudioDevice::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void ZKAudioDevice::handleNotification(ZKNotification* notification) {
    getNotifications().answer(this, notification);
    Inherited::handleNotification(notification);
}

ZKString* ZKAudioDevice::getDeviceName() { return ZKLocalizedString("Undefined device", "Audio"); }

void ZKAudioDevice::appendStatusMessage(ZKString* message) {
    // Later messages join the earlier ones after a space, so no reason is lost.
    _statusMessage = _statusMessage ? ZKString::createWithFormat("%s %s", _statusMessage, message) : message;
}

// -- Buffers of the device

ZKAudioChannels ZKAudioDevice::makeDeviceBuffers(int32_t channelCount) {
    return channelCount > 0 ? ZKAudioMakeChannels(getBufferSize(), ZKAudioBus | channelCount) : nullptr;
}

void ZKAudioDevice::allocateDeviceBuffers() {
    // One existing buffer is enough to leave everything as it is, so a new size or channel count
    // needs freeDeviceBuffers first.
    if (_deviceInputBuffers || _deviceOutputBuffers)
        return;
    _deviceOutputBuffers = makeDeviceBuffers(_outputChannelCount);
    setOutputChannelFormat(_deviceOutputBuffers ? ZKAudioBus | _outputChannelCount : ZKAudioNoChannels);
    _deviceInputBuffers = makeDeviceBuffers(_inputChannelCount);
    setInputChannelFormat(_deviceInputBuffers ? ZKAudioBus | _inputChannelCount : ZKAudioNoChannels);
}

void ZKAudioDevice::freeDeviceBuffers() {
    _deviceInputBuffers = nullptr;
    _deviceOutputBuffers = nullptr;
}
