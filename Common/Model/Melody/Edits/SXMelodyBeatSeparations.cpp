/*
 * Cuts notes into pieces that begin near beats and gives the pieces the score positions of those
 * beats. Both public ways end in splitNoteAtBeats: one lays beats on a grid of the tempo map, the
 * other takes recorded beats and first narrows copies of both lists until notes and beats cover
 * each other. There the notes are combined into one, which is cut from left to right, so the beats
 * must be in ascending order. A beat carries its time for the cut and its place in quarter notes
 * for the score.
 */
#include "Common/Model/Melody/Edits/SXNoteCutter.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

// Notes are cut at beats: those of the tempo map, or beats that somebody has recorded.

namespace {

double getTime(ZKList* beats, int32_t index) { return beats->getObjectAtIndex<ZKAudioTimeStamp>(index)->getSongTime(); }

double getFirstTime(ZKList* beats) { return getTime(beats, 0); }

double getLastTime(ZKList* beats) { return getTime(beats, beats->getCount() - 1); }

/// Leaves the notes that lie between the beats, and the beats that lie between the notes.
bool keepNotesAndBeatsThatMeet(ZKList* notes, ZKList* beats) {
    // Half the first gap still belongs to the first beat: beats at 1.0 and 1.5 s give 0.75 s, and
    // a note that ends before that goes. There must be two beats, which the caller has checked.
    const double start = getFirstTime(beats) - (getTime(beats, 1) - getFirstTime(beats)) / 2;
    while (notes->getCount() > 0 && notes->getFirstObject<SXMelodyNote>()->getEndTime() < start)
        notes->removeObjectAtIndex(0);
    while (notes->getCount() > 0 && notes->getLastObject<SXMelodyNote>()->getStartTime() > getLastTime(beats))
        notes->removeLastObject();
    if (notes->getCount() == 0)
        return false;
    // The notes were trimmed first, so that the beats are measured against those that are left.
    while (beats->getCount() > 0 && getFirstTime(beats) < notes->getFirstObject<SXMelodyNote>()->getStartTime())
        beats->removeObjectAtIndex(0);
    while (beats->getCount() > 0 && getLastTime(beats) > notes->getLastObject<SXMelodyNote>()->getEndTime())
        beats->removeLastObject();
    return beats->getCount() >= 2;
}

/// Half a beat around the first and the last beat must lie in the notes. Where it doesn't, the neighbouring note joins
/// them, or the beat goes.
bool addNeighboursForOuterBeats(ZKList* notes, ZKList* beats) {
    auto* first = notes->getFirstObject<SXMelodyNote>();
    if (getFirstTime(beats) - (getTime(beats, 1) - getFirstTime(beats)) / 2 < first->getStartTime()) {
        if (first->getPreviousNote())
            notes->insertObjectAtIndex(first->getPreviousNote(), 0);
        else
            beats->removeObjectAtIndex(0);
    }
    // One beat alone has no gap to measure, and the first one may just have gone.
    if (beats->getCount() < 2)
        return false;
    auto* last = notes->getLastObject<SXMelodyNote>();
    const double lastGap = getLastTime(beats) - getTime(beats, beats->getCount() - 2);
    if (getLastTime(beats) + lastGap / 2 > last->getEndTime()) {
        if (last->getNextNote())
            notes->addObject(last->getNextNote());
        else
            beats->removeLastObject();
    }
    return beats->getCount() >= 2;
}

} // namespace

bool SXMelody::separateNotesToBeats(ZKList* notes, float widthFactor, int32_t gridQuanta) {
    SXTimeTrack* timeTrack = getTimeTrack();
    if (!timeTrack || gridQuanta == 0 || !notes || notes->getCount() == 0)
        return false;
    // A negative grid stands for quarter notes. Zero was refused above, as the loop below would
    // not advance with it.
    const int32_t grid = gridQuanta < 0 ? SXQuantaPerQuarterNote : gridQuanta;
    const int64_t end = timeTrack->getQuantaForTime(notes->getLastObject<SXMelodyNote>()->getEndTime(), grid);
    int64_t quanta = timeTrack->getQuantaForTime(notes->getFirstObject<SXMelodyNote>()->getStartTime(), grid);
    const ZKRef<ZKList> beats = ZKNew<ZKList>();
    // Beats keep a grid step away from both ends: for notes from 0 to 4 steps they are at 1, 2 and
    // 3.
    for (quanta += grid; quanta <= end - grid; quanta += grid) {
        const auto position = static_cast<int32_t>(quanta);
        ZKAudioTimeStamp* beat = ZKAudioTimeStamp::createWithSongTime(timeTrack->getTimeForQuanta(position));
        beat->setBeat(SXGetQuarterNotesOfQuanta(position));
        beats->addObject(beat);
    }
    return beats->getCount() > 0 && splitNoteAtBeats(notes, beats, widthFactor);
}

