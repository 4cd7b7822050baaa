#pragma once

#include "ZKAudio/Mixer/ZKAudioMeter.h"
#include "ZKAudio/Mixer/ZKAudioMixerReturn.h"
#include "ZKAudio/Mixer/ZKAudioMixerStrip.h"

#include <array>
#include <optional>

class ZKAudioDevice;

/// Where in the song armed tracks take their input, in seconds. An end that is missing is open.
struct ZKAudioPunchRange {
    /// The input is recorded for a while before and after, so that there is something to cut.
    static constexpr double recordedMargin = 0.5;

    std::optional<double> start;
    std::optional<double> end;

    bool contains(double time, double margin = 0) const {
        return !(start && *start - margin > time) && !(end && time > *end + margin);
    }
};

/// A mixer as the audio thread sees it: the tracks in order, with their slots, routes, gains and files of one moment.
///
/// Nobody changes a picture that is published: each edit makes a new one. What goes on from one to the next, such as
/// the sound of a track, is shared by them.
class ZKAudioMixerPicture {
public:
    std::vector<ZKAudioMixerStrip> tracks;
    /// Groups come last, and one that feeds another before that.
    std::vector<const ZKAudioMixerStrip*> processingOrder;
    std::vector<ZKAudioMixerReturn> auxes;

    int32_t bufferSize = 0;
    double sampleRate = 0;
    std::vector<float> outputGains;
    std::shared_ptr<std::vector<ZKAudioHeardGain>> heardOutputGains;
    std::shared_ptr<std::vector<ZKAudioMeter>> outputMeters;
    int32_t mainOutput = 0; ///< the first of two channels
    ZKAudioRunningProcessor filePlayer;
    /// These stand in for channels that the device does not have.
    ZKAudioChannels spareChannels;
    ZKRef<ZKAudioDevice> device;

    bool followsTransport = true; ///< plays and records only while the transport plays
    bool isPunchRecording = false;
    ZKAudioPunchRange punchRange;
    std::shared_ptr<ZKAudioMixerRecording> mixdown;
    std::shared_ptr<int64_t> recordedFrames; ///< null while the mixer does not record
    int32_t recordingFrameLimit = -1;

    /// When all tracks are there.
    void orderTracks();

    // -- Audio thread

    void process(float* const* outputs, int32_t frames) const;
    void receiveInput(float* const* inputs, int32_t channelCount, int32_t frames) const;
    /// From a device that hands out its input by itself.
    void receiveRecordingInput(float* const* inputs, int32_t frames, int32_t channel,
                               const ZKAudioTimeStamp* timeStamp) const;

private:
    bool canPlay() const;
    std::optional<double> getSongTime() const;
    float* getSilentChannel(int32_t frames) const;
    ZKAudioMixerBuffer makeBuffer(int32_t frames) const;
    int32_t countFramesToRecord(int32_t frames) const;
    std::array<float*, 2> getPair(float* const* outputs, int32_t first) const;
    void playFile(float* const* outputs, int32_t frames) const;
    void playTracks(float* const* outputs, const ZKAudioMixerBuffer& buffer) const;
    void playAuxes(float* const* outputs, const ZKAudioMixerBuffer& buffer) const;
    void applyOutputGains(float* const* outputs, const ZKAudioMixerBuffer& buffer) const;
    void recordMixdown(float* const* outputs, int32_t frames) const;
};
