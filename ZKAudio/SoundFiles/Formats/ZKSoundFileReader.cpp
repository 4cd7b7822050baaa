/*
 * Finds the reader that understands a file and gives the readers of the single kinds what they
 * share. readerForPath tries the kinds of the format table; the methods that depend on the kind
 * are left to subclasses. readPresentSamples also copes with a file that was replaced after
 * opening, as getPresentReader then opens the path anew. Interleaved samples pass through
 * _readBuffer on their way into one float buffer per channel. That buffer belongs to the reader,
 * so two reads must not run on the same reader at once.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"

#include "Platform/OpenFiles.h"
#include "Platform/Shell.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileFormats.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKLastingFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(ZKSoundFileReader);

ZKSoundFileReader* ZKSoundFileReader::readerForPath(ZKFilePath* path) {
    ZKException* refusal = nullptr; // of the reader that knows the kind, and why the file cannot be read
    for (const ZKSoundFileFormatRow& format : ZKSoundFileGetFormats()) { // no file is of two kinds
        // A fresh reader for each try, so a failed attempt leaves nothing behind for the next one.
        ZKRef<ZKSoundFileReader> reader = format.createReader();
        try {
            reader->openWithPath(path);
            // The local reference ends with this scope; autorelease keeps the reader alive for the
            // caller.
            return reader.autorelease();
        } catch (ZKException* exception) {
            // Only this exception lets the search go on. Others, such as that for a missing file,
            // go straight to the caller.
            if (!exception->hasName("ZKSoundFileFormatNotSupportedException"))
                throw;
            // A refusal without a reason just means another kind of file. One with a reason is
            // kept and raised after the loop, so an AIFF file with an unknown coding is reported
            // as such and not as a file of no known kind.
            if (exception->getReason())
                refusal = exception;
        }
    }
    if (refusal)
        refusal->raise();
    ZKSoundFileRaiseFormatNotSupported(path, "This is no sound file of a known kind."_zk);
}

// The cast comes first, so a file that is no ZKLastingFile counts as not deleted and is never
// asked for its handle.
bool ZKSoundFileReader::isDeleted() const {
    return ZKCast<ZKLastingFile>(_file.get()) &&
           (platform::isNameless(_file->getFileHandle()) || platform::isInTrash(_file->getFileHandle()));
}

// Raises instead of answering null, so that subclasses can use the file at once.
ZKFile* ZKSoundFileReader::openFile(ZKFilePath* path) {
    if (!path->isFile())
        ZKSoundFileRaiseCannotReadFile(path, "There is no such file."_zk);
    ZKFile* file = path->openFileForReading();
    if (!file)
        ZKSoundFileRaiseCannotReadFile(path);
    return file;
}

void ZKSoundFileReader::refuseShape(ZKFilePath* path, int32_t channelCount, int32_t sampleRate) {
    ZKSoundFileRaiseFormatNotSupported(
        path, ZKString::createWithFormat("%i channels at %i Hz are not supported.", channelCount, sampleRate));
}

// Recognizes a file whose writer never came to fill in the lengths. ZKSoundFileAIFFWriter begins
// with a header for integers whose end and sound position are both 54 and whose sound length is 0;
// if the file is longer than 54 bytes, there is sound behind it. Where another chunk follows an
// empty sound, endPosition is greater and the sound counts as truly empty.
bool ZKSoundFileReader::isUnfinished(int64_t dataLength, int64_t dataOffset, int64_t endPosition, ZKFile* file) {
    return dataLength == 0 && endPosition <= dataOffset && file->getLength() > dataOffset;
}

// Frame counts are handed out as 32-bit numbers. 3000000000 frames become 2147483647, and the rest
// is out of reach.
int32_t ZKSoundFileReader::limitFrameCount(int64_t frameCount, ZKFile* file) {
    const auto limited = ZKSaturate<int32_t>(frameCount);
    if (limited < frameCount)
        ZKLog("File '%s' stores %i samples. Only the first %i can be used.", file->getFilePath()->getPosixPath(),
              frameCount, limited);
    return limited;
}

void ZKSoundFileReader::initObject() {
    Inherited::initObject();
    // Just a beginning: readInterleavedSamples enlarges the buffer when it needs more.
    setReadBufferSize(ZKFile::getPreferredBufferSize());
}

void ZKSoundFileReader::openWithPath(ZKFilePath* path) { ZKNotImplemented(); }
void ZKSoundFileReader::close() { ZKNotImplemented(); }
int32_t ZKSoundFileReader::getFileFormat() { ZKNotImplemented(); }
int32_t ZKSoundFileReader::getSampleFormat() { ZKNotImplemented(); }
int32_t ZKSoundFileReader::getChannelFormat() { ZKNotImplemented(); }
double ZKSoundFileReader::getSampleRate() { ZKNotImplemented(); }
int32_t ZKSoundFileReader::getSampleCount() { ZKNotImplemented(); }
ZKDictionary* ZKSoundFileReader::getChunkDictionary() { ZKNotImplemented(); }

void ZKSoundFileReader::readSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) {
    ZKNotImplemented();
}

void ZKSoundFileReader::readPresentSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount) {
    ZKSoundFileReader* reader = getPresentReader();
    // The caller's buffers are made for the old channels and sample rate, so another form cannot
    // be put into them.
    if (differsInForm(reader))
        ZKSoundFileRaiseCannotReadFile(_file->getFilePath(), "It holds another sound now."_zk);
    // A start behind the end gives 0 and not a negative count. With 1000 frames, a start of 900
    // and 200 wanted, 100 are read.
    const int64_t framesLeft = std::max<int64_t>(reader->getSampleCount() - startFrame, 0);
    const auto count = static_cast<int32_t>(std::min<int64_t>(framesLeft, frameCount));
    if (count > 0)
        reader->readSamples(channelBuffers, startFrame, count);
    if (count == frameCount)
        return;
    // The missing frames are silenced before raising, so a caller that catches the exception does
    // not play what was in its buffers before.
    clearSamples(channelBuffers, ZKAudioGetChannelCount(getChannelFormat()), count, frameCount);
    ZKSoundFileRaiseCannotReadFile(_file->getFilePath(), "A part of its sound is not there."_zk);
}

ZKSoundFileReader* ZKSoundFileReader::getPresentReader() {
    if (!ZKHasFileChanged(_file))
        return this;
    // The newer reader is kept, so that the path is not opened and parsed again for each read. It
    // is replaced only when the file has changed once more.
    if (!_presentReader || ZKHasFileChanged(_presentReader->_file))
        _presentReader = readerForPath(_file->getFilePath());
    return _presentReader;
}

// Length and sample format may differ: the length is checked for each read, and samples arrive as
// floats in any case.
bool ZKSoundFileReader::differsInForm(ZKSoundFileReader* other) {
    return other->getChannelFormat() != getChannelFormat() || other->getSampleRate() != getSampleRate();
}

bool ZKSoundFileReader::hasOtherForm() { return differsInForm(getPresentReader()); }

// Does nothing without a target or without chunks of its own. A key that is missing here leaves
// the target's entry as it is.
void ZKSoundFileReader::copyChunks(ZKDictionary* dictionary) {
    ZKDictionary* own = dictionary ? getChunkDictionary() : nullptr;
    if (!own)
        return;
    for (ZKString* key : {"chunks"_zk, "privateChunks"_zk})
        if (ZKObject* chunks = own->getObjectForKey(key))
            dictionary->setObjectForKey(chunks, key);
}

// Mono and stereo stand for themselves, while other counts are marked as a bus: 6 channels become
// 6 | ZKAudioBus.
int32_t ZKSoundFileReader::getChannelFormatForCount(int32_t channelCount) {
    return channelCount == ZKAudioMono || channelCount == ZKAudioStereo ? channelCount : channelCount | ZKAudioBus;
}

void ZKSoundFileReader::setReadBufferSize(int32_t size) {
    ZKAssert(size > 0);
    _readBuffer.resize(static_cast<size_t>(size));
}

// Silences the frames from firstFrame up to, but not including, endFrame. A null buffer stands for
// a channel that nobody wants.
void ZKSoundFileReader::clearSamples(float* const* channelBuffers, int32_t channelCount, int32_t firstFrame,
                                     int32_t endFrame) {
    for (int32_t channel = 0; channel < channelCount; ++channel)
        if (float* samples = channelBuffers[channel])
            std::fill(samples + firstFrame, samples + endFrame, 0.0f);
}

void ZKSoundFileReader::readInterleavedSamples(float* const* channelBuffers, int64_t startFrame, int32_t frameCount,
                                               int32_t sampleFormat, int32_t channelFormat, int64_t dataOffset,
                                               ZKFile* file) {
    const int32_t channelCount = ZKAudioGetChannelCount(channelFormat);
    const int32_t frameLength = channelCount * ZKAudioGetBytesPerSample(sampleFormat);
    // Without a width there is nothing to divide by further down. The buffers are silenced first,
    // as with the other failure here.
    if (frameLength == 0) {
        clearSamples(channelBuffers, channelCount, 0, frameCount);
        ZKSoundFileRaiseFormatNotSupported(file->getFilePath(), "Samples of this width are not supported."_zk);
    }
    // Players ask for much at once, which is read at once.
    constexpr int64_t greatestLength = 1 << 17;
    // Reckoned in 64 bits, as the product of frames and frame length can exceed 32.
    const int64_t usefulLength = std::min(int64_t{frameCount} * frameLength, greatestLength);
    // The buffer only grows, and at least to one frame, or framesPerPass could be 0 and the loop
    // would never end.
    if (static_cast<int64_t>(_readBuffer.size()) < std::max<int64_t>(usefulLength, frameLength))
        setReadBufferSize(static_cast<int32_t>(std::max<int64_t>(usefulLength, frameLength)));

    const bool hasFloats = ZKAudioGetCanonicalSampleFormat(sampleFormat) == ZKAudioFloat32;
    // With 131072 bytes and 6 bytes a frame, a pass takes 21845 frames, and 100000 frames take
    // five passes.
    const auto framesPerPass = static_cast<int32_t>(_readBuffer.size()) / frameLength;
    for (int32_t done = 0; done < frameCount;) {
        const int32_t wantedFrames = std::min(framesPerPass, frameCount - done);
        const int32_t wantedLength = wantedFrames * frameLength;
        const int64_t position = dataOffset + (startFrame + done) * frameLength;
        // Goes in as the number of bytes wanted and comes back as the number read.
        int32_t length = wantedLength;
        file->readBytesAtPosition(position, _readBuffer.data(), &length);
        // A frame that was read in part is dropped: 100 bytes at 6 bytes a frame give 16.
        const int32_t frames = length / frameLength;
        for (int32_t channel = 0; channel < channelCount; ++channel)
            if (float* samples = channelBuffers[channel]) {
                // Picks one channel out of the interleaved frames and writes it as a buffer of a
                // single channel, behind what earlier passes have filled.
                ZKAudioConvertSampleFormat(_readBuffer.data(), sampleFormat, channelCount, channel, samples + done,
                                           ZKAudioFloat32, 1, 0, frames);
                // Stored floats can be NaN or infinite, which integers cannot become, so only they
                // are checked.
                if (hasFloats)
                    ZKAudioSilenceInvalidSamples(samples + done, frames);
            }
        done += frames;
        // Less than wanted means that the data ends here, and another pass would gain nothing.
        // What has been read stays in the buffers, and the rest is silenced before raising.
        if (length < wantedLength) {
            ZKLog("Reading sound failed: We wanted to read %i bytes at %i, but only %i bytes have been read.",
                  wantedLength, position, length);
            ZKLog("It is the sound file %s.", file->getFilePath()->getPosixPath());
            clearSamples(channelBuffers, channelCount, done, frameCount);
            ZKSoundFileRaiseCannotReadFile(file->getFilePath(), "A part of its sound is not there."_zk);
        }
    }
}
