/*
 * Serves the tools whose SXNoteValue has a drag function, with that value supplying the title, the
 * check and the change itself. Each movement is an edit of its own.
 */
#include "Common/UserInterface/Views/Gestures/SXValueGesture.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/UserInterface/Views/Gestures/SXDetectionGesture.h"
#include "Common/UserInterface/Views/SXNoteValue.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

std::shared_ptr<SXNoteGesture> SXValueGesture::createForTool(SXEditorView* view, SXNoteTool tool) {
    const SXNoteValue* value = SXNoteValue::findForTool(tool);
    if (!value || !value->drag)
        return nullptr;
    if (tool == SXCorrectDetectedPitchTool)
        return std::shared_ptr<SXNoteGesture>(new SXDetectionGesture(view, *value));
    // Uses new because std::make_shared can't reach a protected constructor.
    return std::shared_ptr<SXNoteGesture>(new SXValueGesture(view, *value));
}

void SXValueGesture::drag(const Movement& movement) {
    if (std::abs(movement.getDy()) < shortestMove || !getGrabbedRep() || !canChange())
        return;
    // The value is worked out for the whole way before and after this movement, and the edit gets
    // the amount between the two.
    const float formerCents = std::exchange(_risenCents, _risenCents + getCents(movement));
    const float amount = _value.getAmount(_value.drag(formerCents), _value.drag(_risenCents));
    edit(_value.undoTitle, [&](SXMelody* melody) { _value.change(melody, amount); });
}

bool SXValueGesture::canChange() {
    if (!_value.isChangeable)
        return true;
    SXMelodyNote* note = getGrabbedNote();
    const bool isChangeable = note && _value.isChangeable(note);
    // Stays set once a movement was refused, so that tellFailure still knows of it later.
    _isRefused = _isRefused || !isChangeable;
    return isChangeable;
}

void SXValueGesture::tellFailure() {
    if (_isRefused)
        tellUser(_value.refusal[0], _value.refusal[1]);
}
