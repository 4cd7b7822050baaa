#pragma once

#include "ZKAudio/Devices/ZKAudioDevice.h"

/// A device without hardware. It renders as fast as it is asked to, for exports, and stands in where no other device
/// can be opened.
class ZKAudioNullDevice : public ZKAudioDevice {
    ZK_OBJECT(ZKAudioNullDevice, ZKAudioDevice)
public:
    ZKAudioNullDevice();
    void releaseObjects() override;

    ZKString* getDeviceName() override;
    void open() override;
    void close() override;
    bool isOpen() override { return _isOpen; }
    void run() override;
    void stop() override;
    bool isOffline() override { return true; }
    bool ignoresBufferUnderruns() override { return true; }
    ZKList* getAvailableSampleRates() override;

    /// Processes one buffer on the calling thread, which is the audio thread for that time.
    void renderNextBuffer();

private:
    bool _isOpen = false;
    ZKRef<ZKAudioTimeStamp> _timeStamp; ///< null before the first run
};
