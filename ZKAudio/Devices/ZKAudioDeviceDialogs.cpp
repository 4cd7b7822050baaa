#include "ZKAudio/Devices/ZKAudioDeviceDialogs.h"

#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

class LoggedDialogs : public ZKAudioDeviceDialogs {
public:
    void runAlert(ZKString* title, ZKString* message) override { ZKLog("%@: %@", title, message); }
};

ZKAudioDeviceDialogs* currentDialogs = nullptr;

} // namespace

ZKAudioDeviceDialogs& ZKAudioDeviceDialogs::getCurrentDialogs() {
    static LoggedDialogs loggedDialogs;
    return currentDialogs ? *currentDialogs : loggedDialogs;
}

void ZKAudioDeviceDialogs::installDialogs(ZKAudioDeviceDialogs* dialogs) { currentDialogs = dialogs; }
