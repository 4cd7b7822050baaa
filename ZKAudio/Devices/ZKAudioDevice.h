#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

class ZKAudioHostTransport;

/// Where sound leaves the system and enters it: hardware, another application, or nothing at all. It stands at the end
/// of a chain of processors, which it runs, and asks its source for each buffer.
///
/// A subclass brings the buffers: on a thread of its own it fills `_deviceInputBuffers`, gives the time manager the
/// buffer's time stamp, calls `processDeviceBuffer` and takes away `_deviceOutputBuffers`. Everything else is the main
/// thread's.
class ZKAudioDevice : public ZKAudioProcessor {
    ZK_OBJECT(ZKAudioDevice, ZKAudioProcessor)
public:
    ZKAudioDevice();

    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;
    ZKString* getObjectDescription() override { return getDeviceName(); }

    /// The name for people.
    virtual ZKString* getDeviceName();
    /// What went wrong when it was opened or started, or null.
    ZKString* getStatusMessage() const { return _statusMessage; }
    void clearStatusMessage() { _statusMessage = nullptr; }
    void appendStatusMessage(ZKString* message);
    /// Tells the user that the device cannot be used, and why.
    void tellFailure();

    // -- Opening and running. A subclass's `run` starts its stream and calls `runConnectedProcessors` with itself, and
    // its `stop` the other way round: no buffer may be in progress when it calls `stopConnectedProcessors`.

    virtual void open() {}
    virtual void close() {}
    virtual bool isOpen() { return true; }
    void runConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller) override;
    void stopConnectedProcessors(ZKAudioProcessor* model, ZKAudioProcessor* caller) override;
    /// Nobody runs a device but its owner.
    void runWithSettingsOf(ZKAudioProcessor* model) override {}
    void stopWith(ZKAudioProcessor* model) override {}
    /// It takes the output of its chain.
    bool needsDriving() override { return false; }
    /// The driver's own window.
    virtual void showControlPanel() {}
    /// The host's transport, for a device that connects to one.
    virtual ZKAudioHostTransport* getHostTransport() { return nullptr; }

    // -- Settings. They may change while the device runs: it stops, closes if it must, and goes on afterwards.

    /// Takes the values that the user has chosen, as far as the device knows them.
    virtual void loadPreferences();
    virtual void savePreferences();
    /// One of them alone: the user may have chosen the others in another program since.
    void saveSampleRate();
    void saveBufferSize();

    /// A rate that the device does not have becomes its default one.
    void setSampleRate(double sampleRate) override;
    virtual ZKList* getAvailableSampleRates();
    virtual double getDefaultSampleRate() { return 44100; }
    virtual bool isSampleRateSetByDriver() { return false; }
    virtual bool mustCloseToChangeSampleRate() { return true; }
    /// Takes the hardware's own rate when it is opened next.
    virtual void adoptDriverSampleRate() {}

    /// A size that the device does not have becomes its default one.
    void setBufferSize(int32_t frames) override;
    /// The size that the user wants, which need not be that of the buffers.
    virtual void chooseBufferSize(int32_t frames) { setBufferSize(frames); }
    virtual ZKList* getAvailableBufferSizes();
    virtual int32_t getDefaultBufferSize() { return 4096; }
    virtual bool mustCloseToChangeBufferSize() { return true; }
    /// The frames of one buffer of the hardware.
    virtual int32_t getDeviceBufferSize() { return getBufferSize(); }

    // Channels in use: not more than there are. A change leaves the device stopped.
    virtual void setDeviceInputChannelCount(int32_t count);
    virtual void setDeviceOutputChannelCount(int32_t count);
    virtual int32_t getDeviceInputChannelCount() { return _inputChannelCount; }
    virtual int32_t getDeviceOutputChannelCount() { return _outputChannelCount; }
    virtual int32_t getMaximumInputChannelCount() { return 0; }
    virtual int32_t getMaximumOutputChannelCount() { return 0; }
    virtual ZKList* getSelectableInputChannelCounts();
    virtual ZKList* getSelectableOutputChannelCounts();
    /// Whether the user chooses them. Otherwise a device uses all that it has.
    static bool allowsChannelCountSelection();
    static void setAllowsChannelCountSelection(bool isAllowed);

    // By these the processors tell the changes apart.
    static ZKModelObjectChangeKind* getSampleRateChangeKind();
    static ZKModelObjectChangeKind* getBufferSizeChangeKind();
    static ZKModelObjectChangeKind* getInputChannelCountChangeKind();
    static ZKModelObjectChangeKind* getOutputChannelCountChangeKind();

    // -- How it does

    /// In seconds.
    virtual double getInputLatency() { return getBufferSize() / getSampleRate(); }
    virtual double getOutputLatency() { return getBufferSize() / getSampleRate(); }
    /// The part of the time that the processors have taken for the last buffer; 0 while the device stands still.
    virtual float getProcessorLoad();
    /// Whether the transport should stop since the device cannot keep up. Asked for each buffer.
    virtual bool requestsTransportStop() { return false; }
    /// Or else it is told when the device stops.
    void forgetUnderrun() { _underrunOccurred = false; }
    /// Unless it ignores them, a device that is late twice leaves out a buffer to catch up.
    virtual bool ignoresBufferUnderruns() { return getIgnoresBufferUnderrunsPreference(); }
    static bool getIgnoresBufferUnderrunsPreference();
    static void setIgnoresBufferUnderrunsPreference(bool ignores);
    bool isOffline() override { return false; }

    // -- Buffers: the device's thread

    /// Lets the processors work for one buffer. What they raise costs this buffer alone.
    virtual void processDeviceBuffer();
    /// As a source, a device hands out its input.
    void renderOutput(float** out, int32_t frames) override;
    void receiveRecordingInput(float** buffers, int32_t frames, int32_t inputIndex, int32_t reserved,
                               ZKAudioTimeStamp* timeStamp) override;

    // From a change section's beginning to its end no device processes a buffer: what they play is silence. Sections
    // may nest. Never on a device's thread.
    static void beginChangeSection();
    static void endChangeSection();
    static bool isInChangeSection();

    // -- All devices, and the one that the system works with

    static void registerDevice(ZKAudioDevice* device);
    static ZKList* getRegisteredDevices();
    static ZKList* getRegisteredDeviceNames();

    /// Chosen at the first call: the one that the user prefers, or the first that opens, or a null device.
    static ZKAudioDevice* getDefaultDevice();
    /// Null when none was chosen so far.
    static ZKAudioDevice* getCurrentDefaultDevice();
    /// The same for any thread.
    static ZKPublished<ZKRef<ZKAudioDevice>>::Reader readDefaultDevice() noexcept;
    /// The user has chosen another one, which stands still. What fails is told to him; then the old one stays, if it
    /// can't be closed, or the new one stays closed.
    static void setDefaultDevice(ZKAudioDevice* device);
    /// Opens it if need be. When that fails there is no default device.
    static bool makeDefaultDevice(ZKAudioDevice* device);
    /// Null when no registered device opens.
    static ZKAudioDevice* openPreferredDevice();

