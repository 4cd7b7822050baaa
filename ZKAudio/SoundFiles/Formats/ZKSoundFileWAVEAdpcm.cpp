/*
 * Decodes the two ADPCM forms of WAVE sound, Microsoft's and IMA's, into 16-bit samples and then
 * into the callers' float buffers. readMicrosoftFormat and readImaFormat belong to the opening and
 * refuse blocks that the decoders could not handle. readAdpcmSamples loads one block after the
 * other into _block, has it decoded into _blockSamples, where the channels are interleaved, and
 * copies out the frames asked for. Each block carries its own starting state, so a read can begin
 * at any block, but within it decoding has to start at the first frame.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWAVEReader.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>

namespace {

constexpr int32_t lowest = std::numeric_limits<int16_t>::min();
constexpr int32_t highest = std::numeric_limits<int16_t>::max();

int16_t limit(int64_t sample) { return static_cast<int16_t>(std::clamp<int64_t>(sample, lowest, highest)); }

// The lower byte comes first. The cast brings back the sign: FF FF becomes -1.
int16_t loadShort(const uint8_t* bytes) { return static_cast<int16_t>(bytes[0] | bytes[1] << 8); }

// Both ends of the range become full scale.
float toFloat(int16_t sample) { return static_cast<float>(sample > 0 ? sample / 32767.0 : sample * 3.0517578125e-05); }

// -- Microsoft

constexpr int32_t microsoftHeaderLength = 7; // of each channel
// Keeps the delta from shrinking to nothing: 16 * 230 / 256 would be 14.
constexpr int32_t smallestDelta = 16;
// The largest delta that can be multiplied by 768, the greatest factor, without overflowing 32
// bits.
constexpr int32_t greatestDelta = std::numeric_limits<int32_t>::max() / 768;
// In 256ths, indexed by the nibble before it gets its sign. Small nibbles shrink the delta to
// about nine tenths; 8, which stands for -8, triples it.
constexpr int32_t deltaFactors[] = {230, 230, 230, 230, 307, 409, 512, 614, 768, 614, 512, 409, 307, 230, 230, 230};

// -- IMA

constexpr int32_t imaHeaderLength = 4; // of each channel
constexpr int32_t imaGroupLength = 4;  // eight frames of a channel
// Each step is roughly a tenth larger than the one before, so a move of the index scales the step.
constexpr std::array<int16_t, 89> steps = {
    7,    8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,    25,   28,
    31,   34,    37,    41,    45,    50,    55,    60,    66,    73,    80,    88,    97,    107,  118,
    130,  143,   157,   173,   190,   209,   230,   253,   279,   307,   337,   371,   408,   449,  494,
    544,  598,   658,   724,   796,   876,   963,   1060,  1166,  1282,  1411,  1552,  1707,  1878, 2066,
    2272, 2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845, 8630,
    9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
constexpr int32_t lastStep = steps.size() - 1;
// Indexed by the nibble without its sign bit: small differences lower the index by one, large ones
// raise it by up to 8.
constexpr int32_t stepMoves[] = {-1, -1, -1, -1, 2, 4, 6, 8};

// Answers the next sample and moves stepIndex for the one after it. With previous 100, index 8
// (step 16) and nibble 5, the difference is 2 + 4 + 16 = 22: the sample is 122 and the index goes
// to 12. Nibble 13 has the sign bit as well and gives 78.
int16_t decodeImaNibble(int32_t nibble, int16_t previous, int32_t& stepIndex) {
    const int32_t step = steps[static_cast<size_t>(stepIndex)];
    // The shares are cut off one by one, and this rounding is part of the format. Step 7 with
    // nibble 7 gives 0 + 1 + 3 + 7 = 11, while 7 * 15 / 8 would give 13, and the error would carry
    // on through the block.
    int32_t difference = step >> 3;
    if (nibble & 1)
        difference += step >> 2;
    if (nibble & 2)
        difference += step >> 1;
    if (nibble & 4)
        difference += step;
    stepIndex = std::clamp(stepIndex + stepMoves[nibble & 7], 0, lastStep);
    return limit(nibble & 8 ? previous - difference : previous + difference);
}

} // namespace

// -- The format chunk

void ZKSoundFileWAVEReader::readMicrosoftFormat() {
    constexpr int32_t fewestCoefficients = 7;
    // A block names its pair of coefficients with a single byte.
    constexpr int32_t mostCoefficients = 255;
    ZKSoundFileFields fields(_file);
    fields.skip(2); // length of the rest
    _framesPerBlock = static_cast<uint16_t>(fields.readShort());
    // Read with its sign, so a count above 32767 turns negative and fails the lower bound.
    const int32_t coefficientCount = fields.readShort();

    // Two frames stand in the header of a block, the others take half a byte for each channel.
    const int32_t nibbleCount = (_framesPerBlock - 2) * _channelCount;
    // Stereo blocks of 1012 frames need 14 + 2020 / 2 = 1024 bytes. decodeMSADPCMBlock does not
    // check the length of the block again and relies on this.
    const int32_t neededLength = microsoftHeaderLength * _channelCount + (nibbleCount + 1) / 2;
    // Two channels are the most that the decoder has states for, and two frames the fewest, since
    // the block header always yields two.
    if (_channelCount > 2 || coefficientCount < fewestCoefficients || coefficientCount > mostCoefficients ||
        _framesPerBlock < 2 || neededLength > _blockAlign)
        ZKSoundFileRaiseFormatNotSupported(_file->getFilePath(),
                                           "Such blocks of Microsoft ADPCM are not supported."_zk);

    _coefficients.resize(static_cast<size_t>(coefficientCount));
    for (Coefficients& coefficients : _coefficients) {
        coefficients.newer = fields.readShort();
        coefficients.older = fields.readShort();
    }
}

void ZKSoundFileWAVEReader::readImaFormat() {
    ZKSoundFileFields fields(_file);
    fields.skip(2); // length of the rest
    _framesPerBlock = static_cast<uint16_t>(fields.readShort());
    // Reading divides by the frames of a block. Only the headers must fit into it, as
    // decodeIMAADPCMBlock makes up for missing groups.
    if (_framesPerBlock == 0 || _blockAlign < imaHeaderLength * _channelCount)
        ZKSoundFileRaiseFormatNotSupported(_file->getFilePath(), "Such blocks of IMA ADPCM are not supported."_zk);
}

// -- Reading

void ZKSoundFileWAVEReader::readAdpcmSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) {
    int32_t done = 0;
    // Also runs when a block raises, so the caller's buffers hold silence from the first frame
    // that was not delivered.
    const ZKScopeExit clearRest([&] { clearSamples(channelBuffers, _channelCount, done, frameCount); });

    _block.resize(static_cast<size_t>(_blockAlign));
    _blockSamples.resize(static_cast<size_t>(_framesPerBlock) * static_cast<size_t>(_channelCount));
    // Dividing first leads to the start of a block. With 1012 frames in 1024 bytes, frame 2500
    // lies in block 2, at 2048 bytes, and is frame 476 there.
    int64_t position = _dataOffset + startFrame / _framesPerBlock * _blockAlign;
    auto first = static_cast<int32_t>(startFrame % _framesPerBlock);
    while (done < frameCount) {
        // Set anew for each block, since the read answers here how much it got.
        int32_t length = _blockAlign;
        if (!_file->readBytesAtPosition(position, _block.data(), &length) || length != _blockAlign)
            ZKSoundFileRaiseCannotReadFile(_file->getFilePath(), "The last block of sound is not whole."_zk);
        // In the example above, a read of 600 frames takes 536 from the first block and 64 from
        // the next.
        const int32_t count = std::min(_framesPerBlock - first, frameCount - done);
        // The decoders get the end of the wanted frames and not their start, because every sample
        // builds on those before it. Frames behind the end are not decoded.
        if (_formatTag == MicrosoftAdpcm)
            decodeMSADPCMBlock(first + count);
        else
            decodeIMAADPCMBlock(first + count);
        copyBlockSamples(first, count, channelBuffers, done);
        position += _blockAlign;
        first = 0;
        // Raised only after copying, so that clearRest covers a block that failed.
        done += count;
    }
}

void ZKSoundFileWAVEReader::copyBlockSamples(int32_t firstFrame, int32_t frameCount, float* const* channelBuffers,
                                             int32_t outputIndex) const {
    for (int32_t channel = 0; channel < _channelCount; ++channel) {
        if (!channelBuffers[channel])
            continue;
        // Starts at this channel's sample of the first frame; the next one lies _channelCount
        // further on.
        const int16_t* in = _blockSamples.data() + firstFrame * _channelCount + channel;
        float* out = channelBuffers[channel] + outputIndex;
        for (int32_t i = 0; i < frameCount; ++i)
            out[i] = toFloat(in[i * _channelCount]);
    }
}

// Of each value in the header, that of the first channel comes first.
void ZKSoundFileWAVEReader::decodeMSADPCMBlock(int32_t endFrame) {
    std::array<MicrosoftState, 2> states;
    const uint8_t* header = _block.data();
    for (int32_t channel = 0; channel < _channelCount; ++channel) {
        MicrosoftState& state = states[static_cast<size_t>(channel)];
        // Behind one index byte for each channel follow the deltas, the newer and the older
        // samples. In stereo the deltas start at byte 2, the newer samples at 6, the older at 10,
        // and the nibbles at 14.
        const uint8_t* shorts = header + _channelCount + 2 * channel;
        if (header[channel] >= _coefficients.size())
            ZKSoundFileRaiseCannotReadFile(_file->getFilePath(), "A block of sound is damaged."_zk);
        state.coefficients = _coefficients[header[channel]];
        state.delta = loadShort(shorts);
        state.newerSample = loadShort(shorts + 2 * _channelCount);
        state.olderSample = loadShort(shorts + 4 * _channelCount);
        // The older sample is the first frame of the block, though it stands last in the header.
        _blockSamples[static_cast<size_t>(channel)] = static_cast<int16_t>(state.olderSample);
        _blockSamples[static_cast<size_t>(_channelCount + channel)] = static_cast<int16_t>(state.newerSample);
    }

    // The upper half of a byte comes first.
    const uint8_t* nibbles = header + microsoftHeaderLength * _channelCount;
    int16_t* samples = _blockSamples.data() + 2 * _channelCount;
    // Nibbles change channels one by one: in stereo a byte holds one frame, in mono two. When only
    // the first frame is wanted, the bound is negative and nothing more is decoded.
    for (int32_t i = 0; i < (endFrame - 2) * _channelCount; ++i) {
        const int32_t nibble = i % 2 == 0 ? nibbles[i / 2] >> 4 : nibbles[i / 2] & 0xF;
        samples[i] = decodeMSADPCMNibble(nibble, states[static_cast<size_t>(i % _channelCount)]);
    }
}

int16_t ZKSoundFileWAVEReader::decodeMSADPCMNibble(int32_t nibble, MicrosoftState& state) {
    // Two products of 16-bit values can add up to 2^31, one more than 32 bits hold. With samples
    // 1000 and 900 and coefficients 512 and -256 the prediction is 281600 / 256 = 1100.
    const int64_t prediction = (int64_t{state.newerSample} * state.coefficients.newer +
                                int64_t{state.olderSample} * state.coefficients.older) /
                               256;
    const int32_t signedNibble = nibble < 8 ? nibble : nibble - 16;
    // Uses the delta from before its update. With a delta of 20, nibble 15 counts as -1 and makes
    // 1080 of the prediction 1100; the delta then becomes 230 * 20 / 256 = 17.
    const int16_t sample = limit(prediction + int64_t{signedNibble} * state.delta);
    state.delta = std::clamp(deltaFactors[nibble] * state.delta / 256, smallestDelta, greatestDelta);
    state.olderSample = state.newerSample;
    state.newerSample = sample;
    return sample;
}

// Eight frames of the first channel come first, then those of the next one.
void ZKSoundFileWAVEReader::decodeIMAADPCMBlock(int32_t endFrame) {
    const uint8_t* groups = _block.data() + imaHeaderLength * _channelCount;
    // A rest shorter than a group is not counted and is thus never read.
    const int32_t groupCount = (_blockAlign - imaHeaderLength * _channelCount) / imaGroupLength;
    for (int32_t channel = 0; channel < _channelCount; ++channel) {
        const uint8_t* header = _block.data() + imaHeaderLength * channel;
        int16_t sample = loadShort(header);
        // A damaged index would otherwise reach behind the table of steps.
        int32_t stepIndex = std::min<int32_t>(header[2], lastStep);
        // Only logged; the block is decoded all the same.
        if (header[3] != 0)
            ZKLog("IMA ADPCM synchronisation error.");
        // The sample in the header is the first frame itself, so the nibbles start with the
        // second.
        int16_t* out = _blockSamples.data() + channel;
        *out = sample;
        for (int32_t i = 0; i < endFrame - 1; ++i) {
            // What the block does not hold counts as zeros.
            const int32_t group = i / 8 * _channelCount + channel;
            // In stereo, i = 9 of the second channel lies in group 1 * 2 + 1 = 3, byte 0.
            const int32_t byte = group < groupCount ? groups[group * imaGroupLength + i % 8 / 2] : 0;
            // The lower half of a byte comes first here, unlike in Microsoft's form.
            sample = decodeImaNibble(i % 2 == 0 ? byte & 0xF : byte >> 4, sample, stepIndex);
            out[(i + 1) * _channelCount] = sample;
        }
    }
}
