/*
 * Holds the table of the sound file kinds and the two functions through which others reach it. A
 * row joins a kind's number with its names, the formats and rates in which it can be written, and
 * the functions that create its reader and writer. The table and its lists are constants with
 * static storage, so spans and row pointers stay valid as long as the program runs.
 * ZKSoundFileReader::readerForPath goes through the rows from first to last, so their order
 * matters beyond display.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileFormats.h"

#include "ZKAudio/SoundFiles/Formats/ZKSoundFileAIFFReader.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileAIFFWriter.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSDIIReader.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSDIIWriter.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSNDReader.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSNDWriter.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWAVEReader.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWAVEWriter.h"

#include <algorithm>

namespace {

// Creates the concrete class but answers a reference to its base. All instances for one base thus
// have the same signature, and a row can keep them as plain function pointers.
template <class Class, class Kind>
ZKRef<Kind> create() {
    return ZKNew<Class>();
}

// Fixes the base class, so that a row names nothing but the concrete reader.
template <class Reader>
constexpr auto reader = create<Reader, ZKSoundFileReader>;
template <class Writer>
constexpr auto writer = create<Writer, ZKSoundFileWriter>;

/// A list that a row can refer to.
template <auto... values>
constexpr int32_t numbers[] = {values...};

// The lists have names because a row only holds spans. A span does not own its elements and needs
// an array that outlives it.
constexpr const char* waveExtensions[] = {"wave", "wav"};
constexpr const char* waveHFSTypes[] = {"WAVE", "wave", ".WAV"};
constexpr const char* waveNames[] = {"WAV"};
constexpr const char* aiffExtensions[] = {"aiff", "aif"};
constexpr const char* aiffHFSTypes[] = {"AIFF", "AIFC"};
constexpr const char* aiffNames[] = {"AIF"};
constexpr const char* sndExtensions[] = {"snd", "au"};
constexpr const char* sndHFSTypes[] = {"NeXT", "ULAW"};
constexpr const char* sndNames[] = {"SND", "AU"};
constexpr const char* sdiiExtensions[] = {"sd2"};
constexpr const char* sdiiHFSTypes[] = {"Sd2f"};
constexpr const char* sdiiNames[] = {"II", "2"};

// Each set of arguments makes an array of its own, whose length follows from their number. These
// are references to such arrays, not copies, so rows with the same list share it.
constexpr auto& integers24 = numbers<ZKAudioInt8, ZKAudioInt16, ZKAudioInt24>;
constexpr auto& integers32 = numbers<ZKAudioInt8, ZKAudioInt16, ZKAudioInt24, ZKAudioInt32>;
constexpr auto& allFormats = numbers<ZKAudioInt8, ZKAudioInt16, ZKAudioInt24, ZKAudioInt32, ZKAudioFloat32>;
constexpr auto& lowRates = numbers<22050, 44100>;
constexpr auto& allRates = numbers<22050, 44100, 48000, 88200, 96000, 192000>;

// clang-format off
constexpr ZKSoundFileFormatRow formats[] = {
    {ZKSoundFileWAVE, "WAVE", "WAVE (Microsoft WAVE Format)", "global.audio.wave",
     waveExtensions, waveHFSTypes, waveNames, allFormats, allRates,
     reader<ZKSoundFileWAVEReader>, writer<ZKSoundFileWAVEWriter>, true},
    {ZKSoundFileAIFF, "AIFF", "AIFF (Audio Interchange File Format)", "global.audio.aiff",
     aiffExtensions, aiffHFSTypes, aiffNames, allFormats, allRates,
     reader<ZKSoundFileAIFFReader>, writer<ZKSoundFileAIFFWriter>, true},
    {ZKSoundFileSND, "SND (NeXT/Sun)", "SND (NeXT/Sun)", "global.audio.sndau",
     sndExtensions, sndHFSTypes, sndNames, integers32, lowRates,
     reader<ZKSoundFileSNDReader>, writer<ZKSoundFileSNDWriter>, true},
    {ZKSoundFileSDII, "Sound Designer II", "Sound Designer II", "global.audio.sd2",
     sdiiExtensions, sdiiHFSTypes, sdiiNames, integers24, allRates,
     reader<ZKSoundFileSDIIReader>, writer<ZKSoundFileSDIIWriter>, false},
};
// clang-format on

} // namespace

// Converts the array to a span, so callers need not know the number of rows.
std::span<const ZKSoundFileFormatRow> ZKSoundFileGetFormats() { return formats; }

// Compares the fileFormat of the rows one after the other and answers the first that fits, as a
// pointer into the table that nobody has to release.
const ZKSoundFileFormatRow* ZKSoundFileFindFormat(int32_t fileFormat) {
    const auto row = std::ranges::find(formats, fileFormat, &ZKSoundFileFormatRow::fileFormat);
    // The end of the array is no row and must not be handed out, so it becomes null.
    return row != std::end(formats) ? row : nullptr;
}
