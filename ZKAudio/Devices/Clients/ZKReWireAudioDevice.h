#pragma once

#include "ZKAudio/Devices/Clients/ZKAudioStreamClientDevice.h"

#include <optional>

/// Plays into a ReWire panel in another audio application, on eight channels. What the system wants of the host's
/// transport waits until the host has taken it.
class ZKReWireAudioDevice : public ZKAudioStreamClientDevice {
    ZK_OBJECT(ZKReWireAudioDevice, ZKAudioStreamClientDevice)
public:
    ZKReWireAudioDevice();

    /// Whether there is such a panel.
    static bool isHostRunning();

    void requestHostPlay() override { requestHostStart(); }
    void requestHostStart();
    void requestHostStop() override;
    void requestHostLocate(double beat) override;
    void requestHostTempo(double tempo) override;
    void requestHostTimeSignature(int32_t numerator, int32_t denominator);
    void requestHostCycle(double startBeat, double endBeat, bool isOn) override;

protected:
    void handleMessage(uint32_t kind, const ZKHostMessageReader& message) override;
    void sendOutput() override;
    bool sendNextRequest() override;
    void takeTimeMap(ZKList* timeMap) override;

private:
    struct TimeSignature {
        int32_t numerator;
        int32_t denominator;
        bool operator==(const TimeSignature&) const = default;
    };
    struct Requests {
        std::optional<bool> start;
        std::optional<bool> stop;
        std::optional<double> locate;
        std::optional<double> tempo;
        std::optional<TimeSignature> timeSignature;
        std::optional<Cycle> cycle;
    };

    template <class Value>
    void request(std::optional<Value> Requests::*member, Value value);
    Requests getRequests();
    /// Sends the message with that request, which is done when the host has taken it, unless it has changed meanwhile.
    template <class Value>
    bool deliver(std::optional<Value> Requests::*member, const Requests& wanted);

    std::mutex _requestLock;
    Requests _requests;
};
