/*
 * Helps to overwrite a sound file: tells beforehand whether a song plays it, and afterwards
 * removes the analysis beside it that no longer fits. Both functions consult the shared pool of
 * source waves.
 */
#include "Common/Model/SourceWaves/SXReplacedSound.h"

#include "Common/Model/SourceWaves/SXFormerSound.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Platform/OpenFiles.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/ZKFoundation.h"

bool SXIsPlayedBySong(ZKFilePath* path) {
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(SXSourceWavePool::getSharedPool()->getSourceWaves())) {
        ZKSoundFile* file = sourceWave->getSoundFile();
        // A wave without segments isn't played by a melody, so it doesn't block the file.
        if (!file || sourceWave->getWaveSegments()->getCount() == 0)
            continue;
        for (const int32_t side : {0, 1})
            if (ZKFilePath* played = file->getFilePathOfChannel(side); played && ZKIsSameFile(path, played))
                return true;
    }
    return platform::isOpenElsewhere(path->getPosixPath()->getUTF8String()); // by the song of somebody else
}

// The former sound may have been as long.
bool SXRemoveFormerAnalysis(ZKSoundFile* file) {
    // Where the former file was kept, its analysis stays too.
    if (file->hasKeptFormerFile())
        return false;
    ZKFilePath* path = file->getFilePathOfChannel(0);
    ZKFilePath* analysis = SXSourceWavePool::getSharedPool()->getSXDFilePath(path);
    if (!analysis || !analysis->isFile())
        return true;
    // Deletion is tried only once SXMayLoseAnalysis agrees; false also means that it failed.
    return SXMayLoseAnalysis(analysis, path) && analysis->deleteFile();
}
