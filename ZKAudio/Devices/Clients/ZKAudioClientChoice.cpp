#include "ZKAudio/Devices/Clients/ZKAudioClientChoice.h"

#include "ZKAudio/Devices/Clients/ZKBridgeAudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKReWire2AudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKReWireAudioDevice.h"
#include "ZKAudio/Devices/Clients/ZKVstPipeAudioDevice.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

bool isReWireClientAllowed = false;
bool isBridgeClientAllowed = false;
bool isStartedByHost = false;

enum Connection { BridgeConnection, ReWireConnection, NoConnection };

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Audio"); }

ZKAudioClientDialogs* getDialogs() { return ZKAudioClientDialogs::get(); }

bool isReWireHostRunning() { return ZKReWire2AudioDevice::isHostRunning() || ZKReWireAudioDevice::isHostRunning(); }

Connection askForReWire() {
    const int32_t answer = getDialogs()->ask(getDialogs()->getApplicationTitle(), textOf("Running as ReWire Client"),
                                             ZKList::createWithObjects(textOf("Yes"), textOf("No")));
    return answer == 0 ? ReWireConnection : NoConnection;
}

Connection askForConnection() {
    ZKString* question =
        ZKString::createWithFormatString(textOf("How would you like to connect %@ to the running host application."),
                                         getDialogs()->getApplicationTitle());
    const int32_t answer =
        getDialogs()->ask(textOf("Audio IO"), question,
                          ZKList::createWithObjects("SonopticBridge"_zk, "ReWire"_zk, textOf("Don't connect")));
    return answer == 0 ? BridgeConnection : answer == 1 ? ReWireConnection : NoConnection;
}

Connection chooseConnection() {
    if (!ZKAudioClientDialogs::isInstalled() || !ZKAudioClientChoice::isAnyHostRunning())
        return NoConnection;
    if (isReWireClientAllowed && !isBridgeClientAllowed)
        return askForReWire();
    return isStartedByHost || ZKBridgeAudioDevice::isClientRequestedByHost() ? BridgeConnection : askForConnection();
}

} // namespace

void ZKAudioClientChoice::setAllowsReWireClient(bool isAllowed) { isReWireClientAllowed = isAllowed; }
bool ZKAudioClientChoice::allowsReWireClient() { return isReWireClientAllowed; }
void ZKAudioClientChoice::setAllowsBridgeClient(bool isAllowed) { isBridgeClientAllowed = isAllowed; }
bool ZKAudioClientChoice::allowsBridgeClient() { return isBridgeClientAllowed; }

bool ZKAudioClientChoice::isAnyHostRunning() {
    return (isReWireClientAllowed && isReWireHostRunning()) ||
           (isBridgeClientAllowed && (ZKVstPipeAudioDevice::isHostRunning() || ZKBridgeAudioDevice::isHostRunning()));
}

void ZKAudioClientChoice::setStartedByHost(bool isStarted) { isStartedByHost = isStarted; }

ZKRef<ZKAudioDevice> ZKAudioClientChoice::chooseDevice() {
    switch (chooseConnection()) {
    case BridgeConnection:
        if (ZKVstPipeAudioDevice::isHostRunning() && !ZKBridgeAudioDevice::isHostRunning())
            return ZKNew<ZKVstPipeAudioDevice>();
        return ZKNew<ZKBridgeAudioDevice>();
    case ReWireConnection:
        if (ZKReWire2AudioDevice::isHostRunning())
            return ZKNew<ZKReWire2AudioDevice>();
        return ZKNew<ZKReWireAudioDevice>();
    case NoConnection: break;
    }
    return nullptr;
}
