#pragma once

#include "ZKAudio/Mixer/ZKAudioHeardGain.h"
#include "ZKAudio/Mixer/ZKAudioMixing.h"
#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"
#include "ZKAudio/Mixer/ZKReWireSource.h"
#include "ZKAudio/Processing/ZKAudioJoint.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>
#include <memory>
#include <vector>

class ZKAudioMeter;
class ZKAudioMixerMidiInput;
class ZKAudioMixerRecording;
class ZKAudioTimeEnvironment;
class ZKAudioTimeStamp;

/// One buffer, and what transport and mixer want in it.
struct ZKAudioMixerBuffer {
    int32_t frames = 0;
    int32_t framesToRecord = 0; ///< into files, of what the tracks play
    double sampleRate = 0;
    ZKAudioTimeStamp* timeStamp = nullptr; ///< may be null, like the next
    ZKAudioTimeEnvironment* timeEnvironment = nullptr;
    bool canPlay = false;         ///< whether the processors of audio tracks sound
    bool armedTracksPlay = false; ///< whether those of armed tracks do
    bool isOnlyHeard = false;     ///< and not written into files, which get the sound as it is
};

/// The sound of a track, and how far its effects still ring. It goes on from one picture of the mixer to the next, and
/// belongs to the audio thread.
struct ZKAudioMixerSignal {
    ZKAudioMixerSignal(int32_t bufferSize, int32_t resetsBefore)
        : channels(ZKAudioMakeChannels(bufferSize, ZKAudioStereo)),
          recordedChannels(ZKAudioMakeChannels(bufferSize, ZKAudioStereo)), resetCount(resetsBefore) {}

    ZKAudioChannels channels;
    ZKAudioChannels recordedChannels; ///< with gain and pan
    int32_t soundingFrames = 0;       ///< of this buffer
    int32_t ringingFrames = 0;        ///< that the effects of an audio track still have, unless more is heard
    bool hasInput = false;            ///< for this buffer, from the device
    int32_t resetCount;
    bool wasAudible = true;             ///< in the last buffer
    std::array<ZKAudioJoint, 2> joints; ///< where the track is muted, or heard again

    bool glides = false; ///< to gains that have changed since the last buffer
    ZKAudioHeardGain heardGain;
    ZKAudioHeardGain heardLeftPan;
    ZKAudioHeardGain heardRightPan;
    ZKAudioGain gain = 1; ///< of this buffer, like the next
    ZKAudioStereoGain pan{1, 1};
};

/// A mixer track in a picture for the audio thread.
class ZKAudioMixerStrip {
public:
    struct Slot {
        ZKAudioRunningProcessor processor; ///< null in a free slot
        bool isBypassed = false;
        /// That the effect may still have of what it heard before it was bypassed. For the audio thread.
        std::shared_ptr<int32_t> ringingFrames;
    };

    // Each buffer reads these first, and so they stand together.
    int32_t type = 0;
    int32_t channelFormat = ZKAudioMono;
    std::shared_ptr<ZKAudioMixerSignal> signal;
    const float* left = nullptr; ///< its channels; a mono track has the same one twice
    const float* right = nullptr;
    std::shared_ptr<ZKAudioMeter> meter;
    float gain = 1;
    float leftPan = 1;
    float rightPan = 1;
    bool isAudible = false;
    bool isArmed = false;
    /// Null where the track has channels of its own, or none at all.
    const ZKAudioMixerStrip* group = nullptr;
    int32_t firstOutput = 0;
    int32_t outputCount = 0;

    ZKAudioRunningProcessor source;
    std::shared_ptr<ZKAudioMixerMidiInput> midiInput;
    ZKInterfaceRef<ZKReWireSource> reWireSource;
    int32_t reWireChannel = 0;
    std::vector<const ZKAudioMixerStrip*> members; ///< of a group track
    std::vector<Slot> slots;                       ///< equalizers before inserts
    bool staysAwake = false;                       ///< plays on while its source is silent

    std::vector<float> sends; ///< one for each aux; none where it is not positive
    std::shared_ptr<std::vector<ZKAudioHeardGain>> heardSends;

    bool playsInputThrough = false;
    int32_t firstInput = 0;
    int32_t inputCount = 1;
    std::shared_ptr<ZKAudioMixerRecording> inputRecording;
    std::shared_ptr<ZKAudioMixerRecording> outputRecording;

    int32_t resetCount = 0; ///< how often the effects were told to forget their sound

    // -- Audio thread

    bool isRecordingFromInputChannel(int32_t channel) const { return isArmed && firstInput == channel; }
    /// Takes the device's input for the next buffer: a pair of channels, which may be the same one twice.
    void receiveInput(float* const* inputs, int32_t frames) const;
    void recordInput(float* const* inputs, int32_t frames, double sampleRate, bool isSongTimeKnown) const;

    /// Plays the source and lets it pass the effects.
    void process(const ZKAudioMixerBuffer& buffer) const;
    // What becomes of the sound then.
    void addToOutputChannels(float* const* outputs, int32_t count) const;
    void addToGroupTrack(const ZKAudioMixerStrip& groupTrack) const;
    void addToAuxBuffers(float* const* channels, int32_t channelCount, int32_t auxIndex, bool isPreFader) const;

    /// For devices that send tracks one by one: turns the sound, where it lies, into what the mixer would add.
    void applyGainAndPan(int32_t firstFrame, int32_t frameCount) const;
    float* const* getChannels() const { return signal->channels.get(); }

private:
    int32_t play(const ZKAudioMixerBuffer& buffer) const;
    void softenMuting(int32_t frames) const;
    void followFader(int32_t frames) const;
    int32_t playSource(const ZKAudioMixerBuffer& buffer) const;
    int32_t playInput(const ZKAudioMixerBuffer& buffer) const;
    int32_t playAudio(const ZKAudioMixerBuffer& buffer) const;
    int32_t playMembers(int32_t frames) const;
    int32_t playInstrument(const ZKAudioMixerBuffer& buffer) const;
    int32_t playReWire(int32_t frames) const;
    bool hasRunningSource() const;
    void clear(int32_t frames) const;

    void applyEffects(const ZKAudioMixerBuffer& buffer) const;
    void letRingOut(const Slot& slot, int32_t frames) const;
    void followRinging(const ZKAudioMixerBuffer& buffer, int32_t soundingFrames) const;
    int32_t takeRingingFrames(int32_t mostFrames) const;
    void resetEffects() const;
    void recordOutput(int32_t frames) const;

    bool isStereo() const { return channelFormat == ZKAudioStereo; }
    float getGainOfChannel(int32_t channel) const;
    ZKAudioStereoGain getStereoGain(ZKAudioGain level) const {
        return {level * signal->pan.left, level * signal->pan.right};
    }
    float addToStereo(float* const* channels, ZKAudioGain level) const;
    float addToMono(float* channel, ZKAudioGain level) const;
    void raiseMeter(float level) const;
};
