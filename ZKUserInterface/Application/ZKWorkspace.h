#pragma once

#include "Platform/Processes.h"
#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <string>

/// Hands pages and files to the programs that the user prefers for them, and tells him when there is none.
class ZKWorkspace : public ZKObject {
    ZK_OBJECT(ZKWorkspace, ZKObject)
public:
    static ZKWorkspace* getSharedWorkspace();

    /// Once the event is over that asks for it. Of several the last one counts.
    void openURL(ZKURL* url);
    /// At once, and nothing but a page: the link may be a stranger's, and lead to a file of his on this machine.
    void openPage(const std::string& url);

private:
    static void openPendingURL(void* workspace);
    void open(const std::string& page, platform::Process opener);
    static void checkOpener(void* workspace);
    void tellThatNothingOpens();

    ZKRef<ZKString> _pendingURL;
    ZKRef<ZKTimer> _timer;

    // What is being opened.
    std::string _page;
    platform::Process _opener;
    ZKRef<ZKTimer> _openerTimer;
    int32_t _checksLeft = 0;
};

// The machine in words, for reports. Null where it does not say.

ZKString* ZKGetOperatingSystemDescription();
ZKString* ZKGetComputerName();
ZKString* ZKGetProcessorDescription();
ZKString* ZKGetPhysicalMemoryDescription();
