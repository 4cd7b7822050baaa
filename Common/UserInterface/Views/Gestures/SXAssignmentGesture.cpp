/*
 * Moves the selected notes from step to step of the scale while an image follows the pointer
 * without steps. Each movement shifts the image first and then adds to a sum of cents; once that
 * sum is large enough, the melody is edited and the sum starts again.
 */
#include "Common/UserInterface/Views/Gestures/SXAssignmentGesture.h"

#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteAssignmentRep.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

// The next step begins before the middle between two notes, so that a hand which trembles there does no harm.
void SXAssignmentGesture::drag(const Movement& movement) {
    constexpr float centsPerStep = 100;
    constexpr float centsToNextStep = 60;
    constexpr float centsBeforeStep = 40;
    if (std::abs(movement.getDy()) < shortestMove || !getGrabbedRep())
        return;
    // The bounds are taken once, at the first movement. Later the image moves by the pointer
    // alone, so a note that jumps doesn't pull it along.
    if (_imageRect == ZKRect{})
        _imageRect = getGrabbedRep()->getBounds();
    _imageRect.y += movement.getDy();
    placeImage(_imageRect);

    _cents += getCents(movement);
    if (std::abs(_cents) <= centsToNextStep)
        return;
    // Half a step is added before truncating: 61 cents give 111 / 100, so 1 step, and -61 give -1.
    const int32_t steps = ZKTruncate((_cents + std::copysign(centsPerStep / 2, _cents)) / centsPerStep);
    // Just past 60 cents, the pointer is still 40 short of the new step. Going on takes more than
    // 100 cents from here, going back more than 20.
    _cents = -std::copysign(centsBeforeStep, _cents);
    edit("Assigning Note Pitch", [=](SXMelody* melody) { melody->reassignSelectedNotePitches(steps); });
    if (ZTDisplayRep* melody = _view->getCurrentRepresentation())
        melody->invalidateRepresentationsOfType(ZTDisplayRep::Geometry, SXEditorNoteAssignmentRepType);
}

void SXAssignmentGesture::drawImage() {
    if (auto* assignment = ZKCast<SXEditorNoteAssignmentRep>(getGrabbedRep()))
        assignment->drawEnvelopeCurveAt({getImageRect().x, getImageRect().y});
}
