/*
 * Reads the AIFF chunks that describe a sound rather than hold it. The ID of a chunk is looked up
 * in a table, which gives the dictionary key and the function that reads the content through
 * big-endian fields. That function builds a text, data, a list, a dictionary or a chunk object,
 * which is then stored under the key. The fields are read strictly in order, so each reader has to
 * skip the padding and the values that it does not keep.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAIFFChunks.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileInstrumentChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileRegionList.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <string_view>

namespace {

// Counts have no sign: the bytes 9C 40 mean 40000, where a signed short would give -25536 and the
// loops would not run.
int32_t readCount(ZKSoundFileFields& fields) { return static_cast<uint16_t>(fields.readShort()); }

// -- The chunks, each with the length of its content. Those that tell nothing give null.

ZKObject* readText(ZKSoundFileFields& fields, int32_t length) {
    // Some programs count a zero that ends it.
    return length > 0 ? fields.readPaddedText(length) : nullptr;
}

ZKObject* readMidi(ZKSoundFileFields& fields, int32_t length) { return length > 0 ? fields.readData(length) : nullptr; }

ZKObject* readApplicationData(ZKSoundFileFields& fields, int32_t length) {
    constexpr int32_t creatorLength = 4;
    ZKRef<ZKDictionary> application = ZKNew<ZKDictionary>();
    application->setObjectForKey(fields.readText(creatorLength), "creator"_zk);
    // A content of 12 bytes leaves 8 for "data"; one of just 4 bytes gets no such key.
    if (length > creatorLength)
        application->setObjectForKey(fields.readData(length - creatorLength), "data"_zk);
    return application.autorelease();
}

ZKObject* readMarkers(ZKSoundFileFields& fields, int32_t length) {
    ZKRef<ZKList> markers = ZKNew<ZKList>();
    for (int32_t count = readCount(fields); count > 0; --count) {
        ZKRef<ZKDictionary> marker = ZKNew<ZKDictionary>();
        marker->setObjectForKey(ZKNumber::createWithInt(fields.readShort()), "markerID"_zk);
        fields.readInts({"markerPosition"_zk}, marker);
        // The length byte has no sign, so names of more than 127 characters keep their length.
        const auto nameLength = static_cast<uint8_t>(fields.readChar());
        if (nameLength > 0)
            marker->setObjectForKey(fields.readText(nameLength), "markerName"_zk);
        // A name of 4 characters takes 5 bytes with its length, so one is skipped; a name of 5
        // takes 6 and needs none. An empty name is followed by one byte, too.
        fields.skip(1 - nameLength % 2); // the length and the name end at an even place
        markers->addObject(marker);
    }
    return markers.autorelease();
}

ZKObject* readComments(ZKSoundFileFields& fields, int32_t length) {
    // Made up of 2 bytes for the count, 4 for the time, 2 for the marker and 2 for the length of
    // the text.
    constexpr int32_t headerLength = 10; // of the list and its first comment
    ZKRef<ZKList> comments = ZKNew<ZKList>();
    const int32_t count = readCount(fields);
    for (int32_t i = 0; i < count; ++i) {
        ZKRef<ZKDictionary> comment = ZKNew<ZKDictionary>();
        fields.skip(4); // the time at which it was written
        // An ID of 0 stands for no marker, and the key is left out.
        if (const int32_t markerID = fields.readShort())
            comment->setObjectForKey(ZKNumber::createWithInt(markerID), "markerID"_zk);
        int32_t textLength = readCount(fields);
        if (textLength == 0) {
            // With several comments, an empty text gives up the whole list, and nothing is stored
            // for the chunk.
            if (count != 1)
                return nullptr;
            // Some programs store a single comment like the name of a marker.
            const int32_t available = length - headerLength;
            const int32_t nameLength = available > 0 ? static_cast<uint8_t>(fields.readChar()) : 0;
            // The length byte takes one of the available bytes itself, hence "less than". With a
            // content of 18 bytes, 8 are left: a name length of 6 is taken, while 8 would need 9
            // bytes and counts as no text.
            textLength = nameLength < available ? nameLength : 0;
        }
        if (textLength > 0)
            comment->setObjectForKey(fields.readText(textLength), "text"_zk);
        fields.skip(textLength % 2);
        comments->addObject(comment);
    }
    return comments.autorelease();
}

ZKObject* readRegions(ZKSoundFileFields& fields, int32_t length) { return ZKSoundFileReadRegionList(fields, length); }

ZKObject* readInstrument(ZKSoundFileFields& fields, int32_t length) {
    return ZKSoundFileInstrumentChunk::chunkWithData(ZKSoundFileAIFF, fields.readData(length));
}

ZKObject* readTimeAndScale(ZKSoundFileFields& fields, int32_t length) {
    return ZKSoundFileTimeAndScaleChunk::chunkWithData(ZKSoundFileAIFF, fields.readData(length));
}

struct Handler {
    std::string_view id;
    const char* key;
    ZKObject* (*read)(ZKSoundFileFields& fields, int32_t length);
};

// Two IDs may share a key, as both do that hold MIDI data. IDs have four characters, so the space
// in "(c) " belongs to it.
constexpr Handler handlers[] = {
    {"NAME", "name", readText},
    {"AUTH", "author", readText},
    {"(c) ", "copyright", readText},
    {"ANNO", "annotation", readText},
    {"MIDI", "midi", readMidi},
    {".mid", "midi", readMidi},
    {"APPL", "APPL", readApplicationData},
    {"MARK", "markers", readMarkers},
    {"COMT", "comments", readComments},
    {"regn", "regionList", readRegions},
    {"INST", "ZKSoundFileInstrumentChunk", readInstrument},
    {"basc", "ZKSoundFileTimeAndScaleChunk", readTimeAndScale},
};

} // namespace

bool ZKSoundFileReadAIFFChunk(const ZKSoundFileChunkHeader& header, ZKData* content, ZKFilePath* path,
                              ZKDictionary* chunks) {
    const Handler* handler = std::ranges::find_if(handlers, [&](auto& known) { return header.hasID(known.id); });
    if (handler == std::end(handlers))
        return false;
    ZKSoundFileFields fields(content, std::endian::big, path);
    // A reader that gives null leaves the dictionary as it was, but the chunk still counts as
    // known and the answer is true.
    if (ZKObject* object = handler->read(fields, content->getLength()))
        chunks->setObjectForKey(object, ZKString::createStaticWithConstCString(handler->key));
    return true;
}
