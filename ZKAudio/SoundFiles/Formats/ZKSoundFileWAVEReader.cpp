/*
 * Opens RIFF files of the WAVE form and reads their sound. openWithPath walks over the chunks: the
 * format chunk gives tag, channels, rate and width, the data chunk gives place and length of the
 * sound, and what other chunks hold is gathered for _chunkDictionary. The frames are counted once
 * both are known. readSamples then goes by the tag and sends ADPCM to a block decoder, plain
 * samples to the inherited reader for interleaved frames.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWAVEReader.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileWAVEChunks.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <string_view>

ZK_DESCRIBE(ZKSoundFileWAVEReader);

namespace {

constexpr std::string_view knownIDs[] = {"fmt ", "bext", "data", "minf", "regn", "ovwf", "elm1",
                                         "umid", "PAD ", "inst", "LIST", "cue ", "smpl", "plst",
                                         "wavl", "LGWV", "SyLp", "acid", "strc", "anal", "\xB5\x4C\xD0\x2E"};

} // namespace

void ZKSoundFileWAVEReader::initObject() {
    Inherited::initObject();
    // Made before a file is opened, so getChunkDictionary answers an empty dictionary when there
    // are no chunks to tell of.
    _chunkDictionary = ZKNew<ZKDictionary>();
}

void ZKSoundFileWAVEReader::releaseObjects() {
    close();
    Inherited::releaseObjects();
}

void ZKSoundFileWAVEReader::close() {
    if (_file)
        _file->close();
}

// -- Opening

bool ZKSoundFileWAVEReader::isExtensible(ZKFilePath* path) {
    const ZKRef<ZKSoundFileWAVEReader> reader = ZKNew<ZKSoundFileWAVEReader>();
    try {
        reader->openWithPath(path);
    } catch (ZKException*) {
        // It has got as far as the form.
    }
    return reader->_formatTag == Extensible;
}

void ZKSoundFileWAVEReader::openWithPath(ZKFilePath* path) {
    _file = openFile(path);
    // RIFF stores its numbers with the lowest byte first, so this must be settled before the first
    // length is read.
    _file->setSwapsBytes(false);

    ZKRef<ZKDictionary> chunks = ZKNew<ZKDictionary>();
    ZKRef<ZKList> privateChunks = ZKNew<ZKList>();
    const int64_t endPosition = readFileHeader();
    while (const auto header = ZKSoundFileReadChunkHeader(_file, endPosition, knownIDs, "data"))
        readChunk(*header, endPosition, chunks, privateChunks);
    // Sound cannot start at 0, where the RIFF header stands, so 0 means that no data chunk was
    // found. Without a format, countFrames would have nothing to divide by.
    if (_formatTag == NoFormat || _dataOffset == 0)
        ZKSoundFileRaiseCannotReadFile(path, "The file has no sound, or does not tell how it is stored."_zk);
    // measureData works without the format, so nothing here depends on which of the two chunks
    // comes first.
    _frameCount = countFrames();

    // A key is missing when there is nothing to store under it; who reads the dictionary has to
    // expect that.
    if (chunks->getCount() > 0)
        _chunkDictionary->setObjectForKey(chunks, "chunks"_zk);
    if (privateChunks->getCount() > 0)
        _chunkDictionary->setObjectForKey(privateChunks, "privateChunks"_zk);
}

// Answers where the last chunk ends.
int64_t ZKSoundFileWAVEReader::readFileHeader() {
    ZKSoundFileFields fields(_file);
    if (!fields.readID("RIFF"))
        ZKSoundFileRaiseOtherKind();
    // Unsigned, as a file may be longer than 2 GB.
    const auto length = static_cast<uint32_t>(fields.readInt());
    if (!fields.readID("WAVE"))
        ZKSoundFileRaiseOtherKind();
    // The length does not include the ID and the length field before it: 1036 in the file means an
    // end at 1044.
    return int64_t{ZKSoundFileChunkHeader::lengthInFile} + length;
}

void ZKSoundFileWAVEReader::readChunk(const ZKSoundFileChunkHeader& header, int64_t endPosition, ZKDictionary* chunks,
                                      ZKList* privateChunks) {
    if (header.hasID("fmt "))
        return readFormat(header.length);
    if (header.hasID("data"))
        return measureData(header.length, endPosition);
    // Chunks that nobody understands are kept as they are, unless they are empty.
    if (ZKSoundFileReadWAVEChunk(header, _file, chunks) || header.length == 0)
        return;
    const int64_t end = _file->getPosition() + header.length;
    if (ZKData* content = _file->readDataOfLength(header.length)) {
        // The list alternates between ID and content, so both are added or neither.
        privateChunks->addObject(header.getIDString());
        privateChunks->addObject(content);
    }
    // Leads to the next chunk even when the content could not be read.
    _file->seekToPosition(end);
}

void ZKSoundFileWAVEReader::readFormat(int64_t length) {
    // Taken before the first field moves the position.
    const int64_t end = _file->getPosition() + length;
    ZKSoundFileFields fields(_file);
    _formatTag = static_cast<uint16_t>(fields.readShort());
    _channelCount = fields.readShort();
    _sampleRate = fields.readInt();
    fields.skip(4); // bytes a second
    _blockAlign = static_cast<uint16_t>(fields.readShort());
    _bitsPerSample = fields.readShort();
    // Has to come before the two ADPCM parts, which calculate with the channel count.
    checkFormat();
    if (_formatTag == MicrosoftAdpcm)
        readMicrosoftFormat();
    if (_formatTag == ImaAdpcm)
        readImaFormat();
    // Fields may have been read beyond a length that is told too short; the position never goes
    // back into them.
    _file->seekToPosition(std::max<int64_t>(end, _file->getPosition()));
}

void ZKSoundFileWAVEReader::checkFormat() {
    const auto refuse = [this](ZKString* problem) {
        ZKSoundFileRaiseFormatNotSupported(_file->getFilePath(), problem);
    };
    // Extensible files are refused here as well, whatever samples they hold.
    if (_formatTag != Integers && _formatTag != Floats && !isAdpcm()) {
        ZKLog("Wave format %i not supported", _formatTag);
        refuse(ZKString::createWithFormat("Wave format %i not supported", _formatTag));
    }
    // The rate is read with its sign, so one from 2^31 on is negative and is refused as too low.
    if (_channelCount <= 0 || _channelCount > greatestChannelCount || _sampleRate < lowestRate)
        refuseShape(_file->getFilePath(), _channelCount, _sampleRate);
    // Concerns integers and floats only, since ADPCM has a sample format for any width.
    if (getSampleFormat() == ZKAudioNoSampleFormat)
        refuse("Samples of this width are not supported."_zk);
}

void ZKSoundFileWAVEReader::measureData(int64_t length, int64_t endPosition) {
    _dataOffset = _file->getPosition();
    // Once a writer has died, the rest of the file counts as sound. The end is changed in this
    // copy only; the loop in openWithPath keeps the told one.
    if (isUnfinished(length, _dataOffset, endPosition, _file)) {
        endPosition = _file->getLength();
        length = endPosition - _dataOffset;
    }
    // The sound ends with the file or with the RIFF chunk, whichever comes first. With the data at
    // 44, a told end of 1044 and a file of 644 bytes, 600 of 1000 bytes are left and the file
    // counts as cut off.
    const int64_t available = std::max<int64_t>(std::min(_file->getLength(), endPosition) - _dataOffset, 0);
    _dataLength = std::min<int64_t>(length, available);
    // A length of unknownLength was never a promise, so falling short of it is no damage.
    _isCutOff = _dataLength < length && length != unknownLength;
    if (_isCutOff) {
        ZKFilePath* path = _file->getFilePath();
        ZKLog("Wave: File '%s' seems to be damaged. dataSize only %d expected %d ", path ? path->getPosixPath() : ""_zk,
              _dataLength, length);
    }
    // Goes by the told length and not by _dataLength, since the next chunk is expected where the
    // header says.
    _file->seekToPosition(_dataOffset + length);
}

int32_t ZKSoundFileWAVEReader::countFrames() const {
    // Multiplying first counts a broken block in proportion: 2560 bytes in blocks of 1024 with
    // 1012 frames give 2530. Plain samples go by channels and width, without regard to
    // _blockAlign.
    return limitFrameCount(isAdpcm() ? _dataLength * _framesPerBlock / _blockAlign
                                     : _dataLength / _channelCount / getBytesPerSample(),
                           _file);
}

// -- What the file is

int32_t ZKSoundFileWAVEReader::getFileFormat() { return ZKSoundFileWAVE; }

int32_t ZKSoundFileWAVEReader::getSampleFormat() {
    switch (_formatTag) {
    case Integers:
        switch (_bitsPerSample) {
        // WAVE keeps samples of 8 bits unsigned, wider ones signed.
        case 8: return ZKAudioUInt8;
        case 16: return ZKAudioInt16LittleEndian;
        case 24: return ZKAudioInt24LittleEndian;
        case 32: return ZKAudioInt32LittleEndian;
        default: return ZKAudioNoSampleFormat;
        }
    case Floats: return _bitsPerSample == 32 ? ZKAudioFloat32LittleEndian : ZKAudioNoSampleFormat;
    case MicrosoftAdpcm: return ZKAudioMicrosoftAdpcm;
    case ImaAdpcm: return ZKAudioImaAdpcm;
    default: return ZKAudioNoSampleFormat;
    }
}

int32_t ZKSoundFileWAVEReader::getChannelFormat() { return getChannelFormatForCount(_channelCount); }
double ZKSoundFileWAVEReader::getSampleRate() { return _sampleRate; }
int32_t ZKSoundFileWAVEReader::getSampleCount() { return _frameCount; }
ZKDictionary* ZKSoundFileWAVEReader::getChunkDictionary() { return _chunkDictionary; }

void ZKSoundFileWAVEReader::copyChunks(ZKDictionary* dictionary) {
    Inherited::copyChunks(dictionary);
    // ADPCM has no whole number of bytes for a sample, which the count below needs.
    if (!dictionary || isAdpcm())
        return;
    // Analysis files of the first edition hold this count.
    const int64_t sampleCount = _frameCount - _dataOffset / (_channelCount * getBytesPerSample());
    dictionary->setObjectForKey(ZKNumber::createWithInt(static_cast<int32_t>(sampleCount)),
                                "Sonoptic1WaveSampleCount"_zk);
}

void ZKSoundFileWAVEReader::readSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) {
    // Compressed frames cannot be found by a fixed distance in bytes, as the inherited way
    // requires.
    if (isAdpcm())
        readAdpcmSamples(channelBuffers, startFrame, frameCount);
    else
        readInterleavedSamples(channelBuffers, startFrame, frameCount, getSampleFormat(), getChannelFormat(),
                               _dataOffset, _file);
}
