/*
 * Carries sounds between the forms that the tests compare: rows of integers, AU bytes, floats,
 * sound files and short texts. A sound from makeSampleSound leaves through toAu or
 * writeSampleSound and comes back through fromAu or readSampleSound as integers, so that == shows
 * a single lost bit. Other functions build WAVE files chunk by chunk, nesting strings from
 * chunkBytes, for cases that need exact bytes. The describing functions turn what a reader found
 * into text that a test can spell out.
 */
#include "SampleSounds.h"

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"
#include "ZKFoundation/Collections/ZKDictionary.h"

#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>

namespace {

// Four bytes ".snd", five fields of four bytes, and four zeros that the resize in toAu adds.
constexpr size_t auHeaderLength = 28;

// `at` throws when the bytes end too early, so a header that was cut off fails the test instead of
// giving a random number.
uint32_t loadBigEndian(const std::string& bytes, size_t place) {
    uint32_t number = 0;
    for (size_t i = 0; i < 4; ++i)
        number = number << 8 | static_cast<uint8_t>(bytes.at(place + i));
    return number;
}

void appendBigEndian(uint32_t number, std::string& bytes) {
    for (int shift = 24; shift >= 0; shift -= 8)
        bytes += static_cast<char>(number >> shift);
}

} // namespace

// Needs at least one channel, and all of them as long as the first.
std::string SampleSound::toAu() const {
    constexpr uint32_t integersOf32Bits = 5;
    std::string bytes = ".snd";
    const size_t frameCount = channels.front().size();
    // fromAu relies on this order: it looks for the offset at byte 4, the rate at 16 and the
    // channel count at 20.
    for (size_t field : {auHeaderLength, frameCount * channels.size() * 4, size_t{integersOf32Bits},
                         static_cast<size_t>(sampleRate), channels.size()})
        appendBigEndian(static_cast<uint32_t>(field), bytes);
    bytes.resize(auHeaderLength);
    // Frames are interleaved, and each sample moves to the top of its 32 bits: -1 of 16 bits
    // becomes FF FF 00 00.
    for (size_t frame = 0; frame < frameCount; ++frame)
        for (const auto& channel : channels)
            appendBigEndian(static_cast<uint32_t>(channel[frame]) << (32 - bits), bytes);
    return bytes;
}

SampleSound SampleSound::fromAu(const std::string& bytes, int32_t bits) {
    // Taken from the header, since another program may write one of a different length.
    const size_t offset = loadBigEndian(bytes, 4);
    SampleSound sound{bits, static_cast<int32_t>(loadBigEndian(bytes, 16)), {}};
    sound.channels.resize(loadBigEndian(bytes, 20));
    // The counter deals the numbers out to the channels in turn. The cast to a signed number comes
    // before the shift, so the sign is kept: C0 00 00 00 gives -16384 at 16 bits.
    for (size_t place = offset, i = 0; place + 4 <= bytes.size(); place += 4, ++i)
        sound.channels[i % sound.channels.size()].push_back(static_cast<int32_t>(loadBigEndian(bytes, place)) >>
                                                            (32 - bits));
    return sound;
}

std::vector<std::vector<float>> SampleSound::toFloats() const {
    std::vector<std::vector<float>> floats;
    for (const auto& channel : channels) {
        auto& samples = floats.emplace_back();
        // Scales by a power of two, so nothing is rounded while a sample has at most 24
        // significant bits: 16384 of 16 bits becomes 0.5.
        for (int32_t sample : channel)
            samples.push_back(static_cast<float>(std::ldexp(sample, 1 - bits)));
    }
    return floats;
}

// The generator has its default seed, so equal arguments give equal sounds. There must be at least
// one frame, because the first and the last are set below.
SampleSound makeSampleSound(int32_t bits, int32_t channelCount, int32_t sampleRate, int32_t frameCount) {
    std::minstd_rand random;
    SampleSound sound{bits, sampleRate, {}};
    for (int32_t channel = 0; channel < channelCount; ++channel) {
        auto& samples = sound.channels.emplace_back();
        // The generator gives 31 bits. Moving them up by one reaches the sign bit, and the signed
        // shift back then leaves numbers of both signs in the wanted width.
        for (int32_t frame = 0; frame < frameCount; ++frame)
            samples.push_back(static_cast<int32_t>(static_cast<uint32_t>(random()) << 1) >> (32 - bits));
        const int64_t fullScale = int64_t{1} << (bits - 1);
        samples.back() = static_cast<int32_t>(fullScale - 1);
        samples.front() = static_cast<int32_t>(-fullScale);
        // Comes after the two extremes are set, so that they are cut as well: 0x7FFFFFFF becomes
        // 0x7FFFFF00, which a float holds exactly.
        if (bits == 32)
            for (int32_t& sample : samples)
                sample &= ~0xFF;
    }
    return sound;
}

