/*
 * Turns clock ticks, MIDI file events, beat stamps or tapped beats into sixteenth notes with time,
 * tempo and signature, of which bar positions are then made. collectBeats walks the events in
 * order and gives a row of beats; the MIDI path computes their times from the tempos, resamples
 * and smooths them, and then places the signatures. mergeWithMap joins a recorded row to the
 * sixteenths the map already has, without changing the map itself.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Processing/ZKAudioTimeEnvironment.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>

// Maps from timing that was recorded or read elsewhere. Every kind of it becomes a row of sixteenth notes first.

namespace {

/// The files tell exactly when tempos change.
constexpr double toleranceForMidiFiles = 0.01;

void takeSignature(const ZKAudioTimeEnvironment* environment, SubBeatEntry& entry) {
    int32_t signatureNum = 0;
    int32_t signatureDenom = 0;
    environment->getTimeSignature(&signatureNum, &signatureDenom);
    if (signatureNum > 0 && signatureDenom > 0) {
        entry.signatureNum = signatureNum;
        entry.signatureDenom = signatureDenom;
    }
}

} // namespace

bool SXTimeTrack::makeBarPositionsFromTimingEvents(ZKList* events, int32_t source, double averageTolerance,
                                                   double spreadTolerance) {
    if (!events || events->getCount() == 0)
        return false;
    SubBeatEntries entries;
    // A source that no case names leaves the row empty. The MIDI case replaces the caller's
    // average tolerance, while the spread tolerance goes through unchanged.
    switch (source) {
    case SXTimingFromClockTicks: entries = getSubBeatEntriesFromClockTicks(events); break;
    case SXTimingFromMidiFile:
        entries = getSubBeatEntriesFromMidiFileEvents(events);
        averageTolerance = toleranceForMidiFiles;
        break;
    case SXTimingFromBeatStamps: entries = getSubBeatEntriesFromBeatStamps(events); break;
    case SXTimingFromBeatSequence: entries = getSubBeatEntriesFromBeatSequence(events, false); break;
    case SXTimingFromTappedBeats: entries = getSubBeatEntriesFromBeatSequence(events, true); break;
    }
    return makeNewBarPositionsFromSubBeatEntries(std::move(entries), averageTolerance, spreadTolerance);
}

// Each entry holds from its beat on: what a file says there reaches the entry made last.
SXTimeTrack::RecordedBeats SXTimeTrack::collectBeats(ZKList* events, bool hasSystemTimes) {
    RecordedBeats recorded;
    SubBeatEntries& beats = recorded.beats;
    SubBeatEntry current;
    // Without system times a beat 0 at 120 in 4/4 stands first, so that a tempo or signature ahead
    // of the first time stamp has an entry to reach. With system times, environments before the
    // first kept beat are passed over.
    if (!hasSystemTimes)
        beats.push_back(current);
    for (ZKObject* event : *events) {
        if (const auto* timeStamp = ZKCast<ZKAudioTimeStamp>(event)) {
            if (!timeStamp->isBeatValid() || (hasSystemTimes && !timeStamp->isSystemTimeValid()) ||
                timeStamp->getBeat() == current.beat)
                continue;
            current.beat = timeStamp->getBeat();
            if (hasSystemTimes)
                current.time = timeStamp->getSystemTime();
            beats.push_back(current);
        } else if (const auto* environment = ZKCast<ZKAudioTimeEnvironment>(event); environment && !beats.empty()) {
            if (environment->isTimeSignatureValid()) {
                takeSignature(environment, current);
                // What was heard before the first signature belongs to it.
                const size_t first = hasSystemTimes && !recorded.hasSignature ? 0 : beats.size() - 1;
                for (size_t i = first; i < beats.size(); ++i)
                    beats[i].takeSignatureOf(current);
                recorded.hasSignature = true;
            }
            if (environment->isTempoValid() && environment->getTempo() > 0)
                beats.back().tempo = current.tempo = environment->getTempo();
        }
    }
    return recorded;
}

SubBeatEntries SXTimeTrack::getSubBeatEntriesFromMidiFileEvents(ZKList* events) const {
    SubBeatEntries beats = collectBeats(events, false).beats;
    // The first beat is at time 0 and the others follow at the tempo of the beat before them: four
    // quarter notes at 120 add 4 * 60 / 120 = 2 seconds.
    for (size_t i = 1; i < beats.size(); ++i)
        beats[i].time = beats[i - 1].time + (beats[i].beat - beats[i - 1].beat) * 60 / beats[i - 1].tempo;
    SubBeatEntries entries = resampleToSubBeats(beats);
    if (entries.empty())
        return entries;
    smoothSubBeatEntries(entries);
    // The beats are needed again, since resampling gives every entry the signature of the first
    // beat. Entries are found there by index as beat * 4, which fits because this row starts at
    // beat 0.
    moveSignaturesToBarLines(beats, entries);
    for (SubBeatEntry& entry : entries)
        entry.time += getFirstBarPosition()->getExternalTime();
    return entries;
}

// Where the map has been worked on, a recording of a part of it takes only that part's place.
SXTimeTrack::MergedTiming SXTimeTrack::mergeWithMap(const SubBeatEntries& recorded) const {
    const double lastBeat = recorded.back().beat;
    // The small addition keeps a beat computed slightly too low, such as 2.2499999, from being cut
    // to index 8 instead of 9.
    MergedTiming merged{.firstIndex = static_cast<size_t>(std::max(4 * recorded.front().beat + 0.001, 0.0)),
                        .oldEntries = getSubBeatEntries(lastBeat + 4)};
    const SubBeatEntries& old = merged.oldEntries;
    SubBeatEntries& entries = merged.entries;
    // A recording from index 0 that runs past the start of the last bar position replaces even a
    // map that the user has worked on.
    merged.isSpliced = _detectionState == SXTimeIsFromUser &&
                       (merged.firstIndex != 0 || lastBeat <= std::trunc(getLastBarPosition()->getStartQuarterNotes()));

    double start = getFirstBarPosition()->getExternalTime();
    if (merged.isSpliced) {
        entries.assign(old.begin(), old.begin() + static_cast<std::ptrdiff_t>(merged.firstIndex));
        start = old[merged.firstIndex].time - recorded.front().time;
    } else {
        // The first tempo goes on back to the start of the map.
        const double interval = recorded[1].time - recorded[0].time;
        const auto count = static_cast<int32_t>(merged.firstIndex);
        for (int32_t i = count; i > 0; --i)
            entries.push_back(recorded.front().movedBy(-i, interval));
        // If the recording begins at index 4 and the interval is 0.125 seconds, the first added
        // entry lands on the map's start and the recording begins 0.5 seconds after it.
        start += count * interval - recorded.front().time;
        for (SubBeatEntry& entry : entries)
            entry.time += start;
    }
    for (SubBeatEntry entry : recorded) {
        entry.time += start;
        entries.push_back(entry);
    }
    if (merged.isSpliced && entries.size() < old.size()) {
        // What follows the recording keeps its own intervals, and moves by as much as the last
        // recorded entry differs from the old one at the same index.
        const double shift = entries.back().time - old[entries.size() - 1].time;
        for (size_t i = entries.size(); i < old.size(); ++i) {
            SubBeatEntry entry = old[i];
            entry.time += shift;
            // The entry before now leads to this one, so its tempo follows from the new distance:
            // 0.125 seconds give 15 / 0.125 = 120. Without a positive distance it keeps its tempo.
            if (entry.time > entries.back().time)
                entries.back().tempo = 15 / (entry.time - entries.back().time);
            entries.push_back(entry);
        }
    }
    return merged;
}
