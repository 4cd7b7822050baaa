/*
 * Derives the notes, bars and score positions of a rendered file from the melody notes that it was
 * rendered from. The constructor picks these notes, and makeNotes turns them into notes in file
 * time and remembers which came from which. makeTimeTrack and the placing methods rely on the clip
 * flags that makeNotes sets, and placeNotes also on the offset that makeTimeTrack leaves, so they
 * run in this order. Callers check hasNotes first, as findMainSegment and makeTimeTrack read the
 * first source note without a test.
 */
#include "Common/Model/SourceWaves/SXRenderedAnalysis.h"

#include "Common/Model/Detection/SXRawNoteSeparation.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double shortestRest = 0.05; // seconds of a note, or it is left out
constexpr double longestGap = 0.2;    // seconds between notes that are still joined
constexpr int32_t plainPlayback = 1;

} // namespace

// 1200 cents are an octave: a factor of 2 gives 1200, 0.5 gives -1200 and 1 gives 0.
float SXRenderedRange::getPitchShift() const { return static_cast<float>(1200 * std::log2(pitchFactor)); }

SXRenderedAnalysis::SXRenderedAnalysis(SXSourceWave* sourceWave, SXMelody* melody, const SXRenderedRange& range)
    : _sourceWave(sourceWave), _melody(melody), _range(range) {
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getNotesInTimeRange(range.startTime, range.endTime)))
        _sources.push_back(note);
    // With a range from 10 s, a first note that ends at 10.03 goes and one that ends at 10.06
    // stays.
    if (!_sources.empty() && _sources.front()->getEndTime() < range.startTime + shortestRest)
        _sources.erase(_sources.begin());
    // At this end the anchor decides and not the start: a note whose anchor lies in the last 0.05
    // s, or behind the range, is left out.
    if (!_sources.empty() && _sources.back()->getTimeAnchorPlayTime() > range.endTime - shortestRest)
        _sources.pop_back();
}

// Looks for the longest unbroken run of notes of one segment, not for the largest sum: with runs
// of 2 s in A, 3 s in B and 2 s in A again, B wins.
SXWaveSegment* SXRenderedAnalysis::findMainSegment() const {
    SXWaveSegment* best = nullptr;
    double longest = 0;
    double duration = 0; // of the notes in a row that belong to one segment
    for (size_t i = 0; i < _sources.size(); ++i) {
        SXWaveSegment* segment = _sources[i]->getWaveSegment();
        const bool continues = i > 0 && segment == _sources[i - 1]->getWaveSegment();
        duration = (continues ? duration : 0) + _sources[i]->getDuration();
        if (duration > longest) {
            longest = duration;
            best = segment;
        }
    }
    // Where no note has a duration above zero, no run was ever the longest, and the first note's
    // segment has to do.
    return best ? best : _sources.front()->getWaveSegment();
}

// -- Separations

void SXRenderedAnalysis::collectSeparations(ZKList* separations,
                                            ZKList* (SXSourceWave::*copyInTimeRange)(double, double)) const {
    separations->removeAllObjects();
    for (SXMelodyNote* note : _sources) {
        SXWaveSegment* segment = note->getWaveSegment();
        ZKList* copies =
            (segment->getSourceWave()->*copyInTimeRange)(note->getStartInSourceWave(), note->getEndInSourceWave());
        for (SXRawNoteSeparation* separation : ZKEach<SXRawNoteSeparation>(copies)) {
            // Goes from the time in the note's own sound over the melody's play time to the file.
            // With a range from 10 s and a tempo factor of 2, play time 14 becomes 2 s.
            const auto getFileTime = [&](double sourceTime) {
                return _range.getFileTime(segment->getPlayTimeForSourceTime(sourceTime));
            };
            separation->setTime(getFileTime(separation->getTime()));
            // A boundary before the file is moved to its beginning, whereas a separation whose own
            // time lies outside the file is dropped below.
            separation->setBoundaryTime(std::max(getFileTime(separation->getBoundaryTime()), 0.0));
            if (separation->getTime() >= 0 && separation->getTime() < _sourceWave->getDuration())
                separations->addObject(separation);
        }
    }
    // Leaves strictly ascending times, and the later entry wins: 1, 3, 4, 2 becomes 1, 2. Going
    // backwards, the entry that stays moves to i - 1 and is compared with its new predecessor in
    // the next step.
    for (int32_t i = separations->getCount() - 1; i > 0; --i) {
        auto* previous = separations->getObjectAtIndex<SXRawNoteSeparation>(i - 1);
        if (separations->getObjectAtIndex<SXRawNoteSeparation>(i)->getTime() <= previous->getTime())
            separations->removeObjectAtIndex(i - 1);
    }
}

