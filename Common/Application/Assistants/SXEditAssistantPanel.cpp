/*
 * Runs a modal panel whose preview is a real edit of the melody, recorded in the open step of
 * undo. Each new preview first undoes the one before, OK leaves the last one in place, and Cancel
 * undoes it. _previewCallCount tells how many calls at the beginning of the open step are the
 * preview's, so that other work done meanwhile can be split off. Subclasses supply the edit in
 * applyCorrection. _zoroView is set when work on a view begins and cleared at its end; the melody
 * and the undo manager are both reached through it.
 */
#include "Common/Application/Assistants/SXEditAssistantPanel.h"

#include "Common/Application/Actions/SXCommand.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <utility>

ZK_DESCRIBE(SXEditAssistantPanel);

namespace {

bool isPlayAction(ZKString* name) { return name && SXIsPlayCommand(name->getCStringView()); }

} // namespace

SXEditAssistantPanel* SXEditAssistantPanel::_openPanel = nullptr;

// -- Showing

void SXEditAssistantPanel::showForView(SXZoroView* view) {
    _hasBeenShown = true;
    _zoroView = view;
    closeStep(); // what was done before is no part of the preview
    getView();
    openWindowWithStyleMask(ZKWindow::Panel);
    const ZKRect frame = getView()->getFrame();
    getWindow()->setContentSize({frame.width, frame.height});
    ZKRootView* rootView = getWindow()->getRootView();
    installViewInView(rootView, rootView->getBounds());
    getWindow()->setTitle(getPanelTitle());
    getWindow()->setWidthSizable(false);
    getWindow()->setHeightSizable(false);
    getWindow()->center();
    updatePreview();
    rootView->makeFirstResponder(this);
    getWindow()->makeKeyAndOrderFront();
    // workWithoutPreview finds the panel through this pointer while the modal loop runs. The scope
    // guard clears it even if the loop is left by an exception.
    _openPanel = this;
    const ZKScopeExit end([] { _openPanel = nullptr; });
    // The other codes come from endPanel, after their action has done its work. Cancelled has been
    // through cancel already, so just a window closed without an answer is left to be handled
    // here.
    if (ZKApplication::getApplication()->runModalForWindow(getWindow()) == Closed)
        cancel();
    // Makes the last preview a finished step. This must happen before _zoroView is cleared, since
    // the undo manager is found through it.
    closeStep();
    removeViewFromSuperview();
    closeWindow();
    _zoroView = nullptr;
}

void SXEditAssistantPanel::applyToView(SXZoroView* view) {
    // Set as soon as the panel opens, so a first showing that was cancelled counts, too.
    if (!_hasBeenShown)
        return showForView(view);
    _zoroView = view;
    applyCorrection(getNotesToProcess());
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->setActionName(getPanelTitle());
    view->showChangedNotes();
    _zoroView = nullptr;
}

void SXEditAssistantPanel::endPanel(int32_t code) {
    _openPanel = nullptr; // nothing is previewed any more
    ZKApplication::getApplication()->stopModal(code);
}

void SXEditAssistantPanel::useLargeFont(ZKControl* label) {
    constexpr float largeHeight = 24;
    if (label)
        label->setFont(label->getDrawingFont()->fontWithHeight(largeHeight));
}

// -- The notes

SXMelody* SXEditAssistantPanel::getMelody() const { return _zoroView ? _zoroView->getCurrentMelody() : nullptr; }

// An empty selection means the whole melody. Without a melody the result is an empty list and not
// null.
ZKList* SXEditAssistantPanel::getNotesToProcess() const {
    ZKList* selected = getMelody() ? _zoroView->getSelectedNotes() : nullptr;
    if (selected && selected->getCount() > 0)
        return selected;
    return getMelody() ? ZKList::createWithList(getMelody()->getMelodyNotes()) : ZKNew<ZKList>().autorelease();
}

ZKUndoManager* SXEditAssistantPanel::getUndoManager() const {
    SXArrangement* arrangement = _zoroView ? _zoroView->getArrangement() : nullptr;
    return arrangement ? arrangement->getUndoManager() : nullptr;
}

// -- The preview is what the user has begun to do: his step ends with the panel

