/*
 * Opens the file only to turn it away as one of another kind.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSDIIReader.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKSoundFileSDIIReader);

void ZKSoundFileSDIIReader::openWithPath(ZKFilePath* path) {
    // A file that cannot be opened raises here, before its kind is judged.
    openFile(path);
    ZKSoundFileRaiseOtherKind();
}

int32_t ZKSoundFileSDIIReader::getFileFormat() { return ZKSoundFileSDII; }
