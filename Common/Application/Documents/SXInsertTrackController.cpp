/*
 * Asks for a number of tracks and a position in a modal window, then lets the arrangement insert
 * them as one named undo step. One shared controller serves all calls. runInsertTracks opens the
 * window if there is none and waits in the modal loop; performAction ends that loop with an
 * answer, after which the controls are read. Key events pass through handleEvent, so that a typed
 * digit can go to the number field.
 */
#include "Common/Application/Documents/SXInsertTrackController.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXInsertTrackController)
    .toOne<&SXInsertTrackController::_numberField>("_numberField", "ZKTextField")
    .toOne<&SXInsertTrackController::_positionMatrix>("_positionMatrix", "ZKControlMatrix");

namespace {

/// A window that was closed has answered 0.
enum Answer : int32_t { Cancelled, Confirmed };

} // namespace

SXInsertTrackController* SXInsertTrackController::getSharedController() {
    // Made once, at the first call. The detached reference is never given back, so the controller
    // lasts as long as the program.
    static SXInsertTrackController* const controller = ZKNew<SXInsertTrackController>().detach();
    return controller;
}

void SXInsertTrackController::openWindow() {
    openWindowFromUserInterface("SXInsertTrackPanel"_zk);
    getWindow()->setTitle(ZKLocalizedString("Insert Tracks", "Application"));
    getWindow()->center();
    // Tags count up from SXAtBeginning in the order of the titles, so this list has to keep the
    // order of the position values. A tag without a cell is skipped but still counted, and the
    // later titles stay in place.
    int32_t position = SXAtBeginning;
    for (const char* title : {"At the Beginning", "Before the Current Track", "After the Current Track", "At the End"})
        if (ZKControl* cell = _positionMatrix->getCellWithTag(position++))
            cell->setTitle(ZKLocalizedString(title, "Application"));
    // These defaults belong to opening: runInsertTracks doesn't come here while there is a window,
    // and then leaves the controls as they were.
    _positionMatrix->setIntValue(SXAtEnd);
    _numberField->setIntValue(1);
}

void SXInsertTrackController::runInsertTracks(SXArrangement* arrangement, SXTrack* referenceTrack) {
    // Both are held through the modal loop, during which other code runs and might release them.
    const ZKRef<SXArrangement> phrase = arrangement;
    const ZKRef<SXTrack> track = referenceTrack;
    if (!getWindow())
        openWindow();
    getWindow()->center();
    getWindow()->makeKeyAndOrderFront();
    // Starts as cancelled, so nothing is inserted unless the modal loop has answered otherwise.
    int32_t answer = Cancelled;
    ZKAskBeforeStep([&] { answer = ZKApplication::getApplication()->runModalForWindow(getWindow()); });
    if (answer != Confirmed)
        return;
    phrase->insertTracks(_numberField->getIntValue(), _positionMatrix->getIntValue(), track);
    // Named after the insertion, and only where the phrase has an undo manager.
    if (ZKUndoManager* undoManager = phrase->getUndoManager())
        undoManager->setActionName(ZKLocalizedString("Insert Tracks", "Application"));
}

// Whoever types a number at once means that of the tracks. Until then Return and Escape answer.
void SXInsertTrackController::handleEvent(ZKEvent* event) {
    ZKString* keys = event->getType() == ZKEvent::KeyDown ? event->getKeySequence() : nullptr;
    // Anything but a key press with exactly one character becomes zero, which is no digit.
    const char16_t key = keys && keys->getLength() == 1 ? keys->getCharacterAtIndex(0) : u'\0';
    const bool beginsNumber = key >= u'0' && key <= u'9' && !_numberField->isEditing();
    if (beginsNumber)
        _numberField->makeKeyView();
    // Asked again, since the field may not have begun editing. If it has, the same event goes to
    // the first responder: typing 4 focuses the field and also enters the 4. Later digits find it
    // editing and take the inherited way.
    if (beginsNumber && _numberField->isEditing())
        getWindow()->getFirstResponder()->handleEvent(event);
    else
        Inherited::handleEvent(event);
}

void SXInsertTrackController::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    const bool isConfirmed = name && name->isEqualToCString("performOK");
    if (!isConfirmed && !(name && name->isEqualToCString("performCancel")))
        return Inherited::performAction(action);
    // The controls are still read after this, by runInsertTracks, once the loop has ended.
    closeWindow();
    ZKApplication::getApplication()->stopModal(isConfirmed ? Confirmed : Cancelled);
}
