/*
 * Builds what a host hands to the plug-in: songs, buffers and session states. A song collects MIDI
 * events by tick and writes them as a file, which the host's own reader then parses. A track cuts
 * a rendering into buffers and lets the process be idle after each one; both kinds of play share
 * that loop. A session state is the instrument's own state behind a short header.
 */
#include "SampleSession.h"

#include "tests/Platform/TestFolder.h"

#include <algorithm>
#include <fstream>

namespace {

constexpr int32_t ticksPerQuarterNote = 480;

int32_t getTicks(double quarterNote) { return static_cast<int32_t>(std::lround(quarterNote * ticksPerQuarterNote)); }

// Highest byte first, as MIDI files have it: 480 in two bytes gives 01 E0.
std::string makeBytes(int32_t number, int32_t count) {
    std::string bytes;
    while (count-- > 0)
        bytes += static_cast<char>(number >> 8 * count);
    return bytes;
}

/// Seven bits in each byte.
std::string makeDelay(int32_t ticks) {
    // The last byte has its top bit clear and those before it have it set: 480 gives 83 60. A
    // negative delay would never shift down to zero, so the ticks must not go back.
    std::string bytes(1, static_cast<char>(ticks & 0x7F));
    while (ticks >>= 7)
        bytes.insert(bytes.begin(), static_cast<char>(ticks | 0x80));
    return bytes;
}

} // namespace

// -- Songs

void SampleSong::addTempo(double quarterNote, double quarterNotesPerMinute) {
    // MIDI states a tempo as microseconds per quarter note: 120 gives 500000. Three bytes hold
    // tempos down to about 3.6.
    const auto microseconds = static_cast<int32_t>(std::lround(60e6 / quarterNotesPerMinute));
    _events.emplace(getTicks(quarterNote), "\xFF\x51\x03" + makeBytes(microseconds, 3));
}

void SampleSong::addNote(double quarterNote, double length, int32_t key) {
    // Events at the same tick keep the order in which they were added, so a tempo that shall hold
    // for a note has to be added before it.
    _events.emplace(getTicks(quarterNote), std::string("\x90") + static_cast<char>(key) + '\x7F');
    _events.emplace(getTicks(quarterNote + length), std::string("\x80") + static_cast<char>(key) + '\x40');
}

HostSong SampleSong::read() const {
    std::string track;
    int32_t now = 0;
    // Delays count from the event before: ticks 0, 480 and 720 become 0, 480 and 240. The map is
    // sorted, so none is negative.
    for (const auto& [ticks, event] : _events)
        track += makeDelay(ticks - std::exchange(now, ticks)) + event;
    // The length is given because the text begins with a zero byte and would otherwise be taken as
    // empty.
    track += std::string("\0\xFF\x2F\0", 4);
    const TestFolder folder;
    const std::string path = folder / "song.mid";
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // before it is read. The header announces format 0 and one track.
    std::ofstream(path, std::ios::binary)
        << "MThd" << makeBytes(6, 4) << makeBytes(0, 2) << makeBytes(1, 2) << makeBytes(ticksPerQuarterNote, 2)
        << "MTrk" << makeBytes(static_cast<int32_t>(track.size()), 4) << track;
    return HostSong::read(path);
}

// -- Tracks

template <class Render>
SampleSound SampleTrack::render(int32_t frameCount, int32_t bufferSize, Render&& render) {
    SampleSound sound(static_cast<size_t>(_instance.getChannelCount()),
                      std::vector<float>(static_cast<size_t>(frameCount)));
    for (int32_t frame = 0; frame < frameCount; frame += bufferSize) {
        std::vector<float*> channels;
        for (std::vector<float>& channel : sound)
            channels.push_back(channel.data() + frame);
        // The last buffer may be shorter: 1000 frames in buffers of 512 are 512 and 488.
        render(frame, channels, std::min(bufferSize, frameCount - frame));
        getProcess().idle();
    }
    return sound;
}

SampleSound SampleTrack::play(const HostSong& song, int64_t startFrame, int32_t frameCount, int32_t bufferSize) {
    return render(frameCount, bufferSize, [&](int32_t frame, std::span<float* const> channels, int32_t frames) {
        _instance.play(song, startFrame + frame, channels, frames);
    });
}

SampleSound SampleTrack::play(std::span<const PlugInMidiPacket> packets, int32_t frameCount, int32_t bufferSize) {
    return render(frameCount, bufferSize, [&](int32_t frame, std::span<float* const> channels, int32_t frames) {
        // The packets go with the first buffer only, so their frames have to lie within it.
        _instance.play(frame == 0 ? packets : std::span<const PlugInMidiPacket>(), channels, frames);
    });
}

// -- Sessions

std::vector<std::byte> makeSessionState(const SampleInstrument& instrument) {
    const ZKRef<ZKData> state = instrument->getParameterState();
    const ZKLockedBytes bytes(state);
    std::vector<std::byte> chunk(PlugInProcess::chunkHeaderSize + bytes.size());
    // The size includes the header and is stored lowest byte first: 300 becomes 2C 01 00 00.
    // Whatever else the header has stays zero.
    for (size_t index = 0; index < 4; ++index)
        chunk[index] = static_cast<std::byte>(chunk.size() >> 8 * index);
    std::transform(bytes.begin(), bytes.end(), chunk.begin() + PlugInProcess::chunkHeaderSize,
                   [](auto byte) { return static_cast<std::byte>(byte); });
    return chunk;
}
