/*
 * Converts between the bytes of a card's samples and floats whose full scale is 1. Each switch
 * picks a template by sample type, which fixes the width and the byte order. Integers and 32-bit
 * floats alike pass through a 32-bit word that holds the sample in its upper bytes, so one pair of
 * byte routines serves them all. Types without a conversion end in silence.
 */
#include "ZKAudio/Sound/ZKSoundCardSamples.h"

#include "Platform/Sound/SoundCard.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

constexpr int32_t littleEndianTypes = 16;

bool isBigEndian(int32_t sampleType) { return sampleType < littleEndianTypes; }

// 0 for types that are not known.
size_t getWidth(int32_t sampleType) {
    // Both byte orders share one numbering, 16 apart: type 27 gives the kind 11, and so does 11
    // itself. A negative type stays negative and is not known.
    const int32_t kind = isBigEndian(sampleType) ? sampleType : sampleType - littleEndianTypes;
    constexpr int32_t firstContainer = 8;
    constexpr int32_t lastContainer = 11;
    const bool isKnown =
        (kind >= 0 && kind <= platform::cardFloat64BigEndian) || (kind >= firstContainer && kind <= lastContainer);
    return isKnown ? static_cast<size_t>(ZKAudioGetBytesPerSample(sampleType)) : 0;
}

// The upper bytes of a 32-bit number, in the card's order.
template <size_t width, bool isBig>
uint32_t readUpperBytes(const std::byte* bytes) {
    uint32_t value = 0;
    // The most significant byte comes first, whatever its place in memory. The little-endian
    // 24-bit bytes 00 00 80 give 0x80000000, so the sign of a narrow sample lands in the sign bit
    // of the word.
    for (size_t index = 0; index < width; ++index)
        value |= std::to_integer<uint32_t>(bytes[isBig ? index : width - 1 - index]) << (24 - 8 * index);
    return value;
}

template <size_t width, bool isBig>
void writeUpperBytes(uint32_t value, std::byte* bytes) {
    for (size_t index = 0; index < width; ++index)
        bytes[isBig ? index : width - 1 - index] = static_cast<std::byte>(value >> (24 - 8 * index));
}

// NaN has to be caught first, since clamping would let it through. Infinities become -1 or 1.
float limit(float sample) { return std::isnan(sample) ? 0 : std::clamp(sample, -1.0f, 1.0f); }

template <size_t width, bool isBig>
void readIntegers(const std::byte* card, std::span<float> samples) {
    constexpr double scale = 1.0 / 2147483648.0;
    for (float& sample : samples) {
        // The cast to a signed number brings back the sign, and one scale fits every width: the
        // big-endian 16-bit bytes 40 00 become 0x40000000, which is 0.5.
        sample = static_cast<float>(static_cast<int32_t>(readUpperBytes<width, isBig>(card)) * scale);
        card += width;
    }
}

template <size_t width, bool isBig>
void writeIntegers(std::span<const float> samples, std::byte* card) {
    // Just below 2^31, so that a sample of 1 still fits a signed 32-bit number: its whole part is
    // 0x7FFFFFFF, of which a 16-bit card gets 7F FF. Narrower types lose the lower bytes without
    // rounding.
    constexpr double scale = 2147483647.49999;
    for (const float sample : samples) {
        writeUpperBytes<width, isBig>(static_cast<uint32_t>(ZKTruncate(limit(sample) * scale)), card);
        card += width;
    }
}

template <bool isBig>
void readFloats(const std::byte* card, std::span<float> samples) {
    for (float& sample : samples) {
        const float value = std::bit_cast<float>(readUpperBytes<4, isBig>(card));
        // Infinities become silence here as well, but finite values beyond 1 are kept; only
        // writing limits them.
        sample = std::isfinite(value) ? value : 0;
        card += sizeof(float);
    }
}

template <bool isBig>
void writeFloats(std::span<const float> samples, std::byte* card) {
    for (const float sample : samples) {
        writeUpperBytes<4, isBig>(std::bit_cast<uint32_t>(limit(sample)), card);
        card += sizeof(float);
    }
}

} // namespace

void ZKReadSoundCardSamples(int32_t sampleType, const std::byte* card, std::span<float> samples) {
    switch (sampleType) {
    case platform::cardInt16BigEndian: return readIntegers<2, true>(card, samples);
    case platform::cardInt24BigEndian: return readIntegers<3, true>(card, samples);
    case platform::cardInt32BigEndian: return readIntegers<4, true>(card, samples);
    case platform::cardFloat32BigEndian: return readFloats<true>(card, samples);
    case platform::cardInt16LittleEndian: return readIntegers<2, false>(card, samples);
    case platform::cardInt24LittleEndian: return readIntegers<3, false>(card, samples);
    case platform::cardInt32LittleEndian: return readIntegers<4, false>(card, samples);
    case platform::cardFloat32LittleEndian: return readFloats<false>(card, samples);
    default: std::ranges::fill(samples, 0.0f);
    }
}

void ZKWriteSoundCardSamples(int32_t sampleType, std::span<const float> samples, std::byte* card) {
    switch (sampleType) {
    case platform::cardInt16BigEndian: return writeIntegers<2, true>(samples, card);
    case platform::cardInt24BigEndian: return writeIntegers<3, true>(samples, card);
    case platform::cardInt32BigEndian: return writeIntegers<4, true>(samples, card);
    case platform::cardFloat32BigEndian: return writeFloats<true>(samples, card);
    case platform::cardInt16LittleEndian: return writeIntegers<2, false>(samples, card);
    case platform::cardInt24LittleEndian: return writeIntegers<3, false>(samples, card);
    case platform::cardInt32LittleEndian: return writeIntegers<4, false>(samples, card);
    case platform::cardFloat32LittleEndian: return writeFloats<false>(samples, card);
    // A 64-bit float has a known width but no case above, so its memory is cleared. For an unknown
    // type the width is 0 and nothing is touched.
    default: ZKSilenceSoundCardSamples(sampleType, card, samples.size());
    }
}

void ZKSilenceSoundCardSamples(int32_t sampleType, std::byte* card, size_t count) {
    std::memset(card, 0, count * getWidth(sampleType));
}
