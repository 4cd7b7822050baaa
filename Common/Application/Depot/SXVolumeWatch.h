#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/System/ZKTimerService.h"

/// Tells with "ZKApplicationVolumeMountedNotification" and "ZKApplicationVolumeUnmountedNotification" when volumes come
/// and go. The sender is the volume's path.
class SXVolumeWatch {
public:
    void start();
    void stop() { _timer.stop(); }

    /// Fixed, optical, removable and remote ones.
    static ZKList* getVolumes();

private:
    void look();

    ZKRef<ZKList> _volumes;
    ZKRepeatingCall _timer;
};
