// What a note view does just now, which others ask before they snap, adapt or select; and small services for them.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

namespace {

// One flag for all note views, not kept per view.
bool wantsNoteGroups = false;

ZKString* getText(const char* key) { return ZKLocalizedString(key, "Melody"); }

} // namespace

void SXZoroView::setArrangement(SXArrangement*) { ZKNotImplemented(); }

// -- Tempo, beats and scale. Seconds behind the notes mean that nothing snaps to beats, whatever the switches say.

bool SXZoroView::isNoteAdaptionToTempoActive() {
    SXMelodyViewHost* host = isMusicalTime() ? getWindowController() : nullptr;
    return host && host->isNoteAdaptionToTempoActive();
}

bool SXZoroView::isBeatSnapActive() {
    // Where there is a switch, it alone decides. Without one, any grid other than 0 counts as on,
    // so a negative value such as -1 snaps too.
    return isMusicalTime() && (hasBeatSnapSwitch() ? _beatSnapActive : _quantizeQuanta != 0);
}

void SXZoroView::setBeatSnapActive(bool isActive) {
    _beatSnapActive = isActive;
    if (showsBeatSnapInRuler())
        redrawHorizontalRuler();
    redrawAll();
}

bool SXZoroView::isBeatSnapActiveForModifiers(int32_t keyFlags) {
    // The Alt key can only suspend snapping while it is held; it does not turn it on where it is
    // off.
    return !isAltKeyDown(keyFlags) && isBeatSnapActive();
}

bool SXZoroView::shouldAdaptPastedNotesToScale() {
    // The pitch assignment tool is enough without scale snap, but the view must snap pasted notes
    // in either case.
    return snapsPastedNotesToScale() && (isScaleSnapActive() || _tool == SXEditPitchAssignmentTool);
}

// -- Note groups

void SXZoroView::setWantsNoteGroupSelection(bool wants) { wantsNoteGroups = wants; }

bool SXZoroView::wantsNoteGroupSelection() { return wantsNoteGroups; }

bool SXZoroView::shouldSelectNoteGroups() {
    // The score note tool is excluded here and not in toolShowsNoteGroups(), which can therefore
    // say yes for a tool that does not select groups.
    return wantsNoteGroups && toolShowsNoteGroups(_tool) && _tool != SXAssignScoreNoteTool;
}

bool SXZoroView::toolShowsNoteGroups(SXNoteTool tool) {
    return !SXNoteTools::has(tool, SXNoteTools::SelectsSingleNotes);
}

// -- Tool box and inspector

ZKToolBox* SXZoroView::getToolBox() {
    if (!_toolBox)
        createToolBox();
    return _toolBox;
}

void SXZoroView::setShowsInspector(bool shows) {
    // The exchange stores the new value and compares the old one in a single step, so a call that
    // changes nothing ends here.
    if (shows == std::exchange(_showsInspector, shows))
        return;
    if (shows)
        return updateToolInspector();
    if (!_inspectorPanel)
        return;
    setTool(SXSelectTool, "SXSetSelectToolAction"_zk);
    // The member is emptied before the panel is closed, so code that runs meanwhile finds no
    // panel; the local reference keeps the object alive through the steps below.
    const ZKRef<ZKObject> panel = std::exchange(_inspectorPanel, nullptr);
    // The three tests do not exclude each other: a panel that passes several gets each treatment
    // in turn.
    if (auto* window = ZKCast<ZKWindow>(panel))
        window->close();
    if (auto* inspector = ZKCast<ZKViewController>(panel); inspector && inspector->isViewInstalled())
        inspector->removeViewFromSuperview();
    if (auto* responder = ZKCast<ZKResponder>(panel))
        responder->breakResponderChain();
}

// -- Steps of undo

void SXZoroView::setUndoActionName(ZKString* title, bool closesStep) {
    SXArrangement* arrangement = getArrangement();
    ZKUndoManager* undoManager = arrangement ? arrangement->getUndoManager() : nullptr;
    if (!undoManager)
        return;
    undoManager->setActionName(title);
    if (!closesStep)
        return;
    // This has to come before closeUndoStep(), which disables undo registration.
    continueStepOfHeldKey(undoManager);
    closeUndoStep();
}

// What a key that is held does to the same notes again and again would leave nothing else in the undo history.
void SXZoroView::continueStepOfHeldKey(ZKUndoManager* undoManager) {
    std::vector<const ZKObject*> notes;
    // The pointers serve only to tell whether the selection is the same, and are not followed when
    // compared.
    for (const ZKObject* note : *getSelectedNotes())
        notes.push_back(note);
    // The same notes in another order count as a different selection, and so start a new step.
    const bool isHeld = ZKEvent::getCurrentEventType() == ZKEvent::KeyRepeat && notes == _notesOfLastKey;
    _notesOfLastKey = std::move(notes);
    // A first key press passes 0 and keeps the state it gets back; each repeat on the same notes
    // passes that state on and keeps the next. Any other event, such as a mouse edit in between,
    // passes 0 again, which breaks the chain.
    _stateAfterLastKey = undoManager->continueLastFrame(isHeld ? _stateAfterLastKey : 0);
}

