#include "Common/Model/SourceWaves/SXUnreadableSound.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

bool SXIsOnlyDamaged(ZKSoundFile* soundFile) {
    if (ZKAudioGetBytesPerSample(soundFile->getSampleFormat()) > 0)
        return false;
    const ZKSoundFile* present = ZKSoundFile::soundFileWithPath(soundFile->getFilePathOfChannel(0));
    return present && present->getSampleCount() == soundFile->getSampleCount();
}

void SXRaiseUnreadableSound(ZKFilePath* soundFilePath) {
    ZKRaiseException("ZKUnreadableFileException", "%@",
                     ZKString::createWithFormatString(ZKLocalizedString("Sound file %@ cannot be read.", "SourceWave"),
                                                      soundFilePath->getLastPathComponent()));
}

bool SXIsUnreadableSound(ZKException* exception) { return exception->hasName("ZKUnreadableFileException"); }
