/*
 * Appends the descriptive chunks of a WAVE file: region list, sampler info, broadcast info, cue
 * points and data list. ZKSoundFileWriteWAVEChunks looks the entries up in the dictionary, and for
 * one that is present a builder gathers the whole content in memory, little-endian.
 * writePaddedChunk then puts that content into the file and answers how many bytes it took. The
 * lengths are summed up for the caller. The builders lay fields out by the order of their write
 * calls, so that order is the file format.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileRegionList.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileWAVEChunks.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <string_view>
#include <utility>

namespace {

// The order of the keys is the order of the fields in the chunk, so a list of keys must not be
// rearranged.
void writeInts(ZKDictionary* dictionary, std::initializer_list<ZKString*> keys, ZKSoundFileContent& content) {
    for (ZKString* key : keys)
        content.writeInt(ZKSoundFileGetInteger(dictionary, key));
}

// Lets missing sampler data count as zero bytes, both in the length field and in the write that
// follows it.
int32_t getLength(ZKData* data) { return data ? data->getLength() : 0; }

// -- The content of the chunks

ZKData* getSamplerInfoData(ZKDictionary* sample) {
    // Nine integers of 4 bytes come first, then 24 bytes for a loop, then the sampler data. With
    // two loops the data begins at 36 + 48 = 84.
    ZKSoundFileContent content(std::endian::little);
    writeInts(sample,
              {"manufacturerId"_zk, "productId"_zk, "samplePeriod"_zk, "midiUnityNote"_zk, "midiPitchFraction"_zk,
               "smpteFormat"_zk, "smpteOffset"_zk},
              content);
    ZKList* loops = ZKSoundFileGetDictionaries(sample, "loops"_zk);
    ZKData* samplerData = sample->getObjectForKey<ZKData>("samplerData"_zk);
    // Both numbers stand ahead of what they measure, because a reader needs them to tell where the
    // loops end and how far the data goes.
    content.writeInt(loops->getCount());
    content.writeInt(getLength(samplerData));
    for (ZKDictionary* loop : ZKEach<ZKDictionary>(loops))
        writeInts(loop, {"cuePointID"_zk, "type"_zk, "start"_zk, "end"_zk, "fraction"_zk, "playCount"_zk}, content);
    content.writeData(samplerData, getLength(samplerData));
    return content.getData();
}

// The fields of a line with commas between them, the lines with CR and LF.
ZKString* joinCodingHistory(ZKList* lines) {
    ZKRef<ZKString> text = ZKNew<ZKString>();
    for (ZKList* line : ZKEach<ZKList>(lines)) {
        // Looks at the text instead of counting lines. So there is no break before the first text
        // or after the last line, and empty lines at the beginning leave no trace, while later
        // ones keep their break.
        if (text->getLength() > 0)
            text->appendCString("\r\n");
        bool isFirst = true;
        for (ZKString* field : ZKEach<ZKString>(line)) {
            // The exchange answers true just once for a line, so the first field gets no comma
            // before it: the fields A=PCM and F=48000 become "A=PCM,F=48000".
            if (!std::exchange(isFirst, false))
                text->appendCString(",");
            text->appendString(field);
        }
    }
    return text.autorelease();
}

// The fields before the coding history have fixed widths: 256 + 32 + 32 + 10 + 8 bytes of text, 8
// for the time reference, 2 for the version, 64 and 190 for the data. The history therefore begins
// at byte 602, and a changed width would move all that follows it.
ZKData* getBroadcastInfoData(ZKDictionary* info) {
    ZKSoundFileContent content(std::endian::little);
    content.writeText(info->getObjectForKey<ZKString>("Description"_zk), 256);
    content.writeText(info->getObjectForKey<ZKString>("Originator"_zk), 32);
    content.writeText(info->getObjectForKey<ZKString>("OriginatorRef"_zk), 32);
    content.writeText(info->getObjectForKey<ZKString>("Date"_zk), 10);
    content.writeText(info->getObjectForKey<ZKString>("Time"_zk), 8);
    content.writeInt64(ZKSoundFileGetInteger(info, "TimeRef"_zk));
    content.writeShort(static_cast<int32_t>(ZKSoundFileGetInteger(info, "Version"_zk)));
    content.writeData(info->getObjectForKey<ZKData>("UMID"_zk), 64);
    content.writeData(info->getObjectForKey<ZKData>("Reserved"_zk), 190);
    // The history has no length field of its own. It reaches to the end of the chunk and has to
    // stay last.
    ZKString* codingHistory = joinCodingHistory(info->getObjectForKey<ZKList>("CodingHistory"_zk));
    // Its bytes come back as they were read.
    content.writeData(codingHistory->getDataInEncoding(ZKStringEncodingWindowsLatin1), codingHistory->getLength());
    return content.getData();
}

// A cue point takes 24 bytes: its ID, its position and 16 zeros. Three of them make a content of 4
// + 72 = 76 bytes.
ZKData* getCuePointData(ZKDictionary* chunks) {
    ZKList* cuePoints = ZKSoundFileGetDictionaries(chunks, "cuePoints"_zk);
    ZKSoundFileContent content(std::endian::little);
    content.writeInt(cuePoints->getCount());
    for (ZKDictionary* cuePoint : ZKEach<ZKDictionary>(cuePoints)) {
        writeInts(cuePoint, {"cuePointID"_zk, "cuePointPosition"_zk}, content);
        content.writeZeros(16); // which part of the sound: there is one
    }
    return content.getData();
}

// Writes one subchunk of the data list. The rounding always leaves room for at least one zero: a
// text of 5 letters takes 6 bytes, one of 6 letters takes 8, an empty one 2, and a missing one
// none. As the result is even, entries need no padding between them.
void writeListEntry(const char* id, ZKDictionary* entry, ZKString* text, ZKSoundFileContent& content) {
    const bool isLabeledText = std::string_view(id) == "ltxt";
    // The text ends with a zero, and its length is even.
    const int32_t textLength = text ? (text->getLength() / 2 + 1) * 2 : 0;
    content.writeText(ZKString::createStaticWithConstCString(id), 4);
    // Counts what follows the length field. That is 4 bytes for the cue point's ID, and with
    // "ltxt" 4 more for the sample length and 12 zeros. A label of 5 letters gives 6 + 4 = 10.
    content.writeInt(textLength + (isLabeledText ? 20 : 4));
    writeInts(entry, {"cuePointID"_zk}, content);
    if (isLabeledText) {
        writeInts(entry, {"sampleLength"_zk}, content);
        content.writeZeros(12); // purpose, country, language, dialect, code page
    }
    content.writeText(text, textLength);
}

ZKData* getDataListData(ZKList* dataList) {
    ZKSoundFileContent content(std::endian::little);
    content.writeText("adtl"_zk, 4);
    for (ZKDictionary* entry : ZKEach<ZKDictionary>(dataList)) {
        // The order of the tests decides. An entry with a sample length is a labeled text whatever
        // else it holds, a label goes before a note, and an entry with none of the three is left
        // out.
        if (entry->containsKey("sampleLength"_zk))
            writeListEntry("ltxt", entry, entry->getObjectForKey<ZKString>("labeledText"_zk), content);
        else if (ZKString* label = entry->getObjectForKey<ZKString>("label"_zk))
            writeListEntry("labl", entry, label, content);
        else if (ZKString* note = entry->getObjectForKey<ZKString>("note"_zk))
            writeListEntry("note", entry, note, content);
    }
    return content.getData();
}

// The next chunk begins at an even position.
int64_t writePaddedChunk(const char* id, ZKData* content, ZKFile* file) {
    // The pad byte is not part of the content handed to ZKSoundFileWriteChunk, but it is part of
    // the answered length, as it takes room in the file. A content of 7 bytes gets one, a content
    // of 8 none.
    const int32_t padLength = content->getLength() % 2;
    const int64_t length = ZKSoundFileWriteChunk(id, content, file);
    if (!file->writeBytes("", padLength))
        ZKSoundFileRaiseCannotWriteFile(file->getFilePath());
    return length + padLength;
}

} // namespace

// The dictionary must not be null. The file has to stand where the chunks shall begin, since
// nothing here seeks.
int64_t ZKSoundFileWriteWAVEChunks(ZKDictionary* chunks, int32_t sampleCount, ZKFile* file) {
    int64_t length = ZKSoundFileChunk::writeChunksOfDictionary(chunks, file, ZKSoundFileWAVE);
    if (ZKDictionary* regionList = chunks->getObjectForKey<ZKDictionary>("regionList"_zk))
        length +=
            writePaddedChunk("regn", ZKSoundFileGetRegionListData(regionList, sampleCount, std::endian::little), file);
    if (ZKDictionary* sample = chunks->getObjectForKey<ZKDictionary>("sample"_zk))
        length += writePaddedChunk("smpl", getSamplerInfoData(sample), file);
    if (ZKDictionary* info = chunks->getObjectForKey<ZKDictionary>("Broadcast Audio Extension"_zk))
        length += writePaddedChunk("bext", getBroadcastInfoData(info), file);
    // Only the presence of the list is tested, so an empty one still gets its chunk. The builder
    // takes the whole dictionary because it fetches the list itself.
    if (chunks->getObjectForKey<ZKList>("cuePoints"_zk))
        length += writePaddedChunk("cue ", getCuePointData(chunks), file);
    if (ZKList* dataList = chunks->getObjectForKey<ZKList>("dataList"_zk))
        length += writePaddedChunk("LIST", getDataListData(dataList), file);
    return length;
}