// -- Notes

SXMelodyNote* SXRenderedAnalysis::addNote(ZKList* notes, SXMelodyNote* source, double start, double anchor, double end,
                                          float pitch) {
    // A copy brings along what else the source note has; without a source, a new note stands for
    // the silence in a gap.
    const ZKRef<SXMelodyNote> note = source ? source->copy() : ZKNew<SXMelodyNote>().get();
    note->setSourceWave(_sourceWave);
    notes->addObject(note);
    note->initWithTimesAndPitch(start, anchor, end, pitch);
    // A muted note is a silence in the rendered sound, yet it keeps its source and so its place in
    // the score.
    if (!source || source->isMuted())
        note->_setNoteType(SXMelodyNote::Silence);
    _sourceOfNote[note] = source;
    return note;
}

void SXRenderedAnalysis::makeNotes(ZKList* notes) {
    notes->removeAllObjects();
    const double duration = _sourceWave->getDuration();
    for (SXMelodyNote* source : _sources) {
        // The last source gets no successor even if the melody goes on, so its end isn't drawn out
        // to a note beyond the range.
        SXMelodyNote* next = source == _sources.back() ? nullptr : source->getNextNote();
        const double start = _range.getFileTime(source->getStartTime());
        const double anchor = _range.getFileTime(source->getTimeAnchorPlayTime());
        double end = _range.getFileTime(source->getEndTime());
        const double nextStart = next ? _range.getFileTime(next->getStartTime()) : end;
        // Measured in file seconds, after the change of tempo. A note that ends at 2.0 is extended
        // to a next start at 2.1; with a next start at 2.5 it keeps its end, and a silence fills
        // 2.0 to 2.5. A silence is extended over a gap of any length.
        const bool hasGap = nextStart - end > longestGap && !source->isSilence();
        if (!hasGap)
            end = nextStart;

        // In this mode the note is entered at its original pitch, without the melody's changes and
        // without the shift of the range.
        const bool isPlain = source->getWaveSegment()->getPlayAlgorithm()->_playbackMode == plainPlayback;
        const float pitch = isPlain ? source->getOrigPitchCenter() : source->getPitch() + _range.getPitchShift();
        // With a range from 10 s at unchanged tempo, an anchor at 9.5 becomes -0.5: the note is
        // marked as clipped and its anchor set to 0.
        _isFirstClipped |= anchor < 0;
        _isLastClipped |= end > duration;
        end = std::min(end, duration);
        addNote(notes, source, start, std::max(anchor, 0.0), end, pitch);
        if (hasGap)
            addNote(notes, nullptr, end, end, nextStart, pitch);
    }

    // All notes have their averages before the first final pitch position is looked for, hence two
    // loops.
    for (int32_t i = notes->getCount(); i-- > 0;)
        notes->getObjectAtIndex<SXMelodyNote>(i)->findNoteAverages();
    for (int32_t i = notes->getCount(); i-- > 0;)
        notes->getObjectAtIndex<SXMelodyNote>(i)->findFinalPitchPosition();
    // The anchor of a clipped note was moved or its end cut, so the anchor is looked for again.
    // The last object is never the silence of a gap, as the last source has no successor.
    if (_isFirstClipped)
        notes->getFirstObject<SXMelodyNote>()->findTimeAnchor();
    if (_isLastClipped)
        notes->getLastObject<SXMelodyNote>()->findTimeAnchor();
}

void SXRenderedAnalysis::joinSilences(ZKList* notes) {
    for (int32_t i = 1; i < notes->getCount();) {
        auto* previous = notes->getObjectAtIndex<SXMelodyNote>(i - 1);
        auto* note = notes->getObjectAtIndex<SXMelodyNote>(i);
        if (!previous->isSilence() || !note->isSilence()) {
            ++i;
            continue;
        }
        // The index stays where it is after a removal, so the extended silence meets the next
        // note: 1 to 2, 2 to 3 and 3 to 4 become one silence from 1 to 4.
        previous->_setEndInSourceWave(note->getEndInSourceWave());
        notes->removeObjectAtIndex(i);
    }
}

// Null both for the silence of a gap and for a note that addNote didn't make.
SXMelodyNote* SXRenderedAnalysis::findSource(SXMelodyNote* note) const {
    const auto entry = _sourceOfNote.find(note);
    return entry == _sourceOfNote.end() ? nullptr : entry->second;
}

// -- Score positions

