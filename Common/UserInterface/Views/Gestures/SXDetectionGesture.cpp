/*
 * Lets the base class change the value during the drag, and starts the detection when the button
 * is released. The last two movements are kept to recognize a flick.
 */
#include "Common/UserInterface/Views/Gestures/SXDetectionGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

void SXDetectionGesture::drag(const Movement& movement) {
    _lastMoves = {_lastMoves[1], movement.getDy()};
    SXValueGesture::drag(movement);
}

void SXDetectionGesture::finish() {
    constexpr float leastCorrection = 1;
    constexpr float flick = 10;
    constexpr float octave = 1200;
    const SXMelodyNote* note = getGrabbedNote();
    if (!note || !getMelody() || std::abs(note->getPitchDetectCorrection()) <= leastCorrection)
        return;
    // Moves of 4 and 7 pixels make 11, which is a flick. Downwards it replaces the dragged
    // correction by -1200 cents, upwards by 1200. This has to happen before the detection below.
    if (const float move = _lastMoves[0] + _lastMoves[1]; std::abs(move) > flick)
        getMelody()->setPitchDetectCorrection(move > 0 ? -octave : octave);
    _view->redetectSelectedNotePitches();
}
