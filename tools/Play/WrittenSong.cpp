/*
 * Turns a written song into the bytes of a MIDI file: a header, a track with the name and the
 * tempos, then one track for each of the song's. Events are gathered by their absolute ticks in a
 * multimap, which sorts them and keeps those of the same tick in the order they were added. Only
 * makeTrack turns the ticks into delays from one event to the next.
 */
#include "tools/Play/WrittenSong.h"

#include "tools/Play/WrittenNote.h"

#include <cmath>
#include <map>
#include <utility>

namespace {

constexpr int32_t ticksPerBeat = 480;
constexpr int32_t ticksPerBar = 4 * ticksPerBeat;
constexpr int32_t trackName = 0x03; // meta events
constexpr int32_t endOfTrack = 0x2F;
constexpr int32_t setTempo = 0x51;

using Events = std::multimap<int32_t, std::string>; // by their ticks

// The highest byte first, as MIDI files want it: 480 in two bytes is 01 E0.
std::string makeBytes(int32_t number, int32_t count) {
    std::string bytes;
    while (count-- > 0)
        bytes += static_cast<char>(number >> 8 * count);
    return bytes;
}

/// Seven bits in each byte.
std::string makeDelay(int32_t ticks) {
    // The last byte has its top bit clear and those put before it have it set, which tells a
    // reader where the number ends. 480 ticks become 83 60.
    std::string bytes(1, static_cast<char>(ticks & 0x7F));
    while (ticks >>= 7)
        bytes.insert(bytes.begin(), static_cast<char>(ticks | 0x80));
    return bytes;
}

std::string makeMeta(int32_t type, const std::string& bytes) {
    return makeBytes(0xFF, 1) + makeBytes(type, 1) + makeDelay(static_cast<int32_t>(bytes.size())) + bytes;
}

std::string makeTrack(const Events& events) {
    std::string bytes;
    int32_t now = 0;
    // The exchange yields the tick of the event before and stores this one's, so the difference is
    // the delay.
    for (const auto& [ticks, event] : events)
        bytes += makeDelay(ticks - std::exchange(now, ticks)) + event;
    bytes += makeDelay(0) + makeMeta(endOfTrack, "");
    return "MTrk" + makeBytes(static_cast<int32_t>(bytes.size()), 4) + bytes;
}

std::string makeMessage(int32_t status, int32_t data1, int32_t data2) {
    return makeBytes(status, 1) + makeBytes(data1, 1) + makeBytes(data2, 1);
}

std::string makeConductor(const WrittenSong& song) {
    Events events{{0, makeMeta(trackName, song.name)}};
    // A tempo may begin within a bar: 2.5 is tick 4800. The file wants microseconds for a quarter
    // note, so 120 a minute becomes 500000, in three bytes.
    for (const auto& [bar, tempo] : song.tempos)
        events.emplace(static_cast<int32_t>(std::lround(bar * ticksPerBar)),
                       makeMeta(setTempo, makeBytes(static_cast<int32_t>(std::lround(60e6 / tempo)), 3)));
    return makeTrack(events);
}

std::string makeTrack(const WrittenSong::Track& track, int32_t channel) {
    enum Status : int32_t { NoteOff = 0x80, NoteOn = 0x90, ControlChange = 0xB0 };
    constexpr int32_t panController = 10;
    // Added before the notes, so that the pan is set before a note on the same tick begins.
    Events events{{0, makeMeta(trackName, track.name)},
                  {0, makeMessage(ControlChange | channel, panController, track.pan)}};
    constexpr int32_t rest = 3; // ticks, before a key is pressed again or a phrase begins its next round
    const std::vector<WrittenNote> notes = WrittenNote::parse(track.bars);
    // A step is a whole bar here. A note of one bar from the beginning is released at tick 1917,
    // and the same key can be pressed anew at 1920.
    for (const WrittenNote& note : notes)
        events.emplace((note.step + note.length) * ticksPerBar - rest, makeMessage(NoteOff | channel, note.key, 0));
    for (const WrittenNote& note : notes)
        events.emplace(note.step * ticksPerBar, makeMessage(NoteOn | channel, note.key, track.velocity));
    return makeTrack(events);
}

} // namespace

std::string WrittenSong::makeMidiFile() const {
    constexpr int32_t drumChannel = 9;
    // One more for the track with the tempos.
    const auto trackCount = static_cast<int32_t>(tracks.size()) + 1;
    std::string bytes = "MThd" + makeBytes(6, 4) + makeBytes(1, 2) + makeBytes(trackCount, 2) +
                        makeBytes(ticksPerBeat, 2) + makeConductor(*this);
    int32_t channel = 0;
    for (const Track& track : tracks) {
        bytes += makeTrack(track, channel);
        // Steps from 8 to 10, past the drums. Channels end at 15, so a song has room for 15
        // tracks.
        channel += channel + 1 == drumChannel ? 2 : 1;
    }
    return bytes;
}
