/*
 * Converts one channel of samples from one format to another, and limits samples to a range.
 * getCodec() finds the functions for a format, and a Row turns stride and offset into byte
 * positions. The conversion then goes block by block: bytes are swapped into the machine's order,
 * read as floats, written in the new format and swapped again if that one needs it. Swapping is
 * done in place, so an input with swapped bytes must be writable and is changed.
 */
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"

#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <type_traits>

// Every conversion goes through floats: a format is read into them, and another one written from them.

namespace {

// Two to the power of 31, which a float holds exactly; one less it could not hold.
constexpr float fullScale32 = 2147483648.0f;

// NaN would come out as the highest value, since it fails the first comparison. Callers that
// convert to integers therefore send it through withoutNaN() first.
float limited(float value, float lowest, float highest) {
    value = value < highest ? value : highest;
    return value > lowest ? value : lowest;
}

// Only NaN differs from itself. Compiler options that assume there is no NaN would remove this
// test.
float withoutNaN(float value) { return value == value ? value : 0; }

int32_t toInt32(float sample) {
    // The next float below 2147483648. Casting full scale itself to int32_t would be undefined, so
    // a sample of 1.0 is first limited to this number and then returned as 2147483647.
    constexpr float greatestBelowFullScale = 2147483520.0f;
    const float value = withoutNaN(sample) * fullScale32;
    const int32_t integer = static_cast<int32_t>(limited(value, -fullScale32, greatestBelowFullScale));
    return value > greatestBelowFullScale ? std::numeric_limits<int32_t>::max() : integer;
}

template <class Number>
Number load(const uint8_t* place) {
    Number number;
    // Copied, because a sample may lie at an address that is not aligned for its type.
    std::memcpy(&number, place, sizeof number);
    return number;
}

template <class Number>
void store(Number number, uint8_t* place) {
    std::memcpy(place, &number, sizeof number);
}

// -- The kinds of samples, in the machine's byte order

struct Int8 {
    static constexpr int32_t size = 1;
    static float read(const uint8_t* place) { return load<int8_t>(place) * (1.0f / 128); }
    static void write(float sample, uint8_t* place) {
        // The cast cuts off the fraction: 0.5 becomes 63.5 and is stored as 63.
        store(static_cast<int8_t>(limited(withoutNaN(sample) * 127, -128, 127)), place);
    }
};

struct UInt8 {
    static constexpr int32_t size = 1;
    static float read(const uint8_t* place) { return *place * 2.0f / 255 - 1; }
    // Maps -1 to 0 and 1 to 255. Silence gives 127.5, which is stored as 127.
    static void write(float sample, uint8_t* place) {
        *place = static_cast<uint8_t>(limited((withoutNaN(sample) + 1) * 127.5f, 0, 255));
    }
};

struct Int16 {
    static constexpr int32_t size = 2;
    static float read(const uint8_t* place) { return load<int16_t>(place) * (1.0f / 32768); }
    static void write(float sample, uint8_t* place) {
        // A sample of 1.0 gives 32768, one more than fits, and is limited to 32767; -1.0 fits
        // exactly.
        store(static_cast<int16_t>(limited(withoutNaN(sample) * 32768, -32768, 32767)), place);
    }
};

// The upper three bytes of 32 bits.
template <bool isBigEndian>
struct Int24 {
    static constexpr int32_t size = 3;
    // Positions of the least and the most significant byte; the middle one is at 1 in either
    // order.
    static constexpr int32_t lowest = isBigEndian ? 2 : 0;
    static constexpr int32_t highest = 2 - lowest;

