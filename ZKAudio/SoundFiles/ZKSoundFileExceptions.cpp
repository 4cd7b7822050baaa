/*
 * Builds the exceptions for sound files that cannot be opened, read or written. All but the one
 * for another kind go through raise, which joins the path and the problem into the reason.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileExceptions.h"

#include "Platform/Errors.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

constexpr const char* formatNotSupported = "ZKSoundFileFormatNotSupportedException";

[[noreturn]] void raise(const char* name, ZKFilePath* path, ZKString* problem) {
    // Without a problem the last system error is the reason, so a caller has to raise before
    // another system call replaces that error.
    if (!problem)
        problem = ZKString::createWithUTF8String(platform::errorText(platform::lastError()));
    // Without a path the reason is the problem alone, otherwise the path, a colon and the problem.
    if (!path)
        ZKRaiseException(name, "%@", problem);
    ZKRaiseException(name, "%@: %@", path->getPosixPath(), problem);
}

} // namespace

void ZKSoundFileRaiseOtherKind() { ZKRaiseExceptionWithName(formatNotSupported); }

void ZKSoundFileRaiseFormatNotSupported(ZKFilePath* path, ZKString* problem) {
    raise(formatNotSupported, path, problem);
}

void ZKSoundFileRaiseCannotOpenFile(ZKFilePath* path) { raise("ZKSoundFileCannotOpenFileException", path, nullptr); }

void ZKSoundFileRaiseCannotReadFile(ZKFilePath* path, ZKString* problem) {
    raise("ZKSoundFileCannotReadFileException", path, problem);
}

void ZKSoundFileRaiseCannotWriteFile(ZKFilePath* path, ZKString* problem) {
    raise("ZKSoundFileCannotWriteFileException", path, problem);
}
