#include "ZKAudio/ZKAudio.h"
#include "benchmarks/Support/Comparison.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr int32_t frames = 4096;

// Sounds that reach beyond full scale now and then.
std::vector<float> makeSamples() {
    std::vector<float> samples(frames);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = 1.05f * std::sin(static_cast<float>(i) * 0.05f);
    return samples;
}

std::vector<int16_t> makeIntegers(int32_t count) {
    std::vector<int16_t> samples(static_cast<size_t>(count));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<int16_t>(i * 37);
    return samples;
}

} // namespace

ZK_COMPARE("read 4096 samples of 16 bits", 1.2) {
    std::vector<int16_t> stored = makeIntegers(frames);
    std::vector<float> samples(frames);
    compare(
        [&] {
            ZKAudioConvertSampleFormat(stored.data(), ZKAudioInt16, 1, 0, samples.data(), ZKAudioFloat32, 1, 0, frames);
        },
        [&] {
            for (size_t i = 0; i < samples.size(); ++i)
                samples[i] = stored[i] / 32768.0f;
        });
}

ZK_COMPARE("read one channel of 16-bit stereo", 1.2) {
    std::vector<int16_t> stored = makeIntegers(2 * frames);
    std::vector<float> samples(frames);
    compare(
        [&] {
            ZKAudioConvertSampleFormat(stored.data(), ZKAudioInt16, 2, 1, samples.data(), ZKAudioFloat32, 1, 0, frames);
        },
        [&] {
            for (size_t i = 0; i < samples.size(); ++i)
                samples[i] = stored[2 * i + 1] / 32768.0f;
        });
}

ZK_COMPARE("read 4096 big-endian samples of 24 bits", 1.2) {
    std::vector<uint8_t> stored(3 * frames, 0x5A);
    std::vector<float> samples(frames);
    compare(
        [&] {
            ZKAudioConvertSampleFormat(stored.data(), ZKAudioInt24BigEndian, 1, 0, samples.data(), ZKAudioFloat32, 1, 0,
                                       frames);
        },
        [&] {
            for (size_t i = 0; i < samples.size(); ++i) {
                const uint8_t* place = &stored[3 * i];
                const int32_t sample = static_cast<int32_t>(uint32_t{place[0]} << 24 | place[1] << 16 | place[2] << 8);
                samples[i] = static_cast<float>(sample) / 2147483648.0f;
            }
        });
}

ZK_COMPARE("write 4096 samples of 16 bits", 1.2) {
    const std::vector<float> samples = makeSamples();
    std::vector<float> source = samples;
    std::vector<int16_t> stored(frames);
    compare(
        [&] {
            ZKAudioConvertSampleFormat(source.data(), ZKAudioFloat32, 1, 0, stored.data(), ZKAudioInt16, 1, 0, frames);
        },
        [&] {
            for (size_t i = 0; i < samples.size(); ++i)
                stored[i] = static_cast<int16_t>(std::clamp(samples[i] * 32768, -32768.0f, 32767.0f));
        });
}

ZK_COMPARE("limit 4096 samples softly", 1.2) {
    std::vector<float> samples = makeSamples();
    std::vector<float> limited(frames);
    const ZKRef<ZKSimpleLimiter> limiter = ZKNew<ZKSimpleLimiter>();
    limiter->setInputChannelFormat(ZKAudioMono);
    limiter->setOutputChannelFormat(ZKAudioMono);
    float* in[] = {samples.data()};
    float* out[] = {limited.data()};
    compare([&] { limiter->process(in, out, frames); },
            [&] {
                for (size_t i = 0; i < samples.size(); ++i) {
                    const float level = std::fabs(samples[i]);
                    const float over = (level - 0.95f) / 0.05f;
                    const float bent = level > 0.95f ? 0.95f + 0.05f * (1 - 1 / (over + 1)) : level;
                    limited[i] = samples[i] < 0 ? -bent : bent;
                }
            });
}
