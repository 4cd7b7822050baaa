#pragma once

#include "SampleSounds.h"

#include <initializer_list>

// Other people's programs as writers and readers of sound files. Sounds of several shapes go through each of them, and
// must arrive to the last bit.

struct SoundWriterCommand {
    const char* command; ///< turns the AU file "in.au" into a file whose name begins with "out"
    int32_t bits;
    int32_t sampleFormat; ///< what our sound file calls it
};

/// The ending completes the commands.
void expectToReadFilesOf(std::initializer_list<SoundWriterCommand> writers, const std::string& ending,
                         int32_t lowestSampleRate);

struct SoundFormat {
    int32_t sampleFormat;
    int32_t bits;
};

/// Writes the sounds with our writer.
void expectOthersToRead(int32_t fileFormat, const std::string& ending, std::initializer_list<SoundFormat> formats);

/// Expects the sound in a file of that name.
void expectOthersToFind(const SampleSound& sound, const TestFolder& folder, const std::string& name, bool isFloat);