    static float read(const uint8_t* place) {
        // Moved to the top of the 32 bits so that the sign falls into the sign bit. The
        // little-endian bytes 00 00 40 become 0x40000000, which reads as 0.5.
        const uint32_t bits = uint32_t{place[lowest]} << 8 | uint32_t{place[1]} << 16 | uint32_t{place[highest]} << 24;
        return static_cast<float>(static_cast<int32_t>(bits)) * (1 / fullScale32);
    }
    static float readWithNextByte(const uint8_t* place) {
        const uint32_t bits = load<uint32_t>(place);
        // The fourth byte belongs to a neighbour and must not count. In little-endian order the
        // shift pushes it out; in big-endian order the swap moves it to the bottom, where the mask
        // clears it.
        const uint32_t upper = isBigEndian ? __builtin_bswap32(bits) & 0xFFFFFF00 : bits << 8;
        return static_cast<float>(static_cast<int32_t>(upper)) * (1 / fullScale32);
    }
    static void write(float sample, uint8_t* place) {
        const uint32_t bits = static_cast<uint32_t>(toInt32(sample));
        place[lowest] = static_cast<uint8_t>(bits >> 8);
        place[1] = static_cast<uint8_t>(bits >> 16);
        place[highest] = static_cast<uint8_t>(bits >> 24);
    }
};

struct Int32 {
    static constexpr int32_t size = 4;
    static float read(const uint8_t* place) { return static_cast<float>(load<int32_t>(place)) * (1 / fullScale32); }
    static void write(float sample, uint8_t* place) { store(toInt32(sample), place); }
};

struct Float32 {
    static constexpr int32_t size = 4;
    static float read(const uint8_t* place) { return load<float>(place); }
    static void write(float sample, uint8_t* place) { store(sample, place); }
};

// -- Rows of them, whose samples lie `step` bytes apart

// Calls the function with each index and its place. The compiler gets a loop of its own for neighbouring samples.
template <int32_t size, class Function>
void forEachPlace(uint8_t* first, ptrdiff_t step, int32_t count, Function&& function) {
    if (step == size)
        for (int32_t i = 0; i < count; ++i)
            function(i, first + i * ptrdiff_t{size});
    else if (step == 2 * size)
        for (int32_t i = 0; i < count; ++i)
            function(i, first + i * ptrdiff_t{2 * size});
    else
        for (int32_t i = 0; i < count; ++i)
            function(i, first + i * step);
}

template <class Kind>
void readRow(uint8_t* in, ptrdiff_t step, float* samples, int32_t count) {
    forEachPlace<Kind::size>(in, step, count,
                             [samples](int32_t i, const uint8_t* place) { samples[i] = Kind::read(place); });
}

// Takes four bytes at once, as long as there is a next sample.
template <class Int24>
void read24BitRow(uint8_t* in, ptrdiff_t step, float* samples, int32_t count) {
    // The last sample is read byte by byte, since a fourth byte could lie behind the buffer. The
    // count must be at least 1, or the last index would be -1.
    const int32_t last = count - 1;
    forEachPlace<Int24::size>(
        in, step, last, [samples](int32_t i, const uint8_t* place) { samples[i] = Int24::readWithNextByte(place); });
    samples[last] = Int24::read(in + last * step);
}

template <class Kind>
void writeRow(const float* samples, uint8_t* out, ptrdiff_t step, int32_t count) {
    forEachPlace<Kind::size>(out, step, count,
                             [samples](int32_t i, uint8_t* place) { Kind::write(samples[i], place); });
}

void swapRow(uint8_t* first, ptrdiff_t step, int32_t size, int32_t count) {
    // Sizes other than 2 are treated as 4. That suffices because 24-bit codecs deal with their
    // byte order themselves and are never marked as swapped.
    if (size == 2)
        forEachPlace<2>(first, step, count, [](int32_t, uint8_t* place) {
            const uint16_t bits = load<uint16_t>(place);
            store(static_cast<uint16_t>(bits << 8 | bits >> 8), place); // faster vector code than that of the built-in
        });
    else
        forEachPlace<4>(first, step, count,
                        [](int32_t, uint8_t* place) { store(__builtin_bswap32(load<uint32_t>(place)), place); });
}

struct Codec {
    using Read = void (*)(uint8_t* in, ptrdiff_t step, float* samples, int32_t count);
    using Write = void (*)(const float* samples, uint8_t* out, ptrdiff_t step, int32_t count);

    int32_t size = 0; // 0 where there is no codec
    bool isFloat = false;
    bool isSwapped = false;
    Read read = nullptr;
    Write write = nullptr;
};

template <class Kind>
Codec makeCodec(bool isSwapped = false, Codec::Read read = readRow<Kind>) {
    return {Kind::size, std::is_same_v<Kind, Float32>, isSwapped, read, writeRow<Kind>};
}

template <class Int24>
Codec make24BitCodec() {
    return makeCodec<Int24>(false, read24BitRow<Int24>);
}

Codec getCodec(int32_t sampleFormat) {
    // Depends on the order of the format constants: those before ZKAudioInt16LittleEndian count as
    // big-endian. For single bytes the result is not used.
    const bool isBigEndian = sampleFormat < ZKAudioInt16LittleEndian;
    switch (ZKAudioGetBytesPerSample(sampleFormat)) {
    case 1: return sampleFormat == ZKAudioInt8 ? makeCodec<Int8>() : makeCodec<UInt8>();
    case 2: return makeCodec<Int16>(isBigEndian);
    case 3: return isBigEndian ? make24BitCodec<Int24<true>>() : make24BitCodec<Int24<false>>();
    case 4:
        return ZKAudioGetCanonicalSampleFormat(sampleFormat) == ZKAudioFloat32 ? makeCodec<Float32>(isBigEndian)
                                                                               : makeCodec<Int32>(isBigEndian);
    // Its size of 0 tells the caller that the format is not supported.
    default: return {};
    }
}

// One channel within a buffer.
struct Row {
    // Stride and offset count samples, not bytes. The second channel of 16-bit stereo has stride 2
    // and offset 1, so it starts at byte 2 and goes on in steps of 4.
    Row(void* buffer, const Codec& codec, int32_t stride, int32_t offset)
        : step(ptrdiff_t{stride} * codec.size), first(static_cast<uint8_t*>(buffer) + ptrdiff_t{offset} * codec.size),
          isFloats(codec.isFloat && step == codec.size && reinterpret_cast<uintptr_t>(first) % alignof(float) == 0) {}

