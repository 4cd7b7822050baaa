/*
 * Copies, clears, mixes and allocates sound that is reached through a table of pointers, one for
 * each channel. The functions can't tell how long a buffer is, so frames and channel format must
 * fit what was allocated. Table and samples share one block of memory, which
 * ZKAudioAllocateChannels makes and ZKAudioFreeChannels gives back.
 */
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"

#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKMemory.h"

#include <cmath>
#include <cstring>

void ZKAudioCopyChannels(float* const* in, int32_t inChannelFormat, float* const* out, int32_t outChannelFormat,
                         int32_t frames) {
    const int32_t inCount = ZKAudioGetChannelCount(inChannelFormat);
    const int32_t outCount = ZKAudioGetChannelCount(outChannelFormat);
    for (int32_t channel = 0; channel < outCount; ++channel) {
        ZKAssert(inCount > 0);
        // Input channels repeat: mono fills both sides of stereo, while stereo to mono takes the
        // first channel alone. With memmove, input and output may be the same buffer.
        std::memmove(out[channel], in[channel % inCount], static_cast<size_t>(frames) * sizeof(float));
    }
}

void ZKAudioClearSamples(void* samples, int32_t sampleFormat, int32_t count) {
    const int32_t size = ZKAudioGetBytesPerSample(sampleFormat);
    std::memset(samples, 0, static_cast<size_t>(size) * static_cast<size_t>(count));
}

void ZKAudioSilenceInvalidSamples(float* samples, int32_t count) noexcept {
    constexpr float loudest = 1e12f; // beyond any scale, and far from where sums of squares become infinite
    // Comparisons with NaN are false, so NaN becomes 0 just as infinity does. Turning the test
    // round would let it through.
    for (int32_t i = 0; i < count; ++i)
        samples[i] = std::fabs(samples[i]) <= loudest ? samples[i] : 0;
}

void ZKAudioSilenceInvalidSamples(float* const* buffers, int32_t channelCount, int32_t frames) noexcept {
    for (int32_t channel = 0; channel < channelCount; ++channel)
        ZKAudioSilenceInvalidSamples(buffers[channel], frames);
}

void ZKAudioAddChannels(float* const* destination, float* const* source, int32_t sampleFormat, int32_t frames,
                        int32_t channelFormat) {
    for (int32_t channel = 0; channel < ZKAudioGetChannelCount(channelFormat); ++channel) {
        float* sum = destination[channel];
        const float* addition = source[channel];
        for (int32_t i = 0; i < frames; ++i)
            sum[i] += addition[i];
    }
}

void** ZKAudioAllocateChannels(int32_t sampleFormat, int32_t frames, int32_t channelFormat) {
    // Samples that begin with a cache line are cleared and mixed faster.
    constexpr size_t cacheLineSize = 64;
    const size_t channelCount = static_cast<size_t>(ZKAudioGetChannelCount(channelFormat));
    const size_t channelSize =
        static_cast<size_t>(frames) * static_cast<size_t>(ZKAudioGetBytesPerSample(sampleFormat));
    // Aligning skips at most 63 bytes, so 64 more are enough, and std::align finds room.
    size_t space = channelCount * channelSize + cacheLineSize;
    void** buffers = static_cast<void**>(ZKMalloc(channelCount * sizeof(void*) + space));
    ZKAssert(buffers);
    void* samples = buffers + channelCount;
    std::align(cacheLineSize, channelCount * channelSize, samples, space);
    // The channels follow each other without a gap. 512 float frames take 2048 bytes, a multiple
    // of 64, so the second channel begins with a cache line as well.
    for (size_t channel = 0; channel < channelCount; ++channel)
        buffers[channel] = static_cast<std::byte*>(samples) + channel * channelSize;
    return buffers;
}

// Takes the table itself, not the pointer of a channel, which lies inside the block.
void ZKAudioFreeChannels(void* buffers) { ZKFree(buffers); }

ZKAudioChannels ZKAudioMakeChannels(int32_t frames, int32_t channelFormat) {
    void** buffers = ZKAudioAllocateChannels(ZKAudioFloat32, frames, channelFormat);
    ZKAudioClearChannels(buffers, ZKAudioFloat32, frames, channelFormat);
    return ZKAudioChannels(reinterpret_cast<float**>(buffers));
}
