#pragma once

#include "ZKFoundation/Runtime/ZKInstallable.h"
#include "ZKFoundation/ZKForward.h"

/// Tells the user what becomes of his devices. Until somebody installs one who can, the texts go to the log.
class ZKAudioDeviceDialogs : public ZKInstallable<ZKAudioDeviceDialogs> {
public:
    /// Returns when the user has read it.
    virtual void runAlert(ZKString* title, ZKString* message);
};
