#include "Common/Model/Melody/Edits/SXTimeEdit.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"

#include <cmath>

// Which beat a note falls on, and which moment of the note falls on the beat.

// -- The rhythm of the recording on another tempo map

namespace {

/// The place of the first note's beat, counted from the nearest bar line: a note in the second half of its bar leads
/// into the next one.
int32_t getUpbeatQuanta(SXMelodyNote* note) {
    const int32_t denominator = note->getOrigSignatureDenom();
    const bool hasSignature = denominator > 0 && note->getOrigSignatureNum() > 0;
    const int32_t barQuanta =
        hasSignature ? SXQuantaPerWholeNote * note->getOrigSignatureNum() / denominator : SXQuantaPerWholeNote;
    const int32_t quanta = note->getOrigQuantaPositionInBar();
    return quanta > barQuanta / 2 ? quanta - barQuanta : quanta;
}

} // namespace

void SXMelody::adaptOriginalTimingToScore() {
    SXTimeTrack* timeTrack = getTimeTrack();
    SXMelodyNote* first = getFirstNote();
    if (!timeTrack || !first || _allWaveSegments.getCount() != 1)
        return;
    const double barTime = timeTrack->getNearestBarTime(first->getTimeAnchorPlayTime());
    const int64_t shift = int64_t(timeTrack->getQuantaForTime(barTime, SXQuantaPerQuarterNote)) +
                          getUpbeatQuanta(first) - first->getOrigScorePositionQuanta();
    SXTimeEdit edit(this);
    edit.prepare(_melodyNotes);
    setIncreasingCheckEnabled(_melodyNotes, false);
    for (SXMelodyNote* note : SXGetNotes(_melodyNotes))
        note->moveToScorePositionWithOriginalTiming(ZKSaturate<int32_t>(note->getOrigScorePositionQuanta() + shift));
    edit.checkCurves();
    edit.finishKeepingScorePositions();
}

// -- Single notes

void SXMelody::correctNoteBeat(SXMelodyNote* note, double sourceTimeDelta) {
    if (!note)
        return;
    SXTimeEdit edit(this);
    edit.prepare(note);
    note->shiftTimeAnchor(sourceTimeDelta);
    edit.moveToScorePosition(note, note->getCurrentScorePositionQuanta());
    edit.finishKeepingScorePositions();
}

namespace {

SXMelodyNote* getNeighbour(SXMelodyNote* note, bool isBefore, bool inSource) {
    if (isBefore)
        return note->getPreviousNoteInContext(inSource);
    return inSource ? note->getNextNoteInSegment() : note->getNextNote();
}

struct SilenceShift {
    SXMelodyNote* silence = nullptr; ///< null where there is none
    int32_t quanta = 0;
};

/// A silence beside a note that is shifted keeps its share of the time between the note and the one beyond it,
/// `inSource` by the times and positions of the recording.
SilenceShift findSilenceShift(SXMelodyNote* note, int32_t quanta, bool isBefore, bool inSource) {
    SXMelodyNote* silence = getNeighbour(note, isBefore, inSource);
    if (!silence || !silence->isNonTonal())
        return {};
    SXMelodyNote* beyond = getNeighbour(silence, isBefore, inSource);
    if (!beyond)
        return {silence, quanta};
    const double beyondTime = beyond->getTimeAnchorInContext(inSource);
    const double span = note->getTimeAnchorInContext(inSource) - beyondTime;
    const double share = span != 0 ? (silence->getTimeAnchorInContext(inSource) - beyondTime) / span : 0;
    const int32_t beyondQuanta = beyond->getScorePositionQuanta(inSource);
    const double newQuanta = double(note->getScorePositionQuanta(inSource)) + quanta;
    return {silence, ZKTruncate(beyondQuanta + share * (newQuanta - beyondQuanta) + 0.5) -
                         silence->getScorePositionQuanta(inSource)};
}

} // namespace

template <class Shift>
void SXMelody::shiftNoteWithSilences(SXMelodyNote* note, int32_t quanta, bool inSource, Shift shift) {
    const SilenceShift before = findSilenceShift(note, quanta, true, inSource);
    const SilenceShift after = findSilenceShift(note, quanta, false, inSource);
    SXTimeEdit edit(this);
    for (SXMelodyNote* movedNote : {before.silence, note, after.silence})
        if (movedNote)
            edit.prepare(movedNote);
    // What the note moves towards goes first.
    const SilenceShift& leading = quanta < 0 ? before : after;
    const SilenceShift& trailing = quanta < 0 ? after : before;
    if (leading.silence && !shift(leading.silence, leading.quanta))
        return;
    shift(note, quanta);
    if (trailing.silence)
        shift(trailing.silence, trailing.quanta);
    edit.finishKeepingScorePositions();
}

void SXMelody::shiftNoteScorePosition(SXMelodyNote* note, int32_t quanta) {
    if (note)
        shiftNoteWithSilences(note, quanta, false, [](SXMelodyNote* shiftedNote, int32_t shift) {
            return shiftedNote->moveCurrentScorePositionBy(shift);
        });
}

void SXMelody::shiftDefinitionNoteBeat(SXMelodyNote* note, int32_t quanta, SXTimeTrack* timeTrack) {
    if (note)
        shiftNoteWithSilences(note, quanta, true, [=](SXMelodyNote* shiftedNote, int32_t shift) {
            return shiftedNote->moveOrigScorePositionBy(shift, timeTrack);
        });
}
