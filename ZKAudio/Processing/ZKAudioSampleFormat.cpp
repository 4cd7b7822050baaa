/*
 * Answers questions about sample and channel format codes: their names, sizes and greatest sample
 * value. Sizes come from the numeric layout of the codes, while names and limits mostly go through
 * the canonical format, which folds the byte orders of one kind into a single code. Nothing here
 * keeps state, and a code without an entry gets a fallback answer instead of an error.
 */
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"

#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <limits>

namespace {

// The kinds of integers and floats, which the codes below 64 number twice: big-endian from 0 on, little-endian from
// 16 on. Anything that has no kind here is a container of four bytes.
int32_t getStoredKind(int32_t sampleFormat) { return sampleFormat < 16 ? sampleFormat : sampleFormat - 16; }

} // namespace

ZKString* ZKAudioGetChannelFormatName(int32_t channelFormat) {
    // Has to come before the switch, which compares whole codes: a bus of two channels is 0x102
    // and would not match stereo.
    if (channelFormat & ZKAudioBus)
        return ZKString::createWithFormatString(ZKLocalizedString("Bus (%i channels)", "Audio"),
                                                ZKAudioGetChannelCount(channelFormat));
    switch (channelFormat) {
    case ZKAudioNoChannels: return nullptr;
    case ZKAudioMono: return ZKLocalizedString("Mono", "Audio");
    case ZKAudioStereo: return ZKLocalizedString("Stereo", "Audio");
    case ZKAudio51: return ZKLocalizedString("Dolby 5.1", "Audio");
    default: return ZKLocalizedString("Unknown channel format", "Audio");
    }
}

ZKString* ZKAudioGetSampleFormatName(int32_t sampleFormat) {
    // Compressed formats are named first, because they have no canonical format and would end up
    // as unknown below.
    switch (sampleFormat) {
    case ZKAudioULaw: return ZKLocalizedString("ULaw", "Audio");
    case ZKAudioALaw: return ZKLocalizedString("ALaw", "Audio");
    case ZKAudioImaAdpcm: return ZKLocalizedString("IMA ADPCM", "Audio");
    case ZKAudioMicrosoftAdpcm: return ZKLocalizedString("Microsoft ADPCM", "Audio");
    }
    switch (ZKAudioGetCanonicalSampleFormat(sampleFormat)) {
    case ZKAudioInt8: return ZKLocalizedString("8 bit linear PCM", "Audio");
    case ZKAudioInt16: return ZKLocalizedString("16 bit linear PCM", "Audio");
    case ZKAudioInt24: return ZKLocalizedString("24 bit linear PCM", "Audio");
    case ZKAudioInt32: return ZKLocalizedString("32 bit linear PCM", "Audio");
    case ZKAudioFloat32: return ZKLocalizedString("32 bit floating PCM", "Audio");
    default: return ZKLocalizedString("Unknown sample format", "Audio");
    }
}

int32_t ZKAudioGetBytesPerSample(int32_t sampleFormat) {
    if (sampleFormat < ZKAudioInt16) {
        switch (getStoredKind(sampleFormat)) {
        case ZKAudioInt16BigEndian: return 2;
        case ZKAudioInt24BigEndian: return 3;
        case ZKAudioFloat64BigEndian: return 8;
        // Int32 and Float32 of either byte order end here along with the containers.
        default: return 4;
        }
    }
    switch (sampleFormat) {
    case ZKAudioInt8:
    case ZKAudioUInt8: return 1;
    case ZKAudioInt16: return 2;
    case ZKAudioInt24: return 3;
    case ZKAudioInt32:
    case ZKAudioFloat32: return 4;
    // Compressed formats and ZKAudioNoSampleFormat have no fixed size, so check for 0 before
    // dividing by the result.
    default: return 0;
    }
}

int32_t ZKAudioGetBitsPerSample(int32_t sampleFormat) {
    constexpr int32_t firstContainer = 8;
    constexpr int32_t bitsInContainer[] = {16, 18, 20, 24};
    // Containers are kinds 8 to 11, and count only their used bits, not the 32 they occupy. Code
    // 25 is kind 9, thus container 1 with 18 bits.
    const int32_t container = getStoredKind(sampleFormat) - firstContainer;
    if (sampleFormat < ZKAudioInt16 && container >= 0 && container < 4)
        return bitsInContainer[container];
    return 8 * ZKAudioGetBytesPerSample(sampleFormat);
}

int32_t ZKAudioGetCanonicalSampleFormat(int32_t sampleFormat) {
    switch (sampleFormat) {
    case ZKAudioInt16BigEndian:
    case ZKAudioInt16LittleEndian:
    case ZKAudioInt16: return ZKAudioInt16;
    case ZKAudioInt24BigEndian:
    case ZKAudioInt24LittleEndian:
    case ZKAudioInt24: return ZKAudioInt24;
    case ZKAudioInt32BigEndian:
    case ZKAudioInt32LittleEndian:
    case ZKAudioInt32: return ZKAudioInt32;
    case ZKAudioFloat32BigEndian:
    case ZKAudioFloat32LittleEndian:
    case ZKAudioFloat32: return ZKAudioFloat32;
    case ZKAudioInt8:
    case ZKAudioUInt8: return ZKAudioInt8;
    // 64-bit floats, containers and compressed formats have no counterpart in the machine's order.
    default: return ZKAudioNoSampleFormat;
    }
}

float ZKAudioGetMaxSampleValue(int32_t sampleFormat) {
    // Asked separately, since 64-bit floats have no canonical format and would otherwise get the
    // default of 1.
    const bool isFloat64 = sampleFormat == ZKAudioFloat64BigEndian || sampleFormat == ZKAudioFloat64LittleEndian;
    if (isFloat64 || ZKAudioGetCanonicalSampleFormat(sampleFormat) == ZKAudioFloat32)
        return std::numeric_limits<float>::max();
    // Integers reach one step less far above zero than below: with 8 bits the top is 127/128 =
    // 0.9921875, here cut off slightly lower so that it still fits.
    switch (ZKAudioGetBitsPerSample(sampleFormat)) {
    case 8: return 0.992187f;
    case 16: return 0.999969f;
    case 24:
    case 32: return 0.999999f;
    // Reached by containers of 18 and 20 bits, and by formats whose size is 0.
    default: return 1;
    }
}
