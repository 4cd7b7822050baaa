/*
 * Times the equalizers and the reverb against simple loops that do the same kind of work on 512
 * stereo frames. Filters and delays keep their state from run to run, as they would in continuous
 * playing. The equalizers work in place, so both sides copy the source into their buffers at the
 * start of each run; the reverb has separate input and output.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <cmath>

namespace {

constexpr int32_t frames = 512;

struct StereoSound {
    StereoSound() : left(frames), right(frames) {
        for (size_t i = 0; i < frames; ++i) {
            left[i] = std::sin(static_cast<float>(i) * 0.05f);
            right[i] = std::sin(static_cast<float>(i) * 0.07f);
        }
    }

    std::vector<float> left, right;
    // Points into this object's own vectors, so it must be declared after them. A copy of the
    // struct would still point to the samples of the original.
    float* buffers[2] = {left.data(), right.data()};
};

// The textbook's filter of one channel.
struct Biquad {
    // Scaled so that a0 is 1, which is why no division appears below.
    double b0, b1, b2, a1, a2;
    double x1 = 0, x2 = 0, y1 = 0, y2 = 0;

    void process(float* samples) {
        for (int32_t i = 0; i < frames; ++i) {
            const double x = samples[i];
            const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
            // The older value moves first; the other way round, x2 would get the new sample and
            // the one before would be lost.
            x2 = x1;
            x1 = x;
            y2 = y1;
            y1 = y;
            samples[i] = static_cast<float>(y);
        }
    }
};

// A reverb as it is usually written: one sample after the other, each through one delay after the other.
struct PlainReverb {
    struct Delay {
        std::vector<float> samples;
        size_t index = 0;
        float store = 0;

        // Values below about the smallest normal float are read as 0. Otherwise a fading echo
        // would go round as denormal numbers, which are slow on many processors.
        float read() const { return std::abs(samples[index]) < 1.2e-38f ? 0 : samples[index]; }
        // Overwrites the sample that read has just returned and steps on, so a buffer of 1116
        // samples delays by 1116. Each read needs one write after it.
        void write(float sample) {
            samples[index] = sample;
            index = index + 1 < samples.size() ? index + 1 : 0;
        }
    };

    explicit PlainReverb(size_t spread) {
        // The spread makes every delay longer, so that two channels sound different: with 23, the
        // first comb has 1139 samples instead of 1116.
        for (const size_t length : {1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617})
            combs.push_back({std::vector<float>(length + spread)});
        for (const size_t length : {556, 441, 341, 225})
            allPasses.push_back({std::vector<float>(length + spread)});
    }

    // The eight combs all get the same input and their echoes are added; the sum then passes
    // through the four all-passes one after the other.
    float process(float sample) {
        float sum = 0;
        for (Delay& comb : combs) {
            const float echo = comb.read();
            // A low-pass in the feedback: its weights 0.8 and 0.2 add up to 1, so the loop gain
            // stays at 0.84 or less and the echoes die away.
            comb.store = 0.8f * echo + 0.2f * comb.store;
            comb.write(sample + 0.84f * comb.store);
            sum += echo;
        }
        for (Delay& allPass : allPasses) {
            const float echo = allPass.read();
            allPass.write(sum + 0.5f * echo);
            // Must follow the write, which still needs the sum that came in.
            sum = echo - sum;
        }
        return sum;
    }

    std::vector<Delay> combs, allPasses;
};

template <class Equalizer>
ZKRef<ZKParametricEqualizer> newBand(float dbGain, float frequency) {
    ZKRef<Equalizer> band = ZKNew<Equalizer>();
    band->setInputChannelFormat(ZKAudioStereo);
    band->setOutputChannelFormat(ZKAudioStereo);
    band->setSampleRate(44100);
    band->setDbGain(dbGain);
    band->setFreq(frequency);
    return band;
}

} // namespace

ZK_COMPARE("equalize stereo sound in four bands", 1.2) {
    ZKPoolScope pool;
    const ZKRef<ZKParametricEqualizer> bands[] = {
        newBand<ZKLoShelfEqualizer>(-3, 100),
        newBand<ZKPeakingEqualizer>(3, 500),
        newBand<ZKPeakingEqualizer>(-3, 2000),
        newBand<ZKHiShelfEqualizer>(3, 8000),
    };
    const StereoSound source;
    StereoSound ours, peers;
    // Four bands of two channels make eight filters; i % 2 gives the even ones the left channel
    // and the odd ones the right. The poles lie inside the unit circle, as 0.84 < 1 and 1.8 < 1 +
    // 0.84, so the output stays bounded.
    std::vector<Biquad> filters(8, {1.01, -1.8, 0.83, -1.8, 0.84});
    compare(
        [&] {
            // The lengths are equal, so the samples are copied into the existing storage and the
            // pointers in buffers stay valid.
            ours.left = source.left;
            ours.right = source.right;
            for (ZKParametricEqualizer* band : bands)
                band->process(ours.buffers, ours.buffers, frames);
        },
        [&] {
            peers.left = source.left;
            peers.right = source.right;
            for (size_t i = 0; i < filters.size(); ++i)
                filters[i].process(peers.buffers[i % 2]);
        });
}

ZK_COMPARE("reverberate stereo sound", 1.2) {
    ZKPoolScope pool;
    const ZKRef<ZKSimpleReverb> reverb = ZKNew<ZKSimpleReverb>();
    reverb->setInputChannelFormat(ZKAudioStereo);
    reverb->setOutputChannelFormat(ZKAudioStereo);
    StereoSound source, ours, peers;
    PlainReverb left(0), right(23);
    compare([&] { reverb->process(source.buffers, ours.buffers, frames); },
            [&] {
                for (size_t i = 0; i < frames; ++i) {
                    const float sound = (source.left[i] + source.right[i]) * 0.015f;
                    peers.left[i] += left.process(sound);
                    peers.right[i] += right.process(sound);
                }
            });
}
