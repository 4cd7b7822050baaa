#pragma once

#include "Platform/Threads.h"
#include "ZKAudio/Devices/ZKAudioDevice.h"

namespace platform {
class SoundOutput;
}

/// Plays through the loudspeakers that the user has chosen for the whole desktop. While they are gone, time goes on in
/// silence; they sound again when they are back.
class ZKDirectSoundDevice : public ZKAudioDevice {
    ZK_OBJECT(ZKDirectSoundDevice, ZKAudioDevice)
public:
    ZKDirectSoundDevice();
    void releaseObjects() override;

    ZKString* getDeviceName() override;
    void open() override;
    void close() override;
    bool isOpen() override { return _isOpen; }
    void run() override;
    void stop() override;
    ZKList* getAvailableBufferSizes() override;
    int32_t getDefaultBufferSize() override { return 2048; }
    int32_t getMaximumOutputChannelCount() override { return 2; }
    double getOutputLatency() override;

private:
    std::unique_ptr<platform::SoundOutput> openOutput();
    void playUntilEnd(std::unique_ptr<platform::SoundOutput> output);
    void renderBuffer(double delay);

    bool _isOpen = false;
    int32_t _blockCount;                ///< so many buffers wait in the hardware
    ZKRef<ZKAudioTimeStamp> _timeStamp; ///< when the buffer is heard; null before the first run, as the other one
    ZKRef<ZKAudioTimeStamp> _referenceTimeStamp; ///< when it was rendered: recordings begin at it
    double _soundEnd = 0;                        ///< when all that sounds will have been heard; for the thread
    std::atomic<bool> _isEnding{false};
    platform::Thread _thread;
};
