/*
 * Gathers the contents of a problem report from the application, the environment record, the log
 * and the crash report file. A new report fills in its application data and default text by
 * itself; the system description and the crash data come only with separate calls. The log is cut
 * into lines first, and then the parts between crash marks are copied behind a line about the
 * crash report file.
 */
#include "Common/Application/Reports/ZKBugReport.h"

#include "Common/Application/Reports/ZKBetaChecklistEnvironment.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <algorithm>
#include <string>

ZK_DESCRIBE(ZKBugReport)
    .field<&ZKBugReport::_bugReport>("_bugReport")
    .field<&ZKBugReport::_crashLog>("_crashLog")
    .field<&ZKBugReport::_preferences>("_preferences")
    .field<&ZKBugReport::_winCrashLog>("_winCrashLog")
    .field<&ZKBugReport::_systemDescription>("_systemDescription")
    .field<&ZKBugReport::_appData>("_appData")
    .field<&ZKBugReport::_reproducable>("_reproducable")
    .field<&ZKBugReport::_fileName>("_fileName")
    .toOne<&ZKBugReport::_owner>("_owner", "ZKObject")
    .method<&ZKBugReport::getSystemDescription>("getSystemDescription");

namespace {

// The reference is allocated once and not freed, so it stays usable while static objects are
// destroyed at exit.
ZKRef<ZKString>& getDefaultText() {
    static ZKRef<ZKString>& text = *new ZKRef<ZKString>;
    return text;
}

// A text ends at its first zero, and a power failure may leave many in the log.
ZKList* readLogLines() {
    ZKFilePath* path = ZKGetLogFilePath();
    const ZKRef<ZKData> data = path && path->isFile() ? ZKData::createWithContentsOfFile(path) : nullptr;
    if (!data)
        return ZKSharedList();
    const ZKLockedBytes bytes(data);
    std::string text(bytes.begin(), bytes.end());
    // Of a run of zeros only the first is kept, so that a, three zeros and b become two lines and
    // not four with two empty ones between.
    const auto isBothZero = [](char first, char second) { return first == 0 && second == 0; };
    text.erase(std::ranges::unique(text, isBothZero).begin(), text.end());
    std::ranges::replace(text, '\0', '\n');
    return ZKString::createWithCStringAndLength(text.data(), static_cast<int32_t>(text.size()))->getLines();
}

/// What lies between the marks of a crash. The log writes the date before each of its entries.
void appendCallStacks(ZKList* logLines, ZKString* text) {
    bool isInCallStack = false;
    for (ZKString* line : ZKEach<ZKString>(logLines)) {
        const bool isBegin = line->hasPrefix("-- begin callstack "_zk);
        const bool isEnd = line->hasPrefix("-- end callstack "_zk);
        // The two marks are copied along with what they enclose. The log's own date lines, which
        // begin with four asterisks, are left out.
        if (isBegin || isEnd || (isInCallStack && !line->hasPrefix("****"_zk)))
            text->appendFormat("%@\r", line);
        // The state changes after the line has been handled: a begin mark opens the stack for the
        // next line, an end mark closes it, and other lines leave it alone.
        isInCallStack = isBegin || (isInCallStack && !isEnd);
    }
}

} // namespace

void ZKBugReport::setDefaultBugReportText(ZKString* text) { getDefaultText() = text; }

void ZKBugReport::initObject() {
    Inherited::initObject();
    updateApplicationData();
    _reproducable = "not reproducible"_zk;
    // A default set later reaches only the reports made after it.
    _bugReport = getDefaultText();
}

void ZKBugReport::updateApplicationData() {
    ZKApplication* application = ZKApplication::getApplication();
    _appData = application ? application->getInfoDictionaryDescription() : nullptr;
    _preferences = application ? application->getPreferencesDescription() : nullptr;
}

void ZKBugReport::collectSystemDescription() {
    ZKBetaChecklistEnvironment* environment = ZKBetaChecklistEnvironment::getSharedEnvironment();
    // The description is made from the record, so the computer's data must be in it first.
    environment->fillInMachine();
    _systemDescription = environment->getEnvironmentDescription();
}

void ZKBugReport::loadCrashData(bool withReport) {
    ZKList* logLines = readLogLines();
    if (logLines->getCount() == 0)
        return;
    const ZKRef<ZKString> text = ZKNew<ZKString>();
    if (ZKFilePath* path = ZKGetCrashReportPath()) {
        ZKData* report = withReport && path->isFile() ? ZKData::createWithContentsOfFile(path) : nullptr;
        if (report)
            _winCrashLog = report;
        text->appendFormat(report ? "minidump %@ added\r" : "no minidump @ %@\r", path->getPosixPath());
    }
    appendCallStacks(logLines, text);
    // The text is empty only if there is neither a path for the crash report nor a marked stack in
    // the log. An earlier crash log is then kept.
    if (text->getLength() > 0)
        _crashLog = text;
}
