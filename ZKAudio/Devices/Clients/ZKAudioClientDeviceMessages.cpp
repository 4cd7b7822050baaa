#include "ZKAudio/Devices/Clients/ZKAudioClientDeviceMessages.h"

#include "ZKAudio/Devices/Clients/ZKAudioClientDeviceSettings.h"
#include "ZKFoundation/System/ZKProcessBridge.h"

#include <algorithm>

void ZKAudioClientDeviceBeginMessage(ZKHostMessageWriter& message, ZKAudioClientDeviceMessageKind kind, size_t length) {
    message.begin(length);
    message.setUInt32(0, static_cast<uint32_t>(kind));
    message.setUInt32(12, ZKAudioClientDeviceProtocolVersion);
    ZKAudioClientDeviceSetMessageLength(message);
}

void ZKAudioClientDeviceSetMessageLength(ZKHostMessageWriter& message) {
    message.setUInt32(4, static_cast<uint32_t>(message.getLength()));
}

void ZKAudioClientDeviceMakeAcknowledge(ZKHostMessageWriter& message, bool isAccepted) {
    message.begin(4);
    message.setUInt32(0, isAccepted ? 0 : 1);
}

void ZKAudioClientDeviceMakeRequest(ZKHostMessageWriter& message, ZKAudioClientDeviceRequest request) {
    constexpr size_t length = 72;
    ZKAudioClientDeviceBeginMessage(message, ZKAudioClientDeviceMessageKind::Request, length);
    message.setUInt32(16, static_cast<uint32_t>(request));
}

void ZKAudioClientDeviceMakeStartupMessage(ZKHostMessageWriter& message, int32_t outputChannelCount,
                                           const ZKAudioClientDevicePresentation& presentation) {
    constexpr size_t headerLength = 36;
    constexpr uint32_t endMark = 0;
    constexpr size_t mostTracks = 1000;
    const size_t trackCount = std::min(presentation.trackTitles.size(), mostTracks);
    const size_t longestText =
        (ZKProcessBridge::maximumLength - headerLength - sizeof(endMark)) / (trackCount + 2) / 2 - 1;

    const ZKAudioClientDeviceSettings settings = ZKAudioClientDeviceGetSettings();
    ZKAudioClientDeviceBeginMessage(message, ZKAudioClientDeviceMessageKind::Startup, headerLength);
    message.setUInt32(16, static_cast<uint32_t>(settings.preloadCount));
    message.setUInt32(20, static_cast<uint32_t>(outputChannelCount));
    message.setUInt32(24, static_cast<uint32_t>(settings.bufferCount));
    message.setUInt32(28, static_cast<uint32_t>(settings.bufferSize));
    message.setUInt32(32, static_cast<uint32_t>(trackCount));
    const auto addText = [&](std::u16string_view text) { message.addText(text.substr(0, longestText)); };
    std::for_each_n(presentation.trackTitles.begin(), trackCount, addText);
    addText(presentation.firstText);
    addText(presentation.secondText);
    message.addUInt32(endMark);
    ZKAudioClientDeviceSetMessageLength(message);
}
