#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string>
#include <vector>

/// A sound in memory, as it becomes a phrase of a soundbank.
struct StereoSound {
    static constexpr int32_t sampleRate = 44100;

    std::vector<float> left;
    std::vector<float> right;

    /// Raises std::runtime_error when there is no such sound.
    static StereoSound read(const std::string& path);

    size_t getFrameCount() const { return left.size(); }
    double getDuration() const { return static_cast<double>(left.size()) / sampleRate; }
    float findPeak(size_t firstFrame = 0) const;
    /// The same sound, with its loudest moment as loud as that of every other one.
    StereoSound level() const;
    /// The file tells the key that plays the sound as it is, or 0 for none, and how many beats a loop has; a sound that
    /// is played once has none.
    void write(ZKFilePath* path, int32_t key, int32_t beats) const;
};
