#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

// Beats that somebody tapped, while the song played or by themselves.

namespace {

/// The map goes on for so long after the last beat that was tapped by itself.
constexpr double timeAfterTaps = 2;

/// Some days of music, in sixteenth notes.
constexpr int32_t longestSequence = 1 << 21;

int32_t countSixteenths(const SubBeatEntry& from, const SubBeatEntry& to) {
    return ZKTruncate(4 * (to.beat - from.beat) + 0.5);
}

SubBeatEntries readBeatsOfSong(ZKList* events) {
    SubBeatEntries beats;
    for (const ZKAudioTimeStamp* stamp : ZKEach<ZKAudioTimeStamp>(events))
        if (stamp->isBeatValid() && stamp->isSongTimeValid())
            beats.push_back({.time = stamp->getSongTime(), .beat = stamp->getBeat()});
    return beats;
}

// They go on from the first one's song time at the pace of the system's clock.
SubBeatEntries readTappedBeats(ZKList* events) {
    SubBeatEntries beats;
    double shift = 0;
    for (const ZKAudioTimeStamp* stamp : ZKEach<ZKAudioTimeStamp>(events)) {
        if (!stamp->isBeatValid() || !stamp->isSystemTimeValid())
            continue;
        if (beats.empty() && stamp->isSongTimeValid())
            shift = stamp->getSongTime() - stamp->getSystemTime();
        beats.push_back({.time = stamp->getSystemTime() + shift, .beat = stamp->getBeat()});
    }
    return beats;
}

SubBeatEntries failForSequence() {
    ZKLog("*** invalid beat sequence! ***");
    return {};
}

} // namespace

// Bars keep their signatures, also where they begin at another time now.
SubBeatEntry SXTimeTrack::makeEntryWithSignature(double time, double beat, double tempo) const {
    const SXBarTimeDefinition* barPosition = getBarPositionForQuarterNotes(beat);
    return {.time = time,
            .beat = beat,
            .tempo = tempo,
            .signatureNum = barPosition->getSignatureNum(),
            .signatureDenom = barPosition->getSignatureDenom()};
}

/// As the map has it. Who taps across bar 1 is in time there, and not where he begins: his tempo may be another one.
double SXTimeTrack::findBeatOfFirstTap(const SubBeatEntries& taps, double step) const {
    const double barOne = getTimeForQuarterNotes(0);
    if (taps.front().time < barOne && taps.back().time > barOne) {
        const auto getDistance = [barOne](const SubBeatEntry& tap) { return std::abs(tap.time - barOne); };
        return -std::ranges::min_element(taps, {}, getDistance)->beat;
    }
    const double grid = std::min(step, 1.0); // half notes may lie on 2 and 4, and a bar of 7/8 begins beside a quarter
    const int32_t gridQuanta = ZKTruncate(grid * SXQuantaPerQuarterNote);
    return SXGetQuarterNotesOfQuanta(getQuantaForTimeAdaptingGrid(taps.front().time, gridQuanta, true));
}

SubBeatEntries SXTimeTrack::getSubBeatEntriesFromBeatSequence(ZKList* events, bool derivesSongTimes) const {
    SubBeatEntries beats = derivesSongTimes ? readTappedBeats(events) : readBeatsOfSong(events);
    if (beats.size() < 2)
        return {};
    const double step = countSixteenths(beats[0], beats[1]) * 0.25;
    if (step <= 0)
        return failForSequence();
    if (!derivesSongTimes) {
        const double start = findBeatOfFirstTap(beats, step);
        for (SubBeatEntry& beat : beats)
            beat.beat += start;
    }
    const SubBeatEntry lastTap = beats.back();
    const SXBarTimeDefinition* lastSection = getLastBarPosition();
    const bool leadsBack = !derivesSongTimes && isBeforeLastSection(lastTap);
    if (leadsBack && !leadBackToMap(beats, step))
        return failForSequence();
    leadToFirstTap(beats, step);

    SubBeatEntries entries;
    for (size_t i = 0; i + 1 < beats.size(); ++i) {
        const int32_t count = countSixteenths(beats[i], beats[i + 1]);
        const double interval = (beats[i + 1].time - beats[i].time) / count;
        if (static_cast<int32_t>(entries.size()) > longestSequence - std::max(count, 0))
            return failForSequence();
        for (int32_t k = 0; k < count; ++k)
            entries.push_back(makeEntryWithSignature(beats[i].time + k * interval, beats[i].beat + 0.25 * k,
                                                     interval > 0 ? 15 / interval : 120));
    }
    // Bar 1 stays where it is, also for who has tapped its upbeat.
    std::erase_if(entries, [](const SubBeatEntry& entry) { return entry.beat < -0.125; });
    const SubBeatEntry& last = beats.back();
    if (derivesSongTimes) {
        goOnWithMap(entries, last, std::max(lastTap.time, lastSection->getExternalTime()) + timeAfterTaps);
    } else if (leadsBack) { // to the second sixteenth of that section, or its tempo would be lost
        const double delay = std::max(last.time - getTimeForQuarterNotes(last.beat), 0.0);
        goOnWithMap(entries, last, getTimeForQuarterNotes(lastSection->getStartQuarterNotes() + 0.25) + delay + 0.001);
    }
    return entries;
}

/// Or on its first beat, which leads to it.
bool SXTimeTrack::isBeforeLastSection(const SubBeatEntry& tap) const {
    return !getBarPositionForTime(tap.time)->isLastBarPosition() ||
           (getBarPositions()->getCount() > 1 && tap.beat <= getLastBarPosition()->getStartQuarterNotes());
}

/// The former map up to one beat before the first tap, which may come earlier or later than that has it.
void SXTimeTrack::leadToFirstTap(SubBeatEntries& taps, double step) const {
    SubBeatEntries leadIn;
    const double firstBeat = taps.front().beat;
    const double lastKept = std::max(firstBeat - std::min(step, 1.0), 0.0);
    for (double beat = 0; beat < firstBeat && beat <= lastKept && leadIn.size() < longestSequence; beat += 0.25)
        leadIn.push_back({.time = getTimeForQuarterNotes(beat), .beat = beat});
    taps.insert(taps.begin(), leadIn.begin(), leadIn.end());
}

/// Likewise by one beat. False when the taps do not lead to where the former map does.
bool SXTimeTrack::leadBackToMap(SubBeatEntries& taps, double step) const {
    const SubBeatEntry last = taps.back();
    const double interval = last.time - taps[taps.size() - 2].time;
    if (std::abs(getTimeForQuarterNotes(last.beat) - last.time) > interval / 2)
        return false;
    const double beat = std::min(last.beat + std::min(step, 1.0), getLastBarPosition()->getStartQuarterNotes());
    const SubBeatEntry next = {.time = getTimeForQuarterNotes(beat), .beat = beat};
    if (countSixteenths(last, next) > 0)
        taps.push_back(next);
    return true;
}

/// From the last beat on, wherever that lies now.
void SXTimeTrack::goOnWithMap(SubBeatEntries& entries, const SubBeatEntry& last, double endTime) const {
    const double shift = last.time - getTimeForQuarterNotes(last.beat);
    double tempo = entries.empty() ? 120 : entries.back().tempo;
    double beat = last.beat;
    for (double time = last.time; time < endTime && entries.size() < longestSequence;) {
        beat += 0.25;
        const double nextTime = getTimeForQuarterNotes(beat) + shift;
        if (nextTime > time)
            tempo = 15 / (nextTime - time);
        entries.push_back(makeEntryWithSignature(time, beat - 0.25, tempo));
        time = nextTime;
    }
}
