#pragma once

#include "Common/Application/Export/SXExportPanel.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "tests/Common/Application/Application/ProgramWithSong.h"

#include <cmath>
#include <numeric>

/// Who exports his song, and listens to the file.
class SampleExports : public ProgramWithSong {
public:
    void exportTo(const char* name) {
        confirmLater(name);
        SXExportPanel::getSharedPanel()->runPanel(SXExportPanel::Audio, phrase());
    }
    /// With the menu, which knows whether it is the first time for this song.
    void exportByCommand(const char* name) {
        confirmLater(name);
        document->performAction(ZKAction::actionWithName("SXExportAudioAction"_zk));
    }
    void confirmLater(const char* name) {
        chooser.answer = {folder / name};
        desktop.later([this] { pressButton(desktop, "Save As ..."); });
    }
    double getDuration(const char* name) const {
        const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileWithPath(pathOf(name));
        return file ? file->getDuration() : 0;
    }
    /// How loud a second of the file is.
    static double getLevel(const ZKSoundFile* file, double start) {
        std::vector<float> left(static_cast<size_t>(sampleRate / 4));
        const_cast<ZKSoundFile*>(file)->getSamplesOfChannelForRange(left.data(), 0, std::llround(start * sampleRate),
                                                                    static_cast<int32_t>(left.size()));
        return std::sqrt(std::inner_product(left.begin(), left.end(), left.begin(), 0.0) / double(left.size()));
    }
};
