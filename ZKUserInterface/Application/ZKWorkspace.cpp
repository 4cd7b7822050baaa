#include "ZKUserInterface/Application/ZKWorkspace.h"

#include "Platform/Machine.h"
#include "Platform/Shell.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"

ZK_DESCRIBE(ZKWorkspace);

ZKWorkspace* ZKWorkspace::getSharedWorkspace() {
    static ZKWorkspace* const workspace = ZKNew<ZKWorkspace>().detach();
    return workspace;
}

void ZKWorkspace::openURL(ZKURL* url) {
    ZKString* text = url ? url->getString() : nullptr;
    if (!text || text->getLength() == 0)
        return;
    if (_timer)
        _timer->invalidate();
    _pendingURL = text;
    _timer = ZKTimer::scheduledTimerWithFunction(openPendingURL, this, 0.1, false);
}

void ZKWorkspace::openPendingURL(void* workspace) {
    auto* self = static_cast<ZKWorkspace*>(workspace);
    self->_timer = nullptr;
    std::string text = std::exchange(self->_pendingURL, nullptr)->getUTF8String();
    constexpr std::string_view ownFiles = "file://localhost";
    if (text.starts_with(ownFiles))
        text.erase(0, ownFiles.size());
    if (!platform::openForUser(text))
        ZKLog("%s can't be opened.", text.c_str());
}

// -- The machine

namespace {

ZKString* toString(const std::string& text) { return text.empty() ? nullptr : ZKString::createWithUTF8String(text); }

} // namespace

ZKString* ZKGetOperatingSystemDescription() { return toString(platform::operatingSystemName()); }
ZKString* ZKGetComputerName() { return toString(platform::computerName()); }
ZKString* ZKGetProcessorDescription() { return toString(platform::processorName()); }

ZKString* ZKGetPhysicalMemoryDescription() {
    return ZKString::createWithFormat("%d MB", static_cast<int32_t>(platform::physicalMemorySize() >> 20));
}
