/*
 * Writes big-endian integers as AIFF and 32-bit floats as AIFC. openWithPath settles the format,
 * creates the file and writes a header that describes an empty sound; the inherited
 * writeInterleavedSamples then adds the frames. close returns to the header to fill in the real
 * lengths, and after that appends the chunks and corrects the file's length once more. The
 * position constants mirror the field order of createHeader, so neither can change alone.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileAIFFWriter.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileChunk.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileContent.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileRegionList.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <bit>
#include <utility>

ZK_DESCRIBE(ZKSoundFileAIFFWriter);

namespace {

// Places and lengths of a file without a coding.
constexpr int32_t fileLengthPosition = 4;
// FORM, its length, the kind, COMM and its length take 20 bytes, the channel count 2 more.
constexpr int32_t frameCountPosition = 22;
// The frame count ends at 26, the bits at 28, the sample rate at 38 and the ID "SSND" at 42. A
// coding would lie between sample rate and "SSND", so its length has to be added to this position,
// but not to the two before.
constexpr int32_t dataLengthPosition = 42;
// The whole header has 54 bytes, and the 8 of "FORM" and its length are not counted.
constexpr int32_t headerLengthInFile = 46; // what the file's length counts of the header
constexpr int32_t headerLengthInData = 8;  // and that of the sound

} // namespace

void ZKSoundFileAIFFWriter::openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                                         int32_t sampleFormat, ZKDictionary* chunks) {
    // A format without a big-endian counterpart is refused before createFile touches the path.
    _sampleFormat = getBigEndianFormat(sampleFormat);
    if (_sampleFormat == ZKAudioNoSampleFormat)
        refuseFormat(path, sampleFormat);
    _channelCount = ZKAudioGetChannelCount(channelFormat);
    // Kept until close, because the chunks go behind the sound.
    _chunkDictionary = chunks;

    createFile(path, std::endian::big);
    writeHeader(createHeader(ZKTruncate(sampleRate)));
}

// The lengths are those of an empty file, until there is sound.
ZKData* ZKSoundFileAIFFWriter::createHeader(int32_t sampleRate) const {
    // 2 bytes for the channels, 4 for the frames, 2 for the bits and 10 for the sample rate.
    constexpr int32_t formatLength = 18;
    uint8_t extendedSampleRate[10];
    integerToExtended(sampleRate, extendedSampleRate);

    ZKSoundFileContent header(std::endian::big);
    header.writeText("FORM"_zk, 4);
    header.writeInt(getFileLength());
    header.writeText(hasCoding() ? "AIFCCOMM"_zk : "AIFFCOMM"_zk, 8);
    header.writeInt(formatLength + getCodingLength());
    header.writeShort(_channelCount);
    header.writeInt(0);
    header.writeShort(ZKAudioGetBitsPerSample(_sampleFormat));
    header.writeData(ZKData::createWithBytes(extendedSampleRate, sizeof extendedSampleRate), sizeof extendedSampleRate);
    // The text has to be exactly as long as getCodingLength tells, since the lengths in the header
    // and the place of the data length are reckoned with that number.
    if (hasCoding())
        header.writeText("fl3232-bit Floating "_zk, getCodingLength());
    header.writeText("SSND"_zk, 4);
    header.writeInt(headerLengthInData);
    header.writeZeros(headerLengthInData); // the sound begins at once, and has no blocks
    return header.getData();
}

void ZKSoundFileAIFFWriter::integerToExtended(int32_t number, uint8_t* bytes) {
    constexpr int32_t exponentOfOne = 0x3FFF;
    // Numbers below 2 are all written as 1, so that there is a highest bit to find.
    const uint32_t value = number < 2 ? 1 : static_cast<uint32_t>(number);
    // For 44100, which has 16 bits, the exponent is 0x3FFF + 15 = 0x400E. Shifting out its 16
    // leading zeros gives the mantissa 0xAC440000, and the bytes are 40 0E AC 44 and six zeros.
    // The last four are zero for any number, as 32 bits of mantissa hold it whole.
    const int32_t exponent = exponentOfOne + std::bit_width(value) - 1;
    const uint32_t mantissa = value << std::countl_zero(value);
    const uint64_t upperBytes = static_cast<uint64_t>(exponent) << 32 | mantissa;
    for (int32_t i = 0; i < 10; ++i)
        bytes[i] = i < 6 ? static_cast<uint8_t>(upperBytes >> (40 - 8 * i)) : 0;
}

void ZKSoundFileAIFFWriter::close() {
    if (!_file)
        return;
    // The member is emptied first. Should something below raise, a second close finds no file and
    // does nothing.
    const ZKRef<ZKFile> file = std::exchange(_file, nullptr);
    writeLengths(file); // the sound is complete before anything else can fail
    // The file's length is written a second time, now with the chunks. If appending fails, the
    // header still describes a file that ends with its sound.
    if (_chunkDictionary)
        writeIntAtPosition(getFileLength() + appendChunks(file), fileLengthPosition, file);
    if (!file->close())
        ZKSoundFileRaiseCannotWriteFile(file->getFilePath());
}

int64_t ZKSoundFileAIFFWriter::getFileLength() const {
    return headerLengthInFile + getCodingLength() + getDataLength();
}

void ZKSoundFileAIFFWriter::writeLengths(ZKFile* file) {
    writeIntAtPosition(_writtenFrameCount, frameCountPosition, file);
    // Floats move this field from 42 to 62, behind the 20 bytes of the coding.
    writeIntAtPosition(headerLengthInData + getDataLength(), dataLengthPosition + getCodingLength(), file);
    writeIntAtPosition(getFileLength(), fileLengthPosition, file);
}

int64_t ZKSoundFileAIFFWriter::appendChunks(ZKFile* file) {
    // The chunks belong behind the sound, wherever writing the lengths has left the file.
    file->seekToEnd();
    ZKDictionary* chunks = _chunkDictionary->getObjectForKey<ZKDictionary>("chunks"_zk);
    int64_t length = ZKSoundFileChunk::writeChunksOfDictionary(chunks, file, ZKSoundFileAIFF);
    // The dictionary given to openWithPath may have no "chunks", so that is asked first. The
    // region list needs the number of frames, which is final only now.
    if (ZKDictionary* regionList = chunks ? chunks->getObjectForKey<ZKDictionary>("regionList"_zk) : nullptr)
        length += ZKSoundFileWriteChunk(
            "regn", ZKSoundFileGetRegionListData(regionList, _writtenFrameCount, std::endian::big), file);
    return length;
}
