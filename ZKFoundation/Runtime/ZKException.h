#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Text/ZKFormatArgument.h"

/// A failure with a name, by which handlers tell failures apart, and a reason for people to read.
///
///     try {
///         ...
///     } catch (ZKException* exception) {
///         if (!exception->hasName("ZKCodingException")) throw;
///         ...
///     }
///
/// The exception is autoreleased: a handler that keeps it longer retains it.
class ZKException : public ZKObject {
    ZK_OBJECT(ZKException, ZKObject)
public:
    static ZKException* createWithNameAndReason(ZKString* name, ZKString* reason);

    virtual void setNameReasonAndUserInfo(ZKString* name, ZKString* reason, ZKObject* userInfo);
    [[noreturn]] void raise();
    virtual ZKString* getName();
    virtual ZKString* getReason();
    virtual ZKObject* getUserInfo();
    virtual void log();

    bool hasName(const char* name);

private:
    ZKRef<ZKString> _name;
    ZKRef<ZKString> _reason;
    ZKRef<ZKObject> _userInfo;
};

[[noreturn]] void ZKRaiseExceptionWithName(const char* name);
[[noreturn]] void ZKRaiseExceptionWithName(ZKString* name);
[[noreturn]] void ZKRaiseExceptionWithArguments(const char* name, const char* format, ZKFormatArguments arguments);
[[noreturn]] void ZKRaiseExceptionWithArguments(ZKString* name, const char* format, ZKFormatArguments arguments);

/// Formats the reason like ZKString::createWithFormat.
template <class Name, class... Arguments>
[[noreturn]] void ZKRaiseException(Name name, const char* format, const Arguments&... arguments) {
    ZKRaiseExceptionWithArguments(name, format, {ZKFormatArgument(arguments)...});
}

/// Called with an exception that no handler caught, by the outermost ZKEnter. The first one is a fatal error; null
/// puts that handler back.
using ZKUncaughtExceptionHandler = void (*)(ZKException* exception);
void ZKSetUncaughtExceptionHandler(ZKUncaughtExceptionHandler handler);
void ZKHandleUncaughtException(ZKException* exception);

/// Reports what travelled through the outermost frame; called inside a catch block.
void ZKReportCaughtException() noexcept;

/// For releases and destructors, where nobody can catch: what the call raises is reported like any exception that
/// nobody caught.
template <class Call>
void ZKCallWithoutRaising(Call&& call) noexcept {
    try {
        call();
    } catch (...) {
        ZKReportCaughtException();
    }
}

/// The last component of a source path.
const char* ZKGetSourceFileName(const char* path);

[[noreturn]] void ZKRaiseFailedAssertion(const char* expression, const char* file, int line);
[[noreturn]] void ZKRaiseNotImplemented(const char* file, int line);
[[noreturn]] void ZKRaiseObsolete(const char* file, int line);

/// Raises ZKAssertionException, naming the expression, unless it holds.
#define ZKAssert(expression) ((expression) ? void() : ZKRaiseFailedAssertion(#expression, __FILE__, __LINE__))
/// The same where the message names something else than the condition as the source writes it.
#define ZKAssertNamed(expression, text) ((expression) ? void() : ZKRaiseFailedAssertion(text, __FILE__, __LINE__))
#define ZKNotImplemented() ZKRaiseNotImplemented(__FILE__, __LINE__)
#define ZKObsolete() ZKRaiseObsolete(__FILE__, __LINE__)
