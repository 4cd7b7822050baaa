/*
 * Builds, throws, converts and reports failures. The raising functions make an autoreleased
 * ZKException and throw its pointer, so handlers catch ZKException*. At the outer edge,
 * ZKReportCaughtException turns whatever was thrown, C++ exceptions included, into a ZKException
 * and passes it to one handler shared by all threads. The default handler offers failures meant
 * for the user to a hook before it treats them as errors. Reporting works only inside a catch
 * block, since it rethrows the current exception to learn its type.
 */
#include "ZKFoundation/Runtime/ZKException.h"

#include "ZKFoundation/Runtime/ZKCaughtException.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemoryWarning.h"
#include "ZKFoundation/Runtime/ZKThread.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <new>
#include <string_view>

ZK_DESCRIBE(ZKException);

namespace {

// Callers expect these and carry on; a line in the log would only frighten.
constexpr const char* quietNames[] = {
    "ZKKeyValueCodingException",          "ZKSoundFileFormatNotSupportedException",
    "ZKSoundFileCannotReadFileException", "ZKSoundFileCannotOpenFileException",
    "ZKUnsupportedFileFormatException",
};

// These end only what was begun, and their reason is for the user.
constexpr const char* namesForUser[] = {"ZKOutOfMemoryException", "ZKUnreadableFileException"};

std::atomic<bool (*)(ZKString* reason)> outOfMemoryHook{nullptr};

void reportUncaughtException(ZKException* exception) {
    const bool isForUser =
        std::ranges::any_of(namesForUser, [=](const char* name) { return exception->hasName(name); });
    // A std::bad_alloc arrives here with a null reason, so the hook must cope with null. When it
    // answers true, this handler stays in place for the next failure.
    auto* hook = isForUser ? outOfMemoryHook.load() : nullptr;
    if (hook && hook(exception->getReason()))
        return;
    // Whatever follows the first failure says little.
    ZKSetUncaughtExceptionHandler([](ZKException*) {});
    ZKError("Uncaught exception %s, reason: %s", exception->getName(), exception->getReason());
}

// Never null, because the setter replaces null with the default; ZKHandleUncaughtException calls
// it unchecked.
std::atomic<ZKUncaughtExceptionHandler> uncaughtExceptionHandler{reportUncaughtException};

} // namespace

ZKException* ZKException::createWithNameAndReason(ZKString* name, ZKString* reason) {
    ZKRef<ZKException> exception = ZKNew<ZKException>();
    exception->setNameReasonAndUserInfo(name, reason, nullptr);
    return exception.autorelease();
}

void ZKException::setNameReasonAndUserInfo(ZKString* name, ZKString* reason, ZKObject* userInfo) {
    _name = name;
    _reason = reason;
    _userInfo = userInfo;
}

// The throw itself retains nothing: something else, such as the autorelease pool, must hold the
// exception until it is handled. A bare throw in a handler passes the same object on without
// logging it again.
void ZKException::raise() {
    if (std::ranges::none_of(quietNames, [this](const char* name) { return hasName(name); }))
        ZKLog("Realexception %s %s", _name, _reason);
    ZKThread::getCurrentThread()->setRaisedException(this);
    throw this;
}

ZKString* ZKException::getName() { return _name; }

ZKString* ZKException::getReason() { return _reason; }

ZKObject* ZKException::getUserInfo() { return _userInfo; }

void ZKException::log() {
    if (_reason)
        ZKLog("%s: %s", _name, _reason);
    else
        ZKLog("%s", _name);
}

// An exception without a name matches nothing, so raise logs it.
bool ZKException::hasName(const char* name) { return _name && _name->isEqualToCString(name); }

void ZKRaiseExceptionWithName(const char* name) { ZKRaiseExceptionWithName(ZKString::createWithCString(name)); }

void ZKRaiseExceptionWithName(ZKString* name) { ZKException::createWithNameAndReason(name, nullptr)->raise(); }

void ZKRaiseExceptionWithArguments(const char* name, const char* format, ZKFormatArguments arguments) {
    ZKRaiseExceptionWithArguments(ZKString::createWithCString(name), format, arguments);
}

void ZKRaiseExceptionWithArguments(ZKString* name, const char* format, ZKFormatArguments arguments) {
    ZKException::createWithNameAndReason(name, ZKString::createWithFormatAndArguments(format, arguments))->raise();
}

void ZKSetUncaughtExceptionHandler(ZKUncaughtExceptionHandler handler) {
    uncaughtExceptionHandler = handler ? handler : reportUncaughtException;
}

void ZKSetOutOfMemoryHook(bool (*hook)(ZKString* reason)) { outOfMemoryHook = hook; }

void ZKHandleUncaughtException(ZKException* exception) { uncaughtExceptionHandler.load()(exception); }

ZKException* ZKGetCaughtException() {
    try {
        // With no exception being handled, this ends in std::terminate.
        throw;
    } catch (ZKException* exception) {
        return exception;
    } catch (const std::bad_alloc&) {
        // Stands before std::exception, its base, which would otherwise catch it and give it a
        // name that the hook is not asked about.
        return ZKException::createWithNameAndReason("ZKOutOfMemoryException"_zk, nullptr);
    } catch (const std::exception& exception) {
        return ZKException::createWithNameAndReason("ZKSystemException"_zk,
                                                    ZKString::createWithCString(exception.what()));
    } catch (...) {
        return ZKException::createWithNameAndReason("ZKSystemException"_zk,
                                                    "Something was thrown that is no exception."_zk);
    }
}

void ZKReportCaughtException() noexcept {
    try {
        // Holds the exception that ZKGetCaughtException may have made. The try around it matters
        // because a handler that raises would otherwise end the program at noexcept.
        const ZKPoolScope pool;
        ZKHandleUncaughtException(ZKGetCaughtException());
    } catch (...) {
        ZKLog("An exception could not be reported.");
    }
}

// Answers a pointer into the path, not a copy. For "src/a.cpp" the search runs from index 7 down
// to the slash at 3 and answers "a.cpp"; "/a.cpp" comes back whole. The size check keeps the
// subtraction from wrapping.
const char* ZKGetSourceFileName(const char* path) {
    const std::string_view text = path;
    // The first and the last character never count as separators.
    for (size_t i = text.size() < 3 ? 0 : text.size() - 2; i > 0; --i)
        if (text[i] == '/' || text[i] == '\\')
            return path + i + 1;
    return path;
}

// The expression is passed as an argument, not as part of the format, so a percent sign in it does
// no harm.
void ZKRaiseFailedAssertion(const char* expression, const char* file, int line) {
    ZKRaiseException("ZKAssertionException", "Assertion failed in line %d of %s: %s.", line, ZKGetSourceFileName(file),
                     expression);
}

void ZKRaiseNotImplemented(const char* file, int line) {
    ZKRaiseException("ZKNotImplementedException", "Function at line %d not implemented yet in %s.", line,
                     ZKGetSourceFileName(file));
}

void ZKRaiseObsolete(const char* file, int line) {
    ZKRaiseException("ZKFunctionIsObsoleteException", "Function at line %d in %s is obsolete.", line,
                     ZKGetSourceFileName(file));
}