void SXZoroView::closeUndoStep() {
    SXArrangement* arrangement = getArrangement();
    if (ZKUndoManager* undoManager = arrangement ? arrangement->getUndoManager() : nullptr)
        undoManager->disableUndoRegistration();
}

// -- Words with the user

void SXZoroView::tellUser(const char* title, const char* message, const char* table) {
    // Without an application the message is dropped silently.
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(ZKLocalizedString(title, table), ZKLocalizedString(message, table),
                                   ZKLocalizedString("OK", table));
}

bool SXZoroView::askUser(const char* title, const char* question, const char* yes) {
    ZKApplication* application = ZKApplication::getApplication();
    // The answer is the index of the button, so 0 is the one named by `yes`. Cancel, or having no
    // application to ask, gives false, and the caller must then leave things as they are.
    return application &&
           application->runAlertPanel(getText(title), getText(question), getText(yes), getText("Cancel")) == 0;
}

// -- What is seen

void SXZoroView::centerOnNote(SXMelodyNote* note) {
    // The emptiness test guards front() below, which is undefined for an empty list.
    if (!note || !note->getMelody() || _selectableRepresentationTypes.empty())
        return;
    const ZTDisplayRep* melodyRep = getRepresentationForItem(note->getMelody());
    ZTDisplayRep* noteRep =
        melodyRep ? melodyRep->findSubRepresentation(note, _selectableRepresentationTypes.front()) : nullptr;
    if (!noteRep)
        return;
    const ZKRect bounds = noteRep->getBounds();
    const ZKRect visibleRect = getVisibleRect();
    // A rectangle of the visible size with the same centre as the note. For a note at x 500 that
    // is 40 wide in a view 300 wide, x becomes 500 + (40 - 300) * 0.5 = 370, and both centres lie
    // at 520.
    scrollRectToVisible({bounds.x + (bounds.width - visibleRect.width) * 0.5F,
                         bounds.y + (bounds.height - visibleRect.height) * 0.5F, visibleRect.width,
                         visibleRect.height});
    redrawWithRulers();
}

void SXZoroView::scrollToShowTime(double seconds) {
    const float x = getXForTime(seconds);
    const ZKRect visibleRect = getVisibleRect();
    // A time already in view scrolls nothing. With the visible part starting at 100 and 200 wide,
    // x up to 299 stays put, while 300 scrolls to 300 - 100 = 200, which puts it in the middle.
    // The vertical position is kept.
    if (x >= visibleRect.x && x <= visibleRect.x + visibleRect.width - 1)
        return;
    scrollRectToVisible({x - visibleRect.width * 0.5F, visibleRect.y, visibleRect.width, visibleRect.height});
    redrawWithRulers();
}

void SXZoroView::redrawWithRulers() {
    setNeedsDisplay();
    redrawHorizontalRuler();
    redrawVerticalRuler();
}

void SXZoroView::saveVisibleRect() { _savedVisibleRect = getVisibleRect(); }

void SXZoroView::restoreSavedVisibleBottom() {
    // Taking the saved rectangle clears it, so each save is restored at most once, and a second
    // call does nothing.
    const ZKRect saved = std::exchange(_savedVisibleRect, {});
    if (saved == ZKRect{})
        return;
    const ZKRect visibleRect = getVisibleRect();
    // Keeps the bottom edge where it was though the height may have changed: saved y 100 and
    // height 400 end at 500, so a view now 300 high goes to y 200. The horizontal position is the
    // present one, not the saved one.
    scrollRectToVisible(
        {visibleRect.x, saved.y + saved.height - visibleRect.height, visibleRect.width, visibleRect.height});
}

// -- Edits of the current melody

void SXZoroView::pasteNotePitches() {
    const ZKRef<SXMelody> melody = getCurrentMelody();
    if (!melody || _isDefinitionView || isCorrectingDefinition())
        return;
    int32_t result = SXMelody::PitchesWerePasted;
    {
        // The braces end the edit before a message is shown; otherwise it would stay open while
        // the alert waits for the user.
        const Edit edit(this);
        result = melody->pastePitchesFromPasteboard();
    }
    if (result == SXMelody::NoPitchesToPaste)
        tellUser("Paste Pitches", "Nothing to paste!");
    else if (result == SXMelody::NoNotesToReplace)
        tellUser("Paste Pitches", "Nothing to replace!");
    // Reached whatever the result, also when nothing was pasted.
    selectionDidChange(false);
}

void SXZoroView::quantizeCurrentMelody(ZKList* notes, float amount, int32_t noteValue) {
    SXMelody* melody = getCurrentMelody();
    if (!melody)
        return;
    melody->quantizeTime(notes, amount, noteValue);
    if (_secondaryView)
        _secondaryView->setNeedsDisplay();
}
