#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <string>
#include <vector>

class SXSourceWave;

/// An analysis as a given version of the program stored it. Its archive is that of a source wave.
///
/// The sound lasts a second and has a pitch of 441 Hz.
class SampleAnalysis : public ZKObject {
    ZK_OBJECT(SampleAnalysis, ZKObject)
public:
    struct Note {
        double start;
        double end;
        float pitch = 6900;
        int32_t noteType = 0;
    };

    static constexpr int32_t sampleCount = 44100;
    static constexpr int32_t frameCount = 441;

    int32_t version = 27;
    int32_t storedSampleCount = sampleCount;
    int32_t storedFrameCount = frameCount;
    double duration = 1;
    double frameRate = 441;
    bool isDetected = true;
    bool isTonal = true; ///< as versions 4 to 11 tell it
    std::vector<float> periods = std::vector<float>(frameCount + 1, 100);
    std::vector<float> pitchWeights = std::vector<float>(frameCount + 1, 0.5f);
    std::vector<Note> notes = {{0, 0.5}, {0.5, 1}};

    /// The archive as early versions wrote it: with nothing around it.
    std::string getBytes();

    ZKClassDescription* getClassDescriptionForArchiving() override;
    void encodeWithCoder(ZKCoder* coder) override;
};

/// A second of silence in a file, with or without its analysis beside it.
void writeSampleSound(const std::string& path, int32_t fileFormat = 2);
void writeSampleSoundWithAnalysis(const TestFolder& folder, const std::string& name = "Take.wav");
/// The wave of that sound, from the shared pool.
SXSourceWave* openSampleWave(const std::string& path);
