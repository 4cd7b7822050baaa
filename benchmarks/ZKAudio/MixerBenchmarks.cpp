/*
 * Times a mixer with 64 stereo tracks against plain loops that multiply each sample by a gain and
 * add it up. The sources write their sound in the first run and do nothing afterwards, so the time
 * goes into mixing and not into making sound. The peer's gains are worked out from the tracks
 * during the setup.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <cmath>

namespace {

constexpr int32_t frames = 512;
constexpr int32_t trackCount = 64;

// Its sound lies in the track already.
class StandingSource : public ZKAudioProcessor {
    ZK_OBJECT(StandingSource, ZKAudioProcessor)
public:
    // Fills both channels at the first call alone. Later calls leave the buffer as it is and so
    // count on the earlier samples still being there.
    void renderOutput(float** out, int32_t count) override {
        if (!_hasPlayed)
            for (int32_t channel = 0; channel < 2; ++channel)
                for (int32_t i = 0; i < count; ++i)
                    out[channel][i] = std::sin(static_cast<float>(i));
        _hasPlayed = true;
    }

private:
    bool _hasPlayed = false;
};
ZK_DESCRIBE(StandingSource);

struct Sound {
    ZKAudioChannels channels = ZKAudioMakeChannels(frames, ZKAudioStereo);
    float gain[2];
};

// __restrict promises that the two buffers do not overlap, which lets the compiler add several
// samples at once. Overlapping buffers would be undefined behaviour.
void add(const float* __restrict samples, float gain, float* __restrict sum) {
    for (int32_t i = 0; i < frames; ++i)
        sum[i] += samples[i] * gain;
}

} // namespace

ZK_COMPARE("mix 64 stereo tracks", 1.5) {
    ZKPoolScope pool;
    const ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
    mixer->setRecordsOnlyWhilePlaying(false);
    mixer->setSampleRate(44100);
    mixer->setBufferSize(frames);
    mixer->setOutputChannelFormat(ZKAudioStereo);
    mixer->attachToDevice();
    std::vector<Sound> sounds(trackCount);
    for (int32_t index = 0; index < trackCount; ++index) {
        const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
        track->setChannelFormat(ZKAudioStereo);
        // The gains run from 0 to 0.63, so each track has a factor of its own.
        track->setGainFloatValue(0.01f * static_cast<float>(index));
        track->setPanFloatValue(0.25f);
        track->setOutProcessor(ZKNew<StandingSource>());
        mixer->_addTrack(track);
        // A pan of 0.25 to the right leaves 1 - 0.25 = 0.75 for the left channel: track 40 gets
        // 0.3 on the left and 0.4 on the right.
        sounds[static_cast<size_t>(index)].gain[0] = 0.75f * track->getGainFloatValue();
        sounds[static_cast<size_t>(index)].gain[1] = track->getGainFloatValue();
    }
    mixer->run();
    const ZKAudioChannels outputs = ZKAudioMakeChannels(frames, ZKAudioStereo);
    const ZKAudioChannels sums = ZKAudioMakeChannels(frames, ZKAudioStereo);
    compare([&] { mixer->process(nullptr, outputs.get(), frames); },
            [&] {
                for (int32_t channel = 0; channel < 2; ++channel) {
                    // Cleared in each run, since add only adds; otherwise the sums would grow from
                    // run to run.
                    std::fill_n(sums[channel], frames, 0.0f);
                    for (const Sound& sound : sounds)
                        add(sound.channels[channel], sound.gain[channel], sums[channel]);
                }
            });
    mixer->stop();
}
