#include "Common/Model/Melody/Edits/SXNoteQueue.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

// Removing notes, and ending each wave segment where the next one begins.

// -- Removing

namespace {

/// A silence without the notes that it belongs to is nothing to keep.
void includeSilencesAround(ZKList* run, SXNoteQueue& otherNotes) {
    SXMelodyNote* note = run->getFirstObject<SXMelodyNote>()->getPreviousNoteInSegment();
    for (; note && note->isNonTonal(); note = note->getPreviousNoteInSegment()) {
        run->insertObjectAtIndex(note, 0);
        otherNotes.remove(note);
    }
    note = run->getLastObject<SXMelodyNote>()->getNextNoteInSegment();
    for (; note && note->isNonTonal(); note = note->getNextNoteInSegment()) {
        run->addObject(note);
        otherNotes.remove(note);
    }
}

} // namespace

void SXMelody::removeNoteRuns(ZKList* notes) {
    for (SXNoteQueue queue(notes); queue.getFirst();) {
        const ZKRef<ZKList> run = queue.takeRun();
        includeSilencesAround(run, queue);
        removeNotesAlone(run);
    }
}

void SXMelody::removeNotesAlone(ZKList* notes) {
    // Removing a run changes the wave segments that the next one is found by.
    std::vector<std::pair<ZKRef<SXWaveSegment>, ZKRef<ZKList>>> runs;
    SXForEachRun(notes, [&](SXWaveSegment* waveSegment, ZKList* run) { runs.emplace_back(waveSegment, run); });
    for (auto& [waveSegment, run] : runs)
        waveSegment->splitAtNotes(run, true);
}

// -- Overlaps

namespace {

constexpr double tolerance = 0.00001;

/// Up to there a note must have room to stay.
double getOccupiedEnd(SXMelodyNote* note) {
    return note->getStartTime() + SXMelody::occupiedPart * note->getDuration();
}

double getStartTime(SXWaveSegment* waveSegment) { return waveSegment->getFirstNote()->getStartTime(); }
double getEndTime(SXWaveSegment* waveSegment) { return waveSegment->getLastNote()->getEndTime(); }

/// Shortens the note in play time or, when its curve does not allow that, in the sound.
void moveEndBy(SXMelodyNote* note, double seconds) {
    SXWaveSegment* waveSegment = note->getWaveSegment();
    const bool isDetected = waveSegment->getSourceWave() && waveSegment->getSourceWave()->isDetected();
    if (isDetected && note->shiftTimeSegmentEndPlayTime(seconds))
        return;
    const double end = note->getEndTime();
    const double sourceSeconds =
        isDetected ? waveSegment->getSourceTimeForPlayTime(end + seconds) - waveSegment->getSourceTimeForPlayTime(end)
                   : seconds;
    note->moveEndInSourceWave(sourceSeconds);
    waveSegment->followOuterNote(note);
}

/// Takes the notes that the next segment covers out of this one. Notes that go on behind it become a segment of their
/// own, which is the answer, or null.
SXWaveSegment* makeRoomFor(SXWaveSegment* next, SXWaveSegment* waveSegment, SXMelody* melody) {
    const double nextStart = getStartTime(next);
    const ZKRef<ZKList> coveredNotes = ZKNew<ZKList>();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(waveSegment->getNotes()))
        if (getOccupiedEnd(note) > nextStart)
            coveredNotes->addObject(note);

    SXWaveSegment* rest = nullptr;
    if (coveredNotes->getCount() < waveSegment->getNotes()->getCount()) {
        const double nextEnd = getOccupiedEnd(next->getLastNote());
        const ZKRef<ZKList> laterNotes = ZKNew<ZKList>();
        while (coveredNotes->getCount() > 0 && coveredNotes->getLastObject<SXMelodyNote>()->getStartTime() >= nextEnd) {
            laterNotes->insertObjectAtIndex(coveredNotes->getLastObject(), 0);
            coveredNotes->removeLastObject();
        }
        if (laterNotes->getCount() > 0)
            rest = waveSegment->splitAtNotes(ZKList::createWithObjects(laterNotes->getFirstObject()), false);
    }
    melody->removeNoteRuns(coveredNotes);
    return rest;
}

} // namespace

ZKList* SXMelody::resolveWaveSegmentOverlaps() { return resolveOverlapsOf(_allWaveSegments); }

