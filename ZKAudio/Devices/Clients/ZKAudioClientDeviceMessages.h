#pragma once

#include "ZKAudio/Devices/Clients/ZKHostMessage.h"

#include <string>

class ZKAudioDevice;

// The messages that devices and hosts exchange through a bridge. Each one begins with a header: its kind, its length, 0
// and the version. What is asked of the host is answered with a word.

constexpr uint32_t ZKAudioClientDeviceProtocolVersion = 0x2060009;
constexpr size_t ZKAudioClientDeviceHeaderLength = 16;

/// What the device sends.
enum class ZKAudioClientDeviceMessageKind : uint32_t { Startup = 0, Audio = 1, Request = 2 };

/// What the host is asked to do.
enum class ZKAudioClientDeviceRequest : uint32_t {
    Transport = 1,
    Locate = 2,
    Tempo = 4,
    Cycle = 8,
    TimeSignature = 16,
};

void ZKAudioClientDeviceBeginMessage(ZKHostMessageWriter& message, ZKAudioClientDeviceMessageKind kind, size_t length);
/// When all of the message is there.
void ZKAudioClientDeviceSetMessageLength(ZKHostMessageWriter& message);

/// The word for a message that has come.
void ZKAudioClientDeviceMakeAcknowledge(ZKHostMessageWriter& message, bool isAccepted);
/// The caller adds what belongs to the request.
void ZKAudioClientDeviceMakeRequest(ZKHostMessageWriter& message, ZKAudioClientDeviceRequest request);

/// What a host shows of the system. Texts that are too long for one message are cut.
struct ZKAudioClientDevicePresentation {
    std::vector<std::u16string> trackTitles;
    std::u16string firstText;
    std::u16string secondText;
};
void ZKAudioClientDeviceMakeStartupMessage(ZKHostMessageWriter& message, int32_t outputChannelCount,
                                           const ZKAudioClientDevicePresentation& presentation);
