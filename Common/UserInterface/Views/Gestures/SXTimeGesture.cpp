/*
 * Turns horizontal movement into changes of time for the selected notes. The way of the pointer is
 * collected in _remainder, and changeTime takes from it either all at once or one grid step after
 * another. What the notes did not follow stays in _remainder and sets how far the image stands
 * from the grabbed note. Subclasses replace changeTime, the step and the shape of the image, and
 * keep this loop.
 */
#include "Common/UserInterface/Views/Gestures/SXTimeGesture.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXBarSteps.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteRep.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

SXTimeGesture::SXTimeGesture(SXEditorView* view) : SXNoteGesture(view) {
    constexpr double shortestStep = 0.001; // a finer grid is none
    // Leaving here keeps _firstStepDuration at 0, which makes the movement free.
    if (getSnapQuanta() <= 0 || !getGrabbedNote() || !view->getArrangement())
        return;
    const double duration = SXTimeGesture::getStepDuration(1);
    _firstStepDuration = duration >= shortestStep ? duration : 0;
}

double SXTimeGesture::getStepDuration(int32_t direction) const {
    const int32_t place = getGrabbedNote()->getCurrentScorePositionQuanta();
    return std::abs(SXGetStepDuration(_view->getArrangement()->getTimeTrack(), place, direction * getSnapQuanta()));
}

// Where the notes can't follow, they wait until the pointer comes back.
void SXTimeGesture::drag(const Movement& movement) {
    constexpr double tolerance = 0.0001; // the way back is as long as the way there, but for rounding
    if (std::abs(movement.getDx()) < shortestMove || !getGrabbedRep())
        return;
    _remainder += getSeconds(movement);
    // A refused change leaves _remainder as it is, so the next movement tries the whole way again.
    if (_firstStepDuration == 0) {
        if (changeTime(_remainder, 0))
            _remainder = 0;
        return redrawQuantizeMarks();
    }
    const int32_t direction = _remainder < 0 ? -1 : 1;
    // With steps of 0.5 s and 1.2 s to go, two steps are made and 0.2 s remain. The note and the
    // arrangement are checked again before each step, as the step before was an edit.
    while (getGrabbedNote() && _view->getArrangement()) {
        const double step = getStepDuration(direction);
        if (std::abs(_remainder) <= step - tolerance || !changeTime(direction * step, direction))
            break;
        _remainder -= direction * step;
    }
    placeImageAtPointer();
}

bool SXTimeGesture::changeTime(double seconds, int32_t direction) {
    const int32_t grid = _view->getEffectiveQuantizeQuanta();
    return edit("Moving Note Time", [=, this](SXMelody* melody) {
        return direction == 0 ? melody->moveSelectedNotesTime(grid, seconds)
                              : melody->moveSelectedNotesByQuanta(direction * getSnapQuanta(), grid);
    });
}

// -- The image

void SXTimeGesture::placeImageAtPointer() {
    const auto distance = static_cast<float>(_remainder * _view->getPixelsPerSecond());
    // Types other than a note get an empty image.
    placeImage(getGrabbedType() == SXEditorNoteRepType ? getRectAtPointer(getGrabbedRep()->getBounds(), distance)
                                                       : ZKRect{});
}

ZKRect SXTimeGesture::getRectAtPointer(ZKRect noteRect, float distance) {
    return {noteRect.x + distance, noteRect.y, noteRect.width, noteRect.height};
}

void SXTimeGesture::drawImage() {
    auto* note = ZKCast<SXEditorNoteRep>(getGrabbedRep());
    if (!note)
        return;
    const ZKRect rect = getImageRect();
    note->setDragRect(rect.x, rect.y, rect.width, rect.height);
    note->drawDragOutline(rect.x, rect.y);
}