    uint8_t* at(int32_t index) const { return first + index * step; }
    // The samples themselves, where they are floats in a row, or null.
    float* floatsAt(int32_t index) const { return isFloats ? reinterpret_cast<float*>(at(index)) : nullptr; }

    // The order of these fields matters: they are initialized in it, and isFloats is computed from
    // the two before it.
    ptrdiff_t step;
    uint8_t* first;
    bool isFloats;
};

void copySamples(const Row& in, const Row& out, int32_t start, int32_t size, int32_t count) {
    // Neighbouring samples move as one piece. memmove() is used because input and output may be
    // the same memory.
    if (in.step == size && out.step == size)
        std::memmove(out.at(start), in.at(start), static_cast<size_t>(size) * static_cast<size_t>(count));
    else
        for (int32_t i = start; i < start + count; ++i)
            std::memmove(out.at(i), in.at(i), static_cast<size_t>(size));
}

} // namespace

void ZKAudioConvertSampleFormat(void* in, int32_t inFormat, int32_t inStride, int32_t inOffset, void* out,
                                int32_t outFormat, int32_t outStride, int32_t outOffset, int32_t count) {
    const Codec inCodec = getCodec(inFormat);
    if (!inCodec.size)
        return ZKLog("ZKAudioConvertSampleFormat(): Unsupported input format.");
    const Codec outCodec = getCodec(outFormat);
    if (!outCodec.size)
        return ZKLog("ZKAudioConvertSampleFormat(): Unsupported output format.");
    const Row inRow(in, inCodec, inStride, inOffset);
    const Row outRow(out, outCodec, outStride, outOffset);

    constexpr int32_t blockSize = 1024; // stays in the fastest cache between the steps
    float block[blockSize];
    for (int32_t start = 0; start < count; start += blockSize) {
        // A count of 2500 makes blocks of 1024, 1024 and 452 frames, so a block is never empty.
        const int32_t frames = std::min(blockSize, count - start);
        if (inCodec.isSwapped)
            swapRow(inRow.at(start), inRow.step, inCodec.size, frames);
        // The same format is copied without floats, which could not hold all bits of a 32-bit
        // integer. Swapped samples are swapped back after the copy.
        if (inFormat == outFormat) {
            copySamples(inRow, outRow, start, inCodec.size, frames);
        } else {
            float* const source = inRow.floatsAt(start);
            float* const target = outRow.floatsAt(start);
            // Saves a pass where one side already holds usable floats: they are written straight
            // from the input, or read straight into the output. Only if neither side does, as from
            // 16 to 32 bits, is the block needed.
            float* const samples = source ? source : target ? target : block;
            if (samples != source)
                inCodec.read(inRow.at(start), inRow.step, samples, frames);
            if (samples != target)
                outCodec.write(samples, outRow.at(start), outRow.step, frames);
        }
        // Has to come last, since the codecs write in the machine's byte order.
        if (outCodec.isSwapped)
            swapRow(outRow.at(start), outRow.step, outCodec.size, frames);
    }
}

void ZKAudioClipSamples(float* samples, int32_t count, int32_t mode, float limit) {
    enum Mode { ToLimit = 1, Unfinished = 2 };
    if (mode == Unfinished)
        ZKNotImplemented();
    if (mode != ToLimit)
        return;
    for (int32_t i = 0; i < count; ++i) {
        // With a limit of 1, a sample of 1.5 becomes 1 and -2 becomes -1. NaN fails both
        // comparisons and stays.
        const float sample = samples[i] > limit ? limit : samples[i];
        samples[i] = sample < -limit ? -limit : sample;
    }
}
