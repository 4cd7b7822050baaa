#pragma once

#include "ZKAudio/Midi/ZKMidiComponent.h"

#include <atomic>

class ZKAudioTimeManager;

/// Sends MIDI in step with the transport. While it is connected it is active: the time manager tells it of each buffer,
/// and of each start and stop.
///
/// What it sends in a buffer it has made beforehand, packets with their events, since that is the audio thread.
class ZKMidiSender : public ZKMidiComponent {
    ZK_OBJECT(ZKMidiSender, ZKMidiComponent)
public:
    using ActiveSenders = ZKPublished<std::vector<ZKRef<ZKMidiSender>>>;
    /// The active senders of this moment, who stay as long as the answer does. The time manager calls the last one
    /// first.
    static ActiveSenders::Reader getActiveSenders() noexcept;

    virtual void timeManagerWillProcessBuffer(ZKAudioTimeManager* timeManager, int32_t frames) {}
    virtual void timeManagerDidProcessBuffer(ZKAudioTimeManager* timeManager) {}
    virtual void timeManagerWillStartPlaying(ZKAudioTimeManager* timeManager) {}
    virtual void timeManagerDidStartPlaying(ZKAudioTimeManager* timeManager) {}
    virtual void timeManagerWillStopPlaying(ZKAudioTimeManager* timeManager) {}
    virtual void timeManagerDidStopPlaying(ZKAudioTimeManager* timeManager) {}

    /// Whether other machines follow the song by it. They are left alone while that is exported as fast as it can be.
    virtual bool leadsMachines() const { return false; }

    virtual void addToActiveSenders();
    virtual void removeFromActiveSenders();

    void _addConnection(ZKMidiConnection* connection) override;
    void _removeConnection(ZKMidiConnection* connection) override;

protected:
    /// For a message that is due then, when it is to be sent: machines hear none before the last one, also where a
    /// sound card was held up, and its buffers overlap for a moment.
    double putInOrder(double time) noexcept;
    /// Of the last message, which may still be on its way.
    double getLastTime() const noexcept { return _lastTime; }

private:
    std::atomic<double> _lastTime{0};
};
