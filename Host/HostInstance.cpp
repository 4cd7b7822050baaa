/*
 * Renders a song through one plug-in process, cutting each buffer into parts so that the tempo and
 * the place in the cycle hold throughout a part. The song form of play() makes the cuts,
 * playPart() gathers the messages and the transport of one part, and render() hands them to the
 * process and empties the queue. Packets, transport and held notes are members that these steps
 * share without a lock, so calls of play() must not overlap.
 */
#include "Host/HostInstance.h"

#include "Host/HostException.h"
#include "Host/HostSong.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

// The process gets this host while the members declared after it do not exist yet; the sample rate
// stands before it and is already set.
HostInstance::HostInstance(const PlugInType& type, double sampleRate)
    : _stateId(type.productId), _channelCount(type.channelCount), _sampleRate(sampleRate), _process(type.create(this)) {
    if (!_process)
        throw HostException("The plug-in has no memory for another instance.");
    if (const int32_t error = _process->initialize(); error != 0) {
        // No destructor runs after a constructor that throws, so the process has to go here.
        _process->destroy();
        throw HostException("The plug-in does not start: error " + std::to_string(error) + ".");
    }
}

HostInstance::~HostInstance() { _process->destroy(); }

// -- The audio thread

void HostInstance::play(const HostSong& song, int64_t startFrame, std::span<float* const> channels,
                        int32_t frameCount) {
    const auto findFrame = [&](double quarterNote) {
        return std::llround(song.getSecondsAt(quarterNote) * _sampleRate);
    };
    const int64_t first = _cycle ? findFrame(_cycle->start) : 0;
    // At least one frame, since both ends may round to the same one and the remainder below would
    // then divide by zero.
    const int64_t end =
        _cycle ? std::max<int64_t>(findFrame(_cycle->end), first + 1) : std::numeric_limits<int64_t>::max();
    // A copy, because these pointers move on with each part and the caller's must not.
    _outputs.assign(channels.begin(), channels.end());
    while (frameCount > 0) {
        // Up to the end the song runs straight on, also from before the cycle. In a cycle from 100
        // to 300, frame 750 becomes 100 + 650 % 200 = 150.
        const int64_t frame = startFrame < end ? startFrame : first + (startFrame - first) % (end - first);
        const auto count =
            static_cast<int32_t>(std::min<int64_t>(countFramesOfOneTempo(song, frame, frameCount), end - frame));
        // Goes before playPart(), so that the releases are queued ahead of notes that begin on the
        // same frame and do not cut them off.
        if (_cycle && frame == first)
            releaseHeldNotes();
        playPart(song, frame, _outputs, count);
        for (float*& channel : _outputs)
            channel += count;
        startFrame += count;
        frameCount -= count;
    }
}

/// The plug-in hears of the tempo once a part, and a buffer may last for seconds.
int32_t HostInstance::countFramesOfOneTempo(const HostSong& song, int64_t startFrame, int32_t frameCount) const {
    const auto start = static_cast<double>(startFrame);
    // Rounded up to the first frame that has the new tempo: a change at 48000.5 starts a part at
    // 48001. With no change left this is infinite and the clamp yields frameCount; its lower limit
    // of 1 keeps the loop in play() moving.
    const double end = std::ceil(song.findNextTempo(start / _sampleRate) * _sampleRate);
    return static_cast<int32_t>(std::clamp<double>(end - start, 1, frameCount));
}

/// The song does not end them any more: it has gone elsewhere.
void HostInstance::releaseHeldNotes() {
    // Undoes the index of followNote(): bit 300 is channel 2 and key 44, sent as 0x82, 44.
    for (size_t note = 0; note < _heldNotes.size(); ++note)
        if (_heldNotes[note])
            _packets.push_back(
                {0, 3, {static_cast<uint8_t>(0x80 | note / keyCount), static_cast<uint8_t>(note % keyCount), 0x40}});
    _heldNotes.reset();
}

// A note-on with velocity 0 counts as a release. Keys must be below 128, or the index reaches into
// the next channel.
void HostInstance::followNote(const PlugInMidiPacket& packet) {
    const uint8_t kind = packet.bytes[0] & 0xF0;
    if (kind == 0x80 || kind == 0x90)
        _heldNotes[(packet.bytes[0] & 0x0Fu) * keyCount + packet.bytes[1]] = kind == 0x90 && packet.bytes[2] > 0;
}

void HostInstance::playPart(const HostSong& song, int64_t startFrame, std::span<float* const> channels,
                            int32_t frameCount) {
    const std::vector<HostSong::Message>& messages = song.getMessages();
    const auto findFrame = [&](const HostSong::Message& message) {
        return std::llround(song.getSecondsAt(message.quarterNote) * _sampleRate);
    };
    // The binary search relies on messages sorted by quarter note. One that rounds to the part's
    // end is left to the next part, so none plays twice.
    auto message = std::ranges::lower_bound(messages, startFrame, {}, findFrame);
    for (; message != messages.end() && findFrame(*message) < startFrame + frameCount; ++message) {
        PlugInMidiPacket packet{static_cast<int32_t>(findFrame(*message) - startFrame), message->length, {}};
        std::copy_n(message->bytes, message->length, packet.bytes);
        _packets.push_back(packet);
        followNote(packet);
    }
    // This replaces the whole transport, so what play() and the cycle add must be set again for
    // each part.
    _transport = song.getTransportAt(static_cast<double>(startFrame) / _sampleRate);
    _transport.isPlaying = true;
    if (_cycle) {
        const auto findTick = [&](double quarterNote) {
            return std::llround(quarterNote * _transport.ticksPerQuarterNote);
        };
        _transport.isCycling = true;
        _transport.cycleStartTick = findTick(_cycle->start);
        _transport.cycleEndTick = findTick(_cycle->end);
    }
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
    // Comes after the resize, which may move the samples. All inputs share this one buffer of
    // zeros.
    _inputs.assign(static_cast<size_t>(_channelCount), _silence.data());
    _transport.isOffline = _isOffline;
    _transport.packets = _packets.data();
    _transport.packetCount = static_cast<int32_t>(_packets.size());
    for (float* channel : channels)
        std::fill_n(channel, frameCount, 0.0f);
    _process->render(_inputs.data(), channels.data(), frameCount);
    _packets.clear();
}

// -- The session

std::vector<std::byte> HostInstance::getState() {
    int32_t size = 0;
    // No state and a refusal look the same to the caller: both give an empty result.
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
