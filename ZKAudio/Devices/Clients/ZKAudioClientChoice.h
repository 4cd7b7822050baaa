#pragma once

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKFoundation/Runtime/ZKInstallable.h"

/// Which other audio application the system connects to when it starts, if one runs that can be its host.
class ZKAudioClientChoice {
public:
    // The kinds of hosts that the system looks for.
    static void setAllowsReWireClient(bool isAllowed);
    static bool allowsReWireClient();
    static void setAllowsBridgeClient(bool isAllowed);
    static bool allowsBridgeClient();
    /// Whether there is one of them.
    static bool isAnyHostRunning();

    /// A host that has started the system wants it as its client, and the user is not asked.
    static void setStartedByHost(bool isStartedByHost);
    /// The device for the connection that the user chooses, which is still closed. Null for none.
    static ZKRef<ZKAudioDevice> chooseDevice();
};

/// Asks the user how to connect. Until somebody installs one who can, there is no connection.
class ZKAudioClientDialogs : public ZKInstallable<ZKAudioClientDialogs> {
public:
    /// Answers the index of the button that the user has pressed.
    virtual int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) { return -1; }
    virtual ZKString* getApplicationTitle() { return nullptr; }
};
