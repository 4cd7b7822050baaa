/*
 * Two kinds of separation are dragged here in two ways. For the line between two notes, the
 * movement is summed up in _seconds and shown as an image, and the melody changes once, in finish.
 * For the start or end of a segment, each drag edits the melody at once, and _seconds keeps just
 * the part that it did not take.
 */
#include "Common/UserInterface/Views/Gestures/SXSeparationGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteSeparatorRep.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

void SXSeparationGesture::drag(const Movement& movement) {
    if (getGrabbedType() != SXEditorNoteSeparatorRepType)
        return dragSegmentEnd(getSeconds(movement));
    _seconds += getSeconds(movement);
    ZKRect line = getGrabbedRep()->getBounds();
    line.x += static_cast<float>(_seconds * _view->getPixelsPerSecond());
    const bool canMove = getMelody() && getMelody()->canMoveNoteSeparation(getGrabbedNote(), _seconds);
    // An empty rectangle stands for places that the melody refuses.
    placeImage(canMove ? line : ZKRect{});
}

void SXSeparationGesture::dragSegmentEnd(double seconds) {
    const bool isStart = getGrabbedType() == SXEditorSegmStartSepaRepType;
    const ZKRef<SXMelodyNote> note = getGrabbedNote();
    if (!note || (!isStart && getGrabbedType() != SXEditorSegmEndSepaRepType))
        return;
    const auto getEnd = [&] { return isStart ? note->getStartInSourceWave() : note->getEndInSourceWave(); };
    const double end = getEnd();
    _seconds += seconds;
    edit("Moving Segment Separation", [&](SXMelody* melody) {
        if (isStart)
            melody->moveSelectedSegmentStart(_view->getEffectiveQuantizeQuanta(), _seconds);
        else
            melody->moveSelectedSegmentEnd(_seconds);
    });
    // If 0.5 s were wanted and the end moved by 0.3 s, 0.2 s remain for the next drag.
    _seconds -= getEnd() - end; // there may not have been room for all
}

void SXSeparationGesture::finish() {
    constexpr double shortestWay = 0.1; // in pixels
    // At 100 pixels per second, a way of 0.0005 s is 0.05 pixels and leaves the notes alone.
    if (getGrabbedType() != SXEditorNoteSeparatorRepType ||
        std::abs(_seconds) * _view->getPixelsPerSecond() <= shortestWay || !getMelody())
        return;
    const ZKRef<ZKList> notes = changeMelody([this](SXMelody* melody) {
        return melody->moveNoteSeparation(getGrabbedNote(), _seconds, _view->getEffectiveQuantizeQuanta());
    });
    if (!notes)
        return;
    _view->didSplitNotes(notes);
    nameStep("Moving Note Separation");
}

void SXSeparationGesture::drawImage() { SXEditorNoteSeparatorRep::drawSeparatorFeedback(getImageRect()); }