void SXEditAssistantPanel::updatePreview() {
    // The old preview must go first, or the new values would be applied to notes that are already
    // corrected.
    undoPreview();
    preview(getNotesToProcess());
}

void SXEditAssistantPanel::preview(ZKList* notes) {
    applyCorrection(notes);
    // Counted right after the edit. If it recorded 5 calls and a mixer move adds 2 later, the
    // count stays 5, and closeCallsAfter is told where the preview ends.
    if (ZKUndoManager* undoManager = getUndoManager())
        _previewCallCount = undoManager->getCurrentFrameInvocationCount();
    _zoroView->showChangedNotes();
}

void SXEditAssistantPanel::undoPreview() {
    ZKUndoManager* undoManager = getUndoManager();
    if (!undoManager)
        return;
    // The count goes back to 0 at once, so that it is not used again for a step that no longer
    // holds a preview.
    undoManager->closeCallsAfter(std::exchange(_previewCallCount, 0));
    undoManager->undoCurrentFrame();
    undoManager->enableUndoRegistration(); // an effect may have ended a step of its own meanwhile
}

// What was done on a MIDI desk meanwhile is a step of its own, with its own name.
void SXEditAssistantPanel::closeStep() {
    ZKUndoManager* undoManager = getUndoManager();
    if (!undoManager)
        return;
    undoManager->closeCallsAfter(std::exchange(_previewCallCount, 0));
    // The name has to be given while the step is still open.
    undoManager->setActionName(getPanelTitle());
    undoManager->closeCurrentFrame();
}

// The work must meet the notes as they were without the preview. Afterwards its calls are closed
// as a finished step, and the preview is made anew on top of the result. The scope guard does this
// even if the work throws, and ZKCallWithoutRaising is there because a second exception during
// unwinding would end the program.
void SXEditAssistantPanel::workWithoutPreview(const std::function<void()>& work) {
    SXEditAssistantPanel* panel = _openPanel;
    if (!panel)
        return work();
    panel->undoPreview();
    const ZKScopeExit end([panel] {
        ZKCallWithoutRaising([panel] {
            panel->closeStep();
            panel->updatePreview();
        });
    });
    work();
}

void SXEditAssistantPanel::cancel() {
    undoPreview();
    _zoroView->showChangedNotes();
}

// What has been previewed on some notes is taken back, or they would be corrected twice.
void SXEditAssistantPanel::correct(ZKList* notes, int32_t code) {
    // Holds the list while the undo changes the notes and perhaps the selection from which it
    // came.
    const ZKRef<ZKList> chosen = notes;
    undoPreview();
    if (getMelody())
        preview(chosen);
    endPanel(code);
}

// -- Actions

void SXEditAssistantPanel::performAction(ZKAction* action) {
    const auto is = [name = action->getName()](const char* other) {
        return name && name->isEqual(ZKString::createStaticWithConstCString(other));
    };
    if (isPlayAction(action->getName())) {
        // Playing goes on working while the panel is modal. The reference keeps the view alive
        // during its own action.
        ZKRef<SXZoroView>(_zoroView)->performAction(action);
    } else if (is("performOK")) {
        // The preview is already the result, so there is nothing more to apply.
        endPanel(AllNotes);
    } else if (is("performCancel")) {
        cancel();
        endPanel(Cancelled);
    } else if (is("SXCorrectAllNotesAction") && getMelody()) {
        correct(getMelody()->getMelodyNotes(), AllNotes);
    } else if (is("SXCorrectSelectedNotesAction") && getMelody()) {
        correct(_zoroView->getSelectedNotes(), SelectedNotes);
    } else if (is("SXTakeCorrectionParameterAction") || is("SXTakeQuantizeParameterAction")) {
        updateLabels();
        // The labels follow each movement of a slider. The preview waits for the mouse to be
        // released or the wheel to turn, since it undoes and edits all the notes again.
        const int32_t event = ZKEvent::getCurrentEventType();
        if (event == ZKEvent::MouseUp || event == ZKEvent::ScrollWheel)
            updatePreview();
    } else {
        Inherited::performAction(action);
    }
}

bool SXEditAssistantPanel::validateAction(ZKString* actionName) {
    return isPlayAction(actionName) || Inherited::validateAction(actionName);
}
