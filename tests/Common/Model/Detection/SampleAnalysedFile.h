#pragma once

#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKFoundation/Files/Bytes.h"

/// A sound file that was analysed, as it is when a user has brought it in.
struct SampleAnalysedFile {
    explicit SampleAnalysedFile(std::vector<float> samples,
                                const std::filesystem::path& parent = std::filesystem::temp_directory_path())
        : folder(parent) {
        ZKFilePath* path = writeMonoSound(pathOf(folder / "Take.wav"), std::move(samples));
        sourceWave = SXSourceWave::detect(path, ZKNew<SXSourceWave>(), nullptr, nullptr);
    }

    const TestFolder folder;
    ZKRef<SXSourceWave> sourceWave;
};
