#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <bit>
#include <cstdint>

/// The content of a chunk while it is put together, in the byte order of its file. Values come from the dictionaries in
/// which sound files keep them; what is missing there becomes zeros.
class ZKSoundFileContent {
public:
    explicit ZKSoundFileContent(std::endian byteOrder);

    void writeChar(int32_t value);
    void writeShort(int32_t value);
    void writeInt(int64_t value);
    void writeInt64(int64_t value);
    /// So many bytes: the first ones of the data, or of the text as ASCII, and then zeros.
    void writeData(ZKData* data, int32_t length);
    void writeText(ZKString* text, int32_t length);
    void writeZeros(int32_t length) { writeData(nullptr, length); }

    /// To be called last.
    ZKData* getData();

private:
    ZKRef<ZKData> _data;
    ZKRef<ZKFile> _file;
};

/// Writes a chunk, and answers its length with that of the header. Raises ZKSoundFileCannotWriteFileException when the
/// file does not take it.
int32_t ZKSoundFileWriteChunk(const char* id, ZKData* content, ZKFile* file);

/// The integer under a key of a sound file's dictionary.
int64_t ZKSoundFileGetInteger(ZKDictionary* dictionary, ZKString* key, int64_t valueIfMissing = 0);
/// The dictionaries of a list that lies under a key.
ZKList* ZKSoundFileGetDictionaries(ZKDictionary* dictionary, ZKString* key);
