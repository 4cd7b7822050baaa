/*
 * Writes the samples of a sound file, directly or through a queue that the audio thread fills.
 * `appendSamples` is the one way to the writers: it cleans up the samples, notifies, writes and
 * counts. `openWriteBuffers` sets up the queue and a timer, whose `syncWriteBuffers` moves what
 * waits into `appendSamples`; `closeWriteBuffers` does so a last time and takes the queue away. A
 * lock shared by all files guards this emptying and the closing. Failures and gaps in recordings
 * end as posted problems.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileWriter.h"
#include "ZKAudio/SoundFiles/ZKRecordingProblem.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"
#include "ZKAudio/SoundFiles/ZKSoundFileWriteQueue.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <mutex>
#include <utility>

// How ZKSoundFile writes samples, at once or later.

void ZKSoundFile::appendSamples(float* const* channelBuffers, int32_t count) {
    ZKAssert(_writer);
    const float limit = ZKAudioGetMaxSampleValue(_sampleFormat);
    // Works in the caller's buffers, which are changed afterwards. Invalid samples go first, since
    // a comparison with a limit does not catch a NaN.
    ZKAudioSilenceInvalidSamples(channelBuffers, getChannelCount(), count);
    for (int32_t channel = 0; channel < getChannelCount(); ++channel)
        ZKAudioClipSamples(channelBuffers[channel], count, 1, limit);

    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // The address of the buffers travels as a number. Receivers see the samples as they will be
    // written, already clipped.
    ZKDictionary* userInfo =
        ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithInt64(reinterpret_cast<intptr_t>(channelBuffers)),
                                               "valuesPointer"_zk, ZKNumber::createWithInt(count), "sampleCount"_zk);
    center->postNotification("ZKSoundFileWillAppendSamplesNotification"_zk, this, userInfo, ZKPostNow);
    writeSamples(channelBuffers, count);
    // Raised only after a successful write. When `writeSamples` throws, the count still tells the
    // last good length, and the second notification is not posted.
    _writtenSampleCount += count;
    center->postNotification("ZKSoundFileDidAppendSamplesNotification"_zk, this, userInfo, ZKPostNow);
}

// What does not fit leaves no trace, in neither file of a pair.
void ZKSoundFile::writeSamples(float* const* channelBuffers, int32_t count) {
    try {
        if (_isSplitStereo)
            for (int32_t side : {Left, Right})
                _sides[side].writer->writeSamples(channelBuffers + side, count);
        else
            _writer->writeSamples(channelBuffers, count);
    } catch (ZKException* exception) {
        // Should the left file have taken 512 frames before the right one failed, both go back to
        // the count from before the call and stay equally long. `writeWhatFits` of the queue
        // relies on this when it tries the same samples again.
        for (ZKSoundFileWriter* writer : getWriters())
            writer->cutToFrameCount(_writtenSampleCount);
        _writeFailure = exception;
        throw;
    }
}

std::vector<ZKSoundFileWriter*> ZKSoundFile::getWriters() const {
    if (_isSplitStereo)
        return {_sides[Left].writer, _sides[Right].writer};
    return {_writer};
}

void ZKSoundFile::writeCopyOfFile(ZKSoundFile* source, ZKFilePath* path, int64_t start, int64_t stop,
                                  ZKDictionary* chunks) {
    constexpr int64_t pieceLength = 1 << 14;
    setCanRepeat(true);
    openForWriting(path, source->getFileType(), source->getChannelFormat(), source->getSampleRate(),
                   source->getSampleFormat(), source->isSplitStereo(), chunks);
    const ZKAudioChannels buffers = ZKAudioMakeChannels(pieceLength, _channelFormat);
    // 40000 frames go in pieces of 16384, 16384 and 7232. With a start at or after the stop, the
    // file is opened and closed without samples.
    for (; start < stop; start += pieceLength) {
        const auto frames = static_cast<int32_t>(std::min(pieceLength, stop - start));
        if (!source->readSamples(buffers.get(), start, frames))
            ZKSoundFileRaiseCannotReadFile(source->getFilePath());
        appendSamples(buffers.get(), frames);
    }
    close();
}

void ZKSoundFile::secure() {
    for (ZKSoundFileWriter* writer : getWriters())
        writer->secure();
}

// -- Later: the audio thread fills the buffers of a queue, and a timer writes them

namespace {

// One for all files: a disk that doesn't answer while one is written would hold up who saves another in a crash.
std::recursive_mutex& queueWriting() {
    static std::recursive_mutex& lock = *new std::recursive_mutex;
    return lock;
}

} // namespace

void ZKSoundFile::openWriteBuffers(int32_t framesPerBuffer, double seconds) {
    constexpr double writeInterval = 0.333333;
    ZKAssert(framesPerBuffer > 0);
    // Ten seconds at 44100 Hz are 441000 frames, which the queue turns into 862 buffers of 512.
    // The queue has to be set before the timer starts, since the timer's first act is to look for
    // it.
    _writeQueue.set(
        std::make_shared<ZKSoundFileWriteQueue>(_channelFormat, framesPerBuffer, ZKTruncate(_sampleRate * seconds)));
    _writeTimer.start(writeInterval, [this] {
        try {
            syncWriteBuffers();
        } catch (ZKException* exception) {
            // The disk is full, perhaps: the next time would end no better.
            reportRecordingFailure(exception);
            stopQueueing();
        }
    });
}

// False without a queue as well as without room, but only the latter counts as a dropout.
bool ZKSoundFile::queueSamples(const float* const* channelBuffers, int32_t count) noexcept {
    const auto queue = _writeQueue.read();
    return *queue && (*queue)->queue(channelBuffers, count);
}

bool ZKSoundFile::queueSamples(const float* const* channelBuffers) noexcept {
    const auto queue = _writeQueue.read();
    return *queue && (*queue)->queue(channelBuffers, (*queue)->getFramesPerBuffer());
}

void ZKSoundFile::recordSamples(const float* const* channelBuffers, int32_t count) noexcept {
    // Without a queue the samples are dropped and not counted as lost.
    if (const auto queue = _writeQueue.read(); *queue)
        (*queue)->record(channelBuffers, count);
}

int32_t ZKSoundFile::getDropoutCount() const {
    const auto& queue = _writeQueue.get();
    return queue ? queue->getDropoutCount() : 0;
}

void ZKSoundFile::syncWriteBuffers() {
    const std::lock_guard lock(queueWriting());
    // The shared pointer keeps the queue alive until writing is done, even if it is taken out of
    // `_writeQueue` meanwhile.
    const std::shared_ptr<ZKSoundFileWriteQueue> queue = _writeQueue.get();
    if (!queue)
        return ZKError("ZKSoundFile: Write buffers are closed, cannot sync file.");
    // `writeSamples` notes each failure, even one that the queue then makes good with smaller
    // pieces. If all goes well in the end, the former value comes back; if the second try fails
    // too, the exception leaves before that and the new failure stays.
    const ZKRef<ZKException> formerFailure = _writeFailure;
    queue->writeAll([this](float* const* channelBuffers, int32_t count) { appendSamples(channelBuffers, count); });
    _writeFailure = formerFailure; // what has failed meanwhile was written at the second try
    secure();
}

void ZKSoundFile::syncWriteBuffersInCrash() {
    // Does not wait: if another thread is writing, that one may never finish. Asking for the queue
    // first avoids the error message for closed buffers.
    const std::unique_lock lock(queueWriting(), std::try_to_lock);
    if (lock && *_writeQueue.read())
        syncWriteBuffers();
}

void ZKSoundFile::closeWriteBuffers() {
    if (!_writeQueue.get())
        return; // the timer has given up, perhaps
    // Runs even when the last `syncWriteBuffers` throws, so the queue is gone in either case, and
    // the exception reaches the caller.
    const ZKScopeExit stop([this] { stopQueueing(); });
    _writeTimer.stop();
    syncWriteBuffers();
}

void ZKSoundFile::stopQueueing() {
    // Waits for a running `syncWriteBuffers` of another thread before the queue is taken away.
    const std::lock_guard lock(queueWriting());
    _writeTimer.stop();
    // Held here because the lost frames are asked for after `_writeQueue` has let go of it. On a
    // second call it is null, and no message is posted again.
    const std::shared_ptr<ZKSoundFileWriteQueue> queue = _writeQueue.get();
    _writeQueue.set(nullptr);
    if (const int64_t lostFrames = queue ? queue->getLostFrameCount() : 0; lostFrames > 0)
        postRecordingProblem(
            ZKString::createWithFormatString(
                ZKLocalizedString("The disk was too slow for the recording \"%@\": %.2f seconds of it are silent. All "
                                  "else has kept its time.",
                                  "AudioMixer"),
                _filePath->getLastPathComponent(), std::max(static_cast<double>(lostFrames) / _sampleRate, 0.01)),
            ZKLocalizedString("The disk was too slow for these recordings, which are silent in places. All else has "
                              "kept its time: %@",
                              "AudioMixer"));
}

// -- What a musician must know: he cannot play it again

void ZKSoundFile::reportRecordingFailure(ZKException* exception) {
    exception->log();
    // Only the first failure is kept and posted; later ones just go to the log.
    if (_recordingFailure)
        return;
    _recordingFailure = exception->getReason() ? exception->getReason() : exception->getName();
    // What can be made again needs no message, but the failure stays noted.
    if (_canRepeat)
        return;
    // Of one that somebody has deleted, only the end tells whether it can be written again.
    const bool isKept = ZKFilePath::createWithPosixPath(getFilePathOfChannel(0)->getPosixPath())->isFile();
    postRecordingProblem(
        ZKString::createWithFormatString(
            ZKLocalizedString(isKept ? "A recording has ended too early. What was recorded until then is kept.\n\n%@"
                                     : "A recording has ended too early.\n\n%@",
                              "AudioMixer"),
            _recordingFailure.get()),
        ZKLocalizedString(isKept ? "These recordings have ended too early. What was recorded until then is kept: %@"
                                 : "These recordings have ended too early: %@",
                          "AudioMixer"),
        _recordingFailure);
}

// By the path: the file itself may just be going.
void ZKSoundFile::postRecordingProblem(ZKString* message, ZKString* sharedMessage, ZKString* detail) {
    // The shared message goes on with its "%@" still in it, unlike the message for this one file,
    // which is complete.
    ZKRecordingProblem{message, sharedMessage, _filePath->getLastPathComponent(), detail}.post(_filePath);
}
