#include "ZKFoundation/System/ZKCrashHandler.h"

#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

#include <initializer_list>
#include <string>

namespace {

bool isSwitchedOff = false;

// Made while all is well: nothing can be allocated during a crash.
std::string& reportPath() {
    static std::string& path = *new std::string;
    return path;
}

void printLine(std::initializer_list<const char*> parts) {
    for (const char* part : parts)
        platform::printWhileCrashing(part);
    platform::printWhileCrashing("\n");
}

void writeReport(const platform::Crash& crash) {
    const char* path = reportPath().c_str();
    if (!*path)
        printLine({"No Temp Dir"});
    else if (platform::writeCrashReport(path, &crash))
        printLine({"Writing ", path, " succeeded"});
    else
        printLine({"Failed to write ", path});
}

} // namespace

void ZKSwitchOffCrashHandler() { isSwitchedOff = true; }

void ZKInstallCrashHandler() {
    if (isSwitchedOff)
        return;
    const ZKPoolScope pool;
    if (ZKFilePath* folder = ZKFilePath::getTemporaryDirectory())
        reportPath() = folder->getPathToFileWithName("zkminidump.dmp"_zk)->getPosixPath()->getUTF8String();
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
