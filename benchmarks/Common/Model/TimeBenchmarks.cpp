/*
 * Compares two lookups of the model with plain searches in sorted vectors. The first turns times
 * into quarter notes and back, through a time track and through a vector of Tempo entries that
 * makeTimeTrack fills in the same loop. The second finds the nearest note of a key. Both sides get
 * the same numbers, made from a fixed seed.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <algorithm>
#include <random>
#include <vector>

namespace {

/// A map as a program without model objects would have it.
struct Tempo {
    // Entries are sorted by time and by quarterNotes alike, which lets findTempo search by either.
    // Each holds until the next one starts.
    double time;
    double quarterNotes;
    double secondsPerQuarterNote;
};

// Finds the last entry that starts at or before the value. Starts of 0, 2.4 and 4.776 give the
// second entry for 2.4 and for 3. The search skips the first entry, so a value before it still
// gets that entry, and one past the end gets the last. The map must not be empty.
const Tempo& findTempo(const std::vector<Tempo>& map, double value, double Tempo::*start) {
    const auto isBefore = [start](double first, const Tempo& tempo) { return first < tempo.*start; };
    return *(std::upper_bound(map.begin() + 1, map.end(), value, isBefore) - 1);
}

std::vector<double> makeNumbers(int32_t count, double end) {
    // The fixed seed gives the same numbers in each run. The generator yields 32 bits, so dividing
    // by 2 to the 32nd spreads them from 0 up to end.
    std::mt19937 random(1);
    std::vector<double> numbers;
    for (int32_t i = 0; i < count; ++i)
        numbers.push_back(end * random() / 0x1p32);
    return numbers;
}

/// Bars whose tempos all differ, and the same for the peer.
ZKRef<SXTimeTrack> makeTimeTrack(int32_t count, std::vector<Tempo>& map) {
    ZKRef<ZKList> barPositions = ZKNew<ZKList>();
    double start = 0;
    for (int32_t i = 0; i < count; ++i) {
        // Runs from 100 to 149 and begins again, so neighbouring bars differ in tempo, while bar
        // 50 has that of bar 0.
        const double tempo = 100 + i % 50;
        ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
        barPosition->setSignatureTempoAndTime(4, 4, tempo, start);
        barPositions->addObject(barPosition);
        map.push_back({start, 4.0 * i, 60 / tempo});
        // Four quarter notes of 60 / tempo seconds each: the bar at tempo 100 lasts 2.4 s.
        start += 240 / tempo;
    }
    ZKRef<SXTimeTrack> timeTrack = ZKNew<SXTimeTrack>();
    timeTrack->_setBarPositions(barPositions);
    return timeTrack;
}

} // namespace

ZK_COMPARE("find 2000 times among 1000 tempo changes, and go back", 2) {
    ZKPoolScope pool;
    std::vector<Tempo> map;
    const ZKRef<SXTimeTrack> timeTrack = makeTimeTrack(1000, map);
    const std::vector<double> times = makeNumbers(2000, map.back().time);
    compare(
        [&] {
            double sum = 0;
            for (const double time : times)
                sum += timeTrack->getTimeForQuarterNotes(timeTrack->getQuarterNotesForTime(time));
            return sum;
        },
        [&] {
            double sum = 0;
            for (const double time : times) {
                const Tempo& there = findTempo(map, time, &Tempo::time);
                // Time 3 lies 0.6 s into the second bar, whose quarter notes last 60 / 101 s,
                // which makes 4 + 1.01 = 5.01 quarter notes. The way back gives 2.4 + 0.6 = 3
                // again.
                const double quarterNotes = there.quarterNotes + (time - there.time) / there.secondsPerQuarterNote;
                const Tempo& back = findTempo(map, quarterNotes, &Tempo::quarterNotes);
                sum += back.time + (quarterNotes - back.quarterNotes) * back.secondsPerQuarterNote;
            }
            return sum;
        });
}

ZK_COMPARE("find the notes of a key for 2000 pitches", 2) {
    ZKPoolScope pool;
    const ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>()->setNotesPerOctave(12);
    std::vector<float> notes;
    for (int32_t note = 0; note < 128; ++note)
        if (toneScale->isKeyNoteUsedAtIndex(note % 12))
            notes.push_back(static_cast<float>(note) * 100);
    const std::vector<double> pitches = makeNumbers(2000, 12000);
    compare(
        [&] {
            int32_t sum = 0;
            for (const double pitch : pitches)
                sum += toneScale->getNearestUsedKeyNote(static_cast<float>(pitch));
            return sum;
        },
        [&] {
            float sum = 0;
            for (const double pitch : pitches) {
                // Starts at the second note, so that above[-1] exists even for a pitch below the
                // first.
                const auto above = std::lower_bound(notes.begin() + 1, notes.end(), static_cast<float>(pitch));
                // On a tie the lower note wins: between 6000 and 6100, 6050 goes to 6000 and 6051
                // to 6100.
                sum += *above - pitch < pitch - above[-1] ? *above : above[-1];
            }
            return sum;
        });
}
