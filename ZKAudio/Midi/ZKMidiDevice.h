#pragma once

#include "ZKFoundation/Model/ZKModelObject.h"

class ZKMidiComponent;
class ZKMidiEvent;
class ZKMidiPort;
class ZKMidiQueue;

/// A controller or a control surface that the user has set up: it names the port on which it sends and the one to which
/// it listens. Subclasses make it work.
///
/// The preferences keep the devices, and which of them are enabled. Everything here belongs to the main thread; the
/// input waits in a queue.
class ZKMidiDevice : public ZKModelObject {
    ZK_OBJECT(ZKMidiDevice, ZKModelObject)
public:
    // -- All devices. Adding, removing and renaming one posts "ZKMidiDeviceListChangedNotification", and enabling it
    // "ZKMidiDeviceEnabledNotification" or "ZKMidiDeviceDisabledNotification".

    /// Whether enabled devices run. To be said before anybody asks for them; it neither starts nor stops one.
    static void setDevicesActive(bool areActive);
    /// The first call starts those that are enabled.
    static ZKList* getLoadedDevices();
    static void addLoadedDevice(ZKMidiDevice* device);
    static void removeLoadedDevice(ZKMidiDevice* device);
    static void setDeviceEnabled(ZKMidiDevice* device, bool isEnabled);
    static bool isDeviceEnabled(ZKMidiDevice* device);
    /// For whoever has changed a device by itself, and not the list.
    static void storeDevices();
    /// Offers the event to the devices at that port, one after the other. False when none of them has a use for it.
    static bool dispatchEvent(ZKMidiEvent* event, ZKMidiPort* port);

    // -- What a kind of device adds

    /// Brings the device into service: `openPorts`, and whatever it takes to hear its queue.
    virtual void start();
    virtual void stop();
    /// Whether the device has a use for the event, so that nobody else gets it.
    virtual bool handleMidiEvent(ZKMidiEvent* event) { return false; }
    /// Called before a ZKMidiDevicePause ends, to take what still waits, which is dropped, too. Meanwhile keys may have
    /// been let go, and faders moved away from where the mixer has them.
    virtual void pauseWillEnd() {}
    /// The class of the window in which the user sets up the device.
    virtual ZKString* getConfigurationControllerClassName();

    // -- One device

    bool isRunning() const { return _isRunning; }
    void setTitle(ZKString* title);
    ZKString* getTitle() const { return _title; }
    /// Names of ports, or null. A device that runs goes on with the new port.
    void setMidiSourceIdentifier(ZKString* identifier);
    ZKString* getMidiSourceIdentifier() const { return _midiSourceIdentifier; }
    void setMidiDestinationIdentifier(ZKString* identifier);
    ZKString* getMidiDestinationIdentifier() const { return _midiDestinationIdentifier; }

    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

protected:
    /// A side without a port, or whose port is not there, stays without.
    void openPorts();
    void closePorts();

    bool _isRunning = false;            ///< set by `start` and `stop`
    ZKRef<ZKMidiQueue> _sourceQueue;    ///< what the device sends, while its ports are open
    ZKRef<ZKMidiPort> _destinationPort; ///< it plays what it receives; null while the ports are closed

private:
    void setIdentifier(ZKRef<ZKString>& identifier, ZKString* newIdentifier);

    ZKRef<ZKString> _midiSourceIdentifier;
    ZKRef<ZKString> _midiDestinationIdentifier;
    ZKRef<ZKString> _title;
    ZKRef<ZKMidiComponent> _destinationHolder; ///< connected to the destination port, which is open as long
};
