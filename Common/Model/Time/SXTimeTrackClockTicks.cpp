/*
 * Derives a tempo map, as sub-beat entries, from the arrival times of MIDI clock ticks. The times
 * are smoothed against their neighbours, given beats and tempos, resampled to sub-beats, smoothed
 * again and evened out at both ends. Merging with the existing map then brings in its signatures.
 * Too few ticks or entries give an empty result.
 */
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <array>

// Ticks of a MIDI clock. Each may be some milliseconds late.

namespace {

constexpr double ticksPerQuarterNote = 24;
constexpr size_t fewestTicks = 48;

/// So many ticks on each side say when a tick was.
constexpr size_t neighbourCount = 6;

/// The ends of a recording have fewer neighbours: their tempo comes from so many sixteenth notes, and goes to this
/// many.
constexpr size_t edgeCount = 9;
constexpr size_t correctedCount = 5;

// Takes the median of the tick's own time and 36 interpolations, so that a few late ticks hardly
// count. The caller must leave six ticks on each side of the index.
double estimateTime(const std::vector<double>& times, size_t index) {
    std::array<double, neighbourCount * neighbourCount + 1> estimates;
    size_t count = 0;
    estimates[count++] = times[index];
    for (size_t before = 1; before <= neighbourCount; ++before)
        for (size_t after = 1; after <= neighbourCount; ++after) {
            const double start = times[index - before];
            // With 2 ticks before and 4 after, the tick lies a third of the way: between 10 and
            // 10.12 seconds that is 10.04.
            const double share = static_cast<double>(before) / static_cast<double>(before + after);
            estimates[count++] = start + (times[index + after] - start) * share;
        }
    std::ranges::nth_element(estimates, estimates.begin() + estimates.size() / 2);
    return estimates[estimates.size() / 2];
}

std::vector<double> smoothTicks(const std::vector<double>& times) {
    std::vector<double> smooth = times;
    // Reads the raw times throughout, so no correction feeds the next. The first and last six
    // ticks stay as they came.
    for (size_t i = neighbourCount; i + neighbourCount < times.size(); ++i)
        smooth[i] = estimateTime(times, i);
    return smooth;
}

SubBeatEntries makeTickEntries(const std::vector<double>& times, double firstBeat) {
    SubBeatEntries ticks;
    SubBeatEntry tick;
    for (size_t i = 0; i < times.size(); ++i) {
        tick.time = times[i];
        tick.beat = firstBeat + static_cast<double>(i) / ticksPerQuarterNote;
        // 60 / 24 is 2.5, so ticks 0.025 seconds apart give a tempo of 100. The last tick, and one
        // whose successor is not later, keep the tempo of the tick before, because the same entry
        // is reused.
        if (i + 1 < times.size() && times[i + 1] > times[i])
            tick.tempo = 60 / ticksPerQuarterNote / (times[i + 1] - times[i]);
        ticks.push_back(tick);
    }
    return ticks;
}

double getMedianTempo(std::span<const SubBeatEntry, edgeCount> entries) {
    std::array<double, edgeCount> tempos;
    std::ranges::transform(entries, tempos.begin(), &SubBeatEntry::tempo);
    std::ranges::nth_element(tempos, tempos.begin() + edgeCount / 2);
    return tempos[edgeCount / 2];
}

void makeEdgesRegular(SubBeatEntries& entries) {
    // Both medians are taken before anything is written, since the two spans overlap in a short
    // recording; with nine entries they are the same.
    const double firstTempo = getMedianTempo(std::span(entries).first<edgeCount>());
    const double lastTempo = getMedianTempo(std::span(entries).last<edgeCount>());
    // Runs outwards from the first entry that stays, because each time hangs on the one after it.
    // A sixteenth note lasts 15 / tempo seconds, 0.125 at 120.
    for (size_t i = correctedCount; i > 0; --i) {
        entries[i - 1].tempo = firstTempo;
        entries[i - 1].time = entries[i].time - 15 / firstTempo;
    }
    // A tempo holds for the step that follows its entry, so it goes to the entry before the
    // corrected time. That leaves the last entry for after the loop.
    for (size_t i = entries.size() - correctedCount; i < entries.size(); ++i) {
        entries[i - 1].tempo = lastTempo;
        entries[i].time = entries[i - 1].time + 15 / lastTempo;
    }
    entries.back().tempo = lastTempo;
}

} // namespace

SubBeatEntries SXTimeTrack::getSubBeatEntriesFromClockTicks(ZKList* events) const {
    std::vector<double> times;
    const ZKAudioTimeStamp* firstWithBeat = nullptr;
    for (const ZKAudioTimeStamp* tick : ZKEach<ZKAudioTimeStamp>(events)) {
        if (tick->isSystemTimeValid())
            times.push_back(tick->getSystemTime());
        if (!firstWithBeat && tick->isBeatValid())
            firstWithBeat = tick;
    }
    if (times.size() < fewestTicks)
        return {};
    // Without a valid beat, or with a negative one, counting starts at 0.
    const double firstBeat = firstWithBeat ? std::max(firstWithBeat->getBeat(), 0.0) : 0;
    SubBeatEntries entries = resampleToSubBeats(makeTickEntries(smoothTicks(times), firstBeat));
    // makeEdgesRegular() takes spans of nine entries from both ends, so fewer must not reach it.
    if (entries.size() < edgeCount)
        return {};
    smoothSubBeatEntries(entries);
    makeEdgesRegular(entries);

    // A clock has no signatures: those of the map stay.
    MergedTiming merged = mergeWithMap(entries);
    copySubBeatSignatures(merged.oldEntries, merged.entries);
    return std::move(merged.entries);
}
