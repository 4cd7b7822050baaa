#include "Common/Model/Time/SXTimeTrack.h"

#include <algorithm>
#include <array>
#include <cmath>

// Beats that a synchronising host told during playback, with the system's time. They come unevenly, and the host may
// have jumped.

namespace {

/// With fewer of them there is no telling what is regular.
constexpr size_t fewestStamps = 50;

/// So many stamps on each side of a sixteenth note say when it was.
constexpr size_t neighbourCount = 5;

/// Some days of music.
constexpr double longestRecording = 1 << 19; // quarter notes

// A host that cycles goes back. The second half of a recording ends there.
SubBeatEntries removeJumps(const SubBeatEntries& beats) {
    SubBeatEntries kept;
    for (size_t i = 1; i < beats.size(); ++i) {
        if (beats[i].beat > beats[i - 1].beat)
            kept.push_back(beats[i]);
        else if (i > beats.size() / 2)
            break;
    }
    return kept;
}

// The stretch around the middle in which no stamp is much too early or much too late; empty when it is too short.
SubBeatEntries getRegularMiddle(const SubBeatEntries& beats) {
    if (beats.size() < fewestStamps)
        return {};
    const auto getSlope = [&](size_t i) {
        return (beats[i + 1].beat - beats[i].beat) / (beats[i + 1].time - beats[i].time);
    };
    const auto isOutlier = [&](size_t i) {
        const double usual = (getSlope(i - 1) + getSlope(i + 1)) / 2;
        return getSlope(i) < usual / 2 || getSlope(i) > usual * 2;
    };
    const size_t middle = beats.size() / 2;
    size_t end = middle;
    while (end < beats.size() - 2 && !isOutlier(end))
        ++end;
    if (end == beats.size() - 2)
        ++end;
    size_t start = middle + 1;
    while (start > 1 && !isOutlier(start - 1))
        --start;
    if (start == 1)
        start = 0;
    if (end < start + fewestStamps + 1)
        return {};
    return {beats.begin() + static_cast<std::ptrdiff_t>(start), beats.begin() + static_cast<std::ptrdiff_t>(end)};
}

// Of several estimates the one in the middle: single stamps may be late.
double estimateTime(const SubBeatEntries& stamps, size_t index, double beat) {
    std::array<double, neighbourCount> times;
    for (size_t i = 0; i < neighbourCount; ++i) {
        const SubBeatEntry& before = stamps[index - i];
        const SubBeatEntry& after = stamps[index + 1 + i];
        times[i] = before.time + (after.time - before.time) * (beat - before.beat) / (after.beat - before.beat);
    }
    std::ranges::nth_element(times, times.begin() + neighbourCount / 2);
    return times[neighbourCount / 2];
}

SubBeatEntries getSixteenthNotes(const SubBeatEntries& stamps) {
    SubBeatEntries entries;
    size_t index = neighbourCount - 1;
    const double lastBeat = stamps.back().beat;
    double beat = stamps[index].beat < 0 ? 0 : (std::floor(stamps[index].beat * 4) + 1) / 4;
    for (; beat < lastBeat && lastBeat - beat < longestRecording; beat += 0.25) {
        while (index + neighbourCount + 1 < stamps.size() && stamps[index + 1].beat <= beat)
            ++index;
        if (index + neighbourCount >= stamps.size())
            break;
        SubBeatEntry entry = stamps[index + 1];
        entry.time = estimateTime(stamps, index, beat);
        entry.beat = beat;
        entries.push_back(entry);
    }
    return entries;
}

// With the first interval before the first entry.
void beginOnQuarterNote(SubBeatEntries& entries) {
    const double interval = entries[1].time - entries[0].time;
    const int32_t sixteenths = static_cast<int32_t>(entries.front().beat * 4 + 0.001) % 4;
    for (int32_t i = 0; i < sixteenths; ++i)
        entries.insert(entries.begin(), entries.front().movedBy(-1, interval));
}

} // namespace

SubBeatEntries SXTimeTrack::getSubBeatEntriesFromBeatStamps(ZKList* events) const {
    const RecordedBeats recorded = collectBeats(events, true);
    const SubBeatEntries stamps = getRegularMiddle(removeJumps(recorded.beats));
    SubBeatEntries entries = stamps.empty() ? stamps : getSixteenthNotes(stamps);
    if (entries.size() < 2)
        return {};
    smoothSubBeatEntries(entries);
    beginOnQuarterNote(entries);

    MergedTiming merged = mergeWithMap(entries);
    smoothSubBeatEntries(merged.entries);
    if (recorded.hasSignature)
        takeRecordedSignatures(entries, merged);
    moveSignaturesToBarLines(merged.oldEntries, merged.entries);
    return std::move(merged.entries);
}

// The recording tells the signatures of what it covers, and of the map before it unless that is longer than a bar.
void SXTimeTrack::takeRecordedSignatures(const SubBeatEntries& recorded, MergedTiming& merged) {
    SubBeatEntries& signatures = merged.oldEntries;
    const size_t first = merged.firstIndex;
    const auto bar =
        static_cast<size_t>(std::max(signatures.front().getSixteenthsPerBar(), recorded.front().getSixteenthsPerBar()));
    const size_t start = merged.isSpliced && first > bar ? first : 0;
    const size_t end = merged.isSpliced ? std::min(first + recorded.size(), signatures.size()) : signatures.size();
    for (size_t i = start; i < end; ++i)
        signatures[i].takeSignatureOf(recorded[std::clamp(i, first, first + recorded.size() - 1) - first]);
}
