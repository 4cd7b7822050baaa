#pragma once

class ZKAudioMixer;
class ZKAudioMixerTrack;
class ZKSoundFile;

/// Hears of what a mixer records.
class ZKAudioMixerDelegate {
public:
    virtual ~ZKAudioMixerDelegate() = default;

    /// The file is still open: what is now set in its information is written into it.
    virtual void mixerTrackDidFinishRecording(ZKAudioMixer* mixer, ZKAudioMixerTrack* track, ZKSoundFile* soundFile) {}
};
