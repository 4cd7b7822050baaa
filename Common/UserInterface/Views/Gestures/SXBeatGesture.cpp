/*
 * Turns horizontal movement into a new beat for the grabbed note, and vertical movement into
 * stronger or weaker quantizing if the gesture was made for that. The distance to the next beat
 * builds up over several movements, while quantizing changes with each one.
 */
#include "Common/UserInterface/Views/Gestures/SXBeatGesture.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

void SXBeatGesture::drag(const Movement& movement) {
    const float width = std::abs(movement.getDx());
    const float height = std::abs(movement.getDy());
    // With the quantizing tool the larger direction decides, and a movement of equal width and
    // height does nothing. Without it, each movement counts for the beat.
    if (_quantizes && height > width)
        changeQuantize(getCents(movement));
    if (!_quantizes || width > height)
        assignToBeat(movement);
}

void SXBeatGesture::changeQuantize(float cents) {
    constexpr double percentPerCent = 0.5;
    edit("Changing Note Quantize", [&](SXMelody* melody) {
        // 20 cents upwards add 10 percent; downward movement gives a negative change.
        melody->changeSelectedNotesQuantize(_view->getCurrentTrackMelody(), cents * percentPerCent);
    });
}

void SXBeatGesture::assignToBeat(const Movement& movement) {
    constexpr int32_t finestGrid = 96;
    SXMelodyNote* note = getGrabbedNote();
    const SXArrangement* arrangement = _view->getArrangement();
    if (!note || !arrangement)
        return;
    _seconds += getSeconds(movement);

    const SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    const int32_t position = note->getCurrentScorePositionQuanta();
    const double positionTime = timeTrack->getTimeForQuanta(position);
    // Without a lower limit, a snap value of 0 would leave next and previous at the same place.
    const int32_t grid = std::max(_view->getMouseSnapQuanta(movement.keyFlags), finestGrid);
    const int32_t nearest = timeTrack->getQuantaForTime(positionTime, grid);
    // A note off the grid goes to the grid lines around it, one on the grid to its neighbours.
    // With a grid of 96, position 100 and nearest 96 give 192 and 96; position 96 gives 192 and 0.
    const int32_t next = nearest > position ? nearest : nearest + grid;
    const int32_t previous = nearest < position ? nearest : nearest - grid;
    const double quartersPerSecond = timeTrack->getTempoAtTime(note->getTimeAnchorPlayTime()) / 60;
    // At tempo 120, two quarter notes pass in a second, so 0.25 seconds move the pointer by half a
    // quarter note.
    const int32_t pointer = position + ZKTruncate(_seconds * quartersPerSecond * SXQuantaPerQuarterNote);

    // Taken before the sum is cleared below, so that the position shown stays at the pointer and
    // not at the beat.
    const double pointerTime = positionTime + _seconds;
    if (pointer >= next || pointer <= previous) {
        _view->moveNoteBeat(note, (pointer >= next ? next : previous) - position);
        nameStep("Assigning Note Beat");
        // The note has a new position now, and the distance counts from there.
        _seconds = 0;
    }
    _view->setCurrentPosition(pointerTime);
}
