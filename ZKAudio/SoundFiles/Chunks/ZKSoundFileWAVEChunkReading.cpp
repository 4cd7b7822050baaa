/*
 * Reads the optional chunks of a WAVE file into a dictionary, each under a key of its own.
 * ZKSoundFileReadWAVEChunk expects the file right behind a chunk's header and looks the id up in a
 * table of handlers. A handler takes fields from the shared file and may stop early, since the
 * position is set to the chunk's end afterwards. Lists take another path: their type is read
 * first, and a list of an unknown type is handed back untouched.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileInstrumentChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileRegionList.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileWAVEChunks.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <string_view>

namespace {

// -- The chunks, each with the length of its content

void readCuePoints(ZKFile* file, int64_t length, ZKDictionary* chunks) {
    // Two integers of 4 bytes are kept and the other 16 bytes skipped.
    constexpr int32_t cuePointLength = 24;
    ZKSoundFileFields fields(file);
    // The count takes 4 bytes itself: a length of 52 leaves 48, room for two cue points.
    const int32_t count = fields.readCount(cuePointLength, length - 4);
    ZKRef<ZKList> cuePoints = ZKNew<ZKList>();
    for (int32_t i = 0; i < count; ++i) {
        ZKRef<ZKDictionary> cuePoint = ZKNew<ZKDictionary>();
        fields.readInts({"cuePointID"_zk, "cuePointPosition"_zk}, cuePoint);
        fields.skip(cuePointLength - 8);
        cuePoints->addObject(cuePoint);
    }
    chunks->setObjectForKey(cuePoints, "cuePoints"_zk);
}

void readSamplerInfo(ZKFile* file, int64_t length, ZKDictionary* chunks) {
    // Nine integers of 4 bytes: the seven above the loop count, the count, and the length of the
    // data behind the loops.
    constexpr int32_t fixedLength = 36;
    constexpr int32_t loopLength = 24;
    ZKSoundFileFields fields(file);
    ZKRef<ZKDictionary> sample = ZKNew<ZKDictionary>();
    fields.readInts({"manufacturerId"_zk, "productId"_zk, "samplePeriod"_zk, "midiUnityNote"_zk, "midiPitchFraction"_zk,
                     "smpteFormat"_zk, "smpteOffset"_zk},
                    sample);
    // The length of the data still follows, but fixedLength includes it already. A chunk of 60
    // bytes leaves 24, which is one loop.
    const int32_t loopCount = fields.readCount(loopLength, length - fixedLength);
    const int32_t dataLength = fields.readInt();
    if (loopCount > 0) {
        ZKRef<ZKList> loops = ZKNew<ZKList>();
        for (int32_t i = 0; i < loopCount; ++i) {
            ZKRef<ZKDictionary> loop = ZKNew<ZKDictionary>();
            fields.readInts({"cuePointID"_zk, "type"_zk, "start"_zk, "end"_zk, "fraction"_zk, "playCount"_zk}, loop);
            loops->addObject(loop);
        }
        sample->setObjectForKey(loops, "loops"_zk);
    }
    // The data lies behind the loops, so it can be read only now. A negative length is refused by
    // readData.
    if (dataLength != 0)
        sample->setObjectForKey(fields.readData(dataLength), "samplerData"_zk);
    chunks->setObjectForKey(sample, "sample"_zk);
}

void readRegions(ZKFile* file, int64_t length, ZKDictionary* chunks) {
    ZKSoundFileFields fields(file);
    chunks->setObjectForKey(ZKSoundFileReadRegionList(fields, length), "regionList"_zk);
}

// Lines that end with CR and LF, each of fields with commas between them. Null when a line ends with CR alone.
ZKList* parseCodingHistory(std::string_view text) {
    ZKRef<ZKList> lines = ZKNew<ZKList>();
    // Null means that the next field begins a line. The list is made only when a field with text
    // turns up, so empty lines and empty fields leave no trace. The pointer stays valid because
    // lines holds the list.
    ZKList* line = nullptr;
    while (!text.empty()) {
        // Without a further comma or CR the field runs to the end of the text, so the last line
        // may lack its CR and LF. "A=PCM,F=48000", CR, LF, "A=MPEG" gives two lines, with two
        // fields and one.
        const size_t length = std::min(text.find_first_of(",\r"), text.size());
        if (length > 0) {
            if (!line) {
                lines->addObject(ZKNew<ZKList>());
                line = lines->getLastObject<ZKList>();
            }
            line->addObject(ZKString::createWithCStringAndLength(text.data(), static_cast<int32_t>(length)));
        }
        text.remove_prefix(length);
        if (text.starts_with('\r')) {
            if (!text.starts_with("\r\n"))
                return nullptr;
            text.remove_prefix(2);
            line = nullptr;
        } else if (!text.empty()) {
            // The search stopped at a comma or a CR, so what stands here is a comma.
            text.remove_prefix(1);
        }
    }
    return lines.autorelease();
}

void readBroadcastInfo(ZKFile* file, int64_t length, ZKDictionary* chunks) {
    // The fields below add up to this: 256 + 32 + 32 + 10 + 8 + 8 + 2 + 64 + 190 = 602. What goes
    // beyond it is the coding history.
    constexpr int32_t fixedLength = 602;
    ZKSoundFileFields fields(file);
    ZKRef<ZKDictionary> info = ZKNew<ZKDictionary>();
    info->setObjectForKey(fields.readPaddedText(256), "Description"_zk);
    info->setObjectForKey(fields.readPaddedText(32), "Originator"_zk);
    info->setObjectForKey(fields.readPaddedText(32), "OriginatorRef"_zk);
    info->setObjectForKey(fields.readPaddedText(10), "Date"_zk);
    info->setObjectForKey(fields.readPaddedText(8), "Time"_zk);
    info->setObjectForKey(ZKNumber::createWithInt64(fields.readInt64()), "TimeRef"_zk);
    info->setObjectForKey(ZKNumber::createWithInt(fields.readShort()), "Version"_zk);
    info->setObjectForKey(fields.readData(64), "UMID"_zk);
    info->setObjectForKey(fields.readData(190), "Reserved"_zk);
    if (length > fixedLength) {
        const ZKLockedBytes bytes(fields.readData(length - fixedLength));
        std::string_view history(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        history = history.substr(0, history.find('\0')); // some programs fill the chunk up with zeros
        ZKList* lines = parseCodingHistory(history);
        // Null is a broken line; a history without any fields gives an empty list and passes.
        if (!lines)
            fields.refuse("The file is damaged: a line of its coding history has no end."_zk);
        // A history of nothing but zeros is treated as absent.
        if (!history.empty())
            info->setObjectForKey(lines, "CodingHistory"_zk);
    }
    chunks->setObjectForKey(info, "Broadcast Audio Extension"_zk);
}

template <class Chunk>
void readChunkObject(ZKFile* file, int64_t length, ZKDictionary* chunks) {
    // An empty chunk is passed over before an object is made for it.
    if (length == 0)
        return;
    // Content that the class cannot parse is left out without an error, whereas content that the
    // file does not hold in full raises in readData.
    if (Chunk* chunk = Chunk::chunkWithData(ZKSoundFileWAVE, ZKSoundFileFields(file).readData(length)))
        chunks->setObjectForKey(chunk, chunk->getDictionaryKey());
}

void logPlaylist(ZKFile* file, int64_t length, ZKDictionary* chunks) { ZKLog("Wave playlists not supported"); }
void logWavelist(ZKFile* file, int64_t length, ZKDictionary* chunks) { ZKLog("Wave wavelists not supported"); }
// Being in the table is what counts: the chunk is reported as handled, and the caller of this
// function moves the file past it.
void ignore(ZKFile* file, int64_t length, ZKDictionary* chunks) {}

struct Handler {
    std::string_view id;
    void (*read)(ZKFile* file, int64_t length, ZKDictionary* chunks);
};

// Ids are compared in all four characters, so the blanks in "cue " and "PAD " belong to them.
constexpr Handler handlers[] = {
    {"cue ", readCuePoints},
    {"smpl", readSamplerInfo},
    {"regn", readRegions},
    {"bext", readBroadcastInfo},
    {"inst", readChunkObject<ZKSoundFileInstrumentChunk>},
    {"acid", readChunkObject<ZKSoundFileTimeAndScaleChunk>},
    {"plst", logPlaylist},
    {"wavl", logWavelist},
    {"JUNK", ignore},
    {"PAD ", ignore},
};

// -- The list of labels and notes

// Answers null for a kind of entry that such a list does not have.
ZKDictionary* readListEntry(const ZKSoundFileChunkHeader& header, ZKSoundFileFields& fields) {
    const bool isLabel = header.hasID("labl");
    const bool isLabeledText = header.hasID("ltxt");
    if (!isLabel && !isLabeledText && !header.hasID("note"))
        return nullptr;

    ZKRef<ZKDictionary> entry = ZKNew<ZKDictionary>();
    // All three kinds begin with the id of their cue point.
    fields.readInts({"cuePointID"_zk}, entry);
    if (isLabeledText) {
        // The id and the sample length take 8 bytes, and the five fields skipped take 4 + 2 + 2 +
        // 2 + 2 = 12.
        constexpr int32_t fixedLength = 20;
        fields.readInts({"sampleLength"_zk}, entry);
        fields.skip(fixedLength - 8); // purpose, country, language, dialect, code page
        // Exactly 20 bytes means no text. A shorter entry gives a negative length, which
        // readPaddedText refuses.
        if (header.length != fixedLength)
            entry->setObjectForKey(fields.readPaddedText(header.length - fixedLength), "labeledText"_zk);
    } else {
        entry->setObjectForKey(fields.readPaddedText(header.length - 4), isLabel ? "label"_zk : "note"_zk);
    }
    return entry.autorelease();
}

// Goes on behind the last entry, which may be longer than the list says.
void readDataList(ZKFile* file, int64_t length, ZKDictionary* chunks) {
    // A file may hold several such lists; their entries gather in one.
    ZKRef<ZKList> dataList = chunks->getObjectForKey<ZKList>("dataList"_zk);
    if (!dataList) {
        dataList = ZKNew<ZKList>();
        chunks->setObjectForKey(dataList, "dataList"_zk);
    }
    ZKSoundFileFields fields(file);
    const int64_t end = file->getPosition() + length;
    while (file->getPosition() < end) {
        ZKSoundFileChunkHeader header;
        fields.readBytes(header.id, sizeof header.id);
        // The length is read as signed, so one from 2 GB up becomes negative and is refused when
        // the text is read.
        header.length = fields.readInt();
        ZKDictionary* entry = readListEntry(header, fields);
        if (!entry)
            fields.refuse(
                ZKString::createWithFormat("The file is damaged: '%@' is no kind of label.", header.getIDString()));
        dataList->addObject(entry);
        // Entries start at even distances: one of 9 bytes is followed by a pad byte that its
        // length does not count.
        fields.skip(header.length % 2);
    }
}

bool readList(ZKFile* file, int64_t length, ZKDictionary* chunks) {
    // Kept for the way back, since the type can be known only by reading it.
    const int64_t start = file->getPosition();
    char type[4];
    int32_t typeLength = sizeof type;
    if (!file->readBytes(type, &typeLength))
        ZKSoundFileRaiseFormatNotSupported(file->getFilePath(), "The file ends with an empty list."_zk);
    if (std::string_view(type, sizeof type) == "adtl") {
        // The type is part of the length of the chunk, so the entries have 4 bytes less.
        readDataList(file, length - typeLength, chunks);
        return true;
    }
    file->seekToPosition(start);
    return false;
}

} // namespace

// True means that the chunk was dealt with, be it only by skipping it. False leaves the file at
// the start of the content, for the caller to handle.
bool ZKSoundFileReadWAVEChunk(const ZKSoundFileChunkHeader& header, ZKFile* file, ZKDictionary* chunks) {
    if (header.hasID("LIST") || header.hasID("list"))
        return readList(file, header.length, chunks);
    const Handler* handler = std::ranges::find_if(handlers, [&](auto& known) { return header.hasID(known.id); });
    if (handler == std::end(handlers))
        return false;
    // Taken before the handler runs, because the handler moves the position. A pad byte after an
    // odd length is not included; ZKSoundFileReadChunkHeader copes with it.
    const int64_t end = file->getPosition() + header.length;
    handler->read(file, header.length, chunks);
    file->seekToPosition(end);
    return true;
}
