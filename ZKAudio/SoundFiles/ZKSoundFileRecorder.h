#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKFoundation/System/ZKTimerService.h"

class ZKSoundFile;
class ZKSoundFileWriteQueue;

/// Records what it receives into a sound file, and lets it through.
class ZKSoundFileRecorder : public ZKAudioProcessor {
    ZK_OBJECT(ZKSoundFileRecorder, ZKAudioProcessor)
public:
    /// The file is open for writing, with the channels of this processor's input.
    void startRecording(ZKSoundFile* soundFile);
    bool isRecording() const { return _soundFile; }
    /// Writes what waits. A failure stops the recording.
    void flush();
    /// Closes the file.
    void stopRecording();

    void process(float** in, float** out, int32_t frames) override;
    bool canProcessInPlace() override { return true; }
    void releaseObjects() override;

private:
    bool writeQueuedSamples();

    ZKRef<ZKSoundFile> _soundFile;
    ZKPublished<std::shared_ptr<ZKSoundFileWriteQueue>> _queue;
    ZKRepeatingCall _flushTimer;
};
