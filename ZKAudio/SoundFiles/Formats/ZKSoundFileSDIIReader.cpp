#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSDIIReader.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(ZKSoundFileSDIIReader);

void ZKSoundFileSDIIReader::openWithPath(ZKFilePath* path) {
    const bool isThere = path->openFileForReading();
    ZKRaiseExceptionWithName(isThere ? "ZKSoundFileFormatNotSupportedException" : "ZKSoundFileCannotReadFileException");
}

int32_t ZKSoundFileSDIIReader::getFileFormat() { return ZKSoundFileSDII; }
