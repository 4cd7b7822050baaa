#include "Common/Model/Detection/SXTempoDetection.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double longestLoop = 30; // seconds

/// How far onsets lie from the sixteenths of a tempo on average, in sixteenths. Strong ones count more.
double getDistanceFromGrid(const SXSeparations& onsets, double quarterNotesPerMinute, double firstBeat) {
    const double sixteenthsPerSecond = quarterNotesPerMinute / 60 * 4;
    double distance = 0;
    double weight = 0;
    for (const ZKRef<SXRawNoteSeparation>& onset : onsets) {
        const double place = (onset->getTime() - firstBeat) * sixteenthsPerSecond;
        distance += std::abs(place - std::round(place)) * onset->getStrength();
        weight += onset->getStrength();
    }
    return weight > 0 ? distance / weight : 0.5;
}

/// A tempo, and the onsets that tell it.
struct HeardTempo {
    std::optional<SXDetectedTempo> tempo;
    SXSeparations onsets;
    double distance = 0.5; ///< of the onsets from its sixteenths
};

/// Onsets that have nothing to do with a grid lie a quarter of its step away, more or less, and the fewer they are, the
/// more that varies by chance.
bool keepGrid(const SXSeparations& onsets, double quarterNotesPerMinute, double firstBeat) {
    constexpr double chance = 0.72; // five times the deviation of a single one
    return getDistanceFromGrid(onsets, quarterNotesPerMinute, firstBeat) <
           0.25 - chance / std::sqrt(static_cast<double>(onsets.size()));
}

/// An onset where each tonal note begins, all of them alike.
SXSeparations makeOnsetsOfNotes(ZKList* notes) {
    SXSeparations onsets;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!note->isNonTonal()) {
            onsets.push_back(SXRawNoteSeparation::create(note->getTimeAnchorInSourceWave(), 1, SXLowBandSeparation));
            onsets.back()->getMeasures().fill(1);
        }
    return onsets;
}

/// The tempo at which a sound has a whole number of beats, if it is nearly the detected one and the onsets keep it as
/// well, though they may all sound a little late: 0 for none. A sound that begins between its beats is no loop.
float getTempoOfWholeBeats(const HeardTempo& heard, double duration) {
    constexpr double leastBeatCount = 3;
    constexpr double greatestChange = 0.01;
    constexpr double tolerance = 0.05;       // in sixteenths
    constexpr double greatestLateness = 0.1; // seconds
    constexpr double greatestOffset = 0.2;   // in beats
    const auto [detectedTempo, firstBeat] = *heard.tempo;
    const double beatCount = std::round(duration * detectedTempo / 60);
    const double tempo = 60 * beatCount / duration;
    if (beatCount < leastBeatCount || std::abs(tempo / detectedTempo - 1) > greatestChange)
        return 0;
    const bool isLate = heard.onsets.front()->getTime() > greatestLateness;
    if (isLate && std::abs(firstBeat) * detectedTempo / 60 > greatestOffset)
        return 0;
    const double lateness = firstBeat > 0 && firstBeat < greatestLateness ? firstBeat : 0;
    const double distance =
        std::min(getDistanceFromGrid(heard.onsets, tempo, 0), getDistanceFromGrid(heard.onsets, tempo, lateness));
    return distance <= heard.distance + tolerance ? static_cast<float>(tempo) : 0;
}

/// How many of the beats have an onset, from 0 to 1.
double getShareOfBeats(const SXSeparations& onsets, double quarterNotesPerMinute, double duration) {
    constexpr double tolerance = 0.1; // in beats
    const double beatsPerSecond = quarterNotesPerMinute / 60;
    const int count = std::max(static_cast<int>(std::round(duration * beatsPerSecond)), 1);
    int found = 0;
    for (int beat = 0; beat < count; ++beat)
        found += std::ranges::any_of(onsets, [&](const ZKRef<SXRawNoteSeparation>& onset) {
            return std::abs(onset->getTime() * beatsPerSecond - beat) < tolerance;
        });
    return static_cast<double>(found) / count;
}

