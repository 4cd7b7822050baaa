/*
 * Answers questions about the kinds of sound files from one table of format rows: their file
 * types, descriptions, sample formats and sample rates. File types and the list of format codes
 * are built on first use and then kept, while the number lists for a single format are made anew
 * by each call. The writable types are the same objects that getFileTypeForFormat returns.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileFormats.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <vector>

// What ZKSoundFile tells of the kinds of sound files. Shared objects live as long as the process.

namespace {

ZKRef<ZKFileType> newFileType(const ZKSoundFileFormatRow& format) {
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->setDescription(ZKLocalizedString(format.typeDescription, "Sounds"));
    type->setIdentifier(ZKString::createStaticWithConstCString(format.typeIdentifier));
    for (const char* extension : format.extensions)
        type->addExtension(ZKString::createStaticWithConstCString(extension));
    for (const char* hfsType : format.hfsTypes)
        type->addHFSType(ZKString::createStaticWithConstCString(hfsType));
    return type;
}

// The list is autoreleased, so a caller that keeps it longer than the current pool has to retain
// it.
ZKList* createNumbers(std::span<const int32_t> values) {
    ZKRef<ZKList> numbers = ZKNew<ZKList>();
    for (const int32_t value : values)
        numbers->addObject(ZKNumber::createWithInt(value));
    return numbers.autorelease();
}

} // namespace

ZKFileType* ZKSoundFile::getFileTypeForFormat(int32_t fileFormat) {
    // A local static is initialized once, even when several threads come here first. The reference
    // given up by detach is never released, which keeps the list alive.
    static ZKList* const types = [] { // in the order of the formats
        ZKRef<ZKList> all = ZKNew<ZKList>();
        for (const ZKSoundFileFormatRow& format : ZKSoundFileGetFormats())
            all->addObject(newFileType(format));
        return all.detach();
    }();
    const ZKSoundFileFormatRow* format = ZKSoundFileFindFormat(fileFormat);
    if (!format)
        return nullptr;
    // The distance from the first row is the index, so the third row gives 2. This needs one type
    // for each row, in the order of the table, so no row may be skipped when the list is built.
    return types->getObjectAtIndex<ZKFileType>(static_cast<int32_t>(format - ZKSoundFileGetFormats().data()));
}

ZKFileType* ZKSoundFile::getWAVEFileType() { return getFileTypeForFormat(ZKSoundFileWAVE); }
ZKFileType* ZKSoundFile::getAIFFFileType() { return getFileTypeForFormat(ZKSoundFileAIFF); }
ZKFileType* ZKSoundFile::getSDIIFileType() { return getFileTypeForFormat(ZKSoundFileSDII); }
ZKFileType* ZKSoundFile::getSNDFileType() { return getFileTypeForFormat(ZKSoundFileSND); }

ZKList* ZKSoundFile::getWritableFileTypes() {
    static ZKList* const types = [] {
        ZKRef<ZKList> all = ZKNew<ZKList>();
        // Rows without support are left out here, though getFileTypeForFormat has types for them
        // too.
        for (const ZKSoundFileFormatRow& format : ZKSoundFileGetFormats())
            if (format.isSupported)
                all->addObject(getFileTypeForFormat(format.fileFormat));
        return all.detach();
    }();
    return types;
}

ZKString* ZKSoundFile::getFileFormatDescription(int32_t fileFormat) {
    const ZKSoundFileFormatRow* format = ZKSoundFileFindFormat(fileFormat);
    return ZKString::createStaticWithConstCString(format ? format->description : "Unknown file format");
}

ZKList* ZKSoundFile::getFileFormatCodes() {
    static ZKList* const codes = [] {
        std::vector<int32_t> all;
        for (const ZKSoundFileFormatRow& format : ZKSoundFileGetFormats())
            if (format.isSupported)
                all.push_back(format.fileFormat);
        // The codes come in ascending order, whatever the order of the table.
        std::ranges::sort(all);
        // createNumbers returns an autoreleased list. The ZKRef adds a reference that detach
        // leaves behind, so the list outlives the pool.
        return ZKRef<ZKList>(createNumbers(all)).detach();
    }();
    return codes;
}

ZKList* ZKSoundFile::getSampleFormatsForFileFormat(int32_t fileFormat) {
    // An unknown format gets these three sample formats, whereas getSampleRatesForFileFormat
    // answers null for it.
    constexpr int32_t everywhere[] = {ZKAudioInt8, ZKAudioInt16, ZKAudioInt24};
    const ZKSoundFileFormatRow* format = ZKSoundFileFindFormat(fileFormat);
    return createNumbers(format ? format->sampleFormats : everywhere);
}

ZKList* ZKSoundFile::getSampleRatesForFileFormat(int32_t fileFormat) {
    const ZKSoundFileFormatRow* format = ZKSoundFileFindFormat(fileFormat);
    return format ? createNumbers(format->sampleRates) : nullptr;
}

int32_t ZKSoundFile::getFileFormatForTypeName(ZKString* typeName) {
    // The first row with a matching part wins. If a name contains parts of two rows, the order of
    // the table decides.
    for (const ZKSoundFileFormatRow& format : ZKSoundFileGetFormats())
        for (const char* part : format.typeNameParts)
            if (typeName->containsString(ZKString::createStaticWithConstCString(part)))
                return format.fileFormat;
    return ZKSoundFileNoFormat;
}
