/*
 * Writes given samples as a sound file for tests and returns the path, so a call can stand in for
 * it.
 */
#pragma once

#include "ZKAudio/SoundFiles/ZKSoundFile.h"

#include <vector>

/// Writes a sound file with one channel. Answers its path.
inline ZKFilePath* writeMonoSound(ZKFilePath* path, std::vector<float> samples, double sampleRate = 44100,
                                  int32_t sampleFormat = ZKAudioInt16, int32_t fileFormat = ZKSoundFileWAVE) {
    ZKSoundFile* file = ZKSoundFile::soundFileForWriting(path, fileFormat, ZKAudioMono, sampleRate, sampleFormat);
    // One pointer per channel, here to the function's own copy.
    float* const channels[] = {samples.data()};
    file->appendSamples(channels, static_cast<int32_t>(samples.size()));
    file->close();
    return path;
}
