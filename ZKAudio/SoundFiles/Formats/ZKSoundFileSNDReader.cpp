/*
 * Reads SND files, whose short header is followed by interleaved integers. openWithPath first
 * takes over the header, then compares the length told there with what the file holds and derives
 * the number of frames. readSamples relies on the sample format, channel count and data offset
 * found on the way, so the file has to be opened before anything is asked of the reader.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileSNDReader.h"

#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileFields.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(ZKSoundFileSNDReader);

namespace {

// Encodings without a case here, such as those of floats, end as ZKAudioNoSampleFormat, which
// readHeader refuses.
int32_t getFormatOfEncoding(int32_t encoding) {
    switch (encoding) {
    case 2: return ZKAudioInt8;
    case 3: return ZKAudioInt16BigEndian;
    case 4: return ZKAudioInt24BigEndian;
    case 5: return ZKAudioInt32BigEndian;
    default: return ZKAudioNoSampleFormat;
    }
}

} // namespace

void ZKSoundFileSNDReader::releaseObjects() {
    close();
    Inherited::releaseObjects();
}

void ZKSoundFileSNDReader::close() {
    // _file is null as long as no file has been opened, also when openFile has raised.
    if (_file)
        _file->close();
}

void ZKSoundFileSNDReader::openWithPath(ZKFilePath* path) {
    _file = openFile(path);
    // SND stores its numbers with the highest byte first. This has to be set before readHeader
    // takes the first number.
    _file->setSwapsBytes(true);
    readHeader();
    countFrames();
}

void ZKSoundFileSNDReader::readHeader() {
    ZKSoundFileFields fields(_file);
    if (!fields.readID(".snd"))
        ZKSoundFileRaiseOtherKind();
    // Offset and length are unsigned in the file. Without the cast, values from 2^31 on would
    // become negative.
    _dataOffset = static_cast<uint32_t>(fields.readInt());
    _dataLength = static_cast<uint32_t>(fields.readInt());
    const int32_t encoding = fields.readInt();
    _sampleFormat = getFormatOfEncoding(encoding);
    _sampleRate = fields.readInt();
    _channelCount = fields.readInt();
    // Both checks have to raise before countFrames, which divides by the sample width and by the
    // channel count.
    if (_sampleFormat == ZKAudioNoSampleFormat)
        ZKSoundFileRaiseFormatNotSupported(_file->getFilePath(),
                                           ZKString::createWithFormat("SND encoding %i not supported", encoding));
    if (_sampleRate < lowestRate || _channelCount <= 0 || _channelCount > greatestChannelCount)
        refuseShape(_file->getFilePath(), _channelCount, _sampleRate);
}

void ZKSoundFileSNDReader::countFrames() {
    // An offset behind the end of the file gives 0 and thus no frames.
    const int64_t available = std::max<int64_t>(_file->seekToEnd() - _dataOffset, 0);
    _isCutOff = _dataLength > available && _dataLength != unknownLength;
    if (_isCutOff)
        ZKLog("SND: File '%s' seems to be damaged. dataSize only %d expected %d ", _file->getFilePath()->getPosixPath(),
              available, _dataLength);
    // The header has no length for the whole file, so the data offset also serves as the told end.
    // With unknownLength the smaller value is what the file holds.
    const int64_t length =
        isUnfinished(_dataLength, _dataOffset, _dataOffset, _file) ? available : std::min(_dataLength, available);
    // 1000 bytes of 16-bit stereo give 1000 / 2 / 2 = 250 frames; an incomplete frame at the end
    // is dropped.
    _frameCount = limitFrameCount(length / ZKAudioGetBytesPerSample(_sampleFormat) / _channelCount, _file);
}

int32_t ZKSoundFileSNDReader::getFileFormat() { return ZKSoundFileSND; }
int32_t ZKSoundFileSNDReader::getSampleFormat() { return _sampleFormat; }
int32_t ZKSoundFileSNDReader::getChannelFormat() { return getChannelFormatForCount(_channelCount); }
double ZKSoundFileSNDReader::getSampleRate() { return _sampleRate; }
int32_t ZKSoundFileSNDReader::getSampleCount() { return _frameCount; }
ZKDictionary* ZKSoundFileSNDReader::getChunkDictionary() { return nullptr; }

void ZKSoundFileSNDReader::readSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) {
    readInterleavedSamples(channelBuffers, startFrame, frameCount, _sampleFormat, getChannelFormat(), _dataOffset,
                           _file);
}
