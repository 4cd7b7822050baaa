#include "Host/HostInstance.h"

#include "Host/HostException.h"
#include "Host/HostSong.h"

#include <algorithm>
#include <cmath>
#include <cstring>

HostInstance::HostInstance(const PlugInType& type, double sampleRate)
    : _stateId(type.productId), _channelCount(type.channelCount), _sampleRate(sampleRate), _process(type.create(this)) {
    if (!_process)
        throw HostException("The plug-in has no memory for another instance.");
    if (const int32_t error = _process->initialize(); error != 0) {
        _process->destroy();
        throw HostException("The plug-in does not start: error " + std::to_string(error) + ".");
    }
}

HostInstance::~HostInstance() { _process->destroy(); }

// -- The audio thread

void HostInstance::play(const HostSong& song, int64_t startFrame, std::span<float* const> channels,
                        int32_t frameCount) {
    const std::vector<HostSong::Message>& messages = song.getMessages();
    const auto findFrame = [&](const HostSong::Message& message) {
        return std::llround(song.getSecondsAt(message.quarterNote) * _sampleRate);
    };
    auto message = std::ranges::lower_bound(messages, startFrame, {}, findFrame);
    _packets.clear();
    for (; message != messages.end() && findFrame(*message) < startFrame + frameCount; ++message) {
        PlugInMidiPacket packet{static_cast<int32_t>(findFrame(*message) - startFrame), message->length, {}};
        std::copy_n(message->bytes, message->length, packet.bytes);
        _packets.push_back(packet);
    }
    _transport = song.getTransportAt(static_cast<double>(startFrame) / _sampleRate);
    _transport.isPlaying = true;
    render(channels, frameCount);
}

void HostInstance::play(std::span<const PlugInMidiPacket> packets, std::span<float* const> channels,
                        int32_t frameCount) {
    _packets.assign(packets.begin(), packets.end());
    _transport.isPlaying = false;
    render(channels, frameCount);
}

void HostInstance::render(std::span<float* const> channels, int32_t frameCount) {
    _silence.resize(std::max(_silence.size(), static_cast<size_t>(frameCount)));
    _inputs.assign(static_cast<size_t>(_channelCount), _silence.data());
    _transport.isOffline = _isOffline;
    _transport.packets = _packets.data();
    _transport.packetCount = static_cast<int32_t>(_packets.size());
    for (float* channel : channels)
        std::fill_n(channel, frameCount, 0.0f);
    _process->render(_inputs.data(), channels.data(), frameCount);
}

// -- The session

std::vector<std::byte> HostInstance::getState() {
    int32_t size = 0;
    if (_process->getChunkSize(_stateId, &size) != 0 || size <= 0)
        return {};
    std::vector<std::byte> state(static_cast<size_t>(size));
    if (_process->getChunk(_stateId, state.data(), size) != 0)
        return {};
    return state;
}

bool HostInstance::setState(std::span<const std::byte> state) {
    return _process->setChunk(_stateId, state.data(), static_cast<int32_t>(state.size())) == 0;
}
