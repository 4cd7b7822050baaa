#pragma once

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKAudio/Time/ZKAudioHostTransport.h"

#include <functional>
#include <mutex>

class ZKAudioMixer;
class ZKAudioMixerTrack;
class ZKAudioTimeManager;

/// A device that is another audio application, the host: it asks for each buffer, and its transport leads.
///
/// The host's messages come on a thread of the device, which is the audio thread for the time of a buffer. What the
/// host does with its transport becomes requests to the time manager.
class ZKAudioClientDevice : public ZKAudioDevice, public ZKAudioHostTransport {
    ZK_OBJECT(ZKAudioClientDevice, ZKAudioDevice)
public:
    void initObject() override;
    void releaseObjects() override;

    ZKAudioHostTransport* getHostTransport() override { return this; }
    ZKString* getDeviceName() override;
    void run() override;
    void stop() override;

    // The host decides on rate, buffers and channels.
    void loadPreferences() override {}
    ZKList* getAvailableBufferSizes() override { return createNumberList({getBufferSize()}); }
    void setDeviceInputChannelCount(int32_t count) override;
    void setDeviceOutputChannelCount(int32_t count) override;
    int32_t getDeviceInputChannelCount() override { return _outputChannelCount; }
    int32_t getMaximumOutputChannelCount() override { return _outputChannelCount; }

    // What else a host may show.
    virtual void showNoDocument() {}
    virtual void showTrackCount(ZKAudioMixer* mixer) {}

    /// The system renders for itself: the host gets no answer until `resumeProcessing`. False where the device must be
    /// closed instead.
    virtual bool suspendProcessing() { return false; }
    virtual void resumeProcessing() {}

protected:
    ZKAudioClientDevice(int32_t channelCount, int32_t bufferSize);

    /// The device's thread: where the next buffer lies.
    void placeBuffer(int64_t sampleIndex, double beat);
    int64_t getSampleIndex() const;

    /// As long as somebody holds this, `run` and `stop` wait, and the buffers stay as they are.
    using BufferLock = std::unique_lock<std::mutex>;
    /// The device's thread: lets the source play one buffer into `_deviceOutputBuffers`. Nobody holds the answer when
    /// nothing runs.
    BufferLock renderBuffer();
    BufferLock waitForBufferEnd() { return BufferLock(_bufferLock); }
    virtual bool canRender() { return isRunning(); }

    /// For a host that configures the tracks of the mixer that plays here: nobody undoes that on this side. Afterwards
    /// armed tracks record what the host sends.
    void changeTracks(const std::function<void(ZKAudioMixer& mixer)>& change);
    static void setArmed(ZKAudioMixerTrack* track, bool isArmed);

    ZKRef<ZKAudioTimeStamp> _timeStamp;

private:
    std::mutex _bufferLock;
};

/// What a host may say. No sound has another one.
constexpr bool ZKAudioClientDeviceIsSampleRate(double sampleRate) { return sampleRate >= 1000 && sampleRate <= 1e6; }
/// Lets the system follow the host's sample rate.
void ZKAudioClientDeviceSyncSampleRate(ZKAudioTimeManager* timeManager, ZKAudioDevice* device, double sampleRate);
/// In quarter notes.
void ZKAudioClientDeviceRequestCycle(ZKAudioTimeManager* timeManager, double startBeat, double endBeat, bool isOn);
/// A time stamp of which only the beat is known.
ZKRef<ZKAudioTimeStamp> ZKAudioClientDeviceMakeTimeStamp(double beat);
