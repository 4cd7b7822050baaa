/*
 * Weighs a note against the energy frames and the separations of its recording. From them come the
 * place of the time anchor, a place to split, the wish to glide into the next note, the separation
 * from either neighbour and the silent or tonal type. Both searches for a place, onset and split,
 * share one routine that multiplies a separation's value by a rating the caller supplies. Where
 * frames are needed but cannot be had, nothing is changed and questions are answered with false.
 * Results reach the note through the setters with undo or by moving its anchor.
 */
#include "Common/Model/Curves/ZTBezierSegment.h"
#include "Common/Model/Curves/ZTPosValue.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXNoteFrames.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Signal/SXSmoothing.h"

#include <algorithm>
#include <cmath>

// What the separations and levels of the recording say of a note: where its onset lies, where it can be cut, whether it
// hangs together with its neighbours, and whether it is silent.

namespace {

using Frames = SXNoteFrames;

/// The separations that note boundaries are made of, by their times or by the times at which boundaries are placed.
ZKList* getSeparations(SXSourceWave* sourceWave, ZKList* (*getPosValues)(ZKList*, double, double), double start,
                       double end) {
    // Melodic detection takes the note separations; every other mode takes the onsets.
    const bool usesOnsets =
        sourceWave->getDetectSoundfileParameters()->getNoteSeparationMode() != SXDetectSoundfileParameters::Melodic;
    return getPosValues(usesOnsets ? sourceWave->getOnsets() : sourceWave->getNoteSeparations(), start, end);
}

/// The position with the greatest rating above 0, or the other one.
template <class Rate>
double findBestPosition(ZKList* separations, double otherwise, Rate rate) {
    // The fallback stands when the list is empty or no separation rates above 0.
    double best = otherwise;
    double bestRating = 0;
    for (ZTPosValue* separation : ZKEach<ZTPosValue>(separations)) {
        const double rating = rate(separation->getPosition()) * separation->getValue();
        // Written as a negation so that a rating that is not a number is skipped too. On a tie the
        // one met first stays. A separation of 2 rated 0.5 gives 1 and loses to one of 1.5 rated
        // 0.9, which gives 1.35.
        if (!(rating > bestRating))
            continue;
        bestRating = rating;
        best = separation->getPosition();
    }
    return best;
}

} // namespace

// -- The onset

void SXMelodyNote::findTimeAnchor() {
    const Frames frames(this);
    if (!frames)
        return;
    constexpr double smallestMove = 0.001;
    // A non-tonal note is anchored at its very start, without a search.
    const double anchor = isNonTonal() ? _startInSourceWave : findOnset(frames);
    if (!(std::abs(anchor - getTimeSegment()->getStartPoint().y) > smallestMove))
        return;
    moveTimeAnchorToSourceTime(anchor);
    limitHandleArms(true);
}

/// The strongest separation up to where the note has become loud, the earlier the better.
double SXMelodyNote::findOnset(const SXNoteFrames& frames) {
    constexpr double endOfNote = 0.05f;
    constexpr int32_t framesBehindPeak = 10;
    const int32_t first = frames.getFrame(_startInSourceWave);
    const int32_t end = frames.getFrame(getEndInSourceWave() - endOfNote);
    int32_t loudest = first;
    float greatestRating = 0;
    for (int32_t frame = first; frame < end; ++frame) {
        // Energy counts less the later it comes. Over 100 frames, 0.8 at frame 10 rates 0.72 and
        // beats 1.0 at frame 40, which rates 0.6. If no frame lies before the end, the loop does
        // not run and nothing is divided by 0.
        const float rating =
            frames.getEnergy(frame) * static_cast<float>(end - frame) / static_cast<float>(end - first);
        if (rating > greatestRating) {
            greatestRating = rating;
            loudest = frame;
        }
    }

    constexpr double shortestSearch = 0.0001;
    constexpr double longestWayToZero = 0.01; // the start lies at a zero of the sound, perhaps behind its separation
    const double start = _startInSourceWave;
    const double searchEnd = frames.getTime(std::min(loudest + framesBehindPeak, end - 1));
    if (!(searchEnd - start > shortestSearch))
        return start;
    ZKList* const separations =
        getSeparations(getSourceWave(), &SXSourceWave::getPosValuesInTimeRange, start - longestWayToZero, searchEnd);
    const double onset = findBestPosition(separations, start, [&](double position) {
        // The factor is 1 up to the start and falls to 0 at the end of the search. Squared, it
        // lets a separation halfway count a quarter, so one of 4 there equals one of 1 at the
        // start.
        const double earliness = 1 - std::max(position - start, 0.0) / (searchEnd - start);
        return earliness * earliness;
    });
    // A separation up to 10 ms before the start may win, but the anchor must not lie before the
    // note.
    return std::max(onset, start);
}

// -- Neighbours

void SXMelodyNote::updateWantsPitchTransition(bool checkMelody) {
    if (const Frames frames(this); frames)
        _setWantsPitchTransition(canGlideToNextNote(frames, checkMelody));
}

