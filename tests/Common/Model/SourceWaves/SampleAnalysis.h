#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <functional>
#include <string>
#include <vector>

class SXMelodyNote;
class SXSourceWave;

/// An analysis as a given version of the program stored it. Its archive is that of a source wave.
///
/// Its sound lasts a second, unless it is told otherwise, and has a pitch of 441 Hz.
class SampleAnalysis : public ZKObject {
    ZK_OBJECT(SampleAnalysis, ZKObject)
public:
    struct Note {
        double start;
        double end;
        float pitch = 6900;
        int32_t noteType = 0;
    };

    int32_t version = 27;
    std::string soundFilePath; ///< stored before version 8
    double duration = 1;
    int32_t sampleCount = 44100;
    int32_t frameCount = 441;
    double frameRate = 441;
    bool isDetected = true;
    bool isTonal = true;      ///< as versions 4 to 11 tell it
    std::vector<float> sound; ///< a silence when it is empty
    std::vector<float> periods = std::vector<float>(442, 100);
    std::vector<float> pitchWeights = std::vector<float>(442, 0.5f);
    std::vector<Note> notes = {{0, 0.5}, {0.5, 1}};
    int32_t saveCount = 270;
    bool repeatsNotes = false;
    std::function<void(SXMelodyNote*)> damageNote; ///< called for each note

    void setDuration(double seconds);
    /// The archive as early versions wrote it: with nothing around it.
    std::string getBytes();
    /// Writes the sound and the analysis beside it.
    void write(const TestFolder& folder, const std::string& name);

    ZKClassDescription* getClassDescriptionForArchiving() override;
    void encodeWithCoder(ZKCoder* coder) override;
};

void writeSound(const std::string& path, std::vector<float> samples);
void writeSilence(const std::string& path, double duration = 1);
/// The wave of that sound, from the shared pool.
SXSourceWave* openSampleWave(const std::string& path);
/// Other tests may have left waves in it.
void emptySharedPool();
