/*
 * Takes and restores snapshots of note times, and spreads or narrows the score positions of a
 * melody around its first note. Saving and restoring both include the note before the list,
 * because its end goes along with the first note's start. A restore needs an earlier save of the
 * same notes. Scaling keeps its own way back through SXTimeEdit.
 */
#include "Common/Model/Melody/Edits/SXTimeEdit.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Text/ZKString.h"

// Keeping the notes' times, and playing the whole melody at half or double tempo.

// -- For editors that drag notes: what they keep is brought back before the next step

void SXMelody::saveNoteTimeStates(ZKList* notes) {
    auto* first = notes->getFirstObject<SXMelodyNote>();
    if (SXMelodyNote* previous = first ? first->getPreviousNote() : nullptr)
        previous->saveMoveSnapshot();
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->saveMoveSnapshot();
}

void SXMelody::saveAllNoteTimeStates() { saveNoteTimeStates(_melodyNotes); }

void SXMelody::restoreNoteTimeStates(ZKList* notes) {
    if (!notes || notes->getCount() == 0)
        return;
    const ZKRef<ZKList> restoredNotes = ZKList::createWithList(notes);
    if (SXMelodyNote* previous = notes->getFirstObject<SXMelodyNote>()->getPreviousNote())
        restoredNotes->insertObjectAtIndex(previous, 0);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(restoredNotes))
        note->restoreMoveSnapshot();
    notesDidChange(restoredNotes, SXTimingChange);
}

// -- Half and double tempo

namespace {

// The ratio is held twice: as a fraction of integers for exact quanta, and as a floating point
// stretch for moveToScorePosition.
struct TimeScale {
    const char* actionName;
    int32_t factor;
    int32_t divisor;
    double stretch;
};

constexpr TimeScale timeScales[] = {
    {"SXStretchByTwoAction", 2, 1, 2},
    {"SXReduceByTwoAction", 1, 2, 0.5},
    {"SXStretchByThreeAction", 3, 1, 3},
    {"SXReduceByThreeAction", 1, 3, 0.3333333333},
};

const TimeScale* findTimeScale(ZKString* actionName) {
    for (const TimeScale& scale : timeScales)
        if (actionName && actionName->isEqual(ZKString::createWithCString(scale.actionName)))
            return &scale;
    return nullptr;
}

} // namespace

void SXMelody::scaleTimeByAction(ZKString* actionName) {
    const TimeScale* scale = findTimeScale(actionName);
    // An unknown or null action name, or a melody without notes, changes nothing.
    if (!scale || !getFirstNote())
        return;
    SXTimeEdit edit(this);
    edit.prepare(_melodyNotes);
    // Going forwards, a note that is spread can pass the next one until that has moved too.
    setIncreasingCheckEnabled(_melodyNotes, false);
    const int64_t firstQuanta = getFirstNote()->getCurrentScorePositionQuanta();
    for (SXMelodyNote* note : SXGetNotes(_melodyNotes)) {
        const int64_t distance = note->getCurrentScorePositionQuanta() - firstQuanta;
        // Multiplying before dividing keeps the remainder small. From a first note at 100, a note
        // at 107 goes to 114 at double, 103 at half and 102 at a third; the first note stays at
        // 100.
        const int64_t quanta = firstQuanta + distance * scale->factor / scale->divisor;
        note->moveToScorePosition(ZKSaturate<int32_t>(quanta), scale->stretch);
    }
    edit.checkCurves();
    edit.finishKeepingScorePositions();
}
