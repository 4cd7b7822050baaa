/*
 * Replaces the greeting of the Mackie surface with a challenge and its answer. sendConnectionQuery
 * asks the device to report, handleSystemExclusive answers its challenge, and the whole state is
 * sent only once the device has confirmed. Faders, buttons and displays work as inherited.
 */
#include "Common/Application/Surfaces/SXRemoteMixerLogic.h"

#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <array>

ZK_DESCRIBE(SXRemoteMixerLogic);

namespace {

enum Command : uint8_t {
    DeviceQuery = 0x00,
    HostConnectionQuery = 0x01,
    HostConnectionReply = 0x02,
    HostConnectionConfirmation = 0x03,
    HostConnectionError = 0x04,
};

using Code = std::array<uint8_t, 4>;

// As the surface's maker has laid it down.
Code getResponse(std::span<const uint8_t, 4> challenge) {
    // Wider integers let the sums go negative; masking then keeps each byte below 0x80, as system
    // exclusive data requires. A challenge of 1, 2, 3, 4 gives 0x05, 0x05, 0x7B, 0x2F.
    const int32_t a = challenge[0];
    const int32_t b = challenge[1];
    const int32_t c = challenge[2];
    const int32_t d = challenge[3];
    const auto to7Bits = [](int32_t value) { return static_cast<uint8_t>(value & 0x7F); };
    return {to7Bits(a + (b ^ 0x0A) - d), to7Bits(c >> 4 ^ (a + d)), to7Bits((d - c * 4) ^ (a | b)),
            to7Bits(b - c + (0xF0 ^ d * 16))};
}

} // namespace

ZKString* SXRemoteMixerLogic::getConfigurationControllerClassName() { return "SXRemoteMixerLogicCtrl"_zk; }

void SXRemoteMixerLogic::setDefaults() {
    Inherited::setDefaults();
    // isFromSurface compares this byte, and outgoing messages carry it.
    _deviceId = 0x10;
}

void SXRemoteMixerLogic::sendConnectionQuery() {
    const uint8_t query[] = {0xF0, 0x00, 0x00, 0x66, _deviceId, DeviceQuery, 0xF7};
    sendSystemExclusive(query);
}

void SXRemoteMixerLogic::handleSystemExclusive(std::span<const uint8_t> message) {
    constexpr size_t queryLength = 18;
    constexpr size_t resultLength = 14;
    if (!isFromSurface(message))
        return;
    const int32_t command = getCommand(message);
    // The exact length guarantees that the challenge at bytes 13 to 16 is there to be read.
    if (command == HostConnectionQuery && message.size() == queryLength)
        answerHostConnectionQuery(message);
    else if (command == HostConnectionConfirmation && message.size() == resultLength)
        sendWholeState();
    else if (command == HostConnectionError && message.size() == resultLength)
        ZKLog("SXRemoteMixerLogic: Host Connection Error");
}

// The serial number goes back as it came.
void SXRemoteMixerLogic::answerHostConnectionQuery(std::span<const uint8_t> query) {
    constexpr size_t commandIndex = 5;
    constexpr size_t challengeIndex = 13;
    // Starting from a copy keeps header, serial number and end byte; only the command and the four
    // challenge bytes are replaced.
    std::vector<uint8_t> reply(query.begin(), query.end());
    reply[commandIndex] = HostConnectionReply;
    std::ranges::copy(getResponse(query.subspan<challengeIndex, 4>()), reply.begin() + challengeIndex);
    sendSystemExclusive(reply);
}