void SXRenderedAnalysis::makeTimeTrack(SXTimeTrack* timeTrack) {
    constexpr int32_t sixteenth = SXQuantaPerSixteenth;
    SXTimeTrack* melodyTrack = _melody->getTimeTrack();
    // A clipped first note has its score position before the range, so the position at the
    // beginning of the range counts instead.
    int32_t quanta = _isFirstClipped ? melodyTrack->getQuantaForTime(_range.startTime, sixteenth)
                                     : _sources.front()->getCurrentScorePositionQuanta();
    melodyTrack->getTimeOfBarAtOrBeforeQuanta(&quanta);
    quanta = std::max(quanta, 0);

    timeTrack->takeBarPositionsFrom(melodyTrack);
    // The same order as in getFileTime: first the beginning of the range becomes zero, then the
    // tempo is scaled.
    timeTrack->shiftBarPositions(-_range.startTime);
    timeTrack->scaleTempo(_range.tempoFactor, 0, 0);
    // placeNotes subtracts this offset from the melody's positions, so that they fit the bars that
    // are left. At position 0 there is nothing to remove and the offset is 0.
    _quantaOffset = quanta > 0 ? timeTrack->removeBarPositionsBeforeQuanta(quanta) : quanta;
    timeTrack->removeBarPositionsAfterTime(_range.getDuration());
}

void SXRenderedAnalysis::placeNotes(ZKList* notes) {
    joinSilences(notes);
    SXTimeTrack* timeTrack = _sourceWave->getTimeTrack();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        SXMelodyNote* source = findSource(note);
        if (!source)
            continue;
        // The source's position belongs to an anchor that isn't in the file; the note gets the
        // position at file time 0.
        const bool isClipped = _isFirstClipped && note == notes->getFirstObject<SXMelodyNote>();
        const int32_t quanta = isClipped ? timeTrack->getBarPositionForTime(0)->getQuantaForTime(0.0, 0)
                                         : source->getCurrentScorePositionQuanta() - _quantaOffset;
        note->setOrigScorePosition(timeTrack, quanta, true);
    }
    // Silences come in a second pass, because getPositionOfSilence reads the positions that their
    // neighbours got in the first.
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (!findSource(note))
            note->setOrigScorePosition(timeTrack, getPositionOfSilence(note, timeTrack), true);
}

/// Between its neighbours as in time, on a grid of three quanta.
int32_t SXRenderedAnalysis::getPositionOfSilence(SXMelodyNote* note, SXTimeTrack* timeTrack) const {
    SXMelodyNote* previous = note->getPreviousTonalNoteInSegment();
    SXMelodyNote* next = note->getNextTonalNoteInSegment();
    const double time = note->getTimeAnchorInSourceWave();
    int32_t quanta = 0;
    // Neighbours without a source don't count, as the first pass gave them no position.
    if (previous && next && findSource(previous) && findSource(next)) {
        const double start = previous->getTimeAnchorInSourceWave();
        // Neighbours at 2 s and 4 s with positions 12 and 24 put a silence at 3 s halfway, at 12 +
        // 6 = 18.
        const double way = (time - start) / (next->getTimeAnchorInSourceWave() - start);
        const int32_t distance = next->getOrigScorePositionQuanta() - previous->getOrigScorePositionQuanta();
        quanta = previous->getOrigScorePositionQuanta() + ZKTruncate(0.5 + distance * way);
    } else {
        quanta = timeTrack->getBarPositionForTime(time)->getQuantaForTime(time, 1);
    }
    // To the nearest multiple of three: 19 becomes 18, and 20 becomes 21.
    const int32_t rest = quanta % 3;
    return rest == 1 ? quanta - 1 : rest == 2 ? quanta + 1 : quanta;
}

void SXRenderedAnalysis::placeClippedNotes(ZKList* notes) {
    const auto place = [&](SXMelodyNote* note) {
        _sourceWave->findScoreNotePositions(notes, ZKList::createWithObjects(note));
    };
    if (_isFirstClipped)
        place(notes->getFirstObject<SXMelodyNote>());
    if (_isLastClipped)
        place(notes->getLastObject<SXMelodyNote>());
}

/// Notes that a musician assigned by hand stay assigned, unless they sound at another pitch now.
void SXRenderedAnalysis::copyAssignments(ZKList* notes) const {
    constexpr float samePitch = 1; // cents
    // A factor of 1.0005 is about 0.9 cents and keeps the assignments, 1.001 is about 1.7 cents
    // and drops them all.
    if (std::abs(_range.getPitchShift()) >= samePitch)
        return;
    ZTToneScale* toneScale = _sourceWave->getToneScale();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        SXMelodyNote* source = findSource(note);
        // The range may be unshifted and the note still moved by itself in the melody, so its own
        // offset is tested too.
        if (source && source->isNoteAssignedManually() && std::abs(source->getPitchOffset()) < samePitch)
            note->setAssignedNoteNumber(toneScale, source->getAssignedNoteNumber(0, toneScale), true);
    }
}
