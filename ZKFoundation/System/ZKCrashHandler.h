#pragma once

#include "Platform/CrashReports.h"

/// Keeps ZKInstallCrashHandler from doing anything: a plug-in leaves the host's crashes to the host.
void ZKSwitchOffCrashHandler();

/// From now on a crash of this process leaves a report, "zkminidump.dmp" in the temporary folder.
void ZKInstallCrashHandler();

/// Writes the report. Without a crash only the log hears of it.
void ZKWriteCrashReport(const platform::Crash* crash);
