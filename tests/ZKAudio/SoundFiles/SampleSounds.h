#pragma once

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <string>
#include <vector>

/// Sound as the integers that a file stores, one row a channel.
struct SampleSound {
    int32_t bits = 16;
    int32_t sampleRate = 44100;
    std::vector<std::vector<int32_t>> channels;

    bool operator==(const SampleSound&) const = default;

    /// As an AU file of 32 bits, which every program reads and nobody rounds.
    std::string toAu() const;
    static SampleSound fromAu(const std::string& bytes, int32_t bits);

    std::vector<std::vector<float>> toFloats() const;
};

/// Noise that goes from one end of the range to the other. Of 32 bits it has the 24 that a float can hold.
SampleSound makeSampleSound(int32_t bits, int32_t channelCount, int32_t sampleRate, int32_t frameCount);

/// What our reader finds in the file, in integers of its own width.
SampleSound readSampleSound(const std::string& path);

/// Writes it with our writer, which may raise. The chunks are those of a sound file's info dictionary.
void writeSampleSound(const SampleSound& sound, const std::string& path, int32_t fileFormat, int32_t sampleFormat,
                      ZKDictionary* chunks = nullptr);

/// The first channel as in "0.5 -0.5 ", or "(none)" for a file that we refuse.
std::string describeSamples(const std::string& path);

/// Runs another program, and expects it to succeed.
void runProgram(const std::string& command);

/// A number as a WAVE file stores it.
template <class Number>
std::string littleEndian(Number number) {
    return {reinterpret_cast<const char*>(&number), sizeof number};
}
std::string chunkBytes(const std::string& id, const std::string& content);
/// A WAVE file of these chunks.
std::string waveBytes(const std::string& chunks);
std::string formatChunk(int16_t tag, int16_t channelCount, int32_t sampleRate, int16_t bits);

/// With every kind of chunk that we understand.
std::string makeRichWave();
/// With blocks in the coding of that tag.
std::string makeAdpcmWave(int16_t tag, int16_t channelCount);

/// Dictionaries, lists, texts, data and numbers in a short written form.
std::string describe(ZKObject* object);

/// The samples of a range as floats; nothing when the file says that it could not read them.
std::vector<float> readFloats(ZKSoundFile* soundFile, int32_t channel, int64_t start, int32_t count);
