/*
 * Turns the content of a region chunk into a dictionary and back. Reading checks the count against
 * the length of the chunk and then takes records of fixed size; writing puts out the count and the
 * same records through ZKSoundFileContent. readRegion and writeRegion mirror each other field by
 * field, so a change to one needs the same change in the other and in regionLength.
 */
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileRegionList.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>

namespace {

constexpr int32_t mediaIDLength = 16;
constexpr int32_t greatestNameLength = 31;
// 16 bytes of id, five integers of 8, one byte for the length of the name and 31 for the name: 16
// + 40 + 1 + 31 = 88.
constexpr int32_t regionLength = 88;
constexpr int32_t countLength = 4;

ZKDictionary* readRegion(ZKSoundFileFields& fields) {
    ZKRef<ZKDictionary> region = ZKNew<ZKDictionary>();
    region->setObjectForKey(fields.readData(mediaIDLength), "DigiDesign umid"_zk);
    for (ZKString* key : {"startFrame"_zk, "stopFrame"_zk, "syncFrame"_zk, "userTimeStamp"_zk, "timeStamp"_zk})
        region->setObjectForKey(ZKNumber::createWithInt64(fields.readInt64()), key);

    // Without the cast a length byte of 200 would be -56 and the name would be dropped; as 200 it
    // is cut to 31 below.
    const auto nameLength = static_cast<uint8_t>(fields.readChar());
    // The field is read even when the name is empty, since the next region starts behind it.
    const ZKLockedBytes name(fields.readData(greatestNameLength));
    if (nameLength > 0)
        region->setObjectForKey(ZKString::createWithBytesAndEncoding(name.data(),
                                                                     std::min<int32_t>(nameLength, greatestNameLength),
                                                                     ZKStringEncodingASCII),
                                "name"_zk);
    return region.autorelease();
}

void writeRegion(ZKDictionary* region, int32_t sampleCount, ZKSoundFileContent& content) {
    content.writeData(region->getObjectForKey<ZKData>("DigiDesign umid"_zk), mediaIDLength);
    content.writeInt64(ZKSoundFileGetInteger(region, "startFrame"_zk));
    // The one field whose default is not zero: a missing end becomes the end of the sound.
    content.writeInt64(ZKSoundFileGetInteger(region, "stopFrame"_zk, sampleCount));
    content.writeInt64(ZKSoundFileGetInteger(region, "syncFrame"_zk));
    content.writeInt64(ZKSoundFileGetInteger(region, "userTimeStamp"_zk));
    content.writeInt64(ZKSoundFileGetInteger(region, "timeStamp"_zk));

    ZKString* name = region->getObjectForKey<ZKString>("name"_zk);
    // The length byte is cut like the text: a name of 40 characters is written as 31 and its first
    // 31.
    content.writeChar(name ? std::min(name->getLength(), greatestNameLength) : 0);
    content.writeText(name, greatestNameLength);
}

} // namespace

ZKDictionary* ZKSoundFileReadRegionList(ZKSoundFileFields& fields, int64_t length) {
    // The count itself takes 4 bytes of the content, so a chunk of 180 bytes has room for 176 / 88
    // = 2 regions.
    const int32_t count = fields.readCount(regionLength, length - countLength);
    ZKRef<ZKDictionary> regionList = ZKNew<ZKDictionary>();
    // Without regions the dictionary stays empty, and the key is missing rather than set to an
    // empty list.
    if (count > 0) {
        ZKRef<ZKList> regions = ZKNew<ZKList>();
        for (int32_t i = 0; i < count; ++i)
            regions->addObject(readRegion(fields));
        regionList->setObjectForKey(regions, "regions"_zk);
    }
    return regionList.autorelease();
}

ZKData* ZKSoundFileGetRegionListData(ZKDictionary* regionList, int32_t sampleCount, std::endian byteOrder) {
    // The count and the records come from this same list, so they cannot disagree.
    ZKList* regions = ZKSoundFileGetDictionaries(regionList, "regions"_zk);
    ZKSoundFileContent content(byteOrder);
    content.writeInt(regions->getCount());
    for (ZKDictionary* region : ZKEach<ZKDictionary>(regions))
        writeRegion(region, sampleCount, content);
    return content.getData();
}
