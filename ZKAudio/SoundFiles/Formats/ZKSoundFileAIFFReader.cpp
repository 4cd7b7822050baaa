/*
 * Opens AIFF files and uncompressed AIFC files and hands out their samples as floats. openWithPath
 * walks through the chunks once: COMM tells shape and sample format, SSND where the sound is, and
 * the others end up in the chunk dictionary, either interpreted under "chunks" or as raw data
 * under "privateChunks". COMM and SSND may come in either order, so the frames are counted after
 * the walk. The getters and readSamples rely on openWithPath having succeeded.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileAIFFReader.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileAIFFChunks.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>
#include <string>
#include <string_view>

ZK_DESCRIBE(ZKSoundFileAIFFReader);

namespace {

constexpr std::string_view knownIDs[] = {"COMM", "bext", "SSND", "minf", "regn", "ovwf", "elm1", "umid",
                                         "INST", "NAME", "AUTH", "(c) ", "ANNO", ".mid", "MIDI", "MARK",
                                         "COMT", "JUNK", "CHST", "basc", "trns", "FVER", "cate"};

constexpr std::string_view bigEndianCodings[] = {"NONE", "twos", "in24", "in32"};
// These are big-endian names spelled backwards, "twos" and "in32", just as the bytes of their
// samples are.
constexpr std::string_view littleEndianCodings[] = {"sowt", "23ni"};
constexpr std::string_view floatCodings[] = {"fl32", "FL32"};

// A single byte has no order, so 8 bits ignore the flag. Other widths, such as 12 bits, give no
// format, which readFormat refuses.
int32_t getFormatOfIntegers(int32_t bits, bool isLittleEndian) {
    switch (bits) {
    case 8: return ZKAudioInt8;
    case 16: return isLittleEndian ? ZKAudioInt16LittleEndian : ZKAudioInt16BigEndian;
    case 24: return isLittleEndian ? ZKAudioInt24LittleEndian : ZKAudioInt24BigEndian;
    case 32: return isLittleEndian ? ZKAudioInt32LittleEndian : ZKAudioInt32BigEndian;
    default: return ZKAudioNoSampleFormat;
    }
}

// Name and width have to fit together. "sowt" with 16 bits gives little-endian integers, while
// "fl32" with 16 bits is in neither list of integers and gives no format.
int32_t getFormatOfCoding(std::string_view coding, int32_t bits) {
    const auto isAmong = [&](auto& codings) { return std::ranges::find(codings, coding) != std::end(codings); };
    if (isAmong(floatCodings) && bits == 32)
        return ZKAudioFloat32BigEndian;
    const bool isLittleEndian = isAmong(littleEndianCodings);
    return isLittleEndian || isAmong(bigEndianCodings) ? getFormatOfIntegers(bits, isLittleEndian)
                                                       : int32_t{ZKAudioNoSampleFormat};
}

} // namespace

void ZKSoundFileAIFFReader::initObject() {
    Inherited::initObject();
    _chunkDictionary = ZKNew<ZKDictionary>();
}

void ZKSoundFileAIFFReader::releaseObjects() {
    // Comes before the inherited release, while _file is still there to be closed.
    close();
    Inherited::releaseObjects();
}

void ZKSoundFileAIFFReader::close() {
    // There is no file yet if opening has failed early, for instance because the path leads
    // nowhere.
    if (_file)
        _file->close();
}

// -- Opening

void ZKSoundFileAIFFReader::openWithPath(ZKFilePath* path) {
    _file = openFile(path);
    // AIFF stores its numbers big-endian. This has to be set before the first field is read
    // through the file.
    _file->setSwapsBytes(true);

    ZKRef<ZKDictionary> chunks = ZKNew<ZKDictionary>();
    ZKRef<ZKDictionary> privateChunks = ZKNew<ZKDictionary>();
    const int64_t endPosition = readFileHeader();
    // The next header is read from where readChunk leaves the file, so its branches must consume
    // their chunk to the end or seek there.
    while (const auto header = ZKSoundFileReadChunkHeader(_file, endPosition, knownIDs, "SSND"))
        readChunk(*header, endPosition, chunks, privateChunks);
    // An offset of 0 can stand for "not found" because the FORM header always lies before the
    // sound. This check also keeps countFrames from dividing by a frame length of 0.
    if (_sampleFormat == ZKAudioNoSampleFormat || _dataOffset == 0)
        ZKSoundFileRaiseCannotReadFile(path, "The file has no sound, or does not tell how it is stored."_zk);
    countFrames();

    // Empty dictionaries are not stored, so the presence of a key means that there is something
    // under it.
    if (chunks->getCount() > 0)
        _chunkDictionary->setObjectForKey(chunks, "chunks"_zk);
    if (privateChunks->getCount() > 0)
        _chunkDictionary->setObjectForKey(privateChunks, "privateChunks"_zk);
}

// Answers where the last chunk ends.
int64_t ZKSoundFileAIFFReader::readFileHeader() {
    ZKSoundFileFields fields(_file);
    if (!fields.readID("FORM"))
        ZKSoundFileRaiseOtherKind();
    // Taken as unsigned, or a length from 2 GB on would turn negative and place the end before the
    // beginning.
    const auto length = static_cast<uint32_t>(fields.readInt());
    char kind[4];
    fields.readBytes(kind, sizeof kind);
    _hasCoding = std::string_view(kind, sizeof kind) == "AIFC";
    if (!_hasCoding && std::string_view(kind, sizeof kind) != "AIFF")
        ZKSoundFileRaiseOtherKind();
    // The stored length does not count the ID and the length field themselves, so these are added
    // to get a position in the file.
    return int64_t{ZKSoundFileChunkHeader::lengthInFile} + length;
}

void ZKSoundFileAIFFReader::readChunk(const ZKSoundFileChunkHeader& header, int64_t endPosition, ZKDictionary* chunks,
                                      ZKDictionary* privateChunks) {
    if (header.hasID("COMM"))
        return readFormat(header.length);
    if (header.hasID("SSND"))
        return findSound(header.length, endPosition);
    ZKData* content = ZKSoundFileFields(_file).readData(header.length);
    // Chunks that nobody interprets are kept as they are under their ID, so that copyChunks can
    // pass them on. Empty ones are dropped.
    if (!ZKSoundFileReadAIFFChunk(header, content, _file->getFilePath(), chunks) && header.length > 0)
        privateChunks->setObjectForKey(content, header.getIDString());
}

void ZKSoundFileAIFFReader::readFormat(int64_t length) {
    constexpr int32_t lowestSampleRate = 11000;
    constexpr int32_t greatestSampleRate = 192000;
    // The end is noted before reading, since COMM can hold more than is read here, such as the
    // name of a coding.
    const int64_t end = _file->getPosition() + length;
    ZKSoundFileFields fields(_file);
    _channelCount = fields.readShort();
    _storedFrameCount = static_cast<uint32_t>(fields.readInt());
    const int32_t bits = fields.readShort();
    uint8_t sampleRate[10];
    fields.readBytes(sampleRate, sizeof sampleRate);
    _sampleRate = extendedToInteger(sampleRate);
    // Tested before the format is worked out, so a file with an odd shape is refused for its
    // shape. It also guarantees at least one channel for countFrames.
    if (_channelCount <= 0 || _channelCount > greatestChannelCount || _sampleRate < lowestSampleRate ||
        _sampleRate > greatestSampleRate)
        refuseShape(_file->getFilePath(), _channelCount, _sampleRate);

    // Plain AIFF has no coding field. The preset leads it to big-endian integers by the same way
    // as an AIFC file that says "NONE".
    char coding[4] = {'N', 'O', 'N', 'E'};
    if (_hasCoding)
        fields.readBytes(coding, sizeof coding);
    _sampleFormat = getFormatOfCoding({coding, sizeof coding}, bits);
    if (_sampleFormat == ZKAudioNoSampleFormat)
        ZKSoundFileRaiseFormatNotSupported(_file->getFilePath(),
                                           ZKString::createWithFormat("AIFF coding '%s' with %i bits not supported",
                                                                      std::string(coding, sizeof coding), bits));
    _file->seekToPosition(end);
}

void ZKSoundFileAIFFReader::findSound(int64_t length, int64_t endPosition) {
    const int64_t end = _file->getPosition() + length;
    ZKSoundFileFields fields(_file);
    const auto offset = static_cast<uint32_t>(fields.readInt());
    fields.skip(4); // the size of blocks to which the sound is aligned
    // The offset counts from behind the two fields just read. If the content of the chunk begins
    // at 46 and the offset is 0, the sound begins at 54.
    _dataOffset = _file->getPosition() + offset;
    _isUnfinished = isUnfinished(end - _dataOffset, _dataOffset, endPosition, _file);
    // The sound of an unfinished file goes on to the end of the file, as its lengths were never
    // filled in. Otherwise the nearest of three ends counts: that of the chunk, of the FORM and of
    // the file.
    _dataEnd = _isUnfinished ? _file->getLength() : std::min({end, endPosition, _file->getLength()});
    _file->seekToPosition(end);
}

void ZKSoundFileAIFFReader::countFrames() {
    const int32_t frameLength = _channelCount * ZKAudioGetBytesPerSample(_sampleFormat);
    // Only whole frames count: 1000 bytes of 24-bit stereo, at 6 bytes a frame, give 166. The
    // maximum catches an offset that points behind the end of the data.
    const int64_t available = std::max<int64_t>(_dataEnd - _dataOffset, 0) / frameLength;
    // The header of an unfinished file tells nothing useful, so the file's size decides. Such a
    // file is then not taken for one that is cut off.
    if (_isUnfinished)
        _storedFrameCount = available;
    _isCutOff = _storedFrameCount > available;
    if (_isCutOff)
        ZKLog("File %s does not store %i samples. Limiting number of samples to file's size: %i. (%i-%i)",
              _file->getFilePath()->getPosixPath(), _storedFrameCount, available, _dataOffset, _dataEnd);
    _frameCount = limitFrameCount(std::min(_storedFrameCount, available), _file);
}

// For 44100 the bytes are 40 0E AC 44 and zeros. The mantissa becomes 0xAC44 shifted left by 15,
// the shift back is 28 + 1 - 14 = 15, and the result is 44100. A fraction is cut off, not rounded.
int32_t ZKSoundFileAIFFReader::extendedToInteger(const uint8_t* bytes) {
    // Sign and exponent take two bytes; the exponent of 1 is 0x3FFF. What is out of reach only has to be too small or
    // too great for a sample rate.
    constexpr uint8_t greatestExponent = 28;
    // The highest bit is the sign. Negative numbers become 0, which readFormat refuses as too low.
    if (bytes[0] >= 0x80)
        return 0;
    if (bytes[0] != 0x40)
        return bytes[0] < 0x40 ? 1 : 0x4000000;
    if (bytes[1] > greatestExponent)
        return 800000000;
    // Takes the upper 31 bits of the mantissa, one less than four bytes hold, so that the sign bit
    // of the result stays clear.
    const int32_t mantissa = bytes[2] << 23 | bytes[3] << 15 | bytes[4] << 7 | bytes[5] >> 1;
    return mantissa >> (greatestExponent + 1 - bytes[1]);
}

// -- What the file is

int32_t ZKSoundFileAIFFReader::getFileFormat() { return ZKSoundFileAIFF; }
int32_t ZKSoundFileAIFFReader::getSampleFormat() { return _sampleFormat; }
int32_t ZKSoundFileAIFFReader::getChannelFormat() { return getChannelFormatForCount(_channelCount); }
double ZKSoundFileAIFFReader::getSampleRate() { return _sampleRate; }
int32_t ZKSoundFileAIFFReader::getSampleCount() { return _frameCount; }
ZKDictionary* ZKSoundFileAIFFReader::getChunkDictionary() { return _chunkDictionary; }

// The range is not held against _frameCount here. readPresentSamples cuts it to the sound before
// it calls; others have to do so themselves, or bytes behind the sound are converted too.
void ZKSoundFileAIFFReader::readSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) {
    readInterleavedSamples(channelBuffers, startFrame, frameCount, _sampleFormat, getChannelFormat(), _dataOffset,
                           _file);
}
