#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

class ZKAudioMixer;

/// The transport of a host, where the system plays along with another audio application. A device that connects the two
/// implements what its host can do. What the host then does comes back as requests to the time manager.
class ZKAudioHostTransport {
public:
    virtual ~ZKAudioHostTransport() = default;

    virtual void requestHostPlay() {}
    virtual void requestHostStop() {}
    // In quarter notes, and quarter notes a minute.
    virtual void requestHostLocate(double beat) {}
    virtual void requestHostCycle(double startBeat, double endBeat, bool isOn) {}
    virtual void requestHostTempo(double tempo) {}

    /// Whether the system plays through its own hardware as long as it does not follow the host.
    virtual bool playsLocally() { return false; }
    virtual void startLocalPlayback() {}
    virtual void stopLocalPlayback() {}
    virtual bool isPlayingLocally() { return false; }

    /// The host's tracks, one bit a track.
    virtual void applyTrackConfiguration(int32_t activeMask, int32_t stereoMask, int32_t recordMask) {}

    /// For a host that shows what is open. Null for a document without a file, and for none.
    virtual void showDocument(ZKFilePath* path) {}
    virtual void showTracks(ZKAudioMixer* mixer) {}
};