/// Triplets are heard as sixteenths of 3/4 of their tempo, or as eighths of 3/2. But there fewer beats have an onset.
bool isInTriplets(const HeardTempo& heard, double tempo, double duration) {
    constexpr double greatestDistance = 0.15; // in steps of a triplet
    constexpr double tolerance = 0.1;
    return getDistanceFromGrid(heard.onsets, tempo * 3 / 4, 0) <=
               std::min(greatestDistance, heard.distance + tolerance) &&
           getShareOfBeats(heard.onsets, tempo, duration) >
               getShareOfBeats(heard.onsets, heard.tempo->quarterNotesPerMinute, duration);
}

HeardTempo hear(const SXSourceWave& sound, const SXSeparations& onsets) {
    HeardTempo heard{.tempo = detectTempo(onsets, sound.getDuration(), sound.getFrameCount(), sound.getFrameRate()),
                     .onsets = onsets};
    if (heard.tempo)
        heard.distance = getDistanceFromGrid(onsets, heard.tempo->quarterNotesPerMinute, heard.tempo->firstBeat);
    return heard;
}

/// Notes that are bowed, blown or sung softly have no attacks. What the onsets are then keeps no tempo, but the notes
/// themselves do.
HeardTempo hearTempo(const SXSourceWave& sound) {
    constexpr double distanceWithoutTempo = 0.15;
    constexpr double clearlyNearer = 0.6;
    constexpr size_t leastNoteCount = 4;
    HeardTempo heard = hear(sound, getSeparationsOfList(sound.getOnsets()));
    if (heard.distance > distanceWithoutTempo)
        if (const SXSeparations starts = makeOnsetsOfNotes(sound.getNotes()); starts.size() >= leastNoteCount)
            if (HeardTempo played = hear(sound, starts); played.distance < clearlyNearer * heard.distance)
                return played;
    return heard;
}

/// A short sound whose length nearly is a whole number of beats was cut as a loop, unless it was only played so long,
/// and its onsets leave those beats. So was one whose onsets lie on the beats of its length, and better than on those
/// detected. Onsets that have nothing to do with a grid lie a quarter of its step away.
void fitToLength(HeardTempo& heard, double duration, float loopTempo) {
    constexpr double greatestDistance = 0.15;
    constexpr double tolerance = 0.1;
    const float ratio = loopTempo / heard.tempo->quarterNotesPerMinute;
    const auto isAbout = [&](float other) { return std::max(ratio / other, other / ratio) < 1.02f; };
    const double distance = getDistanceFromGrid(heard.onsets, loopTempo, 0);
    const auto keepsTempoOfLength = [&] { // though its notes may all sound a little late
        return std::min(distance, getDistanceFromGrid(heard.onsets, loopTempo, heard.tempo->firstBeat)) <=
               heard.distance + tolerance;
    };
    const bool isOnBeatsOfLength = distance < greatestDistance && distance < heard.distance;
    const bool isCutOnBeats = isAbout(1) ? keepsTempoOfLength() : !isAbout(0.5f) && !isAbout(2) && isOnBeatsOfLength;
    const bool mayBeInTriplets = isAbout(2 / 3.0F) || isAbout(4 / 3.0F);
    if (isCutOnBeats || (mayBeInTriplets && isInTriplets(heard, loopTempo, duration)))
        heard.tempo = {std::trunc(loopTempo * 10 + 0.5f) / 10, 0};
    else if (const float tempo = getTempoOfWholeBeats(heard, duration); tempo > 0)
        heard.tempo = {tempo, 0};
}

} // namespace

void SXSourceWave::detectTempoFromOnsets() {
    HeardTempo heard = hearTempo(*this);
    if (!heard.tempo)
        return;
    if (_duration <= longestLoop)
        fitToLength(heard, _duration, getTempoFromLength());

    const auto [tempo, firstBeat] = *heard.tempo;
    const ZKRef<SXBarTimeDefinition> definition = ZKNew<SXBarTimeDefinition>();
    definition->_setSignatureNum(4);
    definition->_setSignatureDenom(4);
    definition->_setTempo(std::clamp<double>(tempo, SXLowestTempo, SXHighestTempo));
    definition->_setExternalTime(firstBeat);
    definition->_setExternalTimeAnchor(firstBeat);
    _timeTrack->takeBarDefinition(definition, firstBeat);
}

// -- In a song

