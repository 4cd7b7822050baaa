#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A piece of a sound file that tells something beside the sound, and that has a class of its own. The "chunks" of a
/// sound file hold one of each kind, under its dictionary key.
class ZKSoundFileChunk : public ZKObject {
    ZK_OBJECT(ZKSoundFileChunk, ZKObject)
public:
    virtual ZKString* getDictionaryKey();
    /// Takes the values from the chunk's content. Raises ZKSoundFileFormatNotSupportedException for a wrong length.
    virtual void readFromData(ZKData* data);
    /// The content as it is written when the chunk begins at that position, or null for a chunk that is only read.
    virtual ZKData* getDataForFile(int64_t filePosition, int32_t fileFormat);
    /// Four characters, or null for a chunk that is only read.
    virtual const char* getChunkID();

    /// Writes header and content, and answers their length: 0 for a chunk that is only read. Raises
    /// ZKSoundFileCannotWriteFileException when the file does not take them.
    int32_t writeToFile(ZKFile* file, int32_t fileFormat);
    /// The same for every object of this class in the dictionary, which may be null.
    static int64_t writeChunksOfDictionary(ZKDictionary* chunks, ZKFile* file, int32_t fileFormat);

protected:
    /// Reads the content, and answers false when it is damaged.
    bool takeData(ZKData* data);
    /// For `readFromData`: raises what it promises unless the content has a length that it can have.
    static void checkLength(ZKData* data, int32_t minimum, int32_t maximum);
};
