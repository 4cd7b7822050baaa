#pragma once

#include "ZKAudio/SoundFiles/ZKSoundFile.h"

#include <span>

/// All that there is to know of one kind of sound file. A new kind is one row more.
struct ZKSoundFileFormatRow {
    int32_t fileFormat;
    const char* description;
    /// The type that users choose, and by what others know it.
    const char* typeDescription;
    const char* typeIdentifier;
    std::span<const char* const> extensions;
    std::span<const char* const> hfsTypes;
    /// By which it is found in a text.
    std::span<const char* const> typeNameParts;
    /// In which it can be written.
    std::span<const int32_t> sampleFormats;
    std::span<const int32_t> sampleRates;
    ZKRef<ZKSoundFileReader> (*createReader)();
    ZKRef<ZKSoundFileWriter> (*createWriter)();
    /// Otherwise it is known by name, and refused.
    bool isSupported;
};

/// In the order in which users see them, which is also the order in which a file is tried.
std::span<const ZKSoundFileFormatRow> ZKSoundFileGetFormats();
/// Null for a number that stands for none.
const ZKSoundFileFormatRow* ZKSoundFileFindFormat(int32_t fileFormat);
