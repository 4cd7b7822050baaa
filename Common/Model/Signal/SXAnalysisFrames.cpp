/*
 * Brings a stretch of a sound file into analysis frames. The client first fills a ring for each
 * channel; then the samples are taken from the rings at the wanted rate, mixed or turned into mid
 * and side where the format asks for it, and windowed last. A ring must hold the whole stretch
 * before it is read, and a mix needs both rings, so it waits until the loop over the channels is
 * done.
 */
#include "Common/Model/Signal/SXAnalysisFrames.h"

#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"

namespace {

/// The frame from `float read(int64_t index)`, which answers a sample of the file.
template <class Read>
void decimate(int32_t count, float* output, int64_t start, SXDecimation decimation, Read&& read) {
    if (decimation == 1) {
        for (int32_t i = 0; i < count; ++i)
            output[i] = read(start + i);
    } else if (decimation == 0) {
        // Twice the file's rate, with means in between: for a count of 8, samples a b c d become
        // a, (a+b)/2, b, (b+c)/2, c, (c+d)/2, d, d. The last one is repeated because the sample
        // after it lies beyond the length that is filled. The count has to be even and at least 2.
        const int32_t last = count / 2 - 1;
        for (int32_t i = 0; i < last; ++i) {
            output[2 * i] = read(start + i);
            output[2 * i + 1] = (read(start + i) + read(start + i + 1)) * 0.5f;
        }
        output[2 * last] = output[2 * last + 1] = read(start + last);
    } else {
        for (int32_t i = 0; i < count; ++i) {
            // Each output is the sum of its samples, not their mean, so levels grow with the
            // decimation. With 4, output 1 adds up samples 4 to 7 from the start. The product is
            // made in 64 bits so that it can't overflow.
            const int64_t first = start + int64_t{i} * decimation;
            float sum = 0;
            for (int32_t k = 0; k < decimation; ++k)
                sum += read(first + k);
            output[i] = sum;
        }
    }
}

void multiply(float* samples, const float* window, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        samples[i] *= window[i];
}

void turnIntoMidAndSide(float* left, float* right, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        // The sum isn't halved, unlike that of the mono mix: 1 and 0.5 become 1.5 and 0.5. It is
        // kept aside since the side still needs the old left sample.
        const float sum = left[i] + right[i];
        right[i] = left[i] - right[i];
        left[i] = sum;
    }
}

} // namespace

void readRingFrame(int32_t count, const ZKAudioSampleRing* ring, float* output, int64_t start,
                   SXDecimation decimation) {
    // Without a ring the output keeps what it had.
    if (!ring)
        return;
    const float* samples = ring->storage.data();
    const int64_t mask = ring->mask;
    // The mask wraps file positions into the ring: with 1023, index 1025 reads place 1.
    decimate(count, output, start, decimation, [=](int64_t index) { return samples[index & mask]; });
}

void readRingFrameMix(int32_t count, std::span<ZKAudioSampleRing* const> rings, float* output, int64_t start,
                      SXDecimation decimation) {
    // Needs two rings, neither of them null; further ones are ignored.
    const float* left = rings[0]->storage.data();
    const float* right = rings[1]->storage.data();
    const int64_t leftMask = rings[0]->mask;
    const int64_t rightMask = rings[1]->mask;
    decimate(count, output, start, decimation,
             [=](int64_t index) { return (left[index & leftMask] + right[index & rightMask]) * 0.5f; });
}

bool readAnalysisFrame(const SXRingSource& source, const SXAnalysisFrameFormat& format, int64_t start,
                       float* const* output) {
    if (source.rings.empty())
        return false;

    const int32_t count = format.count;
    // How many samples of the file a frame covers. A count of 2048 takes 1024 at decimation 0,
    // 2048 at 1 and 8192 at 4.
    const int32_t length = format.decimation == 0 ? count / 2 : count * format.decimation;
    const auto fill = [&](size_t channel) {
        return source.client->fillSampleRing(source.rings[channel], static_cast<int32_t>(channel), start, length,
                                             source.secondsBefore, source.secondsAfter);
    };

    const bool hasTwoChannels = source.rings.size() >= 2;
    const bool isMixed = hasTwoChannels && format.channels == SXAnalysisFrameFormat::Mono;
    for (size_t channel = 0; channel < source.rings.size(); ++channel) {
        // When a later channel fails, earlier outputs may be written already, so a frame counts
        // only if the answer is true.
        if (!fill(channel))
            return false;
        if (!isMixed)
            readRingFrame(count, source.rings[channel], output[channel], start, format.decimation);
    }
    if (isMixed)
        readRingFrameMix(count, source.rings, output[0], start, format.decimation);
    if (hasTwoChannels && format.channels == SXAnalysisFrameFormat::MidAndSide)
        turnIntoMidAndSide(output[0], output[1], count);
    // A mix has filled only the first output, so there may be no second one to multiply. Without a
    // window the samples stay as they are.
    if (format.window)
        for (size_t channel = 0; channel < (isMixed ? 1 : source.rings.size()); ++channel)
            multiply(output[channel], format.window, count);
    return true;
}
