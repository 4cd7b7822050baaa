#pragma once

#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKFoundation/Files/Bytes.h"

/// A sound file that was analysed, as it is when a user has brought it in.
struct SampleAnalysedFile {
    explicit SampleAnalysedFile(std::vector<float> samples,
                                const std::filesystem::path& parent = std::filesystem::temp_directory_path())
        : folder(parent) {
        ZKFilePath* path = pathOf(folder / "Take.wav");
        float* const channels[] = {samples.data()};
        ZKSoundFile* file = ZKSoundFile::soundFileForWriting(path, ZKSoundFileWAVE, ZKAudioMono, 44100, ZKAudioInt16);
        file->appendSamples(channels, static_cast<int32_t>(samples.size()));
        file->close();
        sourceWave = SXSourceWave::detect(path, ZKNew<SXSourceWave>(), nullptr, nullptr);
    }

    const TestFolder folder;
    ZKRef<SXSourceWave> sourceWave;
};
