#include "Common/Model/Melody/Edits/SXTimeEdit.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"

#include <algorithm>
#include <cmath>

// Pulling notes towards their places in the score. A note keeps its natural distance from that place, and a ratio of
// how much of it is taken away, so that each step can be changed later.

// -- A master melody, which lends the others its own timing

namespace {

/// How long after its place in the score the note is played.
double getDelay(SXMelodyNote* note, SXTimeTrack* timeTrack) {
    return note->getTimeAnchorPlayTime() - timeTrack->getTimeForQuanta(note->getCurrentScorePositionQuanta());
}

struct Delay {
    double quanta;
    double seconds;
};

} // namespace

double SXMelody::getQuantizeMasterOffset(int32_t quanta) {
    SXTimeTrack* timeTrack = getTimeTrack();
    SXMelodyNote* note = timeTrack ? getTonalNoteAtQuanta(quanta) : nullptr;
    if (!note)
        return 0;
    // Where there is no note for longer than a whole note, its delay has faded away.
    constexpr double fadeQuanta = SXQuantaPerWholeNote;
    const double noteQuanta = note->getCurrentScorePositionQuanta();
    Delay before{noteQuanta, getDelay(note, timeTrack)};
    Delay after{noteQuanta + fadeQuanta, 0};
    if (SXMelodyNote* next = note->getNextTonalNote()) {
        const Delay nextDelay{double(next->getCurrentScorePositionQuanta()), getDelay(next, timeTrack)};
        if (nextDelay.quanta - noteQuanta <= fadeQuanta)
            after = nextDelay;
        else if (quanta > after.quanta) {
            before = {nextDelay.quanta - fadeQuanta, 0};
            after = nextDelay;
        }
    }
    const double place = after.quanta > before.quanta ? (quanta - before.quanta) / (after.quanta - before.quanta) : 0;
    const double seconds = before.seconds + std::clamp(place, 0.0, 1.0) * (after.seconds - before.seconds);
    const double time = timeTrack->getTimeForQuanta(quanta);
    return seconds / timeTrack->getBarPositionForTime(time)->getSecondsPerQuarterNoteAtTime(time);
}

// -- Ratios

namespace {

/// All but the pause with which a melody may begin, as a take does after counting in: where that begins, exports begin.
/// One that was pulled along by an earlier version may still go back.
template <class GetRatio>
ZKRef<ZKList> getNotesToQuantize(ZKList* notes, GetRatio getRatio) {
    ZKRef<ZKList> moved = ZKList::createWithList(notes);
    auto* first = moved->getFirstObject<SXMelodyNote>();
    if (first && first->isSilence() && !first->getPreviousNote() && getRatio(first) > 0)
        moved->removeObjectAtIndex(0);
    return moved;
}

} // namespace

/// Gives each note the ratio that the function answers for it. The master itself goes to the grid, as its notes would
/// only follow themselves.
template <class GetRatio>
void SXMelody::quantizeNotes(ZKList* chosenNotes, SXMelody* master, GetRatio getRatio) {
    const ZKRef<ZKList> notes = getNotesToQuantize(chosenNotes, getRatio);
    if (notes->getCount() == 0)
        return;
    if (master == this)
        master = nullptr;
    SXTimeEdit edit(this);
    edit.prepare(notes);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->_setOffsetSetByQuantizeMaster(
            master ? master->getQuantizeMasterOffset(note->getCurrentScorePositionQuanta()) : 0);
    setIncreasingCheckEnabled(notes, false);
    for (SXMelodyNote* note : SXGetNotesBackwards(notes)) {
        const double ratio = getRatio(note);
        note->_setQuantizeRatio(ratio > 0 ? std::min(ratio, 1.0) : 0);
        note->moveToScorePosition(note->getCurrentScorePositionQuanta(), 1);
    }
    edit.checkCurves();
    edit.finishKeepingScorePositions();
}

void SXMelody::applyQuantizeRatio(ZKList* notes, SXMelody* master, double ratio) {
    quantizeNotes(notes, master, [=](SXMelodyNote*) { return ratio; });
}

void SXMelody::changeSelectedNotesQuantize(SXMelody* master, double percent) {
    quantizeNotes(ZKList::createWithList(getSelectedNotes()), master,
                  [=](SXMelodyNote* note) { return note->getQuantizeRatio() + percent / 100; });
}

void SXMelody::quantizeSelectedNotesPermanently(SXMelody* master) {
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotes());
    applyQuantizeRatio(notes, master, 1);
    keepTimingAsNatural(notes);
}

/// What the notes have been quantized to is their own timing from now on.
void SXMelody::keepTimingAsNatural(ZKList* notes) {
    for (SXMelodyNote* note : SXGetNotesBackwards(getRemainingNotes(notes)))
        note->setCurrentScorePosition(note->getCurrentScorePositionQuanta(), true);
}

void SXMelody::quantizeTime(ZKList* notes, float ratio, int32_t division) {
    const ZKRef<ZKList> wantedNotes =
        getNotesToQuantize(getRemainingNotes(notes), [=](SXMelodyNote*) { return ratio; });
    if (wantedNotes->getCount() == 0)
        return;
    if (division != 0 && getTimeTrack())
        SXSourceWave::findScoreNotePositionsInQuantizeMode(_melodyNotes, wantedNotes, getTimeTrack(),
                                                           SXQuantaPerWholeNote / division, false, true);
    applyQuantizeRatio(wantedNotes, _track ? _track->getQuantizeMaster() : nullptr, ratio);
    keepTimingAsNatural(wantedNotes);
}
