#pragma once

#include "ZKFoundation/Text/ZKFormatArgument.h"

/// The one log: to standard output and, when a path is set, to the log file with the date before each entry.
/// Understands the formats of ZKString::createWithFormat, "%@" included.
template <class... Arguments>
void ZKLog(const char* format, const Arguments&... arguments);
void ZKLogOff();
void ZKLogOn();
bool ZKIsLogOn();
ZKFilePath* ZKGetLogFilePath();
void ZKSetLogFilePath(ZKFilePath* path);

/// A fatal error: it is logged and ends the process. Where fatal errors return, each of them is logged.
template <class... Arguments>
void ZKError(const char* format, const Arguments&... arguments);
/// Whether one was reported.
bool ZKHasFatalError();
/// Ends the process, or returns where fatal errors may return.
void ZKHandleFatalError();
/// From now on ZKError returns to its caller, as it must inside a host.
void ZKContinueAfterFatalErrors();
/// Called with the text of the first fatal error, before the process ends.
void ZKSetErrorHook(void (*hook)(const char* message));

void ZKLogWithArguments(const char* format, ZKFormatArguments arguments);
void ZKErrorWithArguments(const char* format, ZKFormatArguments arguments);

template <class... Arguments>
void ZKLog(const char* format, const Arguments&... arguments) {
    if (ZKIsLogOn())
        ZKLogWithArguments(format, {ZKFormatArgument(arguments)...});
}
template <class... Arguments>
void ZKError(const char* format, const Arguments&... arguments) {
    ZKErrorWithArguments(format, {ZKFormatArgument(arguments)...});
}
