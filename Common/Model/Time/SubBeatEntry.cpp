/*
 * Lays beats from arbitrary positions onto an even row of sixteenth notes and puts the times,
 * tempos and signatures of that row in order. resampleToSubBeats makes the row;
 * smoothSubBeatEntries then corrects single times before it computes tempos from them, and
 * moveSignaturesToBarLines takes the changes of signature from the original beats. The functions
 * share no state and work on the rows they are given.
 */
#include "Common/Model/Time/SubBeatEntry.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double quarterNotesPerSixteenth = 0.25;

/// Intervals that differ less are the same.
constexpr double regularRatio = 1.001;

/// Some days of music: more than that is no recording.
constexpr double highestEntryCount = 1 << 21;

bool isRegular(double interval, double other) { return std::max(interval / other, other / interval) < regularRatio; }

/// Seconds a quarter note as a tempo, or the other way round.
double getTempo(double quarterNotes, double seconds, double otherwise) {
    return seconds > 0 ? quarterNotes * 60 / seconds : otherwise;
}

} // namespace

SubBeatEntry SubBeatEntry::movedBy(int32_t sixteenths, double secondsPerSixteenth) const {
    SubBeatEntry moved = *this;
    moved.time += sixteenths * secondsPerSixteenth;
    moved.beat += sixteenths * quarterNotesPerSixteenth;
    return moved;
}

double getLastInterval(const SubBeatEntries& entries) {
    const size_t count = entries.size();
    return count > 1 ? entries[count - 1].time - entries[count - 2].time : 15 / entries.back().tempo;
}

// Neither row may be empty: the target's last entry is the pattern for those added, and the
// source's last signature serves for all beyond its end.
void copySubBeatSignatures(const SubBeatEntries& source, SubBeatEntries& target) {
    const double interval = getLastInterval(target);
    while (target.size() < source.size())
        target.push_back(target.back().movedBy(1, interval));
    for (size_t i = 0; i < target.size(); ++i)
        target[i].takeSignatureOf(source[std::min(i, source.size() - 1)]);
}

// -- From beats to sixteenth notes

SubBeatEntries resampleToSubBeats(const SubBeatEntries& beats) {
    // The comparison is negated so that a distance that is not a number is refused too.
    if (beats.empty() || !((beats.back().beat - beats.front().beat) * 4 < highestEntryCount))
        return {};
    SubBeatEntry entry = beats.front();
    size_t last = 0; // the last beat before the entry
    const double sixteenths = entry.beat * 4;
    if (std::abs(sixteenths - std::round(sixteenths)) >= 1e-6) {
        entry.beat = std::ceil(sixteenths) / 4;
        // Finds the two beats around the first sixteenth. With beats 0.3 at 1 second and 1.3 at
        // 1.5 seconds, the first sixteenth is 0.5, and its time is 1 + 0.5 * 0.2 / 1 = 1.1.
        while (last + 1 < beats.size() && beats[last + 1].beat <= entry.beat)
            ++last;
        if (last + 1 == beats.size())
            return {};
        const SubBeatEntry& before = beats[last];
        const SubBeatEntry& after = beats[last + 1];
        entry.time = before.time + (after.time - before.time) * (entry.beat - before.beat) / (after.beat - before.beat);
    }
    SubBeatEntries entries = {entry};
    // Computes the time from the last beat before the entry at that beat's tempo. The tempo then
    // comes from the real distance to the entry before, and is written there too, because a tempo
    // holds from its entry to the next.
    const auto appendEntry = [&] {
        entry.beat += quarterNotesPerSixteenth;
        while (last + 1 < beats.size() && beats[last + 1].beat < entry.beat)
            ++last;
        entry.time = beats[last].time + (entry.beat - beats[last].beat) * 60 / beats[last].tempo;
        entry.tempo = getTempo(quarterNotesPerSixteenth, entry.time - entries.back().time, entry.tempo);
        entries.back().tempo = entry.tempo;
        entries.push_back(entry);
    };
    while (last + 1 < beats.size())
        appendEntry();
    appendEntry(); // the interval before may still be partly in another tempo, and the last one goes on
    return entries;
}

// -- Smoothing

namespace {

// One that is late makes the interval before it longer and the one after it shorter.
void correctSingleOffsets(SubBeatEntries& entries) {
    const auto getInterval = [&](size_t i) { return entries[i + 1].time - entries[i].time; };
    const auto isRegularBefore = [&](size_t i) {
        for (size_t j = i - 7; j < i - 3; ++j)
            if (!isRegular(getInterval(j), getInterval(j + 1)))
                return false;
        return true;
    };
    double next = getInterval(entries.size() - 2);
    int32_t regularCount = 0;
    for (size_t i = entries.size() - 3; i > 0; --i) {
        const double interval = getInterval(i);
        if (isRegular(interval, next)) {
            ++regularCount;
        } else {
            // At least six regular comparisons must follow and four must precede, so that a real
            // change of tempo is not taken for a slip. The check before reads back to interval i -
            // 7, hence the bound on i.
            if (regularCount > 5 && i > 6 && isRegularBefore(i)) {
                // The time is estimated from both sides. With neighbours at 1.0 and 1.2, an entry
                // at 1.13 and regular intervals of 0.1, both estimates are 1.1, and the entry
                // moves there.
                const double expected = entries[i + 1].time - next;
                const double start = entries[i - 1].time + getInterval(i - 7);
                if (std::abs(expected - start) < std::abs(entries[i].time - start))
                    entries[i].time = expected;
            }
            regularCount = 0;
        }
        next = interval;
    }
}

} // namespace

void smoothSubBeatEntries(SubBeatEntries& entries) {
    // The loop inside counts down from size - 3 without a sign, so short rows must not reach it.
    if (entries.size() > 8)
        correctSingleOffsets(entries);
    double tempo = 120;
    for (size_t i = 0; i + 1 < entries.size(); ++i) {
        tempo = getTempo(entries[i + 1].beat - entries[i].beat, entries[i + 1].time - entries[i].time, tempo);
        entries[i].tempo = tempo;
    }
    if (!entries.empty())
        entries.back().tempo = tempo;
}

// -- Signatures

void moveSignaturesToBarLines(const SubBeatEntries& source, SubBeatEntries& entries) {
    SubBeatEntry current = source.front();
    size_t barLine = 0;
    for (const SubBeatEntry& change : source) {
        if (change.hasSignatureOf(current))
            continue;
        const auto bar = static_cast<size_t>(std::max(current.getSixteenthsPerBar(), 1));
        const auto position = static_cast<size_t>(std::max(change.beat * 4, 0.0));
        const size_t sinceBarLine = std::max(position, barLine) - barLine;
        // In 4/4 a bar has 16 sixteenths. A change at beat 7.5 is at 30, 14 into its bar and thus
        // more than 12, so it goes to 32; one at beat 6 is 8 into the bar and goes back to 16.
        const bool isLate = static_cast<double>(sinceBarLine % bar) > 0.75 * static_cast<double>(bar);
        barLine += (sinceBarLine / bar + (isLate ? 1 : 0)) * bar;
        current = change;
        // Writes to the end of the row; a later change overwrites its part, and its bars are
        // counted from this bar line.
        for (size_t i = barLine; i < entries.size(); ++i)
            entries[i].takeSignatureOf(current);
    }
}
