#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>
#include <memory>

/// Which loudspeakers the channels of a signal are for. A bus is `ZKAudioBus | count`.
enum ZKAudioChannelFormat : int32_t {
    ZKAudioNoChannels = 0,
    ZKAudioMono = 1,
    ZKAudioStereo = 2,
    ZKAudioQuad = 4, ///< two stereo pairs, front and rear
    ZKAudio51 = 6,
    ZKAudioBus = 0x100,
};

constexpr int32_t ZKAudioGetChannelCount(int32_t channelFormat) {
    return channelFormat & ZKAudioBus ? channelFormat & 0xFF : channelFormat;
}
/// Null for no channels.
ZKString* ZKAudioGetChannelFormatName(int32_t channelFormat);

/// How a sample is stored. Formats without a byte order in their name have the machine's own, the one in which samples
/// are computed.
enum ZKAudioSampleFormat : int32_t {
    ZKAudioInt16BigEndian = 0,
    ZKAudioInt24BigEndian = 1,
    ZKAudioInt32BigEndian = 2,
    ZKAudioFloat32BigEndian = 3,
    ZKAudioFloat64BigEndian = 4,
    ZKAudioInt16LittleEndian = 16,
    ZKAudioInt24LittleEndian = 17,
    ZKAudioInt32LittleEndian = 18,
    ZKAudioFloat32LittleEndian = 19,
    ZKAudioFloat64LittleEndian = 20,
    ZKAudioInt16 = 64,
    ZKAudioInt24 = 65,
    ZKAudioInt32 = 66,
    ZKAudioInt8 = 67,
    ZKAudioFloat32 = 68,
    ZKAudioUInt8 = 69,
    // Compressed: known by name here, and decoded by the readers of sound files.
    ZKAudioULaw = 70,
    ZKAudioALaw = 71,
    ZKAudioImaAdpcm = 72,
    ZKAudioMicrosoftAdpcm = 73,
    ZKAudioNoSampleFormat = 9999,
};

ZKString* ZKAudioGetSampleFormatName(int32_t sampleFormat);
/// 0 for compressed formats.
int32_t ZKAudioGetBytesPerSample(int32_t sampleFormat);
int32_t ZKAudioGetBitsPerSample(int32_t sampleFormat);
/// The format of the machine's own byte order that holds the same values, or ZKAudioNoSampleFormat.
int32_t ZKAudioGetCanonicalSampleFormat(int32_t sampleFormat);
/// The greatest float sample that fits the format.
float ZKAudioGetMaxSampleValue(int32_t sampleFormat);

/// Converts samples that lie `stride` samples apart, from the `offset`th on: so interleaved channels go one at a time.
/// What does not fit the output format is limited to what does. Samples of a big-endian input are left in the machine's
/// order, except those of 24 bits.
void ZKAudioConvertSampleFormat(void* in, int32_t inFormat, int32_t inStride, int32_t inOffset, void* out,
                                int32_t outFormat, int32_t outStride, int32_t outOffset, int32_t count);
/// Mode 1 limits the samples to -limit ... limit; mode 0 leaves them.
void ZKAudioClipSamples(float* samples, int32_t count, int32_t mode, float limit);

// -- Buffers, one a channel

/// An output channel beyond the last input channel begins again with the first one.
void ZKAudioCopyChannels(float* const* in, int32_t inChannelFormat, float* const* out, int32_t outChannelFormat,
                         int32_t frames);
void ZKAudioClearSamples(void* samples, int32_t sampleFormat, int32_t count);
/// What is infinite, no number, or louder than any sound becomes silence: it would stay in every filter that it passes.
void ZKAudioSilenceInvalidSamples(float* samples, int32_t count) noexcept;
void ZKAudioSilenceInvalidSamples(float* const* buffers, int32_t channelCount, int32_t frames) noexcept;
template <class Sample>
void ZKAudioClearChannels(Sample* const* buffers, int32_t sampleFormat, int32_t frames, int32_t channelFormat) {
    for (int32_t channel = ZKAudioGetChannelCount(channelFormat) - 1; channel >= 0; --channel)
        ZKAudioClearSamples(buffers[channel], sampleFormat, frames);
}
/// Takes floats, whatever the format says.
void ZKAudioAddChannels(float* const* destination, float* const* source, int32_t sampleFormat, int32_t frames,
                        int32_t channelFormat);

/// One block for all channels; the samples are not set.
void** ZKAudioAllocateChannels(int32_t sampleFormat, int32_t frames, int32_t channelFormat);
void ZKAudioFreeChannels(void* buffers);

struct ZKAudioChannelsDeleter {
    void operator()(float** buffers) const { ZKAudioFreeChannels(buffers); }
};
/// The float buffers of a processor: `get()` is the `float**` that goes through `process`.
using ZKAudioChannels = std::unique_ptr<float*[], ZKAudioChannelsDeleter>;
/// Filled with silence.
ZKAudioChannels ZKAudioMakeChannels(int32_t frames, int32_t channelFormat);
