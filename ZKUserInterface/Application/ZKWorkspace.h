#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// Hands pages and files to the programs that the user prefers for them.
class ZKWorkspace : public ZKObject {
    ZK_OBJECT(ZKWorkspace, ZKObject)
public:
    static ZKWorkspace* getSharedWorkspace();

    /// Once the event is over that asks for it. Of several the last one counts.
    void openURL(ZKURL* url);

private:
    static void openPendingURL(void* workspace);

    ZKRef<ZKString> _pendingURL;
    ZKRef<ZKTimer> _timer;
};

// The machine in words, for reports. Null where it does not say.

ZKString* ZKGetOperatingSystemDescription();
ZKString* ZKGetComputerName();
ZKString* ZKGetProcessorDescription();
ZKString* ZKGetPhysicalMemoryDescription();
