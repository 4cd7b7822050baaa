#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"

class ZKSoundFile;

/// Records what it receives into a sound file.
class ZKSoundFileRecorder : public ZKAudioProcessor {
    ZK_OBJECT(ZKSoundFileRecorder, ZKAudioProcessor)
public:
    /// The file is open for writing, and is closed when the recording stops.
    void startRecording(ZKSoundFile* soundFile);
    void stopRecording();
    bool isRecording() const { return _isRecording; }
    /// Writes what waits. A failure stops the recording.
    void flush();

    void process(float** in, float** out, int32_t frames) override;
    bool canProcessInPlace() override { return true; }
    void releaseObjects() override;

private:
    ZKPublished<ZKRef<ZKSoundFile>> _soundFile;
    bool _isRecording = false;
};
