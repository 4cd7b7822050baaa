/*
 * Holds what the writers of the single formats share: choosing the writer, creating the file,
 * appending converted frames and keeping a growing file usable. A subclass calls `createFile` and
 * then `writeHeader`, which notes where the sound begins; lengths and cuts are computed from there
 * with `_writtenFrameCount`. A null `_file` means that there is nothing to write to, and `secure`
 * and `cutToFrameCount` then do nothing.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"

#include "Platform/Storing.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileFormats.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKAudio/SoundFiles/ZKSoundFileLength.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <utility>

ZK_DESCRIBE(ZKSoundFileWriter);

ZKSoundFileWriter* ZKSoundFileWriter::writerForFormat(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat,
                                                      double sampleRate, int32_t sampleFormat, ZKDictionary* chunks,
                                                      bool isReplacing) {
    const ZKSoundFileFormatRow* format = ZKSoundFileFindFormat(fileFormat);
    if (!format)
        ZKSoundFileRaiseFormatNotSupported(path, "No sound file of this kind can be written."_zk);
    ZKRef<ZKSoundFileWriter> writer = format->createWriter();
    // Has to be set before opening, because `createFile` chooses by it how the file is opened.
    writer->_isReplacing = isReplacing;
    writer->openWithPath(path, fileFormat, channelFormat, sampleRate, sampleFormat, chunks);
    return writer.autorelease();
}

void ZKSoundFileWriter::openWithPath(ZKFilePath* path, int32_t fileFormat, int32_t channelFormat, double sampleRate,
                                     int32_t sampleFormat, ZKDictionary* chunks) {
    ZKNotImplemented();
}

void ZKSoundFileWriter::close() { ZKNotImplemented(); }

void ZKSoundFileWriter::writeSamples(const float* const* channelBuffers, int32_t frameCount) { ZKNotImplemented(); }

void ZKSoundFileWriter::releaseObjects() {
    try {
        // A replacement that was not closed must stay unclosed here, as closing would put an
        // unfinished file in the place of the present one. An exception ends in the log, since
        // whoever releases the writer does not expect one.
        if (!_isReplacing)
            close();
    } catch (ZKException* exception) {
        exception->log();
    }
    Inherited::releaseObjects();
}

void ZKSoundFileWriter::refuseFormat(ZKFilePath* path, int32_t sampleFormat) {
    ZKSoundFileRaiseFormatNotSupported(path,
                                       ZKString::createWithFormat("A file of this kind cannot hold samples as %@.",
                                                                  ZKAudioGetSampleFormatName(sampleFormat)));
}

// The canonical format drops the byte order, so 16-bit samples of either order come out as
// ZKAudioInt16BigEndian. 8-bit samples stay signed.
int32_t ZKSoundFileWriter::getBigEndianFormat(int32_t sampleFormat) {
    switch (ZKAudioGetCanonicalSampleFormat(sampleFormat)) {
    case ZKAudioInt8: return ZKAudioInt8;
    case ZKAudioInt16: return ZKAudioInt16BigEndian;
    case ZKAudioInt24: return ZKAudioInt24BigEndian;
    case ZKAudioInt32: return ZKAudioInt32BigEndian;
    case ZKAudioFloat32: return ZKAudioFloat32BigEndian;
    default: return ZKAudioNoSampleFormat;
    }
}

// Leaves the position behind the number, so whoever wants to append afterwards must seek back. The
// number is cut to 32 bits; `writeInterleavedSamples` checks the length before it lets the sound
// grow.
void ZKSoundFileWriter::writeIntAtPosition(int64_t number, int32_t position, ZKFile* file) {
    file->seekToPosition(position);
    if (!file->writeInt(static_cast<int32_t>(number)))
        ZKSoundFileRaiseCannotWriteFile(file->getFilePath());
}

void ZKSoundFileWriter::createFile(ZKFilePath* path, std::endian byteOrder) {
    _file = _isReplacing ? path->openFileForReplacing() : path->openFileForWriting();
    if (!_file)
        ZKSoundFileRaiseCannotOpenFile(path);
    _file->setSwapsBytes(byteOrder == std::endian::big);
}

void ZKSoundFileWriter::writeHeader(ZKData* header) {
    if (!_file->writeData(header)) {
        // Runs while the exception leaves the block. Removing the file earlier would clear
        // `_file`, which the next line still needs for the path.
        const ZKScopeExit end([this] { removeNewFile(); }); // once the reason is known
        ZKSoundFileRaiseCannotWriteFile(_file->getFilePath());
    }
    _soundPosition = _file->getPosition();
}

void ZKSoundFileWriter::removeNewFile() {
    // Once `_file` is cleared, a later `secure` or `cutToFrameCount` can't touch the file that is
    // gone.
    const ZKRef<ZKFile> file = std::exchange(_file, nullptr);
    if (file && !_isReplacing)
        file->getFilePath()->deleteFile();
}

void ZKSoundFileWriter::secure() {
    constexpr int64_t lengthToStore = 1 << 19; // some seconds of sound, which no disk minds to take at once
    if (!_file)
        return;
    // Taken before `writeLengths`, which may leave the position inside the header, where the next
    // samples would overwrite it.
    const int64_t end = _file->getPosition();
    try {
        writeLengths(_file);
        _file->seekToPosition(end);
    } catch (ZKException* exception) {
        exception->log();
        cutToFrameCount(_writtenFrameCount); // the lengths are written again the next time, and at the end
    }
    // The lengths are renewed at each call, but storing starts again after 524288 more bytes,
    // about three seconds of 16-bit stereo at 44100 Hz.
    if (end - _securedLength < lengthToStore)
        return;
    platform::beginStoring(_file->getFileHandle());
    _securedLength = end;
}

void ZKSoundFileWriter::cutToFrameCount(int32_t frameCount) {
    if (!_file)
        return;
    // With a 44-byte header and 4 bytes a frame, 1000 frames end at 4044. The lengths in the
    // header stay as they are until `secure` or `close` writes them from the new count.
    const int64_t end = _soundPosition + int64_t{frameCount} * getFrameLength();
    _file->truncateAtPosition(end);
    _file->seekToPosition(end);
    _writtenFrameCount = frameCount;
}

void ZKSoundFileWriter::writeInterleavedSamples(const float* const* channelBuffers, int32_t frameCount) {
    constexpr int32_t preferredLength = 1 << 16; // stays in the cache until it is written
    const int32_t frameLength = getFrameLength();
    // A format without a known sample size would lead to a division by zero below.
    if (frameLength == 0)
        refuseFormat(_file->getFilePath(), _sampleFormat);
    // 16-bit stereo has 65536 / 4 = 16384 frames a pass, so 40000 frames take passes of 16384,
    // 16384 and 7232. A frame longer than the buffer still gets a pass of its own.
    const int32_t framesPerPass = std::max(preferredLength / frameLength, 1);
    _writeBuffer.resize(static_cast<size_t>(std::min(framesPerPass, frameCount)) * static_cast<size_t>(frameLength));

    // Checked before the first pass, so sound that would grow too long is refused without a part
    // of it in the file.
    if (ZKString* problem =
            ZKSoundFileFindLengthProblem(int64_t{_writtenFrameCount} + frameCount, _channelCount, _sampleFormat))
        ZKSoundFileRaiseCannotWriteFile(_file->getFilePath(), problem);
    for (int32_t done = 0; done < frameCount; done += framesPerPass) {
        const int32_t frames = std::min(framesPerPass, frameCount - done);
        // Interleaves: each channel starts at its own place in the first frame and moves on by
        // `_channelCount` samples.
        for (int32_t channel = 0; channel < _channelCount; ++channel)
            ZKAudioConvertSampleFormat(const_cast<float*>(channelBuffers[channel] + done), ZKAudioFloat32, 1, 0,
                                       _writeBuffer.data(), _sampleFormat, _channelCount, channel, frames);
        if (!_file->writeBytes(_writeBuffer.data(), frames * frameLength))
            ZKSoundFileRaiseCannotWriteFile(_file->getFilePath());
    }
    // Counted when all passes have succeeded. After a failure the old count still stands, and
    // `cutToFrameCount` can use it to remove the partial frames.
    _writtenFrameCount += frameCount;
}
