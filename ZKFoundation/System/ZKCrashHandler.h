#pragma once

#include "Platform/CrashReports.h"
#include "ZKFoundation/ZKForward.h"

/// Keeps ZKInstallCrashHandler from doing anything: a plug-in leaves the host's crashes to the host.
void ZKSwitchOffCrashHandler();

/// The report of the last crash, "zkminidump.dmp" in a folder of the user's own: among the temporary files of all users
/// somebody else could have put it there. Null when the user has none.
ZKFilePath* ZKGetCrashReportPath();

/// From now on a crash of this process leaves a report.
void ZKInstallCrashHandler();

/// Writes the report. Without a crash only the log hears of it.
void ZKWriteCrashReport(const platform::Crash* crash);
