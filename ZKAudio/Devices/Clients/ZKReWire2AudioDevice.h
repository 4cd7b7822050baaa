#pragma once

#include "ZKAudio/Devices/Clients/ZKAudioPortClientDevice.h"

/// Plays into a ReWire2 panel in another audio application. Both sides share one transport: what the system wants of it
/// goes to the host, and happens when the host has done it.
class ZKReWire2AudioDevice : public ZKAudioPortClientDevice {
    ZK_OBJECT(ZKReWire2AudioDevice, ZKAudioPortClientDevice)
public:
    ZKReWire2AudioDevice();

    /// Whether there was such a panel at the first question.
    static bool isHostRunning();
    /// Of devices that are made from now on. It is a part of the panel's name.
    static void setChannelCount(int32_t count);
    /// What the host adds by itself, in milliseconds.
    static void setExtraLatency(float milliseconds);

    /// Waits until the host has told where it is, ten seconds at most.
    void open() override;

    void requestHostPlay() override;
    void requestHostStop() override;
    void requestHostTempo(double tempo) override;
    void requestHostTimeSignature(int32_t numerator, int32_t denominator);
    void requestHostCycle(double startBeat, double endBeat, bool isOn) override;
    void requestHostLocate(double beat) override;

protected:
    double getExtraLatency() override;
    bool isHostMessage(const ZKHostMessageReader& message) override;
    ZKData* handleHostMessage(const ZKHostMessageReader& message) override;

    double _longestQuery = 10; ///< in seconds

private:
    ZKString* getHostPortName() const;
    void sendHostRequest(const ZKHostMessageWriter& request);
    void queryHostState();
    void takePosition(double beat);
    ZKData* processHostBuffer(const ZKHostMessageReader& message);

    std::atomic<bool> _isWaitingForHost{true};
    ZKHostMessageWriter _reply;
};
