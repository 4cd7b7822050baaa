#include "Common/Model/SourceWaves/SXFormerSound.h"

#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Text/ZKString.h"

bool SXIsSoundWithChecksum(ZKFilePath* file, uint32_t checksum) {
    const ZKRef<ZKSoundFile> sound = file->isFile() ? SXSourceWave::openSoundFileAtPath(file) : nullptr;
    return sound && SXCalcSoundChecksum(sound) == checksum;
}

namespace {

ZKFilePath* findSound(ZKFilePath* folder, ZKFileType* type, uint32_t checksum) {
    for (ZKFilePath* file : ZKEach<ZKFilePath>(folder->getDirectoryContent()))
        if (file->getFileType()->isEqual(type) && SXIsSoundWithChecksum(file, checksum))
            return file;
    return nullptr;
}

/// Also one that was renamed, as "Song.sar Audio (1)".
bool mayBeSoundFolder(ZKFilePath* folder) {
    return folder->getLastPathComponent()->containsString(SXSourceWavePool::getSoundFolderOfDocument(""_zk)) &&
           folder->isDirectory();
}

} // namespace

ZKFilePath* SXFindFormerSound(ZKFilePath* present, uint32_t checksum) {
    ZKFilePath* folder = present->getDirectory();
    if (ZKFilePath* sound = findSound(folder, present->getFileType(), checksum))
        return sound;
    ZKFilePath* parent = folder->getDirectory();
    for (ZKFilePath* other : ZKEach<ZKFilePath>(parent ? parent->getDirectoryContent() : nullptr))
        if (ZKFilePath* sound = mayBeSoundFolder(other) ? findSound(other, present->getFileType(), checksum) : nullptr)
            return sound;
    return nullptr;
}

void SXBringAnalysisOfFormerSound(ZKFilePath* place, uint32_t checksum) {
    if (place->isFile())
        return;
    for (ZKFilePath* file : ZKEach<ZKFilePath>(place->getDirectory()->getDirectoryContent()))
        if (file->getFileType()->isEqual(place->getFileType()) && SXReadSoundChecksum(file) == checksum) {
            file->copyToPath(place);
            return;
        }
}
