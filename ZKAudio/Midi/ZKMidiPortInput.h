#pragma once

#include "Platform/MidiSystem.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <bitset>

class ZKMidiEvent;
class ZKMidiEventPacket;
class ZKMidiPort;
class ZKMidiSystemExclusiveEvent;

/// Makes packets of the bytes that a device sends, one a message, and lets its port send them on. It uses the same
/// packet again and again, since it stands on the thread of the driver.
class ZKMidiPortInput : private platform::MidiReceiver {
public:
    explicit ZKMidiPortInput(ZKMidiPort* port);

    /// Silent without a device of that name. Lets go of the keys that are down on one that is still open.
    void open(const std::string& deviceName);
    void close();
    bool isConnected() const { return _device && _device->isConnected(); }

private:
    void receiveBytes(std::span<const uint8_t> bytes, double time) noexcept override;
    void timePasses(double time) noexcept override;

    void receiveStatus(uint8_t status, double time);
    void receiveData(uint8_t data, double time);
    void receiveExclusiveData(uint8_t data);
    void receiveRealTimeMessage(uint8_t status, double time);
    void sendMessage(uint8_t status, uint8_t data1, uint8_t data2, double time);
    void releaseKeys();
    void sendExclusive();
    void send(ZKMidiEvent* event, double time);
    void silence(double time);

    ZKMidiPort* _port;

    ZKRef<ZKMidiEvent> _event;
    ZKRef<ZKMidiSystemExclusiveEvent> _exclusiveEvent;
    ZKRef<ZKList> _events;
    ZKRef<ZKMidiEventPacket> _packet;

    // The message that is on its way.
    uint8_t _status = 0;             ///< for which the next data bytes are meant; 0 for none
    int32_t _firstData = -1;         ///< of two data bytes, when the other one is still to come
    std::vector<uint8_t> _exclusive; ///< of a system-exclusive message, what has come
    double _exclusiveTime = 0;

    static constexpr int32_t keyCount = 128;
    std::bitset<16 * keyCount> _heldKeys; ///< those of the first channel first

    // Some devices tell all the time that they are there. When such a one falls silent, its cable is out.
    bool _tellsThatItIsThere = false;
    bool _wasHeard = false;
    double _nextCheckTime = 0;

    std::unique_ptr<platform::MidiInput> _device; ///< goes first
};
