/*
 * Lets sound through while process hands it to a queue, from which a repeating timer writes it to
 * the file. The queue is published to process when recording starts and withdrawn when it stops.
 * Stopping writes what still waits and closes the file; it also happens on a failed write, before
 * a new recording and in releaseObjects.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileRecorder.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKSoundFileWriteQueue.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <utility>

ZK_DESCRIBE(ZKSoundFileRecorder);

void ZKSoundFileRecorder::startRecording(ZKSoundFile* soundFile) {
    constexpr double flushInterval = 0.333333;
    constexpr double queuedSeconds = 2;
    ZKAssert(soundFile);
    ZKAssert(soundFile->getChannelCount() == getInputChannelCount());
    ZKAssert(getBufferSize() > 0);
    stopRecording();
    // The queue is sized for two seconds, 88200 frames at 44100 Hz, while the timer empties it
    // about three times a second.
    const auto queuedFrames = ZKTruncate(soundFile->getSampleRate() * queuedSeconds);
    _soundFile = soundFile;
    // The file is set before this and the timer starts after it, as flush needs both file and
    // queue.
    _queue.set(std::make_shared<ZKSoundFileWriteQueue>(getInputChannelFormat(), getBufferSize(), queuedFrames));
    _flushTimer.start(flushInterval, [this] { flush(); });
}

void ZKSoundFileRecorder::process(float** in, float** out, int32_t frames) {
    if (const auto queue = _queue.read(); *queue)
        (*queue)->record(in, frames);
    Inherited::process(in, out, frames);
}

void ZKSoundFileRecorder::flush() {
    if (isRecording() && !writeQueuedSamples())
        stopRecording();
}

bool ZKSoundFileRecorder::writeQueuedSamples() {
    try {
        _queue.get()->writeAll([this](float* const* channelBuffers, int32_t frameCount) {
            _soundFile->appendSamples(channelBuffers, frameCount);
        });
        _soundFile->secure();
        return true;
    } catch (ZKException* exception) {
        ZKLog("Error while recording to file.");
        // The exception ends here. The file is told of it, and the answer false makes flush stop
        // the recording.
        _soundFile->reportRecordingFailure(exception);
        return false;
    }
}

void ZKSoundFileRecorder::stopRecording() {
    if (!isRecording())
        return;
    ZKLog("Stop recording.");
    _flushTimer.stop();
    // The last samples have to be written while queue and file are still in place.
    writeQueuedSamples();
    _queue.set(nullptr);
    // The member gives up the file before it is closed, so isRecording is already false then.
    const ZKRef<ZKSoundFile> soundFile = std::move(_soundFile);
    try {
        soundFile->close();
    } catch (ZKException*) {
        ZKLog("Error while recording to file.");
    }
}

void ZKSoundFileRecorder::releaseObjects() {
    stopRecording();
    Inherited::releaseObjects();
}