protected:
    // The steps of a change of settings.
    void willChangeSampleRate();
    void didChangeSampleRate();
    void willChangeBufferSize();
    void didChangeBufferSize();
    void willChangeInputChannelCount();
    void willChangeOutputChannelCount();

    /// Unless there are buffers, makes them for the channels in use.
    void allocateDeviceBuffers();
    void freeDeviceBuffers();
    /// Null for no channels.
    ZKAudioChannels makeDeviceBuffers(int32_t channelCount);

    /// Whether the last buffer doesn't go on from the one before, since the song has stopped, begun or gone elsewhere.
    /// Loudspeakers need a joint there; hosts and files get the sound as it is.
    bool isCut() const { return _playback != _playbackBefore; }

    static ZKList* createNumberList(std::initializer_list<double> numbers);
    static ZKList* createNumberList(std::initializer_list<int32_t> numbers);

    ZKAudioChannels _deviceInputBuffers; ///< null without channels
    ZKAudioChannels _deviceOutputBuffers;
    int32_t _inputChannelCount = 0;
    int32_t _outputChannelCount = 0;
    ZKRef<ZKString> _statusMessage;
    /// Set by a subclass whose stream had to wait for sound; told when the device stops.
    std::atomic<bool> _underrunOccurred{false};
    std::atomic<bool> _isOverloaded{false}; ///< the next buffer is left out

private:
    void prepareForChange(bool mustClose);
    void goOn(bool wasOpen, bool wasRunning);
    void postConfigurationChange();
    void processBuffer();
    void runProcessors();
    void updateOverload(float load);
    void silenceOutput();
    void recoverFromException();

    int32_t _overloadCount = 0; ///< buffers in a row that took too long
    double _playback = 0;       ///< of the last buffer: when that playback has begun, or 0 while the song stands
    double _playbackBefore = 0;
};
