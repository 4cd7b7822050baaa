#pragma once

#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"
#include "ZKAudio/Devices/Clients/ZKHostMessage.h"

#include <array>
#include <atomic>

class ZKMessagePort;

/// A device with a port of its own, to which its host sends messages. One that asks for sound is answered with it.
class ZKAudioPortClientDevice : public ZKAudioClientDevice {
    ZK_OBJECT(ZKAudioPortClientDevice, ZKAudioClientDevice)
public:
    void releaseObjects() override;

    void close() override;
    bool isOpen() override { return static_cast<bool>(_clientPort); }

    ZKList* getAvailableSampleRates() override;
    bool mustCloseToChangeSampleRate() override { return false; }
    int32_t getDefaultBufferSize() override { return longestBuffer; }
    /// On the port's thread, the length of the buffer in progress: the host chooses it anew each time.
    int32_t getBufferSize() override;
    double getOutputLatency() override;
    float getProcessorLoad() override { return isRunning() ? _processorLoad.load() : 0; }
    /// The host keeps the time.
    bool ignoresBufferUnderruns() override { return true; }

    bool suspendProcessing() override;
    void resumeProcessing() override { _isProcessingEnabled = true; }

protected:
    static constexpr int32_t longestBuffer = 2048;

    explicit ZKAudioPortClientDevice(int32_t channelCount) : ZKAudioClientDevice(channelCount, longestBuffer) {}

    /// Whether the port could be made. Another device may have the name.
    bool openClientPort(ZKString* name, int32_t longestMessage);
    /// Whether the host has a port of that name.
    bool connectToHost(ZKString* name);
    /// Null when the host has gone, or does not answer in time.
    ZKRef<ZKData> askHost(ZKString* portName, ZKData* request, double timeoutInSeconds);

    /// What the user has set, in seconds.
    virtual double getExtraLatency() = 0;
    bool isProcessingEnabled() const { return _isProcessingEnabled; }

    // -- The port's thread

    /// What a message has to look like. `handleHostMessage` gets no other one.
    virtual bool isHostMessage(const ZKHostMessageReader& message) = 0;
    bool canRender() override { return ZKAudioClientDevice::canRender() && _isProcessingEnabled; }
    /// For a buffer that is not longer than the others.
    BufferLock renderFrames(int32_t frames);
    /// Null for no answer.
    virtual ZKData* handleHostMessage(const ZKHostMessageReader& message) = 0;

    void followSampleRate(double sampleRate);
    /// Sound is in two buffers at a time: the host's, and the one that is made.
    void noteLatency(int32_t frames, double sampleRate);
    /// Tells how much of the host's time the answer has taken.
    ZKData* measureLoad(const std::function<ZKData*()>& answer);
    /// Returns when the transport plays, or the main thread is too busy.
    void startTransport(double beat);
    ZKData* makeReply(const ZKHostMessageWriter& message);

private:
    static ZKData* serve(ZKMessagePort* port, ZKData* request);
    bool connect(ZKString* hostPortName);

    std::mutex _hostLock;
    ZKRef<ZKMessagePort> _hostPort;
    ZKRef<ZKMessagePort> _clientPort;
    std::atomic<bool> _isClosing{false};
    std::atomic<bool> _isProcessingEnabled{true};

    std::array<double, 16> _latencyHistory{};
    size_t _latencyIndex = 0;
    std::atomic<double> _averageLatency{0};
    std::atomic<float> _processorLoad{0};
    double _lastProcessTime = 0; ///< when the last answer was ready, or 0
    ZKRef<ZKData> _replyData;
};
