/*
 * Each drag hands the view the rectangle between press and pointer, and the release closes it; a
 * zoom ends it early, after which drags do nothing.
 */
#include "Common/UserInterface/Views/Gestures/SXSelectionGesture.h"

#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"

void SXSelectionGesture::drag(const Movement& movement) {
    if (_isOver)
        return;
    _isDragging = true;
    // Width and height are negative when the pointer has smaller coordinates than the press.
    _view->dragSelectionRect(ZKMakeRect(_start.x, _start.y, movement.point.x - _start.x, movement.point.y - _start.y));
}

void SXSelectionGesture::finish() {
    if (!std::exchange(_isDragging, false))
        return;
    _view->endSelectionRect();
    if (_selectsWholeRange && getMelody() && _view->getSelectedNotes()->getCount() > 0)
        _view->selectOnlyNotes(ZKList::createWithList(getMelody()->_getMelodyNotesInSelectionRange(false)));
}

// The place where it began lies elsewhere now.
void SXSelectionGesture::viewDidZoom() {
    finish();
    _isOver = true;
}
