/*
 * Raises for every path and form before a file is created, so a refused call leaves nothing on the
 * disk.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSDIIWriter.h"

#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKSoundFileSDIIWriter);

void ZKSoundFileSDIIWriter::openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                                         int32_t sampleFormat, ZKDictionary* chunks) {
    // The other arguments are not looked at.
    ZKSoundFileRaiseFormatNotSupported(path, "Sound Designer II files cannot be written."_zk);
}