bool SXMelody::separateNotesToBeatsWithTimeMap(ZKList* notes, ZKList* beats, float widthFactor) {
    if (!notes || notes->getCount() == 0 || !beats || beats->getCount() < 2)
        return false;
    // Copies, because the two helpers remove and add objects, and the caller's lists must stay as
    // they are.
    const ZKRef<ZKList> concernedNotes = ZKList::createWithList(notes);
    const ZKRef<ZKList> concernedBeats = ZKList::createWithList(beats);
    return keepNotesAndBeatsThatMeet(concernedNotes, concernedBeats) &&
           addNeighboursForOuterBeats(concernedNotes, concernedBeats) &&
           splitNoteAtBeats(concernedNotes, concernedBeats, widthFactor);
}

bool SXMelody::splitNoteAtBeats(ZKList* notes, ZKList* beats, float widthFactor) {
    constexpr double shortestPiece = 0.015;
    constexpr int32_t eighthNote = SXQuantaPerQuarterNote / 2;
    // Read before the notes are combined, because the first piece gets this position back at the
    // end.
    const int32_t firstQuanta = notes->getFirstObject<SXMelodyNote>()->getCurrentScorePositionQuanta();
    const ZKRef<SXMelodyNote> whole = combineNotes(notes, 0);
    if (!whole)
        return false;
    const double endTime = whole->getEndTime();
    SXNoteCutter cutter(whole);
    cutter.straighten();
    whole->_setIsGroupedWithNextNote(false);

    double previousGap = getFirstTime(beats) - whole->getStartTime();
    for (int32_t index = 0; index < beats->getCount(); ++index) {
        const double time = getTime(beats, index);
        const double gap = (index + 1 < beats->getCount() ? getTime(beats, index + 1) : endTime) - time;
        SXMelodyNote* piece = cutter.getLastPiece();
        // The room for the search depends on the smaller gap beside the beat. With a start at 0.4
        // s, beats at 1.0 and 1.5 s and an end at 1.8 s, it is 0.5 s for the first beat and 0.3 s
        // for the second, each times widthFactor.
        const double cut = piece->findSplitTime(time, std::min(previousGap, gap) * widthFactor);
        // Written as a negation so that a cut that is not a number stops the loop too. Later beats
        // are then left without a cut, but the pieces made so far stay.
        if (!(cut - piece->getStartInSourceWave() >= shortestPiece &&
              piece->getEndInSourceWave() - cut >= shortestPiece))
            break;
        cutter.cutAt(cut);
        cutter.straighten();
        previousGap = gap;
    }
    cutter.finish();

    // The first piece begins before the first beat. Without it, the piece at an index is the one
    // cut at the beat of the same index. Only this copy loses it, as the whole list is still
    // needed for the notification.
    const ZKRef<ZKList> newPieces = ZKList::createWithList(cutter.getPieces());
    newPieces->removeObjectAtIndex(0);
    assignScorePositionsFromSource(newPieces, eighthNote);
    for (int32_t index = 0; index < newPieces->getCount(); ++index) {
        const double beat = beats->getObjectAtIndex<ZKAudioTimeStamp>(index)->getBeat();
        // The small addition keeps a product that rounding left just below a whole number, such as
        // 959.9999, from being truncated to 959.
        newPieces->getObjectAtIndex<SXMelodyNote>(index)->setCurrentScorePosition(
            ZKTruncate(beat * SXQuantaPerQuarterNote + 0.01), true);
    }
    auto* second = newPieces->getFirstObject<SXMelodyNote>();
    // The old position only fits if the second piece comes after it in the score. Otherwise the
    // first piece gets a new one from its time.
    if (!second || second->getCurrentScorePositionQuanta() > firstQuanta)
        whole->setCurrentScorePosition(firstQuanta, true);
    else
        findScorePositions(ZKList::createWithObjects(whole), eighthNote);
    _isPitchSummaryValid = false;
    notesDidChange(ZKList::createWithList(cutter.getPieces()), SXNoteListChange);
    return true;
}
