/*
 * Hands URLs to the platform's opener and describes the machine in short texts. A URL from
 * openURL() waits in _pendingURL for a one-shot timer, then goes to open(), which keeps the
 * returned process in _opener and polls it with a repeating timer. Both timers get the workspace
 * as a bare pointer, so it has to outlive them; the shared one is detached from its reference and
 * stays.
 */
#include "ZKUserInterface/Application/ZKWorkspace.h"

#include "Platform/Machine.h"
#include "Platform/Shell.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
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
    // A second request within the 0.1 seconds replaces both the timer and the text, so only the
    // last URL is opened.
    if (_timer)
        _timer->invalidate();
    _pendingURL = text;
    _timer = ZKTimer::scheduledTimerWithFunction(openPendingURL, this, 0.1, false);
}

void ZKWorkspace::openPendingURL(void* workspace) {
    auto* self = static_cast<ZKWorkspace*>(workspace);
    self->_timer = nullptr;
    // The reference taken out of _pendingURL lives until the end of this statement, long enough to
    // copy the characters.
    std::string text = std::exchange(self->_pendingURL, nullptr)->getUTF8String();
    constexpr std::string_view ownFiles = "file://localhost";
    if (text.starts_with(ownFiles))
        text.erase(0, ownFiles.size());
    self->open(text, platform::openForUser(text));
}

void ZKWorkspace::openPage(const std::string& url) {
    // What is not a page gets an empty process, which open() reports like a failed start.
    open(url, platform::isPage(url) ? platform::openForUser(url) : platform::Process());
}

// What finds no program for a page says so within seconds. A browser that it has started may run for hours.
void ZKWorkspace::open(const std::string& page, platform::Process opener) {
    constexpr double interval = 0.2;
    // 50 checks at 0.2 seconds watch the program for about 10 seconds.
    constexpr int32_t checkCount = 50;
    if (_openerTimer)
        _openerTimer->invalidate();
    _openerTimer = nullptr;
    _page = page;
    _opener = std::move(opener);
    if (!_opener)
        return tellThatNothingOpens();
    _checksLeft = checkCount;
    _openerTimer = ZKTimer::scheduledTimerWithFunction(checkOpener, this, interval, true);
}

void ZKWorkspace::checkOpener(void* workspace) {
    auto* self = static_cast<ZKWorkspace*>(workspace);
    const std::optional<int> exitCode = self->_opener.exitCode();
    // No exit code means that it still runs, and only then is a check used up.
    if (!exitCode && --self->_checksLeft > 0)
        return;
    self->_openerTimer->invalidate();
    self->_openerTimer = nullptr;
    // A program still running after the last check counts as having opened the page.
    if (exitCode && *exitCode != 0)
        self->tellThatNothingOpens();
}

void ZKWorkspace::tellThatNothingOpens() {
    ZKLog("%s can't be opened.", _page.c_str());
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(
            ZKLocalizedString("This page can't be opened", "Application"),
            ZKString::createWithFormatString(ZKLocalizedString("No program on this computer shows %@", "Application"),
                                             ZKString::createWithUTF8String(_page)));
}

// -- The machine

namespace {

ZKString* toString(const std::string& text) { return text.empty() ? nullptr : ZKString::createWithUTF8String(text); }

} // namespace

ZKString* ZKGetOperatingSystemDescription() { return toString(platform::operatingSystemName()); }
ZKString* ZKGetComputerName() { return toString(platform::computerName()); }
ZKString* ZKGetProcessorDescription() { return toString(platform::processorName()); }

ZKString* ZKGetPhysicalMemoryDescription() {
    // Shifting by 20 bits divides by 1048576: 8589934592 bytes give "8192 MB".
    return ZKString::createWithFormat("%d MB", static_cast<int32_t>(platform::physicalMemorySize() >> 20));
}