namespace {

constexpr double loopTolerance = 0.02; // seconds

/// By bars of that length.
bool isFilledByBars(double duration, double bar) {
    constexpr double mostBars = 16;
    const double barCount = std::round(duration / bar);
    return barCount >= 1 && barCount <= mostBars && std::abs(barCount * bar - duration) <= loopTolerance;
}

/// From its first bar on, by whole bars or by as many beats.
bool isFilledBySong(double duration, double beatCount, const SXTimeTrack& song) {
    const double start = song.getFirstBarPosition()->getExternalTime();
    const int32_t quanta = ZKTruncate(std::round(beatCount) * SXQuantaPerQuarterNote);
    const double lastBeat = song.getTimeForQuanta(song.getQuantaForTime(start) + quanta);
    const auto isEnd = [&](double time) { return std::abs(time - start - duration) <= loopTolerance; };
    return isEnd(lastBeat) || isEnd(song.getNearestBarTime(start + duration));
}

} // namespace

bool SXSourceWave::isLoop() const {
    const SXBarTimeDefinition* bars = _timeTrack->getFirstBarPosition();
    return _timeTrack->getDetectionState() != SXTimeIsUndefined && std::abs(bars->getExternalTime()) <= loopTolerance &&
           isFilledByBars(_duration, bars->getSecondsPerBar());
}

/// A loop is filled by its own bars, and not by the song. Nobody hears how many beats a bar has. Speech and free
/// playing fill bars of some length by chance, so those of three beats count only where the onsets keep the tempo. What
/// is no loop has a tempo of its own where its onsets keep it.
bool SXSourceWave::isInOtherTempo(SXTimeTrack* songTimeTrack) const {
    constexpr double greatestDistance = 0.15; // of the onsets, in sixteenths
    if (_timeTrack->getDetectionState() == SXTimeIsUndefined)
        return false;
    const SXBarTimeDefinition* bars = _timeTrack->getFirstBarPosition();
    const double beat = bars->getSecondsPerQuarterNote();
    const auto keepsTempo = [&] {
        return getDistanceFromGrid(getSeparationsOfList(_onsets), bars->getTempo(), bars->getExternalTime()) <
               greatestDistance;
    };
    const bool isLoop =
        isFilledByBars(_duration, bars->getSecondsPerBar()) || (isFilledByBars(_duration, 3 * beat) && keepsTempo());
    if (isLoop && !isFilledBySong(_duration, _duration / beat, *songTimeTrack))
        return true;
    return !(isLoop && _duration <= longestLoop) && keepsTempoBeside(songTimeTrack);
}

bool SXSourceWave::keepsTempoBeside(SXTimeTrack* songTimeTrack) const {
    constexpr double leastBeatCount = 16; // a few notes keep many tempos
    constexpr double tolerance = 0.25;    // beats, after the whole sound
    const SXBarTimeDefinition* bars = _timeTrack->getFirstBarPosition();
    const double beatCount = _duration / bars->getSecondsPerQuarterNote();
    const double start = songTimeTrack->getFirstBarPosition()->getExternalTime();
    const double songBeatCount =
        songTimeTrack->getQuarterNotesForTime(start + _duration) - songTimeTrack->getQuarterNotesForTime(start);
    const auto isTempoOfSong = [&](double factor) { return std::abs(factor * beatCount - songBeatCount) < tolerance; };
    if (beatCount < leastBeatCount || isTempoOfSong(1) || isTempoOfSong(0.5) || isTempoOfSong(2))
        return false;
    const SXSeparations onsets = getSeparationsOfList(_onsets);
    const bool mayBeInTriplets = isTempoOfSong(2 / 3.0) || isTempoOfSong(4 / 3.0);
    if (mayBeInTriplets && getShareOfBeats(onsets, 60 * songBeatCount / _duration, _duration) >
                               getShareOfBeats(onsets, bars->getTempo(), _duration))
        return false;
    // What was sung along with a song that changes its tempo keeps one tempo for a while, but the song's all the time.
    const auto isNearerToSong = [&](const SXSeparations& heard) {
        return getCoherence(heard, [&](double time) {
                   return songTimeTrack->getQuarterNotesForTime(start + time) * 4;
               }) > getCoherence(heard, [&](double time) { return time / bars->getSecondsPerQuarterNote() * 4; });
    };
    const auto keepTempo = [&](const SXSeparations& heard) {
        return keepGrid(heard, bars->getTempo(), bars->getExternalTime()) && !isNearerToSong(heard);
    };
    return keepTempo(onsets) || keepTempo(makeOnsetsOfNotes(_notes));
}
