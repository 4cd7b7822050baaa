/*
 * Gives all chunk classes their common way into a file and out of it. For writing, each chunk of a
 * dictionary is asked for its ID and content; the defaults give null, so a class that overrides
 * neither writes nothing. Reading has no default and must be overridden.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileChunk.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

ZK_DESCRIBE(ZKSoundFileChunk);

ZKString* ZKSoundFileChunk::getDictionaryKey() { ZKNotImplemented(); }

void ZKSoundFileChunk::readFromData(ZKData* data) { ZKNotImplemented(); }

ZKData* ZKSoundFileChunk::getDataForFile(int64_t filePosition, int32_t fileFormat) { return nullptr; }

const char* ZKSoundFileChunk::getChunkID() { return nullptr; }

int32_t ZKSoundFileChunk::writeToFile(ZKFile* file, int32_t fileFormat) {
    // Checked before the ID, so other formats raise even for a chunk that is only read.
    if (fileFormat != ZKSoundFileWAVE && fileFormat != ZKSoundFileAIFF)
        ZKNotImplemented();
    const char* id = getChunkID();
    ZKData* data = id ? getDataForFile(file->getPosition(), fileFormat) : nullptr;
    return data ? ZKSoundFileWriteChunk(id, data, file) : 0;
}

int64_t ZKSoundFileChunk::writeChunksOfDictionary(ZKDictionary* chunks, ZKFile* file, int32_t fileFormat) {
    int64_t length = 0;
    for (ZKSoundFileChunk* chunk : ZKEach<ZKSoundFileChunk>(chunks ? chunks->getObjects() : nullptr))
        length += chunk->writeToFile(file, fileFormat);
    return length;
}

bool ZKSoundFileChunk::takeData(ZKData* data) {
    try {
        // Values that were taken before an exception stay in the object.
        readFromData(data);
        return true;
    } catch (ZKException*) {
        return false;
    }
}

void ZKSoundFileChunk::checkLength(ZKData* data, int32_t minimum, int32_t maximum) {
    if (!data)
        ZKSoundFileRaiseCannotReadFile(nullptr, "The chunk has no content."_zk);
    // Both limits are allowed lengths; equal ones demand an exact length.
    if (data->getLength() < minimum || data->getLength() > maximum)
        ZKSoundFileRaiseFormatNotSupported(
            nullptr, ZKString::createWithFormat("The chunk has a content of %i bytes.", data->getLength()));
}