/// The same where only these notes have moved.
ZKList* SXMelody::resolveOverlapsAroundNotes(ZKList* notes) {
    const ZKRef<ZKList> movedNotes = getRemainingNotes(notes);
    const ZKRef<ZKList> waveSegments = ZKList::createWithList(getWaveSegmentsOfNotes(movedNotes));
    if (waveSegments->getCount() == 0)
        return ZKNew<ZKList>().autorelease();
    double start = INFINITY;
    double end = -INFINITY;
    std::unordered_set<SXWaveSegment*> known;
    auto include = [&](SXWaveSegment* waveSegment) {
        start = std::min(start, getStartTime(waveSegment));
        end = std::max(end, getEndTime(waveSegment));
        return known.insert(waveSegment).second;
    };
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments))
        include(waveSegment);

    // Note by note: so the walk ends however they lie.
    SXMelodyNote* previous = movedNotes->getFirstObject<SXMelodyNote>()->getWaveSegment()->getFirstNote();
    while ((previous = previous->getPreviousNote()) && previous->getEndTime() > start)
        if (include(previous->getWaveSegment()))
            waveSegments->insertObjectAtIndex(previous->getWaveSegment(), 0);
    SXMelodyNote* next = movedNotes->getLastObject<SXMelodyNote>()->getWaveSegment()->getLastNote();
    while ((next = next->getNextNote()) && next->getStartTime() < end)
        if (include(next->getWaveSegment()))
            waveSegments->addObject(next->getWaveSegment());
    return resolveOverlapsOf(waveSegments);
}

ZKList* SXMelody::resolveOverlapsOf(ZKList* waveSegments) {
    std::vector<ZKRef<SXWaveSegment>> segments;
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(waveSegments))
        if (waveSegment->getFirstNote())
            segments.emplace_back(waveSegment);
    auto startsEarlier = [](const auto& a, const auto& b) { return getStartTime(a) < getStartTime(b); };
    std::stable_sort(segments.begin(), segments.end(), startsEarlier);

    ZKRef<ZKList> shortenedNotes = ZKNew<ZKList>();
    for (size_t index = 0; index + 1 < segments.size(); ++index) {
        const ZKRef<SXWaveSegment> waveSegment = segments[index];
        const ZKRef<SXWaveSegment> next = segments[index + 1];
        if (getEndTime(waveSegment) <= getStartTime(next) + tolerance)
            continue;
        if (const ZKRef<SXWaveSegment> rest = makeRoomFor(next, waveSegment, this)) {
            const auto laterSegments = segments.begin() + static_cast<std::ptrdiff_t>(index) + 2;
            segments.insert(std::upper_bound(laterSegments, segments.end(), rest, startsEarlier), rest);
        }
        SXMelodyNote* last = waveSegment->getLastNote();
        const double overlap = last ? last->getEndTime() - getStartTime(next) : 0;
        if (overlap > tolerance) {
            moveEndBy(last, -overlap);
            shortenedNotes->addObject(last);
        }
    }
    if (segments.size() > 1)
        sortNotesOf(segments);
    return shortenedNotes.autorelease();
}

/// Wave segments that have passed each other leave their notes in the old order. Those of one segment stay in the order
/// of their sound.
void SXMelody::sortNotesOf(const std::vector<ZKRef<SXWaveSegment>>& waveSegments) {
    const ZKRef<ZKList> outerNotes = ZKNew<ZKList>();
    for (const ZKRef<SXWaveSegment>& waveSegment : waveSegments)
        if (waveSegment->getFirstNote()) {
            outerNotes->addObject(waveSegment->getFirstNote());
            outerNotes->addObject(waveSegment->getLastNote());
        }
    struct Place {
        double segmentStart;
        int32_t firstIndex; ///< in the melody, for wave segments that start together
        int32_t indexInSegment;
        auto operator<=>(const Place&) const = default;
    };
    std::vector<std::pair<Place, SXMelodyNote*>> notes;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(getAllNotesEnclosedByNotes(outerNotes))) {
        SXMelodyNote* first = note->getWaveSegment()->getFirstNote();
        const Place place{first->getTimeAnchorPlayTime(), first->getIndexInContext(false),
                          note->getIndexInContext(true)};
        notes.emplace_back(place, note);
    }
    if (std::ranges::is_sorted(notes))
        return;
    int32_t index = notes.front().second->getIndexInContext(false);
    std::ranges::sort(notes);
    const ZKRef<ZKList> sortedNotes = ZKList::createWithList(_melodyNotes);
    for (const auto& [place, note] : notes)
        sortedNotes->setObjectAtIndex(note, index++);
    _setMelodyNotes(sortedNotes);
}
