#include "ZKFoundation/Files/ZKWritingFailure.h"

#include "Platform/AtomicFile.h"
#include "Platform/Errors.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Text/ZKString.h"

#include <system_error>

namespace {

/// 0 for no reason. A missing right or disk shows again when somebody tries to write there; a lack of room does not,
/// but then nothing else has failed since.
int findReason(const std::string& path) {
    const int lastError = platform::lastError();
    if (!platform::AtomicFile(path))
        return platform::lastError();
    for (const std::errc lackOfRoom : {std::errc::no_space_on_device, std::errc::file_too_large, std::errc::io_error})
        if (lastError == static_cast<int>(lackOfRoom))
            return lastError;
    return 0;
}

} // namespace

ZKString* ZKExplainWritingFailure(ZKString* message, ZKFilePath* path) {
    auto* diskPath = ZKCast<ZKWindowsFilePath>(path);
    const int reason = diskPath ? findReason(diskPath->getPlatformPath()) : 0;
    return reason == 0 ? message
                       : ZKString::createWithFormat("%@\n\n%@", message,
                                                    ZKString::createWithUTF8String(platform::errorText(reason)));
}
