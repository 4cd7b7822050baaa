/*
 * Hands drags of sound files to the view's drop object while they hover, and other drags to the
 * inherited handlers; a drop itself is accepted only for sound files, and the drop object's state
 * is forgotten once the drag leaves or the drop is concluded.
 */
#include "Common/UserInterface/Views/Melody/SXSoundFileDrop.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"

int32_t SXZoroView::dragEntered(ZKDraggingInfo* info) {
    return SXSoundFileDrop::isOfferedBy(info) ? SXSoundFileDrop::getOperation(info) : Inherited::dragEntered(info);
}

int32_t SXZoroView::dragUpdated(ZKDraggingInfo* info) {
    // This is called for every drag, before it is known what is offered.
    _soundFileDrop->scroll(info);
    return SXSoundFileDrop::isOfferedBy(info) ? _soundFileDrop->hover(info) : Inherited::dragUpdated(info);
}

void SXZoroView::dragExited(ZKDraggingInfo* info) {
    _soundFileDrop->forget();
    Inherited::dragExited(info);
}

bool SXZoroView::prepareDrop(ZKDraggingInfo* info) {
    _soundFileDrop->stopScrolling();
    return SXSoundFileDrop::isOfferedBy(info);
}

bool SXZoroView::performDrop(ZKDraggingInfo* info) { return _soundFileDrop->insert(info); }

void SXZoroView::concludeDrop(ZKDraggingInfo*) {
    _soundFileDrop->forget();
    setNeedsDisplay();
}

ZKRect SXZoroView::createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo*) {
    return _soundFileDrop->makeTile(soundFile, notes);
}
