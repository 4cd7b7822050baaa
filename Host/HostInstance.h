#pragma once

#include "AudioPlugins/RTAS/PlugInInterface.h"

#include <atomic>
#include <bitset>
#include <functional>
#include <optional>
#include <span>
#include <utility>
#include <vector>

class HostSong;

/// The plug-in on one track: it gets the song's messages and the transport, and fills the track's channels.
class HostInstance : public PlugInHost {
public:
    /// Raises HostException when the plug-in refuses.
    HostInstance(const PlugInType& type, double sampleRate);
    virtual ~HostInstance();
    HostInstance(const HostInstance&) = delete;
    HostInstance& operator=(const HostInstance&) = delete;

    PlugInProcess& getProcess() { return *_process; }
    int32_t getChannelCount() const { return _channelCount; }
    /// From the next buffer on. Offline is for rendering into a file, which need not keep up with the clock.
    void setOffline(bool isOffline) { _isOffline = isOffline; }

    // -- The audio thread

    /// From now on the song goes round between these quarter notes once it has come there; frames are counted on all
    /// the same. Notes that are held at the end of the cycle end with it.
    void setCycle(double start, double end) { _cycle = {start, end}; }
    /// Plays a part of the song, from that frame on. The channels must hold it.
    void play(const HostSong& song, int64_t startFrame, std::span<float* const> channels, int32_t frameCount);
    /// Plays messages while the transport stands still.
    void play(std::span<const PlugInMidiPacket> packets, std::span<float* const> channels, int32_t frameCount);

    // -- The session

    /// All that the plug-in wants to find again.
    std::vector<std::byte> getState();
    /// False for a state that is none.
    bool setState(std::span<const std::byte> state);
    void setBypassed(bool isBypassed) { _isBypassed = isBypassed; }
    void setLoop(std::function<void()> runOnce) { _runLoopOnce = std::move(runOnce); }

    // -- For the plug-in

    const PlugInTransport& getTransport() override { return _transport; }
    bool isBypassed() override { return _isBypassed; }
    double getSampleRate() override { return _sampleRate; }
    void controlTouched(int32_t control) override {}
    void controlChanged(int32_t control, double value) override { _process->setControlValue(control, value); }
    void controlReleased(int32_t control) override {}
    void runLoopOnce() override {
        if (_runLoopOnce)
            _runLoopOnce();
    }

private:
    static constexpr size_t keyCount = 128;

    struct Cycle {
        double start;
        double end;
    };

    int32_t countFramesOfOneTempo(const HostSong& song, int64_t startFrame, int32_t frameCount) const;
    void playPart(const HostSong& song, int64_t startFrame, std::span<float* const> channels, int32_t frameCount);
    void followNote(const PlugInMidiPacket& packet);
    void releaseHeldNotes();
    void render(std::span<float* const> channels, int32_t frameCount);

    uint32_t _stateId;
    int32_t _channelCount;
    double _sampleRate;
    PlugInProcess* _process;
    PlugInTransport _transport;
    std::vector<PlugInMidiPacket> _packets;
    std::vector<float> _silence;
    std::vector<const float*> _inputs;
    std::vector<float*> _outputs;
    std::optional<Cycle> _cycle;
    std::bitset<16 * keyCount> _heldNotes;
    std::function<void()> _runLoopOnce;
    std::atomic<bool> _isBypassed{false};
    std::atomic<bool> _isOffline{false};
};
