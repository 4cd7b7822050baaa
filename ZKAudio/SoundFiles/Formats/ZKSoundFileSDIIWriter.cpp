#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSDIIWriter.h"

#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZKSoundFileSDIIWriter);

void ZKSoundFileSDIIWriter::openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                                         int32_t sampleFormat, ZKDictionary* chunks) {
    ZKSoundFileRaiseFormatNotSupported();
}