bool SXMelodyNote::canGlideToNextNote(const SXNoteFrames& frames, bool checkMelody) {
    SXMelodyNote* const next = getNextNoteInSegment();
    // The melody is asked only if the caller wants it and the note has one.
    if (!next || (checkMelody && _melody && !_melody->hasNotesWantingPitchTransition()) ||
        !getSourceWave()->getDetectSoundfileParameters()->shouldAdaptPitchTransition())
        return false;
    constexpr double nearby = 0.01;
    constexpr double strongSeparation = 2;
    const double nextAnchor = next->getTimeAnchorInSourceWave();
    const int32_t end = frames.getFrame(nextAnchor + nearby);
    // The sound must be voiced without a gap from just before the end of this note to just behind
    // the next anchor.
    for (int32_t frame = frames.getFrame(getEndInSourceWave() - nearby); frame < end; ++frame)
        if (!frames.isVoiced(frame))
            return false;
    for (ZTPosValue* separation : ZKEach<ZTPosValue>(getSeparations(
             getSourceWave(), &SXSourceWave::getPosValuesInTimeRange, nextAnchor - nearby, nextAnchor + nearby)))
        if (separation->getValue() > strongSeparation)
            return false;
    return true;
}

bool SXMelodyNote::isSeparatedAtStart() {
    return isSeparatedAt(_startInSourceWave, getPreviousNote(), getPreviousNoteInSegment());
}

// A next note in the segment gives its start as the end here, so both notes test the same border,
// but each against its own average energy.
bool SXMelodyNote::isSeparatedAtEnd() {
    return isSeparatedAt(getEndInSourceWave(), getNextNote(), getNextNoteInSegment());
}

/// Whether a neighbour is missing, or the sound is faint between the two.
bool SXMelodyNote::isSeparatedAt(double time, SXMelodyNote* neighbour, SXMelodyNote* neighbourInSegment) {
    // The neighbour must also belong to the same segment; the last note of a segment is separated
    // even if another segment follows.
    if (isNonTonal() || !neighbour || neighbour->isNonTonal() || !neighbourInSegment ||
        neighbourInSegment->isNonTonal())
        return true;
    const Frames frames(this);
    if (!frames)
        return false;
    constexpr float faintPart = 0.2f;
    // The border frame and one on either side are tested. With an average energy of 0.5, anything
    // below 0.1 is faint.
    const int32_t border = frames.getFrame(time);
    for (int32_t frame = std::max(border - 1, 0); frame <= std::min(border + 1, frames.getLastFrame()); ++frame)
        if (frames.getEnergy(frame) < faintPart * _averageEnergy)
            return true;
    return false;
}

// -- Cutting

double SXMelodyNote::findSplitTime(double playTime, double halfWidth) {
    constexpr double distanceFromEnds = 0.015;
    constexpr double noPlace = -1;
    const double anchor = getTimeAnchorInSourceWave();
    const double end = getEndInSourceWave();
    double wanted = _waveSegment->getSourceTimeForPlayTime(playTime);
    // A negative width means anywhere in the note, and the wanted time is replaced by the middle.
    // Anchor 1.0 and end 2.0 give 1.5 with 0.485 to either side.
    if (halfWidth < 0) {
        wanted = (anchor + end) / 2;
        halfWidth = (end - anchor) / 2 - distanceFromEnds;
    }
    const double earliest = anchor + distanceFromEnds;
    const double latest = end - distanceFromEnds;
    // With less than 30 ms between anchor and end, earliest lies behind latest and every time is
    // refused.
    if (!(wanted >= earliest && wanted <= latest))
        return noPlace;
    return findBestPosition(getSeparations(getSourceWave(), &SXSourceWave::getPosValuesInSecondTimeRange,
                                           std::max(wanted - halfWidth, earliest),
                                           std::min(wanted + halfWidth, latest)),
                            wanted, [&](double position) { return 1 - std::abs(position - wanted) / halfWidth; });
}

// -- Silence

bool SXMelodyNote::updateNoteType() {
    const Frames frames(this);
    if (!frames)
        return false;
    // The result tells only whether silence came or went. Any type other than silence becomes
    // tonal when the note is not quiet, and that alone returns false.
    const bool wasSilence = isSilence();
    _setNoteType(isQuiet(frames) ? Silence : Tonal);
    return isSilence() != wasSilence;
}

bool SXMelodyNote::isQuiet(const SXNoteFrames& frames) {
    constexpr double shortestSilence = 0.2f;
    if (getDurationInSourceWave() < shortestSilence)
        return false;
    std::vector<float> levels =
        frames.copyLevels(frames.getFrame(_startInSourceWave), frames.getFrame(getEndInSourceWave()));
    if (levels.empty())
        return false;
    // As smooth at every frame rate.
    const double width = getSourceWave()->getFrameRate() * 10 / SXSourceWave::analysisFrameRate;
    smoothExponentialWidth(levels, static_cast<float>(width), SXEdgeMode::PointReflection);
    float sum = 0;
    float greatest = 0;
    for (const float level : levels) {
        sum += level;
        greatest = std::max(greatest, level);
    }
    const float silenceLevel = frames.getSilenceLevel();
    // The average must not exceed the silence level, nor the peak twice that level. At a level of
    // 0.01, a smoothed peak of 0.03 keeps the note from being silent, however low the average is.
    return silenceLevel >= sum / static_cast<float>(levels.size()) && greatest <= 2 * silenceLevel;
}
