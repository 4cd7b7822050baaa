/*
 * Puts the content of a chunk together in memory and then writes it out behind its header. A
 * content object lets a ZKFile write into a ZKData that both share, so the number writers need no
 * buffer of their own, and getData ends the writing and hands that data out. ZKSoundFileWriteChunk
 * then copies finished content to the real file. The two lookups at the end fetch the values to be
 * written from dictionaries.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <vector>

ZKSoundFileContent::ZKSoundFileContent(std::endian byteOrder) : _data(ZKNew<ZKData>()), _file(ZKNew<ZKFile>()) {
    _file->setData(_data);
    // Swapping stands for big-endian output, which takes the machine itself to be little-endian.
    _file->setSwapsBytes(byteOrder == std::endian::big);
}

void ZKSoundFileContent::writeChar(int32_t value) { _file->writeChar(static_cast<char>(value)); }
void ZKSoundFileContent::writeShort(int32_t value) { _file->writeShort(static_cast<int16_t>(value)); }
void ZKSoundFileContent::writeInt(int64_t value) { _file->writeInt(static_cast<int32_t>(value)); }
void ZKSoundFileContent::writeInt64(int64_t value) { _file->writeInt64(value); }

// The vector starts as zeros and the copy stops at the shorter of the two sizes. Text of 4 bytes
// in a field of 31 leaves 27 zeros, and 40 bytes lose the last 9. The length must not be negative.
void ZKSoundFileContent::writeData(ZKData* data, int32_t length) {
    std::vector<uint8_t> bytes(static_cast<size_t>(length));
    if (data) {
        const ZKLockedBytes source(data);
        std::copy_n(source.data(), std::min(source.size(), bytes.size()), bytes.data());
    }
    _file->writeBytes(bytes.data(), length);
}

void ZKSoundFileContent::writeText(ZKString* text, int32_t length) {
    writeData(text ? text->getDataInEncoding(ZKStringEncodingASCII) : nullptr, length);
}

ZKData* ZKSoundFileContent::getData() {
    // The file is closed before the data leaves, so nothing can be written after this call.
    _file->close();
    return ZKRef<ZKData>(_data).autorelease();
}

int32_t ZKSoundFileWriteChunk(const char* id, ZKData* content, ZKFile* file) {
    // The length field counts the content alone, while the result adds the 8 bytes of the header:
    // content of 92 bytes answers 100.
    if (!file->writeBytes(id, sizeof ZKSoundFileChunkHeader::id) || !file->writeInt(content->getLength()) ||
        !file->writeData(content))
        ZKSoundFileRaiseCannotWriteFile(file->getFilePath());
    return ZKSoundFileChunkHeader::lengthInFile + content->getLength();
}

int64_t ZKSoundFileGetInteger(ZKDictionary* dictionary, ZKString* key, int64_t valueIfMissing) {
    ZKNumber* number = dictionary->getObjectForKey<ZKNumber>(key);
    return number ? number->getInt64Value() : valueIfMissing;
}

ZKList* ZKSoundFileGetDictionaries(ZKDictionary* dictionary, ZKString* key) {
    // A new list is made in any case, so a caller can ask the result for its count without a check
    // for null.
    ZKRef<ZKList> dictionaries = ZKNew<ZKList>();
    for (ZKDictionary* element : ZKEach<ZKDictionary>(dictionary->getObjectForKey<ZKList>(key)))
        dictionaries->addObject(element);
    return dictionaries.autorelease();
}
