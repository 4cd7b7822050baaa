#pragma once

#include "ZKAudio/Devices/Clients/ZKAudioPortClientDevice.h"
#include "ZKFoundation/System/ZKTimerService.h"

#include <vector>

class ZKAudioMixerPicture;

/// Lends the mixer's first sixteen tracks to a bridge in another audio application, which shows them as its own: it
/// takes the sound of each, says which are stereo, and sends what armed tracks record.
///
/// While the host stands still, the system may play through its own hardware.
class ZKBridgeAudioDevice : public ZKAudioPortClientDevice {
    ZK_OBJECT(ZKBridgeAudioDevice, ZKAudioPortClientDevice)
public:
    ZKBridgeAudioDevice();

    // What the host has said to the first question. It is asked then.
    static bool isHostRunning();
    static bool isClientRequestedByHost();
    static bool isDocumentRequestedByHost();

    /// What the host adds by itself, in milliseconds.
    static void setExtraLatency(float milliseconds);
    static void setPlaysLocally(bool playsLocally);

    void open() override;
    void close() override;
    void run() override;
    void process(float** in, float** out, int32_t frames) override;
    void renderOutput(float** out, int32_t frames) override { process(out, out, frames); }

    void showDocument(ZKFilePath* path) override;
    void showNoDocument() override;
    void showTrackCount(ZKAudioMixer* mixer) override;
    void showTracks(ZKAudioMixer* mixer) override;
    void applyTrackConfiguration(int32_t activeMask, int32_t stereoMask, int32_t recordMask) override;

    bool playsLocally() override;
    void startLocalPlayback() override;
    void stopLocalPlayback() override;
    bool isPlayingLocally() override { return _isPlayingLocally; }

protected:
    double getExtraLatency() override;
    bool isHostMessage(const ZKHostMessageReader& message) override;
    ZKData* handleHostMessage(const ZKHostMessageReader& message) override;
    bool canRender() override { return ZKAudioPortClientDevice::canRender() && !_isPlayingLocally; }

private:
    /// The host's transport as it was last told, to this run of the device and this mixer.
    struct HostState {
        uint32_t runNumber = 0;
        const ZKAudioProcessor* mixer = nullptr;
        double tempo = 0;
        int32_t numerator = 0;
        int32_t denominator = 0;
        bool isCycling = false;
        double cycleStart = 0;
        double cycleEnd = 0;
    };
    /// The sound of one channel that the host has not taken yet.
    struct Entry {
        uint32_t track; ///< as the host counts: the mixer's first one is not there
        uint32_t channel;
        size_t firstSample;
        size_t length;
    };

    void sendHostRequest(ZKObject* object);
    void checkHostState();

    void followHost(const ZKHostMessageReader& message);
    void followHostCycle(const HostState& state);
    ZKData* processHostBuffer(const ZKHostMessageReader& message);
    void keepSound(const ZKAudioMixerPicture& mixer, uint32_t trackMask, int32_t frames);
    size_t countTracks() const;
    ZKData* takeAudioReply();
    void receiveHostRecording(const ZKHostMessageReader& message);

    ZKRepeatingCall _watchdog;
    std::atomic<bool> _isHostPlaying{false};
    std::atomic<double> _lastHostContact{0};
    std::atomic<uint32_t> _runNumber{0};

    ZKRef<ZKAudioDevice> _localDevice; ///< null before the first playback there
    std::atomic<bool> _isPlayingLocally{false};

    // Of the port's thread.
    HostState _hostState;
    int32_t _rendersToIgnore = 0; ///< which the host still sends after its stop
    std::vector<Entry> _entries;
    size_t _nextEntry = 0;
    std::vector<float> _samples;
    ZKHostMessageWriter _reply;
};
