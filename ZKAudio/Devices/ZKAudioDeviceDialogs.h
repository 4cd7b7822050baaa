#pragma once

#include "ZKFoundation/ZKForward.h"

/// Tells the user what becomes of his devices. The shell installs one; until then the texts go to the log.
class ZKAudioDeviceDialogs {
public:
    virtual ~ZKAudioDeviceDialogs() = default;

    static ZKAudioDeviceDialogs& getCurrentDialogs();
    /// The dialogs stay their owner's, who installs null before they go.
    static void installDialogs(ZKAudioDeviceDialogs* dialogs);

    /// Returns when the user has read it.
    virtual void runAlert(ZKString* title, ZKString* message) = 0;
};
