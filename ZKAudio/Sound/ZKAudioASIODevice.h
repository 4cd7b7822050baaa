#pragma once

#include "Platform/Sound/SoundCard.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Processing/ZKAudioJoint.h"
#include "ZKAudio/Sound/ZKSoundCardClock.h"

/// Records and plays by a sound card, with little delay. There is one for each card of the machine.
///
/// While the device is open its card runs, and calls for each buffer. Only while the device runs, too, the processors
/// work; otherwise the card plays silence.
class ZKAudioASIODevice : public ZKAudioDevice, private platform::SoundCardClient {
    ZK_OBJECT(ZKAudioASIODevice, ZKAudioDevice)
public:
    static ZKAudioASIODevice* createWithDriverName(ZKString* driverName);
    static ZKList* getInstalledDriverNames();

    ZKAudioASIODevice();
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    ZKString* getDeviceName() override;
    void open() override;
    void close() override;
    bool isOpen() override { return _card != nullptr; }
    void run() override;
    void stop() override;
    void showControlPanel() override;

    // -- What the card offers: whoever asks opens it.

    /// Unless the card forgets its rate whenever it is closed.
    bool isSampleRateSetByDriver() override { return _remembersSampleRate; }
    void adoptDriverSampleRate() override { _adoptsDriverSampleRate = true; }
    void setSampleRate(double sampleRate) override;
    ZKList* getAvailableSampleRates() override;
    double getDefaultSampleRate() override;
    void setBufferSize(int32_t frames) override;
    /// One size alone, where the card's own settings decide.
    ZKList* getAvailableBufferSizes() override;
    int32_t getDefaultBufferSize() override;
    int32_t getMaximumInputChannelCount() override;
    int32_t getMaximumOutputChannelCount() override;

    double getInputLatency() override;
    double getOutputLatency() override;
    bool requestsTransportStop() override { return _isOverloaded; }

private:
    using Channels = std::vector<platform::SoundCard::Channel>;

    // The steps of opening: without success they say why.
    std::unique_ptr<platform::SoundCard> loadDriver();
    bool initStaticData(platform::SoundCard& card);
    bool createBuffers(platform::SoundCard& card);
    void fail(const char* reason);

    bool isReady();
    void takeSampleRate(platform::SoundCard& card);
    void takeBufferSize(const platform::SoundCard::BufferSizes& sizes);
    ZKList* getSelectableBufferSizes(const platform::SoundCard::BufferSizes& sizes);
    void takeChannelCounts();
    static ZKString* getResetRequestName();
    void resetAfterRequest();

    // -- The card's thread

    void processHalf(int half, std::optional<int64_t> position) noexcept override;
    void requestReset() noexcept override;
    void latenciesDidChange(platform::SoundCardLatencies latencies) noexcept override;
    void placeBuffer(std::optional<int64_t> position);
    void processInputsAndOutputs(size_t half);
    void playSilence(size_t half);

    ZKRef<ZKString> _driverName;
    ZKRef<ZKList> _sampleRates; ///< null until somebody asks for them
    bool _adoptsDriverSampleRate = true;
    bool _remembersSampleRate = true;
    int32_t _chosenBufferSize = 0; ///< 0 until somebody chooses one
    bool _isOpening = false;

    Channels _inputs; ///< they stand while the card is open, as do the outputs
    Channels _outputs;
    std::atomic<int32_t> _inputLatency{0}; ///< in frames
    std::atomic<int32_t> _outputLatency{0};

    ZKPublished<bool> _isProcessing;
    std::atomic<bool> _isResetPending{false}; ///< the card's buffers are left alone
    int64_t _nextPosition = 0;                ///< of the card's thread, as are the next two
    ZKSoundCardClock _clock;
    std::vector<ZKAudioJoint> _joints;       ///< of each output
    ZKRef<ZKAudioTimeStamp> _timeStamp;      ///< when the buffer's output is heard
    ZKRef<ZKAudioTimeStamp> _inputTimeStamp; ///< when its input was played

    std::unique_ptr<platform::SoundCard> _card; ///< null while the device is closed
};
