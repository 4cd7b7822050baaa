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

int32_t readCount(ZKSoundFileFields& fields) { return static_cast<uint16_t>(fields.readShort()); }

// -- The chunks, each from its content. Those that tell nothing give null.

ZKObject* readText(ZKData* content) {
    const int32_t length = content->getLength();
    // Some programs count a zero that ends it.
    return length > 0 ? ZKSoundFileFields(content, std::endian::big).readPaddedText(length) : nullptr;
}

ZKObject* readMidi(ZKData* content) { return content->getLength() > 0 ? content : nullptr; }

ZKObject* readApplicationData(ZKData* content) {
    constexpr int32_t creatorLength = 4;
    ZKSoundFileFields fields(content, std::endian::big);
    ZKRef<ZKDictionary> application = ZKNew<ZKDictionary>();
    application->setObjectForKey(fields.readText(creatorLength), "creator"_zk);
    if (content->getLength() > creatorLength)
        application->setObjectForKey(fields.readData(content->getLength() - creatorLength), "data"_zk);
    return application.autorelease();
}

ZKObject* readMarkers(ZKData* content) {
    ZKSoundFileFields fields(content, std::endian::big);
    ZKRef<ZKList> markers = ZKNew<ZKList>();
    for (int32_t count = readCount(fields); count > 0; --count) {
        ZKRef<ZKDictionary> marker = ZKNew<ZKDictionary>();
        marker->setObjectForKey(ZKNumber::createWithInt(fields.readShort()), "markerID"_zk);
        fields.readInts({"markerPosition"_zk}, marker);
        const auto nameLength = static_cast<uint8_t>(fields.readChar());
        if (nameLength > 0)
            marker->setObjectForKey(fields.readText(nameLength), "markerName"_zk);
        fields.skip(1 - nameLength % 2); // the length and the name end at an even place
        markers->addObject(marker);
    }
    return markers.autorelease();
}

ZKObject* readComments(ZKData* content) {
    constexpr int32_t headerLength = 10; // of the list and its first comment
    ZKSoundFileFields fields(content, std::endian::big);
    ZKRef<ZKList> comments = ZKNew<ZKList>();
    const int32_t count = readCount(fields);
    for (int32_t i = 0; i < count; ++i) {
        ZKRef<ZKDictionary> comment = ZKNew<ZKDictionary>();
        fields.skip(4); // the time at which it was written
        if (const int32_t markerID = fields.readShort())
            comment->setObjectForKey(ZKNumber::createWithInt(markerID), "markerID"_zk);
        int32_t textLength = readCount(fields);
        if (textLength == 0) {
            if (count != 1)
                return nullptr;
            // Some programs store a single comment like the name of a marker.
            const int32_t available = content->getLength() - headerLength;
            const int32_t nameLength = available > 0 ? static_cast<uint8_t>(fields.readChar()) : 0;
            textLength = nameLength < available ? nameLength : 0;
        }
        if (textLength > 0)
            comment->setObjectForKey(fields.readText(textLength), "text"_zk);
        fields.skip(textLength % 2);
        comments->addObject(comment);
    }
    return comments.autorelease();
}

ZKObject* readRegions(ZKData* content) {
    ZKSoundFileFields fields(content, std::endian::big);
    return ZKSoundFileReadRegionList(fields, content->getLength());
}

ZKObject* readInstrument(ZKData* content) {
    return ZKSoundFileInstrumentChunk::chunkWithData(ZKSoundFileAIFF, content);
}

ZKObject* readTimeAndScale(ZKData* content) {
    return ZKSoundFileTimeAndScaleChunk::chunkWithData(ZKSoundFileAIFF, content);
}

struct Handler {
    std::string_view id;
    const char* key;
    ZKObject* (*read)(ZKData* content);
};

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

bool ZKSoundFileReadAIFFChunk(const ZKSoundFileChunkHeader& header, ZKData* content, ZKDictionary* chunks) {
    const Handler* handler = std::ranges::find_if(handlers, [&](auto& known) { return header.hasID(known.id); });
    if (handler == std::end(handlers))
        return false;
    if (ZKObject* object = handler->read(content))
        chunks->setObjectForKey(object, ZKString::createStaticWithConstCString(handler->key));
    return true;
}