SampleSound readSampleSound(const std::string& path) {
    ZKPoolScope pool;
    ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(pathOf(path));
    // A refused file gives a sound without channels, which equals none that makeSampleSound makes
    // with channels.
    if (!soundFile)
        return {};
    SampleSound sound{8 * soundFile->getBytesPerSample(), static_cast<int32_t>(soundFile->getSampleRate()), {}};
    // WAVE stores 8 bits unsigned, and here 0 to 255 is spread over -1 to 1. So -1 gives 0 - 128 =
    // -128 and 1 gives 255 - 128 = 127; the other formats scale by a power of two.
    const bool isUnsigned = sound.bits == 8 && soundFile->getFileType() == ZKSoundFileWAVE;
    for (int32_t channel = 0; channel < soundFile->getChannelCount(); ++channel) {
        auto& samples = sound.channels.emplace_back();
        for (float sample : readFloats(soundFile, channel, 0, soundFile->getSampleCount()))
            samples.push_back(static_cast<int32_t>(isUnsigned ? std::lround((sample + 1) * 127.5) - 128
                                                              : std::llround(std::ldexp(sample, sound.bits - 1))));
    }
    return sound;
}

void writeSampleSound(const SampleSound& sound, const std::string& path, int32_t fileFormat, int32_t sampleFormat,
                      ZKDictionary* chunks) {
    const auto channels = sound.toFloats();
    // Pointers into `channels`, which must stay alive and unchanged until the samples are written.
    std::vector<const float*> buffers;
    for (const auto& channel : channels)
        buffers.push_back(channel.data());
    const int32_t channelFormat = ZKSoundFileReader::getChannelFormatForCount(static_cast<int32_t>(buffers.size()));
    // The fraction has to be cut off, not rounded: 44100.9 must come back as 44100, or the sounds
    // differ.
    ZKSoundFileWriter* writer = ZKSoundFileWriter::writerForFormat(pathOf(path), fileFormat, channelFormat,
                                                                   sound.sampleRate + 0.9, sampleFormat, chunks);
    writer->writeSamples(buffers.data(), static_cast<int32_t>(channels.front().size()));
    writer->close();
}

std::string describeSamples(const std::string& path) {
    ZKPoolScope pool;
    ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(pathOf(path));
    // Differs from the empty text, which stands for a file that opens but yields no samples.
    if (!soundFile)
        return "(none)";
    std::string text;
    for (float sample : readFloats(soundFile, 0, 0, soundFile->getSampleCount()))
        text += textOf(ZKString::createWithFormat("%g ", sample));
    return text;
}

std::vector<float> readFloats(ZKSoundFile* soundFile, int32_t channel, int64_t start, int32_t count) {
    // 42 is far outside the range of sound, so a place that the reader reports as read but did not
    // fill stands out.
    std::vector<float> samples(static_cast<size_t>(count), 42.0f);
    if (!soundFile->getSamplesOfChannelForRange(samples.data(), channel, start, count))
        return {};
    return samples;
}

// A failed ASSERT leaves only this function; the caller goes on.
void runProgram(const std::string& command) { ASSERT_EQ(std::system((command + " 2>&1").c_str()), 0) << command; }

// The length leaves out the pad byte: "123" is stored with length 3 but takes four bytes.
std::string chunkBytes(const std::string& id, const std::string& content) {
    return id + littleEndian(static_cast<uint32_t>(content.size())) + content + std::string(content.size() % 2, '\0');
}

std::string waveBytes(const std::string& chunks) { return chunkBytes("RIFF", "WAVE" + chunks); }

// littleEndian writes as many bytes as its argument's type has, so these types are the field
// widths. Bits are rounded up to whole bytes: 12 bits in two channels make a frame of 4.
std::string formatChunk(int16_t tag, int16_t channelCount, int32_t sampleRate, int16_t bits) {
    const auto frameLength = static_cast<int16_t>(channelCount * ((bits + 7) / 8));
    return chunkBytes("fmt ", littleEndian(tag) + littleEndian(channelCount) + littleEndian(sampleRate) +
                                  littleEndian(sampleRate * frameLength) + littleEndian(frameLength) +
                                  littleEndian(bits));
}

