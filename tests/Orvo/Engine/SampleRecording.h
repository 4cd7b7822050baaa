/*
 * Synthesizes mono sounds and writes them as files into a temporary folder, which lives as long as
 * the object. write() renders notes and passes them to writeSound(), which also takes sounds made
 * elsewhere.
 */
#pragma once

#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"

#include <cmath>
#include <filesystem>
#include <numbers>
#include <random>

/// Recordings of plucked notes, half a second each, in a folder that goes with the test.
class SampleRecordings {
public:
    SampleRecordings() { std::filesystem::create_directories(_folder); }
    ~SampleRecordings() { std::filesystem::remove_all(_folder); }

    ZKFilePath* write(const std::string& name, std::initializer_list<double> midiNotes) const {
        std::vector<float> sound;
        for (const double note : midiNotes) {
            // Equal temperament around A at 440 Hz: note 69 gives 440, note 81 gives 880.
            const double frequency = 440 * std::exp2((note - 69) / 12);
            for (int32_t frame = 0; frame < sampleRate / 2; ++frame) {
                const double time = frame / double(sampleRate);
                double value = 0;
                for (int32_t partial = 1; partial <= 6; ++partial)
                    value += std::sin(2 * std::numbers::pi * frequency * partial * time) / partial;
                // Rises within 5 ms, decays, and fades to zero over the last 10 ms, so that notes
                // follow each other without a click.
                const double level =
                    std::min(1.0, time * 200) * std::exp(-time * 4) * std::min(1.0, (0.5 - time) * 100);
                sound.push_back(static_cast<float>(0.3 * value * level));
            }
        }
        return writeSound(name, sound);
    }
    ZKFilePath* writeSound(const std::string& name, std::vector<float> sound) const {
        return writeMonoSound(pathOf(name), std::move(sound), sampleRate);
    }
    ZKFilePath* pathOf(const std::string& name = {}) const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String((_folder / name).string()));
    }

    static constexpr int32_t sampleRate = 44100;

private:
    // The random number keeps test processes that run side by side from removing each other's
    // files.
    std::filesystem::path _folder =
        std::filesystem::temp_directory_path() / ("recordings-" + std::to_string(std::random_device()()));
};
