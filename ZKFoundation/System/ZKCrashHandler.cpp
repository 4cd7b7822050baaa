/*
 * Collects the paths of the crash report and the log while the process is healthy, then registers
 * a callback that writes the report when it crashes. The paths are shared state: installing fills
 * them, and the writing code only reads them as plain C strings. Switching off has to come before
 * installing, the one place where the flag is read.
 */
#include "ZKFoundation/System/ZKCrashHandler.h"

#include "Platform/CrashLog.h"
#include "Platform/Shell.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <initializer_list>
#include <string>

namespace {

bool isSwitchedOff = false;

// Made while all is well: nothing can be allocated during a crash.
struct Paths {
    std::string report;
    std::string log; ///< empty when there is none
};

// The first call allocates. ZKInstallCrashHandler makes that call before it registers the
// callback.
Paths& getPaths() {
    static Paths& paths = *new Paths;
    return paths;
}

std::string toText(ZKFilePath* path) { return path ? path->getPosixPath()->getUTF8String() : std::string(); }

// As an entry of the log, but without its date.
void printLine(std::initializer_list<const char*> parts) {
    const char* log = getPaths().log.c_str();
    const auto print = [log](const char* text, const char* textInLog) {
        platform::printWhileCrashing(text);
        if (*log)
            platform::appendWhileCrashing(log, textInLog);
    };
    // The pieces go out one by one, since joining "Writing ", the path and " succeeded" would need
    // memory.
    for (const char* part : parts)
        print(part, part);
    print("\n", "\r\n");
}

void writeReport(const platform::Crash& crash) {
    const char* path = getPaths().report.c_str();
    if (!*path)
        printLine({"No Temp Dir"});
    else if (platform::writeCrashReport(path, &crash))
        printLine({"Writing ", path, " succeeded"});
    else
        printLine({"Failed to write ", path});
}

} // namespace

void ZKSwitchOffCrashHandler() { isSwitchedOff = true; }

ZKFilePath* ZKGetCrashReportPath() {
    const std::string folder = platform::specialFolder(platform::SpecialFolder::caches);
    // Without a folder the report path stays empty, and a crash logs "No Temp Dir" instead of
    // writing.
    if (folder.empty())
        return nullptr;
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder + "/orvo/zkminidump.dmp"));
}

void ZKInstallCrashHandler() {
    if (isSwitchedOff)
        return;
    const ZKPoolScope pool;
    if (ZKFilePath* report = ZKGetCrashReportPath()) {
        // The folder is made now, so that the crash only has to write the file.
        ZKFilePath::createDirectoryPathForString(report->getPosixPath()->getStringByDeletingLastPathComponent());
        getPaths().report = toText(report);
    }
    getPaths().log = toText(ZKGetLogFilePath());
    // Comes last, when both paths are in place.
    platform::installCrashHandler([](const platform::Crash& crash) { ZKWriteCrashReport(&crash); });
}

void ZKWriteCrashReport(const platform::Crash* crash) {
    ZKLogOn();
    printLine({"-- begin callstack ----------------------------------------------------------"});
    if (crash)
        writeReport(*crash);
    else
        printLine({"no real crash"});
    printLine({"-- end callstack ------------------------------------------------------------"});
}
