/*
 * Shifts the beat inside the grabbed note by the time the pointer has moved, with the sign
 * reversed: 0.1 seconds to the right become -0.1.
 */
#include "Common/UserInterface/Views/Gestures/SXNoteAnchorGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

void SXNoteAnchorGesture::drag(const Movement& movement) {
    if (std::abs(movement.getDx()) >= shortestMove && getGrabbedNote())
        edit("Correcting Note Beat",
             [&](SXMelody* melody) { melody->correctNoteBeat(getGrabbedNote(), -getSeconds(movement)); });
}
