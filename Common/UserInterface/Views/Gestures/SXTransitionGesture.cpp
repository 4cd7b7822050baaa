/*
 * Each vertical movement scales the pitch transitions of the selected notes at once, by its
 * distance with the sign turned round, if the view allows it.
 */
#include "Common/UserInterface/Views/Gestures/SXTransitionGesture.h"

#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

void SXTransitionGesture::drag(const Movement& movement) {
    if (std::abs(movement.getDy()) < shortestMove || !getGrabbedRep() || !_view->allowsPitchTransitionEditing())
        return;
    edit("Changing Pitch Transition",
         [&](SXMelody* melody) { melody->scaleSelectedNotesPitchTransition(-movement.getDy()); });
}
