/*
 * Puts down a 44-byte header that describes an empty file, lets the base class append the
 * interleaved samples, and fills in the two length fields afterwards. `openWithPath` must settle
 * format, channels and rate before `createHeader` computes with them. `close` stores the lengths
 * of the bare sound first and appends the chunks after that, so trouble with the chunks comes when
 * the sound is already described.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWAVEWriter.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileWAVEChunks.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <utility>

ZK_DESCRIBE(ZKSoundFileWAVEWriter);

namespace {

constexpr int32_t fileLengthPosition = 4;
constexpr int32_t dataLengthPosition = 40;
// Of the 44 bytes, the 8 of "RIFF" and of the length itself don't count: 44 - 8 = 36.
constexpr int32_t headerLengthInFile = 36; // what the file's length counts of the header

// How the file stores samples of that format, or ZKAudioNoSampleFormat.
int32_t getStoredFormat(int32_t sampleFormat) {
    // Depends on the order of the constants: whatever is numbered below this one is turned down
    // before the mapping.
    if (sampleFormat < ZKAudioInt16LittleEndian)
        return ZKAudioNoSampleFormat;
    switch (ZKAudioGetCanonicalSampleFormat(sampleFormat)) {
    case ZKAudioInt8: return ZKAudioUInt8;
    case ZKAudioInt16: return ZKAudioInt16LittleEndian;
    case ZKAudioInt24: return ZKAudioInt24LittleEndian;
    case ZKAudioInt32: return ZKAudioInt32LittleEndian;
    case ZKAudioFloat32: return ZKAudioFloat32LittleEndian;
    default: return ZKAudioNoSampleFormat;
    }
}

} // namespace

void ZKSoundFileWAVEWriter::openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                                         int32_t sampleFormat, ZKDictionary* chunks) {
    _sampleFormat = getStoredFormat(sampleFormat);
    // Must come before `createFile`, so that a refused format leaves no file behind.
    if (_sampleFormat == ZKAudioNoSampleFormat)
        refuseFormat(path, sampleFormat);
    _channelCount = ZKAudioGetChannelCount(channelFormat);
    _sampleRate = ZKTruncate(sampleRate);
    _chunkDictionary = chunks;

    createFile(path, std::endian::little);
    writeHeader(createHeader());
}

// The lengths are those of an empty file, until there is sound.
ZKData* ZKSoundFileWAVEWriter::createHeader() const {
    constexpr int32_t integers = 1;
    constexpr int32_t floats = 3;
    const int32_t frameLength = getFrameLength();

    ZKSoundFileContent header(std::endian::little);
    header.writeText("RIFF"_zk, 4);
    header.writeInt(headerLengthInFile);
    header.writeText("WAVEfmt "_zk, 8);
    header.writeInt(16);
    header.writeShort(_sampleFormat == ZKAudioFloat32LittleEndian ? floats : integers);
    header.writeShort(_channelCount);
    header.writeInt(_sampleRate);
    // Bytes per second: 44100 Hz in 16-bit stereo gives 44100 * 4 = 176400.
    header.writeInt(int64_t{_sampleRate} * frameLength);
    header.writeShort(frameLength);
    header.writeShort(ZKAudioGetBitsPerSample(_sampleFormat));
    header.writeText("data"_zk, 4);
    header.writeInt(0);
    return header.getData();
}

void ZKSoundFileWAVEWriter::close() {
    if (!_file)
        return;
    // With `_file` cleared first, a second call does nothing, even after this one has raised.
    const ZKRef<ZKFile> file = std::exchange(_file, nullptr);
    writeLengths(file); // the sound is complete before anything else can fail
    // The sum is worked out before the seek, so the chunks are in the file when its length is
    // replaced. 4000 bytes of sound and 50 appended ones give 4086.
    if (_chunkDictionary)
        writeIntAtPosition(headerLengthInFile + getDataLength() + appendChunks(file), fileLengthPosition, file);
    if (!file->close())
        ZKSoundFileRaiseCannotWriteFile(file->getFilePath());
}

void ZKSoundFileWAVEWriter::writeLengths(ZKFile* file) {
    writeIntAtPosition(getDataLength(), dataLengthPosition, file);
    writeIntAtPosition(headerLengthInFile + getDataLength(), fileLengthPosition, file);
}

int64_t ZKSoundFileWAVEWriter::appendChunks(ZKFile* file) {
    // RIFF chunks start at even positions. 1001 frames of 8-bit mono end at 44 + 1001 = 1045, so
    // one byte is added, which counts in the file's length but not in the sound's.
    const int32_t padLength = file->seekToEnd() % 2 == 0 ? 0 : 1;
    if (!file->writeBytes("", padLength))
        ZKSoundFileRaiseCannotWriteFile(file->getFilePath());
    ZKDictionary* chunks = _chunkDictionary->getObjectForKey<ZKDictionary>("chunks"_zk);
    return padLength + (chunks ? ZKSoundFileWriteWAVEChunks(chunks, _writtenFrameCount, file) : 0);
}
