#include "tools/Play/DemoSong.h"

#include "tools/Play/WrittenNotes.h"

#include <cmath>
#include <map>
#include <utility>

namespace {

constexpr int32_t ticksPerBeat = 480;
constexpr int32_t ticksPerBar = 4 * ticksPerBeat;
// A key that is held for long is released before its phrase begins again.
constexpr int32_t longReleaseTicks = ticksPerBeat / 4;

/// A track has the name of the phrase that it plays, and a word for each bar.
struct Track {
    const char* name;
    int32_t velocity;
    int32_t pan; ///< 0 left ... 64 ... 127 right
    const char* bars;
};

// Six rounds of four bars, in A minor, F, C and G, and an end.
constexpr Track tracks[] = {
    {"Soft Beat", 100, 64, ". . . . C2 - - -"},
    {"Full Beat", 110, 64, ". . . . . . . . C2 - - -"},
    {"Dance Beat", 110, 64, ". . . . . . . . . . . . C2 - - - C2 - - - C2 - - -"},
    {"Amen", 50, 64, ". . . . . . . . . . . . . . . . C2 - - - C2 - - -"},
    {"Crash", 70, 64, ". . . . . . . . C2 . . . C2 . . . C2 . . . C2 . . . C2"},
    {"Slow Bass", 110, 64, ". . . . A1 F1 C2 G1"},
    {"Rolling Bass", 110, 64, ". . . . . . . . A1 F1 C2 G1"},
    {"Octave Bass", 90, 64, ". . . . . . . . . . . . A1 F1 C2 G1 A1 F1 C2 G1 A1 F1 C2 G1"},
    {"Arpeggio", 70, 40, "A3 F3 C4 G3 A3 F3 C4 G3 . . . . . . . . A3 F3 C4 G3 A3 F3 C4 G3"},
    {"Ringing Keys", 60, 64, ". . . . . . . . . . . . . . . . . . . . . . . . A1+A2+E3+A3+C4+E4 -"},
    {"Pulse", 60, 88,
     ". . . . A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 "
     "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 "
     "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4"},
    {"Ahh", 38, 64,
     "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 . . . . . . . . . . . . "
     "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4"},
    {"Flute", 115, 56, ". . . . . . . . E5 - - - . . . . E5 - - - E5 - - -"},
    {"Saxophone", 105, 72, ". . . . . . . . . . . . A4 - - - . . . . A4 - - -"},
};

struct TempoChange {
    double bar;
    double quarterNotesPerMinute;
};

std::vector<TempoChange> makeTempos() {
    std::vector<TempoChange> tempos{{0, 96}};
    for (int32_t beat = 1; beat <= 8; ++beat) // faster and faster
        tempos.push_back({10 + beat / 4.0, 96 + beat * 30 / 8.0});
    tempos.push_back({24, 72});
    return tempos;
}

// -- Bytes

std::string makeBytes(int32_t number, int32_t count) {
    std::string bytes;
    while (count-- > 0)
        bytes += static_cast<char>(number >> 8 * count);
    return bytes;
}

/// Seven bits in each byte.
std::string makeDelay(int32_t ticks) {
    std::string bytes(1, static_cast<char>(ticks & 0x7F));
    while (ticks >>= 7)
        bytes.insert(bytes.begin(), static_cast<char>(ticks | 0x80));
    return bytes;
}

std::string makeMeta(int32_t type, const std::string& bytes) {
    return makeBytes(0xFF, 1) + makeBytes(type, 1) + makeDelay(static_cast<int32_t>(bytes.size())) + bytes;
}

/// Of events by their ticks.
std::string makeTrack(const std::multimap<int32_t, std::string>& events) {
    std::string bytes;
    int32_t now = 0;
    for (const auto& [ticks, event] : events)
        bytes += makeDelay(ticks - std::exchange(now, ticks)) + event;
    bytes += makeDelay(0) + makeMeta(0x2F, "");
    return "MTrk" + makeBytes(static_cast<int32_t>(bytes.size()), 4) + bytes;
}

std::string makeConductor() {
    std::multimap<int32_t, std::string> events;
    events.emplace(0, makeMeta(0x03, "Demo Song"));
    for (const TempoChange& tempo : makeTempos())
        events.emplace(
            static_cast<int32_t>(std::lround(tempo.bar * ticksPerBar)),
            makeMeta(0x51, makeBytes(static_cast<int32_t>(std::lround(60e6 / tempo.quarterNotesPerMinute)), 3)));
    return makeTrack(events);
}

std::string makeTrack(const Track& track, int32_t channel) {
    std::multimap<int32_t, std::string> events;
    events.emplace(0, makeMeta(0x03, track.name));
    events.emplace(0, makeBytes(0xB0 | channel, 1) + makeBytes(10, 1) + makeBytes(track.pan, 1));
    const std::vector<WrittenNote> notes = WrittenNote::parse(track.bars);
    for (const WrittenNote& note : notes)
        events.emplace((note.step + note.length) * ticksPerBar - (note.length > 1 ? longReleaseTicks : 0),
                       makeBytes(0x80 | channel, 1) + makeBytes(note.key, 1) + '\0');
    for (const WrittenNote& note : notes)
        events.emplace(note.step * ticksPerBar,
                       makeBytes(0x90 | channel, 1) + makeBytes(note.key, 1) + makeBytes(track.velocity, 1));
    return makeTrack(events);
}

} // namespace

std::string DemoSong::makeFile() {
    constexpr int32_t drumChannel = 9; // where keys are never released
    std::string file = makeConductor();
    int32_t channel = 0;
    for (const Track& track : tracks) {
        channel += channel == drumChannel;
        file += makeTrack(track, channel++);
    }
    return "MThd" + makeBytes(6, 4) + makeBytes(1, 2) + makeBytes(static_cast<int32_t>(std::size(tracks)) + 1, 2) +
           makeBytes(ticksPerBeat, 2) + file;
}
