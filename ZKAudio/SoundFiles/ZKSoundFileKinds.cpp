#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <initializer_list>

// What ZKSoundFile knows of the kinds of sound files. Shared objects live as long as the process.

namespace {

ZKFileType* newFileType(const char* description, const char* identifier, std::initializer_list<const char*> extensions,
                        std::initializer_list<const char*> hfsTypes) {
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->setDescription(ZKLocalizedString(description, "Sounds"));
    type->setIdentifier(ZKString::createStaticWithConstCString(identifier));
    for (const char* extension : extensions)
        type->addExtension(ZKString::createStaticWithConstCString(extension));
    for (const char* hfsType : hfsTypes)
        type->addHFSType(ZKString::createStaticWithConstCString(hfsType));
    return type.detach();
}

ZKList* createNumbers(std::initializer_list<int32_t> values) {
    ZKRef<ZKList> numbers = ZKNew<ZKList>();
    for (int32_t value : values)
        numbers->addObject(ZKNumber::createWithInt(value));
    return numbers.autorelease();
}

} // namespace

ZKFileType* ZKSoundFile::getWAVEFileType() {
    static ZKFileType* const type =
        newFileType("WAVE (Microsoft WAVE Format)", "global.audio.wave", {"wave", "wav"}, {"WAVE", "wave", ".WAV"});
    return type;
}

ZKFileType* ZKSoundFile::getAIFFFileType() {
    static ZKFileType* const type =
        newFileType("AIFF (Audio Interchange File Format)", "global.audio.aiff", {"aiff", "aif"}, {"AIFF", "AIFC"});
    return type;
}

ZKFileType* ZKSoundFile::getSDIIFileType() {
    static ZKFileType* const type = newFileType("Sound Designer II", "global.audio.sd2", {"sd2"}, {"Sd2f"});
    return type;
}

ZKFileType* ZKSoundFile::getSNDFileType() {
    static ZKFileType* const type =
        newFileType("SND (NeXT/Sun)", "global.audio.sndau", {"snd", "au"}, {"NeXT", "ULAW"});
    return type;
}

ZKList* ZKSoundFile::getWritableFileTypes() {
    static ZKList* const types = ZKList::newWithObjects(getWAVEFileType(), getAIFFFileType(), getSNDFileType());
    return types;
}

ZKFileType* ZKSoundFile::getFileTypeForFormat(int32_t fileFormat) {
    switch (fileFormat) {
    case ZKSoundFileSND: return getSNDFileType();
    case ZKSoundFileWAVE: return getWAVEFileType();
    case ZKSoundFileAIFF: return getAIFFFileType();
    case ZKSoundFileSDII: return getSDIIFileType();
    default: return nullptr;
    }
}

ZKString* ZKSoundFile::getFileFormatDescription(int32_t fileFormat) {
    switch (fileFormat) {
    case ZKSoundFileSND: return "SND (NeXT/Sun)"_zk;
    case ZKSoundFileWAVE: return "WAVE"_zk;
    case ZKSoundFileAIFF: return "AIFF"_zk;
    case ZKSoundFileSDII: return "Sound Designer II"_zk;
    default: return "Unknown file format"_zk;
    }
}

ZKList* ZKSoundFile::getFileFormatCodes() {
    static ZKList* const codes =
        ZKRef<ZKList>(createNumbers({ZKSoundFileSND, ZKSoundFileWAVE, ZKSoundFileAIFF})).detach();
    return codes;
}

ZKList* ZKSoundFile::getSampleFormatsForFileFormat(int32_t fileFormat) {
    switch (fileFormat) {
    case ZKSoundFileSND: return createNumbers({ZKAudioInt8, ZKAudioInt16, ZKAudioInt24, ZKAudioInt32});
    case ZKSoundFileWAVE:
    case ZKSoundFileAIFF: return createNumbers({ZKAudioInt8, ZKAudioInt16, ZKAudioInt24, ZKAudioInt32, ZKAudioFloat32});
    default: return createNumbers({ZKAudioInt8, ZKAudioInt16, ZKAudioInt24});
    }
}

ZKList* ZKSoundFile::getSampleRatesForFileFormat(int32_t fileFormat) {
    switch (fileFormat) {
    case ZKSoundFileSND: return createNumbers({22050, 44100});
    case ZKSoundFileWAVE:
    case ZKSoundFileAIFF:
    case ZKSoundFileSDII: return createNumbers({22050, 44100, 48000, 88200, 96000, 192000});
    default: return nullptr;
    }
}

int32_t ZKSoundFile::getFileFormatForTypeName(ZKString* typeName) {
    constexpr struct {
        const char* part;
        int32_t fileFormat;
    } parts[] = {{"WAV", ZKSoundFileWAVE}, {"AIF", ZKSoundFileAIFF}, {"SND", ZKSoundFileSND},
                 {"AU", ZKSoundFileSND},   {"II", ZKSoundFileSDII},  {"2", ZKSoundFileSDII}};
    for (const auto& [part, fileFormat] : parts)
        if (typeName->containsString(ZKString::createStaticWithConstCString(part)))
            return fileFormat;
    return ZKSoundFileNoFormat;
}