std::string makeRichWave() {
    // 88 bytes: 16 of "m", 40 of ones, and a name field of 32 that begins with its length.
    const std::string region = std::string(16, 'm') + std::string(40, '\1') + '\5' + "Verse" + std::string(26, '\0');
    const std::string cuePointID = littleEndian(7);
    const std::string labels = chunkBytes("labl", cuePointID + "odd" + '\0') +
                               chunkBytes("note", cuePointID + "even" + '\0') +
                               chunkBytes("ltxt", cuePointID + std::string(16, '\1') + "text" + '\0');
    return waveBytes(
        formatChunk(1, 1, 44100, 8) + chunkBytes("data", "123") +
        chunkBytes("cue ", littleEndian(1) + std::string(24, '\1')) + chunkBytes("LIST", "adtl" + labels) +
        chunkBytes("smpl", std::string(28, '\1') + littleEndian(1) + littleEndian(3) + std::string(24, '\2') + "abc") +
        chunkBytes("regn", littleEndian(2) + region + region) +
        chunkBytes("bext", "Rain" + std::string(598, '\0') + "A=PCM,\xE4\r\nlast") + chunkBytes("inst", "1234567") +
        chunkBytes("acid", std::string(24, '\2')) + chunkBytes("LIST", "INFOIART"));
}

// In a block, 24 bytes a channel hold 48 samples of 4 bits, and the header holds two more for
// Microsoft's coding or one for the other. So a mono block has 31 bytes and 50 frames, or 28 bytes
// and 49 frames.
std::string makeAdpcmWave(int16_t tag, int16_t channelCount) {
    constexpr int16_t microsoft = 2;
    constexpr int16_t dataLength = 24; // of each channel in a block
    const bool isMicrosoft = tag == microsoft;
    const auto blockLength = static_cast<int16_t>(channelCount * (dataLength + (isMicrosoft ? 7 : 4)));
    const auto framesPerBlock = static_cast<int16_t>(2 * dataLength + (isMicrosoft ? 2 : 1));
    std::string format = littleEndian(tag) + littleEndian(channelCount) + littleEndian(8000) + littleEndian(0) +
                         littleEndian(blockLength) + littleEndian(int16_t{4}) + littleEndian(int16_t{2}) +
                         littleEndian(framesPerBlock);
    if (isMicrosoft) {
        constexpr int16_t coefficients[] = {7, 256, 0, 512, -256, 0, 0, 192, 64, 240, 0, 460, -208, 392, -232};
        for (int16_t coefficient : coefficients)
            format += littleEndian(coefficient);
    }
    std::string blocks;
    for (int block = 0; block < 3; ++block) {
        std::string bytes(static_cast<size_t>(blockLength), '\0');
        // The first 7 bytes a channel stay zero, enough for the longer of the two headers. The
        // rest is a fixed pattern, the same in each block.
        for (size_t i = static_cast<size_t>(channelCount) * 7; i < bytes.size(); ++i)
            bytes[i] = static_cast<char>(i * 37);
        blocks += bytes;
    }
    return waveBytes(chunkBytes("fmt ", format) + chunkBytes("data", blocks));
}

std::string describe(ZKObject* object) {
    std::string text;
    if (ZKDictionary* dictionary = ZKCast<ZKDictionary>(object)) {
        for (ZKObject* key : *dictionary->getKeys())
            text += (text.empty() ? "" : ", ") + textOf(ZKCast<ZKString>(key)) + ": " +
                    describe(dictionary->getObjectForKey(key));
        return "{" + text + "}";
    }
    if (ZKList* list = ZKCast<ZKList>(object)) {
        for (ZKObject* element : *list)
            text += (text.empty() ? "" : ", ") + describe(element);
        return "[" + text + "]";
    }
    if (ZKString* string = ZKCast<ZKString>(object))
        return "'" + textOf(string) + "'";
    if (ZKData* data = ZKCast<ZKData>(object)) {
        // Zeros at the end only fill the field up.
        text = bytesOf(data);
        // For nothing but zeros the search gives npos, and adding 1 wraps it to 0, so eleven zeros
        // are written as "<+11>".
        const size_t length = text.find_last_not_of('\0') + 1;
        return "<" + text.substr(0, length) + "+" + std::to_string(text.size() - length) + ">";
    }
    return object ? textOf(object->getObjectDescription()) : "(none)";
}
