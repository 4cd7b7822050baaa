/*
 * Changes the speed angles in the time handles of notes, by dragging, by a given offset or at
 * random. These edits only refresh the timing that is being played; finishSpeedCurveEdit announces
 * a timing change for the selected notes, so it has to follow a drag. Resetting goes through
 * SXEditNotes instead and needs no such second call.
 */
#include "Common/Model/Melody/Edits/SXNoteEdits.h"
#include "Common/Model/Melody/Edits/SXRandom.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"

#include <cmath>
#include <numbers>

// How fast a note runs from its anchor on, and towards the next one. While the user drags, only what is heard follows.

namespace {

// An angle of 45 degrees, whose slope is 1. Offsets are parts of it, so 0.5 stands for pi / 8.
constexpr double speedOfTheRecording = std::numbers::pi / 4;

} // namespace

// -- Dragging

bool SXMelody::changeSelectedSpeedCurves(bool afterAnchor, double lengthFactor, double angleDelta) {
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotes());
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        if (afterAnchor)
            note->getTimeHandle()->editSpeedAngle(lengthFactor, angleDelta);
        else
            note->getTimeHandle()->editSpeedAngleWithPreviousArm(lengthFactor, angleDelta);
    }
    updateTimingWhilePlaying(notes);
    return notes->getCount() > 0;
}

bool SXMelody::changeNoteEndSpeedCurve(SXMelodyNote* note, double lengthFactor, double angleDelta) {
    if (!note)
        return false;
    const ZKRef<ZKList> notes = ZKList::createWithObjects(note);
    // Inside a segment the end of a note is shaped by the arm of the next note that points back,
    // so that note is edited and its timing refreshed too. Only the last note has an end angle of
    // its own.
    if (SXMelodyNote* next = note->getNextNoteInSegment()) {
        next->getTimeHandle()->editSpeedAngleWithPreviousArm(lengthFactor, angleDelta);
        notes->addObject(next);
    } else
        note->getTimeHandle()->editEndSpeedAngle(lengthFactor, angleDelta);
    updateTimingWhilePlaying(notes);
    return true;
}

void SXMelody::finishSpeedCurveEdit() {
    const ZKRef<ZKList> notes = ZKList::createWithList(getSelectedNotes(true));
    // The start of the next note may have been shaped with the end of the last one.
    auto* last = notes->getLastObject<SXMelodyNote>();
    // An empty selection gives no last note, and so no next one.
    if (SXMelodyNote* next = last ? last->getNextNoteInSegment() : nullptr)
        notes->addObject(next);
    notesDidChange(notes, SXTimingChange);
}

// -- By numbers

void SXMelody::offsetSpeedAngles(ZKList* notes, double offset) {
    for (SXMelodyNote* note : SXGetNotesBackwards(notes))
        note->getTimeHandle()->editSpeedAngle(1, offset * speedOfTheRecording);
    updateTimingWhilePlaying(notes);
}

void SXMelody::randomizeSpeedAngles(ZKList* notes, float amount) {
    constexpr double greatestOffset = 0.8;
    if (_isDefinitionMelody)
        return;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes)) {
        SXBezierTimeHandle* timeHandle = note->getTimeHandle();
        // Counts from the recorded speed: an angle of pi / 4 gives 0, and 3 * pi / 8 gives 0.5.
        const double present = timeHandle->getManualEditedSpeedAngle() / speedOfTheRecording - 1;
        const double shift = SXGetRandomShift(amount);
        const bool goesTooFar = std::abs(present + shift) > greatestOffset;
        // A shift that would lead beyond 0.8 is turned round: from 0.5, a shift of 0.4 would reach
        // 0.9, so -0.4 is applied and leads to 0.1.
        timeHandle->editSpeedAngle(1, (goesTooFar ? -shift : shift) * speedOfTheRecording);
    }
    updateTimingWhilePlaying(notes);
}

void SXMelody::resetSelectedSpeedAngles() {
    SXEditNotes(this, getSelectedNotes(true), SXTimingChange,
                [](SXMelodyNote* note) { note->getTimeHandle()->resetSpeedAngle(); });
}
